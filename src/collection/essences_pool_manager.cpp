/*
 * Reads two level tables, one for how fast the pool fills and one for how much it holds, and notes
 * the highest level of each. Lookups find rows only after Init has run.
 */
#include "collection/essences_pool_manager.h"

#include "core/config_steps.h"

CONFIG_STEP(EssencesPoolManager)

static Table<int32_t, EssencesPoolSpdInfo> sSpeeds;
static Table<int32_t, EssencesPoolMaxInfo> sSizes;

template <class Levels>
static int32_t Load(Levels& levels, std::string_view path) {
  levels.Load(path, "level");
  // Rows may come in any order: levels 1, 5 and 2 give 5, and an empty table gives 0.
  int32_t highest = 0;
  for (auto& [level, info] : levels) highest = std::max(highest, level);
  return highest;
}

void EssencesPoolManager::Init() {
  SpdMaxLevel = Load(sSpeeds, "AssetBundles/Config/essences_pool_spd.csv");
  MaxMaxLevel = Load(sSizes, "AssetBundles/Config/essences_pool_max.csv");
}
Ptr<const EssencesPoolSpdInfo> EssencesPoolManager::GetSpdInfo(int32_t level) { return sSpeeds.Find(level); }
Ptr<const EssencesPoolMaxInfo> EssencesPoolManager::GetMaxInfo(int32_t level) { return sSizes.Find(level); }
