#include "progression/season_manager.h"

#include "account/me.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"

CONFIG_STEP(SeasonManager)

static List<SeasonInfo> sSeasons;
static constexpr int32_t kExpOfLateLevels = 1'000'000;

// A season's id is the number of its row. If a row with a fault were left out, all later seasons would get other ids.
// It therefore throws out of this function, and only the seasons before it stay. But a wrong start time is let pass:
// that season counts as begun long ago.
void SeasonManager::Init() {
  sSeasons.clear();
  auto rows = CsvUtils::OpenCSVList("AssetBundles/Config/season.csv");
  if (rows.empty()) return;
  RowReader reader(ValueTypeOf<SeasonInfo>::value.members(), /*optional=*/{}, /*names=*/{}, /*anyRow=*/rows[0]);
  for (auto& cells : rows) {
    SeasonInfo season{.Id = sSeasons.Count()};
    reader.Read(cells, &season);
    if (season.LevelExp < 1) cells.Fail("level_exp", "must be above 0");
    auto start = cells.At<Text>("start_time");
    try {
      season.StartTime = DateTime::Parse(start);
    } catch (const std::exception&) {
      LogUtils::Error("Season start time parse failed, id: {} startTime: {}", season.Id, start);
    }
    sSeasons.push_back(season);
  }
}

Ptr<const SeasonInfo> SeasonManager::GetSeasonInfo(int32_t id) {
  return sSeasons.HasIndex(id) ? &sSeasons[id] : nullptr;
}
const SeasonInfo& SeasonManager::GetPlayerSeason() { return *GetSeasonInfo(Me().Season); }
Ptr<const SeasonInfo> SeasonManager::SeasonAfterPlayers() { return GetSeasonInfo(Me().Season + 1); }

bool SeasonManager::IsPlayerSeasonOver() {
  auto next = SeasonAfterPlayers();
  return next && next->StartTime <= TimeManager::GetDateTime();
}

const SeasonInfo& SeasonManager::CalcSeason(DateTime date, int32_t startId) {
  while (sSeasons.HasIndex(startId + 1) && sSeasons[startId + 1].StartTime <= date) ++startId;
  return sSeasons[startId];
}

// With so much experience the player has the season's highest level. He begins at level 1 with none.
int32_t SeasonManager::GetMaxBattleExp(const SeasonInfo& season) { return season.LevelExp * (season.MaxLevel - 1); }

// 0 for an unknown season. Experience above the highest level still counts for more levels, but far fewer.
int32_t SeasonManager::GetBattleLevel(int32_t battleExp, int32_t season) {
  auto info = GetSeasonInfo(season);
  if (!info) return 0;
  int32_t level = Divide(battleExp, info->LevelExp) + 1;
  return level <= info->MaxLevel ? level : info->MaxLevel + (battleExp - GetMaxBattleExp(*info)) / kExpOfLateLevels;
}

int32_t SeasonManager::GetCurrentBattleLevelExp(int32_t battleExp, int32_t season) {
  auto info = GetSeasonInfo(season);
  return info ? GetCurrentBattleLevelExp(battleExp, *info) : 0;
}

int32_t SeasonManager::GetCurrentBattleLevelExp(int32_t battleExp, const SeasonInfo& info) {
  int32_t beyond = battleExp - GetMaxBattleExp(info);
  return beyond > 0 ? beyond % kExpOfLateLevels : Remainder(battleExp, info.LevelExp);
}

int32_t SeasonManager::GetBattleExpPerLvel(int32_t battleExp, int32_t season) {
  auto info = GetSeasonInfo(season);
  return info && battleExp < GetMaxBattleExp(*info) ? info->LevelExp : kExpOfLateLevels;
}

// A share from 0 to 1.
float SeasonManager::GetCurrentBattleLevelExpPercent(int32_t battleExp, int32_t season) {
  return static_cast<float>(GetCurrentBattleLevelExp(battleExp, season)) /
         static_cast<float>(GetBattleExpPerLvel(battleExp, season));
}

int32_t SeasonManager::GetAddBattleExp(int32_t addLevel, int32_t season) {
  auto info = GetSeasonInfo(season);
  return info ? addLevel * info->LevelExp : 0;
}

int32_t SeasonManager::GetSeasonPassLevelExp(int32_t season) {
  auto info = GetSeasonInfo(season);
  return info ? GetAddBattleExp(info->PassLevel, season) : 0;
}

bool SeasonManager::HasRoomForPassLevels(const Player& player) {
  auto info = GetSeasonInfo(player.Season);
  return info && player.BattleLevel() + info->PassLevel <= info->MaxLevel;
}

void OperPlayerUpdateSeason::DoOperation(Done callback) {
  auto answered = [=](const Ref<PlayerSeasonUpdateResponse>& rep, int32_t errCode) {
    if (!rep || errCode != 0) return callback(nullptr, errCode, /*preRank=*/0, /*preScore=*/0);
    auto& player = Me();
    int32_t preRank = player.Rank, preScore = player.Score();
    // A new season takes stars (Score) only from players whose rank falls with them. PlayerItemMinus lowers the rank,
    // too.
    if (preScore != rep->Score && preRank != rep->Rank)
      player.PlayerItemMinus(PlayerItemType::Score, int64_t{preScore} - rep->Score, DCSourceOperate::SeasonStart);
    player.Season = rep->SeasonId;
    player.SeasonMaxScore = rep->Score;
    player.SeasonMaxRank = rep->Rank;
    player.ClearSeasonRankReward();
    player.Award(rep->RewardList, DCSourceOperate::SeasonStart);
    player.ClearSeasonBattle();
    callback(rep, errCode, preRank, preScore);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_UPDATE_SEASON, {}, answered);
}
