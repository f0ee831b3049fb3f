#pragma once
// The files in which the local server kept everything before it had a database. They are read once, at its first start
// with one, and then removed.

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

class EarlierFiles {
 public:
  explicit EarlierFiles(std::filesystem::path folder) : myFolder(std::move(folder)) {}

  std::vector<std::string> Names() const;  // all these files, without their copies; empty when there are none
  // Hands the file's content to `use`, or that of its copy if it is damaged or `use` throws. What is damaged is kept
  // aside as NAME.broken, and the log tells when nothing could be read. Nothing happens when the file is missing.
  void Read(const std::string& name, const std::function<void(std::string_view bytes)>& use) const;
  void Remove() const;

 private:
  std::filesystem::path myFolder;
};
