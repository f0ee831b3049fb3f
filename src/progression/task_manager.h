#pragma once
#include "core/table.h"

ENUM(TaskType, BattleDaily, BattleWeekly, PlayerNovice, RewardTest, Title, Return, Celebration)

struct TaskInfo {
  int32_t Id = 0;
  ::TaskType TaskType{};
  Text Name;           // a key
  int32_t Season = 0;  // -1: of all
  int32_t CompleteTimes = 0;
  Map<int32_t, int32_t> Reward;  // amounts by collection id
  DESCRIBE(TaskInfo, Id, TaskType, Name, Season, Reward)
  COLUMN_NAMES(TaskType = type)
};

// The table of what players can be asked to do.
struct TaskManager {
  static void Init();
  static Ptr<const TaskInfo> GetTaskInfo(int32_t id);
  static const Map<int32_t, TaskInfo>& GetAllTasks();
  static int32_t GetTitleTaskTitleId(const TaskInfo& task);  // 0 for one without a reward
};
