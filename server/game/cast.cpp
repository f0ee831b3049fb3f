#include "server/game/cast.h"

#include "model/formula.h"
#include "protocol/msg_type.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

Cast::Cast(Match& match, Fighter& caster, const SkillInfo& skill, Vector3 target, WeaponBody* weapon)
    : BodyOf(match, skill.ClassId, caster.Pos(), caster.Rot()),
      myCaster(caster),
      myWeapon(weapon),
      myFirstTarget(target) {
  // `Id` is who gets the credit for the skill, and `ExcutorId` who does it.
  self.SourceInfo.Id = caster.Id();
  self.SourceInfo.ExcutorId = caster.Id();
  self.RelativeStartTime = match.Now();
  self.TargetPos = target;
  auto props = PropsOf(caster, weapon, skill.ClassId);
  self.Scale = SkillScale(caster, skill, weapon);
  self.AttackRangeScale = Formula::SKILL_ATTACK_RANGE_SCALE(props);
  self.Speed = Formula::SKILL_SPEED(props, skill.SkillType);  // how many times as fast as authored it runs
  // how many times as long as authored it must be charged
  self.ChargeTimeScale =
      Formula::GetFloatProp(props, weapon ? PropType::WeaponChargeTimeScale : PropType::SkillChargeTimeScale);
  if (skill.SkillType == SkillType::Gun) {
    self.GunDistanceScale = Formula::GUN_DISTANCE_SCALE(props);
    self.GunFlySpeedScale = Formula::GUN_FLY_SPEED_SCALE(props);
    self.GunBulletSizeScale = Formula::GUN_BULLET_SIZE_SCALE(props);
  }
  self.FixRot = !skill.NoFixRot;  // The caster can't turn by himself while it runs.
  self.WeaponId = weapon ? weapon->Id() : 0;
}

// ---- the caster's action

// The type of the caster's action once the main part of a skill is over. Other actions may then cut the rest short.
static Type TypeAfterMainPart(Type type) {
  switch (type) {
    case Type::MovableSkill:
    case Type::ForceMovableSkill:
      return Type::MovableSkillEnd;
    case Type::PreParalMovableSkill:
      return Type::ParalSkill;  // "Parallel": nearly all other actions can run beside it.
    default:
      return Type::SkillEnd;
  }
}

void Cast::Begin() {
  myIsAct = true;
  auto& action = myCaster.StartAction<SkillActionEntity>(
      [&](auto& it) {
        it.ActionType = info.ActionType;
        it.SkillId = Id();
        it.SkillClassId = ClassId();
        it.Pos = Pos();
        it.Rot = Rot();
      },
      info.ActionLength / self.Speed);
  myActionCookie = action.Cookie();
  action.onEnd = [this](bool broken) { ActionEnded(broken); };

  action.onStep = [this, record = action.record](float seconds) {
    bool isAllMainPart = info.MainActionLength <= 0;
    // Clients change the type at the same time by themselves.
    if (!isAllMainPart && seconds >= info.MainActionLength) record->ActionType = TypeAfterMainPart(info.ActionType);
    return kGoesOn;
  };

  if (info.StopAnger) myCaster.self.SetStopAnger(true);  // He gains no anger until ActionEnded.
  if (info.CostEnegySpd > 0)                             // While it runs, energy comes back more slowly or is used up.
    myCaster.self.AddActionProp(myActionCookie, {{PropType::EnegyRecoverSpd, -info.CostEnegySpd}});
  Step();  // What the skill does at its very beginning happens now.
}

// The caster is done with the skill, or something has cut his action short (`broken`). A fast skill shortens the whole
// action, but not MainActionLength and IntonateLength: clients count these in plain seconds, and so does the server.
void Cast::ActionEnded(bool broken) {
  myCaster.EndAction(Type::WeaponCharge);
  // Layers of properties that belonged to it: that of the energy, and that of a charge, which has the negative cookie.
  for (int32_t layer : {myActionCookie, -myActionCookie}) myCaster.self.RemoveActionProp(layer);
  myActionCookie = 0;
  // This can't wait for the next step: by then the weapon may hold the onAttackRelease of a new charge.
  if (myAwaitsRelease) myWeapon->onAttackRelease = nullptr;

  // When it is cut short late, most of it is done, and its other steps go on.
  float seconds = match.SecondsSince(self.RelativeStartTime);
  myBroken = broken && seconds < std::max(info.MainActionLength, info.ActionLength / 2);

  if (info.StopAnger) myCaster.self.SetStopAnger(false);
  if (myWeapon) {
    // A strike that is broken off while it winds up costs no cool-down.
    bool windsUp = seconds <= info.IntonateLength;
    if (!broken || !windsUp) myWeapon->StartCoolDown(info.Cd);
    myWeapon->ReloadIfEmpty();
  } else if (info.Cd > 0) {  // A hero's own skill must cool down however it has ended.
    myCaster.self.LastSkillTimeDict[ClassId()] = match.Now();
  }
  myCaster.EndAction(myMoveCookie, /*broken=*/true, myCaster.EndInfoHere());  // such as a dash
}

// ---- aiming while it runs

// With a SkillAimSpeed the stick drives the target away from where it began. Without one, a button holds the target
// near the caster.
void Cast::Steer(Vector3 target) {
  float scale = myCaster.self.GetFloatProp(PropType::Scale) * myCaster.self.GetFloatProp(PropType::AimDistScale);
  float reach = info.SkillAimMaxDist * scale;
  Vector3 center = myCaster.Pos();
  // If a portal has just taken the caster away, his client still aims around the place where he began.
  if (Distance(center, target) > reach && Distance(Pos(), target) <= reach) center = Pos();
  if (info.SkillAimSpeed > 0) center = myFirstTarget;
  float distance = std::clamp(Distance(center, target), info.SkillAimMinDist * scale, reach);
  self.TargetPos = center + Towards(center, target) * distance;
  match.Announce<AimMsg>(MsgType::GAME_SKILL_AIM, [&](auto& msg) {
    msg.SkillId = Id();
    msg.TargetPos = self.TargetPos;
  });
}

