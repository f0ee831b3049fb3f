#include "server/game/gear.h"

#include "model/action_path.h"
#include "model/formula.h"
#include "model/item_actions.h"
#include "model/item_entities.h"
#include "model/object_actions.h"
#include "model/weapon_actions.h"
#include "protocol/const.h"
#include "server/game/cast.h"
#include "server/game/mode.h"

namespace sim {

using Type = MyActionType;

// ---- weapons

Arm::Arm(Match& match, int32_t classId, Vector3 pos, Quaternion rot) : BodyOf(match, classId, pos, rot) {
  Formula::CALC_WEAPON_PROP(self);
  self.Quality = info.Quality;
  Lay(pos);
  if (auto gun = entity.As<WeaponWithBulletEntity>()) {
    gun->Bullet = Formula::FLOAT_SCALE;
    gun->Clip = gun->BulletInfo()->Clip > 0 ? Formula::FLOAT_SCALE : 0;
    gun->ReloadCd = gun->BulletInfo()->ReloadCd;
  }
  if (auto charged = entity.As<WeaponChargeEntity>()) charged->Enegy = charged->ChargeInfo()->MaxEnegy;
  if (auto shield = entity.As<WeaponShieldEntity>()) shield->ShieldQuality = shield->ShieldInfo()->ShieldQuality;
}

bool Arm::IsSpent() const {
  auto gun = entity.As<WeaponWithBulletEntity>();
  return self.GetSkillId() <= 0 || (gun && gun->Bullet == 0 && gun->Clip == 0);
}

bool Arm::IsWhole() const { return !Doing(Type::WeaponPartFly) && !Doing(Type::WeaponPartBack); }

bool Arm::IsReady() const {
  if (!IsWhole() || match.Since(self.RelativeLastSkillTime) < self.Cd) return false;
  if (auto gun = entity.As<WeaponWithBulletEntity>()) return gun->Bullet > 0;
  auto charged = entity.As<WeaponChargeEntity>();
  return !charged || Energy() >= charged->ChargeInfo()->SkillEnegy;
}

const WeaponComboSkillInfo* Arm::NextOfCombo() const {
  auto* kind = dynamic_cast<const WeaponComboInfo*>(&info);
  auto* next = kind && myCombo < kind->ComboSkill.size() ? &kind->ComboSkill[myCombo] : nullptr;
  return next && match.Since(self.RelativeLastSkillTime) < next->Time ? next : nullptr;
}

int32_t Arm::NextSkill() const { return NextOfCombo() ? NextOfCombo()->SkillId : self.GetSkillId(); }
void Arm::Strikes() { myCombo = NextOfCombo() ? myCombo + 1 : 0; }

void Arm::GiveTo(Fighter& fighter, bool picked) {
  Release();
  if (auto* held = fighter.weapon) {
    if (!fighter.spare && fighter.info.CanSpareWeapon && !held->IsBall())
      held->Stow(fighter);
    else
      held->Drop(match.Around(fighter.Pos(), 1));
  }
  End(Type::WeaponFly);
  owner = lastOwner = &fighter, fighter.weapon = this;
  int32_t holding =
      fighter.Do<ArmWeaponActionEntity>([&](auto& it) { it.WeaponId = Id(), it.IsPick = picked; }).Cookie();
  self.UnloadKits();
  Formula::CALC_WEAPON_PROP(self);
  if (fighter.seat) self.LoadKits(fighter.seat->player->WeaponKits.Get(ClassId()));
  fighter.self.Weapon = Id();
  fighter.self.SetWeaponProp(self.PropDict);
  auto& armed =
      Do<WeaponArmedActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(), it.ArmWeaponActionCookie = holding; });
  armed.ended = [this, &fighter, holding](bool) {
    if (release) std::exchange(release, nullptr)(nullptr);
    EndAll();
    owner = nullptr, fighter.weapon = nullptr, fighter.self.Weapon = -1;
    myFreeTime = match.Now();
    fighter.End(holding);
    fighter.self.RemoveWeaponProp();
  };
  if (picked && fighter.seat && !IsBall()) fighter.seat->data->RecordWeaponPick(ClassId());
}

