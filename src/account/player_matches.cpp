// What is counted of the player's matches; seasons, tasks, bosses and titles.

#include "account/player.h"
#include "core/time_manager.h"
#include "model/game_player.h"
#include "model/records.h"
#include "progression/task_manager.h"
#include "protocol/const.h"
#include "protocol/source_operate.h"

// The record of this key, made if there is none yet. `id` is the member in which the record repeats its key.
template <class T>
static T& RecordOf(Map<int32_t, Ref<T>>& records, int32_t key, int32_t T::* id) {
  auto& record = records[key];
  if (!record) {
    record = New<T>();
    (*record).*id = key;
  }
  return *record;
}
// What modes and characters have in common.
template <class T>
static void AddResult(T& record, const Player::MatchResult& result) {
  record.KillCount += result.kill;
  record.DieCount += result.die;
  ++record.PlayCount;
  if (result.win) ++record.WinCount;
  if (result.mvp) ++record.MVPCount;
}

void Player::RecordGameData(int32_t gameClassId, const MatchResult& result) {
  auto& record = RecordOf(DataGameRecord, gameClassId, &PlayerGameData::GameClassId);
  AddResult(record, result);
  record.Goal += result.goal;
  record.Assistant += result.assistant;
  record.Steal += result.steal;
  record.ConWinCount = result.win ? record.ConWinCount + 1 : 0;  // wins in a row
  // How often he has ended at each place. The winner's place is 0, and only the first twelve are counted.
  if (record.RankCount.HasIndex(result.ranking)) record.RankCount[result.ranking] += 1;
  for (auto* score : {&record.GameScore, &record.WeekGameScore})
    *score = ClampTo<int32_t>(*score + int64_t{result.gameScore});
  record.LastTime = TimeManager::GetTime();
}
void Player::RecordCharacterData(int32_t characterClassId, const MatchResult& result) {
  AddResult(RecordOf(DataCharacterRecord, characterClassId, &PlayerCharacterData::CharacterClassId), result);
}
void Player::RecordWeaponData(const Map<int32_t, Ref<PlayerWeaponData>>& weapons) {
  for (auto& [weapon, used] : weapons) {
    auto& record = RecordOf(DataWeaponRecord, weapon, &PlayerWeaponData::WeaponClassId);
    record.KillCount += used->KillCount;
    record.PickCount += used->PickCount;
  }
}
void Player::ClearWeekGameScore() {
  for (auto& [mode, record] : DataGameRecord)
    if (record) record->WeekGameScore = 0;
}

// How the player has fared lately in this mode, which decides how strong his next opponents are.
Ref<PlayerGameStyleInfo> Player::GetGameStyleInfo(int32_t gameClassId) {
  auto& info = GameStyleInfo[gameClassId];
  if (!info) info = New<PlayerGameStyleInfo>();
  return info;
}
void Player::RecordGameStyleInfo(int32_t gameClassId, GameStyle style, GameStyleRate rate, bool win) {
  constexpr int32_t kAllModes = 0;
  for (int32_t mode : {gameClassId, kAllModes}) GetGameStyleInfo(mode)->Record(style, rate, win);
}

// ---- seasons

// Both also note the present value, if it is the highest so far.
int32_t Player::GetSeasonMaxScore() {
  SeasonMaxScore = std::max(SeasonMaxScore, Score());
  return SeasonMaxScore;
}
int32_t Player::GetSeasonMaxRank() {
  SeasonMaxRank = std::max(SeasonMaxRank, Rank);
  return SeasonMaxRank;
}

// The battle pass ends with its season: the new one begins without experience, and must be bought again.
void Player::ClearSeasonBattle() {
  ClearSeasonBattleReward();
  HasBattlePass = false;
  PlayerItemSet(PlayerItemType::BattleExp, 0, DCSourceOperate::SeasonStart);
}

// ---- tasks

static bool IsDailyBattleTask(const TaskData& task) {
  auto info = TaskManager::GetTaskInfo(task.TaskClassId);
  return info && info->TaskType == TaskType::BattleDaily;
}
int32_t Player::GetDailyBatlleTaskCount() const {
  return static_cast<int32_t>(std::count_if(Tasks.begin(), Tasks.end(), [](auto& t) { return IsDailyBattleTask(*t); }));
}

// The task gets a number of its own. `addToDailyExclude` notes a daily task, so that it isn't drawn again soon.
void Player::AddTask(const Ref<TaskData>& task, bool addToDailyExclude) {
  int32_t last = 0;
  for (auto& other : Tasks) last = std::max(last, other->TaskId);
  task->TaskId = last + 1;
  Tasks.push_back(task);
  if (addToDailyExclude && IsDailyBattleTask(*task)) AddExludeDailyBattleTask(task->TaskClassId);
  OnTaskAdd(task);
}
void Player::RemoveTask(const Ref<TaskData>& task) {
  Tasks.Remove(task);
  TaskExtraInfo.erase(task->TaskClassId);  // If he gets such a task again, it begins anew.
  OnTaskRemove(task);
}

// Notes the kind of a task, so that it isn't drawn again soon.
static void AddExclude(List<int32_t>& ids, int32_t id) {
  ids.push_back(id);
  // The oldest three are forgotten at a time.
  if (ids.Count() > Const::MAX_EXCLUDE_BATTLE_TASK) ids.erase(ids.begin(), ids.begin() + 3);
}
void Player::AddExludeDailyBattleTask(int32_t taskClassId) { AddExclude(ExcludeDailyBattleTasks, taskClassId); }
void Player::AddExludeReplacedBattleTask(int32_t taskClassId) { AddExclude(ExcludeReplacedBattleTasks, taskClassId); }

// ---- bosses and titles

bool Player::ActiveBoss(int32_t bossId) {
  if (!ActiveBossSet.Add(bossId)) return false;
  OnBossActive(bossId);
  return true;
}
// Only challenges of a boss have such data. Matches of the other type, Cosplay, leave none.
void Player::AddOrUpdateBossChallengeData(const Ref<BossChallengeData>& data) {
  if (data->BossGameType != BossGameType::Challenge) return;
  BossChallengeDataDict[data->BossId] = data;
  OnBossChallengeDataUpdate(data);
}
Ref<BossChallengeData> Player::GetBossChallengeData(int32_t bossId, BossGameType type) const {
  return type == BossGameType::Challenge ? BossChallengeDataDict.Get(bossId) : nullptr;
}

void Player::SetTitleTime(int32_t titleId) { TitleTime[titleId] = TimeManager::GetTime(); }
