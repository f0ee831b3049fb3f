/*
 * Runs weapons and pickups through a match: lying about, being held, thrown, broken, worn or
 * packed. Holding is a pair of linked actions, one on the fighter and one on the thing, and the
 * end callback of the thing's action clears the pointers on both sides. So code that takes
 * something away ends that action and leaves owner, weapon, spareWeapon and carried to the
 * callback. A throw is one action whose step callback moves the weapon, strikes with it, and at
 * the end decides whether it bounces, breaks, flies back or is caught. Times such as myFreeTime
 * hold match.Now() and are compared through SecondsSince.
 */
#include "server/game/gear.h"

#include "model/accessory_mutex.h"
#include "model/action_path.h"
#include "model/formula.h"
#include "model/item_actions.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "model/weapon_actions.h"
#include "protocol/const.h"
#include "server/game/cast.h"
#include "server/game/mode.h"
#include "server/game/scenery.h"

namespace sim {

using Type = MyActionType;

// ---- weapons

WeaponBody::WeaponBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
  Formula::CALC_WEAPON_PROP(self);
  self.Quality = info.Quality;
  Lay(pos);
  // A full load is written as FLOAT_SCALE, whatever number of bullets the kind has. A Clip of 0
  // means that there is nothing to reload from once Bullet is used up.
  if (auto gun = entity.As<WeaponWithBulletEntity>()) {
    gun->Bullet = Formula::FLOAT_SCALE;
    gun->Clip = gun->BulletInfo()->Clip > 0 ? Formula::FLOAT_SCALE : 0;
    gun->ReloadCd = gun->BulletInfo()->ReloadCd;
  }
  if (auto charged = entity.As<WeaponChargeEntity>()) charged->Enegy = charged->ChargeInfo()->MaxEnegy;
  if (auto shield = entity.As<WeaponShieldEntity>()) shield->ShieldQuality = shield->ShieldInfo()->ShieldQuality;
  // It is listed once for its whole life. While it is held, flying or disabled, HitRadius returns
  // 0 instead of the list being changed.
  if (entity.As<WeaponBreakableEntity>()) match.targets.push_back(this);
}

// Having no owner isn't enough: a thrown weapon has none while it flies, one in a net is carried
// along by another weapon, and a broken one of the map is disabled until it comes back.
bool WeaponBody::IsOnGround() const {
  return !owner && !gone && !Doing(Type::WeaponFly) && !Doing(Type::Catched) && !Doing(Type::Disable);
}

float WeaponBody::Scale() const {
  auto props = Props();
  float size = Formula::WEAPON_SCALE(props, info.WeaponType);
  return info.ScaleByOwner ? size * Formula::GetFloatProp(props, PropType::Scale) : size;
}

// THROW_DIST gives the plain distance and the size multiplies it: 10 at a size of 1.5 becomes 15.
// Fly adds the braking distance on top.
float WeaponBody::ThrowDist() const { return Formula::THROW_DIST(Props(), info.ThrowInfo.Dist) * Scale(); }

// A weapon without a skill counts as spent, too. A gun with Bullet at 0 but something left in Clip
// doesn't, since it is about to reload.
bool WeaponBody::IsSpent() const {
  auto gun = entity.As<WeaponWithBulletEntity>();
  return self.GetSkillId() <= 0 || (gun && gun->Bullet == 0 && gun->Clip == 0);
}

bool WeaponBody::IsWhole() const {
  for (auto type : {Type::WeaponPartFly, Type::WeaponPartFixed, Type::WeaponPartStay, Type::WeaponPartBack})
    if (Doing(type)) return false;
  return true;
}

// The cool-down runs from the last skill, and TryBlock starts one as well. After that a gun needs
// a bullet, and a charged weapon needs the energy for one whole skill.
bool WeaponBody::IsReady() const {
  if (!IsWhole() || match.SecondsSince(self.RelativeLastSkillTime) < self.Cd) return false;
  if (auto gun = entity.As<WeaponWithBulletEntity>()) return gun->Bullet > 0;
  auto charged = entity.As<WeaponChargeEntity>();
  return !charged || Energy() >= charged->ChargeInfo()->SkillEnegy;
}

// The entry at myCombo is due only while less than its own Time has passed since the last skill.
// With a Time of 0.8 it is offered after 0.5 seconds, but no longer after 0.8. Past the end of the
// list, or for a weapon without combos, there is none.
std::optional<WeaponComboSkillInfo> WeaponBody::NextOfCombo() const {
  auto combo = entity.As<WeaponComboEntity>();
  auto skills = combo ? combo->GetComboInfoList() : Empty;
  if (myCombo >= skills.size() || match.SecondsSince(self.RelativeLastSkillTime) >= skills[myCombo].Time) return {};
  return skills[myCombo];
}

int32_t WeaponBody::NextSkill() const { return NextOfCombo() ? NextOfCombo()->SkillId : self.GetSkillId(); }
// When no entry is due the count goes back to 0, so entry 0 is what follows the plain strike. This
// reads the time of the last skill: if StartCoolDown had just reset it, entry 0 would already look
// due and be skipped.
void WeaponBody::AdvanceCombo() { myCombo = NextOfCombo() ? myCombo + 1 : 0; }

