#include "server/game/robot.h"

#include "model/action_path.h"
#include "model/item_entities.h"
#include "server/game/cast.h"
#include "server/game/mode.h"
#include "server/game/pickup.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;
using enum AiStrategyType;

// In these comments "it" is the robot. All distances are in metres, all durations in seconds. Health is a share from 0
// to 1, and so are chances. The fighter's commands, such as UseSkill, return an error code, 0 when they have been done.

constexpr float kAnywhere = 1000;      // farther than anything on a map
constexpr float kTooNearToRide = 6;    // It gets off its mount when a foe is that near.
constexpr float kShareOfReach = 0.7f;  // It goes a little nearer than it must to strike.
constexpr float kBodyWidth = 1.1f;     // with hat and fists; nearer than this, two heroes look like one

// Whether it steers a monster, a mount or a helper. Only the heroes of players and robots have a seat.
static bool IsMonster(const Fighter& fighter) { return !fighter.seat; }

Robot::Robot(Fighter& fighter)
    : me(fighter),
      match(fighter.match),
      mySettings(match.mode->SettingsOf(fighter)),
      myHome(fighter.Pos()),
      myRoamPlace(fighter.Pos()) {
  constexpr int32_t kRankOfMonsters = 10;
  constexpr int32_t kBestRank = 28;  // From this rank on it can't play better.
  int32_t rank = (IsMonster(me) ? kRankOfMonsters : me.seat->robotRank) + match.info.AiRankAdjust;
  myWit = std::clamp(static_cast<float>(rank) / kBestRank, -1.f, 1.f);
}

void Robot::Step() {
  if (match.Now() < myNextThought) return;
  // The better it plays, the fewer seconds lie between two thoughts.
  myNextThought = match.Now() + ToMilliseconds(match.Random(0.15f, 0.45f - 0.2f * myWit) * mySettings.DelayFactor);
  if (script)
    script();
  else
    Think();
}

// Whether it follows one of these strategies now. If its settings list some, it follows each for as large a share of
// the time as its weight says, and no others. Without a list it does all that it can.
bool Robot::Does(std::initializer_list<AiStrategyType> strategies) const {
  auto& listed = mySettings.StrategyInfoList;
  if (listed.empty()) return true;
  return std::ranges::any_of(listed, [&](auto& it) {
    return it.WeightFactor > myMood && std::ranges::count(strategies, it.StrategyType) > 0;
  });
}

// Draws anew which of its strategies it follows for a while, see Does.
void Robot::ChangeMood() {
  constexpr float kMoodTime = 2;
  if (mySettings.StrategyInfoList.empty() || match.Now() < myNextMood) return;
  myMood = match.Random(0, 1);
  myNextMood = match.Now() + ToMilliseconds(kMoodTime);
}

void Robot::Think() {
  ChangeMood();
  // It does nothing else until one of these is done.
  for (auto type : {Type::PlaceC4, Type::DisposeC4, Type::RidePlane})
    if (me.Doing(type)) return;

  // Fighting comes first, and can be done on the way.
  auto errand = match.phase == Match::Phase::Playing ? match.mode->ErrandOf(me) : std::nullopt;
  auto* foe = match.peace ? nullptr : ChooseFoe(errand);
  FinishWhatItHolds(foe);
  if (Dodge()) return;
  bool hasBall = me.weapon && me.weapon->IsBall();
  if (foe && !hasBall) Strike(*foe);

  // Then it goes somewhere. `margin` is how far beyond its errand's area a place may lie.
  auto isFarFromErrand = [&](Vector3 place, float margin) {
    return Distance(place, errand->to) > errand->within + margin;
  };
  bool isUrgent = errand && errand->urgent;
  if (isUrgent && isFarFromErrand(me.Pos(), /*margin=*/1)) {
    // Whoever is sent to a foe with empty hands takes what lies beside his way.
    constexpr float kBesideWay = 4;  // metres
    auto* thing = errand->prey && !me.weapon ? Loot() : nullptr;
    if (thing && Distance(me.Pos(), thing->Pos()) < kBesideWay) return Fetch(*thing);
    return FollowErrand(*errand);
  }

  auto* loot = Loot();
  if (loot && isUrgent && isFarFromErrand(loot->Pos(), /*margin=*/0)) loot = nullptr;  // It would lead it away.
  if (foe && Flee(*foe, loot)) return;
  bool isWeak = me.self.HpPercent() < 0.4f;  // Then what may help it comes before the foe.
  bool fetches = loot && (!foe || isWeak || Distance(me.Pos(), loot->Pos()) < Distance(me.Pos(), foe->Pos()));
  if (fetches) return Fetch(*loot);
  // The foe would lead it away from its errand.
  bool ledAway = isUrgent && foe && isFarFromErrand(foe->Pos(), /*margin=*/5);
  // It fights its prey from the very spot to which it is sent.
  bool keepsPlace = errand && errand->within <= 0 && foe == errand->prey;
  if (foe && !ledAway && !keepsPlace && Does({Attack, KeepAttack, MonsterAttack, GuideAttack})) return CloseInOn(*foe);
  if (errand)
    FollowErrand(*errand);
  else
    Roam();
}

