// The part of Fighter for what its player or robot does with the buttons: skills, weapons, and catching a foe. The
// results of type int32_t are error codes, 0 for what has been done. A cookie is the number of one running action, by
// which it is found and ended.

#include "model/action_path.h"
#include "model/formula.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "progression/function_limits.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/game/cast.h"
#include "server/game/fighter.h"
#include "server/game/hero_growth.h"
#include "server/game/mode.h"
#include "server/game/weapon_body.h"

namespace sim {

using Type = MyActionType;

// ---- its buttons

const SkillInfo& Fighter::AttackSkill() const {
  int32_t id = weapon ? weapon->NextSkill() : 0;
  return SkillOf(id > 0 ? id : info.DefSkillId);  // Without a weapon it is the hero's own strike.
}

int32_t Fighter::CastError(const SkillInfo& skill) const {
  // Between two rounds nobody can be hurt, and the anger would be lost.
  if (skill.CostAnger > 0 && match.peace && match.phase == Match::Phase::Playing) return ErrCode::CAN_NOT_OPERATE;
  if (!Can(skill.ActionType)) return ErrCode::ACTION_DISCARD;
  if (self.Anger < skill.NeedAnger) return ErrCode::ANGER_NOT_ENOUGH;
  if (myEnergy < static_cast<float>(skill.CostEnegy)) return ErrCode::ENEGY_NOT_ENOUGH;

  // The cool-down begins when the last use ends. A skill that still runs can't be used, either.
  auto* lastUse = self.LastSkillTimeDict.Find(skill.ClassId);
  if (lastUse && match.SecondsSince(*lastUse) < Formula::CD(self.PropDict, skill.Cd)) return ErrCode::SKILL_CD;
  for (auto& action : self.ActionHandler->Actions) {
    auto cast = action.As<SkillActionEntity>();
    if (cast && cast->SkillClassId == skill.ClassId) return ErrCode::SKILL_CD;
  }
  return 0;
}

// Turns an inexact aim to somebody within reach, if the weapon helps like that and the player wants it.
Aim Fighter::Assist(Aim aim, float reach, const WeaponBody* with) const {
  if (aim.exact || (with && !with->info.AutoAim)) return aim;
  // Robots and monsters always want it. A player has a setting for it, which some weapons ignore.
  bool settingCounts = seat && seat->isRealPlayer && !(with && with->info.IgnoreAutoAimSetting);
  if (settingCounts && !seat->player->AutoAim) return aim;

  constexpr float kBeyondReach = 1;  // metres; he turns to somebody a little farther away, too
  auto* other = Nearest(reach + kBeyondReach, with ? with->info.AutoAimType : AutoAimType::Enemy);
  bool standsInIt = other && Distance(Pos(), other->Pos()) <= 0.01f;  // There is no direction to him.
  if (!other || standsInIt) return aim;
  return {RotationTo(Pos(), other->Pos()), /*exact=*/true, other->Pos()};
}

// What a cure heals is its AttackValue, too.
static bool Hurts(const SkillInfo& skill) {
  auto isCure = [](auto& step) {
    auto hit = step.template As<HitInfo>();
    return hit && hit->HitType == HitType::Cure;
  };
  return skill.AttackValue > 0 && std::ranges::none_of(skill.TriggerList, isCure);
}

Cast& Fighter::StartCast(const SkillInfo& skill, const Aim& wanted, WeaponBody* with) {
  EndAction(Type::Hide);                             // Whoever strikes is seen again.
  if (Hurts(skill)) myLastStrikeTime = match.Now();  // Shields, cures and traps don't give him away.
  Aim aim = skill.AutoAim ? Assist(wanted, skill.MaxRange, with) : wanted;
  // If he had to wait with a skill that he has aimed himself, he may have moved on since.
  if (aim.exact && aim.target && Distance(Pos(), *aim.target) > 0.01f) aim.rot = RotationTo(Pos(), *aim.target);
  Face(aim.rot);

  // The target lies as near and as far as the marks on the ground let the player aim.
  float size = with ? with->Scale() : self.GetFloatProp(PropType::Scale) * self.GetFloatProp(PropType::AimDistScale);
  float nearest = skill.MinAimDist * size;
  float farthest = skill.MaxAimDist * size;
  // Properties of a weapon let him aim farther. They don't change how near he can aim, on the clients either.
  if (with) farthest *= Formula::GetControlDistScale(skill.ClassId, with->Props()).max;
  float distance = aim.target ? Distance(Pos(), *aim.target) : farthest;
  distance = std::clamp(distance, nearest, std::max(nearest, farthest));

  // What is aimed into the castle lands before its wall, on the caster's side.
  Vector3 target = Pos() + Ahead(aim.rot) * distance;
  auto* castle = match.mode->Castle();
  bool isInCastle = castle && Distance(target, castle->Pos()) < castle->info.BodyRange;
  target = isInCastle ? match.ground.Reach(Pos(), target) : match.ground.Nearest(target);

  auto& cast = match.Add<Cast>(*this, skill, target, with);
  cast.Begin();
  // Clients take off both costs by themselves when they hear that the skill has begun.
  self.DecreaseAnger(skill.CostAnger);
  myEnergy -= static_cast<float>(skill.CostEnegy);
  return cast;
}

// Unlike StartCast this leaves out Cast::Begin, since the fighter himself does nothing for the skill.
void Fighter::SetOffSkill(int32_t skillId, Vector3 target, WeaponBody* with) {
  match.Add<Cast>(*this, SkillOf(skillId), target, with);
}

// Does what the attack button stands for now.
int32_t Fighter::Attack(const Aim& aim) {
  // It throws the foe or the useless weapon that it holds.
  if (myCaught || (weapon && weapon->IsSpent())) return ThrowOrPickUp(aim);
  if (auto* hiding = weapon ? weapon->Doing(Type::WeaponCover) : nullptr) {
    // It comes out of the weapon in which it hides. The second of two quick taps mustn't take it out again at once.
    constexpr float kTapTime = 0.4f;  // seconds
    if (match.SecondsSince(hiding->record->RelativeStartTime) >= kTapTime) weapon->EndAction(Type::WeaponCover);
    return 0;
  }
  auto& skill = AttackSkill();
  if (int32_t error = CastError(skill)) return error;
  if (weapon && !weapon->IsReady()) return ErrCode::WEAPON_CANT_SKILL;
  if (weapon) weapon->AdvanceCombo();
  StartCast(skill, aim, weapon);
  return 0;
}

// Whether the attack button only begins to aim. AimedShot fires then. But a foe whom the fighter holds is thrown.
bool Fighter::AttackOnlyAims() const {
  return !myCaught && weapon && weapon->entity.As<WeaponAimEntity>() && !weapon->IsSpent();
}

// Some skills begin when the button is pressed, and go on while it is held. The others begin when it is let go, and so
// does the throw of a foe or of a spent weapon. A gun isn't thrown by the press that has fired its last bullet: that
// one counts as held until the player lets go, so that he can still look for new bullets.
bool Fighter::AttacksWhileHeld() const {
  bool throws = myCaught || (weapon && weapon->IsSpent());
  return !throws && AttackSkill().IsSkillDown;
}

bool Fighter::AttacksOnRelease() const { return !AttackOnlyAims() && !AttacksWhileHeld(); }

// While the attack button is held, drags of it turn the fighter, and his feet don't. Turn takes its direction for an
// exact aim, but after a tap the server may still help.
void Fighter::TurnToAim() {
  Aim aim = myAim;
  Turn(Ahead(aim.rot));
  myAim = aim;
}

int32_t Fighter::PressAttack(const Aim& aim) {
  if (AttackOnlyAims()) return 0;                        // ReleaseAttack begins to aim.
  bool isNewPress = !myHoldsAttackButton || myEarlyTap;  // Clients repeat a refused one while the button is held.
  // A charge that an early tap has begun goes on, and ends when this press does.
  if (isNewPress) myHasAttacked = weapon && weapon->onAttackRelease;
  myHoldsAttackButton = AttacksWhileHeld();
  myEarlyTap.reset();
  myAim = aim;
  if (!myHoldsAttackButton) return 0;
  TurnToAim();
  int32_t error = Attack(aim);  // If it can't yet, Step tries again.
  if (error == 0) myHasAttacked = true;
  return error;
}

// The player lets go of the attack button. `canceled`: he has dragged his finger away, so that nothing happens.
int32_t Fighter::ReleaseAttack(const Aim& aim, bool canceled) {
  if (AttackOnlyAims()) {
    myHoldsAttackButton = false;  // It may have been pressed with another weapon.
    if (canceled) return ErrCode::SKILL_CANCELED;
    if (myWaitingTap) return 0;  // He has tapped "switch", say, and doesn't mean this weapon. Or he taps twice to aim.
    return Tap([this, with = weapon] {
      // It aims with this weapon only, and once.
      if (weapon != with || !AttackOnlyAims() || Doing(Type::Aim)) return 0;
      if (!Can(Type::Aim)) return int32_t{ErrCode::ACTION_DISCARD};
      weapon->StartAiming();
      return 0;
    });
  }
  constexpr float kRetryTime = 0.3f;  // seconds in which Step tries an attack again that came too early
  if (myHoldsAttackButton && !myHasAttacked && !canceled && !myEarlyTap && AttacksWhileHeld()) {
    myEarlyTap = {aim, weapon, match.Now() + ToMilliseconds(kRetryTime)};
    return 0;  // Step calls this again.
  }
  myEarlyTap.reset();
  myAim = aim;
  StopTurn();  // A drag of the button has turned him.

  if (myHoldsAttackButton) {
    myHoldsAttackButton = false;
    if (weapon && weapon->onAttackRelease) {
      auto release = std::exchange(weapon->onAttackRelease, nullptr);
      release(canceled ? nullptr : &aim);
    }
    return 0;
  }
  if (canceled) return ErrCode::SKILL_CANCELED;
  if (!AttacksOnRelease()) return 0;
  int32_t error = Attack(aim);
  if (error != 0) myRetryAttackUntil = match.Now() + ToMilliseconds(kRetryTime);
  return 0;  // The attack has been done, or will be tried again.
}

// The charge has reached its longest time, and goes off although the player still holds the button.
void Fighter::EndCharge() {
  ReleaseAttack({Rot()}, /*canceled=*/false);
  // The player lets go later, which calls ReleaseAttack once more. With empty hands, as after the kick of a ball, that
  // would be a punch, unless the button counts as held until then. With a weapon in his hands it mustn't count so:
  // Step would charge the weapon anew at once. There the late call does nothing, see AttacksOnRelease.
  myHoldsAttackButton = !weapon;
}

int32_t Fighter::AimedShot(const Aim& aim) {
  if (!Doing(Type::Aim)) return ErrCode::NOT_IN_AIM_ACTION;
  auto& shot = SkillOf(weapon->entity.To<WeaponAimEntity>().AimInfo()->AimSkillId);
  if (!weapon->IsReady()) return ErrCode::SKILL_CD;
  if (int32_t error = CastError(shot)) return error;
  StartCast(shot, aim, weapon);
  return 0;
}

int32_t Fighter::UseSkill(int32_t slot, const Aim& aim) {
  int32_t id = SkillIn(slot);
  if (id <= 0) return ErrCode::CHARACTER_SKILL_NOT_EXISTS;
  if (int32_t error = CastError(SkillOf(id))) return error;
  StartCast(SkillOf(id), aim);
  return 0;
}

bool Fighter::StrikesOrThrows() const {
  auto isBlow = [](auto& action) { return bool(action.template As<SkillActionEntity>()); };
  return Doing(Type::Throw) || std::ranges::any_of(self.ActionHandler->Actions, isBlow);
}

int32_t Fighter::Tap(std::function<int32_t()> use) {
  constexpr float kLongestWait = 0.6f;    // seconds; nearly all blows are shorter
  constexpr float kLongestFlight = 1.2f;  // of a part of the weapon, such as a fist, until it is back
  myWaitingTap.reset();
  myRetryAttackUntil = 0;  // An attack that still waits is forgotten, as this tap came later.
  int32_t error = use();
  bool isPartAway = weapon && !weapon->IsWhole();
  if (error != ErrCode::ACTION_DISCARD || !(isPartAway || StrikesOrThrows())) return error;
  myWaitingTap = {std::move(use), match.Now() + ToMilliseconds(isPartAway ? kLongestFlight : kLongestWait)};
  return 0;  // Step tries it again.
}

int32_t Fighter::ThrowOrPickUp(const Aim& aim) {
  if (!Can(Type::Throw)) return ErrCode::ACTION_DISCARD;
  if (myCaught) {
    ThrowCaught(aim.rot);
    return 0;
  }
  if (!weapon) {
    int32_t error = PickUp();
    if (error == 0) myPickUpTime = match.Now();  // for HasJustPickedUpOrStoppedAiming
    return error;
  }

  if (!weapon->caught.empty()) {  // A net throws the weapons that it has caught, before it is thrown itself.
    auto& caughtWeapon = *weapon->caught.back();
    caughtWeapon.lastOwner = this;
    caughtWeapon.EndAction(Type::Catched, caughtWeapon.EndInfoHere());  // This also takes it out of `caught`.
    caughtWeapon.Throw(aim);
    return 0;
  }
  if (!weapon->IsWhole()) return ErrCode::ACTION_DISCARD;
  EndAction(Type::Hide);  // Whoever throws is seen again.
  weapon->Throw(weapon->info.ThrowInfo.AutoAim ? Assist(aim, weapon->ThrowDist(), weapon) : aim);
  return 0;
}

// This also ends the action that its weapon has for the aim, see WeaponBody::StartAiming.
void Fighter::StopAiming() {
  if (!Doing(Type::Aim)) return;
  EndAction(Type::Aim);
  myStopAimingTime = match.Now();
}

bool Fighter::HasJustPickedUpOrStoppedAiming() const {
  constexpr float kGrace = 0.4f;  // seconds
  int32_t lastTime = std::max(myPickUpTime, myStopAimingTime);
  return lastTime > 0 && match.SecondsSince(lastTime) < kGrace;
}

// Takes up the nearest weapon on the ground, or else a foe.
int32_t Fighter::PickUp() {
  constexpr float kArmLength = 0.6f;  // metres, added to the hero's own range
  WeaponBody* nearest = nullptr;
  float within = info.PickRange * Formula::PICK_RANGE_SCALE(self.PropDict) + kArmLength;
  for (auto* arm : match.All<WeaponBody>()) {
    float gap = Distance(Pos(), arm->Pos());
    if (!arm->CanBeTakenBy(*this) || gap >= within) continue;
    nearest = arm;
    within = gap;
  }
  if (!nearest || !info.CanPickWeapon) return PickUpFoe();
  ShowAction(New<PickActionEntity>());
  nearest->GiveTo(*this, /*picked=*/true);
  return 0;
}

// Catches the nearest foe. The error code speaks of weapons, as the player's button is for both.
int32_t Fighter::PickUpFoe() {
  auto* other = info.CanPickCharacter && !match.peace
                    ? NearestFoe(info.CatchCharacterRange * Formula::CATCH_RANGE_SCALE(self.PropDict))
                    : nullptr;
  return other ? CatchByHand(*other) : ErrCode::NO_PICKABLE_WEAPON;
}

int32_t Fighter::CatchByHand(Fighter& other) {
  constexpr int32_t kCatchEnergy = 3000;  // A hero has some 10000 at most.
  if (myEnergy < kCatchEnergy) return ErrCode::ENEGY_NOT_ENOUGH;
  bool hasCaughtBefore = myCatchTime > 0;
  if (hasCaughtBefore && match.SecondsSince(myCatchTime) < Formula::CATCH_CD(self.PropDict)) return ErrCode::SKILL_CD;
  if (int32_t error = Catch(other)) return error;

  myEnergy -= kCatchEnergy;
  match.Announce<CostEnergyMsg>(MsgType::GAME_COST_ENERGY, [&](auto& msg) {
    msg.CharacterId = Id();
    msg.CostEnergy = kCatchEnergy;
  });
  return 0;
}

bool Fighter::CanCarryTwo() const {
  if (!info.CanSpareWeapon) return false;
  if (!seat || !seat->isRealPlayer) return true;
  // A newcomer doesn't have the button yet that exchanges the two, so he couldn't reach the one on his back.
  return !FunctionLimitManager::IsSwitchLimit(&match.service.server->GetPlayer(seat->Id()));
}

int32_t Fighter::SwitchWeapons() {
  if (!weapon && !spareWeapon) return ErrCode::CHARACTER_NOT_HAS_WEAPON;
  if (!Can(Type::Pick) || (weapon && !weapon->IsWhole())) return ErrCode::ACTION_DISCARD;
  if (!CanCarryTwo() || (weapon && weapon->IsBall())) return ErrCode::CHARACTER_CANNOT_SPARE_WEAPON;
  myHoldsAttackButton = false;
  ShowAction(New<SwitchActionEntity>());
  auto* fromHand = weapon;
  auto* fromBack = spareWeapon;
  // The one on his back comes off first, as Stow would drop it to make room.
  if (fromBack) fromBack->LeaveOwner();
  if (fromHand) fromHand->Stow(*this);
  if (fromBack) fromBack->GiveTo(*this, /*picked=*/false);
  return 0;
}

void Fighter::TakeOwnWeaponBack() {
  constexpr float kTryEvery = 0.1f;  // seconds
  if (!Alive() || weapon || !spareWeapon) return;
  if (SwitchWeapons() == ErrCode::ACTION_DISCARD) match.After(kTryEvery, [this] { TakeOwnWeaponBack(); });
}

int32_t Fighter::PickSpare(WeaponBody& arm) {
  if (!arm.CanBeTakenBy(*this) || arm.IsBall()) return ErrCode::WEAPON_CANT_PICK;
  if (!CanCarryTwo()) return ErrCode::CHARACTER_CANNOT_SPARE_WEAPON;
  if (!Can(Type::Pick)) return ErrCode::ACTION_DISCARD;
  arm.Stow(*this);
  return 0;
}

// ---- catching a foe and throwing him

int32_t Fighter::Catch(Fighter& other, WeaponBody* net) {
  if (!other.Alive() || !other.info.CanBePicked || !other.CanBeMoved() || other.Evades() || myCaught)
    return ErrCode::CHARACTER_CANNOT_BE_PICKED;
  EndAction(Type::Hide);  // Whoever catches somebody is seen again.

  constexpr float kHoldTime = 1.6f;  // seconds
  // The fighter's properties can make it last longer. The factor only counts for stuns and knock-downs.
  float holdTime = Formula::GetTime(PropsOf(*this, net), net ? Type::WeaponCatchCharacter : Type::CatchCharacter,
                                    kHoldTime, /*stunWeakFactor=*/1);
  // Clients end the grip after this time by themselves. It is a second longer, so that the throw always comes first.
  float actionTime = holdTime + 1;

  // One action (`holding`) runs on the holder, which is the net or this fighter, and one (`beingHeld`) on the foe. Each
  // ends the other.
  Body& holder = net ? static_cast<Body&>(*net) : *this;
  Action* holding = nullptr;
  if (net)
    holding =
        &net->StartAction<WeaponCatchActionEntity>([&](auto& it) { it.CatchedEntityId = other.Id(); }, actionTime);
  else
    holding =
        &StartAction<CatchCharacterActionEntity>([&](auto& it) { it.CatchedCharacterId = other.Id(); }, actionTime);
  int32_t holdingCookie = holding->Cookie();
  holding->onStep = [this, holdTime](float seconds) {
    if (seconds < holdTime) return kGoesOn;
    if (Can(Type::Throw)) ThrowCaught(Rot());  // Otherwise the foe only comes free.
    return kDone;
  };
  holding->onEnd = [this, &other](bool) {
    myCaught = nullptr;
    myCatchTime = match.Now();  // From now on the next catch has to cool down.
    other.EndAction(Type::Catched, other.EndInfoHere());
  };
  myCaught = &other;
  myRetryAttackUntil = 0;  // A punch that came too early mustn't throw him, nor a throw of what he held before.
  myWaitingTap.reset();

  Action* beingHeld = nullptr;
  if (net) {
    beingHeld = &other.StartAction<CatchedByWeaponActionEntity>([&](auto& it) {
      it.CatchWeaponId = net->Id();
      it.CatchCookie = holdingCookie;
    });
  } else {
    beingHeld = &other.StartAction<CatchedActionEntity>([&](auto& it) {
      it.CatchCharacterId = Id();
      it.CatchCookie = holdingCookie;
    });
  }
  beingHeld->onStep = [this, &other](float) {
    other.Place(Pos());
    return kGoesOn;
  };
  beingHeld->onEnd = [&holder, holdingCookie](bool) { holder.EndAction(holdingCookie); };
  match.mode->FighterAttacked(other);  // A grip counts as an attack, too.
  return 0;
}

// Whoever is thrown is hurt where he lands, and so are his own friends there.
void Fighter::ThrowCaught(Quaternion rot) {
  constexpr float kThrowTime = 0.3f;  // seconds
  auto& other = *myCaught;            // The end of his action Catched, below, sets myCaught to null.
  // A net throws with its own skill, but only tells it while it holds him.
  bool isInNet = weapon && weapon->Doing(Type::WeaponCatchCharacter);
  int32_t skillId = isInNet ? weapon->self.GetThrowSkillId() : info.ThrowCharacterSkillId;
  Face(rot);
  StartAction<ThrowCharacterActionEntity>([&](auto& it) { it.Rot = rot; }, kThrowTime);
  other.EndAction(Type::Catched, other.EndInfoHere());

  float length = Formula::THROW_DIST(self.PropDict, info.ThrowCharacterLength);
  auto flight = Filled<LinearFlyActionEntity>([&](auto& it) {
    it.Pos = Pos();
    it.Rot = rot;
    it.Speed = info.ThrowCharacterSpeed;
    it.TrackAnim = "leap";
    it.Length = Distance(Pos(), match.ground.Reach(Pos(), Pos() + Ahead(rot) * length));  // up to a wall
  });
  other.Place(Pos());
  other.Face(rot);  // Clients turn him along the flight.
  auto& fly = other.StartAction(flight);
  other.MoveAlongPath(fly, [flight](float seconds) { return PoseAt(*flight, seconds); });
  fly.onEnd = [this, &other, skillId, from = Pos()](bool broken) {
    if (broken) return;  // Something has stopped him in the air, so he doesn't land.
    Blow landing{*this, SkillOf(skillId), info.ThrowCharacterHitIndex, from};
    Strike(landing, other.Pos(), other.Rot());
  };
}

}  // namespace sim