// Leaving the old owner comes first, because the end callbacks set owner to null and would wipe
// out the new one. It also empties the spare slot when a fighter draws his own spare weapon, so
// the one in his hand can be stowed there and the two change places. A ball is never stowed, only
// dropped.
void WeaponBody::GiveTo(Fighter& fighter, bool picked) {
  LeaveOwner();
  if (auto* held = fighter.weapon) {
    if (!fighter.spareWeapon && fighter.info.CanSpareWeapon && !held->IsBall())
      held->Stow(fighter);
    else
      held->Drop(match.RandomPositionNear(fighter.Pos(), 1));
  }
  // These belong to a weapon that nobody holds. The faction mark goes as well, so whoever gets the
  // weapon later isn't bound by it.
  for (auto type : {Type::WeaponFly, Type::Drifting, Type::WeaponBelongFaction}) EndAction(type);
  owner = lastOwner = &fighter;
  fighter.weapon = this;
  // The fighter's action starts first, since the weapon's action has to carry its cookie.
  int32_t holding = fighter
                        .StartAction<ArmWeaponActionEntity>([&](auto& it) {
                          it.WeaponId = Id();
                          it.IsPick = picked;
                        })
                        .Cookie();
  // The kits of an earlier owner go before the properties are worked out anew; then those of the
  // new player are loaded. A fighter without a seat gets none.
  self.UnloadKits();
  Formula::CALC_WEAPON_PROP(self);
  if (fighter.seat) {
    auto& player = *fighter.seat->player;
    self.LoadKits(player.WeaponKits.Get(ClassId()));
    // Without a skin of his own for this class, the weapon's skin id is left as it is here.
    if (int32_t skin = player.WeaponSkins.Get(ClassId()); skin > 0) self.WeaponSkinId = skin;
  }
  fighter.self.Weapon = Id();
  fighter.self.SetWeaponProp(self.PropDict);
  auto& armed = StartAction<WeaponArmedActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.ArmWeaponActionCookie = holding;
  });
  // The one place where holding in the hand is undone, however it ends. A charged attack is given
  // up first, with a null aim, and std::exchange clears the callback before calling it so that it
  // can't run twice. Setting myFreeTime starts the countdown in Step.
  armed.onEnd = [this, &fighter, holding](bool) {
    if (onAttackRelease) std::exchange(onAttackRelease, nullptr)(nullptr);
    EndAll();
    owner = nullptr;
    fighter.weapon = nullptr;
    fighter.self.Weapon = -1;
    myFreeTime = match.Now();
    fighter.EndAction(holding);
    fighter.self.RemoveWeaponProp();
  };
  // Catching one's own returning throw passes false for picked and so isn't recorded.
  if (picked && fighter.seat && !IsBall()) fighter.seat->data->RecordWeaponPick(ClassId());
}

// A weapon in the hand leaves it here first, through LeaveOwner. If this is already the spare one,
// that also empties the slot, so the next line doesn't drop the weapon that is being stowed.
void WeaponBody::Stow(Fighter& fighter) {
  LeaveOwner();
  if (fighter.spareWeapon) fighter.spareWeapon->Drop(match.RandomPositionNear(fighter.Pos(), 1));
  owner = lastOwner = &fighter;
  fighter.spareWeapon = this;
  fighter.self.SpareWeapon = Id();
  int32_t carrying = fighter.StartAction<SpareWeaponActionEntity>([&](auto& it) { it.WeaponId = Id(); }).Cookie();
  auto& spared = StartAction<WeaponSparedActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); });
  spared.onEnd = [this, &fighter, carrying](bool) {
    owner = nullptr;
    fighter.spareWeapon = nullptr;
    fighter.self.SpareWeapon = -1;
    myFreeTime = match.Now();
    fighter.EndAction(carrying);
  };
}

void WeaponBody::LeaveOwner() {
  EndAction(Type::WeaponArmed, EndInfoHere());
  EndAction(Type::WeaponSpared, EndInfoHere());
}

void WeaponBody::Lay(Vector3 at) {
  Place(match.ground.Nearest(at) + info.GroundOffset);
  Face(Facing(Ahead(Rot())) * Quaternion::Euler(info.GroundRotation));
}

// The owner is remembered because LeaveOwner clears it. The weapon is laid down before that, so
// the end info is made with it already in its new place. One that nobody holds is only laid down,
// without a hop.
void WeaponBody::Drop(Vector3 at) {
  auto* hand = owner;
  Lay(at);
  LeaveOwner();
  if (hand) Hop(*hand, at);
}

// The weapon is at its new place at once. IsOnGround doesn't look at this action, so the weapon
// can be picked up while the hop is still shown.
void WeaponBody::Hop(const Fighter& from, Vector3 to) {
  constexpr float kHopTime = 0.35f;
  Lay(to);
  StartAction<WeaponDropActionEntity>([&](auto& it) { it.SourceId = from.Id(); }, kHopTime);
}

void WeaponBody::Throw(const Aim& aim, float lob) {
  constexpr float kThrowTime = 0.3f;
  // lastOwner stays set after the weapon has left the hand, which owner doesn't. A weapon that
  // nobody has ever held can't be thrown.
  auto& thrower = *lastOwner;
  thrower.Face(aim.rot);
  thrower.StartAction<ThrowWeaponActionEntity>(
      [&](auto& it) {
        it.Pos = thrower.Pos();
        it.Rot = aim.rot;
        it.ThrowAnimation = info.ThrowInfo.ThrowAnimation;
      },
      kThrowTime);
  // Fly starts from the weapon's own position, so it has to be put where the thrower stands.
  Place(thrower.Pos());
  if (lob > 0) return Lob(thrower, aim.rot, lob);
  Fly(thrower, aim.rot, ThrowDist(), false);
}

