#pragma once
// One use of a skill: its entity, the caster's action, and its steps, each from its time on.

#include "model/moving_entities.h"
#include "server/game/fighter.h"

namespace sim {

// Hits whoever the step is for within its shape, but for those in `spared`, to which they are added.
std::vector<Body*> Strike(const Blow& blow, Vector3 origin, Quaternion rot, std::vector<Body*>* spared = nullptr);

class Cast : public BodyOf<SkillEntity, SkillInfo> {
 public:
  Cast(Match& match, Fighter& caster, const SkillInfo& skill, Vector3 target, Arm* weapon);
  void Begin();  // once the clients know of its entity
  void Step() override;
  bool IsAimedBy(const Fighter& fighter) const { return info.AimInSkill && myAction != 0 && &fighter == &myCaster; }
  void Steer(Vector3 target);  // within its ring
  bool IsKept() const override { return false; }
  // The radius around its target within which he will be hit, as the mark on the ground warns him; 0 if he won't.
  float Threat(const Fighter& fighter) const;

 private:
  using Run = std::function<bool(float seconds)>;  // what goes on of a step, by its own time; true when it is done
  Run Start(const SkillTriggerInfo& step, const Blow& blow);
  Run Show(const SkillTriggerInfo& step, int32_t index, Run run);
  void Ended(bool broken);

  Run Hit(const HitInfoPhy& step, const Blow& blow, float interval = 0);
  Run Grab(const HitInfoPhy& step, const Blow& blow);
  Arm* LooseWeapon(const HitInfoPhy& step) const;
  Run Shoot(const HitInfoTrack& step, const Blow& blow);
  Run Lob(const HitInfoTargetPos& step, const Blow& blow);
  Run Rain(const HitInfoMultiTargetPos& step, const Blow& blow);
  Run SendPart(const HitInfoWeaponPart& step, const Blow& blow);
  Run Nurse(const HitInfoWeaponPartStay& step, const Blow& blow);
  Run SendLimb(const HitInfoCharacterPart& step, const Blow& blow);
  Run ShootArrow(const StInfoShootArrow& step, const Blow& blow);
  Run HurlFireball(const StInfoHuoqiu& step);
  Run Hold(float most, std::function<void(float held, const Aim&)> then);
  Run Kick(const StInfoChargeShoot& step);
  Run Charge(const StInfoWeaponChargeSkill& step);
  Run Summon(const StInfoSummonRide& step);
  Run Summon(const StInfoSummonControl& step);
  void Reel(Fighter& caught, int32_t actionId, float speed);
  void PullCaster(const HitInfoWeaponPartPull2& step, Vector3 hook);
  void Chase(const StInfoSourceMoveToTarget& step);
  void Create(const StInfoCreateEntity& step);
  void SendBubble(const StInfoShootBubble& step);
  void Rush(Vector3 way, float speed, const Text& track = {});

  Fighter& myCaster;
  const Ptr<Arm> myWeapon;  // none for the hero's own skills
  const Vector3 myFirstTarget;
  int32_t myAction = 0, myRush = 0;  // cookies of the caster's actions; 0 when they are over
  bool myIsAct = false;              // of the caster, who must live for it; what he has set off goes on by itself
  bool myBroken = false;
  size_t myNext = 0;  // of the steps, which stand in the order of their times
  std::vector<std::pair<float, Run>> myRuns;
  int32_t myBusyTime = 0, myAimTime = 0;
};

}  // namespace sim
