#pragma once
// Which entities a level holds back, and draws of entities by weight.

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

// Entities come in catalogs; -1 is all of them together. Their table has a column of weights for each
// postfix. Missing catalogs and selectors throw.
struct EntityWeightManager {
  static void Init();
  static int32_t Select(int32_t catalog, std::string_view postfix, int32_t level);  // -1 when nothing is allowed
  static List<int32_t> GetIdByCatalog(int32_t catalog, std::string_view postfix, int32_t level);  // that can be drawn
  static List<int32_t> GetCatalogIds(int32_t catalog);                                            // all of them
  static int32_t GetCatalog(int32_t id);                                                          // -1 when none has it

  static const WeightRandomSelector& GetSelector(int32_t catalog, std::string_view postfix, int32_t level);
  // With `limitIds`, weapons that it lacks are left out.
  static WeightRandomSelector GenerateSelector(int32_t catalog, std::string_view postfix, int32_t level,
                                               const List<int32_t>* limitIds = nullptr);
};
