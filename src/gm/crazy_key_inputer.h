#pragma once
// Opens hidden menus: runs an action when keys come in a registered order. Each key is the index of a slot of the emote
// panel, and comes when the player ends a drag there.

#include <functional>
#include <vector>

#include "core/containers.h"
#include "core/string_util.h"

struct CrazyKeyInputer {
  static void Register(std::string_view keys, std::function<void()> action) {  // "4,2,3"
    std::vector<int> sequence;
    for (auto& key : StringUtil::ExplodeString(keys, ",")) sequence.push_back(std::stoi(key));
    ourActions.emplace_back(std::move(sequence), std::move(action));
  }
  // 0 begins anew. So does the key after ten that have run nothing.
  static void Input(int key) {
    if (key == 0 || ourKeys.size() == kMostKeys) return ourKeys.clear();
    ourKeys.push_back(key);
    for (auto& [sequence, action] : ourActions) {
      if (sequence != ourKeys) continue;
      ourKeys.clear();
      return std::function(action)();  // a copy, as the action may register others
    }
  }

 private:
  static constexpr size_t kMostKeys = 10;
  static inline std::vector<int> ourKeys;
  static inline std::vector<std::pair<std::vector<int>, std::function<void()>>> ourActions;
};
