#pragma once
#include "core/table.h"
#include "protocol/enums.h"

// The levels of the essences pool's speed and of its size. A level's cost is that of the way to the next one.
struct EssencesPoolInfo {
  int32_t Level = 0, Cost = 0;
  PlayerItemType CostType{};
};
struct EssencesPoolSpdInfo : EssencesPoolInfo {
  int32_t Speed = 0;  // an hour
  DESCRIBE(EssencesPoolSpdInfo, Level, CostType, Cost, Speed)
};
struct EssencesPoolMaxInfo : EssencesPoolInfo {
  int32_t Max = 0;
  DESCRIBE(EssencesPoolMaxInfo, Level, CostType, Cost, Max)
};

struct EssencesPoolManager {
  static void Init();
  static Ptr<const EssencesPoolSpdInfo> GetSpdInfo(int32_t level);
  static Ptr<const EssencesPoolMaxInfo> GetMaxInfo(int32_t level);
  static inline int32_t SpdMaxLevel = 0, MaxMaxLevel = 0;
};
