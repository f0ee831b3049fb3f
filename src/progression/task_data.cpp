#include "progression/task_data.h"

#include "progression/task_manager.h"

Ptr<const TaskInfo> TaskData::Info() const { return _Info ? _Info.get() : TaskManager::GetTaskInfo(TaskClassId); }
void TaskData::SetInfo(const TaskInfo& info) { _Info = std::make_shared<const TaskInfo>(info); }

// A task can be claimed from the moment that its count is full, even before the server marks it as completed.
bool TaskData::CanGetReward() const {
  if (TaskState != ::TaskState::Working) return TaskState == ::TaskState::Completed;
  return Info() && CompletedTimes >= Info()->CompleteTimes();
}

bool TaskData::IsComplete() const { return TaskState == ::TaskState::Received || CanGetReward(); }

// False if the task has no such value.
bool TaskData::TryGetAddtionParam(const Text& key, Text& param) const {
  param = AdditionParams.Get(key);
  return AdditionParams.contains(key);
}
