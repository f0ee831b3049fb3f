#include "server/game/weapon_body.h"

#include "model/action_path.h"
#include "model/formula.h"
#include "model/object_actions.h"
#include "model/weapon_actions.h"
#include "protocol/const.h"
#include "protocol/msg_type.h"
#include "server/game/areas.h"
#include "server/game/content_ids.h"
#include "server/game/drops.h"

namespace sim {

using Type = MyActionType;

WeaponBody::WeaponBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
  Formula::CALC_WEAPON_PROP(self);
  self.Quality = info.Quality;  // how much wear and damage it can take until it breaks
  LieAt(pos);

  // It comes loaded, charged and whole. A gun has a magazine (Bullet) and maybe a reserve (Clip), both as shares.
  if (auto gun = entity.As<WeaponWithBulletEntity>()) {
    gun->Bullet = Formula::FLOAT_SCALE;
    gun->Clip = gun->BulletInfo()->Clip > 0 ? Formula::FLOAT_SCALE : 0;
    gun->ReloadCd = gun->BulletInfo()->ReloadCd;
  }
  if (auto charged = entity.As<WeaponChargeEntity>()) charged->Enegy = charged->ChargeInfo()->MaxEnegy;
  if (auto shield = entity.As<WeaponShieldEntity>()) shield->ShieldQuality = shield->ShieldInfo()->ShieldQuality;
  if (entity.As<WeaponBreakableEntity>()) match.targets.push_back(this);
}

// ---- what it is fit for

bool WeaponBody::IsOnGround() const {
  if (owner || gone) return false;
  // Disable: it has broken, and BringAnother brings it back later.
  for (auto type : {Type::WeaponFly, Type::Catched, Type::Disable, Type::Fall})
    if (Doing(type)) return false;
  return true;
}

float WeaponBody::Scale() const {
  auto props = Props();
  float size = Formula::WEAPON_SCALE(props, info.WeaponType);
  return info.ScaleByOwner ? size * Formula::GetFloatProp(props, PropType::Scale) : size;
}

float WeaponBody::ThrowDist() const { return Formula::THROW_DIST(Props(), info.ThrowInfo.Dist) * Scale(); }

bool WeaponBody::IsSpent() const {
  auto gun = entity.As<WeaponWithBulletEntity>();
  return self.GetSkillId() <= 0 || (gun && gun->Bullet == 0 && gun->Clip == 0);
}

// Some weapons send a part of themselves out, such as a hook. False until it is back.
bool WeaponBody::IsWhole() const {
  for (auto type : {Type::WeaponPartFly, Type::WeaponPartFixed, Type::WeaponPartStay, Type::WeaponPartBack})
    if (Doing(type)) return false;
  return true;
}

bool WeaponBody::IsReady() const {
  if (!IsWhole() || match.SecondsSince(self.RelativeLastSkillTime) < self.Cd) return false;
  if (auto gun = entity.As<WeaponWithBulletEntity>()) return gun->Bullet > 0;
  auto charged = entity.As<WeaponChargeEntity>();
  return !charged || Energy() >= charged->ChargeInfo()->SkillEnegy;
}

// The next strike of its combo; none when it has no more, or when too much time has passed since the last one.
std::optional<WeaponComboSkillInfo> WeaponBody::NextOfCombo() const {
  auto combo = entity.As<WeaponComboEntity>();
  auto skills = combo ? combo->GetComboInfoList() : Empty;
  if (myCombo >= skills.size() || match.SecondsSince(self.RelativeLastSkillTime) >= skills[myCombo].Time) return {};
  return skills[myCombo];
}

int32_t WeaponBody::NextSkill() const {
  // A kit can give the last bullet a skill of its own.
  if (auto gun = entity.As<WeaponWithBulletEntity>()) {
    int32_t lastBulletSkill = gun->TryGetLastBulletSkillId();
    int32_t mostBullets = Formula::MAX_BULLET(gun->BulletInfo()->Bullet, Props());
    // `Bullet` is the share of the magazine that is left, in fixed point.
    int64_t bullets = int64_t{mostBullets} * gun->Bullet / Formula::FLOAT_SCALE;
    if (lastBulletSkill > 0 && bullets == 1) return lastBulletSkill;
  }
  auto next = NextOfCombo();
  return next ? next->SkillId : self.GetSkillId();
}

void WeaponBody::AdvanceCombo() { myCombo = NextOfCombo() ? myCombo + 1 : 0; }

// ---- changing hands

