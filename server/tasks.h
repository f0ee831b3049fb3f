#pragma once
// The players' tasks, for all services. Each change is pushed.
//
//   auto& tasks = server.Get<TaskService>();
//   tasks.Assign(player, 34001);           // of the table; what he holds already stays as it is
//   tasks.Advance(player, "ThrowBall", 3);  // all that he works on with that content_type
//
// Matches advance PlayGame, WinGame, Mvp, Kill and WeaponPick by themselves, as far as a task's games and heroes fit.

#include "server/service.h"

struct PlayerResult;
struct TaskInfo;

class TaskService : public Service {
 public:
  Ref<TaskData> Assign(Player& player, int32_t taskClassId);
  void Advance(Player& player, const Text& contentType, int32_t times = 1);
  void SendTasks(const Player& player);  // after he has changed Player::Tasks himself
  bool AddDueDailies(Player& player);
  void StartSeason(Player& player);
  void Replace(Player& player, const IntRequest& req);

  void Started() override;
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void Step() override;

 private:
  void AfterMatch(PlayerResult& result);
  void Add(Player& player, const TaskInfo& info);
  bool AddDaily(Player& player);
  void AddSeasonTasks(Player& player);
  void SendCompletedTasks(const Player& player);

  int64_t myLastRound = 0;
  struct Announced {
    int32_t match = 0;
    Set<int32_t> tasks;
  };
  Map<int32_t, Announced> myAnnounced;  // by player: of which tasks his last match has told him
};