// The foe with the least cost; null when it sees none. The cost is the distance, and less for a weak foe, for the one
// who has hurt it last, and for the one whom the mode names. Only these two does it attack where they come back to
// life.
Fighter* Robot::ChooseFoe(const std::optional<Errand>& errand) const {
  constexpr float kGrudgeTime = 4;      // seconds
  constexpr float kGrudge = 5;          // metres
  constexpr float kFullHealthCost = 3;  // metres
  constexpr float kInvincibleCost = 5;  // metres
  auto* attacker = me.LastAttacker(kGrudgeTime);
  auto* prey = errand ? errand->prey : nullptr;
  float sight = errand ? errand->sight : kSight;
  if (mySettings.EnemyVisualRange > 0) sight = std::min(sight, mySettings.EnemyVisualRange);

  float leastCost = kAnywhere;
  Fighter* best = nullptr;
  for (auto* other : match.fighters) {
    if (!other->IsFoeOf(me)) continue;
    bool isSpecial = other == attacker || other == prey;
    if (!me.Sees(*other, isSpecial ? 2 * kSight : sight)) continue;
    float leash = mySettings.EnemyMaxFollowRange;
    if (leash > 0 && Distance(other->Pos(), myHome) > leash) continue;
    if (!isSpecial && match.mode->IsHomeOfFoes(me.Faction(), other->Pos())) continue;

    float cost = Distance(me.Pos(), other->Pos()) + kFullHealthCost * other->self.HpPercent();
    if (isSpecial) cost -= kGrudge;
    // Nothing hurts this one now, so others come first.
    if (other->Doing(Type::Invincible)) cost += kInvincibleCost;
    if (cost >= leastCost) continue;
    best = other;
    leastCost = cost;
  }
  return best;
}

// Whether it has taken a mount of the map, and can leave it when it likes. Its skills may bring mounts of its own side.
bool Robot::RidesFoundMount() const { return me.mount && me.mount->Faction() == Fighter::kMonsterFaction; }

// Ends what goes on until the robot ends it. It lets go of the attack button in time, towards the goal for its ball
// (myKickTarget) or else towards its foe. It stops aiming when no foe is in reach, or one has come too near for that,
// and leaves its mount when a foe is near.
void Robot::FinishWhatItHolds(Fighter* foe) {
  bool hasTarget = foe || myKickTarget;
  if (HoldsAttackButton() && (!hasTarget || match.Now() >= myReleaseTime)) {
    Aim aim{me.Rot()};
    if (myKickTarget)
      aim = {RotationTo(me.Pos(), *myKickTarget), /*exact=*/true, myKickTarget};
    else if (foe)
      aim = AimAt(*foe);
    myReleaseTime = 0;
    myKickTarget.reset();
    me.ReleaseAttack(aim, /*canceled=*/!hasTarget);
  }
  float gap = foe ? Distance(me.Pos(), foe->Pos()) : kAnywhere;
  constexpr float kTooNearToAim = 2.5f;
  if (me.Doing(Type::Aim) && (gap < kTooNearToAim || gap > me.AttackSkill().MaxRange)) me.EndAction(Type::Aim);
  if (RidesFoundMount() && gap < kTooNearToRide) me.EndAction(Type::Ride, me.EndInfoHere());
}

