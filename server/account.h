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
  void Step() override;

 private:
  void RecordMatch(PlayerResult& result);

 public:
  struct Kept {
    Map<int32_t, int32_t> ToldLevels = Empty;  // the last that each has got his awards for
    DESCRIBE(Kept, ToldLevels)
  } kept;
};
