#include "server/tasks.h"

#include "collection/item_state.h"
#include "model/game_manager.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "server/game/match.h"
#include "server/rewards.h"

SERVICE(TaskService)

static Ref<TaskData> Held(const Player& player, int32_t TaskData::* key, int32_t value) {
  auto found = std::ranges::find_if(player.Tasks, [&](auto& task) { return (*task).*key == value; });
  return found == player.Tasks.end() ? nullptr : *found;
}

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

void TaskService::Add(Player& player, const TaskInfo& info) {
  if (!Held(player, &TaskData::TaskClassId, info.Id)) player.AddTask(TaskManager::NewTaskData(info.Id), false);
}

Ref<TaskData> TaskService::Assign(Player& player, int32_t taskClassId) {
  Add(player, *TaskManager::GetTaskInfo(taskClassId));
  SendTasks(player);
  return Held(player, &TaskData::TaskClassId, taskClassId);
}

bool TaskService::AddDaily(Player& player) {
  List<Ptr<const TaskInfo>> fresh;
  for (auto& [id, info] : TaskManager::GetTaskDictForType(TaskType::BattleDaily))
    if (info->CanGet(player) && !Held(player, &TaskData::TaskClassId, id)) fresh.push_back(info);
  if (!fresh.empty()) Add(player, *fresh[RandomUtils::Below(fresh.Count())]);
  return !fresh.empty();
}

// One more is due every eight hours; they wait, up to a limit, while his list is full.
bool TaskService::AddDueDailies(Player& player) {
  constexpr int64_t kPeriod = 8 * 3'600'000, kMostWaiting = 16, kMostHeld = 3;
  auto& since = player.LastDailyBattleTaskRefreshTime;
  bool added = false;
  while (since.AddMilliseconds(kPeriod) <= DateTime::Now() && player.GetDailyBatlleTaskCount() < kMostHeld &&
         AddDaily(player)) {
    since = std::max(since, DateTime::FromMilliseconds(LocalServer::Now() - kMostWaiting * kPeriod));
    since = since.AddMilliseconds(kPeriod);
    added = true;
  }
  return added;
}

// What he holds or has done already stays as it is, so that he also gets those that the table has had added.
void TaskService::AddSeasonTasks(Player& player) {
  for (auto& [id, info] : TaskManager::GetTaskDictForType(TaskType::BattleWeekly))
    if (info->Season == player.Season || info->Season < 0) Add(player, *info);
  for (auto& [id, info] : TaskManager::GetTaskDictForType(TaskType::Title)) Add(player, *info);
}

void TaskService::StartSeason(Player& player) {
  for (auto& task : TaskManager::TasksOf(player, TaskType::BattleWeekly)) player.RemoveTask(task);
  AddSeasonTasks(player);
}

void TaskService::PlayerCreated(Player& player) {
  player.LastDailyBattleTaskRefreshTime = DateTime::FromMilliseconds(LocalServer::Now()).AddDays(-1);
  AddDueDailies(player);
  AddSeasonTasks(player);
  if (player.Name.empty()) return;
  auto daily = TaskManager::TasksOf(player, TaskType::BattleDaily);  // who has played has got somewhere
  if (!daily.empty()) Count(*daily[0], daily[0]->Info()->CompleteTimes());
}

void TaskService::PlayerConnecting(Player& player) {
  AddSeasonTasks(player);
  AddDueDailies(player);
}

// ---- counting

void TaskService::Started() { server->Get<GameService>().OnPlayerResult.Add(this, &TaskService::AfterMatch); }

void TaskService::Advance(Player& player, const Text& contentType, int32_t times) {
  for (auto& task : player.Tasks)
    if (task->Info() && task->Info()->ContentType == contentType) Count(*task, times);
  SendTasks(player);
}

// What a match, as far as it has gone, adds to a task. Those of later weeks don't count yet.
static int32_t DoneFor(const TaskInfo& task, const Player& player, int32_t game, const MatchResult::Line& line,
                       bool over) {
  auto fits = [](const List<int32_t>& wanted, int32_t id) { return wanted.empty() || wanted.contains(id); };
  auto opens = SeasonManager::GetSeasonInfo(player.Season)->StartTime.AddDays(7 * (task.Week - 1));
  if (!fits(task.GameClassIds, game) || !fits(task.CharacterIds, ItemState::HeroOf(line.player->CharacterClassId)) ||
      (task.TaskType == TaskType::BattleWeekly && DateTime::Now() < opens))
    return 0;
  int32_t knockOuts = HasRivals(*GameManager::GetGameInfo(game)) ? line.data->KillCount : 0;
  Map<Text, int32_t> done{{"PlayGame", over}, {"WinGame", line.win}, {"Mvp", line.mvp}, {"Kill", knockOuts}};
  for (auto& [weapon, used] : line.data->WeaponData) done["WeaponPick"] += used->PickCount;
  return done.Get(task.ContentType);
}

