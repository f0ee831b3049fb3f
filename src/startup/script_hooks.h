#pragma once
#include <functional>

// What the start and the match need of the script environment, which fills these.
struct ScriptHooks {
  static inline std::function<void()> Init = [] {};     // installs the scripts of the packages; throws
  static inline std::function<void()> Collect = [] {};  // a full collection, so that scripts let go of assets
};
