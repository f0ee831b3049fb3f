#pragma once
#include "core/table.h"

ENUM(TaskType, BattleDaily, BattleWeekly, PlayerNovice, RewardTest, Title, Return, Celebration)

struct TaskInfo {
  int32_t Id = 0;
  ::TaskType TaskType{};
  DESCRIBE(TaskInfo, Id, TaskType)
  COLUMN_NAMES(TaskType = type)
};

// The table of what players can be asked to do.
struct TaskManager {
  static void Init();
  static Ptr<const TaskInfo> GetTaskInfo(int32_t id);
};