void WeaponBody::GiveTo(Fighter& fighter, bool picked) {
  LeaveOwner();

  // Make room in his hand.
  if (auto* held = fighter.weapon) {
    if (!fighter.spareWeapon && fighter.CanCarryTwo() && !held->IsBall())
      held->Stow(fighter);
    else
      held->Drop(match.RandomPositionNear(fighter.Pos(), /*radius=*/1));
  }
  LeaveGround();

  // One action runs on the fighter and one on the weapon. The end of the weapon's takes it out of his hand, and ends
  // the fighter's, too (`armed.onEnd`). So whoever wants to end both ends the weapon's. A cookie is the number of one
  // running action.
  owner = &fighter;
  lastOwner = &fighter;
  fighter.weapon = this;
  int32_t holdCookie = fighter
                           .StartAction<ArmWeaponActionEntity>([&](auto& it) {
                             it.WeaponId = Id();
                             it.IsPick = picked;
                           })
                           .Cookie();

  LoadKitsOf(fighter);
  fighter.self.Weapon = Id();
  fighter.self.SetWeaponProp(self.PropDict);

  auto& armed = StartAction<WeaponArmedActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.ArmWeaponActionCookie = holdCookie;
  });
  // The weapon leaves his hand again: he has thrown, dropped or stowed it. All that he does with it ends first, while
  // it is still his: whoever hides in a weapon, for example, must have one.
  armed.onEnd = [this, &fighter, holdCookie](bool) {
    Refresh();  // Sets its size by its owner. Without an owner the weapon keeps this size.

    if (onAttackRelease) {  // He was charging it, and has to give that up.
      auto release = std::exchange(onAttackRelease, nullptr);
      release(/*aim=*/nullptr);
    }
    EndAll(/*but=*/{Type::Status});  // A lit fuse burns on.
    owner = nullptr;
    fighter.weapon = nullptr;
    fighter.self.Weapon = -1;
    myFreeSince = match.Now();
    fighter.EndAction(holdCookie);
    fighter.self.RemoveWeaponProp();
  };
  if (picked && fighter.seat && !IsBall()) fighter.seat->data->RecordWeaponPick(ClassId());
}

// Kits are parts that a player has built into weapons of this kind. The last owner's go, and the new one's take their
// place. A skin stays until somebody comes who has chosen another.
void WeaponBody::LoadKitsOf(const Fighter& fighter) {
  self.UnloadKits();
  Formula::CALC_WEAPON_PROP(self);
  if (!fighter.seat) return;  // Monsters have no kits.
  auto& player = *fighter.seat->player;
  self.LoadKits(player.WeaponKits.Get(ClassId()));  // This works out the weapon's properties anew.
  if (int32_t skin = player.WeaponSkins.Get(ClassId()); skin > 0) self.WeaponSkinId = skin;
}

void WeaponBody::Stow(Fighter& fighter) {
  LeaveOwner();
  if (fighter.spareWeapon) fighter.spareWeapon->Drop(match.RandomPositionNear(fighter.Pos(), /*radius=*/1));
  LeaveGround();
  owner = &fighter;
  lastOwner = &fighter;
  fighter.spareWeapon = this;
  fighter.self.SpareWeapon = Id();

  int32_t carrying = fighter.StartAction<SpareWeaponActionEntity>([&](auto& it) { it.WeaponId = Id(); }).Cookie();
  auto& spared = StartAction<WeaponSparedActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); });
  // The weapon leaves his back again: he has thrown, dropped or exchanged it.
  spared.onEnd = [this, &fighter, carrying](bool) {
    owner = nullptr;
    fighter.spareWeapon = nullptr;
    fighter.self.SpareWeapon = -1;
    myFreeSince = match.Now();
    fighter.EndAction(carrying);
  };
}

// The ends of these two actions take the weapon from its owner, see `onEnd` in GiveTo and Stow.
void WeaponBody::LeaveOwner() {
  EndAction(Type::WeaponArmed, EndInfoHere());
  EndAction(Type::WeaponSpared, EndInfoHere());
}

// Somebody has taken it: no stream carries it any more, and it no longer belongs to one side alone.
void WeaponBody::LeaveGround() {
  for (auto type : {Type::WeaponFly, Type::Drifting, Type::WeaponBelongFaction}) EndAction(type);
}

void WeaponBody::LieAt(Vector3 place) {
  Place(match.ground.Nearest(place) + info.GroundOffset);
  Face(Facing(Ahead(Rot())) * Quaternion::Euler(info.GroundRotation));
}

void WeaponBody::Drop(Vector3 pos) {
  auto* dropper = owner;
  LieAt(pos);  // LeaveOwner tells the clients where it is.
  LeaveOwner();
  if (dropper) Hop(*dropper, pos);
}