void WeaponBody::Lob(Fighter& kicker, Quaternion rot, float length) {
  constexpr float kSpeed = 13;
  Vector3 from = kicker.Pos();
  auto flight = Filled<WeaponFlyActionEntity>([&](auto& it) {
    it.SourceEntityId = kicker.Id();
    it.TrackName = "football2";
    it.TrackLength = Const::STANDARD_TRACK_LENGTH;
    it.StartPos = from + info.GroundOffset;
    it.Rot = rot;
    it.StartRot = Quaternion::Identity();
    // The way is cut at the edge of the walkable ground but is at least 1 long, so the flight has
    // a duration even right at a wall. A clear 6.5 at speed 13 takes half a second.
    it.Dist = std::max(1.f, Distance(from, match.ground.Reach(from, from + Ahead(rot) * length)));
    it.Speed = kSpeed;
    it.Duration = it.Dist / kSpeed;
    it.RotSpeed = info.ThrowInfo.RotSpeed;
  });
  // A lobbed weapon strikes nobody on its way; it is only moved, and laid down where the arc ends.
  StartAction(flight).onStep = [this, flight](float seconds) {
    auto pose = PoseAt(*flight, seconds, 0);
    Place(pose.pos);
    if (pose.over) {
      Lay(pose.pos);
      EndAction(flight->Cookie, false, EndInfoHere());
    }
    return pose.over;
  };
}

// It ends at a wall, or at the first foe unless it goes through or bounces on to the next one. One that returns then
// flies back to the thrower.
void WeaponBody::Fly(Fighter& thrower, Quaternion rot, float length, bool back, std::vector<Body*> hits) {
  auto& throwInfo = info.ThrowInfo;
  // On the way back it goes through everyone, since a hit must not stop it before it reaches the
  // thrower. A flight back never returns again, which keeps the two from alternating forever.
  bool pierces = back || Formula::PENETRATE(Props(), throwInfo.Penetrate);
  bool returns = !back && (throwInfo.ReboundActionId > 0 || self.IsThrowReturnBack());
  Vector3 from = match.ground.Nearest(Pos());
  float braking = back || returns ? 0 : throwInfo.BrakingDist * Scale();
  // Braking is part of the way that a wall can cut. With a length of 10 and braking of 4, a clear
  // flight is 14 long: 10 at full speed and 4 braking. With a wall at 6 it is 6 long, and braking
  // takes half of that, so Dist is 3. The way back isn't cut by walls at all.
  float flightLength = back ? length : Distance(from, match.ground.Reach(from, from + Ahead(rot) * (length + braking)));
  auto flight = Filled<WeaponFlyActionEntity>([&](auto& it) {
    it.SourceEntityId = thrower.Id();
    it.TargetId = back ? thrower.Id() : 0;
    it.StartPos = from + Vector3{0, throwInfo.Offset.y, 0};
    it.Rot = rot;
    it.StartRot = Quaternion::Euler(throwInfo.Rotation);
    it.Speed = Formula::THROW_SPEED(Props(), throwInfo.Speed);
    it.RotSpeed = throwInfo.RotSpeed;
    it.BrakingDist = std::min(braking, flightLength / 2);
    it.BrakingSpeedRate = throwInfo.BrakingSpeedRate;
    it.Dist = flightLength - it.BrakingDist;
    it.Duration = flightLength / it.Speed;
    // The price is fixed at the start and paid when the flight ends, by whatever ends it. Each leg
    // of a bouncing throw pays anew; the way back is free.
    it.Cost = back ? 0 : Wear();
  });
  auto& fly = StartAction(flight);
  fly.onEnd = [this, flight](bool) {
    self.Quality -= flight->Cost;
    myFreeTime = match.Now();
  };
  // The callback owns the list of those struck and keeps it from step to step. A bounce hands a
  // copy on to the next leg, so the list covers the whole throw.
  fly.onStep = [=, this, &throwInfo, &thrower, struck = std::move(hits)](float seconds) mutable {
    // The thrower may walk on meanwhile, so the direction from the starting point to him is taken
    // anew at each step.
    if (back) flight->Rot = RotationTo(from, thrower.Pos());
    auto pose = PoseAt(*flight, seconds, throwInfo.Offset.y);
    Place(pose.pos);
    Face(rot);
    // Only a flight outwards goes through an exit. Transfer changes this same flight, which goes
    // on with the next step.
    if (auto exit = back ? std::nullopt : ExitAt(match, pose.pos)) {
      Transfer(flight, *exit);
      return false;
    }
    bool hit = false;
    if (int32_t skill = back ? self.ThrowReturnSkill() : self.GetThrowSkillId(); skill > 0) {
      float size = Formula::THROW_WEAPON_SCALE(Props(), SkillScale(thrower, SkillOf(skill), this));
      hit = !Strike({thrower, SkillOf(skill), 0, flight->StartPos, 0, this, size}, pose.pos, rot, &struck).empty();
    }
    // As the direction follows the thrower, comparing distances from the start is enough. If he is
    // 8 away and his PickRange is 1, the weapon is home once it has flown 7.
    bool home = back && Distance(from, pose.pos) >= Distance(from, thrower.Pos()) - thrower.info.PickRange;
    // A strike can have consequences that end this very flight. Then its cookie is no longer
    // found, and nothing more may be decided here.
    if (!FindAction(flight->Cookie) || !(pose.over || home || (hit && !pierces))) return false;

    Lay(pose.pos);
    EndAction(flight->Cookie, false, EndInfoHere());
    // Those struck so far include the one just hit. With a rebound count of 2 it bounces after the
    // first and the second foe, and stops at the third.
    bool bounces = hit && !pierces && std::ssize(struck) <= Formula::THROW_REBOUND_COUNT(Props());
    if (auto* next = bounces ? NextFoe(thrower, struck, length) : nullptr) {
      Fly(thrower, RotationTo(Pos(), next->Pos()), length, false, struck);
      return true;
    }
    // The flight's cost has been paid by now, so a weapon worn out by this throw breaks before it
    // can return. A ball never breaks here. A weapon that comes home to a full or busy hand stays
    // on the ground.
    if (!IsBall() && (self.Quality <= 0 || IsSpent()))
      Break(thrower);
    else if (returns && thrower.Alive())
      Fly(thrower, RotationTo(Pos(), thrower.Pos()), 2 * length, true);
    else if (home && thrower.Alive() && !thrower.weapon &&
             (thrower.Doing(Type::Throw) || thrower.Can(Type::CatchWeapon))) {
      constexpr float kCatchTime = 0.25f;
      thrower.StartAction(New<CatchWeaponActionEntity>(), kCatchTime);
      GiveTo(thrower, false);
    }
    return true;
  };
}

