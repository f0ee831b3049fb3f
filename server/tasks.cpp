#include "server/tasks.h"

#include <ranges>

#include "collection/item_state.h"
#include "model/game_manager.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/game/match.h"
#include "server/rewards.h"

SERVICE(TaskService)

// The player's task with this value, by its own id (TaskId) or by that of its row in the table (TaskClassId). Null when
// he has none.
static Ref<TaskData> FindTask(const Player& player, int32_t TaskData::* key, int32_t value) {
  auto found = std::ranges::find_if(player.Tasks, [&](auto& task) { return (*task).*key == value; });
  return found == player.Tasks.end() ? nullptr : *found;
}

// The task has been done so many times more.
static void Count(TaskData& task, int32_t times) {
  if (task.TaskState != TaskState::Working) return;
  task.CompletedTimes = std::min(task.CompletedTimes + times, task.Info()->CompleteTimes());
  if (task.CanGetReward()) task.TaskState = TaskState::Completed;
}

void TaskService::SendTasks(const Player& player) {
  auto msg = New<PlayerTaskUpdateMsg>();
  msg->UpdateAll = true;
  msg->TaskList = player.Tasks;
  msg->LastDailyRefreshTime = player.LastDailyBattleTaskRefreshTime;
  server->PushTo(player.Id, MsgType::PLAYER_TASK_UPDATE, msg);
}

// ---- handing them out

// When the week of the player's season begins to which a weekly task belongs.
static DateTime StartOfWeek(const TaskInfo& task, const Player& player) {
  return SeasonManager::GetSeasonInfo(player.Season)->StartTime.AddDays(7 * (task.Week - 1));
}

Ref<TaskData> TaskService::Add(Player& player, const TaskInfo& info, TaskState state) {
  if (auto task = FindTask(player, &TaskData::TaskClassId, info.Id)) return task;
  auto task = TaskManager::NewTaskData(info.Id);
  task->TaskState = state;
  player.AddTask(task, /*addToDailyExclude=*/false);
  return task;
}

// Gives the player this task of the table, and returns it. One that he has already stays as it is.
Ref<TaskData> TaskService::Assign(Player& player, int32_t taskClassId) {
  auto task = Add(player, *TaskManager::GetTaskInfo(taskClassId));
  SendTasks(player);
  return task;
}

// Adds one of the daily tasks that the player doesn't have. False when there is none for him.
bool TaskService::AddDaily(Player& player) {
  List<int32_t> fresh;
  for (auto& [id, info] : TaskManager::GetTaskDictForType(TaskType::BattleDaily))
    if (info->CanGet(player) && !FindTask(player, &TaskData::TaskClassId, id)) fresh.push_back(id);
  if (fresh.empty()) return false;

  // Those that he has had lately are left out, the latest first, as long as another one remains.
  for (int32_t id : std::views::reverse(player.ExcludeDailyBattleTasks))
    if (fresh.Count() > 1) fresh.Remove(id);
  Add(player, *TaskManager::GetTaskInfo(fresh[RandomUtils::Below(fresh.Count())]));
  return true;
}

// Takes a daily task away from the player, and notes it, so that AddDaily doesn't draw it again soon.
static void RemoveDaily(TaskService& tasks, Player& player, const Ref<TaskData>& task) {
  player.RemoveTask(task);
  player.AddExludeDailyBattleTask(task->TaskClassId);
  tasks.saved.LastDailies[player.Id] = player.ExcludeDailyBattleTasks;
}

static constexpr int64_t kDailyPeriod = 8 * 3'600'000;  // A task falls due every eight hours.

// While the player's list is full, due tasks wait.
static bool IsDailyDue(const Player& player) {
  constexpr int32_t kMostInList = 3;
  return player.LastDailyBattleTaskRefreshTime.AddMilliseconds(kDailyPeriod) <= DateTime::Now() &&
         player.GetDailyBatlleTaskCount() < kMostInList;
}

bool TaskService::AddDueDailies(Player& player) {
  // When the last task that he has got fell due. Each further one moves this on by a period, until no more is due.
  auto& lastTime = player.LastDailyBattleTaskRefreshTime;
  // After a long absence no more tasks than these wait for a place in his list. Older ones are lost.
  constexpr int64_t kMostWaiting = 16;
  auto earliestTime = DateTime::FromMilliseconds(LocalServer::Now() - kMostWaiting * kDailyPeriod);
  bool hasAdded = false;
  while (IsDailyDue(player)) {
    if (!AddDaily(player)) break;
    lastTime = std::max(lastTime, earliestTime).AddMilliseconds(kDailyPeriod);
    hasAdded = true;
  }
  return hasAdded;
}

