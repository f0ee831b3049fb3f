#include "server/game/cast.h"

#include "core/enum_names.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/item_actions.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "server/game/gear.h"
#include "server/game/scenery.h"
#include "server/game/terrain.h"

namespace sim {

using Type = MyActionType;

static bool IsFor(const HitInfoPhy& step, const Fighter& source, const Body& target) {
  if (&target == &source) return step.CanApplyMe || step.ApplyType == SkillApplyType::Self;
  if (step.ApplyType == SkillApplyType::CanAttack) return target.IsFoeOf(source);
  return step.ApplyType == SkillApplyType::CanCure ? !target.IsFoeOf(source) : step.ApplyType == SkillApplyType::Any;
}

std::vector<Body*> Strike(const Blow& blow, Vector3 origin, Quaternion rot, std::vector<Body*>* spared) {
  auto& step = dynamic_cast<const HitInfoPhy&>(blow.Hit());
  std::vector<Body*> struck;
  for (auto* body : blow.source.match.targets) {
    float radius = IsFor(step, blow.source, *body) ? body->HitRadius() : 0;
    if (radius <= 0 || !Touches(*step.PhyInfo, origin, rot, body->Pos(), radius, blow.range * blow.size)) continue;
    if (spared && std::ranges::find(*spared, body) != spared->end()) continue;
    struck.push_back(body);
  }
  if (step.MaxHitCount > 0 && std::ssize(struck) > step.MaxHitCount) {  // the nearest
    std::ranges::stable_sort(struck, {}, [&](auto* body) { return Distance(origin, body->Pos()); });
    struck.resize(static_cast<size_t>(step.MaxHitCount));
  }
  if (spared) spared->insert(spared->end(), struck.begin(), struck.end());
  auto hit = blow;
  auto* circle = dynamic_cast<const PhyCircleInfo*>(step.PhyInfo.get());
  for (auto* body : struck) {
    if (!step.FriendHit && !body->IsFoeOf(blow.source)) continue;
    if (circle) hit.nearness = std::max(0.f, 1 - Distance(origin, body->Pos()) / (circle->Radius * blow.size));
    body->TakeBlow(hit);
  }
  return struck;
}

Cast::Cast(Match& match, Fighter& caster, const SkillInfo& skill, Vector3 target, WeaponBody* weapon)
    : BodyOf(match, skill.ClassId, caster.Pos(), caster.Rot()),
      myCaster(caster),
      myWeapon(weapon),
      myFirstTarget(target) {
  self.SourceInfo.Id = self.SourceInfo.ExcutorId = caster.Id();
  self.RelativeStartTime = match.Now();
  self.TargetPos = target;
  auto props = PropsOf(caster, weapon, skill.ClassId);
  self.Scale = SkillScale(caster, skill, weapon);
  self.AttackRangeScale = Formula::SKILL_ATTACK_RANGE_SCALE(props);
  self.Speed = Formula::SKILL_SPEED(props, skill.SkillType);
  self.ChargeTimeScale =
      Formula::GetFloatProp(props, weapon ? PropType::WeaponChargeTimeScale : PropType::SkillChargeTimeScale);
  if (skill.SkillType == SkillType::Gun) {
    self.GunDistanceScale = Formula::GUN_DISTANCE_SCALE(props);
    self.GunFlySpeedScale = Formula::GUN_FLY_SPEED_SCALE(props);
    self.GunBulletSizeScale = Formula::GUN_BULLET_SIZE_SCALE(props);
  }
  self.FixRot = !skill.NoFixRot;
  self.WeaponId = weapon ? weapon->Id() : 0;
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
  myAction = action.Cookie();
  action.onEnd = [this](bool broken) { Ended(broken); };
  // After its main part others may take its place.
  action.onStep = [this, record = action.record](float seconds) {
    if (info.MainActionLength <= 0 || seconds < info.MainActionLength) return false;
    bool movable = info.ActionType == Type::MovableSkill || info.ActionType == Type::ForceMovableSkill;
    bool paral = info.ActionType == Type::PreParalMovableSkill;
    record->ActionType = movable ? Type::MovableSkillEnd : paral ? Type::ParalSkill : Type::SkillEnd;
    return false;
  };
  if (info.StopAnger) myCaster.self.SetStopAnger(true);
  if (info.CostEnegySpd > 0) myCaster.self.AddActionProp(myAction, {{PropType::EnegyRecoverSpd, -info.CostEnegySpd}});
  Step();
}

void Cast::Ended(bool broken) {
  myCaster.EndAction(Type::WeaponCharge);
  for (int32_t layer : {myAction, -myAction}) myCaster.self.RemoveActionProp(layer);
  myAction = 0;
  myBroken =
      broken && match.SecondsSince(self.RelativeStartTime) < std::max(info.MainActionLength, info.ActionLength / 2);
  if (info.StopAnger) myCaster.self.SetStopAnger(false);
  if (myWeapon) {
    // A strike that is broken off while it winds up costs no cool-down.
    if (!broken || match.SecondsSince(self.RelativeStartTime) > info.IntonateLength) myWeapon->StartCoolDown(info.Cd);
    myWeapon->ReloadIfEmpty();
  } else if (info.Cd > 0) {
    myCaster.self.LastSkillTimeDict[ClassId()] = match.Now();
  }
  myCaster.EndAction(myRush, true, myCaster.EndInfoHere());
}

// The stick drives the target away from where it began; a button holds it near the caster.
void Cast::Steer(Vector3 target) {
  Vector3 center = info.SkillAimSpeed > 0 ? myFirstTarget : myCaster.Pos();
  float scale = myCaster.self.GetFloatProp(PropType::Scale) * myCaster.self.GetFloatProp(PropType::AimDistScale);
  float distance = std::clamp(Distance(center, target), info.SkillAimMinDist * scale, info.SkillAimMaxDist * scale);
  self.TargetPos = center + Towards(center, target) * distance;
  match.Announce<AimMsg>(MsgType::GAME_SKILL_AIM, [&](auto& msg) {
    msg.SkillId = Id();
    msg.TargetPos = self.TargetPos;
  });
}

void Cast::Step() {
  constexpr float kFadeTime = 0.6f;                                        // of its effects on the clients
  constexpr float kRobotSight = 14, kRobotPace = 0.5f, kRobotAims = 0.1f;  // as often as a player's client
  bool aims = myCaster.robot && IsAimedBy(myCaster) && match.SecondsSince(myAimTime) >= kRobotAims;
  if (auto* foe = aims ? myCaster.NearestFoe(kRobotSight) : nullptr) {
    Steer(self.TargetPos + Towards(self.TargetPos, foe->Pos()) * (info.SkillAimSpeed * kRobotPace * kRobotAims));
    myAimTime = match.Now();
  }
  float time = match.SecondsSince(self.RelativeStartTime) * self.Speed;
  auto& steps = info.TriggerList;
  bool disarmed = (myAction != 0 || myNext < steps.size()) && myWeapon && myWeapon->owner != &myCaster;
  if ((myIsAct && !myCaster.Alive()) || disarmed) myBroken = true;
  if (myBroken) myNext = steps.size();
  // One that fails is passed over, as is one whose file was of no kind.
  for (; !myBroken && myNext < steps.size() && (!steps[myNext] || steps[myNext]->StartTime <= time); ++myNext)
    if (auto step = steps[myNext])
      Guard([&] {
        Blow blow{myCaster,       info,       static_cast<int32_t>(myNext), myCaster.Pos(), Id(),
                  myWeapon.get(), self.Scale, self.AttackRangeScale};
        auto run = Start(*step, blow);
        if (step->ClientTriggerId > 0) run = Show(*step, blow.index, run);
        if (run) myRuns.emplace_back(step->StartTime, std::move(run));
      });
  std::erase_if(myRuns, [&](auto& run) {
    bool over = true;
    Guard([&] { over = run.second(time - run.first); });
    return over;
  });
  if (myAction != 0 || !myRuns.empty() || myNext < info.TriggerList.size())
    myBusyTime = match.Now();
  else if (match.SecondsSince(myBusyTime) > (myBroken ? 0 : kFadeTime + info.SkillExtLength))
    match.Remove(*this);
}

float Cast::Threat(const Fighter& fighter) const {
  if (myBroken || info.MaxAimDist <= 0 || !fighter.IsFoeOf(myCaster)) return 0;
  float radius = 0;
  for (size_t i = myNext; i < info.TriggerList.size(); ++i)
    if (auto* step = dynamic_cast<const HitInfoPhy*>(info.TriggerList[i].get()))
      if (auto* circle = dynamic_cast<const PhyCircleInfo*>(step->PhyInfo.get());
          circle && IsFor(*step, myCaster, fighter))
        radius = std::max(radius, circle->Radius * self.Scale);
  return radius;
}

// With an effect of the step's own, which ends with it.
Cast::RunningStep Cast::Show(const SkillTriggerInfo& step, int32_t index, RunningStep run) {
  match.Announce<ClientSkillTriggerMsg>(MsgType::GAME_SKILL_TRIGGER_START, [&](auto& msg) {
    msg.SkillId = Id();
    msg.TriggerIndex = index;
    msg.ClientTriggerId = step.ClientTriggerId;
    msg.HasPos = step.ClientNeedSkillPos;
    msg.SkillPos = myCaster.Pos();
    msg.SkillRot = Rot();
    msg.CustomPos = step.ClientUseTriggerPos;
    msg.TriggerPos = self.TargetPos;
    msg.TriggerRot = Rot();
  });
  if (!run) return run;
  return [this, run, index](float time) {
    if (!run(time)) return false;
    match.Announce(MsgType::GAME_SKILL_TRIGGER_END, List{Id(), index});
    return true;
  };
}

template <class T>
static const T& As(const SkillTriggerInfo& step) {
  return dynamic_cast<const T&>(step);
}

Cast::RunningStep Cast::Start(const SkillTriggerInfo& step, const Blow& blow) {
  switch (step.TriggerType) {
    using enum SkillTriggerType;
    case HitDefault:
      return Hit(As<HitInfoPhy>(step), blow);
    case HitPeriod:
      return Hit(As<HitInfoPhy>(step), blow, As<HitInfoPeriod>(step).Interval);
    case HitDefaultPick:
      return Grab(As<HitInfoPhy>(step), blow);
    case HitTrack:
      return Shoot(As<HitInfoTrack>(step), blow);
    case HitTargetPos:
      return Lob(As<HitInfoTargetPos>(step), blow);
    case HitMultiTargetPos:
      return Rain(As<HitInfoMultiTargetPos>(step), blow);
    case HitWeaponPart:
    case HitWeaponPartPull2:
      return SendPart(As<HitInfoWeaponPart>(step), blow);
    case HitWeaponPartStay:
      return Nurse(As<HitInfoWeaponPartStay>(step), blow);
    case HitCharacterPart:
      return SendLimb(As<HitInfoCharacterPart>(step), blow);
    case SkillTriggerType::StInfoShootArrow:
      return ShootArrow(As<::StInfoShootArrow>(step), blow);
    case Huoqiu:
      return HurlFireball(As<StInfoHuoqiu>(step));
    case WeaponChargeSkill:
      return Charge(As<StInfoWeaponChargeSkill>(step));
    case SkillTriggerType::StInfoChargeShoot:
      return Kick(As<::StInfoChargeShoot>(step));
    case SummonRide:
      return Summon(As<StInfoSummonRide>(step));
    case SummonControl:
      return Summon(As<StInfoSummonControl>(step));
    case Dash:
      Rush(Ahead(Rot()) * As<StInfoDash>(step).DashLength, As<StInfoDash>(step).DashSpeed);
      return Hit(As<HitInfoPhy>(step), blow);
    case SourceMove: {
      auto& move = As<StInfoSourceMove>(step);
      float speed = move.Speed * self.Scale;  // so that he gets as far as his mark, which grows with him
      Rush(Rot() * move.Dir * (speed * move.Duration), speed);
      return nullptr;
    }
    case SourceMoveToTarget: {
      auto& move = As<StInfoSourceMoveToTarget>(step);
      if (move.Speed > 0) {
        Chase(move);
        return nullptr;
      }
      Vector3 way = Flat(self.TargetPos - myCaster.Pos());
      Rush(way, way.Length() / move.Time, move.TrackName);
      return nullptr;
    }
    case TrackMoveToTarget: {  // through the air, so far from where it was set off
      auto leap = NewAction(As<StInfoTrackMoveToTarget>(step).TrackActionId).As<TrackMoveActionEntity>();
      leap->StartPos = myCaster.Pos();
      leap->TargetPos = match.ground.Nearest(self.TargetPos + leap->TargetPos);
      leap->Rot = RotationTo(leap->StartPos, leap->TargetPos);
      myCaster.Fling(leap, leap->MoveToTargetTime, [leap](float seconds) { return PoseAt(*leap, seconds); });
      return nullptr;
    }
    case TransferStart: {
      auto slide = NewAction(As<StInfoTransferStart>(step).TransferSkillAction).As<SkillTransferActionEntity>();
      slide->BeginPos = myCaster.Pos();
      slide->Pos = self.TargetPos;
      slide->Rot = RotationTo(slide->BeginPos, slide->Pos + slide->TargetOffset);
      myCaster.Fling(slide, slide->MoveTime, [slide](float seconds) { return PoseAt(*slide, seconds); });
      return nullptr;
    }
    case SourceRotate: {
      auto& turn = As<StInfoSourceRotate>(step);
      auto round = Filled<RotateActionEntity>([&](auto& it) {
        it.TurnSpeed = turn.TurnSpeed;
        it.Angle = turn.Angle;
        it.SourceRot = Rot();
        it.RotateDirection = turn.RotateDirection;
        it.AffectSpeedProps = turn.AffectSpeedProps;
      });
      myCaster.StartAction(round, static_cast<float>(turn.Angle) / static_cast<float>(turn.TurnSpeed));
      return nullptr;
    }
    case SourceRestrictTurn:
      myCaster.AddStatus(New<BlockTurnActionEntity>(), step.Duration);
      return nullptr;
    case SourceAction:
      myCaster.ApplyAction(As<StInfoSourceAction>(step).ActionId, myCaster, myCaster.Pos());
      return nullptr;
    case SourceWeaponAction:
      myWeapon->ApplyAction(As<StInfoSourceAction>(step).ActionId);
      return nullptr;
    case CreateEntity:
      Create(As<StInfoCreateEntity>(step));
      return nullptr;
    case ShootBubble:
      SendBubble(As<StInfoShootBubble>(step));
      return nullptr;
    case HitGridTerrain:
    case HitGridTerrainTargetPos: {
      auto& hit = As<HitGridTerrainInfo>(step);
      Vector3 center = step.TriggerType == HitGridTerrain ? myCaster.Pos() + Rot() * hit.HitCenter : self.TargetPos;
      if (match.terrain) match.terrain->Hit(hit.Type, center, hit.Radius);
      return nullptr;
    }
    case CostBullet:
      myWeapon->SpendBullets(As<StInfoCostBullet>(step).Cost);
      if (myAction == 0) myWeapon->ReloadIfEmpty();
      return nullptr;
    default:
      throw AccessError("the game server has no step " + std::string(NameOf(step.TriggerType)));
  }
}

// Around the caster, wherever he goes; each is hit once, or once in every interval.
Cast::RunningStep Cast::Hit(const HitInfoPhy& step, const Blow& blow, float interval) {
  return [=, this, &step, struck = std::vector<Body*>(), blow = blow, next = interval](float time) mutable {
    if (myBroken) return true;
    if (interval > 0 && time >= next) {
      struck.clear();
      next += interval;
    }
    blow.from = myCaster.Pos();
    if (info.FollowSourceScale) blow.size = SkillScale(myCaster, info, myWeapon.get());
    Strike(blow, blow.from, myCaster.mount ? myCaster.Rot() : Rot(), &struck);
    return time >= step.Duration;
  };
}

// Only a net catches weapons, and only so many.
static bool CanNet(const WeaponBody* net, const WeaponBody& weapon) {
  auto* info = net ? dynamic_cast<const WeaponCatchInfo*>(&net->info) : nullptr;
  return info && std::ssize(net->caught) < info->MaxCatchOtherCount && !weapon.info.CanNotCatch;
}

Cast::RunningStep Cast::Grab(const HitInfoPhy& step, const Blow& blow) {
  return [this, &step, blow](float time) {
    if (myBroken) return true;
    auto* loose = match.peace ? nullptr : LooseWeapon(step);
    auto struck = loose ? std::vector<Body*>() : Strike(blow, myCaster.Pos(), Rot());
    if (!loose && struck.empty()) return time >= step.Duration;
    myCaster.EndAction(myAction, false);
    auto* other = loose || match.peace ? nullptr : dynamic_cast<Fighter*>(struck[0]);
    bool holds = other && myCaster.Catch(*other, myWeapon.get()) == 0;
    if (other && !holds && !other->Evades() && other->weapon && CanNet(myWeapon.get(), *other->weapon))
      loose = other->weapon;
    if (loose) myWeapon->Catch(*loose);
    return true;
  };
}

// A net takes weapons that lie about or fly by, and one from the hand of whom it can't hold.
WeaponBody* Cast::LooseWeapon(const HitInfoPhy& step) const {
  for (auto* arm : match.All<WeaponBody>())
    if ((arm->IsOnGround() || arm->Doing(Type::WeaponFly)) && CanNet(myWeapon.get(), *arm) &&
        Touches(*step.PhyInfo, myCaster.Pos(), Rot(), arm->Pos(), arm->info.PhyInfo.To<PhyCircleInfo>().Radius))
      return arm;
  return nullptr;
}

Cast::RunningStep Cast::Shoot(const HitInfoTrack& step, const Blow& shot) {
  Vector3 from = myCaster.Pos(), dir = Ahead(Rot());
  float reach = step.StartPos.z + (step.TargetPos.z - step.StartPos.z) * self.GunDistanceScale;
  float length = Distance(from, match.ground.Reach(from, from + dir * reach));
  float speed = step.Speed * self.GunFlySpeedScale;
  auto blow = shot;
  blow.size *= self.GunBulletSizeScale;
  return [=, this, &step, struck = std::vector<Body*>()](float time) mutable {
    float flownDistance = std::min(length, step.StartPos.z + speed * time);
    if (auto exit = step.CanTransfer ? ExitAt(match, from + dir * flownDistance) : std::nullopt) {
      length = flownDistance + Distance(*exit, match.ground.Reach(*exit, *exit + dir * (length - flownDistance)));
      blow.from = from = *exit - dir * flownDistance;
      match.Announce<TransferBulletMsg>(MsgType::GAME_TRANSFER_BULLET, [&](auto& msg) {
        msg.SkillId = Id();
        msg.Pos = *exit + Vector3{0, step.StartPos.y, 0};
      });
    }
    bool hit = !Strike(blow, from + dir * flownDistance, Rot(), &struck).empty();
    return flownDistance >= length || (hit && step.EndWhileHit);
  };
}

// Over all that is in the way.
Cast::RunningStep Cast::Lob(const HitInfoTargetPos& step, const Blow& blow) {
  float speed = step.FlySpeed * self.GunFlySpeedScale;
  float flight = speed > 0 ? Distance(myCaster.Pos(), self.TargetPos) / speed : step.Duration;
  return [=, this, blow = blow](float time) mutable {
    if (time < flight) return false;
    blow.from = self.TargetPos;
    Strike(blow, blow.from, Rot());
    return true;
  };
}

// Each round comes down where the target was when it began.
Cast::RunningStep Cast::Rain(const HitInfoMultiTargetPos& step, const Blow& blow) {
  return [this, &step, blow = blow, places = std::vector<Vector3>(), landed = size_t()](float time) mutable {
    auto begins = [&](size_t round) { return step.Interval * static_cast<float>(round); };
    bool more = !myBroken && std::ssize(places) < step.MaxHitRound;
    if (more && time >= begins(places.size())) places.push_back(self.TargetPos);
    if (landed < places.size() && time >= begins(landed) + step.OnceHitTime) {
      blow.from = places[landed++];
      Strike(blow, blow.from, Rot());
    }
    return !more && landed == places.size();
  };
}

Cast::RunningStep Cast::SendPart(const HitInfoWeaponPart& step, const Blow& blow) {
  if (myWeapon->owner != &myCaster) return nullptr;
  Vector3 from = myCaster.Pos() + Rot() * step.StartPos;
  Vector3 way =
      (step.TargePos - step.StartPos) * Formula::GetSkillRangeScale(myWeapon->Props(), info.SkillType) * self.Scale;
  auto out = Filled<WeaponPartFlyActionEntity>([&](auto& it) {
    it.StartPos = from;
    it.Rot = Rot();
    it.Speed = step.Speed;
    it.FlyEffectId = step.FlyEffectId;
    it.MaxLength = Distance(from, match.ground.Reach(myCaster.Pos(), from + Rot() * way));
  });
  auto* pulls = dynamic_cast<const HitInfoWeaponPartPull2*>(&step);
  bool meetsWall = out->MaxLength < way.Length() - 0.3f;
  return [=, this, &step, cookie = myWeapon->StartAction(out).Cookie()](float time) {
    if (!myWeapon->FindAction(cookie)) return true;
    auto pose = PoseAt(*out, time / self.Speed);
    auto struck = Strike(blow, pose.pos, Rot());
    if (struck.empty() && !pose.over) return false;
    if (!myWeapon->FindAction(cookie)) return true;
    if (struck.empty() && pulls && meetsWall) {
      PullCaster(*pulls, pose.pos);
      return true;
    }
    myWeapon->StartAction<WeaponPartBackActionEntity>(
        [&](auto& it) {
          it.StartPos = pose.pos;
          it.Speed = step.BackSpeed;
        },
        Distance(pose.pos, myCaster.Pos()) / step.BackSpeed);
    auto* caught = struck.empty() ? nullptr : dynamic_cast<Fighter*>(struck[0]);
    int32_t hold = caught && caught->IsFoeOf(myCaster) && step.EnermyCatchedActionId > 0 ? step.EnermyCatchedActionId
                                                                                         : step.CatchedActionId;
    if (caught && hold > 0) Reel(*caught, hold, step.BackSpeed);
    return true;
  };
}

// The part sticks there, and its owner comes to it.
void Cast::PullCaster(const HitInfoWeaponPartPull2& step, Vector3 hook) {
  constexpr float kShort = 0.6f;
  myWeapon->StartAction<WeaponPartFixedActionEntity>([&](auto& it) {
    it.FixedPos = hook;
    it.FixedRot = Rot();
  });
  auto pull = Filled<OwnerMoveByWeaponPartActionEntity>([&](auto& it) {
    it.StartPos = myCaster.Pos();
    it.MaxLength = std::max(0.1f, Distance(it.StartPos, hook) - kShort);
    it.MoveSpeed = step.PullSpeed;
    it.Rot = Rot();
    it.Dir = Ahead(Rot());
    it.TriggerId = step.MoveTriggerId;
  });
  auto& action = myCaster.StartAction(pull);
  myCaster.MoveAlongPath(action, [pull](float seconds) { return PoseAt(*pull, seconds); });
  action.onEnd = [&weapon = *myWeapon](bool) { weapon.EndAction(Type::WeaponPartFixed); };
}

// The weapon's part flies to the friend who needs it most, and cures him for a while. Who is alone has it himself.
Cast::RunningStep Cast::Nurse(const HitInfoWeaponPartStay& step, const Blow& blow) {
  if (myWeapon->owner != &myCaster) return nullptr;
  auto* patient = &myCaster;
  for (auto* other : match.fighters)
    if (other->HitRadius() > 0 && !other->IsFoeOf(myCaster) && other->self.HpPercent() < patient->self.HpPercent() &&
        Distance(other->Pos(), myCaster.Pos()) < step.StayMaxLength)
      patient = other;
  float way = Distance(myCaster.Pos(), patient->Pos()), flight = way / step.Speed;
  myWeapon->StartAction<WeaponPartFlyTraceActionEntity>([&](auto& it) {
    it.StartPos = myCaster.Pos() + Rot() * step.StartPos;
    it.Rot = Rot();
    it.Speed = step.Speed;
    it.MaxLength = way;
    it.TraceId = patient->Id();
    it.FlyEffectId = step.FlyEffectId;
  });
  return [=, this, &step, &patient = *patient, blow = blow, next = -1.f,
          ties = std::vector<std::pair<Fighter*, int32_t>>()](float time) mutable {
    constexpr float kPause = 0.5f;
    if (time < flight && !myBroken) return false;
    if (next < 0) {
      next = time;
      myWeapon->StartAction<WeaponPartStayActionEntity>([&](auto& it) {
        it.CureCharacterId = patient.Id();
        it.CureEffectId = step.StayEffectId;
      });
      if (&patient != &myCaster && !myCaster.Doing(Type::SyncStatus)) {
        if (auto* tie = patient.ApplyAction(step.LinkedActionId, myCaster, myCaster.Pos()))
          ties = {{&patient, tie->Cookie()}};
        auto watch = Filled<RestrictTurnActionEntity>([&](auto& it) {
          it.TargetId = patient.Id();
          it.SourceRot = myCaster.Rot();
          it.Dir = Towards(myCaster.Pos(), patient.Pos());
        });
        if (step.RestrictSourceTurn) ties.emplace_back(&myCaster, myCaster.StartAction(watch).Cookie());
      }
    }
    if (time >= next) {
      patient.TakeBlow(blow);
      next += kPause;
    }
    bool there = patient.Alive() && Distance(patient.Pos(), myCaster.Pos()) < step.StayMaxLength;
    if (there && time < step.Duration && myWeapon->owner == &myCaster && !myBroken) return false;
    for (auto& [who, cookie] : ties) who->EndAction(cookie, false);
    if (myWeapon->owner == &myCaster)
      myWeapon->StartAction<WeaponPartBackActionEntity>(
          [&](auto& it) {
            it.StartPos = patient.Pos();
            it.Speed = step.BackSpeed;
          },
          Distance(patient.Pos(), myCaster.Pos()) / step.BackSpeed);
    return true;
  };
}

// A part of his own flies out, and is back at once when it is done.
Cast::RunningStep Cast::SendLimb(const HitInfoCharacterPart& step, const Blow& blow) {
  auto flight = NewAction(step.CharacterPartFlyActionId).As<CharacterPartFlyActionEntity>();
  Vector3 from = myCaster.Pos();
  flight->StartPos = from;
  flight->Rot = Rot();
  flight->MaxLength = Distance(from, match.ground.Reach(from, from + Ahead(Rot()) * step.MaxLength));
  return [=, this, struck = std::vector<Body*>(), cookie = myCaster.StartAction(flight).Cookie()](float time) mutable {
    auto pose = PoseAt(*flight, time);
    if (!myBroken) Strike(blow, pose.pos, Rot(), &struck);
    if (!myBroken && !pose.over) return false;
    myCaster.EndAction(cookie, false);
    return true;
  };
}

// It sticks in the first one whom it hits, wherever he goes then.
Cast::RunningStep Cast::ShootArrow(const ::StInfoShootArrow& step, const Blow& blow) {
  Vector3 from = myCaster.Pos();
  auto& arrow = match.Add<BodyOf<ArrowEntity, ArrowInfo>>(step.Bullet, from + Rot() * step.Offset, Rot());
  auto flight = Filled<ItemTrackActionEntity>([&](auto& it) {
    it.StartPos = arrow.Pos();
    it.StartRot = Rot();
    it.StartScale = 1;
    it.TrackName = step.FlyTrack;
    it.TrackTime = static_cast<float>(step.MaxDist) / step.Speed;
    it.SampleType = TrackSampleType::Stretch;
  });
  arrow.StartAction(flight);
  match.After(arrow.info.LifeTime, [&match = match, &arrow] { match.Remove(arrow); });
  float reach = Distance(from, match.ground.Reach(from, from + Ahead(Rot()) * static_cast<float>(step.MaxDist)));
  return [=, this, &step, &arrow](float time) {
    auto pose = PoseAt(*flight, time);
    arrow.Place(pose.pos);
    auto struck = Strike(blow, pose.pos, Rot());
    if (auto* foe = struck.empty() ? nullptr : dynamic_cast<Fighter*>(struck[0]); foe && !foe->Evades()) {
      arrow.StartAction<ItemHookActionEntity>([&](auto& it) {
        it.HookObj = foe->Id();
        it.HookBone = {"Body", "Head"};
        it.Offset = {{0, 0.4f, 0}, {0, 0.4f, 0}};
        it.HitPos = pose.pos;
      });
      foe->StartAction<ArrowHookActionEntity>([&](auto& it) { it.ArrowId = arrow.Id(); }, arrow.info.LifeTime - time);
      if (step.HookAction > 0) foe->ApplyAction(step.HookAction, myCaster, from, myWeapon.get());
      return true;
    }
    if (!struck.empty()) {
      match.Remove(arrow);
      return true;
    }
    bool stops = pose.over || Distance(from, pose.pos) >= reach;
    if (stops) arrow.EndAction(Type::ItemMove, arrow.EndInfoHere());
    return stops;
  };
}

// It grows over his head until he throws it, and bursts where it comes down.
Cast::RunningStep Cast::HurlFireball(const StInfoHuoqiu& step) {
  auto& ball = match.Add<BodyOf<HuoqiuEntity, HuoqiuInfo>>(step.HuoqiuId, myCaster.Pos(), Rot());
  ball.StartAction<FireballChargeActionEntity>([&](auto& it) {
    it.Owner = myCaster.Id();
    it.StartScale = step.MinScale;
    it.Offset = step.Offset;
    it.MaxScale = step.MaxScale / step.MinScale;
    it.ScalePerSecond = (it.MaxScale - 1) / step.Duration;
  });
  return [this, &step, &ball, flight = Ref<ItemMoveActionEntity>()](float time) mutable {
    if (myBroken && !flight) {
      match.Remove(ball);
      return true;
    }
    if (time >= step.Duration && !flight) {
      flight = Filled<ItemMoveActionEntity>([&](auto& it) {
        it.StartPos = myCaster.Pos() + Rot() * (step.Offset * step.MinScale);
        it.StartRot = Rot();
        it.StartScale = step.MaxScale;
        it.TargetPos = self.TargetPos;
        it.Speed = std::max(0.1f, Vector3::Distance(it.StartPos, it.TargetPos)) / step.FlyTime;
      });
      ball.StartAction(flight);
    }
    ball.Place(flight ? PoseAt(*flight, time - step.Duration, flight->TargetPos).pos : myCaster.Pos());
    if (time < step.Duration + step.FlyTime) return false;
    myCaster.SetOffSkill(step.FlySkillId, self.TargetPos);
    match.Remove(ball);
    return true;
  };
}

// He runs at the nearest foe, wherever that one turns.
void Cast::Chase(const StInfoSourceMoveToTarget& step) {
  auto* foe = myCaster.NearestFoe(info.MaxRange + 1);
  if (!foe) return;
  auto chase = Filled<MoveToTargetActionEntity>([&](auto& it) {
    it.TargetId = foe->Id();
    it.MoveSpeed = step.Speed;
    it.StartPos = myCaster.Pos();
  });
  auto& action = myCaster.StartAction(chase);
  myRush = action.Cookie();
  action.onStep = [chase, foe, &caster = myCaster, most = step.Duration](float seconds) {
    auto pose = PoseAt(*chase, seconds, foe->Pos());
    caster.MoveBy(pose.pos - caster.Pos());
    caster.Face(pose.rot);
    bool there = Distance(caster.Pos(), foe->Pos()) < caster.info.BodyRange + foe->info.BodyRange;
    if (there || seconds >= most) caster.EndAction(chase->Cookie, false, caster.EndInfoHere());
    return false;
  };
}

// He comes back with the weapon's part, up to the caster's feet, where it soon lets go of him.
void Cast::Reel(Fighter& foe, int32_t actionId, float speed) {
  constexpr float kNear = 1.2f;
  if (match.peace || !foe.Alive() || !foe.info.CanBePicked || !foe.CanBeMoved() || foe.Evades()) return;
  auto hold = NewAction(actionId).As<CatchedByWeaponPartActionEntity>();
  if (!hold) throw AccessError("a weapon's part can't catch by the action " + std::to_string(actionId));
  hold->CatchWeaponId = myWeapon->Id();
  auto hurts = hold.As<CatchedWithDamageByWeaponPartActionEntity>();
  foe.StartAction(hold).onStep = [=, &foe, &caster = myCaster, &weapon = *myWeapon, here = -1.f,
                                  next = 0.f](float seconds) mutable {
    if (hurts && seconds >= next) {
      next += hurts->DamageInterval;
      foe.TakeBlow({caster, SkillOf(hurts->SkillId), 0, caster.Pos()});
      if (!foe.Alive()) return true;
    }
    float way = Distance(foe.Pos(), caster.Pos()) - kNear;
    foe.MoveBy(Towards(foe.Pos(), caster.Pos()) * std::clamp(way, 0.f, speed * kStepTime));
    if (here < 0 && (way <= speed * kStepTime || weapon.IsWhole())) here = seconds;
    if (here < 0 || seconds < here + hold->DropDelay) return false;
    foe.EndAction(Type::Catched, foe.EndInfoHere());
    weapon.StartCoolDown(hold->Cd);
    return false;
  };
}

// Until the button is let go, or for so many seconds at most.
Cast::RunningStep Cast::Hold(float most, std::function<void(float held, const Aim&)> then) {
  myWeapon->onAttackRelease = [this, then](const Aim* aim) {
    myCaster.EndAction(myAction, false);
    if (aim) then(match.SecondsSince(self.RelativeStartTime), *aim);
  };
  return [this, most](float time) {
    if (myAction == 0) {
      myWeapon->onAttackRelease = nullptr;
      return true;
    }
    if (time >= most) myCaster.ReleaseAttack({myCaster.Rot()}, false);
    return myAction == 0;
  };
}

// The longer the button is held, the later the skill of the list that follows.
Cast::RunningStep Cast::Charge(const StInfoWeaponChargeSkill& step) {
  float most = static_cast<float>(step.MaxChargeTime) * self.ChargeTimeScale, whole = info.ActionLength - 2 * kStepTime;
  auto grows = Filled<WeaponChargeActionEntity>([&](auto& it) {
    it.PropCookie = -myAction;
    it.Time = step.Skill.back().Time * self.ChargeTimeScale / self.Speed;
    it.PropKeys = {PropType::WeaponScale};
    it.PropValues = {4000};
  });
  myCaster.StartAction(grows).onStep = [&caster = myCaster, grows](float seconds) {
    caster.self.SetActionProp(grows->PropCookie, grows->PropsAt(seconds / grows->Time));
    return false;
  };
  return Hold(most > 0 ? std::min(most, whole) : whole, [this, &step](float held, const Aim& aim) {
    int32_t skill = step.Skill[0].Skill;
    for (auto& stage : step.Skill)
      if (held * self.Speed >= stage.Time * self.ChargeTimeScale) skill = stage.Skill;
    myWeapon->Discharge();
    myCaster.StartCast(SkillOf(skill), aim, myWeapon.get());
  });
}

// A tap sends the ball flat; held, it goes over the others' heads, the longer the farther.
Cast::RunningStep Cast::Kick(const StInfoChargeShoot& step) {
  return Hold(info.ActionLength - 2 * kStepTime, [this, &step](float held, const Aim& aim) {
    float length = std::min(step.ChargeSpeed * held, step.MaxDist);
    myWeapon->Throw(aim, length < step.MinDist ? 0 : length);
  });
}

// The skill lasts as long as the ride.
Cast::RunningStep Cast::Summon(const StInfoSummonRide& step) {
  auto& mount = match.Add<Fighter>(step.SummonCharacterId, Pose{myCaster.Pos(), Rot()}, myCaster.Faction());
  myCaster.Ride(mount, 0, step.Duration);
  return [this, &mount](float) {
    if (myCaster.mount == &mount) return false;
    match.Remove(mount);
    return myBroken = true;
  };
}

// He stands still and steers another meanwhile, for as long as the step lasts.
Cast::RunningStep Cast::Summon(const StInfoSummonControl& step) {
  auto& puppet =
      match.Add<Fighter>(step.SummonCharacterId,
                         Pose{match.ground.Nearest(myCaster.Pos() + Rot() * step.Offset), Rot()}, myCaster.Faction());
  self.AssistantId = puppet.Id();
  match.Announce<GameSkillAssistantMsg>(MsgType::GAME_SKILL_ASSISTANT, [&](auto& msg) {
    msg.SkillId = Id();
    msg.AssistantId = self.AssistantId;
  });
  myCaster.Control(puppet, step.Duration);
  return [this, &puppet](float) {
    if (myCaster.puppet == &puppet) return false;
    match.Remove(puppet);
    return true;
  };
}

// It is the caster's, whose side sees it or is spared by it.
void Cast::Create(const StInfoCreateEntity& step) {
  match.AnnounceTogether([&] {
    auto& made = match.Spawn(step.EntityClassId, self.TargetPos).entity;
    if (auto item = made.As<ItemEntity>()) item->SourceInfo = self.SourceInfo;
    if (auto grass = made.As<GrassEntity>()) grass->SourceInfo = self.SourceInfo;
  });
}

// It traps the first foe that it meets, and hurts him when it bursts.
void Cast::SendBubble(const StInfoShootBubble& step) {
  Vector3 from = myCaster.Pos(), start = from + Rot() * step.Offset * self.Scale;
  auto& bubble = match.Add<BodyOf<BubbleEntity, BubbleInfo>>(step.EntityClassId, start, Rot());
  bubble.self.Scale = self.Scale;  // for who comes later; the others see it grow
  auto flight = Filled<BubbleFlyActionEntity>([&](auto& it) {
    it.StartPos = start;
    it.Rot = Rot();
    it.Speed = step.Speed * self.Scale;
    it.Duration = step.FlyTime;
    it.Dist = Distance(start, match.ground.Reach(from, start + Ahead(Rot()) * (it.Speed * step.FlyTime)));
  });
  auto trap = [&bubble, &caster = myCaster](Fighter& foe) {
    auto status = Filled<CoveredByBubbleActionEntity>([&](auto& it) { it.BubbleId = bubble.Id(); });
    bubble.StartAction<BubbleCoverActionEntity>([&](auto& it) {
      it.CharacterId = foe.Id();
      it.BubbleId = bubble.Id();
    });
    foe.Place(bubble.match.ground.Nearest(bubble.Pos()));
    float seconds = Formula::GetTime(caster.self.PropDict, status->ActionType, bubble.info.LifeTime, 1);
    foe.StartAction(status, seconds).onEnd = [&](bool broken) {
      bubble.match.Remove(bubble);
      if (broken) return;
      foe.AnnouncePose();
      foe.TakeBlow({caster, SkillOf(bubble.info.BrokenSkillId), 0, caster.Pos()});
    };
  };
  auto traps = [&bubble, &caster = myCaster, trap] {
    auto& match = bubble.match;
    for (auto* foe : match.fighters) {
      if (!match.peace && foe->IsFoeOf(caster) && foe->HitRadius() > 0 && foe->CanBeMoved() && !foe->Evades() &&
          Touches(*bubble.info.PhyInfo, bubble.Pos(), bubble.Rot(), foe->Pos(), foe->HitRadius(),
                  Vector3{1, 1, 1} * bubble.self.Scale)) {
        trap(*foe);
        return true;
      }
    }
    return false;
  };
  auto rest = [&bubble, traps] {
    constexpr float kRest = 0.5f;
    bubble.StartAction(New<BubbleNormalActionEntity>()).onStep = [&bubble, traps](float seconds) {
      if (traps()) return true;
      if (seconds >= kRest) bubble.match.Remove(bubble);
      return seconds >= kRest;
    };
  };
  auto fly = [&bubble, flight, traps, rest] {
    bubble.StartAction(flight).onStep = [&bubble, flight, traps, rest](float seconds) {
      auto pose = PoseAt(*flight, seconds);
      bubble.Place(pose.pos);
      if (traps()) return true;
      if (pose.over) bubble.match.After(0, rest);
      return pose.over;
    };
  };
  if (step.ScaleTime <= 0) return fly();
  bubble.StartAction<BubbleScaleActionEntity>([&](auto& it) {
    it.SourceId = myCaster.Id();
    it.Offset = step.Offset;
    it.StartScale = self.Scale;
    it.Time = step.ScaleTime;
    it.FromScale = step.FromScale;
    it.ToScale = step.ToScale;
  });
  match.After(step.ScaleTime, fly);
}

void Cast::Rush(Vector3 way, float speed, const Text& track) {
  Vector3 from = myCaster.Pos();
  auto move = Filled<SkillMoveActionEntity>([&](auto& it) {
    it.StartPos = from;
    it.Speed = speed * self.Speed;
    it.TrackName = track;
    it.NavMove = track.empty();
    it.Pos = it.NavMove ? way : match.ground.Reach(from, from + way) - from;
  });
  auto& action = myCaster.StartAction(move);
  myCaster.MoveAlongPath(action, [move, from](float seconds) { return PoseAt(*move, seconds, {from}); });
  myRush = action.Cookie();
  // The end comes before the clients have shown the last of it, so it tells the place.
  action.onStep = [follow = action.onStep, &caster = myCaster, cookie = myRush](float seconds) {
    if (follow(seconds)) caster.EndAction(cookie, false, caster.EndInfoHere());
    return false;
  };
}

}  // namespace sim