// It flies on from there, for what is left of its way.
void WeaponBody::Transfer(const Ref<WeaponFlyActionEntity>& flight, Vector3 exit) {
  // What is left is the whole way, braking included, less what has been flown. With Dist 8,
  // braking 2 and 4 flown, 6 are left; if nothing is in the way behind the exit, Dist becomes 4
  // and the braking stays 2.
  float left = flight->Dist + flight->BrakingDist - Distance(flight->StartPos, Pos());
  left = Distance(exit, match.ground.Reach(exit, exit + Ahead(flight->Rot) * left));
  flight->Dist = std::max(0.f, left - flight->BrakingDist);
  flight->Duration = (flight->Dist + flight->BrakingDist) / flight->Speed;
  // The height of the flight is kept; only the ground position moves to the exit.
  flight->StartPos = exit + Vector3{0, flight->StartPos.y - exit.y, 0};
  // The flight counts as started just now, to match the new StartPos and Duration. The step
  // callback in Fly holds the same record, so no new action is needed and the cost is still paid
  // once.
  flight->RelativeStartTime = match.Now();
  Place(exit);
  ShowAction(Filled<TransferActionEntity>([&](auto& it) {
    it.Pos = exit;
    it.ActionList = {flight};
  }));
}

// A kit can spread it over several throws.
int32_t WeaponBody::Wear() const {
  // The division rounds down: a cost of 100 over 3 throws is 33 for each. A count below 1 is taken
  // as 1, so it can't divide by zero.
  auto* throws = self.KitParamDict.Find(WeaponKitParamType::ThrowCount);
  return info.ThrowInfo.Cost / (throws ? std::max(1, std::get<int32_t>(*throws)) : 1);
}

Fighter* WeaponBody::NextFoe(const Fighter& thrower, const std::vector<Body*>& struck, float within) const {
  Fighter* next = nullptr;
  for (auto* foe : match.fighters) {
    if (foe->HitRadius() > 0 && foe->IsFoeOf(thrower) && std::ranges::find(struck, foe) == struck.end()) {
      // The limit shrinks to each closer foe found, so the last one kept is the nearest. With none
      // nearer than the limit the result is null.
      if (float gap = Distance(Pos(), foe->Pos()); gap < within) {
        next = foe;
        within = gap;
      }
    }
  }
  return next;
}

// The skill belongs to whoever broke the weapon and goes off where the weapon lies, before it is
// removed or disabled.
void WeaponBody::Break(Fighter& by) {
  if (int32_t skill = self.GetBrokenSkillId(); skill > 0) by.SetOffSkill(skill, Flat(Pos()));
  SpillContent(*this);
  info.IsSceneWeapon ? Restock() : match.Remove(*this);
}

// What belongs to the map stands there again after a while.
void WeaponBody::Restock() {
  constexpr float kAway = 25, kFlight = 3;
  constexpr int32_t kPlane = 1326;
  // Being disabled makes IsOnGround false, so nobody can take or hit the weapon while it is away.
  StartAction(New<DisableActionEntity>());
  // After 25 seconds its return is shown, and 3 seconds later, at 28, it has its full quality and
  // can be used again. Each callback asks for gone first, since the weapon may have been removed
  // in the meantime.
  match.After(kAway, [this] {
    if (gone) return;
    ShowAction(Filled<ReliveActionEntity>([](auto& it) { it.EffectId = kPlane; }));
    match.After(kFlight, [this] {
      if (gone) return;
      self.Quality = info.Quality;
      ShowAction(Filled<ReliveActionEntity>([](auto& it) { it.HpPercent = 1; }));
      EndAction(Type::Disable);
    });
  });
}