// Shows how it comes out of the fighter's hands and falls down there.
void WeaponBody::Hop(const Fighter& from, Vector3 to) {
  constexpr float kHopTime = 0.35f;  // seconds
  LieAt(to);                         // For Drop it lies there already, but not for other callers.
  StartAction<WeaponDropActionEntity>([&](auto& it) { it.SourceId = from.Id(); }, kHopTime);
}

// ---- flying

// The start of the flight takes the weapon from the thrower's hand: by the rules of state_mutex_weapon.csv it ends the
// action WeaponArmed, see GiveTo.
void WeaponBody::Throw(const Aim& aim, float lob) {
  constexpr float kThrowTime = 0.3f;  // seconds
  auto& thrower = *lastOwner;         // A weapon that is thrown out of a net has no owner; ThrowOrPickUp sets this one.
  thrower.Face(aim.rot);
  thrower.StartAction<ThrowWeaponActionEntity>(
      [&](auto& it) {
        it.Pos = thrower.Pos();
        it.Rot = aim.rot;
        it.ThrowAnimation = info.ThrowInfo.ThrowAnimation;
      },
      kThrowTime);
  Place(thrower.Pos());
  if (lob > 0) return Lob(thrower, aim.rot, lob);
  Fly(thrower, aim.rot, ThrowDist(), /*back=*/false);
}

// Kicks it in a high arc. The track holds the arc, and is stretched to the length of the kick.
void WeaponBody::Lob(Fighter& kicker, Quaternion rot, float length) {
  constexpr float kSpeed = 13;  // metres a second
  Vector3 from = kicker.Pos();
  auto flight = Filled<WeaponFlyActionEntity>([&](auto& it) {
    it.SourceEntityId = kicker.Id();
    it.TrackName = "football2";
    it.TrackLength = Const::STANDARD_TRACK_LENGTH;  // the length for which the track was made
    it.StartPos = from + info.GroundOffset;
    it.Rot = rot;
    it.StartRot = Quaternion::Identity();
    it.Dist = std::max(1.f, Distance(from, match.ground.Reach(from, from + Ahead(rot) * length)));
    it.Speed = kSpeed;
    it.Duration = it.Dist / kSpeed;
    it.RotSpeed = info.ThrowInfo.RotSpeed;
  });
  StartAction(flight).onStep = [this, flight](float seconds) {
    auto pose = PoseAt(*flight, seconds, /*height=*/0);  // Only a flight without a track must know how far it can sink.
    Place(pose.pos);
    if (!pose.over) return kGoesOn;
    LieAt(pose.pos);
    EndAction(flight->Cookie, /*broken=*/false, EndInfoHere());
    return kDone;
  };
}

bool WeaponBody::ReturnsWhenThrown() const { return info.ThrowInfo.ReboundActionId > 0 || self.IsThrowReturnBack(); }

// The record of a flight from here, by which the clients and `Fly` move the weapon. The way out ends at a wall.
Ref<WeaponFlyActionEntity> WeaponBody::PlanFlight(const Fighter& thrower, Quaternion rot, float length,
                                                  bool back) const {
  auto& throwInfo = info.ThrowInfo;
  Vector3 from = match.ground.Nearest(Pos());
  // A weapon that returns turns round at full speed.
  float braking = back || ReturnsWhenThrown() ? 0 : throwInfo.BrakingDist * Scale();
  float flightLength = back ? length : Distance(from, match.ground.Reach(from, from + Ahead(rot) * (length + braking)));
  return Filled<WeaponFlyActionEntity>([&](auto& it) {
    it.SourceEntityId = thrower.Id();
    it.TargetId = back ? thrower.Id() : 0;  // towards whom it turns while it flies
    it.TrackName = throwInfo.Track;
    it.TrackLength = throwInfo.TrackLength;
    it.UseTrackTime = throwInfo.UseTrackTime;
    it.TrackScaleAxisY = throwInfo.TrackScaleAxisY;
    it.StartPos = from + Vector3{0, throwInfo.Offset.y, 0};
    it.Rot = rot;
    it.StartRot = Quaternion::Euler(throwInfo.Rotation);
    it.Speed = Formula::THROW_SPEED(Props(), throwInfo.Speed);
    it.RotSpeed = throwInfo.RotSpeed;
    // After `Dist` metres at full speed it slows down and sinks for `BrakingDist` metres. `Duration` is the time that
    // the whole way would take at full speed. It is over a little before the weapon has come to its end: clients then
    // let it touch the ground, and slide the rest.
    it.Dist = flightLength - std::min(braking, flightLength / 2);
    it.BrakingDist = flightLength - it.Dist;
    it.BrakingSpeedRate = throwInfo.BrakingSpeedRate;
    it.Duration = flightLength / it.Speed;
    it.Cost = back ? 0 : ThrowWear();  // what the flight takes of the weapon's quality
  });
}

