#pragma once
// The essences pool fills by itself until the player empties it. How fast it fills and how much it holds each have
// levels of their own, which the player buys one after the other.

#include "core/table.h"
#include "protocol/enums.h"

struct EssencesPoolInfo {
  int32_t Level = 0;
  int32_t Cost = 0;  // of the next level
  PlayerItemType CostType{};
};
struct EssencesPoolSpdInfo : EssencesPoolInfo {
  int32_t Speed = 0;  // essences in an hour
  DESCRIBE(EssencesPoolSpdInfo, Level, CostType, Cost, Speed)
};
struct EssencesPoolMaxInfo : EssencesPoolInfo {
  int32_t Max = 0;  // essences that the pool can hold
  DESCRIBE(EssencesPoolMaxInfo, Level, CostType, Cost, Max)
};

struct EssencesPoolManager {
  static void Init();
  static Ptr<const EssencesPoolSpdInfo> GetSpdInfo(int32_t level);  // both null for an unknown level
  static Ptr<const EssencesPoolMaxInfo> GetMaxInfo(int32_t level);
  static inline int32_t SpdMaxLevel = 0, MaxMaxLevel = 0;  // the highest level of the speed, and of the size
};