void Arm::Stow(Fighter& fighter) {
  Release();
  if (fighter.spare) fighter.spare->Drop(match.Around(fighter.Pos(), 1));
  owner = lastOwner = &fighter, fighter.spare = this, fighter.self.SpareWeapon = Id();
  int32_t carrying = fighter.Do<SpareWeaponActionEntity>([&](auto& it) { it.WeaponId = Id(); }).Cookie();
  auto& spared = Do<WeaponSparedActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); });
  spared.ended = [this, &fighter, carrying](bool) {
    owner = nullptr, fighter.spare = nullptr, fighter.self.SpareWeapon = -1;
    myFreeTime = match.Now();
    fighter.End(carrying);
  };
}

void Arm::Release() {
  End(Type::WeaponArmed, Here());
  End(Type::WeaponSpared, Here());
}

void Arm::Lay(Vector3 at) {
  Place(match.ground.Nearest(at) + info.GroundOffset);
  Face(Facing(Ahead(Rot())) * Quaternion::Euler(info.GroundRotation));
}

void Arm::Drop(Vector3 at) {
  Lay(at);
  Release();
}

void Arm::Throw(const Aim& aim, float lob) {
  constexpr float kThrowTime = 0.3f;
  auto& thrower = *owner;
  thrower.Face(aim.rot);
  thrower.Do<ThrowWeaponActionEntity>(
      [&](auto& it) { it.Pos = thrower.Pos(), it.Rot = aim.rot, it.ThrowAnimation = info.ThrowInfo.ThrowAnimation; },
      kThrowTime);
  Place(thrower.Pos());
  if (lob > 0) return Lob(thrower, aim.rot, lob);
  Fly(thrower, aim.rot, Formula::THROW_DIST(thrower.self.PropDict, info.ThrowInfo.Dist), false);
}

void Arm::Lob(Fighter& kicker, Quaternion rot, float length) {
  constexpr float kSpeed = 13;
  Vector3 from = kicker.Pos();
  auto flight = Filled<WeaponFlyActionEntity>([&](auto& it) {
    it.SourceEntityId = kicker.Id(), it.TrackName = "football2", it.TrackLength = Const::STANDARD_TRACK_LENGTH;
    it.StartPos = from + info.GroundOffset, it.Rot = rot, it.StartRot = Quaternion::Identity();
    it.Dist = std::max(1.f, Distance(from, match.ground.Reach(from, from + Ahead(rot) * length)));
    it.Speed = kSpeed, it.Duration = it.Dist / kSpeed, it.RotSpeed = info.ThrowInfo.RotSpeed;
  });
  Do(flight).step = [this, flight](float seconds) {
    auto pose = PoseAt(*flight, seconds, 0);
    Place(pose.pos);
    if (pose.over) Lay(pose.pos), End(flight->Cookie, false, Here());
    return pose.over;
  };
}

// It ends at a wall, or at the first foe unless it goes through. One that returns then flies back to the thrower.
void Arm::Fly(Fighter& thrower, Quaternion rot, float length, bool back) {
  auto& how = info.ThrowInfo;
  bool returns = !back && (how.ReboundActionId > 0 || self.IsThrowReturnBack());
  Vector3 from = match.ground.Nearest(Pos());
  float braking = back || returns ? 0 : how.BrakingDist;
  float way = back ? length : Distance(from, match.ground.Reach(from, from + Ahead(rot) * (length + braking)));
  auto flight = Filled<WeaponFlyActionEntity>([&](auto& it) {
    it.SourceEntityId = thrower.Id(), it.TargetId = back ? thrower.Id() : 0;
    it.StartPos = from + Vector3{0, how.Offset.y, 0}, it.Rot = rot, it.StartRot = Quaternion::Euler(how.Rotation);
    it.Speed = Formula::THROW_SPEED(thrower.self.PropDict, how.Speed), it.RotSpeed = how.RotSpeed;
    it.BrakingDist = std::min(braking, way / 2), it.BrakingSpeedRate = how.BrakingSpeedRate;
    it.Dist = way - it.BrakingDist, it.Duration = way / it.Speed;
    it.Cost = back ? 0 : how.Cost;
  });
  auto& fly = Do(flight);
  fly.ended = [this, flight](bool) { self.Quality -= flight->Cost, myFreeTime = match.Now(); };
  fly.step = [=, this, &how, &thrower, struck = std::vector<Body*>()](float seconds) mutable {
    if (back) flight->Rot = FaceTo(from, thrower.Pos());
    auto pose = PoseAt(*flight, seconds, how.Offset.y);
    Place(pose.pos), Face(rot);
    bool hit = false;
    if (int32_t skill = self.GetThrowSkillId(); skill > 0)
      hit = !Strike({thrower, SkillOf(skill), 0, from, 0, ClassId()}, pose.pos, rot, &struck).empty();
    bool home = back && Distance(from, pose.pos) >= Distance(from, thrower.Pos()) - thrower.info.PickRange;
    if (!Running(flight->Cookie) || !(pose.over || home || (hit && !back && !how.Penetrate))) return false;

    Lay(pose.pos);
    End(flight->Cookie, false, Here());
    if (!IsBall() && (self.Quality <= 0 || IsSpent()))
      Break(thrower);
    else if (returns && thrower.Alive())
      Fly(thrower, FaceTo(Pos(), thrower.Pos()), 2 * length, true);
    else if (home && thrower.Alive() && !thrower.weapon &&
             (thrower.Doing(Type::Throw) || thrower.Can(Type::CatchWeapon)))
      GiveTo(thrower, false);
    return true;
  };
}