// The flight ends at a wall, or at the first foe unless the weapon goes through him or bounces on to the next one. A
// weapon that returns then flies back to the thrower.
void WeaponBody::Fly(Fighter& thrower, Quaternion rot, float length, bool back, std::vector<Body*> struck) {
  auto& throwInfo = info.ThrowInfo;
  bool pierces = back || Formula::PENETRATE(Props(), throwInfo.Penetrate);
  bool returns = !back && ReturnsWhenThrown();
  Vector3 from = match.ground.Nearest(Pos());
  auto flight = PlanFlight(thrower, rot, length, back);
  // Some weapons have an action of their own for the way back.
  bool rebounds = back && throwInfo.ReboundActionId > 0;
  int32_t reboundCookie = rebounds ? StartAction(NewAction(throwInfo.ReboundActionId)).Cookie() : 0;
  auto& fly = StartAction(flight);
  // Called however the flight ends, also when somebody catches the weapon. Only now does the throw wear it down.
  fly.onEnd = [this, flight, reboundCookie](bool) {
    self.Quality -= flight->Cost;
    myFreeSince = match.Now();
    EndAction(reboundCookie, /*broken=*/false);
  };

  fly.onStep = [=, this, &thrower, &throwInfo, struck = std::move(struck)](float seconds) mutable {
    if (back) flight->Rot = RotationTo(from, thrower.Pos());  // The thrower may walk on.
    auto pose = PoseAt(*flight, seconds, throwInfo.Offset.y);
    Place(pose.pos);
    Face(flight->Rot);  // by which StrikeInFlight turns the shape of its blow
    // A weapon on its way back doesn't go through portals.
    if (auto exit = back ? std::nullopt : ExitAt(match, pose.pos)) {
      LeavePortal(flight, *exit);
      return kGoesOn;
    }
    if (auto* catcher = CatcherNear(thrower)) {
      GiveTo(*catcher, /*picked=*/false);  // This ends the flight.
      return kGoesOn;
    }

    bool hit = StrikeInFlight(thrower, flight->StartPos, back, struck);
    // It may fly past the thrower between two steps. So we ask how far it has come.
    bool isHome = back && Distance(from, pose.pos) >= Distance(from, thrower.Pos()) - thrower.info.PickRange;
    bool isCaught = !FindAction(flight->Cookie);  // Somebody whom it has struck may have taken it.
    bool ends = pose.over || isHome || (hit && !pierces);
    if (isCaught || !ends) return kGoesOn;

    LieAt(pose.pos);
    EndAction(flight->Cookie, /*broken=*/false, EndInfoHere());
    // Near the end of its way, clients may have let it land there before they hear that it has struck.
    if (!pose.over) AnnouncePose();
    bool bounces = hit && !pierces && std::ssize(struck) <= Formula::THROW_REBOUND_COUNT(Props());
    auto* next = bounces ? NextFoe(thrower, struck, length) : nullptr;
    bool breaks = !IsBall() && (self.Quality <= 0 || IsSpent());
    if (next)
      Fly(thrower, RotationTo(Pos(), next->Pos()), length, /*back=*/false, struck);
    else if (returns && !breaks && thrower.Alive())
      // The thrower may have walked away, so that the way back is longer.
      Fly(thrower, RotationTo(Pos(), thrower.Pos()), 2 * length, /*back=*/true);
    else
      EndFlight(thrower, isHome, /*hasStruck=*/!struck.empty());
    return kDone;
  };
}

// Somebody else who holds out his empty hands for it, within reach; null if there is nobody.
Fighter* WeaponBody::CatcherNear(const Fighter& thrower) const {
  bool breaks = !IsBall() && (IsSpent() || self.Quality <= ThrowWear());  // It will break where its flight ends.
  if (!info.CanPick || info.CanNotCatch || breaks) return nullptr;
  for (auto* fighter : match.fighters) {
    bool holdsOutHands = fighter->Doing(Type::CatchWeapon) && !fighter->weapon && fighter->info.CanPickWeapon;
    if (fighter == &thrower || !holdsOutHands) continue;
    if (Distance(Pos(), fighter->Pos()) < fighter->info.PickRange) return fighter;
  }
  return nullptr;
}