// This runs at each connect, so that the player also gets new tasks of the table. Those that he has already stay as
// they are, unless they have expired too early.
void TaskService::AddSeasonTasks(Player& player) {
  int32_t lastWeek = TaskManager::GetSeasonMaxWeek(player.Season);
  for (auto& [id, info] : TaskManager::GetTaskDictForType(TaskType::BattleWeekly)) {
    bool isOfAnySeason = info->Season < 0;
    if (!isOfAnySeason && info->Season != player.Season) continue;
    // Whoever comes in the middle of a season can't do the tasks of the weeks before. Otherwise his matches would count
    // for all of them at once, and the first that he finishes would lie many pages back. The tasks of the last week
    // stay open until the season ends, which can be some days later.
    bool isOver = info->Week < lastWeek && StartOfWeek(*info, player).AddDays(7) <= DateTime::Now();
    auto task = Add(player, *info, isOver ? TaskState::Expired : TaskState::Working);
    // The player got the task while the computer's clock was ahead, so it has expired too early.
    if (!isOver && task->TaskState == TaskState::Expired) task->TaskState = TaskState::Working;
  }
  for (auto& [id, info] : TaskManager::GetTaskDictForType(TaskType::Title)) Add(player, *info);
}

void TaskService::StartSeason(Player& player) {
  for (auto& task : TaskManager::TasksOf(player, TaskType::BattleWeekly)) player.RemoveTask(task);
  AddSeasonTasks(player);
}

void TaskService::PlayerCreated(Player& player) {
  // A day ago, so that three tasks are due at once.
  player.LastDailyBattleTaskRefreshTime = DateTime::FromMilliseconds(LocalServer::Now()).AddDays(-1);
  AddDueDailies(player);
  AddSeasonTasks(player);
  bool isNewcomer = player.Name.empty();
  if (isNewcomer) return;
  // The server also makes players who start as if they had played for a while. They have done one of the tasks.
  auto dailies = TaskManager::TasksOf(player, TaskType::BattleDaily);
  if (!dailies.empty()) Count(*dailies[0], dailies[0]->Info()->CompleteTimes());
}

void TaskService::PlayerConnecting(Player& player) {
  AddSeasonTasks(player);
  AddDueDailies(player);
}

void TaskService::Started() {
  for (auto& [id, dailies] : saved.LastDailies)
    if (auto player = server->FindPlayerToChange(id)) player->ExcludeDailyBattleTasks = dailies;
  server->Get<GameService>().OnPlayerResult.Add(this, &TaskService::AfterMatch);
}

// ---- counting

// The player has done something so many times more, which counts in all his tasks of this type.
void TaskService::Advance(Player& player, const Text& contentType, int32_t times) {
  for (auto& task : player.Tasks)
    if (task->Info() && task->Info()->ContentType == contentType) Count(*task, times);
  SendTasks(player);
}

// How many times a match has done what the task wants, as far as the match has gone. Weekly tasks of later weeks don't
// count yet.
static int32_t CountInMatch(const TaskInfo& task, const Player& player, int32_t game, const MatchResult::Line& line,
                            bool isOver) {
  auto fits = [](const List<int32_t>& wanted, int32_t id) { return wanted.empty() || wanted.contains(id); };
  int32_t hero = ItemState::HeroOf(line.player->CharacterClassId);
  if (!fits(task.GameClassIds, game) || !fits(task.CharacterIds, hero)) return 0;
  if (task.TaskType == TaskType::BattleWeekly && DateTime::Now() < StartOfWeek(task, player)) return 0;

  // Against monsters KillCount counts these, who are no knock-outs.
  int32_t knockOuts = HasRivals(*GameManager::GetGameInfo(game)) ? line.data->KillCount : 0;
  Map<Text, int32_t> counts{{"PlayGame", isOver}, {"WinGame", line.win}, {"Mvp", line.mvp}, {"Kill", knockOuts}};
  for (auto& [weapon, used] : line.data->WeaponData) counts["WeaponPick"] += used->PickCount;
  return counts.Get(task.ContentType);
}

