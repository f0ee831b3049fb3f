#pragma once

#include "server/service.h"

// Minors may play for a while each day. They are told before it ends, and then barred until the next day.
class ChildProtectionService : public Service {
 public:
  int64_t TimeLeft(const Player& player) const;  // in ms, of today

  void Started() override;
  void Entered(Player& player, bool again) override;
  void Left(Player& player) override { myPresent.erase(player.Id); }
  void Step() override;
  void Focus(Player& player, const BoolRequest& req) { myPresent[player.Id].isAway = !req.Val; }

  struct Day {
    int64_t Number = 0, Played = 0;
    DESCRIBE(Day, Number, Played)
  };
  struct Kept {
    Map<int32_t, Day> Days;  // by player
    DESCRIBE(Kept, Days)
  } kept;

 private:
  struct Presence {
    bool isAway = false, isWarned = false;
  };
  static bool IsProtected(const Player& player);
  void Tell(const Player& player);
  Map<int32_t, Presence> myPresent;
  int64_t myLastLook = LocalServer::Now();
};
