#include "progression/task_manager.h"

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/to_number.h"

CONFIG_STEP(TaskManager)

static Table<int32_t, TaskInfo> sTasks;

void TaskManager::Init() {
  sTasks.Load("AssetBundles/Config/task.csv", "id", [](TaskInfo& task, const CsvRow& cells) {
    task.CompleteTimes = ToNumber<int32_t>(cells.At<Text>("complete_times")).value_or(0);
  });
}

const Map<int32_t, TaskInfo>& TaskManager::GetAllTasks() { return sTasks; }

int32_t TaskManager::GetTitleTaskTitleId(const TaskInfo& task) {
  return task.Reward.empty() ? 0 : task.Reward.begin()->first;
}

Ptr<const TaskInfo> TaskManager::GetTaskInfo(int32_t id) { return std::as_const(sTasks).Find(id); }
