#pragma once
// What tests of every folder share: text assets from memory, and the lines that were logged.

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "core/log.h"
#include "core/resouce_utils.h"

// While it lives, text assets and the app's own files come from here.
struct TextFiles : std::map<std::string, std::string, std::less<>> {
  using Files = std::map<std::string, std::string, std::less<>>;
  TextFiles(std::initializer_list<Files::value_type> files) : Files(files) {
    ResouceUtils::AssetLoader = ResouceUtils::AppFileLoader = [this](std::string_view path) {
      auto found = find(path);
      return found == end() ? Text() : Text(found->second);
    };
  }
  TextFiles(const TextFiles&) = delete;
  ~TextFiles() { ResouceUtils::AssetLoader = ResouceUtils::AppFileLoader = nullptr; }
};

class LogLines {
 public:
  std::vector<std::string> Errors() const {
    std::lock_guard lock(myMutex);
    return myErrors;
  }

 private:
  mutable std::mutex myMutex;
  std::vector<std::string> myErrors;
  std::shared_ptr<void> myListening = LogUtils::Listen([this](LogType type, std::string_view line) {
    std::lock_guard lock(myMutex);
    if (type == LogType::Error) myErrors.emplace_back(line);
  });
};
