// The part of Cast for what each kind of step does. A kind is named after the members that its files below
// Config/Entity/Skill_ID/ can have: HitInfoTrack, StInfoSourceMove.
//
// What a step returns is called with the skill's own time, see Cast::RunningStep. Actions run by the match's time, on
// the server as on the clients. To find where an action has come by now, that time is divided by the skill's speed.
// A cookie is the number of one running action, by which it is found and ended.

#include "core/enum_names.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/item_actions.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "model/scene_entities.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "protocol/msg_type.h"
#include "server/game/areas.h"
#include "server/game/bubble.h"
#include "server/game/cast.h"
#include "server/game/content_ids.h"
#include "server/game/terrain.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

template <class T>
static const T& As(const SkillTriggerInfo& step) {
  return dynamic_cast<const T&>(step);
}

// Begins a step. What it returns goes on with it until it is done; null if it is done already.
Cast::RunningStep Cast::Start(const SkillTriggerInfo& step, const Blow& blow) {
  switch (step.TriggerType) {
    using enum SkillTriggerType;

      // ---- what hits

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
    case Dash:
      Rush(Ahead(Rot()) * As<StInfoDash>(step).DashLength, As<StInfoDash>(step).DashSpeed, /*path=*/{});
      return Hit(As<HitInfoPhy>(step), blow);

      // ---- what goes on while the button is held, or while something summoned is there

    case WeaponChargeSkill:
      return Charge(As<StInfoWeaponChargeSkill>(step));
    case SkillTriggerType::StInfoChargeShoot:
      return Kick(As<::StInfoChargeShoot>(step));
    case SummonRide:
      return Summon(As<StInfoSummonRide>(step));
    case SummonControl:
      return Summon(As<StInfoSummonControl>(step));

      // ---- what is done at once

    case SourceMove:
      MoveCaster(As<StInfoSourceMove>(step));
      return nullptr;
    case SourceMoveToTarget:
      MoveCasterToTarget(As<StInfoSourceMoveToTarget>(step));
      return nullptr;
    case TrackMoveToTarget:
      Leap(As<StInfoTrackMoveToTarget>(step));
      return nullptr;
    case TransferStart:
      SlideToTarget(As<StInfoTransferStart>(step));
      return nullptr;
    case SourceRotate:
      Spin(As<StInfoSourceRotate>(step));
      return nullptr;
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
      if (myActionCookie == 0) myWeapon->ReloadIfEmpty();  // While the action runs, its end will do this.
      return nullptr;
    default:
      throw AccessError("the game server has no step " + std::string(NameOf(step.TriggerType)));
  }
}

// ---- around the caster

// Hits what is around the caster, wherever he goes. Each body is hit once, or again every `interval` seconds if that
// is above 0.
Cast::RunningStep Cast::Hit(const HitInfoPhy& step, const Blow& blow, float interval) {
  return [=, this, &step, struck = std::vector<Body*>(), blow = blow, nextRound = interval](float time) mutable {
    if (myBroken) return kDone;
    if (interval > 0 && time >= nextRound) {
      struck.clear();
      nextRound += interval;
    }
    blow.from = myCaster.Pos();
    if (info.FollowSourceScale) blow.size = SkillScale(myCaster, info, myWeapon.get());
    // The blow keeps the direction in which the skill began. Only on a mount it turns with the rider.
    Strike(blow, blow.from, myCaster.mount ? myCaster.Rot() : Rot(), &struck);
    return time >= step.Duration;
  };
}

// Whether this weapon is a net, and can hold one more weapon. `net` is null for a skill without a weapon.
static bool HasRoom(const WeaponBody* net) {
  auto* info = net ? dynamic_cast<const WeaponCatchInfo*>(&net->info) : nullptr;
  return info && std::ssize(net->caught) < info->MaxCatchOtherCount;
}
static bool CanNet(const WeaponBody* net, const WeaponBody& weapon) { return HasRoom(net) && !weapon.info.CanNotCatch; }

// Catches a foe, with a net or by hand (null). From a foe who can't be held, a net takes the weapon.
static void CatchOrDisarm(Fighter& caster, Fighter& foe, WeaponBody* net) {
  bool isCaught = caster.Catch(foe, net) == 0;  // else an error code
  if (!isCaught && !foe.Evades() && foe.weapon && CanNet(net, *foe.weapon)) net->Catch(*foe.weapon);
}

// Catches the first that comes within its shape: with a net a loose weapon, else a foe. In peace the swing stops at a
// foe, too, but catches nothing. Crates and the like are struck in passing.
Cast::RunningStep Cast::Grab(const HitInfoPhy& step, const Blow& blow) {
  return [this, &step, blow, struck = std::vector<Body*>()](float time) mutable {
    if (myBroken) return kDone;
    auto loose = match.peace ? std::vector<WeaponBody*>() : LooseWeapons(step, blow);
    auto weapon = std::ranges::find_if(loose, [&](auto* other) { return CanNet(myWeapon.get(), *other); });
    if (weapon != loose.end()) {
      myCaster.EndAction(myActionCookie, /*broken=*/false);  // The swing stops at the first that it meets.
      myWeapon->Catch(**weapon);
      return kDone;
    }

    for (auto* body : Strike(blow, myCaster.Pos(), Rot(), &struck)) {
      auto* foe = dynamic_cast<Fighter*>(body);
      if (!foe) continue;
      myCaster.EndAction(myActionCookie, /*broken=*/false);
      if (!match.peace) CatchOrDisarm(myCaster, *foe, myWeapon.get());
      return kDone;
    }
    if (time < step.Duration) return kGoesOn;
    if (struck.empty()) TellWhyNetIsEmpty(step, blow);
    return kDone;
  };
}