// A radius of 0 marks something that can't be hit. On the ground the shape is read as a circle, so
// a weapon that is a target needs one.
float WeaponBody::HitRadius() const { return IsOnGround() ? info.PhyInfo.To<PhyCircleInfo>().Radius : 0; }

void WeaponBody::TakeBlow(const Blow& blow) {
  if (gone || match.peace) return;
  // No more is taken than is left, so the announced damage is what was really lost: a blow of 50
  // on a quality of 30 counts as 30 and breaks the weapon.
  int32_t damage = std::min(blow.DamageOrCure(entity.To<WeaponBreakableEntity>().WeaponBreakableInfo()->BattlePropDict),
                            self.Quality);
  AnnounceHit(blow, damage);
  if ((self.Quality -= damage) <= 0) Break(blow.source);
}

// Only status actions fit a weapon; an id of another kind throws an AccessError before anything is
// started.
void WeaponBody::ApplyAction(int32_t actionId) {
  auto status = NewAction(actionId).As<StatusActionEntity>();
  if (!status) throw AccessError("a weapon can't have the action " + std::to_string(actionId));
  auto& action = StartAction(status, Formula::GetTime(Props(), status->ActionType, status->Time, 1));
  if (auto fuse = status.As<WeaponTimeBoomActionEntity>())
    action.onEnd = [this, fuse](bool broken) {
      // A fuse that is cut short doesn't go off; only one that burns to its end does.
      if (broken) return;
      // This waits until the action has finished ending, because it removes the weapon that the
      // action belongs to. The blast counts for the last owner, so somebody must have held the
      // weapon.
      match.After(0, [this, fuse] {
        lastOwner->SetOffSkill(fuse->BoomSkillId, Flat(Pos()));
        match.Remove(*this);
      });
    };
}

// A faction mark keeps out everyone else; without one, any fighter may take what lies on the
// ground.
bool WeaponBody::CanBeTakenBy(const Fighter& fighter) const {
  auto* mark = Doing(Type::WeaponBelongFaction);
  return IsOnGround() && info.CanPick &&
         (!mark || mark->record.To<WeaponBelongFactionActionEntity>().BelongFaction == fighter.Faction());
}

// It is carried along until the net's owner throws it, or the net itself leaves his hand.
void WeaponBody::Catch(WeaponBody& other) {
  auto& held = StartAction<WeaponCatchActionEntity>([&](auto& it) {
    it.ActionType = Type::WeaponCatchOther;
    it.CatchedEntityId = other.Id();
  });
  int32_t holding = held.Cookie();
  // The two actions are tied together: when the net's one ends, the caught weapon is released, and
  // when the caught weapon's one ends, the net's ends too.
  held.onEnd = [&other](bool) { other.EndAction(Type::Catched, other.EndInfoHere()); };
  auto& inside = other.StartAction<CatchedByWeaponActionEntity>([&](auto& it) {
    it.CatchWeaponId = Id();
    it.CatchCookie = holding;
  });
  inside.onStep = [this, &other](float) {
    other.Place(Pos());
    return false;
  };
  inside.onEnd = [this, &other, holding](bool) {
    other.myFreeTime = match.Now();
    // Erasing here, on every kind of ending, keeps the list down to weapons that are still in the
    // net.
    std::erase(caught, &other);
    EndAction(holding);
  };
  caught.push_back(&other);
}

Action& WeaponBody::Cover(const Ref<CoveredActionEntity>& hiding) {
  auto& fighter = *owner;
  hiding->WeaponId = Id();
  auto& covered = fighter.StartAction(hiding);
  int32_t pace = fighter.info.CoveredSpeed + Formula::GetWeaponKitProp(&self, PropType::CoverAdditionMoveSpeed);
  // The speed is stored under the action's cookie, so ending the cover takes away just this
  // change. The weapon must have an owner when this is called.
  fighter.self.AddActionProp(hiding->Cookie, {{PropType::Speed, pace}});
  covered.onEnd = [this, &fighter, hiding](bool) {
    fighter.self.RemoveActionProp(hiding->Cookie);
    EndAction(Type::WeaponCover);
  };
  StartAction<WeaponCoverActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); }).onEnd = [&fighter](bool) {
    fighter.EndAction(Type::Covered);
  };
  return covered;
}

// Tied together as in Cover: the fighter's aiming and the weapon's end each other, whichever stops
// first.
void WeaponBody::StartAiming() {
  auto& fighter = *owner;
  fighter.StartAction<AimActionEntity>([&](auto& it) { it.WeaponId = Id(); }).onEnd = [this](bool) {
    EndAction(Type::WeaponAim);
  };
  StartAction<WeaponAimActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); }).onEnd = [&fighter](bool) {
    fighter.EndAction(Type::Aim);
  };
}

void WeaponBody::StartCoolDown(float seconds) {
  seconds = Formula::CD(Props(), seconds);
  // A shorter cool-down never replaces a longer one that still runs. With a Cd of 2 and 0.5
  // seconds gone, 1.5 are left: a new one of 1 is ignored, one of 3 starts now.
  if (seconds < self.Cd - match.SecondsSince(self.RelativeLastSkillTime) || seconds <= 0) return;
  self.RelativeLastSkillTime = match.Now();
  self.Cd = seconds;
}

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