// Hits whoever it touches where it is now, but nobody in `struck`, to whom it adds them. They are pushed away from
// `from`, where its flight has begun. Returns whether it has hit.
bool WeaponBody::StrikeInFlight(Fighter& thrower, Vector3 from, bool back, std::vector<Body*>& struck) {
  int32_t skillId = back ? self.ThrowReturnSkill() : self.GetThrowSkillId();
  if (skillId <= 0) return false;
  float size = Formula::THROW_WEAPON_SCALE(Props(), SkillScale(thrower, SkillOf(skillId), this));
  Blow blow{.source = thrower, .skill = SkillOf(skillId), .from = from, .weapon = this, .size = size};
  return !Strike(blow, Pos(), Rot(), &struck).empty();
}

// The weapon breaks if it is worn out, or is caught if it has come back to a free hand. Else it stays where it has come
// down.
void WeaponBody::EndFlight(Fighter& thrower, bool isHome, bool hasStruck) {
  constexpr float kCatchTime = 0.25f;  // seconds
  // A lit firecracker that has missed lies there until its fuse has burnt down. One that has struck sticks to its
  // victim.
  auto* status = Doing(Type::Status);
  if (!hasStruck && status && status->record.As<WeaponTimeBoomActionEntity>()) return;
  if (!IsBall() && (self.Quality <= 0 || IsSpent())) return Break(thrower);
  bool canCatch = thrower.Doing(Type::Throw) || thrower.Can(Type::CatchWeapon);  // His throw may still go on.
  if (!isHome || !thrower.Alive() || thrower.weapon || !canCatch) return;
  thrower.StartAction(New<CatchWeaponActionEntity>(), kCatchTime);
  GiveTo(thrower, /*picked=*/false);
}

// The weapon has flown into a portal, and flies on from its exit for what is left of its way.
void WeaponBody::LeavePortal(const Ref<WeaponFlyActionEntity>& flight, Vector3 exit) {
  float wayLeft = flight->Dist + flight->BrakingDist - Distance(flight->StartPos, Pos());
  wayLeft = Distance(exit, match.ground.Reach(exit, exit + Ahead(flight->Rot) * wayLeft));
  // Clients keep the BrakingDist. With a wall nearer than that, Dist is below 0, and the weapon brakes already.
  flight->Dist = wayLeft - flight->BrakingDist;
  flight->Duration = wayLeft / flight->Speed;
  flight->StartPos = {exit.x, flight->StartPos.y, exit.z};  // The weapon flies on at the same height.
  flight->RelativeStartTime = match.Now();                  // from which the seconds of its onStep count
  Place(exit);
  // Clients don't end this action by themselves, so the server tells its end with the next step.
  StartAction<TransferActionEntity>(
      [&](auto& it) {
        it.Pos = exit;
        it.ActionList = {flight};  // Clients go on with this record of the flight.
      },
      /*seconds=*/0);
}

// How much of its quality a throw costs. A kit can spread the cost of one throw over several.
int32_t WeaponBody::ThrowWear() const {
  auto* throws = self.KitParamDict.Find(WeaponKitParamType::ThrowCount);
  return info.ThrowInfo.Cost / (throws ? std::max(1, std::get<int32_t>(*throws)) : 1);
}

// The nearest foe within so many metres whom this throw hasn't struck yet; null if there is none.
Fighter* WeaponBody::NextFoe(const Fighter& thrower, const std::vector<Body*>& struck, float within) const {
  Fighter* next = nullptr;
  for (auto* foe : match.fighters) {
    bool wasStruck = std::ranges::find(struck, foe) != struck.end();
    float gap = Distance(Pos(), foe->Pos());
    if (!foe->CanBeHit() || !foe->IsFoeOf(thrower) || wasStruck || gap >= within) continue;
    next = foe;
    within = gap;
  }
  return next;
}

// ---- breaking

void WeaponBody::Break(Fighter& by) {
  if (int32_t skill = self.GetBrokenSkillId(); skill > 0) by.SetOffSkill(skill, Flat(Pos()), this);
  SpillContent(*this);
  if (info.IsSceneWeapon)  // It belongs to the map, and so comes back after a while.
    BringAnother();
  else
    match.Remove(*this);
}