// The weapons within the step's shape that lie about or fly by.
std::vector<WeaponBody*> Cast::LooseWeapons(const HitInfoPhy& step, const Blow& blow) const {
  auto weapons = match.All<WeaponBody>();
  std::erase_if(weapons, [&](const WeaponBody* weapon) {
    bool isLoose = weapon->IsOnGround() || weapon->Doing(Type::WeaponFly);
    if (!isLoose) return true;
    float radius = weapon->info.PhyInfo.To<PhyCircleInfo>().Radius;
    return !Touches(*step.PhyInfo, myCaster.Pos(), Rot(), weapon->Pos(), radius, blow.range * blow.size);
  });
  return weapons;
}

// Only the caster's player sees it, as a word over his hero's head.
void Cast::TellWhyNetIsEmpty(const HitInfoPhy& step, const Blow& blow) {
  bool isNet = myWeapon && dynamic_cast<const WeaponCatchInfo*>(&myWeapon->info);
  if (!isNet || match.peace) return;
  int32_t reason = Ids().NetStaysEmpty;
  if (!LooseWeapons(step, blow).empty()) reason = HasRoom(myWeapon.get()) ? Ids().NetIsTooSmall : Ids().NetIsFull;
  match.SendTo(myCaster.seat, MsgType::GAME_PASSIVE_BUFF, Filled<PassiveBuffMsg>([&](auto& msg) {
                 msg.CharacterId = myCaster.Id();
                 msg.UseGlobalEffect = false;
                 msg.EffectTrigger = reason;  // an effect that shows the word; nothing else comes with it
               }));
}

// ---- what flies. Shots and arrows fly on when the caster is interrupted, so they don't ask for myBroken

// The shot flies straight ahead, up to a wall. Portals let it through.
Cast::RunningStep Cast::Shoot(const HitInfoTrack& step, const Blow& shot) {
  Vector3 from = myCaster.Pos();
  Vector3 dir = Ahead(Rot());
  // The step's positions count from the caster, with z straight ahead.
  float reach = step.StartPos.z + (step.TargetPos.z - step.StartPos.z) * self.GunDistanceScale;
  float length = Distance(from, match.ground.Reach(from, from + dir * reach));
  float speed = step.Speed * self.GunFlySpeedScale;
  auto blow = shot;
  blow.size *= self.GunBulletSizeScale;
  return [=, this, &step, struck = std::vector<Body*>()](float time) mutable {
    float flownDistance = std::min(length, step.StartPos.z + speed * time);
    auto exit = step.CanTransfer ? ExitAt(match, from + dir * flownDistance) : std::nullopt;
    if (exit) {
      // From now on we reckon as if it had come all its way in a straight line to the exit. What is left of the way
      // ends as far off as the wall behind the portal would have been: clients show it so.
      length = flownDistance + Distance(*exit, match.ground.Reach(*exit, *exit + dir * (length - flownDistance)));
      from = *exit - dir * flownDistance;
      blow.from = from;
      match.Announce<TransferBulletMsg>(MsgType::GAME_TRANSFER_BULLET, [&](auto& msg) {
        msg.SkillId = Id();
        msg.Pos = *exit + Vector3{0, step.StartPos.y, 0};
      });
    }
    bool hit = !Strike(blow, from + dir * flownDistance, Rot(), &struck).empty();
    return flownDistance >= length || (hit && step.EndWhileHit);
  };
}

// The shot flies to the target, over all that is in the way.
Cast::RunningStep Cast::Lob(const HitInfoTargetPos& step, const Blow& blow) {
  float speed = step.FlySpeed * self.GunFlySpeedScale;  // 0: the flight takes the step's time, however far it is
  // In the skill's own seconds, so that the shot of a fast skill flies faster.
  float flightTime = speed > 0 ? Distance(myCaster.Pos(), self.TargetPos) / speed : step.Duration;
  return [=, this, blow = blow](float time) mutable {
    if (time < flightTime) return kGoesOn;
    blow.from = self.TargetPos;  // While a skill is aimed, its player may have moved this since.
    Strike(blow, blow.from, Rot());
    return kDone;
  };
}

