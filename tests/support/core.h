#pragma once
// What tests of every folder share: text assets from memory, the lines that were logged, a clock to move
// by hand. Settings are kept in memory, too.

#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "core/date_time.h"
#include "core/key_value_store.h"
#include "core/log.h"
#include "core/resouce_utils.h"

inline const bool sSettingsInMemory = [] {
  KeyValueStore::Open({});
  return true;
}();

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
  ~TextFiles() {
    ResouceUtils::AssetLoader = myAssetLoader;
    ResouceUtils::AppFileLoader = myAppFileLoader;
  }

 private:
  ResouceUtils::Loader myAssetLoader = ResouceUtils::AssetLoader, myAppFileLoader = ResouceUtils::AppFileLoader;
};

// The device's clock, held still while this lives.
class TestClock {
 public:
  explicit TestClock(DateTime now) { Set(now); }
  TestClock(const TestClock&) = delete;
  ~TestClock() { DateTime::HoldClock({}); }
  void Set(DateTime now) { DateTime::HoldClock(myNow = now); }
  void Advance(int64_t ms) { Set(myNow.AddMilliseconds(ms)); }

 private:
  DateTime myNow;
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
