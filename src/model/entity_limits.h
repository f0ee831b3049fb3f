#pragma once
// Which entities a player can get only from some level on.

#include "core/random_utils.h"

struct EntityLimitManager {
  static void Init();
  static bool IsLimit(int32_t level, int32_t classId);
  static int32_t GetUnLimitLevel(int32_t classId);  // the first level that doesn't hold it back; -1 when all do

  static inline Map<int32_t, List<int32_t>> LimitDict = Empty;  // by level
  static inline int32_t MaxLimitLevel = 1;

  // Draws among what the level, or each level of the table, allows.
  static WeightRandomSelector CreateEntitySelectorByLevel(const List<int32_t>& ids, const List<int32_t>& weights,
                                                          int32_t level);
  static Map<int32_t, WeightRandomSelector> CreateEntitySelectorsByLevel(const List<int32_t>& ids,
                                                                         const List<int32_t>& weights);
};