// Shots come down in several rounds, each of them where the target was when the round began.
Cast::RunningStep Cast::Rain(const HitInfoMultiTargetPos& step, const Blow& blow) {
  return [this, &step, blow = blow, places = std::vector<Vector3>(), landed = size_t()](float time) mutable {
    auto startOf = [&](size_t round) { return step.Interval * static_cast<float>(round); };
    bool hasMore = !myBroken && std::ssize(places) < step.MaxHitRound;
    if (hasMore && time >= startOf(places.size())) places.push_back(self.TargetPos);
    // A round is in the air for OnceHitTime seconds.
    if (landed < places.size() && time >= startOf(landed) + step.OnceHitTime) {
      blow.from = places[landed];
      ++landed;
      Strike(blow, blow.from, Rot());
    }
    return !hasMore && landed == places.size();
  };
}

// A part of the caster's body flies out and hits. At the end of its way it is back at once.
Cast::RunningStep Cast::SendLimb(const HitInfoCharacterPart& step, const Blow& blow) {
  auto flight = NewAction(step.CharacterPartFlyActionId).As<CharacterPartFlyActionEntity>();
  Vector3 from = myCaster.Pos();
  flight->StartPos = from;
  flight->Rot = Rot();
  flight->MaxLength = Distance(from, match.ground.Reach(from, from + Ahead(Rot()) * step.MaxLength));
  return [=, this, struck = std::vector<Body*>(), cookie = myCaster.StartAction(flight).Cookie()](float time) mutable {
    auto pose = PoseAt(*flight, time / self.Speed);         // It flies by the match's time, as in SendPart.
    if (!myBroken) Strike(blow, pose.pos, Rot(), &struck);  // By `struck` it hits each body only once.
    if (!myBroken && !pose.over) return kGoesOn;
    myCaster.EndAction(cookie, /*broken=*/false);
    return kDone;
  };
}

// An arrow sticks in the hat of the first foe whom it hits, wherever he goes then. By the rules of
// state_mutex_accessory.csv, the hook ends its flight.
static void StickIn(Fighter& foe, BodyOf<ArrowEntity, ArrowInfo>& arrow, float seconds) {
  arrow.StartAction<ItemHookActionEntity>([&](auto& it) {
    it.HookObj = foe.Id();
    it.HookBone = {"ArrowSlot"};  // A node of his model, so that it is higher on a larger foe.
    it.Offset = {Vector3()};
    it.HitPos = arrow.Pos();
  });
  foe.StartAction<ArrowHookActionEntity>([&](auto& it) { it.ArrowId = arrow.Id(); }, seconds);
}

// An arrow flies along its track. It sticks in a foe, breaks on anything else, or lies where a wall has stopped it.
Cast::RunningStep Cast::ShootArrow(const ::StInfoShootArrow& step, const Blow& blow) {
  Vector3 from = myCaster.Pos();
  auto& arrow = match.Add<BodyOf<ArrowEntity, ArrowInfo>>(step.Bullet, from + Rot() * step.Offset, Rot());
  auto flight = Filled<ItemTrackActionEntity>([&](auto& it) {
    it.StartPos = arrow.Pos();
    it.StartRot = Rot();
    it.StartScale = 1;
    it.TrackName = step.FlyTrack;
    it.TrackTime = static_cast<float>(step.MaxDist) / step.Speed;
    it.SampleType = TrackSampleType::Stretch;  // The track takes TrackTime, however long it is itself.
  });
  arrow.StartAction(flight);
  // The arrow may be gone by then. To remove it once more does nothing.
  match.After(arrow.info.LifeTime, [&match = match, &arrow] { match.Remove(arrow); });
  float reach = Distance(from, match.ground.Reach(from, from + Ahead(Rot()) * static_cast<float>(step.MaxDist)));

  return [=, this, &step, &arrow](float time) {
    float seconds = time / self.Speed;  // by the match's time, as in SendPart
    auto pose = PoseAt(*flight, seconds);
    arrow.Place(pose.pos);
    auto struck = Strike(blow, pose.pos, Rot());
    auto* foe = struck.empty() ? nullptr : dynamic_cast<Fighter*>(struck[0]);
    if (foe && !foe->Evades()) {
      StickIn(*foe, arrow, arrow.info.LifeTime - seconds);
      if (step.HookAction > 0) foe->ApplyAction(step.HookAction, myCaster, from, myWeapon.get());
      return kDone;
    }
    if (!struck.empty()) {  // The arrow breaks on things, and on a foe who evades.
      match.Remove(arrow);
      return kDone;
    }
    bool stops = pose.over || Distance(from, pose.pos) >= reach;
    if (stops) arrow.EndAction(Type::ItemMove, arrow.EndInfoHere());  // the type of `flight`
    return stops;
  };
}