// Steps out of the mark on the ground where a blow will fall. The better it plays, the more often it minds one.
bool Robot::Dodge() {
  if (IsMonster(me)) return false;   // Monsters don't care.
  constexpr float kMargin = 0.3f;    // The mark's edge counts as within it.
  constexpr float kStepsOut = 0.5f;  // The robot goes so far beyond that.
  for (auto* cast : match.All<Cast>()) {
    float blowRadius = cast->Threat(me);  // 0 if it won't hurt this robot
    float radius = blowRadius + me.info.BodyRange + kMargin;
    Vector3 center = cast->self.TargetPos;
    if (blowRadius <= 0 || Distance(me.Pos(), center) > radius) continue;
    bool isNew = myNoticedCast != cast->Id();
    myNoticedCast = cast->Id();
    if (isNew) myDodgesIt = match.Chance(0.3f + 0.6f * myWit);  // decided once for each blow
    bool isInMiddle = Distance(me.Pos(), center) <= 0.1f;       // Every way out is as long as the others.
    Vector3 out = isInMiddle ? Ahead(me.Rot()) : Towards(center, me.Pos());
    if (myDodgesIt && me.GoTo(center + out * (radius + kStepsOut))) return true;
  }
  return false;
}

// ---- fighting. Distances are in metres. It draws a chance anew with each thought

// The worse it plays, the farther it misses. An exact aim isn't corrected, as a player's may be.
Aim Robot::AimAt(const Body& target) {
  float widest = (16 - 12 * myWit) / std::max(0.1f, mySettings.AimFactor);  // degrees, to either side
  // The mean of two draws is seldom near the widest. A gun keeps its aim while the robot holds the button, so otherwise
  // too many whole series would pass somebody who stands still.
  float error = (match.Random(-widest, widest) + match.Random(-widest, widest)) / 2;
  Quaternion rot = RotationTo(me.Pos(), target.Pos()) * Quaternion::Euler(0, error, 0);
  // Whoever strikes is turned to the place at which he aims, so that place must be wrong, too.
  return {rot, /*exact=*/true, me.Pos() + Ahead(rot) * Distance(me.Pos(), target.Pos())};
}

// Attacks the foe in one way or another, if it is time for that.
void Robot::Strike(Fighter& foe) {
  if (match.Now() < myNextStrike || HoldsAttackButton() || foe.Doing(Type::Invincible)) return;
  if (me.mount) return;  // Nobody can strike from a mount. FinishWhatItHolds lets the robot get off.
  float gap = Distance(me.Pos(), foe.Pos()) - foe.HitRadius();
  constexpr float kReachesAroundCorner = 2;  // A blow itself minds no walls. Only what flies is stopped by them.
  if (gap > kReachesAroundCorner && !HasClearWayTo(foe)) return;
  if (!Act(foe, gap)) return;
  // The better it plays, the sooner it strikes again. One that plays worse than any player is slower by far.
  constexpr float kMostExtraPause = 1.5f;
  float extraPause = kMostExtraPause * std::max(0.f, -myWit);
  float pause = match.Random(0.3f, 1.1f - 0.5f * myWit) + extraPause;
  float haste = std::max(0.1f, mySettings.AttackFactor);
  myNextStrike = match.Now() + ToMilliseconds(pause * mySettings.DelayFactor / haste);
}

// Does the first thing of these that it can do to the foe, who is `gap` metres away. False when it can do none.
bool Robot::Act(Fighter& foe, float gap) {
  if (me.Doing(Type::CatchCharacter)) {
    // It has somebody in its hands, and throws him straight ahead: he is hurt wherever he lands. If it can't throw yet,
    // it does nothing else, and tries again with its next strike.
    me.ThrowOrPickUp({me.Rot()});
    return true;
  }
  if (me.Doing(Type::Aim)) return me.AimedShot(AimAt(foe)) == 0;
  if (PrefersSpare(gap) && match.Chance(mySettings.SwitchFactor) && me.SwitchWeapons() == 0) return true;
  constexpr float kInFight = 7;  // From farther away it saves its potions for later.
  if (gap < kInFight && UseFromBag()) return true;
  if (TrySkills(foe, gap)) return true;
  if (TryThrow(foe, gap)) return true;

  auto& attack = me.AttackSkill();
  if (gap > attack.MaxRange || (me.weapon && !me.weapon->IsReady())) return false;
  // With empty hands it may grab the foe instead. Monsters never do.
  bool triesToCatch = !me.weapon && !IsMonster(me) && match.Chance(0.08f * mySettings.CatchFactor);
  if (triesToCatch && me.ThrowOrPickUp(AimAt(foe)) == 0) return true;
  me.PressAttack(AimAt(foe));
  if (attack.IsSkillDown)  // Such an attack goes on while the button is held. FinishWhatItHolds lets go of it.
    myReleaseTime = match.Now() + ToMilliseconds(match.Random(0.5f, 1.4f));
  else
    me.ReleaseAttack(AimAt(foe), /*canceled=*/false);
  return true;
}

