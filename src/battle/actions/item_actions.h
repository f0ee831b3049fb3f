#pragma once
// What happens to accessories, items, bubbles and fireballs.
//
// With `myRestored` an action ran already when this client received its object. At the end comes EndImpl, or
// ClearOnDestroy if the object leaves the match. EndPose() is where the server leaves the object, and null if it has
// told no place.

#include "battle/actions/base_action.h"
#include "model/character_actions.h"
#include "model/item_actions.h"
#include "model/object_actions.h"

// ---- accessories: the wearer's action, and the accessory's, which ends it

class WearAccessoryAction : public CharacterAction {
 public:
  ActionRecord<WearAccessoryActionEntity> myWearActionEntity{this};
  Weak<Accessory> myAccessory;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};

class AccessoryWearedAction : public AccessoryAction {
 public:
  ActionRecord<AccessoryWearedActionEntity> myWearedActionEntity{this};
  Weak<MyCharacter> myCharacter;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void Detach(bool isBreak);
};

// ---- items

// The item flies to a point or to an object.
class ItemMoveAction : public BaseAction {
  void StartImpl() override;
  void UpdateImpl() override;
  Vector3 GetTargetPos();
  ActionRecord<ItemMoveActionEntity> myMoveAction{this};
  Weak<MyGameObject> myRelativeObj;
  std::optional<Vector3> myTargetPos;  // last known position of the target, in case that it goes
};

// The item flies along the path that its record describes.
class ItemTrackAction : public BaseAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void ClearOnDestroy() override;
  ActionRecord<ItemTrackActionEntity> myTrackAction{this};
};

// The item sticks to the bone that is nearest to the hit.
class ItemHookAction : public BaseAction {
  void StartImpl() override;
  void UpdateImpl() override;
  ActionRecord<ItemHookActionEntity> myHookAction{this};
  Weak<Node> myBone;
  Vector3 myClosestOffset;
  Quaternion mySourceRot;
};

// The item, or weapon, is out of sight in a character's bag.
class InBagAction : public BaseAction {
 public:
  ActionRecord<InBagActionEntity> myActionEntity{this};
  Weak<MyCharacter> myCharacter;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void SetShown(bool shown);
};

// The character uses an item at a place, to which he turns.
class UseItemAction : public CharacterTimedAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<UseItemActionEntity> myUseItemEntity{this};
};

// ---- bubbles and fireballs

class BubbleFlyAction : public BaseAction, public IPositionAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void UpdatePos(const Vector3& transferPos, const Ref<ActionEntity>& action) override;
  ActionRecord<BubbleFlyActionEntity> myBubbleFlyEntity{this};
};

// The bubble grows before the character who blows it.
class BubbleScaleAction : public BaseAction {
  void UpdateImpl() override;
  ActionRecord<BubbleScaleActionEntity> myBubbleScaleEntity{this};
};
class BubbleCoverAction : public BaseAction {};
class BubbleNormalAction : public BaseAction {};
// The fireball grows beside the character who will throw it.
class FireballChargeAction : public BaseAction {
  void UpdateImpl() override;
  ActionRecord<FireballChargeActionEntity> myAction{this};
};