void Arm::Break(Fighter& thrower) {
  if (int32_t skill = self.GetBrokenSkillId(); skill > 0) thrower.SetOff(skill, Flat(Pos()));
  match.Remove(*this);
}

Action& Arm::Cover(const Ref<CoveredActionEntity>& hiding) {
  auto& fighter = *owner;
  hiding->WeaponId = Id();
  auto& covered = fighter.Do(hiding);
  fighter.self.AddActionProp(hiding->Cookie, {{PropType::Speed, fighter.info.CoveredSpeed}});
  covered.ended = [this, &fighter, hiding](bool) {
    fighter.self.RemoveActionProp(hiding->Cookie), End(Type::WeaponCover);
  };
  Do<WeaponCoverActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); }).ended = [&fighter](bool) {
    fighter.End(Type::Covered);
  };
  return covered;
}

void Arm::Shoulder() {
  auto& fighter = *owner;
  fighter.Do<AimActionEntity>([&](auto& it) { it.WeaponId = Id(); }).ended = [this](bool) { End(Type::WeaponAim); };
  Do<WeaponAimActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(); }).ended = [&fighter](bool) {
    fighter.End(Type::Aim);
  };
}

void Arm::Cool(float seconds) {
  if (seconds < self.Cd - match.Since(self.RelativeLastSkillTime) || seconds <= 0) return;
  self.RelativeLastSkillTime = match.Now();
  self.Cd = seconds;
}

void Arm::SetBullets(int32_t clip, int32_t bullet) {
  auto& gun = entity.To<WeaponWithBulletEntity>();
  gun.Clip = clip, gun.Bullet = bullet;
  match.Tell<WeaponBulletMsg>(MsgType::GAME_SET_BULLET,
                              [&](auto& msg) { msg.WeaponId = Id(), msg.Clip = clip, msg.Bullet = bullet; });
}

void Arm::Fire(int32_t bullets) {
  auto& gun = entity.To<WeaponWithBulletEntity>();
  auto props = Formula::MergeKitProp(lastOwner->self.PropDict, self.KitPropDict);
  SetBullets(gun.Clip, Formula::BULLET_COST(bullets, gun.Bullet, gun.BulletInfo()->Bullet, props));
  if (gun.Bullet > 0 || gun.Clip == 0) return;
  Cool(gun.ReloadCd);
  match.After(gun.ReloadCd, [this, &gun] {
    if (!gone && gun.Bullet == 0)
      SetBullets(Formula::CLIP_COST(1, gun.Clip, gun.BulletInfo()->Clip), Formula::FLOAT_SCALE);
  });
}

bool Arm::Refill() {
  auto gun = entity.As<WeaponWithBulletEntity>();
  if (gun) SetBullets(gun->BulletInfo()->Clip > 0 ? Formula::FLOAT_SCALE : 0, Formula::FLOAT_SCALE);
  return bool(gun);
}

