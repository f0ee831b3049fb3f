#pragma once
// The client's files: what comes with the app and is only read, and the folder for what it keeps.

#include <string>
#include <string_view>

#include "core/containers.h"

struct Files {
  static const std::string& AppFolder();   // the folder "app" beside the program
  static const std::string& DataFolder();  // the user's own, which is made when somebody first asks for it
  static void SetFolders(std::string app, std::string data);  // replaces both

  static Text Read(const std::string& path);  // absent when it can't be read
  // The old file stands until the new one is whole. False when it can't be written, which the log tells.
  static bool Write(const std::string& path, std::string_view bytes);
};