// A fireball grows over the caster's head until he throws it, and bursts where it comes down. Clients show both by the
// match's time, so a fast skill makes the ball grow and fly as much faster.
Cast::RunningStep Cast::HurlFireball(const StInfoHuoqiu& step) {
  auto& ball = match.Add<BodyOf<HuoqiuEntity, HuoqiuInfo>>(step.HuoqiuId, myCaster.Pos(), Rot());
  // The step gives the offset for a ball of size 1. This one begins smaller or larger, and stays there while it grows.
  Vector3 overHisHead = step.Offset * step.MinScale;
  ball.StartAction<FireballChargeActionEntity>([&](auto& it) {
    it.Owner = myCaster.Id();
    it.StartScale = step.MinScale;
    it.Offset = step.Offset;                      // Clients multiply it by StartScale themselves.
    it.MaxScale = step.MaxScale / step.MinScale;  // how many times as large as at the start
    it.ScalePerSecond = (it.MaxScale - 1) / step.Duration * self.Speed;
  });
  return [=, this, &step, &ball, flight = Ref<ItemMoveActionEntity>()](float time) mutable {
    if (myBroken && !flight) {  // The caster was interrupted before he threw it.
      match.Remove(ball);
      return kDone;
    }
    if (time >= step.Duration && !flight) {  // It has grown to its full size, and is thrown now.
      flight = Filled<ItemMoveActionEntity>([&](auto& it) {
        it.StartPos = myCaster.Pos() + Rot() * overHisHead;
        it.StartRot = Rot();
        it.StartScale = step.MaxScale;
        it.TargetPos = self.TargetPos;
        constexpr float kLeastLength = 0.1f;  // A flight without a length would have no speed.
        // The ball comes down from over his head, so its height counts, which Distance() leaves out.
        it.Speed = std::max(kLeastLength, Vector3::Distance(it.StartPos, it.TargetPos)) / step.FlyTime * self.Speed;
      });
      ball.StartAction(flight);
    }
    float flownSeconds = (time - step.Duration) / self.Speed;
    ball.Place(flight ? PoseAt(*flight, flownSeconds, /*target=*/flight->TargetPos).pos : myCaster.Pos());
    if (time < step.Duration + step.FlyTime) return kGoesOn;
    myCaster.SetOffSkill(step.FlySkillId, self.TargetPos);  // the burst, which hurts whoever is near
    match.Remove(ball);
    return kDone;
  };
}

void Cast::SendBubble(const StInfoShootBubble& step) {
  Vector3 start = myCaster.Pos() + Rot() * step.Offset * self.Scale;
  auto props = PropsOf(myCaster, myWeapon.get(), ClassId());
  match.Add<Bubble>(step.EntityClassId, start, Rot(), myCaster).Begin(step, self.Scale, props);
}

// ---- a part of the weapon flies out and comes back

// The part flies from this place back into the weapon. By the rules of state_mutex_weapon.csv, this ends what it did
// before.
void Cast::BringPartBack(const HitInfoWeaponPart& step, Vector3 from) {
  myWeapon->StartAction<WeaponPartBackActionEntity>(
      [&](auto& it) {
        it.TrackName = step.BackTrackName;
        it.StartPos = from;
        it.Speed = step.BackSpeed;
        it.EffectId = step.BackEffectId;
        it.SourceTriggerId = step.BackSourceTriggerId;
        it.StartDelay = step.BackDelay;
      },
      step.BackDelay + Distance(from, myWeapon->owner ? myWeapon->owner->Pos() : myWeapon->Pos()) / step.BackSpeed);
}

// A part of the weapon flies out, and brings back whom it hits. Some parts pull the caster to the wall that they meet.
Cast::RunningStep Cast::SendPart(const HitInfoWeaponPart& step, const Blow& blow) {
  if (myWeapon->owner != &myCaster) return nullptr;  // He has lost it since the skill began.
  Vector3 from = myCaster.Pos() + Rot() * step.StartPos;
  float reachScale = Formula::GetSkillRangeScale(myWeapon->Props(), info.SkillType) * self.Scale;
  Vector3 toEnd = (step.TargePos - step.StartPos) * reachScale;  // as the caster sees it, without walls
  auto flight = Filled<WeaponPartFlyActionEntity>([&](auto& it) {
    it.StartPos = from;
    it.Rot = Rot();
    it.TrackName = step.TrackName;
    it.Speed = step.Speed;
    it.FlyEffectId = step.FlyEffectId;
    it.MaxLength = Distance(from, match.ground.Reach(myCaster.Pos(), from + Rot() * toEnd));
  });
  auto* pulls = dynamic_cast<const HitInfoWeaponPartPull2*>(&step);
  constexpr float kTolerance = 0.3f;  // metres; a way that is only this much shorter wasn't cut off by a wall
  bool meetsWall = flight->MaxLength < toEnd.Length() - kTolerance;

  return [=, this, &step, cookie = myWeapon->StartAction(flight).Cookie()](float time) {
    if (!myWeapon->FindAction(cookie)) return kDone;  // Something has ended the flight.
    // `time` is the skill's own, which runs faster in a fast skill. The part flies by the match's time.
    auto pose = PoseAt(*flight, time / self.Speed);
    auto struck = Strike(blow, pose.pos, Rot());
    if (struck.empty() && !pose.over) return kGoesOn;
    if (!myWeapon->FindAction(cookie)) return kDone;  // The blow may have ended it.

    // Somebody may hold the caster by now.
    if (struck.empty() && pulls && meetsWall && myCaster.Can(Type::OwnerMoveByWeaponPart)) {
      PullCaster(*pulls, pose.pos);
      return kDone;
    }
    BringPartBack(step, pose.pos);
    auto* caught = struck.empty() ? nullptr : dynamic_cast<Fighter*>(struck[0]);
    if (!caught) return kDone;
    // Some parts hold a foe in a way of their own.
    bool hasActionForFoe = caught->IsFoeOf(myCaster) && step.EnermyCatchedActionId > 0;
    int32_t holdActionId = hasActionForFoe ? step.EnermyCatchedActionId : step.CatchedActionId;
    if (holdActionId > 0) Reel(*caught, holdActionId, step.BackSpeed);
    return kDone;
  };
}

