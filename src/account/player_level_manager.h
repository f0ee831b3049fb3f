#pragma once
// The table of player levels. It has rows for the first levels only; each level above them costs as much experience as
// the last row.

#include "core/containers.h"

struct PlayerLevelManager {
  static void Init();
  static int32_t CalcLevelByExp(int32_t exp);  // 1 to 9999; 1 without a table
  static int32_t GetLevelExp(int32_t level);   // experience with which that level begins
  static const Map<int32_t, int32_t>& GetLevelAward(int32_t level);
};
