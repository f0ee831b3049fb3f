#pragma once
// Two tables of times: when an item exists at all, and when it is for sale. Both times of a row still belong to its
// period, and are those of the servers.

#include <vector>

#include "collection/collection_manager.h"

struct TimeLimitManager {
  static void Init();
  static bool IsCollectionLimit(int32_t id, DateTime time);  // whether the item doesn't exist at that time
  static std::vector<DateTime> Boundaries();                 // all times at which an item comes or goes, in no order
};

struct CollectionLimitManager {
  static void Init();
  static bool OnlyShowWhileGet(int32_t id);                // whether lists show the item only to players who have it
  static bool IsSellTimeLimit(int32_t id, DateTime time);  // whether that time is outside of the item's time of sale
  static bool CanBuy(const CollectionInfo& info, DateTime time);
};
