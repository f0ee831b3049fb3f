#pragma once
// Minors may play for 90 minutes a day. Five minutes before the end the player is warned. From then on until the next
// day he can begin no match, but the one that he is in goes on.

#include "server/service.h"

class ChildProtectionService : public Service {
 public:
  static bool IsMinor(const Player& player);
  int64_t TimeLeft(const Player& player) const;   // in ms, of the time that a minor may play today
  bool IsNearlyOver(const Player& player) const;  // a minor's time for today; also said when it is over

  void Started() override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void PlayerDisconnected(Player& player) override { myPresent.erase(player.Id); }
  void Step() override;
  // The client tells whether its window has the focus. Without it time stands still, unless the end was announced.
  void SetFocus(Player& player, const BoolRequest& req) { myPresent[player.Id].isAway = !req.Val; }

  struct Day {
    int64_t Number = 0;  // the day's number in the server's calendar
    int64_t Played = 0;  // in ms
    DESCRIBE(Day, Number, Played)
  };
  struct Saved {
    SavedMap<int32_t, Day> Days;  // by player: the last day on which he has played
    DESCRIBE(Saved, Days)
  } saved;

 private:
  struct Presence {
    bool isAway = false;    // The player's window has no focus.
    bool isWarned = false;  // The player has been told that his time ends.
  };
  void SendWarning(const Player& player);

  Map<int32_t, Presence> myPresent;  // by player, of those who are online
  int64_t myLastRound = LocalServer::Now();
};