// Whether the skill takes its caster along, as a charge or a motorbike does.
static bool CarriesAlong(const SkillInfo& skill) {
  auto type = skill.AiInfo.AiType;
  return type == SkillAiType::Motuoche || type == SkillAiType::Chongzhuang;
}

// Uses the first skill of its own that suits this foe, who is `gap` metres away. False when it has used none.
bool Robot::TrySkills(Fighter& foe, float gap) {
  for (int32_t slot = 0; slot < me.info.AllSkillList.Count(); ++slot) {
    int32_t id = me.SkillIn(slot);
    if (id <= 0) continue;  // This button has no skill.
    auto& skill = SkillOf(id);
    bool isReckless = CarriesAlong(skill) && Fears(foe);  // It would rush at somebody from whom it should run.
    if (!isReckless && Suits(skill, gap) && me.UseSkill(slot, AimAt(foe)) == 0) return true;
  }
  return false;
}

// It throws its weapon when that can do nothing else. Otherwise it does so now and then: more often a weapon that comes
// back, or at a foe who is nearly done for.
bool Robot::TryThrow(Fighter& foe, float gap) {
  if (!me.weapon || gap >= me.weapon->info.ThrowInfo.Dist) return false;
  bool returns = me.weapon->info.ThrowInfo.ReboundActionId > 0;
  float chance = 0.02f;
  if (gap < me.AttackSkill().MaxRange)
    chance = 0;  // The robot can strike with the weapon.
  else if (returns)
    chance = 0.4f;
  else if (foe.self.HpPercent() < 0.2f)
    chance = 0.3f;
  bool isOfNoUse = me.weapon->IsSpent() || me.weapon->IsCover();
  bool throws = isOfNoUse || match.Chance(chance * mySettings.ThrowFactor);
  return throws && me.ThrowOrPickUp(AimAt(foe)) == 0;
}

// Whether enough of its side, itself included, have a use for a skill that heals: as many as the skill says, or all if
// there are fewer.
bool Robot::EnoughMatesNeed(const SkillInfo& skill) const {
  int32_t mates = 0;
  int32_t inNeed = 0;
  for (auto* mate : match.fighters) {
    if (mate->IsFoeOf(me) || !mate->Alive()) continue;
    ++mates;
    bool isNear = Distance(me.Pos(), mate->Pos()) < skill.AiInfo.MaxRange;
    bool isUnderAttack = mate->LastAttacker(/*seconds=*/3);
    bool isHurt = mate->self.HpPercent() < 0.6f;
    if (isNear && (isUnderAttack || isHurt)) ++inNeed;
  }
  return inNeed >= std::min(skill.AiInfo.CountThreshsold, mates);
}

// Whether it wants to use a skill now that is ready. A great skill, for which it has gathered anger, waits the least.
bool Robot::Suits(const SkillInfo& skill, float gap) {
  if (skill.AiInfo.ApplyType == SkillApplyType::CanCure) return EnoughMatesNeed(skill);
  float chance = 0.25f;
  if (skill.NeedAnger > 0)
    chance = 0.7f;
  else if (skill.ActionType == Type::Roll)
    chance *= mySettings.RollFactor;
  return gap >= skill.MinRange && gap <= skill.MaxRange && match.Chance(chance);
}

// Whether the weapon on its back is better at this distance.
bool Robot::PrefersSpare(float gap) const {
  if (!me.spareWeapon || me.spareWeapon->IsSpent()) return false;
  if (!me.weapon || me.weapon->IsSpent()) return true;
  float reach = me.AttackSkill().MaxRange;
  float otherReach = SkillOf(me.spareWeapon->self.GetSkillId()).MaxRange;
  bool isOutOfReach = gap > reach + 1;
  if (isOutOfReach) return otherReach > reach + 1;
  // At close quarters a weapon with a much shorter reach serves better, as a hammer does in place of a gun.
  bool isClose = gap < 2;
  return isClose && otherReach < reach - 2 && me.spareWeapon->IsReady();
}

