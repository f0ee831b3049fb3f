#pragma once
// Draws of entities by weight: which weapon appears on a stand, or what a store offers next.

#include "core/random_utils.h"

// Entities come in catalogs; -1 is all of them together. Their table has a column of weights for each
// postfix. Missing catalogs and selectors throw.
struct EntityWeightManager {
  static void Init();
  static int32_t Select(int32_t catalog, std::string_view postfix, int32_t level);  // -1 when nothing is allowed
  static List<int32_t> GetIdByCatalog(int32_t catalog, std::string_view postfix, int32_t level);  // that can be drawn
  static List<int32_t> GetCatalogIds(int32_t catalog);                                            // all of them
  // The weight of each of these ids, for those who draw by chances of their own.
  static List<int32_t> GetWeights(int32_t catalog, std::string_view postfix, const List<int32_t>& ids);
  static int32_t GetCatalog(int32_t id);  // -1 when none has it

  static const WeightRandomSelector& GetSelector(int32_t catalog, std::string_view postfix, int32_t level);
  // With `limitIds`, weapons that it lacks are left out.
  static WeightRandomSelector GenerateSelector(int32_t catalog, std::string_view postfix, int32_t level,
                                               const List<int32_t>* limitIds = nullptr);
};