void WeaponBody::SpendBullets(int32_t bullets) {
  auto& gun = entity.To<WeaponWithBulletEntity>();
  int32_t left = Formula::BULLET_COST(bullets, gun.Bullet, gun.BulletInfo()->Bullet, Props());
  // While bullets are left, or when there is no magazine to follow, the clients hear of it at
  // once. Otherwise the gun is only marked as empty, and ReloadIfEmpty does the rest when the shot
  // is over.
  if (left > 0 || gun.Clip == 0) return SetBullets(gun.Clip, left);
  gun.Bullet = 0;
  myIsEmpty = true;
}

// The clients are told only when they have seen the shot end, perhaps by what cuts it short: its own cool-down would
// take the place of the reload that they show.
void WeaponBody::ReloadIfEmpty() {
  if (IsSpent()) EndAction(Type::WeaponAim);
  // The mark is cleared as it is read, so one emptied magazine starts one reload.
  if (!std::exchange(myIsEmpty, false)) return;
  auto& gun = entity.To<WeaponWithBulletEntity>();
  match.After(0, [this, &gun] {
    if (!gone) SetBullets(gun.Clip, gun.Bullet);
  });
  // StartCoolDown applies Formula::CD itself and so gets the raw time. The timer below applies the
  // same formula, so that both last equally long.
  StartCoolDown(gun.ReloadCd);
  match.After(Formula::CD(Props(), gun.ReloadCd), [this, &gun] {
    // If Refill has filled the gun in the meantime, Bullet isn't 0 any more and no magazine is
    // used up.
    if (!gone && gun.Bullet == 0)
      SetBullets(Formula::CLIP_COST(1, gun.Clip, gun.BulletInfo()->Clip), Formula::FLOAT_SCALE);
  });
}

bool WeaponBody::Refill() {
  auto gun = entity.As<WeaponWithBulletEntity>();
  myIsEmpty = false;  // perhaps its last shot isn't over yet
  if (gun) SetBullets(gun->BulletInfo()->Clip > 0 ? Formula::FLOAT_SCALE : 0, Formula::FLOAT_SCALE);
  return bool(gun);
}

// The stored value is as old as RelativeEnegyUpdateTime; what has been regained since then is
// added only when somebody asks.
int32_t WeaponBody::Energy() const {
  auto& charged = entity.To<WeaponChargeEntity>();
  return charged.CalcEnegy(match.SecondsSince(charged.RelativeEnegyUpdateTime));
}

void WeaponBody::Discharge() {
  auto& charged = entity.To<WeaponChargeEntity>();
  // The current energy must be read before the time is reset, or what was regained would be lost.
  // Stored 40, grown to 70, less a skill of 50 leaves 20.
  charged.Enegy = std::max(0, Energy() - charged.ChargeInfo()->SkillEnegy);
  charged.RelativeEnegyUpdateTime = match.Now();
  match.Announce<WeaponEnegyMsg>(MsgType::GAME_WEAPON_ENEGY, [&](auto& msg) {
    msg.WeaponId = Id();
    msg.Enegy = charged.Enegy;
  });
}

// A shield takes what comes from ahead while its owner's hands are free, until it breaks for a while.
bool WeaponBody::TryBlock(Vector3 from, int32_t damage) {
  constexpr float kAhead = 0.35f;
  auto shield = entity.As<WeaponShieldEntity>();
  if (!shield || !IsReady() || !owner->Can(Type::MovableSkill)) return false;
  // For directions of length 1, a dot product of 0.35 is about 70 degrees to either side of where
  // the owner looks.
  if (Vector3::Dot(Ahead(owner->Rot()), Towards(owner->Pos(), from)) < kAhead) return false;
  auto& kind = *shield->ShieldInfo();
  // Even a blow that breaks the shield is blocked whole: 50 on a quality of 30 leaves 0, and
  // nothing gets through. The full quality is stored at once for after the pause, while the
  // clients are told 0. During either pause IsReady is false, so further blows aren't blocked.
  int32_t left = std::max(0, shield->CalcQuality(match.SecondsSince(shield->RelativeLastDamageTime), Props()) - damage);
  shield->ShieldQuality = left > 0 ? left : shield->CalcMaxQuality(Props());
  shield->RelativeLastDamageTime = match.Now();
  float pause = left > 0 ? kind.BeenAttackCD : kind.BrokenCD;
  for (auto type : {Type::SkillEnd, Type::MovableSkillEnd})  // a swing's end would shorten the pause on the clients
    if (auto* swing = owner->Doing(type);
        swing && swing->record.To<SkillActionEntity>().SkillClassId == self.GetSkillId())
      owner->EndAction(swing->Cookie(), false);
  StartCoolDown(pause);
  match.Announce<BreakShieldMsg>(MsgType::GAME_BREAK_SHIELD, [&](auto& msg) {
    msg.WeaponId = Id();
    msg.Quality = left;
    msg.CD = pause;
  });
  return true;
}

void WeaponBody::Refresh() {
  // A spare weapon has an owner, too, but only the one in the hand takes on his size.
  if (owner && owner->weapon == this) self.Scale = Scale();
}

