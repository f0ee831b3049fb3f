#include "progression/task_manager.h"

#include "account/me.h"
#include "battle_ui/hud/battle_msg.h"
#include "collection/collection_manager.h"
#include "core/to_number.h"
#include "model/game.h"
#include "model/game_player.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "progression/config_const_manager.h"
#include "progression/function_limits.h"
#include "progression/records.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"

CONFIG_STEP(TaskManager)

// ---- the table

static Table<int32_t, TaskInfo> sTasks;
static Map<TaskType, Map<int32_t, Ptr<const TaskInfo>>> sTasksByType;

int32_t TaskInfo::CompleteTimes() const {
  return sCompletedTimes.empty() ? iCompletedTimes : ConfigConstManager::GetInt(sCompletedTimes);
}

// `str` is a number or the name of a constant. For a name the number is -1, and CompleteTimes() looks the constant up.
void TaskInfo::InitCompletedTimes(const Text& str) {
  auto number = ToNumber<int32_t>(str);
  iCompletedTimes = number.value_or(-1);
  sCompletedTimes = number ? Text() : str;
  if (!number) ConfigConstManager::EnsureExist(str);
}

// A task for certain games or heroes is only given to a player who can play one of them.
bool TaskInfo::CanGet(const Player& player) const {
  auto isOpen = [&](int32_t game) { return !FunctionLimitManager::IsGameLimit(&player, game); };
  auto isOwned = [&](int32_t hero) { return player.FindCollectionsByType(CollectionType::Character).contains(hero); };
  return (GameClassIds.empty() || std::ranges::any_of(GameClassIds, isOpen)) &&
         (CharacterIds.empty() || std::ranges::any_of(CharacterIds, isOwned));
}

// Each title is won by a task of its own. The last three digits of their ids are the same. This logs the tasks in the
// table whose reward isn't exactly their title.
static void CheckTitleTasks() {
  constexpr int32_t kFirstTitle = 16000;
  Set<int32_t> titles;
  for (auto& [id, task] : TaskManager::GetTaskDictForType(TaskType::Title)) {
    // "The reward of task {} is set wrongly: {}"
    auto report = [id = id](std::string_view what) { LogUtils::Error("任务 {} 奖励配置有误，{}", id, what); };
    int32_t title = id % 1000 + kFirstTitle;
    if (task->Reward.size() != 1) {
      report("数量应为1");  // "there must be one item"
    } else if (!task->Reward.contains(title)) {
      report(Format("配置的物品ID应为 {0}", title));  // "the item must be {0}"
    } else {
      auto info = CollectionManager::GetCollectionInfo(title);
      // "the item is no title", "another task has the title {0} as well", "its count must be 1"
      if (!info || info->CollectionType != CollectionType::Title) report("配置的奖励不是称号");
      if (!titles.Add(title)) report(Format("配置的称号物品 {0} 与其他任务重复了", title));
      if (task->Reward.at(title) != 1) report("配置的奖励数量应为1");
    }
  }
}

void TaskManager::Init() {
  sTasks.Load("AssetBundles/Config/task.csv", "id", [](TaskInfo& task, const CsvRow& cells) {
    task.InitCompletedTimes(cells.At<Text>("complete_times"));
    task.DailyRefresh = cells.Has("daily_refresh_time");
  });
  sTasksByType.clear();
  for (auto& [id, task] : sTasks) sTasksByType[task.TaskType][id] = &task;
  CheckTitleTasks();
}

Ptr<const TaskInfo> TaskManager::GetTaskInfo(int32_t id) { return std::as_const(sTasks).Find(id); }
const Map<int32_t, TaskInfo>& TaskManager::GetAllTasks() { return sTasks; }

const Map<int32_t, Ptr<const TaskInfo>>& TaskManager::GetTaskDictForType(TaskType type) { return sTasksByType[type]; }

Ref<TaskData> TaskManager::NewTaskData(int32_t id) {
  if (!GetTaskInfo(id)) return nullptr;
  auto task = New<TaskData>();
  task->TaskClassId = id;
  return task;
}

