#pragma once
#include "core/containers.h"
#include "core/ref.h"

struct ChestRewardData;

// What came out of chests that were opened together.
struct ChestOpenInfo {
  int32_t ChestId = 0;
  List<Ref<ChestRewardData>> RewardList;
  int32_t Count = 0;
};