// A weapon that belongs to the map is there again after a while: a plane brings it.
void WeaponBody::BringAnother() {
  constexpr float kTimeAway = 25;           // seconds until the plane comes
  constexpr float kTimeOfFlight = 3;        // seconds from then until the weapon is there
  StartAction(New<DisableActionEntity>());  // Meanwhile nobody can take it, see IsOnGround.
  match.After(kTimeAway, [this] {
    if (gone) return;  // Between two rounds it may have been removed.
    // For clients the same kind of action first shows the plane, and then brings the weapon back.
    ShowAction(Filled<ReliveActionEntity>([](auto& it) { it.EffectId = Ids().BringWeapon; }));
    match.After(kTimeOfFlight, [this] {
      if (gone) return;
      self.Quality = info.Quality;
      // In spite of its name HpPercent is a share: 1 is a whole weapon.
      ShowAction(Filled<ReliveActionEntity>([](auto& it) { it.HpPercent = 1; }));
      EndAction(Type::Disable);
    });
  });
}

float WeaponBody::HitRadius() const { return IsOnGround() ? info.PhyInfo.To<PhyCircleInfo>().Radius : 0; }

// Only weapons that can be broken are hit. Their quality is what others have as health. No cure comes here, as cures
// are for friends, and a weapon counts as everybody's foe.
void WeaponBody::TakeBlow(const Blow& blow) {
  if (gone || match.peace) return;
  int32_t damage = std::min(blow.DamageOrCure(BattleProps()), self.Quality);
  AnnounceHit(blow, damage);
  LoseQuality(damage, blow.source);
}

void WeaponBody::Hurt(int32_t attack, const Hazard& by) {
  int32_t damage = std::min(by.DamageTo(BattleProps(), attack), self.Quality);
  AnnounceHit(by, damage);
  LoseQuality(damage, *lastOwner);
}

const PropMap& WeaponBody::BattleProps() const {
  return entity.To<WeaponBreakableEntity>().WeaponBreakableInfo()->BattlePropDict;
}

void WeaponBody::LoseQuality(int32_t damage, Fighter& breaker) {
  self.Quality -= damage;
  if (self.Quality <= 0) Break(breaker);
}

// ---- statuses, nets and covers

void WeaponBody::ApplyAction(int32_t actionId) {
  auto status = NewAction(actionId).As<StatusActionEntity>();
  if (!status) throw AccessError("a weapon can't have the action " + std::to_string(actionId));
  auto& action = StartAction(status, Formula::GetTime(Props(), status->ActionType, status->Time, /*stunWeakFactor=*/1));
  auto fuse = status.As<WeaponTimeBoomActionEntity>();  // When it has burnt down, the weapon explodes.
  if (!fuse) return;
  action.onEnd = [this, fuse](bool broken) {
    if (broken) return;
    match.After(0, [this, fuse] {  // once the fuse is gone
      lastOwner->SetOffSkill(fuse->BoomSkillId, Flat(Pos()), this);
      match.Remove(*this);
    });
  };
}

bool WeaponBody::CanBeTakenBy(const Fighter& fighter) const {
  auto* mark = Doing(Type::WeaponBelongFaction);  // With it only one side can take the weapon.
  return IsOnGround() && info.CanPick &&
         (!mark || mark->record.To<WeaponBelongFactionActionEntity>().BelongFaction == fighter.Faction());
}

// The other weapon is carried along until the net's owner throws it, or the net itself leaves his hand.
void WeaponBody::Catch(WeaponBody& other) {
  auto& held = StartAction<WeaponCatchActionEntity>([&](auto& it) {
    it.ActionType = Type::WeaponCatchOther;
    it.CatchedEntityId = other.Id();
  });
  int32_t holding = held.Cookie();
  // The net has lost the other weapon, which now lies at its carrier's feet.
  held.onEnd = [&other](bool) {
    if (!other.Doing(Type::Catched)) return;  // The other one was thrown or taken out, which has ended both.
    other.LieAt(other.Pos());
    other.EndAction(Type::Catched, other.EndInfoHere());
  };
  auto& inside = other.StartAction<CatchedByWeaponActionEntity>([&](auto& it) {
    it.CatchWeaponId = Id();
    it.CatchCookie = holding;
  });
  inside.onStep = [this, &other](float) {
    other.Place(Pos());
    return kGoesOn;
  };
  // The other weapon has left the net.
  inside.onEnd = [this, &other, holding](bool) {
    other.myFreeSince = match.Now();
    std::erase(caught, &other);
    EndAction(holding);  // Does nothing if the net's own action (`held`) has ended first, which has ended this one.
  };
  caught.push_back(&other);
}