// Uses the first item that doesn't work by itself. False when there is none, when the robot can't use any just now, or
// when the last one was a moment ago.
bool Robot::UseFromBag() {
  constexpr float kPause = 5;  // between two items
  if (match.Now() < myNextPotion || !me.Can(Type::TouchItem)) return false;
  for (auto* thing : me.carried) {
    auto item = thing->entity.As<ItemEntity>();
    if (!item || thing->entity.As<ItemBagPassiveEntity>()) continue;
    myNextPotion = match.Now() + ToMilliseconds(kPause);
    thing->Use(me);
    return true;
  }
  return false;
}

// Whether nothing stands between it and the foe's body. The middle of a castle can't be reached, but its walls can.
bool Robot::HasClearWayTo(const Fighter& foe) const {
  constexpr float kTolerance = 0.4f;
  float missing = Distance(match.ground.Reach(me.Pos(), foe.Pos()), foe.Pos());
  return missing < std::max(kTolerance, foe.HitRadius());
}

// Whether its body would have room there: nobody stands there or walks there. The foe whom it attacks doesn't count.
bool Robot::HasRoomAt(Vector3 place, const Fighter* foe) const {
  return std::ranges::none_of(match.fighters, [&](auto* other) {
    if (other == &me || other == foe || !other->CanBeHit()) return false;
    return Distance(other->Pos(), place) < kBodyWidth || Distance(other->Destination(), place) < kBodyWidth;
  });
}

// Walks up to where its attack reaches, and circles there. Between two blows it steps back. A monster does neither, and
// minds nobody in its way.
void Robot::CloseInOn(Fighter& foe) {
  constexpr float kCirclesWithin = 1.5f;  // beyond the distance that it wants to keep
  constexpr float kWorthWalking = 0.35f;
  constexpr float kStepBack = 0.6f;
  constexpr float kReturnTime = 0.5f;  // So long before its next blow it comes back.
  bool isMonster = IsMonster(me);
  bool waits = !isMonster && match.Now() + ToMilliseconds(kReturnTime) < myNextStrike;
  float reach = me.AttackSkill().MaxRange * kShareOfReach + foe.HitRadius() + (waits ? kStepBack : 0);
  bool isNear = Distance(me.Pos(), foe.Pos()) <= reach + kCirclesWithin && HasClearWayTo(foe);
  if (isMonster && !isNear) {
    Go(foe.Pos());
    return;
  }
  // Before it is near it runs right up to the foe, who may be running, too.
  float distance = isNear ? reach : std::min(reach, kBodyWidth);

  if (match.Chance(0.15f)) myCircling = -myCircling;         // Now and then it turns back.
  bool standsInIt = Distance(foe.Pos(), me.Pos()) <= 0.05f;  // There is no direction from the foe to it.
  Vector3 back = standsInIt ? Ahead(me.Rot()) : Towards(foe.Pos(), me.Pos());
  // In degrees, as the foe sees it. Farther away the same few steps are a smaller angle.
  float angle = isNear && !isMonster ? std::min(35.f, 90 / reach) : 0;

  // Where somebody else stands, it goes to the next free place around the foe.
  Vector3 place = foe.Pos();
  for (float detour : {0.f, 45.f, -45.f, 90.f, -90.f, 135.f, -135.f}) {
    Quaternion turn = Quaternion::Euler(0, myCircling * (angle + detour), 0);
    Vector3 around = foe.Pos() + turn * back * distance;
    bool isFree = HasRoomAt(around, &foe) && match.ground.IsClear(foe.Pos(), around);
    if (!isFree && !isMonster) continue;
    place = around;
    break;
  }
  if (Distance(place, me.Pos()) > kWorthWalking)
    Go(place);
  else
    me.Halt();
}

// ---- saving itself

bool Robot::Fears(const Fighter& foe) const {
  // A monster fears nobody unless its settings say so. Without any, Does would be true.
  bool isCoward = !IsMonster(me) || (!mySettings.StrategyInfoList.empty() && Does({MonsterEscape}));
  float health = me.self.HpPercent();
  float runsBelow = 0.2f + 0.25f * myWit;  // The better it plays, the earlier it saves itself.
  return isCoward && health < runsBelow && foe.self.HpPercent() > health;
}

