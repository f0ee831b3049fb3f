#include "progression/season_manager.h"

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/numbers.h"

CONFIG_STEP(SeasonManager)

static List<SeasonInfo> sSeasons;

int32_t SeasonManager::GetMaxBattleExp(const SeasonInfo& season) { return season.LevelExp * (season.MaxLevel - 1); }

void SeasonManager::Init() {
  sSeasons = ReadRows<SeasonInfo>("AssetBundles/Config/season.csv");
  for (int32_t id = 0; id < sSeasons.Count(); ++id) sSeasons[id].Id = id;
}
Ptr<const SeasonInfo> SeasonManager::GetSeasonInfo(int32_t id) { return sSeasons.Has(id) ? &sSeasons[id] : nullptr; }

int32_t SeasonManager::GetBattleLevel(int32_t battleExp, int32_t season) {
  auto info = GetSeasonInfo(season);
  if (!info) return 0;
  int32_t level = Divide(battleExp, info->LevelExp) + 1;
  return level <= info->MaxLevel ? level : info->MaxLevel + (battleExp - GetMaxBattleExp(*info)) / 1'000'000;
}
