#pragma once
// One use of a skill: its entity, the caster's action, and its steps.
//
// A skill is a list of steps (`TriggerList`), which stand in Config/Entity/Skill_ID/ and start each at its own time
// after the beginning. Some steps do something at once: they move the caster or give a status. Others go on for a
// while: they hit around him, or let something fly. When all are done, the cast removes itself.
//
// A fighter starts one by Fighter::StartCast. Fighter::SetOffSkill makes one without an action of the caster, as for a
// trap that he has laid.

#include "model/moving_entities.h"
#include "server/game/fighter.h"

namespace sim {

class Cast : public BodyOf<SkillEntity, SkillInfo> {
 public:
  Cast(Match& match, Fighter& caster, const SkillInfo& skill, Vector3 target, WeaponBody* weapon);
  // Has the caster do the skill himself, once the clients know the entity of the cast. A skill that he only sets off,
  // such as a trap, has no action and needs no Begin.
  void Begin();
  void Step() override;
  bool IsAimedBy(const Fighter& fighter) const {
    return info.AimInSkill && myActionCookie != 0 && &fighter == &myCaster;
  }
  void Steer(Vector3 target);  // Moves the target while the skill runs, as far as the skill lets it.
  bool IsKept() const override { return false; }
  // The radius around its target within which this fighter will be hit, as the mark on the ground warns him; 0 if he
  // won't be. Robots step out of it. A step that has begun doesn't count any more, not even while its shot is in the
  // air.
  float Threat(const Fighter& fighter) const;

 private:
  // The part of a step that goes on. Called with the time since the step began, in the skill's own seconds: a fast
  // skill has more than one of them in a second of the match. Returns true when it is done.
  using RunningStep = std::function<bool(float time)>;

  void StartDueSteps(float time);
  void LetRobotAim();
  RunningStep Start(const SkillTriggerInfo& step, const Blow& blow);  // null for a step that is done at once
  RunningStep Show(const SkillTriggerInfo& step, int32_t index, RunningStep run);
  void ActionEnded(bool broken);

  // ---- each kind of step. `blow` is what it strikes with.

  RunningStep Hit(const HitInfoPhy& step, const Blow& blow, float interval = 0);
  RunningStep Grab(const HitInfoPhy& step, const Blow& blow);
  std::vector<WeaponBody*> LooseWeapons(const HitInfoPhy& step, const Blow& blow) const;
  void TellWhyNetIsEmpty(const HitInfoPhy& step, const Blow& blow);
  RunningStep Shoot(const HitInfoTrack& step, const Blow& blow);
  RunningStep Lob(const HitInfoTargetPos& step, const Blow& blow);
  RunningStep Rain(const HitInfoMultiTargetPos& step, const Blow& blow);
  RunningStep SendPart(const HitInfoWeaponPart& step, const Blow& blow);
  void BringPartBack(const HitInfoWeaponPart& step, Vector3 from);
  void Reel(Fighter& caught, int32_t actionId, float speed);
  void PullCaster(const HitInfoWeaponPartPull2& step, Vector3 hook);
  RunningStep Nurse(const HitInfoWeaponPartStay& step, const Blow& blow);
  Fighter& Neediest(float within) const;
  std::vector<std::pair<Fighter*, int32_t>> TieTo(Fighter& patient, const HitInfoWeaponPartStay& step);
  RunningStep SendLimb(const HitInfoCharacterPart& step, const Blow& blow);
  RunningStep ShootArrow(const StInfoShootArrow& step, const Blow& blow);
  RunningStep HurlFireball(const StInfoHuoqiu& step);
  RunningStep Hold(float longestTime, std::function<void(float held, const Aim&)> then);
  RunningStep Kick(const StInfoChargeShoot& step);
  RunningStep Charge(const StInfoWeaponChargeSkill& step);
  RunningStep Summon(const StInfoSummonRide& step);
  RunningStep Summon(const StInfoSummonControl& step);
  void MoveCaster(const StInfoSourceMove& step);
  void MoveCasterToTarget(const StInfoSourceMoveToTarget& step);
  void Chase(const StInfoSourceMoveToTarget& step);
  void Leap(const StInfoTrackMoveToTarget& step);
  void SlideToTarget(const StInfoTransferStart& step);
  void Spin(const StInfoSourceRotate& step);
  void Create(const StInfoCreateEntity& step);
  void SendBubble(const StInfoShootBubble& step);
  // How the caster moves: along a track if it has a name, else over the ground.
  struct RushPath {
    Text track;
    float trackLength = 0;  // the way for which the track was made; 0: the usual one
    float acceleration = 0;
  };
  void Rush(Vector3 offset, float speed, const RushPath& path);

  Fighter& myCaster;
  const Ptr<WeaponBody> myWeapon;  // null for the hero's own skills
  const Vector3 myFirstTarget;
  // Cookies of the caster's actions, 0 when they are over: the skill itself, and a movement that belongs to it.
  int32_t myActionCookie = 0;
  int32_t myMoveCookie = 0;
  bool myIsAct = false;  // The caster does it himself, and must live for it. What he has set off goes on without him.
  bool myBroken = false;
  bool myAwaitsRelease = false;  // The weapon's onAttackRelease belongs to this cast, until its action is over.
  size_t myNextStep = 0;         // the index of the next step; they stand in the order of their times
  std::vector<std::pair<float, RunningStep>> myRuns;  // with the time at which each has begun
  int32_t myBusyTime = 0;                             // when a step of the skill last went on
  int32_t myAimTime = 0;                              // when a robot last moved the target
};

}  // namespace sim