int32_t TaskManager::GetSeasonMaxWeek(int32_t season) {
  int32_t last = 1;
  for (auto& [id, task] : sTasks) {
    bool comesEverySeason = task.Season < 0;
    if (comesEverySeason || task.Season == season) last = std::max(last, task.Week);
  }
  return last;
}

// A title task's only reward is the title.
int32_t TaskManager::GetTitleTaskTitleId(const TaskInfo& task) {
  return task.Reward.empty() ? 0 : task.Reward.begin()->first;
}

// ---- a player's tasks

List<Ref<TaskData>> TaskManager::TasksOf(const Player& player, TaskType type) {
  static Set<int32_t> sUnknown;
  List<Ref<TaskData>> tasks;
  for (auto& task : player.Tasks) {
    if (auto info = task->Info()) {
      if (info->TaskType == type) tasks.push_back(task);
    } else if (sUnknown.Add(task->TaskClassId)) {  // logged only once
      LogUtils::Error("There is no task {}", task->TaskClassId);
    }
  }
  return tasks;
}

int32_t TaskManager::CountReplacedToday(const Player& player) {
  // In spite of its name, CalcDaysUtc takes times in UTC and counts days by the servers' calendar.
  bool today = TimeManager::CalcDaysUtc(player.LastDailyBattleTaskReplaceTime, TimeManager::GetDateTime()) == 0;
  return today ? player.BattleTaskReplaceTimesToday : 0;
}

// ---- requests and pushes

void OperPlayerReceiveTaskReward::DoOperation(int32_t taskId, Callback<void(const List<Ref<ChestRewardData>>&)> onSuc,
                                              Callback<void(int32_t)> onError) {
  auto refused = [=](int32_t errCode) {
    ShowError(errCode);
    onError(errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_RECEIE_TASK_REWARD, taskId, refused, [=](const PlayerRewardResponse& rep) {
    Me().Award(rep.CollectionList, DCSourceOperate::CompleteTask);
    onSuc(rep.CollectionList);
  });
}

void OperPlayerReplaceBattleTask::DoOperation(int32_t taskId, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_REPLACE_BATTLE_TASK, taskId, ShowError, [=] {
    auto& player = Me();
    // First the count: by the time of the last replacement it knows whether that was today.
    player.BattleTaskReplaceTimesToday = TaskManager::CountReplacedToday(player) + 1;
    player.LastDailyBattleTaskReplaceTime = TimeManager::GetDateTime();
    callback();
  });
}

static void MsgPlayerTaskUpdate(Player& player, const PlayerTaskUpdateMsg& msg) {
  auto& tasks = player.Tasks;
  // With UpdateAll the message holds all of the player's tasks, otherwise only those that have changed.
  auto isGone = [&](auto& task) { return msg.UpdateAll || msg.RemoveTaskList.contains(task->TaskId); };
  tasks.erase(std::remove_if(tasks.begin(), tasks.end(), isGone), tasks.end());
  for (auto& task : msg.TaskList) {
    if (!task) continue;
    auto held = std::ranges::find(tasks, task->TaskId, [](auto& known) { return known->TaskId; });
    if (held == tasks.end())
      tasks.push_back(task);
    else
      *held = task;
  }
  player.LastDailyBattleTaskRefreshTime = msg.LastDailyRefreshTime;
  MyEventManager::OnTaskUpdate();
}
PLAYER_PUSH(PLAYER_TASK_UPDATE, MsgPlayerTaskUpdate)

// What the server notes beside a task, by the task's id: for one that wants several heroes, those that have counted.
static void MsgPlayerTaskExtraInfo(Player& player, const PlayerTaskExtraInfoMsg& msg) {
  player.TaskExtraInfo = msg.TaskExtraInfo;
}
PLAYER_PUSH(PLAYER_TASKEXTRAINFO, MsgPlayerTaskExtraInfo)

// The player has completed a task during a match. The message has the task's class id.
static void MsgBattleTaskComplete(Game&, const GameIntMsg& msg) {
  if (auto messages = BattleMsgManager::Instance()) messages->ShowTaskCompleteMsg(msg.Val);
}
GAME_PUSH(GAME_BATTLE_TASK_COMPLETE, MsgBattleTaskComplete)
