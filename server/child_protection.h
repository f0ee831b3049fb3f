#pragma once

#include "server/service.h"

// Minors may play for a while each day. They are told before it ends, and then barred until the next day.
class ChildProtectionService : public Service {
 public:
  int64_t TimeLeft(const Player& player) const;  // in ms, of today

  void Started() override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void PlayerDisconnected(Player& player) override { myPresent.erase(player.Id); }
  void Step() override;
  void SetFocus(Player& player, const BoolRequest& req) { myPresent[player.Id].isAway = !req.Val; }

  struct Day {
    int64_t Number = 0, Played = 0;
    DESCRIBE(Day, Number, Played)
  };
  struct Saved {
    SavedMap<int32_t, Day> Days;  // by player
    DESCRIBE(Saved, Days)
  } saved;

 private:
  struct Presence {
    bool isAway = false, isWarned = false;
  };
  static bool IsProtected(const Player& player);
  void SendWarning(const Player& player);
  Map<int32_t, Presence> myPresent;
  int64_t myLastLook = LocalServer::Now();
};
