#pragma once
// Steers a fighter by the commands that a player has. A few times a second it does the first of these things for which
// it has a reason: step out of a blow that is announced, strike whoever is in reach, follow the mode's errand, run for
// its life, fetch what it lacks, close in on a foe, or look around. All modes share this. Each only says where it wants
// a robot, how much that matters, and whom the robot should fight.
//
// A robot that is to play as well as a player of a high rank strikes sooner, aims truer and saves itself earlier.
// Monsters, and those who play a part in the lesson, may have settings of their own (AIInfo). The factors in them
// stretch the robot's pauses, its chances, its pace and how true it aims. If they list strategies, it does nothing
// else, and each only for its weight's share of the time.

#include "model/ai_info.h"
#include "server/game/fighter.h"

namespace sim {

constexpr float kSight = 11;  // metres

// Where the mode wants a robot to be.
struct Errand {
  Vector3 to;
  bool urgent = false;      // On its way the robot fights only those whom it meets.
  float within = 1;         // It moves about there, up to this many metres away. With 0 it goes to the very spot.
  float sight = kSight;     // It minds no foe who is further away, unless he has hurt it.
  Fighter* prey = nullptr;  // the foe whom it fights rather than others
};

class Robot {
 public:
  explicit Robot(Fighter& fighter);
  void Step();
  void Obey(const AIInfo& settings) { mySettings = settings; }
  void Kick(Vector3 to, bool high);  // the ball; a high one flies over those who stand between

  std::function<void()> script;  // Called in place of the robot's own mind.

 private:
  void Think();
  void ChangeMood();
  bool Does(std::initializer_list<AiStrategyType> strategies) const;  // By its settings it does one of these now.

  // These return true when they have found something to do.
  bool Dodge();
  bool Act(Fighter& foe, float gap);
  bool TrySkills(Fighter& foe, float gap);
  bool TryThrow(Fighter& foe, float gap);
  bool UseFromBag();
  bool Fears(const Fighter& foe) const;  // It is hurt, and worse than the foe.
  bool Flee(const Fighter& foe, Body* loot);
  bool Go(Vector3 place);
  std::optional<Vector3> StepsApart(Vector3 place) const;

  Fighter* ChooseFoe(const std::optional<Errand>& errand) const;
  void FinishWhatItHolds(Fighter* foe);
  void Strike(Fighter& foe);
  bool Suits(const SkillInfo& skill, float gap);
  bool EnoughMatesNeed(const SkillInfo& skill) const;
  bool PrefersSpare(float gap) const;
  Vector3 Refuge(const Fighter& foe, const Body* loot) const;
  bool IsMoreUsefulToPlayer(const Body& thing) const;
  Body* Loot() const;
  void Fetch(Body& thing);
  bool HasClearWayTo(const Fighter& foe) const;
  bool HasRoomAt(Vector3 place, const Fighter* foe = nullptr) const;
  void CloseInOn(Fighter& foe);
  void FollowErrand(const Errand& errand);
  void Roam();
  Aim AimAt(const Body& target);
  bool HoldsAttackButton() const { return myReleaseTime > 0; }
  bool RidesFoundMount() const;

  Fighter& me;
  Match& match;
  AIInfo mySettings;
  float myWit;       // how well it plays, up to 1; below 0 it is worse than any player
  float myMood = 0;  // from 0 to 1; it follows the strategies whose weight is above that
  // Times of the match before which it doesn't do this again.
  int32_t myNextThought = 0;
  int32_t myNextStrike = 0;
  int32_t myNextPotion = 0;
  int32_t myNextStep = 0;
  int32_t myNextMood = 0;
  int32_t myReleaseTime = 0;            // when it lets go of the attack button; 0: it doesn't hold it
  std::optional<Vector3> myKickTarget;  // where it then lets the ball fly to; none: it strikes its foe
  int32_t myRunUntil = -1'000'000;      // Until then it runs away. After that it is brave for a while.
  int32_t myNoticedCast = 0;            // the id of the last cast that has announced a blow where it stood
  bool myDodgesIt = false;              // It steps out of that one.
  const Vector3 myHome;
  Vector3 myRoamPlace;
  float myCircling = 1;  // 1 or -1: the way round in which it circles a foe
};

}  // namespace sim