// While he hides in the weapon, its owner walks more slowly. Either of the two actions ends the other.
Action& WeaponBody::Cover(const Ref<CoveredActionEntity>& hiding) {
  auto& fighter = *owner;
  hiding->WeaponId = Id();
  auto& covered = fighter.StartAction(hiding);
  int32_t speedChange = fighter.info.CoveredSpeed + Formula::GetWeaponKitProp(&self, PropType::CoverAdditionMoveSpeed);
  fighter.self.AddActionProp(hiding->Cookie, {{PropType::Speed, speedChange}});
  covered.onEnd = [this, &fighter, hiding](bool) {
    fighter.self.RemoveActionProp(hiding->Cookie);
    EndAction(Type::WeaponCover);
  };
  StartAction<WeaponCoverActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); }).onEnd = [&fighter](bool) {
    fighter.EndAction(Type::Covered);
  };
  return covered;
}

// One action runs on the fighter and one on the weapon. Each ends the other.
void WeaponBody::StartAiming() {
  auto& fighter = *owner;
  fighter.StartAction<AimActionEntity>([&](auto& it) { it.WeaponId = Id(); }).onEnd = [this](bool) {
    EndAction(Type::WeaponAim);
  };
  StartAction<WeaponAimActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); }).onEnd = [&fighter](bool) {
    fighter.EndAction(Type::Aim);
  };
}

// ---- cool-downs, bullets and charges

void WeaponBody::StartCoolDown(float seconds) {
  seconds = Formula::CD(Props(), seconds);
  float secondsLeft = self.Cd - match.SecondsSince(self.RelativeLastSkillTime);
  if (seconds < secondsLeft || seconds <= 0) return;  // The longer one counts.
  self.RelativeLastSkillTime = match.Now();
  self.Cd = seconds;
}

// Both are shares in fixed point: of the magazines that it has in reserve, and of the bullets in the present one.
void WeaponBody::SetBullets(int32_t clip, int32_t bullet) {
  auto& gun = entity.To<WeaponWithBulletEntity>();
  gun.Clip = clip;
  gun.Bullet = bullet;
  match.Announce<WeaponBulletMsg>(MsgType::GAME_SET_BULLET, [&](auto& msg) {
    msg.WeaponId = Id();
    msg.Clip = clip;
    msg.Bullet = bullet;
  });
}

bool WeaponBody::IsEmpty() const {
  auto gun = entity.As<WeaponWithBulletEntity>();
  return gun && gun->Bullet == 0;
}

// For weapons that fire as long as their skill goes on; 0 for the others. Clients reckon the same, so that their bar of
// bullets moves smoothly. A fast skill shortens the delay twice: `seconds` pass faster, and fewer of them are waited.
int32_t WeaponBody::BulletsFiredIn(float seconds, float skillSpeed) const {
  auto gun = entity.As<WeaponWithBulletEntity>();
  if (!gun || gun->BulletType() != BulletCostType::Multi) return 0;
  auto settings = gun->BulletInfo();
  float firingTime = seconds - settings->BulletCostDelay / skillSpeed;
  if (firingTime < 0) return 0;
  return 1 + static_cast<int32_t>(static_cast<float>(settings->BulletCostSpeed) * firingTime);  // the first one at once
}

void WeaponBody::SpendBullets(int32_t bullets) {
  auto& gun = entity.To<WeaponWithBulletEntity>();
  // Like `Bullet`, the share of the magazine that is left, in fixed point.
  int32_t left = Formula::BULLET_COST(bullets, gun.Bullet, gun.BulletInfo()->Bullet, Props());
  bool hasReserve = gun.Clip > 0;
  if (left > 0 || !hasReserve) return SetBullets(gun.Clip, left);
  gun.Bullet = 0;
  myMustReload = true;  // ReloadIfEmpty does it when the shot is over.
}

// A shot is over. If it was the last one of the magazine, the next magazine follows after a while.
void WeaponBody::ReloadIfEmpty() {
  if (IsSpent()) EndAction(Type::WeaponAim);  // There is nothing left to aim with.
  if (!myMustReload) return;
  myMustReload = false;
  auto& gun = entity.To<WeaponWithBulletEntity>();

  // Clients show the reload when they hear that the magazine is empty. They must have seen the shot end before, or its
  // cool-down would take the place of the reload. So they are told with the next step.
  match.After(0, [this, &gun] {
    if (!gone) SetBullets(gun.Clip, gun.Bullet);
  });
  StartCoolDown(gun.ReloadCd);
  match.After(Formula::CD(Props(), gun.ReloadCd), [this, &gun] {
    if (!gone && gun.Bullet == 0)  // Refill may have come first.
      SetBullets(Formula::CLIP_COST(/*clip=*/1, gun.Clip, gun.BulletInfo()->Clip), Formula::FLOAT_SCALE);
  });
}

