#pragma once
// The players' tasks, for all services. Each change is pushed.
//
//   auto& tasks = server.Get<TaskService>();
//   tasks.Assign(player, 34001);            // by its id in the table; if he has it already, it stays as it is
//   tasks.Advance(player, "ThrowBall", 3);  // all tasks that he works on with that content_type
//
// Matches advance PlayGame, WinGame, Mvp, Kill and WeaponPick by themselves, if the task's games and heroes fit.

#include "server/service.h"

struct PlayerResult;
struct TaskInfo;

class TaskService : public Service {
 public:
  Ref<TaskData> Assign(Player& player, int32_t taskClassId);
  void Advance(Player& player, const Text& contentType, int32_t times = 1);
  // Sends the player all his tasks. Needed after a change of Player::Tasks that wasn't made by this service.
  void SendTasks(const Player& player);
  // Gives the player the daily tasks that have fallen due, one every eight hours. Returns whether there were any.
  bool AddDueDailies(Player& player);
  // Replaces the weekly tasks of the last season by those of the player's new one.
  void StartSeason(Player& player);
  // Answers the request to exchange a daily task for another one.
  void Replace(Player& player, const IntRequest& req);

  void Started() override;
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void Step() override;

  struct Saved {
    // By player: the class ids of the daily tasks that he has had lately. His own record doesn't save them.
    SavedMap<int32_t, List<int32_t>> LastDailies;
    DESCRIBE(Saved, LastDailies)
  } saved;

 private:
  void AfterMatch(PlayerResult& result);
  // Returns the player's task. One that he has already stays as it is.
  Ref<TaskData> Add(Player& player, const TaskInfo& info, TaskState state = TaskState::Working);
  bool AddDaily(Player& player);
  void AddSeasonTasks(Player& player);
  void SendCompletedTasks(const Player& player);

  int64_t myLastRound = 0;
  struct Announced {
    int32_t match = 0;
    Set<int32_t> tasks = {};
  };
  Map<int32_t, Announced> myAnnounced;  // by player: the tasks whose end he has been told in his last match
};
