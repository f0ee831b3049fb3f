#include "collection/hero_level_manager.h"

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/const.h"

CONFIG_STEP(HeroLevelManager)

static Map<int32_t, Map<int32_t, HeroLevelInfo>> sLevels;

void HeroLevelManager::Init() {
  sLevels.clear();
  ReadRows<HeroLevelInfo>("AssetBundles/Config/hero_level.csv",
                          [](HeroLevelInfo& info, const CsvRow&) { sLevels[info.ClassId].Add(info.Level, info); });
}

Ptr<const HeroLevelInfo> HeroLevelManager::GetInfo(int32_t classId, int32_t level) {
  auto* levels = sLevels.Find(classId);
  return levels ? levels->Find(level) : nullptr;
}
int32_t HeroLevelManager::GetLevelExp(int32_t classId, int32_t level) {
  auto info = GetInfo(classId, level);
  return info ? info->Exp : std::numeric_limits<int32_t>::max();
}
int32_t HeroLevelManager::GetMaxExp(int32_t classId) { return GetLevelExp(classId, Const::HERO_MAX_LEVEL); }

int32_t HeroLevelManager::CalcLevel(int32_t classId, int32_t exp) {
  int32_t level = 1;
  while (level < Const::HERO_MAX_LEVEL && GetInfo(classId, level + 1) && exp >= GetLevelExp(classId, level + 1))
    ++level;
  return level;
}
