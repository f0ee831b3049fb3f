#pragma once
// Which entities a player can get only from some level on.

#include "core/random_utils.h"

struct EntityLimitManager {
  static void Init();
  static bool IsLimit(int32_t level, int32_t classId);
  static int32_t GetUnLimitLevel(int32_t classId);  // the first level at which a player can get it; -1: there is none

  static inline Map<int32_t, List<int32_t>> LimitDict = Empty;  // by level
  static inline int32_t MaxLimitLevel = 1;

  // Draws among what players of that level can get. The second gives a selector for each level of the table.
  static WeightRandomSelector CreateEntitySelectorByLevel(const List<int32_t>& ids, const List<int32_t>& weights,
                                                          int32_t level);
  static Map<int32_t, WeightRandomSelector> CreateEntitySelectorsByLevel(const List<int32_t>& ids,
                                                                         const List<int32_t>& weights);
};
