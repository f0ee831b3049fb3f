#pragma once
// A task as a player has it, in his record or during a match. What is to be done stands in its row of the table of
// tasks (progression/task_manager.h).

#include "protocol/enums.h"
#include "protocol/message_bases.h"

struct TaskInfo;

struct TaskData : MySerializable {
  int32_t TaskId = 0;          // the task's id within the player's task list
  int32_t TaskClassId = 0;     // TaskInfo.Id of its table row
  int32_t CompletedTimes = 0;  // progress: how often the goal has been met
  ::TaskState TaskState{};
  Map<Text, Text> AdditionParams;  // extra values by key, may be null
  RECORD(TaskData, MySerializable, TaskId, TaskClassId, CompletedTimes, TaskState, AdditionParams)

  Ptr<const TaskInfo> Info() const;    // null for a class that the table lacks
  void SetInfo(const TaskInfo& info);  // a copy of it, in place of the table's
  bool CanGetReward() const;
  bool IsComplete() const;  // claimed or not
  bool TryGetAddtionParam(const Text& key, Text& param) const;
  void SetAdditionParam(const Text& key, const Text& value) { AdditionParams[key] = value; }

 private:
  std::shared_ptr<const TaskInfo> _Info;
};
