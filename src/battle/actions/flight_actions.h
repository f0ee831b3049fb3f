#pragma once
// Thrown weapons, the parts that fly off weapons and characters, and whom they catch. "Catched" is how the server's
// records spell it.
//
// At its end an action gets EndImpl, or ClearOnDestroy if its object leaves the match, and then Release. EndPose() is
// where the server leaves the object, and null if it has told no place. Listeners end with their action.

#include "battle/actions/base_action.h"
#include "model/action_path.h"
#include "model/character_actions.h"
#include "model/object_actions.h"
#include "model/weapon_actions.h"

// ---- whole weapons

// The weapon has been thrown. It flies straight ahead or towards its target, and may slide on when it has landed.
class WeaponFlyAction : public WeaponAction, public IPositionAction {
 public:
  ActionRecord<WeaponFlyActionEntity> myWeaponFlyEntity{this};
  Event<WeaponFlyAction&> OnLand;  // once
  bool IsLand = false;
  Vector3 myDir;     // of the flight; changes while the target moves
  Quaternion myRot;  // the same as a rotation

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void UpdatePos(const Vector3& transferPos, const Ref<ActionEntity>& record) override;
  PathPose CalcPos(float time);
  Weak<MyGameObject> myTarget;  // the weapon flies towards it; null: straight ahead
  float myHeight = 0;           // world units from the ground to where the flight starts
};

// The weapon has caught a character or another weapon.
class WeaponCatchAction : public TimedAction {
 public:
  ActionRecord<WeaponCatchActionEntity> myCatchEntity{this};
  MyGameObject* GetCatchedObject() const;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void SetHolding(bool holding);
  bool myHoldsCharacter = false;
};

// The weapon hops from somebody to the place where it will lie.
class WeaponDropAction : public TimedAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<WeaponDropActionEntity> myWeaponDropActionEntity{this};
  Pose myPlace;  // pose in which the weapon lies after the flight
};

// A weapon has caught this character or weapon, and carries it in its catch slot. A caught weapon isn't seen there.
class CatchedByWeaponAction : public CharacterAction, public IPositionAction {
 public:
  ActionRecord<CatchedByWeaponActionEntity> myCatchedEntity{this};

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void Release() override;
  void UpdatePos(const Vector3&, const Ref<ActionEntity>&) override { LateUpdateImpl(); }
  void LateUpdateImpl();
  void MyWeaponEntity_OnScaleUpdated();
  Weak<Weapon> myWeapon;       // the caught weapon; null if a character was caught
  Weak<Weapon> myCatchWeapon;  // the weapon that has caught it
  Weak<MyCharacter> myCatchWeaponOwner;
};

// ---- parts

// The base of the actions in which a part of the weapon flies by itself. The kind says where.
class WeaponPartAction : public WeaponAction, public IWeaponPartPosAction {
 protected:
  void DetachPart(int32_t effectId);
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  Weak<Node> myFlyPart;
};

// The part flies away from the weapon, straight or on the track that its record names.
class WeaponPartFlyAction : public WeaponPartAction {
 public:
  Vector3 GetPartPos() override;
  Quaternion GetPartRot() override { return myRot; }

 protected:
  void StartImpl() override;
  ActionRecord<WeaponPartFlyActionEntity> myFlyActionEntity{this};

 private:
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  Quaternion myRot = Quaternion::Identity();
};

// The part flies at a character, and turns to him wherever he goes.
class WeaponPartFlyTraceAction : public WeaponPartFlyAction {
 public:
  Vector3 GetPartPos() override;
  Quaternion GetPartRot() override { return myFlyActionEntity->Rot; }

 private:
  void StartImpl() override;
  Weak<MyCharacter> myTraceCharacter;
};

// The base of kinds that reckon the place and the rotation of the part together.
class PosedWeaponPartAction : public WeaponPartAction {
 public:
  Vector3 GetPartPos() override { return CalcPos().pos; }
  Quaternion GetPartRot() override { return CalcPos().rot; }

 private:
  virtual PathPose CalcPos() const = 0;
};

// The part flies to a character and stays above him, to cure him.
class WeaponPartStayAction : public PosedWeaponPartAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool, BaseAction*) override {}  // the part stays out until it returns
  PathPose CalcPos() const override;
  ActionRecord<WeaponPartStayActionEntity> myCureActionEntity{this};
  Weak<MyCharacter> myCureCharacter;
};

// The part sticks to an object, or to a place if there is no such object.
class WeaponPartFixedAction : public WeaponPartAction {
 public:
  Vector3 GetPartPos() override;
  Quaternion GetPartRot() override;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<WeaponPartFixedActionEntity> myFixedActionEntity{this};
  Weak<MyGameObject> myTarget;
};

// The part returns to the weapon.
class WeaponPartBackAction : public PosedWeaponPartAction {
  void StartImpl() override;
  void UpdateImpl() override;
  PathPose CalcPos() const override;
  ActionRecord<WeaponPartBackActionEntity> myBackActionEntity{this};
};

// The part of a weapon has caught this character or object, and carries it.
class CatchedByWeaponPartAction : public CharacterAction, public IPositionAction {
 public:
  ActionRecord<CatchedByWeaponPartActionEntity> myCatchedEntity{this};

 protected:
  void StartImpl() override;
  Weak<Weapon> myWeapon;

 private:
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void UpdatePos(const Vector3&, const Ref<ActionEntity>&) override { UpdateImpl(); }
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak);
  bool myCatchPreEnd = false;  // The part is back on the weapon, and whom it has caught glides to it.
  double myPreEndStartTime = 0;
  Vector3 myPreEndFromPos;
};

// The same for a part that hurts whom it has caught. An effect leads from him to the weapon's owner.
class CatchedWithDamageByWeaponPartAction : public CatchedByWeaponPartAction {
  void StartImpl() override;
};

// The part holds fast somewhere, and pulls the weapon's owner there.
class OwnerMoveByWeaponPartAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<OwnerMoveByWeaponPartActionEntity> myMoveActionEntity{this};
};

// A part of the character's body flies at a target.
class CharacterPartFlyAction : public CharacterAction, public IWeaponPartPosAction {
 public:
  Vector3 GetPartPos() override;
  Quaternion GetPartRot() override { return myRot; }

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  void Release() override;
  ActionRecord<CharacterPartFlyActionEntity> myFlyActionEntity{this};
  Weak<Node> myFlyPart;
  Weak<MyGameObject> myTarget;
  Quaternion myRot = Quaternion::Identity();
};
