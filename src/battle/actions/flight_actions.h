#pragma once
// Thrown weapons, the parts that fly off weapons and characters, and whom they catch.

#include "battle/actions/base_action.h"
#include "model/action_path.h"
#include "model/character_actions.h"
#include "model/object_actions.h"
#include "model/weapon_actions.h"

// ---- whole weapons

class WeaponFlyAction : public WeaponAction, public IPositionAction {
 public:
  ActionRecord<WeaponFlyActionEntity> myWeaponFlyEntity{this};
  Event<WeaponFlyAction&> OnLand;  // once
  bool IsLand = false;
  Vector3 myDir;
  Quaternion myRot;

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void UpdatePos(const Vector3& transferPos, const Ref<ActionEntity>& record) override;
  PathPose CalcPos(float time);
  Weak<MyGameObject> myTarget;  // the weapon flies towards it; null: straight ahead
  float myHeight = 0;           // world units from the ground to where the flight starts
};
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
class WeaponDropAction : public TimedAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<WeaponDropActionEntity> myWeaponDropActionEntity{this};
  Pose myPlace;  // pose in which the weapon lies after the flight
};
// Of a character or a weapon that a weapon carries in its catch slot.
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
  Weak<Weapon> myWeapon, myCatchWeapon;
  Weak<MyCharacter> myCatchWeaponOwner;
};

// ---- parts

// The weapon's part is out of its slot, and goes where the kind says.
class WeaponPartAction : public WeaponAction, public IWeaponPartPosAction {
 protected:
  void DetachPart(int32_t effectId);
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  Weak<Node> myFlyPart;
};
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
class WeaponPartFlyTraceAction : public WeaponPartFlyAction {
 public:
  Vector3 GetPartPos() override;
  Quaternion GetPartRot() override { return myFlyActionEntity->Rot; }

 private:
  void StartImpl() override;
  Weak<MyCharacter> myTraceCharacter;
};
// Its place and turn are reckoned together.
class PosedWeaponPartAction : public WeaponPartAction {
 public:
  Vector3 GetPartPos() override { return CalcPos().pos; }
  Quaternion GetPartRot() override { return CalcPos().rot; }

 private:
  virtual PathPose CalcPos() const = 0;
};
class WeaponPartStayAction : public PosedWeaponPartAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool, BaseAction*) override {}  // the part stays out until it returns
  PathPose CalcPos() const override;
  ActionRecord<WeaponPartStayActionEntity> myCureActionEntity{this};
  Weak<MyCharacter> myCureCharacter;
};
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
class WeaponPartBackAction : public PosedWeaponPartAction {
  void StartImpl() override;
  void UpdateImpl() override;
  PathPose CalcPos() const override;
  ActionRecord<WeaponPartBackActionEntity> myBackActionEntity{this};
};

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
  bool myCatchPreEnd = false;  // the part is home, and he glides to where he is let go
  double myPreEndStartTime = 0;
  Vector3 myPreEndFromPos;
};
class CatchedWithDamageByWeaponPartAction : public CatchedByWeaponPartAction {
  void StartImpl() override;
};
class OwnerMoveByWeaponPartAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<OwnerMoveByWeaponPartActionEntity> myMoveActionEntity{this};
};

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
