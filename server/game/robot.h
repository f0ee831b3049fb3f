#pragma once
// Steers a fighter by the commands that a player has. It thinks a few times a second, and the better its player's
// rank, the sooner it strikes and the truer it aims.

#include "server/game/fighter.h"

namespace sim {

constexpr float kSight = 11;

// Where the mode wants a robot to be.
struct Errand {
  Vector3 to;
  bool urgent = false;  // it fights only those who are in its way
  float within = 1;
  float sight = kSight;  // it minds no foe who is further away
};

class Robot {
 public:
  explicit Robot(Fighter& fighter);
  void Step();

  std::function<void()> script;  // in place of its own mind

 private:
  void Think();
  Body* Loot() const;
  void Fetch(Body& thing);
  void Strike(Fighter& foe);
  void Close(Fighter& foe);
  void Roam();
  Aim AimAt(const Fighter& foe);

  Fighter& me;
  Match& match;
  float myWit;  // from 0 to 1
  int32_t myNextThought = 0, myNextStrike = 0, myReleaseTime = 0;
  Vector3 myRoamPlace;
  float mySide = 1;  // to which it circles
};

}  // namespace sim
