/*
 * Keeps the ids that are held back at each level of a table, and builds weighted draws from what
 * remains. Init fills LimitDict, which the other methods only read, so until it has run nothing
 * counts as limited.
 */
#include "model/entity_limits.h"

#include "core/config_steps.h"
#include "core/csv.h"

CONFIG_STEP(EntityLimitManager)  // lets the start of the program call its Init

// A row lists what players of its level can't get yet.
void EntityLimitManager::Init() {
  LimitDict.clear();
  for (auto& [level, cells] : CsvUtils::OpenCSV<int32_t>("AssetBundles/Config/entity_limit.csv", "level")) {
    List<int32_t> ids = Empty;
    // The level's own cell is among the columns and would otherwise be taken for an id.
    for (auto column : cells.FilledColumns())
      if (int32_t id = cells.At<int32_t>(column); column != "level" && id > 0) ids.push_back(id);
    LimitDict[level] = std::move(ids);
    MaxLimitLevel = std::max(MaxLimitLevel, level);  // It never falls, as the program reads the table only once.
  }
}
bool EntityLimitManager::IsLimit(int32_t level, int32_t classId) {
  auto* ids = LimitDict.Find(level);
  return ids && ids->contains(classId);
}
int32_t EntityLimitManager::GetUnLimitLevel(int32_t classId) {
  // Levels without a row are passed over, since IsLimit is false for them. With rows 1 and 3 and
  // an id listed only in row 1, the answer is 3, not 2.
  for (int32_t level = 1; level <= MaxLimitLevel; ++level)
    if (LimitDict.contains(level) && !IsLimit(level, classId)) return level;
  return -1;
}
WeightRandomSelector EntityLimitManager::CreateEntitySelectorByLevel(const List<int32_t>& ids,
                                                                     const List<int32_t>& weights, int32_t level) {
  List<int32_t> allowed = Empty, allowedWeights = Empty;
  // Ids and weights are paired by index, so weights must be at least as long as ids.
  for (size_t i = 0; i < ids.size(); ++i) {
    if (IsLimit(level, ids[i])) continue;
    allowed.push_back(ids[i]);
    allowedWeights.push_back(weights[i]);
  }
  return {std::move(allowed), allowedWeights};
}
Map<int32_t, WeightRandomSelector> EntityLimitManager::CreateEntitySelectorsByLevel(const List<int32_t>& ids,
                                                                                    const List<int32_t>& weights) {
  Map<int32_t, WeightRandomSelector> selectors = Empty;
  for (auto& [level, limited] : LimitDict) selectors[level] = CreateEntitySelectorByLevel(ids, weights, level);
  return selectors;
}
