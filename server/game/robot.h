#pragma once
// Steers a fighter by the commands that a player has. A few times a second it does the first thing that it has a reason
// for: step out of a blow that is announced, strike who is in reach, follow the mode's errand, run for its life, fetch
// what it lacks, close in on a foe, or look around. All modes share this; each only says where it wants a robot, how
// much that matters, and whom it should fight.
//
// The stronger its side is to be, the sooner it strikes, the truer it aims and the earlier it saves itself. Monsters
// and who plays a part in the lesson may have settings of their own. Their factors stretch its pauses, its chances, its
// pace and how true it aims; if they list strategies, it does nothing else, and each only for its weight's share of the
// time.

#include "model/ai_info.h"
#include "server/game/fighter.h"

namespace sim {

constexpr float kSight = 11;

// Where the mode wants a robot to be.
struct Errand {
  Vector3 to;
  bool urgent = false;      // on its way it fights only those whom it meets
  float within = 1;         // it moves about there as far as this; with 0 it goes to the very spot
  float sight = kSight;     // it minds no foe who is further away, unless he has hurt it
  Fighter* prey = nullptr;  // whom it fights rather than others
};

class Robot {
 public:
  explicit Robot(Fighter& fighter);
  void Step();
  void Obey(const AIInfo& settings) { mySettings = settings; }
  void Kick(Vector3 to, bool high);  // the ball, which flies over who stands between if it is high

  std::function<void()> script;  // in place of its own mind

 private:
  void Think();
  bool Does(std::initializer_list<AiStrategyType> strategies) const;  // without any in its settings it does all
  Fighter* Foe(const std::optional<Errand>& errand) const;
  void LetGo(Fighter* foe);
  bool Dodge();
  void Strike(Fighter& foe);
  bool Act(Fighter& foe, float gap);
  bool Suits(const SkillInfo& skill, float gap);
  bool PrefersSpare(float gap) const;
  bool UseFromBag();
  bool Flee(const Fighter& foe, const Body* loot);
  Vector3 Refuge(const Fighter& foe, const Body* loot) const;
  Body* Loot() const;
  void Fetch(Body& thing);
  void CloseInOn(Fighter& foe);
  void FollowErrand(const Errand& errand);
  void Roam();
  bool Go(Vector3 place);
  Aim AimAt(const Body& target);

  Fighter& me;
  Match& match;
  AIInfo mySettings;
  float myWit;       // from 0 to 1
  float myMood = 0;  // the strategies that weigh more are followed now
  int32_t myNextThought = 0, myNextStrike = 0, myNextPotion = 0, myNextStep = 0, myNextMood = 0;
  int32_t myReleaseTime = 0;        // of the attack button
  std::optional<Vector3> myTarget;  // at which it is then aimed, if not at a foe
  int32_t myRunUntil = -1'000'000;  // and then it is brave for a while
  int32_t myThreat = 0;             // the last cast that it was warned of
  bool myMinds = false;             // that warning
  const Vector3 myHome;
  Vector3 myRoamPlace;
  float mySide = 1;  // to which it circles
};

}  // namespace sim
