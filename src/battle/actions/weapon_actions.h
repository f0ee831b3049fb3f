#pragma once
// Holding a weapon takes two actions: the character's changes what he can do, the weapon's puts it in its place. The
// one that ends first ends the other one, mostly in Release, which comes last at every end.
//
// With `myRestored` an action ran already when this client received its object. EndPose() is where the server leaves
// the weapon, and null if it has told no place. Listeners end with their action.

#include "battle/actions/status_actions.h"
#include "model/weapon_actions.h"

class WeaponAim;

// ---- actions of the character

// The character holds a weapon in his hand, and has its properties.
class ArmWeaponAction : public CharacterAction {
 public:
  ActionRecord<ArmWeaponActionEntity> myArmWeaponActionEntity{this};
  Weak<Weapon> myWeapon;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};

// The character carries a second weapon, which isn't seen.
class SpareWeaponAction : public CharacterAction {
 public:
  ActionRecord<SpareWeaponActionEntity> mySpareWeaponActionEntity{this};
  Weak<Weapon> myWeapon;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
};

// The character aims a weapon of the kind that stands before him meanwhile.
class AimAction : public CharacterAction {
 public:
  ActionRecord<AimActionEntity> myAimActionEntity{this};
  Weak<WeaponAim> myWeapon;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
};

// The base of putting down a weapon and of throwing it.
class WeaponReleaseAction : public TimedAction {
 protected:
  void TurnAndPlayEffect(const Quaternion& rot, int32_t effectId);
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
class PutdownWeaponAction : public WeaponReleaseAction {
  void StartImpl() override;
};

class ThrowWeaponAction : public WeaponReleaseAction {
 public:
  ActionRecord<ThrowWeaponActionEntity> myThrowEntity{this};

 private:
  void StartImpl() override;
};

// The character holds out his empty hands for a weapon that flies by.
class CatchWeaponAction : public TimedAction {
  void StartImpl() override;
};

// The longer a weapon is charged, the more it changes the character's properties.
class WeaponChargeAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<WeaponChargeActionEntity> myChargeEntity{this};
  double myStartTime = 0;
  bool myUpdateEnd = false;
};

class ArrowHookAction : public CharacterAction {};
class CatchBallAction : public CharacterAction {};

// ---- actions of the weapon

// The base of the actions in which the weapon hangs on a bone of its owner. The weapon outlives him.
class WeaponHeldAction : public WeaponAction {
 public:
  Weak<MyCharacter> myCharacter;

 protected:
  void BindToOwner(int32_t characterId);
  void PutOnBone();
  void DropWeapon();
};

// The weapon is in its owner's hand.
class WeaponArmedAction : public WeaponHeldAction {
 public:
  ActionRecord<WeaponArmedActionEntity> myArmedActionEntity{this};
  void Attach();
  void Detach();
  void UpdateWeaponScale(bool smooth);

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  void FollowVisibility();
  void SetArmed(bool armed);  // tells the weapon's animator whether it is held
};

// The weapon is its owner's spare one, and hidden.
class WeaponSparedAction : public WeaponHeldAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  ActionRecord<WeaponSparedActionEntity> mySparedActionEntity{this};
};

// The weapon stands before its owner, who aims it.
class WeaponAimAction : public WeaponAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  void FollowVisibility();
  ActionRecord<WeaponAimActionEntity> myWeaponAimActionEntity{this};
  Weak<MyCharacter> myCharacter;
  Weak<WeaponAim> myAimWeapon;
};

// The weapon covers a character, who walks about under it.
class WeaponCoverAction : public WeaponAction {
  void Release() override;
  ActionRecord<WeaponCoverActionEntity> myWeaponCoverActionEntity{this};
};
class WeaponSpawnAction : public WeaponAction {
  void StartImpl() override;
};
class WeaponTimeBoomAction : public StatusAction {
  void StartImpl() override;
};
class WeaponBelongFactionAction : public WeaponAction {};
class WeaponReboundAction : public WeaponAction {};