// When it is weak and a stronger foe is near, it runs for a while. Then it is brave for a while.
bool Robot::Flee(const Fighter& foe, Body* loot) {
  constexpr float kRunTime = 4;
  constexpr float kBraveTime = 8;
  constexpr float kNear = 7;
  bool runsAlready = match.Now() < myRunUntil;
  if (!runsAlready) {
    if (!Fears(foe) || Distance(me.Pos(), foe.Pos()) >= kNear) return false;
    if (match.Now() < myRunUntil + ToMilliseconds(kBraveTime)) return false;
    myRunUntil = match.Now() + ToMilliseconds(kRunTime);
  }

  Vector3 refuge = Refuge(foe, loot);
  // A skill that moves its user, such as a dash, brings it there sooner. For a few steps it isn't worth one.
  constexpr float kFewSteps = 3;
  for (int32_t slot = 0; slot < me.info.AllSkillList.Count(); ++slot) {
    int32_t id = me.SkillIn(slot);
    if (id <= 0 || Distance(me.Pos(), refuge) <= kFewSteps) continue;
    if (CarriesAlong(SkillOf(id))) me.UseSkill(slot, {RotationTo(me.Pos(), refuge), /*exact=*/true, refuge});
  }
  if (loot && refuge == loot->Pos()) {
    Fetch(*loot);
    return true;
  }
  bool isThere = Distance(me.Pos(), refuge) <= 1;
  if (!isThere) return Go(refuge);
  me.Halt();
  return true;
}

// What it lacks, a mate in good health or a place to hide, if it can be there before its foe. Else it runs into the
// open.
Vector3 Robot::Refuge(const Fighter& foe, const Body* loot) const {
  std::vector<Vector3> places(match.info.AiInfo.HidePosList.begin(), match.info.AiInfo.HidePosList.end());
  if (loot) places.push_back(loot->Pos());
  constexpr float kBehindMate = 1.5f;  // The mate then stands between it and the foe.
  for (auto* mate : match.fighters) {
    if (mate == &me || mate->IsFoeOf(me) || !mate->Alive() || mate->self.HpPercent() <= 0.5f) continue;
    if (mate == match.mode->Castle()) continue;  // No way leads out of its middle.
    places.push_back(match.ground.Reach(mate->Pos(), mate->Pos() + Towards(foe.Pos(), mate->Pos()) * kBehindMate));
  }
  constexpr float kTooFar = 15;
  std::optional<Vector3> nearest;
  for (auto place : places) {
    float distance = Distance(me.Pos(), place);
    if (distance >= kTooFar || distance >= Distance(foe.Pos(), place)) continue;
    if (!nearest || distance < Distance(me.Pos(), *nearest)) nearest = place;
  }
  if (nearest) return *nearest;

  // Away from the foe, or as far to one side as the walls make it. A turn to the side must bring it a metre farther
  // from the foe than the way before.
  constexpr float kRun = 6;
  Vector3 away = me.Pos();
  for (float angle : {0.f, 50.f, -50.f, 100.f, -100.f}) {
    Vector3 dir = Quaternion::Euler(0, angle, 0) * Towards(foe.Pos(), me.Pos());
    Vector3 place = match.ground.Reach(me.Pos(), me.Pos() + dir * kRun);
    if (Distance(place, foe.Pos()) > Distance(away, foe.Pos()) + 1) away = place;
  }
  return away;
}

// ---- what lies about

// Whether a player of its side, no robot, is near the thing and needs it more.
bool Robot::IsMoreUsefulToPlayer(const Body& thing) const {
  constexpr float kNear = 8;  // metres
  return std::ranges::any_of(match.seats, [&](auto& seat) {
    auto* player = seat.fighter;
    if (!player || player->robot || player->IsFoeOf(me) || !player->Alive()) return false;
    return Distance(player->Pos(), thing.Pos()) < kNear && thing.Appeal(*player) > thing.Appeal(me);
  });
}

