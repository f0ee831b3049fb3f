#pragma once
// One use of a skill: its entity, the caster's action, and its steps, each from its time on.

#include "model/moving_entities.h"
#include "server/game/fighter.h"

namespace sim {

// Hits whoever the step is for within its shape, but for those in `spared`, to which they are added.
std::vector<Body*> Strike(const Blow& blow, Vector3 origin, Quaternion rot, std::vector<Body*>* spared = nullptr);

class Cast : public BodyOf<SkillEntity, SkillInfo> {
 public:
  Cast(Match& match, Fighter& caster, const SkillInfo& skill, Vector3 target, WeaponBody* weapon);
  void Begin();  // once the clients know of its entity
  void Step() override;
  bool IsAimedBy(const Fighter& fighter) const { return info.AimInSkill && myAction != 0 && &fighter == &myCaster; }
  void Steer(Vector3 target);  // within its ring
  bool IsKept() const override { return false; }
  // The radius around its target within which he will be hit, as the mark on the ground warns him; 0 if he won't.
  float Threat(const Fighter& fighter) const;

 private:
  using RunningStep =
      std::function<bool(float seconds)>;  // what goes on of a step, by its own time; true when it is done
  RunningStep Start(const SkillTriggerInfo& step, const Blow& blow);
  RunningStep Show(const SkillTriggerInfo& step, int32_t index, RunningStep run);
  void Ended(bool broken);

  RunningStep Hit(const HitInfoPhy& step, const Blow& blow, float interval = 0);
  RunningStep Grab(const HitInfoPhy& step, const Blow& blow);
  WeaponBody* LooseWeapon(const HitInfoPhy& step) const;
  RunningStep Shoot(const HitInfoTrack& step, const Blow& blow);
  RunningStep Lob(const HitInfoTargetPos& step, const Blow& blow);
  RunningStep Rain(const HitInfoMultiTargetPos& step, const Blow& blow);
  RunningStep SendPart(const HitInfoWeaponPart& step, const Blow& blow);
  RunningStep Nurse(const HitInfoWeaponPartStay& step, const Blow& blow);
  RunningStep SendLimb(const HitInfoCharacterPart& step, const Blow& blow);
  RunningStep ShootArrow(const StInfoShootArrow& step, const Blow& blow);
  RunningStep HurlFireball(const StInfoHuoqiu& step);
  RunningStep Hold(float most, std::function<void(float held, const Aim&)> then);
  RunningStep Kick(const StInfoChargeShoot& step);
  RunningStep Charge(const StInfoWeaponChargeSkill& step);
  RunningStep Summon(const StInfoSummonRide& step);
  RunningStep Summon(const StInfoSummonControl& step);
  void Reel(Fighter& caught, int32_t actionId, float speed);
  void PullCaster(const HitInfoWeaponPartPull2& step, Vector3 hook);
  void Chase(const StInfoSourceMoveToTarget& step);
  void Create(const StInfoCreateEntity& step);
  void SendBubble(const StInfoShootBubble& step);
  void Rush(Vector3 way, float speed, const Text& track = {});

  Fighter& myCaster;
  const Ptr<WeaponBody> myWeapon;  // none for the hero's own skills
  const Vector3 myFirstTarget;
  int32_t myAction = 0, myRush = 0;  // cookies of the caster's actions; 0 when they are over
  bool myIsAct = false;              // of the caster, who must live for it; what he has set off goes on by itself
  bool myBroken = false;
  size_t myNext = 0;  // of the steps, which stand in the order of their times
  std::vector<std::pair<float, RunningStep>> myRuns;
  int32_t myBusyTime = 0, myAimTime = 0;
};

}  // namespace sim
