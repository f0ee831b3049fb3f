#pragma once
#include "server/service.h"

// What the players do at present, and how others see them.
class AccountService : public Service {
 public:
  Ref<PlayerBriefInfo> Brief(const Player& player) const;
  Ref<PlayerBriefStatus> StatusOf(int32_t playerId) const;
  void SetStatus(int32_t playerId, PlayerStatus status, int32_t gameClassId = 0);
  void Entered(Player& player, bool again) override;
  void Left(Player& player) override;

 private:
  Map<int32_t, Ref<PlayerBriefStatus>> myStatus;
};