// The thing that is most worth its way. Null when there is none.
Body* Robot::Loot() const {
  if (IsMonster(me) || !Does({FindItem, FindWeapon, FindStore})) return nullptr;
  bool breaksNothing = me.weapon && me.AttackSkill().AiInfo.ApplyType == SkillApplyType::CanCure;
  Body* best = nullptr;
  float mostWorth = 0;
  for (auto* thing : match.All<Body>()) {
    bool isCrate = !dynamic_cast<WeaponBody*>(thing) && thing->CanBeHit();
    if (isCrate && breaksNothing) continue;  // With a weapon that heals it would strike the crate for ever.
    float appeal = thing->Appeal(me);        // how far the robot would walk for it, in metres
    if (appeal <= mostWorth) continue;
    float worth = appeal - Distance(me.Pos(), thing->Pos());
    if (worth <= mostWorth) continue;
    // It doesn't go to the foes' home for a thing. But if it is there, it takes what lies before it.
    constexpr float kBeforeIt = 4;  // metres
    bool isAtHand = Distance(me.Pos(), thing->Pos()) < kBeforeIt;
    if (!isAtHand && match.mode->IsHomeOfFoes(me.Faction(), thing->Pos())) continue;
    if (match.mode->IsDeadly(thing->Pos()) || IsMoreUsefulToPlayer(*thing)) continue;
    best = thing;
    mostWorth = worth;
  }
  return best;
}

// Goes there. A weapon has to be picked up, a crate to be broken; everything else it takes by touching it.
void Robot::Fetch(Body& thing) {
  auto* arm = dynamic_cast<WeaponBody*>(&thing);
  bool isCrate = !arm && thing.CanBeHit();
  float gap = Distance(me.Pos(), thing.Pos()) - (arm ? 0 : thing.HitRadius());
  float reach = isCrate ? me.AttackSkill().MaxRange * kShareOfReach : 0;
  constexpr float kGetsOffWithin = 2;  // On a mount it can neither take nor break anything.
  if (me.mount && gap < std::max(kGetsOffWithin, reach)) me.EndAction(Type::Ride, me.EndInfoHere());
  constexpr float kArmLength = 0.4f;  // A hand reaches a little beyond PickRange, see Fighter::PickUp.
  if (arm && gap < me.info.PickRange + kArmLength) {
    if (me.weapon)
      me.PickSpare(*arm);
    else
      me.ThrowOrPickUp({me.Rot()});  // With empty hands it picks up what lies nearest.
    return;
  }
  bool canStrike = isCrate && gap <= reach && match.ground.IsClear(me.Pos(), thing.Pos());
  if (!canStrike) {
    Go(thing.Pos());
    return;
  }
  me.Halt();
  if (me.weapon && !me.weapon->IsReady()) return;
  me.PressAttack(AimAt(thing));
  me.ReleaseAttack(AimAt(thing), /*canceled=*/false);
}

// ---- where to

// Each robot of a side has a corner of its own in the errand's area, and moves about in it.
void Robot::FollowErrand(const Errand& errand) {
  if (errand.within <= 0) {  // The robot must reach the very spot.
    Go(errand.to);
    return;
  }
  constexpr float kDegreesBetweenCorners = 120;
  constexpr float kToCorner = 1.2f;  // from the middle; less if the errand's area is smaller
  float angle = IsMonster(me) ? 0 : kDegreesBetweenCorners * static_cast<float>(me.seat->indexInFaction);
  Vector3 corner = errand.to + Ahead(Quaternion::Euler(0, angle, 0)) * std::min(errand.within, kToCorner);
  bool isOutside = Distance(me.Pos(), errand.to) > errand.within + 1;
  if (isOutside) {
    Go(corner);
    return;
  }
  if (match.Now() < myNextStep) return;  // Between two walks the robot stands still for a moment.
  myNextStep = match.Now() + ToMilliseconds(match.Random(0.8f, 2.2f));
  Vector3 place = match.RandomPositionNear(corner, errand.within);
  constexpr int kTries = 4;
  for (int i = 1; i < kTries && !HasRoomAt(place); ++i) place = match.RandomPositionNear(corner, errand.within);
  Go(place);
}