void TaskService::AfterMatch(PlayerResult& result) {
  auto& [player, match, line, msg] = result;
  if (!match.IsCounted() || line.hasLeft) return;
  for (auto& task : player.Tasks)
    if (auto info = task->Info())
      if (int32_t times = DoneFor(*info, player, match.info->ClassId, line, true)) Count(*task, times);
  SendTasks(player);
}

// Tells him in his match of the tasks that it has completed.
void TaskService::SendCompletedTasks(const Player& player) {
  auto* match = server->Get<GameService>().MatchOf(player.Id);
  auto* seat = match && match->info.InGameRecord && !match->order.IsFriendly() ? match->SeatOf(player.Id) : nullptr;
  if (!seat || seat->hasFinished || match->phase != sim::Match::Phase::Playing) return;
  auto& announced = myAnnounced[player.Id];
  if (std::exchange(announced.match, match->game->Id) != match->game->Id) announced.tasks.clear();
  for (auto& task : player.Tasks) {
    if (!task->Info() || task->TaskState != TaskState::Working) continue;
    int32_t times = DoneFor(*task->Info(), player, match->info.ClassId, {seat->player, seat->data}, false);
    if (times > 0 && task->CompletedTimes + times >= task->Info()->CompleteTimes() && announced.tasks.Add(task->TaskId))
      match->SendTo(seat, MsgType::GAME_BATTLE_TASK_COMPLETE, WithValue<GameIntMsg>(task->TaskClassId));
  }
}

void TaskService::Step() {
  constexpr int64_t kEvery = 1000;
  if (std::abs(LocalServer::Now() - myLastRound) < kEvery) return;
  myLastRound = LocalServer::Now();
  for (auto& entry : server->Players()) {
    if (!server->IsOnline(entry.first)) continue;
    auto& player = server->GetPlayer(entry.first);
    if (AddDueDailies(player)) SendTasks(player);
    SendCompletedTasks(player);
  }
}

// ---- requests

static Ref<TaskData> TaskOf(const Player& player, int32_t taskId) {
  auto task = Held(player, &TaskData::TaskId, taskId);
  Require(task && task->Info(), ErrCode::PLAYER_TASK_NOT_EXIST);
  return task;
}

static auto Claim(TaskService& tasks, Call& call, Player& player, const IntRequest& req) {
  auto task = TaskOf(player, req.Val);
  Require(task->TaskState != TaskState::Received, ErrCode::PLAYER_TASK_HAS_RECEIVED);
  Require(task->TaskState != TaskState::Expired, ErrCode::PLAYER_TASK_EXPIRED);
  Require(task->CanGetReward(), ErrCode::PLAYER_TASK_STILL_WORKING);
  task->TaskState = TaskState::Received;
  if (task->Info()->TaskType == TaskType::BattleDaily) {
    player.RemoveTask(task);
    tasks.AddDueDailies(player);
  }
  call.AfterReply([&] { tasks.SendTasks(player); });
  return RewardsReply(Give(player, task->Info()->Reward, DCSourceOperate::CompleteTask));
}
ANSWER(PLAYER_RECEIE_TASK_REWARD, Claim)

void TaskService::Replace(Player& player, const IntRequest& req) {
  auto task = TaskOf(player, req.Val);
  int32_t replaced = TaskManager::CountReplacedToday(player);
  Require(replaced < TaskManager::kReplacementsADay, ErrCode::PLAYER_BATTLE_TASK_REPLACE_ONCE);
  Require(task->Info()->TaskType == TaskType::BattleDaily && AddDaily(player));
  player.RemoveTask(task);
  player.BattleTaskReplaceTimesToday = replaced + 1;
  player.LastDailyBattleTaskReplaceTime = DateTime::Now();
  SendTasks(player);
}
ANSWER(PLAYER_REPLACE_BATTLE_TASK, &TaskService::Replace)