void TaskService::AfterMatch(PlayerResult& result) {
  auto& [player, match, line, msg] = result;
  if (!match.IsCounted() || line.hasLeft) return;
  for (auto& task : player.Tasks) {
    auto info = task->Info();
    if (info) Count(*task, CountInMatch(*info, player, match.info->ClassId, line, /*isOver=*/true));
  }
  SendTasks(player);
}

// Tells a player in his match, once for each, of the tasks that he completes there. They are counted only at its end.
void TaskService::SendCompletedTasks(const Player& player) {
  auto* match = server->Get<GameService>().MatchOf(player.Id);
  // Neither training nor a match among friends is counted, as MatchResult::IsCounted says at the end.
  if (!match || !match->info.InGameRecord || match->order.IsFriendly()) return;
  auto* seat = match->SeatOf(player.Id);
  if (seat->hasFinished || match->phase != sim::Match::Phase::Playing) return;
  auto& announced = myAnnounced[player.Id];
  if (announced.match != match->game->Id) announced = {.match = match->game->Id};
  for (auto& task : player.Tasks) {
    auto info = task->Info();
    if (!info || task->TaskState != TaskState::Working) continue;
    int32_t times = CountInMatch(*info, player, match->info.ClassId, {seat->player, seat->data}, /*isOver=*/false);
    bool completes = times > 0 && task->CompletedTimes + times >= info->CompleteTimes();
    if (completes && announced.tasks.Add(task->TaskId))
      match->SendTo(seat, MsgType::GAME_BATTLE_TASK_COMPLETE, WithValue<GameIntMsg>(task->TaskClassId));
  }
}

void TaskService::Step() {
  constexpr int64_t kEveryMs = 1000;
  if (!LocalServer::HasPassedSince(myLastRound, kEveryMs)) return;
  myLastRound = LocalServer::Now();
  for (auto* player : server->OnlinePlayers()) {
    if (IsDailyDue(*player)) {
      bool hasNewTask = AddDueDailies(server->GetPlayerToChange(player->Id));
      if (hasNewTask) SendTasks(*player);
    }
    SendCompletedTasks(*player);
  }
}

// ---- requests

static Ref<TaskData> RequireTask(const Player& player, int32_t taskId) {
  auto task = FindTask(player, &TaskData::TaskId, taskId);
  Require(task && task->Info(), ErrCode::PLAYER_TASK_NOT_EXIST);
  return task;
}

static auto Claim(TaskService& tasks, Call& call, Player& player, const IntRequest& req) {
  auto task = RequireTask(player, req.Val);
  Require(task->TaskState != TaskState::Received, ErrCode::PLAYER_TASK_HAS_RECEIVED);
  Require(task->TaskState != TaskState::Expired, ErrCode::PLAYER_TASK_EXPIRED);
  Require(task->CanGetReward(), ErrCode::PLAYER_TASK_STILL_WORKING);
  task->TaskState = TaskState::Received;
  if (task->Info()->TaskType == TaskType::BattleDaily) {  // Its place in the list is free for the next one.
    RemoveDaily(tasks, player, task);
    tasks.AddDueDailies(player);
  }
  call.AfterReply([&] { tasks.SendTasks(player); });
  return RewardsReply(Give(player, task->Info()->Reward, DCSourceOperate::CompleteTask));
}
ANSWER(PLAYER_RECEIE_TASK_REWARD, Claim)

void TaskService::Replace(Player& player, const IntRequest& req) {
  auto task = RequireTask(player, req.Val);
  int32_t replaced = TaskManager::CountReplacedToday(player);
  Require(replaced < TaskManager::kReplacementsADay, ErrCode::PLAYER_BATTLE_TASK_REPLACE_ONCE);
  Require(task->Info()->TaskType == TaskType::BattleDaily);
  Require(!task->CanGetReward());  // It was finished while the player was asked, and its reward would be lost.
  bool hasNewTask = AddDaily(player);
  Require(hasNewTask);
  RemoveDaily(*this, player, task);  // only now, so that he can't have drawn the same task again
  player.BattleTaskReplaceTimesToday = replaced + 1;
  player.LastDailyBattleTaskReplaceTime = DateTime::Now();
  SendTasks(player);
}
ANSWER(PLAYER_REPLACE_BATTLE_TASK, &TaskService::Replace)