// Goes where others fight, or from place to place if it knows of nobody.
void Robot::Roam() {
  if (!Does({AiStrategyType::Roam, MonsterRoam, MonsterPartol})) return me.Halt();
  if (match.peace && match.phase == Match::Phase::Playing) return me.Halt();  // between two rounds
  auto* foe = match.peace ? nullptr : me.NearestFoe(kAnywhere);
  if (foe && !match.mode->IsHomeOfFoes(me.Faction(), foe->Pos())) {
    Go(foe->Pos());
    return;
  }
  if (Distance(me.Pos(), myRoamPlace) > 1 && Go(myRoamPlace)) return;

  // The robot is there, or can't get there. The next thought leads it to another place.
  auto& places = match.info.AiInfo.RoamPosList;
  myRoamPlace = places.empty() ? match.RandomPositionNear(me.Pos(), /*radius=*/10)
                               : places[static_cast<size_t>(match.RandomBelow(places.Count()))];
  if (match.mode->IsHomeOfFoes(me.Faction(), myRoamPlace)) myRoamPlace = me.Pos();
}

// Where it takes its next steps while somebody walks or stands in the same place: ahead, but also away from him, and a
// little to its right, so that two who meet pass each other. None when it has its place for itself, or a wall is in the
// way.
std::optional<Vector3> Robot::StepsApart(Vector3 destination) const {
  constexpr float kStepsAside = 1.5f;
  for (auto* other : match.fighters) {
    float gap = Distance(other->Pos(), me.Pos());
    if (other == &me || !other->CanBeHit() || gap > kBodyWidth || gap < 0.05f) continue;
    Vector3 ahead = Towards(me.Pos(), destination);
    Vector3 right = Quaternion::Euler(0, 90, 0) * ahead;
    Vector3 dir = ahead + Towards(other->Pos(), me.Pos()) + right * 0.5f;
    Vector3 place = me.Pos() + dir.Normalized() * kStepsAside;
    if (match.ground.IsClear(me.Pos(), place)) return place;
  }
  return {};
}

// A long way is worth a ride, if a free mount stands by. Returns false when it is there, or can't walk.
bool Robot::Go(Vector3 place) {
  constexpr float kLongWay = 12;
  constexpr float kDetour = 6;            // to a mount
  constexpr float kReach = 1.5f;          // from which it can get on
  constexpr float kIsNearlyThere = 2.5f;  // There it gets off.
  float distance = Distance(me.Pos(), place);
  if (RidesFoundMount() && distance < kIsNearlyThere) me.EndAction(Type::Ride, me.EndInfoHere());
  constexpr float kSharesPlaceWithin = 2;  // On its last steps it goes straight ahead, whoever is there.
  bool keepsApart = !me.mount && !IsMonster(me) && distance > kSharesPlaceWithin;
  auto apart = keepsApart ? StepsApart(place) : std::nullopt;
  if (apart) return me.GoTo(*apart, mySettings.MoveFactor);
  if (me.mount || IsMonster(me) || distance <= kLongWay) return me.GoTo(place, mySettings.MoveFactor);

  for (auto* other : match.fighters) {
    bool isFreeMount =
        other->info.RideInfo.CanRide && other->Faction() == Fighter::kMonsterFaction && !other->Doing(Type::BeenRide);
    float gap = Distance(me.Pos(), other->Pos());
    if (!isFreeMount || gap >= kDetour || me.NearestFoe(kTooNearToRide)) continue;
    return gap > kReach ? me.GoTo(other->Pos()) : me.Ride(*other, /*seatIndex=*/0) == 0;
  }
  return me.GoTo(place, mySettings.MoveFactor);
}

// Kicks the ball there. For a high kick it must hold the attack button for a while; a flat one is a throw.
void Robot::Kick(Vector3 to, bool high) {
  if (HoldsAttackButton()) return;
  Aim aim{RotationTo(me.Pos(), to), /*exact=*/true, to};
  if (!high) {
    me.ThrowOrPickUp(aim);
    return;
  }
  // The longer it holds the button, the farther the ball flies.
  // The kick is the only step of the ball's skill.
  auto& kick = me.AttackSkill().TriggerList[0].To<StInfoChargeShoot>();
  // With one step more the ball surely flies `MinDist` metres. A shorter kick would count as a tap.
  float holdTime = std::max(kick.MinDist, Distance(me.Pos(), to)) / kick.ChargeSpeed + kStepTime;
  myKickTarget = to;
  me.PressAttack(aim);
  myReleaseTime = match.Now() + ToMilliseconds(holdTime);
}

}  // namespace sim
