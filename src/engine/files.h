#pragma once
// The client's files: what comes with the app and is only read, and the folder for what it keeps.

#include <string>
#include <string_view>

#include "core/containers.h"

struct Files {
  static const std::string& AppFolder();                      // "app" beside the program
  static const std::string& DataFolder();                     // the user's own, made at its first use
  static void SetFolders(std::string app, std::string data);  // in place of these two

  static Text Read(const std::string& path);  // absent when it can't be read
  // Written aside and then renamed, so that the old file stands until the new one is whole.
  static bool Write(const std::string& path, std::string_view bytes);
};