void WeaponBody::Step() {
  if (owner) Place(owner->Pos());
  Body::Step();
  // A lifetime of 0 means that it stays for good. So does a weapon that has never left a hand,
  // since its myFreeTime is still -1. A DestroyTime of 30 with a factor of 0.5 gives 15 seconds on
  // the ground.
  float life = info.DestroyTime * match.info.WeaponDestroyTimeFactor;
  if (myFreeTime >= 0 && life > 0 && IsOnGround() && match.SecondsSince(myFreeTime) > life) match.Remove(*this);
}

// An unarmed robot wants it most. An armed one wants it only for an empty spare slot, and only if
// it is of another class than the weapon in hand.
float WeaponBody::Appeal(const Fighter& robot) const {
  if (!CanBeTakenBy(robot) || !robot.info.CanPickWeapon || IsSpent() || IsBall()) return 0;
  if (!robot.weapon) return 14;
  return !robot.spareWeapon && robot.info.CanSpareWeapon && robot.weapon->ClassId() != ClassId() ? 7 : 0;
}

// ---- items and accessories

static bool Displaces(int32_t accessoryId, const Pickup* worn) {
  // The worn one is asked about first and the new one second.
  return AccessoryMutexManager::GetBehaviour(worn->ClassId(), accessoryId) == AccessoryMutexBehaviour::Immediate;
}

bool ReplacesWornAccessory(const Fighter& fighter, int32_t accessoryId) {
  return std::ranges::any_of(fighter.carried, [&](auto* worn) { return Displaces(accessoryId, worn); });
}

Vector3 BehindHim(const Fighter& fighter) {
  // Two steps are more than the reach of 1 in Pickup::Step, so he doesn't take it straight back.
  // Near a wall, Nearest may bring it closer.
  return fighter.match.ground.Nearest(fighter.Pos() - Ahead(fighter.Rot()) * 2);
}

// Taking the present as myFreeTime makes a new pickup wait out the fall time in Step, just like a
// dropped one.
Pickup::Pickup(Match& match, int32_t classId, Vector3 pos, Quaternion rot)
    : Body(match, classId, pos, rot), myFreeTime(match.Now()) {
  if (auto item = entity.As<ItemEntity>()) item->Amount = item->ItemInfo()->Amount;
  if (auto belt = entity.As<AccessoryBulletEntity>()) belt->Count = belt->AccessoryBulletInfo()->Count;
}

bool Pickup::CanBeTakenBy(const Fighter& fighter) const {
  if (owner || isPlanted || fighter.HitRadius() <= 0) return false;
  // A trap works on the foes of its layer alone, and the mode and the seat don't matter for it.
  if (auto* layer = LaidBy()) return fighter.IsFoeOf(*layer);
  if (!fighter.seat || !match.mode->MayTake(fighter, *this)) return false;
  auto item = entity.As<ItemEntity>();
  if (!item) return !fighter.self.IsAccessoryDiscard(ClassId());
  // What goes into the bag needs a cell there; Pack relies on this check and doesn't repeat it.
  if (item->ItemInfo()->InBag) return match.info.HasBag && fighter.self.FindBagIndex(*entity) >= 0;
  return !entity.As<ItemBulletEntity>() || (fighter.weapon && fighter.weapon->entity.As<WeaponWithBulletEntity>());
}

// Who has made a trap of it; none of what only lies about.
Fighter* Pickup::LaidBy() const {
  auto trap = entity.As<ItemSkillEntity>();
  // If the layer isn't found, or isn't a fighter, this is null, and the trap is then treated like
  // any other item.
  return trap && trap->SourceInfo.Id > 0 ? dynamic_cast<Fighter*>(match.Find(trap->SourceInfo.Id)) : nullptr;
}

bool Pickup::GiveTo(Fighter& fighter) {
  if (!CanBeTakenBy(fighter)) return false;
  EndAction(Type::Drifting);
  if (auto item = entity.As<ItemEntity>())
    item->ItemInfo()->InBag ? Pack(fighter) : Use(fighter);
  else
    Wear(fighter);
  return true;
}

void Pickup::Use(Fighter& fighter) {
  // Told before the effect and the removal, while the id still stands for something in the match.
  match.Announce<TouchItemMsg>(MsgType::GAME_TOUCH_ITEM, [&](auto& msg) {
    msg.CharacterId = fighter.Id();
    msg.ItemId = Id();
  });
  if (auto buff = entity.As<ItemPassiveBuffEntity>())
    fighter.Gain([&kind = *buff->ItemPassiveBuffInfo()](auto& gain) {
      gain.Hp = kind.Hp;
      gain.ChangeHpType = ChangeHpType::HPItem;
      gain.Exp = kind.Exp;
      gain.Money = kind.Money;
      gain.Level = kind.Level;
      gain.Anger = kind.Anger;
      gain.HpToExp = kind.HpToExp;
      gain.Props = kind.PropDict;
      gain.UseGlobalEffect = kind.UseGlobalEffect;
      gain.EffectTrigger = kind.EffectTrigger;
    });
  else if (auto gift = entity.As<ItemActionEntity>())
    for (int32_t action : gift->ItemActionInfo()->ActionList) fighter.ApplyAction(action, fighter, Pos());
  else if (auto potion = entity.As<ItemBagActionEntity>())
    fighter.ApplyAction(potion->BagActionInfo()->ActionId, fighter, Pos());
  else if (auto trap = entity.As<ItemSkillEntity>())
    (LaidBy() ? *LaidBy() : fighter).SetOffSkill(trap->ItemSkillInfo()->SkillId, Pos());
  else if (auto charm = entity.As<ItemSourceSkillEntity>())
    fighter.SetOffSkill(charm->ItemSkillInfo()->SkillId, fighter.Pos());
  else if (fighter.weapon)
    fighter.weapon->Refill();
  // The item is used up whatever its kind was, even if nothing above applied to it.
  match.Remove(*this);
}

