#pragma once
#include "server/service.h"

struct PlayerResult;

// What the players do at present, and how others see them.
class AccountService : public Service {
 public:
  Ref<PlayerBriefInfo> Brief(const Player& player) const;
  Ref<PlayerBriefStatus> StatusOf(int32_t playerId) const;
  void Started() override;
  void Found(Player& player) override;
  void Entered(Player& player, bool again) override;
  void Left(Player& player) override;
  void Step() override;

 private:
  void RecordMatch(PlayerResult& result);
  Map<int32_t, int32_t> myToldLevels;  // of those who are in
};