int32_t Arm::Energy() const {
  auto& charged = entity.To<WeaponChargeEntity>();
  auto& kind = *charged.ChargeInfo();
  float part = std::min(1.f, match.Since(charged.RelativeEnegyUpdateTime) / kind.EnegyRecoverTime);
  return std::min(kind.MaxEnegy, charged.Enegy + static_cast<int32_t>(part * static_cast<float>(kind.MaxEnegy)));
}

void Arm::Discharge() {
  auto& charged = entity.To<WeaponChargeEntity>();
  charged.Enegy = std::max(0, Energy() - charged.ChargeInfo()->SkillEnegy);
  charged.RelativeEnegyUpdateTime = match.Now();
  match.Tell<WeaponEnegyMsg>(MsgType::GAME_WEAPON_ENEGY,
                             [&](auto& msg) { msg.WeaponId = Id(), msg.Enegy = charged.Enegy; });
}

// A shield takes what comes from ahead while its owner's hands are free, until it breaks for a while.
bool Arm::Blocks(Vector3 from, int32_t damage) {
  constexpr float kAhead = 0.35f;
  auto shield = entity.As<WeaponShieldEntity>();
  if (!shield || !IsReady() || !owner->Can(Type::MovableSkill)) return false;
  if (Vector3::Dot(Ahead(owner->Rot()), Towards(owner->Pos(), from)) < kAhead) return false;
  auto& kind = *shield->ShieldInfo();
  auto mended = static_cast<float>(kind.RepairSpeedPerSecond) * match.Since(shield->RelativeLastDamageTime);
  int32_t left =
      std::max(0, std::min(kind.ShieldQuality, shield->ShieldQuality + static_cast<int32_t>(mended)) - damage);
  shield->ShieldQuality = left > 0 ? left : kind.ShieldQuality;
  shield->RelativeLastDamageTime = match.Now();
  float pause = left > 0 ? 0 : kind.BrokenCD;
  Cool(pause);
  match.Tell<BreakShieldMsg>(MsgType::GAME_BREAK_SHIELD,
                             [&](auto& msg) { msg.WeaponId = Id(), msg.Quality = left, msg.CD = pause; });
  return true;
}

void Arm::Step() {
  if (owner) Place(owner->Pos());
  Body::Step();
  float life = info.DestroyTime * match.info.WeaponDestroyTimeFactor;
  if (myFreeTime >= 0 && life > 0 && Lies() && match.Since(myFreeTime) > life) match.Remove(*this);
}

float Arm::Appeal(const Fighter& robot) const {
  return Lies() && !robot.weapon && robot.info.CanPickWeapon && !IsSpent() ? 14 : 0;
}

// ---- items and accessories

Pickup::Pickup(Match& match, int32_t classId, Vector3 pos, Quaternion rot)
    : Body(match, classId, pos, rot), myFreeTime(match.Now()) {
  if (auto item = entity.As<ItemEntity>()) item->Amount = item->ItemInfo()->Amount;
  if (auto belt = entity.As<AccessoryBulletEntity>()) belt->Count = belt->AccessoryBulletInfo()->Count;
}

bool Pickup::IsFor(const Fighter& fighter) const {
  if (owner || fixed || !fighter.seat || fighter.Radius() <= 0 || !match.mode->MayTake(fighter, *this)) return false;
  auto item = entity.As<ItemEntity>();
  if (!item) return !fighter.self.IsAccessoryDiscard(ClassId());
  if (item->ItemInfo()->InBag) return match.info.HasBag && fighter.self.FindBagIndex(*entity) >= 0;
  return !entity.As<ItemBulletEntity>() || (fighter.weapon && fighter.weapon->entity.As<WeaponWithBulletEntity>());
}

bool Pickup::GiveTo(Fighter& fighter) {
  if (!IsFor(fighter)) return false;
  if (auto item = entity.As<ItemEntity>())
    item->ItemInfo()->InBag ? Pack(fighter) : Use(fighter);
  else
    Wear(fighter);
  return true;
}