// The part sticks in the wall, and its owner comes to it.
void Cast::PullCaster(const HitInfoWeaponPartPull2& step, Vector3 hook) {
  constexpr float kStopsBefore = 0.6f;  // metres from the wall
  myWeapon->StartAction<WeaponPartFixedActionEntity>([&](auto& it) {
    it.FixedPos = hook;
    it.FixedRot = Rot();
  });
  auto pull = Filled<OwnerMoveByWeaponPartActionEntity>([&](auto& it) {
    it.StartPos = myCaster.Pos();
    it.MaxLength = std::max(0.1f, Distance(it.StartPos, hook) - kStopsBefore);  // He may stand nearer than that.
    it.MoveSpeed = step.PullSpeed;
    it.Rot = Rot();
    it.Dir = Ahead(Rot());
    it.TriggerId = step.MoveTriggerId;
  });
  auto& action = myCaster.StartAction(pull);
  myCaster.MoveAlongPath(action, [pull](float seconds) { return PoseAt(*pull, seconds); });
  action.onEnd = [&weapon = *myWeapon](bool) { weapon.EndAction(Type::WeaponPartFixed); };
}

// A fighter comes along with the weapon's part, up to the caster's feet, where it soon lets go of him.
void Cast::Reel(Fighter& caught, int32_t actionId, float speed) {
  constexpr float kStopsBefore = 1.2f;  // metres from the caster
  if (match.peace || !caught.Alive() || !caught.info.CanBePicked || !caught.CanBeMoved() || caught.Evades()) return;
  auto hold = NewAction(actionId).As<CatchedByWeaponPartActionEntity>();
  if (!hold) throw AccessError("a weapon's part can't catch by the action " + std::to_string(actionId));
  hold->CatchWeaponId = myWeapon->Id();
  hold->SourceInfo.Id = myCaster.Id();
  auto hurting = hold.As<CatchedWithDamageByWeaponPartActionEntity>();  // null for parts that don't hurt

  auto& reeling = caught.StartAction(hold);
  // A friend costs the weapon no cool-down.
  reeling.onEnd = [hold, &caught, &caster = myCaster, &weapon = *myWeapon](bool) {
    if (caught.IsFoeOf(caster)) weapon.StartCoolDown(hold->Cd);
  };
  reeling.onStep = [=, &caught, &caster = myCaster, &weapon = *myWeapon, arrivalTime = -1.f,
                    nextDamageTime = 0.f](float seconds) mutable {
    if (hurting && seconds >= nextDamageTime) {
      nextDamageTime += hurting->DamageInterval;
      caught.TakeBlow({.source = caster, .skill = SkillOf(hurting->SkillId), .from = caster.Pos(), .weapon = &weapon});
      if (!caught.Alive()) return kDone;  // His death has ended this action.
    }
    float distance = Distance(caught.Pos(), caster.Pos()) - kStopsBefore;
    float oneStep = speed * kStepTime;
    caught.MoveBy(Towards(caught.Pos(), caster.Pos()) * std::clamp(distance, 0.f, oneStep));

    bool isThere = distance <= oneStep || weapon.IsWhole();  // The part may be back before him.
    if (arrivalTime < 0 && isThere) arrivalTime = seconds;
    if (arrivalTime < 0 || seconds < arrivalTime + hold->DropDelay) return kGoesOn;
    caught.EndAction(Type::Catched, caught.EndInfoHere());  // This action. Clients are told where he stands now.
    return kDone;
  };
}

// ---- a part of the weapon flies to a friend and heals him

// The friend within reach, or the caster himself, who has the smallest share of his health.
Fighter& Cast::Neediest(float within) const {
  auto* neediest = &myCaster;
  for (auto* other : match.fighters) {
    if (!other->CanBeHit() || other->IsFoeOf(myCaster)) continue;
    bool isWorseOff = other->self.HpPercent() < neediest->self.HpPercent();
    if (isWorseOff && Distance(other->Pos(), myCaster.Pos()) < within) neediest = other;
  }
  return *neediest;
}

// The patient also gets the health that the caster gains, the caster also the anger that the patient gains, and the
// caster keeps looking at him. Returns the actions that do this, each with whose it is and its cookie.
std::vector<std::pair<Fighter*, int32_t>> Cast::TieTo(Fighter& patient, const HitInfoWeaponPartStay& step) {
  std::vector<std::pair<Fighter*, int32_t>> ties;
  bool isTiedToNurse = myCaster.Doing(Type::SyncStatus);  // He is somebody's patient himself, and then only cures.
  if (&patient == &myCaster || isTiedToNurse) return ties;
  auto* tie = patient.ApplyAction(step.LinkedActionId, myCaster, myCaster.Pos());
  if (tie) ties.emplace_back(&patient, tie->Cookie());
  if (!step.RestrictSourceTurn) return ties;
  auto& watch = myCaster.StartAction<RestrictTurnActionEntity>([&](auto& it) {
    it.TargetId = patient.Id();
    it.SourceRot = myCaster.Rot();
    it.Dir = Towards(myCaster.Pos(), patient.Pos());
  });
  ties.emplace_back(&myCaster, watch.Cookie());
  return ties;
}