void WeaponBody::Refill() {
  auto gun = entity.As<WeaponWithBulletEntity>();
  if (!gun) return;
  myMustReload = false;  // The shot that has emptied it may still go on.
  constexpr int32_t kFull = Formula::FLOAT_SCALE;
  bool hasReserve = gun->BulletInfo()->Clip > 0;
  SetBullets(/*clip=*/hasReserve ? kFull : 0, /*bullet=*/kFull);
}

int32_t WeaponBody::Energy() const {
  auto& charged = entity.To<WeaponChargeEntity>();
  return charged.CalcEnegy(match.SecondsSince(charged.RelativeEnegyUpdateTime));
}

void WeaponBody::Discharge() {
  auto& charged = entity.To<WeaponChargeEntity>();
  charged.Enegy = std::max(0, Energy() - charged.ChargeInfo()->SkillEnegy);
  charged.RelativeEnegyUpdateTime = match.Now();  // From then on `Energy` adds what has charged since.
  match.Announce<WeaponEnegyMsg>(MsgType::GAME_WEAPON_ENEGY, [&](auto& msg) {
    msg.WeaponId = Id();
    msg.Enegy = charged.Enegy;
  });
}

// ---- shields

// A shield takes what comes from ahead while its owner's hands are free.
bool WeaponBody::TryBlock(const Blow& blow, int32_t damage) {
  constexpr float kLeastCosine = 0.35f;  // the cosine of the angle between its owner's view and the blow
  auto shield = entity.As<WeaponShieldEntity>();
  if (!shield || !IsReady() || !owner->Can(Type::MovableSkill)) return false;
  if (Vector3::Dot(Ahead(owner->Rot()), Towards(owner->Pos(), blow.from)) < kLeastCosine) return false;

  // Its strength comes back with time. When it is used up, the shield is broken for a while, and as good as new then.
  float rest = match.SecondsSince(shield->RelativeLastDamageTime);
  int32_t strengthLeft = std::max(0, shield->CalcQuality(rest, Props()) - damage);
  shield->ShieldQuality = strengthLeft > 0 ? strengthLeft : shield->CalcMaxQuality(Props());
  shield->RelativeLastDamageTime = match.Now();
  float pause = strengthLeft > 0 ? shield->ShieldInfo()->BeenAttackCD : shield->ShieldInfo()->BrokenCD;

  // A swing that ended during the pause would cut it short: clients begin the weapon's usual cool-down then. So a swing
  // that is nearly over ends now. Its type is one of these once its main part is done.
  for (auto type : {Type::SkillEnd, Type::MovableSkillEnd}) {
    auto* swing = owner->Doing(type);
    if (swing && swing->record.To<SkillActionEntity>().SkillClassId == self.GetSkillId())
      owner->EndAction(swing->Cookie(), /*broken=*/false);
  }
  StartCoolDown(pause);
  // The message follows each blow that a shield takes. Only with a Quality of 0 has the shield broken.
  match.Announce<BreakShieldMsg>(MsgType::GAME_BREAK_SHIELD, [&](auto& msg) {
    msg.WeaponId = Id();
    msg.Quality = strengthLeft;
    msg.CD = pause;
  });
  // DestroyTriggerNames are effects that clients end when they hear of a hit, such as a bubble in flight. Here the
  // shield is hit, which isn't hurt.
  if (!blow.Hit().DestroyTriggerNames.empty()) AnnounceHit(blow, /*value=*/0);
  return true;
}

// ---- each step, and robots

void WeaponBody::Refresh() {
  if (owner && owner->weapon == this) self.Scale = Scale();
}

void WeaponBody::Step() {
  if (owner) Place(owner->Pos());
  Body::Step();

  // What somebody has left behind vanishes after a while.
  float lifeTime = info.DestroyTime * match.info.WeaponDestroyTimeFactor;
  bool wasUsed = myFreeSince >= 0;
  if (wasUsed && lifeTime > 0 && IsOnGround() && match.SecondsSince(myFreeSince) > lifeTime) match.Remove(*this);
}

float WeaponBody::Appeal(const Fighter& robot) const {
  // The numbers are metres that the robot would walk for it.
  if (!CanBeTakenBy(robot) || !robot.info.CanPickWeapon || IsSpent() || IsBall() || IsCover()) return 0;
  if (!robot.weapon) return 14;
  bool wantsSpare = !robot.spareWeapon && robot.CanCarryTwo() && robot.weapon->ClassId() != ClassId();
  return wantsSpare ? 7 : 0;
}

}  // namespace sim