// While an aimed skill runs, a robot moves its target towards the nearest foe, as a player would with his finger.
void Cast::LetRobotAim() {
  constexpr float kInterval = 0.1f;  // seconds, as a player's client sends it
  constexpr float kSight = 14;       // metres
  constexpr float kPace = 0.5f;      // a share of the speed that a player could have
  constexpr float kFingerSpeed = 6;  // world units per second, for a target that follows a button at once
  if (!myCaster.robot || !IsAimedBy(myCaster) || match.SecondsSince(myAimTime) < kInterval) return;
  auto* foe = myCaster.NearestFoe(kSight);
  if (!foe) return;
  float speed = info.SkillAimSpeed > 0 ? info.SkillAimSpeed : kFingerSpeed;
  float distance = std::min(speed * kPace * kInterval, Distance(self.TargetPos, foe->Pos()));
  Steer(self.TargetPos + Towards(self.TargetPos, foe->Pos()) * distance);
  myAimTime = match.Now();
}

float Cast::Threat(const Fighter& fighter) const {
  bool isAimedAtGround = info.MaxAimDist > 0;  // All others begin at the caster, where no mark warns of them.
  if (myBroken || !isAimedAtGround || !fighter.IsFoeOf(myCaster)) return 0;
  float radius = 0;
  for (size_t i = myNextStep; i < info.TriggerList.size(); ++i) {
    auto* step = dynamic_cast<const HitInfoPhy*>(info.TriggerList[i].get());
    if (!step || !IsFor(*step, myCaster, fighter)) continue;
    if (auto* circle = dynamic_cast<const PhyCircleInfo*>(step->PhyInfo.get()))
      radius = std::max(radius, circle->Radius * self.Scale);
  }
  return radius;
}

// ---- its steps

void Cast::Step() {
  LetRobotAim();
  auto& steps = info.TriggerList;
  if (myIsAct) {  // A skill that the caster does himself ends with his life, and when he loses the weapon for it.
    bool isUnfinished = myActionCookie != 0 || myNextStep < steps.size();
    bool isDisarmed = myWeapon && myWeapon->owner != &myCaster;
    if (!myCaster.Alive() || (isUnfinished && isDisarmed)) myBroken = true;
  }
  if (myBroken) myNextStep = steps.size();  // No other step begins.

  // The skill's own time. Steps begin and go on by it, so that a fast skill has all of them sooner.
  float time = match.SecondsSince(self.RelativeStartTime) * self.Speed;
  StartDueSteps(time);
  std::erase_if(myRuns, [&](auto& run) {
    auto& [startTime, goOn] = run;
    bool isDone = true;  // A step that fails is done, too.
    Guard([&] { isDone = goOn(time - startTime); });
    return isDone;
  });

  bool isBusy = myActionCookie != 0 || !myRuns.empty() || myNextStep < steps.size();
  if (isBusy) {
    myBusyTime = match.Now();
    return;
  }
  // Effects on the clients need the entity for a moment after the end, unless the skill was broken off.
  constexpr float kFadeTime = 0.6f;  // seconds
  float keepTime = myBroken ? 0 : kFadeTime + info.SkillExtLength;
  if (match.SecondsSince(myBusyTime) > keepTime) match.Remove(*this);
}

void Cast::StartDueSteps(float time) {
  auto& steps = info.TriggerList;
  while (!myBroken && myNextStep < steps.size()) {
    auto step = steps[myNextStep];  // null when its file couldn't be read
    if (step && step->StartTime > time) return;
    auto index = static_cast<int32_t>(myNextStep);
    if (step) {
      Guard([&] {
        Blow blow{.source = myCaster,
                  .skill = info,
                  .index = index,
                  .from = myCaster.Pos(),
                  .castId = Id(),
                  .weapon = myWeapon.get(),
                  .size = self.Scale,
                  .range = self.AttackRangeScale};
        auto run = Start(*step, blow);
        if (step->ClientTriggerId > 0) run = Show(*step, index, run);
        if (run) myRuns.emplace_back(step->StartTime, std::move(run));  // Else the step is done already.
      });
    }
    ++myNextStep;
  }
}

// Lets the clients play an effect of the step's own, which ends with the step.
Cast::RunningStep Cast::Show(const SkillTriggerInfo& step, int32_t index, RunningStep run) {
  match.Announce<ClientSkillTriggerMsg>(MsgType::GAME_SKILL_TRIGGER_START, [&](auto& msg) {
    msg.SkillId = Id();  // that of this cast's entity; the skill's own id is its class id
    msg.TriggerIndex = index;
    msg.ClientTriggerId = step.ClientTriggerId;
    msg.HasPos = step.ClientNeedSkillPos;  // Clients first put the skill's object at SkillPos.
    // The place is the caster's present one, but the direction that of the cast: he may have turned since it began.
    msg.SkillPos = myCaster.Pos();
    msg.SkillRot = Rot();
    msg.CustomPos = step.ClientUseTriggerPos;  // Clients play the effect at TriggerPos, not at the caster.
    msg.TriggerPos = self.TargetPos;
    msg.TriggerRot = Rot();
  });
  if (!run) return run;  // The step is done already, and the effect ends by itself.
  return [this, run, index](float time) {
    if (!run(time)) return kGoesOn;
    match.Announce(MsgType::GAME_SKILL_TRIGGER_END, List{Id(), index});
    return kDone;
  };
}

}  // namespace sim