// The part flies to the friend who needs it most and stays with him. It cures him again and again, as long as he is in
// reach, the weapon has bullets and the step lasts.
Cast::RunningStep Cast::Nurse(const HitInfoWeaponPartStay& step, const Blow& blow) {
  if (myWeapon->owner != &myCaster) return nullptr;  // He has lost it since the skill began.
  auto& patient = Neediest(step.StayMaxLength);
  float distance = Distance(myCaster.Pos(), patient.Pos());
  myWeapon->StartAction<WeaponPartFlyTraceActionEntity>([&](auto& it) {
    it.StartPos = myCaster.Pos() + Rot() * step.StartPos;
    it.Rot = Rot();
    it.Speed = step.Speed;
    it.MaxLength = distance;
    it.TraceId = patient.Id();
    it.FlyEffectId = step.FlyEffectId;
  });

  // In the skill's own time, as all that follows. The part flies by the match's time, as in SendPart.
  float flightTime = distance / step.Speed * self.Speed;
  return [=, this, &step, &patient, blow = blow, arrivalTime = -1.f, nextCureTime = 0.f, spentBullets = 0,
          ties = std::vector<std::pair<Fighter*, int32_t>>()](float time) mutable {
    constexpr float kSecondsBetweenCures = 0.5f;
    if (time < flightTime && !myBroken) return kGoesOn;
    bool isArmed = myWeapon->owner == &myCaster;
    // A part that is broken off on its way counts as arrived, too. All that begins here then ends below at once.
    bool hasJustArrived = arrivalTime < 0;
    if (hasJustArrived) {
      if (!isArmed) {
        // The caster has lost the weapon. The flight from above ends, so that the next owner gets the weapon whole.
        myWeapon->EndAction(Type::WeaponPartFly);
        return kDone;
      }
      arrivalTime = time;
      nextCureTime = time;
      myWeapon->StartAction<WeaponPartStayActionEntity>([&](auto& it) {
        it.CureCharacterId = patient.Id();
        it.CureEffectId = step.StayEffectId;
      });
      ties = TieTo(patient, step);  // actions: the two share what they gain, and the caster faces his patient
    }
    if (time >= nextCureTime && !myBroken) {
      patient.TakeBlow(blow);
      nextCureTime += kSecondsBetweenCures;
    }

    // The cure costs bullets, as a shot would.
    int32_t fired = myWeapon->BulletsFiredIn(time - arrivalTime, self.Speed);
    if (fired > spentBullets) myWeapon->SpendBullets(fired - spentBullets);
    spentBullets = fired;

    bool isInReach = patient.Alive() && Distance(patient.Pos(), myCaster.Pos()) < step.StayMaxLength;
    if (isInReach && time < step.Duration && isArmed && !myWeapon->IsEmpty() && !myBroken) return kGoesOn;
    for (auto& [fighter, cookie] : ties) fighter->EndAction(cookie, /*broken=*/false);
    if (!myWeapon->gone) BringPartBack(step, patient.Pos());  // also to one that he has dropped
    if (myActionCookie == 0) myWeapon->ReloadIfEmpty();       // While the action runs, its end will do this.
    return kDone;
  };
}

// ---- while the attack button is held

// Runs until the button is let go, or for `longestTime`, which is in the skill's own seconds. `then` gets the seconds
// of the match for which it was held, and the aim. It isn't called when the player gives up, for which the weapon hands
// over a null aim. ActionEnded sets myActionCookie to 0 when the caster's action is over.
Cast::RunningStep Cast::Hold(float longestTime, std::function<void(float held, const Aim&)> then) {
  myAwaitsRelease = true;
  myWeapon->onAttackRelease = [this, then](const Aim* aim) {
    myCaster.EndAction(myActionCookie, /*broken=*/false);
    if (aim) then(match.SecondsSince(self.RelativeStartTime), *aim);
  };
  return [this, longestTime](float time) {
    // EndCharge calls onAttackRelease, which ends the caster's action.
    if (myActionCookie != 0 && time >= longestTime) myCaster.EndCharge();
    return myActionCookie == 0 ? kDone : kGoesOn;
  };
}

