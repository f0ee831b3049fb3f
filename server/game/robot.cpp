#include "server/game/robot.h"

#include "model/action_path.h"
#include "model/item_entities.h"
#include "server/game/cast.h"
#include "server/game/gear.h"
#include "server/game/mode.h"

namespace sim {

using Type = MyActionType;
using enum AiStrategyType;

constexpr float kAnywhere = 1000;
constexpr float kTooNear = 6;  // for who rides: with a foe there it gets off

Robot::Robot(Fighter& fighter)
    : me(fighter),
      match(fighter.match),
      mySettings(match.mode->SettingsOf(fighter)),
      myHome(fighter.Pos()),
      myRoamPlace(fighter.Pos()) {
  constexpr int32_t kMonster = 10, kBest = 28;
  int32_t rank = (me.seat ? me.seat->robotRank : kMonster) + match.info.AiRankAdjust;
  myWit = std::clamp(static_cast<float>(rank) / kBest, 0.f, 1.f);
}

void Robot::Step() {
  if (match.Now() < myNextThought) return;
  myNextThought = match.Now() + ToMilliseconds(match.Random(0.15f, 0.45f - 0.2f * myWit) * mySettings.DelayFactor);
  script ? script() : Think();
}

bool Robot::Does(std::initializer_list<AiStrategyType> strategies) const {
  auto& own = mySettings.StrategyInfoList;
  return own.empty() || std::ranges::any_of(own, [&](auto& it) {
           return it.WeightFactor > myMood && std::ranges::count(strategies, it.StrategyType) > 0;
         });
}

void Robot::Think() {
  constexpr float kMoodTime = 2;
  if (!mySettings.StrategyInfoList.empty() && match.Now() >= myNextMood) {
    myMood = match.Random(0, 1);
    myNextMood = match.Now() + ToMilliseconds(kMoodTime);
  }
  for (auto type : {Type::PlaceC4, Type::DisposeC4, Type::RidePlane})
    if (me.Doing(type)) return;
  auto errand = match.phase == Match::Phase::Playing ? match.mode->ErrandOf(me) : std::nullopt;
  auto* foe = match.peace ? nullptr : Foe(errand);
  LetGo(foe);
  if (Dodge()) return;
  if (foe && !(me.weapon && me.weapon->IsBall())) Strike(*foe);
  auto far = [&](Vector3 place, float margin) { return Distance(place, errand->to) > errand->within + margin; };
  if (errand && errand->urgent && far(me.Pos(), 1)) return FollowErrand(*errand);

  auto* loot = Loot();
  if (foe && Flee(*foe, loot)) return;
  bool weak = me.self.HpPercent() < 0.4f;
  if (loot && (!foe || weak || Distance(me.Pos(), loot->Pos()) < Distance(me.Pos(), foe->Pos()))) return Fetch(*loot);
  bool strays = errand && errand->urgent && foe && far(foe->Pos(), 5);
  if (foe && !strays && Does({Attack, KeepAttack, MonsterAttack, GuideAttack})) return CloseInOn(*foe);
  errand ? FollowErrand(*errand) : Roam();
}

// Who has just come back is left alone there, and the weaker one is the better prey.
Fighter* Robot::Foe(const std::optional<Errand>& errand) const {
  constexpr float kGrudgeTime = 4, kGrudge = 5, kWorth = 3;
  auto *attacker = me.LastAttacker(kGrudgeTime), *prey = errand ? errand->prey : nullptr;
  float sight = errand ? errand->sight : kSight, least = kAnywhere;
  if (mySettings.EnemyVisualRange > 0) sight = std::min(sight, mySettings.EnemyVisualRange);
  Fighter* best = nullptr;
  for (auto* other : match.fighters) {
    if (!other->IsFoeOf(me)) continue;
    bool known = other == attacker || other == prey;
    if (!me.Sees(*other, known ? 2 * kSight : sight)) continue;
    if (float leash = mySettings.EnemyMaxFollowRange; leash > 0 && Distance(other->Pos(), myHome) > leash) continue;
    if (!known && match.mode->IsHomeOfFoes(me.Faction(), other->Pos())) continue;
    float cost = Distance(me.Pos(), other->Pos()) + kWorth * other->self.HpPercent() - (known ? kGrudge : 0);
    if (other->Doing(Type::Invincible)) cost += kGrudge;
    if (cost < least) {
      best = other;
      least = cost;
    }
  }
  return best;
}

void Robot::LetGo(Fighter* foe) {
  bool aimed = foe || myTarget;
  if (myReleaseTime > 0 && (!aimed || match.Now() >= myReleaseTime)) {
    myReleaseTime = 0;
    auto target = std::exchange(myTarget, std::nullopt);
    me.ReleaseAttack(target ? Aim{RotationTo(me.Pos(), *target), true, target}
                     : foe  ? AimAt(*foe)
                            : Aim{me.Rot()},
                     !aimed);
  }
  float gap = foe ? Distance(me.Pos(), foe->Pos()) : kAnywhere;
  if (me.Doing(Type::Aim) && (gap < 2.5f || gap > me.AttackSkill().MaxRange)) me.EndAction(Type::Aim);
  if (me.mount && me.mount->Faction() == Fighter::kMonsterFaction && gap < kTooNear)
    me.EndAction(Type::Ride, me.EndInfoHere());
}

// Not everybody minds the mark on the ground.
bool Robot::Dodge() {
  if (!me.seat) return false;
  for (auto* cast : match.All<Cast>()) {
    float threat = cast->Threat(me), radius = threat + me.info.BodyRange + 0.3f;
    Vector3 center = cast->self.TargetPos;
    if (threat <= 0 || Distance(me.Pos(), center) > radius) continue;
    if (std::exchange(myThreat, cast->Id()) != cast->Id()) myMinds = match.Chance(0.3f + 0.6f * myWit);
    Vector3 out = Distance(me.Pos(), center) > 0.1f ? Towards(center, me.Pos()) : Ahead(me.Rot());
    if (myMinds && me.GoTo(center + out * (radius + 0.5f))) return true;
  }
  return false;
}

// ---- fighting

Aim Robot::AimAt(const Body& target) {
  float error = (16 - 12 * myWit) / std::max(0.1f, mySettings.AimFactor);
  return {RotationTo(me.Pos(), target.Pos()) * Quaternion::Euler(0, match.Random(-error, error), 0), true,
          target.Pos()};
}

void Robot::Strike(Fighter& foe) {
  if (match.Now() < myNextStrike || myReleaseTime > 0 || me.mount || foe.Doing(Type::Invincible)) return;
  float gap = Distance(me.Pos(), foe.Pos()) - foe.HitRadius();
  if (gap > 2 && !match.ground.IsClear(me.Pos(), foe.Pos())) return;
  if (!Act(foe, gap)) return;
  float haste = std::max(0.1f, mySettings.AttackFactor);
  myNextStrike = match.Now() + ToMilliseconds(match.Random(0.3f, 1.2f - 0.6f * myWit) * mySettings.DelayFactor / haste);
}

bool Robot::Act(Fighter& foe, float gap) {
  if (me.Doing(Type::CatchCharacter)) {
    me.ThrowOrPickUp({me.Rot()});
    return true;
  }
  if (me.Doing(Type::Aim)) return me.AimedShot(AimAt(foe)) == 0;
  if (PrefersSpare(gap) && match.Chance(mySettings.SwitchFactor) && me.SwitchWeapons() == 0) return true;
  if (gap < 7 && UseFromBag()) return true;
  for (int32_t slot = 0; slot < me.info.AllSkillList.Count(); ++slot)
    if (me.info.GetSkill(slot) > 0 && Suits(SkillOf(me.info.GetSkill(slot)), gap) && me.UseSkill(slot, AimAt(foe)) == 0)
      return true;

  auto& attack = me.AttackSkill();
  if (me.weapon && gap < me.weapon->info.ThrowInfo.Dist) {
    bool returns = me.weapon->info.ThrowInfo.ReboundActionId > 0;
    float urge = gap < attack.MaxRange ? 0 : returns ? 0.4f : foe.self.HpPercent() < 0.2f ? 0.3f : 0.02f;
    if ((me.weapon->IsSpent() || match.Chance(urge * mySettings.ThrowFactor)) && me.ThrowOrPickUp(AimAt(foe)) == 0)
      return true;
  }
  if (gap > attack.MaxRange || (me.weapon && !me.weapon->IsReady())) return false;
  if (!me.weapon && me.seat && match.Chance(0.08f * mySettings.CatchFactor) && me.ThrowOrPickUp(AimAt(foe)) == 0)
    return true;
  me.PressAttack(AimAt(foe));
  if (attack.IsSkillDown)
    myReleaseTime = match.Now() + ToMilliseconds(match.Random(0.5f, 1.4f));
  else
    me.ReleaseAttack(AimAt(foe), false);
  return true;
}

// One for its own side waits until enough of them have a use for it.
bool Robot::Suits(const SkillInfo& skill, float gap) {
  auto& use = skill.AiInfo;
  if (use.ApplyType == SkillApplyType::CanCure) {
    auto mates = [&](auto&& which) {
      return std::ranges::count_if(match.fighters,
                                   [&](auto* it) { return !it->IsFoeOf(me) && it->Alive() && which(*it); });
    };
    auto needs = [&](Fighter& mate) {
      return Distance(me.Pos(), mate.Pos()) < use.MaxRange && (mate.LastAttacker(3) || mate.self.HpPercent() < 0.6f);
    };
    return mates(needs) >= std::min<int64_t>(use.CountThreshsold, mates([](auto&) { return true; }));
  }
  float urge = skill.NeedAnger > 0 ? 0.7f : skill.ActionType == Type::Roll ? 0.25f * mySettings.RollFactor : 0.25f;
  return gap >= skill.MinRange && gap <= skill.MaxRange && match.Chance(urge);
}

bool Robot::PrefersSpare(float gap) const {
  if (!me.spareWeapon || me.spareWeapon->IsSpent()) return false;
  if (!me.weapon || me.weapon->IsSpent()) return true;
  float held = me.AttackSkill().MaxRange, other = SkillOf(me.spareWeapon->self.GetSkillId()).MaxRange;
  return gap > held + 1 ? other > held + 1 : gap < 2 && other < held - 2 && me.spareWeapon->IsReady();
}

bool Robot::UseFromBag() {
  constexpr float kPause = 5;
  if (match.Now() < myNextPotion) return false;
  for (auto* thing : me.carried) {
    auto item = thing->entity.As<ItemEntity>();
    if (!item || thing->entity.As<ItemBagPassiveEntity>()) continue;
    myNextPotion = match.Now() + ToMilliseconds(kPause);
    thing->Use(me);
    return true;
  }
  return false;
}

// Walks up to where its attack reaches, and circles there.
void Robot::CloseInOn(Fighter& foe) {
  float reach = me.AttackSkill().MaxRange * 0.7f + foe.HitRadius();
  if (Distance(me.Pos(), foe.Pos()) > reach + 1.5f || !match.ground.IsClear(me.Pos(), foe.Pos()))
    return void(Go(foe.Pos()));
  if (match.Chance(0.15f)) mySide = -mySide;
  Vector3 back = Distance(foe.Pos(), me.Pos()) > 0.05f ? Towards(foe.Pos(), me.Pos()) : Ahead(me.Rot());
  float angle = me.seat ? mySide * std::min(35.f, 90 / reach) : 0;
  Vector3 place = foe.Pos() + Quaternion::Euler(0, angle, 0) * back * reach;
  Distance(place, me.Pos()) > 0.35f ? void(Go(place)) : me.StopAtOnce();
}

// ---- saving itself

// Weak, and with a stronger foe near, it runs for a while.
bool Robot::Flee(const Fighter& foe, const Body* loot) {
  constexpr float kRuns = 4, kIsBrave = 8, kNear = 7;
  if (match.Now() >= myRunUntil) {
    float hp = me.self.HpPercent();
    bool outmatched = hp < 0.2f + 0.25f * myWit && foe.self.HpPercent() > hp && Distance(me.Pos(), foe.Pos()) < kNear;
    if (!outmatched || !(me.seat || (!mySettings.StrategyInfoList.empty() && Does({MonsterEscape})))) return false;
    if (match.Now() < myRunUntil + ToMilliseconds(kIsBrave)) return false;
    myRunUntil = match.Now() + ToMilliseconds(kRuns);
  }
  Vector3 refuge = Refuge(foe, loot);
  using enum SkillAiType;
  for (int32_t slot = 0; slot < me.info.AllSkillList.Count(); ++slot)
    if (int32_t id = me.info.GetSkill(slot); id > 0 && Distance(me.Pos(), refuge) > 3)
      if (auto kind = SkillOf(id).AiInfo.AiType; kind == Motuoche || kind == Chongzhuang)  // which carry it along
        me.UseSkill(slot, {RotationTo(me.Pos(), refuge), true, refuge});
  if (loot && refuge == loot->Pos()) {
    Fetch(*const_cast<Body*>(loot));
    return true;
  }
  return Distance(me.Pos(), refuge) > 1 ? Go(refuge) : (me.StopAtOnce(), true);
}

// What it lacks, a mate in good health or a place to hide, if it is there before its foe; or else the open.
Vector3 Robot::Refuge(const Fighter& foe, const Body* loot) const {
  std::vector<Vector3> places(match.info.AiInfo.HidePosList.begin(), match.info.AiInfo.HidePosList.end());
  if (loot) places.push_back(loot->Pos());
  for (auto* mate : match.fighters)
    if (mate != &me && !mate->IsFoeOf(me) && mate->Alive() && mate->self.HpPercent() > 0.5f)
      places.push_back(mate->Pos());
  std::optional<Vector3> best;
  for (auto place : places)
    if (float way = Distance(me.Pos(), place); way < 15 && way < Distance(foe.Pos(), place))
      if (!best || way < Distance(me.Pos(), *best)) best = place;
  if (best) return *best;
  Vector3 away = me.Pos();
  for (float angle : {0.f, 50.f, -50.f, 100.f, -100.f}) {
    Vector3 dir = Quaternion::Euler(0, angle, 0) * Towards(foe.Pos(), me.Pos());
    Vector3 place = match.ground.Reach(me.Pos(), me.Pos() + dir * 6);
    if (Distance(place, foe.Pos()) > Distance(away, foe.Pos()) + 1) away = place;
  }
  return away;
}

// ---- what lies about

Body* Robot::Loot() const {
  if (!me.seat || !Does({FindItem, FindWeapon, FindStore})) return nullptr;
  Body* best = nullptr;
  float most = 0;
  for (auto* thing : match.All<Body>()) {
    if (float appeal = thing->Appeal(me); appeal > most) {
      if (float worth = appeal - Distance(me.Pos(), thing->Pos());
          worth > most && !match.mode->IsHomeOfFoes(me.Faction(), thing->Pos())) {
        best = thing;
        most = worth;
      }
    }
  }
  return best;
}

void Robot::Fetch(Body& thing) {
  auto* arm = dynamic_cast<WeaponBody*>(&thing);
  float gap = Distance(me.Pos(), thing.Pos()) - (arm ? 0 : thing.HitRadius());
  float reach = !arm && thing.HitRadius() > 0 ? me.AttackSkill().MaxRange * 0.7f : 0;  // it breaks
  if (me.mount && gap < std::max(2.f, reach)) me.EndAction(Type::Ride, me.EndInfoHere());
  if (arm && gap < me.info.PickRange + 0.4f) return void(me.weapon ? me.PickSpare(*arm) : me.ThrowOrPickUp({me.Rot()}));
  if (gap > reach || !match.ground.IsClear(me.Pos(), thing.Pos())) return void(Go(thing.Pos()));
  me.StopAtOnce();
  if (me.weapon && !me.weapon->IsReady()) return;
  me.PressAttack(AimAt(thing));
  me.ReleaseAttack(AimAt(thing), false);
}

// ---- where to

// Each of a side has a corner of its own there, and moves about in it.
void Robot::FollowErrand(const Errand& errand) {
  if (errand.within <= 0) return void(Go(errand.to));
  float angle = me.seat ? 120.f * static_cast<float>(me.seat->indexInFaction) : 0;
  Vector3 corner = errand.to + Ahead(Quaternion::Euler(0, angle, 0)) * std::min(errand.within, 1.2f);
  if (Distance(me.Pos(), errand.to) > errand.within + 1) return void(Go(corner));
  if (match.Now() < myNextStep) return;
  myNextStep = match.Now() + ToMilliseconds(match.Random(0.8f, 2.2f));
  Go(match.RandomPositionNear(corner, errand.within));
}

// To where others fight, and from place to place if it knows of nobody.
void Robot::Roam() {
  if (!Does({AiStrategyType::Roam, MonsterRoam, MonsterPartol})) return me.StopAtOnce();
  if (match.peace && match.phase == Match::Phase::Playing) return me.StopAtOnce();
  auto* foe = match.peace ? nullptr : me.NearestFoe(kAnywhere);
  if (foe && !match.mode->IsHomeOfFoes(me.Faction(), foe->Pos())) return void(Go(foe->Pos()));
  if (Distance(me.Pos(), myRoamPlace) > 1 && Go(myRoamPlace)) return;
  auto& places = match.info.AiInfo.RoamPosList;
  myRoamPlace = places.empty() ? match.RandomPositionNear(me.Pos(), 10)
                               : places[static_cast<size_t>(match.RandomBelow(places.Count()))];
  if (match.mode->IsHomeOfFoes(me.Faction(), myRoamPlace)) myRoamPlace = me.Pos();
}

// A long way is worth a ride, if a mount stands by.
bool Robot::Go(Vector3 place) {
  constexpr float kLong = 12, kDetour = 6, kReach = 1.5f;
  float way = Distance(me.Pos(), place);
  if (me.mount && me.mount->Faction() == Fighter::kMonsterFaction && way < 2.5f)
    me.EndAction(Type::Ride, me.EndInfoHere());
  if (!me.mount && me.seat && way > kLong)
    for (auto* other : match.fighters)
      if (other->info.RideInfo.CanRide && other->Faction() == Fighter::kMonsterFaction &&
          !other->Doing(Type::BeenRide) && Distance(me.Pos(), other->Pos()) < kDetour && !me.NearestFoe(kTooNear))
        return Distance(me.Pos(), other->Pos()) > kReach ? me.GoTo(other->Pos()) : me.Ride(*other, 0, -1) == 0;
  return me.GoTo(place, mySettings.MoveFactor);
}

void Robot::Kick(Vector3 to, bool high) {
  if (myReleaseTime > 0) return;
  if (!high) return void(me.ThrowOrPickUp({RotationTo(me.Pos(), to), true, to}));
  auto& kick = me.AttackSkill().TriggerList[0].To<StInfoChargeShoot>();
  myTarget = to;
  me.PressAttack({RotationTo(me.Pos(), to), true, to});
  myReleaseTime =
      match.Now() + ToMilliseconds(std::max(kick.MinDist, Distance(me.Pos(), to)) / kick.ChargeSpeed + kStepTime);
}

}  // namespace sim
