#include "progression/task_manager.h"

#include "core/codec.h"
#include "core/config_steps.h"

CONFIG_STEP(TaskManager)

static Table<int32_t, TaskInfo> sTasks;

void TaskManager::Init() { sTasks.Load("AssetBundles/Config/task.csv", "id"); }
Ptr<const TaskInfo> TaskManager::GetTaskInfo(int32_t id) { return std::as_const(sTasks).Find(id); }
