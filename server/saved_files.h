#pragma once
// The files of the local server. Each tells when it is damaged, and has its last good copy beside it.
//
//   SavedFiles files(folder);
//   files.Write("players", bytes);
//   files.Read("players", [&](std::string_view bytes) { … });  // throws when it can't use them
//
// What was written before they had a checksum is still read.

#include <filesystem>
#include <functional>

#include "core/containers.h"

class SavedFiles {
 public:
  using Reader = std::function<void(std::string_view bytes)>;
  explicit SavedFiles(std::filesystem::path folder) : myFolder(std::move(folder)) {}

  // Does nothing when the file holds that already.
  void Write(const std::string& name, std::string_view bytes);
  // Gives the file or, when that is damaged, its copy; whether there was anything to give. A damaged one is kept aside
  // as NAME.broken, and the log says what is lost.
  bool Read(const std::string& name, const Reader& read);
  void Remove(const std::string& name);

 private:
  std::filesystem::path myFolder;
  Map<Text, Text> mySums;  // of what the files hold, by name
};