void Pickup::Use(Fighter& fighter) {
  match.Tell<TouchItemMsg>(MsgType::GAME_TOUCH_ITEM,
                           [&](auto& msg) { msg.CharacterId = fighter.Id(), msg.ItemId = Id(); });
  if (auto buff = entity.As<ItemPassiveBuffEntity>())
    fighter.Gain([&kind = *buff->ItemPassiveBuffInfo()](auto& gain) {
      gain.Hp = kind.Hp, gain.Exp = kind.Exp, gain.Money = kind.Money, gain.Level = kind.Level;
      gain.Anger = kind.Anger, gain.HpToExp = kind.HpToExp, gain.Props = kind.PropDict;
      gain.UseGlobalEffect = kind.UseGlobalEffect, gain.EffectTrigger = kind.EffectTrigger;
    });
  else if (auto gift = entity.As<ItemActionEntity>())
    for (int32_t action : gift->ItemActionInfo()->ActionList) fighter.Suffer(action, fighter, Pos());
  else if (auto potion = entity.As<ItemBagActionEntity>())
    fighter.Suffer(potion->BagActionInfo()->ActionId, fighter, Pos());
  else if (auto trap = entity.As<ItemSkillEntity>())
    fighter.SetOff(trap->ItemSkillInfo()->SkillId, Pos());
  else if (auto charm = entity.As<ItemSourceSkillEntity>())
    fighter.SetOff(charm->ItemSkillInfo()->SkillId, fighter.Pos());
  else if (fighter.weapon)
    fighter.weapon->Refill();
  match.Remove(*this);
}

void Pickup::Hold(Fighter& fighter, Action& action, std::function<void()> undo) {
  owner = &fighter;
  fighter.carried.push_back(this);
  action.ended = [this, &fighter, undo](bool) {
    owner = nullptr, myFreeTime = match.Now();
    std::erase(fighter.carried, this);
    undo();
    match.mode->Carries(fighter, *this);
  };
  match.mode->Carries(fighter, *this);
}

void Pickup::Wear(Fighter& fighter) {
  auto& accessory = entity.To<AccessoryEntity>();
  int32_t wearing = fighter.Do<WearAccessoryActionEntity>([&](auto& it) { it.AccessoryId = Id(); }).Cookie();
  accessory.OwnerId = fighter.Id();
  fighter.self.AccessoryList.push_back(Id());
  fighter.self.AddAccessoryProp(Id(), accessory.AccessoryInfo()->PropDict);
  auto& worn =
      Do<AccessoryWearedActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(), it.WearCookie = wearing; });
  Hold(fighter, worn, [this, &fighter, &accessory, wearing] {
    accessory.OwnerId = 0;
    fighter.End(wearing);
    fighter.self.RemoveAccessoryProp(Id());
    fighter.self.AccessoryList.Remove(Id());
  });
}

void Pickup::Pack(Fighter& fighter) {
  int32_t cell = fighter.self.AddToBag(*entity, fighter.self.FindBagIndex(*entity));
  auto& packed = Do<InBagActionEntity>([&](auto& it) { it.CharacterId = fighter.Id(), it.BagIndex = cell; });
  if (auto charm = entity.As<ItemBagPassiveEntity>())
    fighter.self.AddPassiveProp(Id(), charm->ItemPassiveBuffInfo()->PropDict);
  Hold(fighter, packed, [this, &fighter, cell] {
    fighter.self.RemovePassiveProp(Id());
    fighter.self.RemoveInBag(cell, Id());
  });
}

void Pickup::Drop(Vector3 at) {
  Place(at);
  End(Type::AccessoryWeared, Here());
  End(Type::EntityInBag, Here());
}

void Pickup::Step() {
  constexpr float kFallTime = 0.7f, kReach = 1;
  if (owner) return Place(owner->Pos());
  if (match.Since(myFreeTime) < kFallTime) return;
  for (auto* fighter : match.fighters)
    if (Distance(Pos(), fighter->Pos()) < kReach && GiveTo(*fighter)) return;
}

float Pickup::Appeal(const Fighter& robot) const {
  if (!IsFor(robot) || entity.As<ItemSkillEntity>()) return 0;
  auto buff = entity.As<ItemPassiveBuffEntity>();
  if (buff && buff->ItemPassiveBuffInfo()->Hp > 0) return 22 * (0.9f - robot.self.HpPercent());
  return entity.As<ItemEntity>() ? 6 : 16;
}

}  // namespace sim
