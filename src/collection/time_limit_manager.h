#pragma once
// Items that exist for some time only, and what can be bought when. Times are the servers', to the moment itself.

#include <vector>

#include "collection/collection_manager.h"

struct TimeLimitManager {
  static void Init();
  static bool IsCollectionLimit(int32_t id, DateTime time);  // doesn't exist then
  static std::vector<DateTime> Boundaries();                 // all times at which an item comes or goes
};

struct CollectionLimitManager {
  static void Init();
  static bool OnlyShowWhileGet(int32_t id);  // is listed for its owners only
  static bool IsSellTimeLimit(int32_t id, DateTime time);
  static bool CanBuy(const CollectionInfo& info, DateTime time);
};