// The longer the button is held, the later in the step's list is the skill that follows.
Cast::RunningStep Cast::Charge(const StInfoWeaponChargeSkill& step) {
  auto grows = Filled<WeaponChargeActionEntity>([&](auto& it) {
    // The caster's properties with the key `myActionCookie` are what the skill costs in energy. These need another key.
    it.PropCookie = -myActionCookie;
    it.Time = step.Skill.back().Time * self.ChargeTimeScale / self.Speed;  // until the last stage is reached
    it.PropKeys = {PropType::WeaponScale};
    it.PropValues = {4000};  // 0.4 more at full charge, in fixed point
    // A kit can change how fast the owner walks while he charges.
    int32_t speedChange = Formula::GetWeaponKitProp(&myWeapon->self, PropType::WeaponChargeAdditionSpeed);
    if (speedChange != 0) it.SkillPropDict = {{PropType::WeaponChargeAdditionSpeed, speedChange}};
  });
  myCaster.StartAction(grows).onStep = [&caster = myCaster, grows](float seconds) {
    caster.self.SetActionProp(grows->PropCookie, grows->PropsAt(seconds / grows->Time));
    return kGoesOn;
  };

  // The button must be let go before the action ends by itself, or no skill would follow.
  float longestTime = info.ActionLength - 2 * kStepTime;
  float authored = static_cast<float>(step.MaxChargeTime) * self.ChargeTimeScale;
  if (authored > 0) longestTime = std::min(longestTime, authored);
  return Hold(longestTime, [this, &step](float held, const Aim& aim) {
    int32_t skillId = step.Skill[0].Skill;
    for (auto& stage : step.Skill)  // Their times are the skill's own.
      if (held * self.Speed >= stage.Time * self.ChargeTimeScale) skillId = stage.Skill;
    myWeapon->Discharge();  // The weapon has an energy of its own, which the strike costs.
    myCaster.StartCast(SkillOf(skillId), aim, myWeapon.get());
  });
}

// A tap sends the ball flat. Held, it goes over the others' heads, the longer the farther.
Cast::RunningStep Cast::Kick(const StInfoChargeShoot& step) {
  float longestTime = info.ActionLength - 2 * kStepTime;  // just before the action would end without a kick
  return Hold(longestTime, [this, &step](float held, const Aim& aim) {
    float length = std::min(step.ChargeSpeed * held, step.MaxDist);
    bool isTap = length < step.MinDist;
    myWeapon->Throw(aim, /*lob=*/isTap ? 0 : length);
  });
}

// ---- summoning

// The skill lasts as long as the ride.
Cast::RunningStep Cast::Summon(const StInfoSummonRide& step) {
  auto& mount = match.Add<Fighter>(step.SummonCharacterId, Pose{myCaster.Pos(), Rot()}, myCaster.Faction());
  myCaster.Ride(mount, /*seatIndex=*/0, step.Duration);
  return [this, &mount](float) {
    if (myCaster.mount == &mount) return kGoesOn;
    match.Remove(mount);
    myBroken = true;  // No other step goes on now.
    return kDone;
  };
}

// The caster stands still and steers a helper for the step's Duration, however fast the skill runs.
Cast::RunningStep Cast::Summon(const StInfoSummonControl& step) {
  Pose start{match.ground.Nearest(myCaster.Pos() + Rot() * step.Offset), Rot()};
  auto& helper = match.Add<Fighter>(step.SummonCharacterId, start, myCaster.Faction());
  self.AssistantId = helper.Id();
  match.Announce<GameSkillAssistantMsg>(MsgType::GAME_SKILL_ASSISTANT, [&](auto& msg) {
    msg.SkillId = Id();
    msg.AssistantId = self.AssistantId;
  });
  myCaster.Control(helper, step.Duration);
  return [this, &helper](float) {
    if (myCaster.puppet == &helper) return kGoesOn;
    match.Remove(helper);
    return kDone;
  };
}

// What the step makes is the caster's: his side sees it, or is spared by it.
void Cast::Create(const StInfoCreateEntity& step) {
  match.AnnounceTogether([&] {  // Clients must not hear of the new entity before it has its maker.
    auto& made = match.Spawn(step.EntityClassId, self.TargetPos).entity;
    if (auto item = made.As<ItemEntity>()) item->SourceInfo = self.SourceInfo;
    if (auto grass = made.As<GrassEntity>()) grass->SourceInfo = self.SourceInfo;
  });
}

// ---- moving the caster

// `offset` leads from where the caster stands to where he gets.
void Cast::Rush(Vector3 offset, float speed, const RushPath& path) {
  Vector3 from = myCaster.Pos();
  auto move = Filled<SkillMoveActionEntity>([&](auto& it) {
    it.StartPos = from;
    it.Speed = speed * self.Speed;
    it.Acceleration = path.acceleration * self.Speed * self.Speed;  // so that it all takes as much less time
    it.TrackName = path.track;
    if (path.trackLength > 0) it.TrackLength = path.trackLength;
    // On foot he slides along walls. On a track he is stopped by the first one, and a large monster before the castle.
    // Pos counts from StartPos.
    it.NavMove = path.track.empty();
    it.Pos = it.NavMove ? offset : myCaster.BesideCastle(match.ground.Reach(from, from + offset)) - from;
  });
  auto& action = myCaster.StartAction(move);
  myCaster.MoveAlongPath(action, [move, from](float seconds) { return PoseAt(*move, seconds, /*from=*/{from}); });
  myMoveCookie = action.Cookie();
  // The clients are a little behind, and hear of the end before they have shown the last of it. So it tells the place.
  action.onStep = [follow = action.onStep, &caster = myCaster, cookie = myMoveCookie](float seconds) {
    if (follow(seconds) == kGoesOn) return kGoesOn;
    caster.EndAction(cookie, /*broken=*/false, caster.EndInfoHere());
    return kDone;
  };
}

