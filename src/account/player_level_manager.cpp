#include "account/player_level_manager.h"

#include "core/config_steps.h"
#include "core/csv.h"
#include "core/numbers.h"

CONFIG_STEP(PlayerLevelManager)

namespace {
constexpr int32_t kHighest = 9999;
List<int32_t> sExp;  // of each level, from 1 on
List<Map<int32_t, int32_t>> sAwards;
}  // namespace

void PlayerLevelManager::Init() {
  // If a row were left out, all levels behind it would shift. So a row that can't be read throws, and the last table
  // stays.
  List<int32_t> exp = Empty;
  List<Map<int32_t, int32_t>> awards = Empty;
  for (auto& row : CsvUtils::OpenCSVList("AssetBundles/Config/player_level_exp.csv")) {
    exp.push_back(row.At<int32_t>("exp"));
    awards.push_back(row.At<Map<int32_t, int32_t>>("award"));
    if (exp.size() > 1 && exp.back() <= exp[exp.size() - 2]) row.Fail("exp", "isn't above the level before");
  }
  if (exp.size() < 2) throw CsvError("player_level_exp.csv needs two levels");
  sExp = std::move(exp);
  sAwards = std::move(awards);
}

// The experience that each level beyond the table costs.
static int64_t Step() { return int64_t{sExp.back()} - sExp[sExp.size() - 2]; }

int32_t PlayerLevelManager::CalcLevelByExp(int32_t exp) {
  if (sExp.empty()) return 1;
  if (exp < sExp.back()) return static_cast<int32_t>(std::upper_bound(sExp.begin(), sExp.end(), exp) - sExp.begin());
  return ClampTo<int32_t>(std::min<int64_t>(sExp.Count() + (int64_t{exp} - sExp.back()) / Step(), kHighest));
}

int32_t PlayerLevelManager::GetLevelExp(int32_t level) {
  if (level < 2 || sExp.empty()) return 0;
  if (level > kHighest) return std::numeric_limits<int32_t>::max();
  if (level <= sExp.Count()) return sExp[level - 1];
  return ClampTo<int32_t>(sExp.back() + Step() * (level - sExp.Count()));
}

const Map<int32_t, int32_t>& PlayerLevelManager::GetLevelAward(int32_t level) {
  return sAwards.HasIndex(level - 1) ? sAwards[level - 1] : sAwards.back();
}
