#pragma once
// What came out of chests that were opened together. It waits in the lobby's queue until it can be shown.

#include "core/containers.h"
#include "core/ref.h"

struct ChestRewardData;

struct ChestOpenInfo {
  int32_t ChestId = 0;
  List<Ref<ChestRewardData>> RewardList;
  int32_t Count = 0;  // how many chests there were
};
