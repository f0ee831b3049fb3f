#pragma once
// The table of player levels. Behind its last row every level costs as much as the last one did.

#include "core/containers.h"

struct PlayerLevelManager {
  static void Init();
  static int32_t CalcLevelByExp(int32_t exp);  // at most 9999; 1 without a table
  static int32_t GetLevelExp(int32_t level);   // with which it begins
  static const Map<int32_t, int32_t>& GetLevelAward(int32_t level);
};