void Cast::MoveCaster(const StInfoSourceMove& step) {
  float speed = step.Speed * self.Scale;  // so that he gets as far as his mark on the ground, which grows with him
  Rush(Rot() * step.Dir * (speed * step.Duration), speed,
       {.track = step.TrackName, .trackLength = step.TrackLength, .acceleration = step.Acceleration * self.Scale});
}

// If the step has a speed, the caster follows a foe. Else he goes to the target, in the step's time.
void Cast::MoveCasterToTarget(const StInfoSourceMoveToTarget& step) {
  if (step.Speed > 0) return Chase(step);
  Vector3 toTarget = Flat(self.TargetPos - myCaster.Pos());
  Rush(toTarget, toTarget.Length() / step.Time,
       {.track = step.TrackName, .trackLength = step.TrackLength, .acceleration = step.Acceleration});
}

// The caster runs at the nearest foe, wherever that one turns.
void Cast::Chase(const StInfoSourceMoveToTarget& step) {
  constexpr float kBeyondRange = 1;  // metres; he comes nearer by running
  auto* foe = myCaster.NearestFoe(info.MaxRange + kBeyondRange);
  if (!foe) return;
  auto chase = Filled<MoveToTargetActionEntity>([&](auto& it) {
    it.TargetId = foe->Id();
    it.MoveSpeed = step.Speed * self.Speed;
    it.StartPos = myCaster.Pos();
  });
  auto& action = myCaster.StartAction(chase);
  myMoveCookie = action.Cookie();  // by which the end of the skill ends the run, too
  action.onStep = [chase, foe, &caster = myCaster, longest = step.Duration / self.Speed](float seconds) {
    auto pose = PoseAt(*chase, seconds, foe->Pos());
    caster.MoveBy(pose.pos - caster.Pos());
    caster.Face(pose.rot);
    bool isThere = Distance(caster.Pos(), foe->Pos()) < caster.info.BodyRange + foe->info.BodyRange;
    if (!isThere && seconds < longest) return kGoesOn;
    caster.EndAction(chase->Cookie, /*broken=*/false, caster.EndInfoHere());
    return kDone;
  };
}

// The caster flies to the target, or as far beside it as the action says.
void Cast::Leap(const StInfoTrackMoveToTarget& step) {
  auto leap = NewAction(step.TrackActionId).As<TrackMoveActionEntity>();
  leap->StartPos = myCaster.Pos();
  Vector3 besideTarget = leap->TargetPos;  // as it stands in actions.json
  leap->TargetPos = match.ground.Nearest(self.TargetPos + besideTarget);
  leap->Rot = RotationTo(leap->StartPos, leap->TargetPos);
  myCaster.Face(leap->Rot);
  myCaster.Fling(leap, leap->MoveToTargetTime, [leap](float seconds) { return PoseAt(*leap, seconds); });
}

// The caster is carried to the target, or as far beside it as the action says, which also tells how long this takes.
void Cast::SlideToTarget(const StInfoTransferStart& step) {
  auto slide = NewAction(step.TransferSkillAction).As<SkillTransferActionEntity>();
  slide->BeginPos = myCaster.Pos();
  slide->Pos = self.TargetPos;
  slide->Rot = RotationTo(slide->BeginPos, slide->Pos + slide->TargetOffset);
  myCaster.Face(slide->Rot);
  myCaster.Fling(slide, slide->MoveTime, [slide](float seconds) { return PoseAt(*slide, seconds); });
}

// Clients show how the caster spins, while the server lets him look the same way. It only counts the angle, to end the
// action when the turn is complete. Some properties change his speed.
void Cast::Spin(const StInfoSourceRotate& step) {
  auto spin = Filled<RotateActionEntity>([&](auto& it) {
    it.TurnSpeed = step.TurnSpeed;
    it.Angle = step.Angle;
    it.SourceRot = Rot();
    it.RotateDirection = step.RotateDirection;
    it.AffectSpeedProps = step.AffectSpeedProps;
    if (!step.UseWeaponKitProps || !myWeapon) return;
    for (auto type : step.AffectSpeedProps) it.ExtraProp[type] = Formula::GetWeaponKitProp(&myWeapon->self, type);
  });
  myCaster.StartAction(spin).onStep = [spin, &caster = myCaster, turned = 0.f](float) mutable {
    auto speed = static_cast<float>(spin->TurnSpeed);  // degrees a second
    for (auto type : spin->AffectSpeedProps)
      speed *= Formula::Int2Float(caster.self.GetProp(type) + spin->ExtraProp.Get(type));
    turned += speed * kStepTime;
    return turned >= static_cast<float>(spin->Angle) ? kDone : kGoesOn;
  };
}

}  // namespace sim
