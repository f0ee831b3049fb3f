#pragma once
// What players can be asked to do. The server hands out tasks and counts; a player's own are TaskData in his record.

#include "core/callback.h"
#include "core/json.h"
#include "core/table.h"
#include "progression/task_data.h"

struct ChestRewardData;
struct Player;

ENUM(TaskType, BattleDaily, BattleWeekly, PlayerNovice, RewardTest, Title, Return, Celebration)
ENUM(TaskDifficultType, Easy, Medium, Hard, Hell)

struct TaskCompleteMsg {
  Text ServiceName;
  Map<Text, Json> ReqParam;
  DESCRIBE(TaskCompleteMsg, ServiceName, ReqParam)
};

struct TaskInfo {
  int32_t Id = 0;
  Text Name, Desc;  // keys
  ::TaskType TaskType{};
  bool IsGameTask = false;
  Text ContentType;
  int32_t Season = 0, Week = 0;  // `Season` -1: in every season
  bool KeepTrack = false;
  Text EventParams = "{}";
  Map<int32_t, int32_t> Reward;  // amounts by collection id
  TaskCompleteMsg FinishMsg;
  // A match counts only if it was one of these games, played with one of these heroes. An empty list allows all.
  List<int32_t> GameClassIds, CharacterIds;
  TaskDifficultType DifficultType{};
  DateTime StartTime, EndTime = DateTime::Of(9999, 12, 31, 23, 59, 59);
  int32_t DailyRefreshTime = 0;  // Nothing uses this or DailyRefresh so far.
  DESCRIBE(TaskInfo, Id, Name, Desc, TaskType, IsGameTask, ContentType, Season, Week, KeepTrack, EventParams, Reward,
           FinishMsg, GameClassIds, CharacterIds, DifficultType, StartTime, EndTime, DailyRefreshTime)
  OPTIONAL_COLUMNS(KeepTrack, EventParams, FinishMsg, GameClassIds, CharacterIds, StartTime, EndTime, DailyRefreshTime)
  COLUMN_NAMES(TaskType = type, GameClassIds = game_id, CharacterIds = character_id)

  bool DailyRefresh = false;
  // How often the thing must be done. The table has a number or the name of a constant: then the number is -1, and
  // CompleteTimes() looks the constant up.
  int32_t iCompletedTimes = 0;
  Text sCompletedTimes;

  int32_t CompleteTimes() const;
  void InitCompletedTimes(const Text& str);
  bool CanGet(const Player& player) const;  // whether the task may be given to that player
  TaskInfo Clone() const { return *this; }
};

struct TaskManager {
  // Keys of a task's AdditionParams. The local server doesn't use the first, by which one task can stand in for
  // another.
  static constexpr auto WrapTaskClassIdKey = "WrapTaskClassId", TaskRefreshTimeKey = "TaskRefreshTime";

  static void Init();
  static Ptr<const TaskInfo> GetTaskInfo(int32_t id);
  static const Map<int32_t, TaskInfo>& GetAllTasks();
  static const Map<int32_t, Ptr<const TaskInfo>>& GetTaskDictForType(TaskType type);
  static Ref<TaskData> NewTaskData(int32_t id);  // null for an unknown task
  static int32_t GetSeasonMaxWeek(int32_t season);
  static int32_t GetTitleTaskTitleId(const TaskInfo& task);  // 0 for one without a reward

  static List<Ref<TaskData>> TasksOf(const Player& player, TaskType type);  // in the order of the player's record
  static int32_t CountReplacedToday(const Player& player);
  static constexpr int32_t kReplacementsADay = 3;
};

// A refusal is shown. The tasks themselves change by a push, which raises MyEventManager::OnTaskUpdate.
struct OperPlayerReceiveTaskReward {
  static void DoOperation(int32_t taskId, Callback<void(const List<Ref<ChestRewardData>>&)> onSuc = {},
                          Callback<void(int32_t errCode)> onError = {});
};

struct OperPlayerReplaceBattleTask {
  static void DoOperation(int32_t taskId, Callback<void()> callback = {});
};