// The part that wearing and packing share. When the action ends, the pickup is taken off the
// fighter's list first, then undo reverts what is special to the case, and last the mode is told.
// The mode is told of both changes and can see from owner which one it is.
void Pickup::Hold(Fighter& fighter, Action& action, std::function<void()> undo) {
  owner = &fighter;
  fighter.carried.push_back(this);
  action.onEnd = [this, &fighter, undo](bool) {
    owner = nullptr;
    myFreeTime = match.Now();
    std::erase(fighter.carried, this);
    undo();
    match.mode->PickupOwnerChanged(fighter, *this);
  };
  match.mode->PickupOwnerChanged(fighter, *this);
}

void Pickup::Wear(Fighter& fighter) {
  // Dropping one erases it from fighter.carried through the end callback, so the loop has to go
  // over a copy.
  for (auto* worn : std::vector(fighter.carried))
    if (Displaces(ClassId(), worn)) worn->Drop(BehindHim(fighter));
  auto& accessory = entity.To<AccessoryEntity>();
  int32_t wearing = fighter.StartAction<WearAccessoryActionEntity>([&](auto& it) { it.AccessoryId = Id(); }).Cookie();
  accessory.OwnerId = fighter.Id();
  fighter.self.AccessoryList.push_back(Id());
  fighter.self.AddAccessoryProp(Id(), accessory.AccessoryInfo()->PropDict);
  auto& worn = StartAction<AccessoryWearedActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.WearCookie = wearing;
  });
  // The cookies of the actions that it brings are kept, so that taking it off ends those and no
  // others.
  List<int32_t> gifts = Empty;
  if (auto* list = dynamic_cast<const AccessoryActionListInfo*>(accessory.AccessoryInfo().get()))
    for (int32_t action : list->ActionIds)
      if (auto* gift = fighter.ApplyAction(action, fighter, fighter.Pos())) gifts.push_back(gift->Cookie());
  Hold(fighter, worn, [this, &fighter, &accessory, wearing, gifts] {
    for (int32_t gift : gifts) fighter.EndAction(gift);
    accessory.OwnerId = 0;
    fighter.EndAction(wearing);
    fighter.self.RemoveAccessoryProp(Id());
    fighter.self.AccessoryList.Remove(Id());
  });
}

void Pickup::Pack(Fighter& fighter) {
  int32_t cell = fighter.self.AddToBag(*entity, fighter.self.FindBagIndex(*entity));
  auto& packed = StartAction<InBagActionEntity>([&](auto& it) {
    it.CharacterId = fighter.Id();
    it.BagIndex = cell;
  });
  // Such an item works just by lying in the bag. Its properties are stored under its id and go
  // when it leaves.
  if (auto charm = entity.As<ItemBagPassiveEntity>())
    fighter.self.AddPassiveProp(Id(), charm->ItemPassiveBuffInfo()->PropDict);
  Hold(fighter, packed, [this, &fighter, cell] {
    fighter.self.RemovePassiveProp(Id());
    fighter.self.RemoveInBag(cell, Id());
  });
}

// It is either worn or in the bag, so one of the two endings applies, and Hold's callback does the
// rest.
void Pickup::Drop(Vector3 at) {
  Place(at);
  EndAction(Type::AccessoryWeared, EndInfoHere());
  EndAction(Type::EntityInBag, EndInfoHere());
}

void Pickup::Step() {
  constexpr float kFallTime = 0.7f, kReach = 1;
  if (owner) return Place(owner->Pos());
  // For a moment after it appears or is dropped nobody can take it.
  if (match.SecondsSince(myFreeTime) < kFallTime) return;
  auto item = entity.As<ItemEntity>();
  auto touch = item ? item->ItemInfo()->TouchAction : Type::TouchItem;
  auto gap = [this](auto* fighter) { return Distance(Pos(), fighter->Pos()); };
  std::vector<Fighter*> near;
  for (auto* fighter : match.fighters)
    if (gap(fighter) < kReach && fighter->Can(touch)) near.push_back(fighter);
  std::ranges::sort(near, {}, gap);
  // The nearest comes first, but if he has no use for it the next one gets his chance. After a
  // success it stops, as the pickup may be used up and removed.
  for (auto* fighter : near)
    if (GiveTo(*fighter)) return;
}

float Pickup::Appeal(const Fighter& robot) const {
  if (!CanBeTakenBy(robot) || entity.As<ItemSkillEntity>() || ReplacesWornAccessory(robot, ClassId())) return 0;
  auto buff = entity.As<ItemPassiveBuffEntity>();
  // The less health, the more it is wanted: at 40 percent the score is 22 * 0.5 = 11, at 90
  // percent it is 0, and above that it turns negative.
  if (buff && buff->ItemPassiveBuffInfo()->Hp > 0) return 22 * (0.9f - robot.self.HpPercent());
  return entity.As<ItemEntity>() ? 6 : 16;
}

}  // namespace sim
