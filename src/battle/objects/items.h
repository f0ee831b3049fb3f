/*
 * Shows the match's items and accessories as scene objects over entity records. Amounts and bomb
 * states live in the entity, so the objects here change it and then tell listeners through events.
 * DoStart sets up how an object is seen, and for most items Touch leads to UpdateAmount, which
 * counts a use down. Items for the bag can also act on the character through DoInBag and DoOutBag.
 * Accessories play effects beside the actions that run on them, and the bomb passes each change of
 * state through one private method.
 */
#pragma once
// What lies on the ground to be touched or put into the bag, and what a character wears. What each kind does is told
// beside its configuration (model/item_info.h).

#include "battle/objects/my_game_object.h"
#include "model/item_entities.h"

class MeshRenderer;
class MyAccessoryActionListInfo;
class MyAccessoryBulletInfo;
class MyAccessoryC4Info;
class MyAccessoryC4ToolInfo;
class MyAccessoryInfo;
class MyAccessoryMineInfo;
class MyItemActionInfo;
class MyItemBagActionInfo;
class MyItemBulletInfo;
class MyItemPassiveBuffInfo;
class MyItemSkillInfo;
class MyItemSourceSkillInfo;

struct IBagAmountObject {
  virtual ~IBagAmountObject() = default;
  Event<IBagAmountObject*> OnAmountUpdated;  // not when none is left
  virtual int32_t GetAmount() const = 0;
};

// Both hooks do nothing by default, so an item that has no effect while it is carried needs no
// code for them.
struct IBagBehaviourObject {
  virtual ~IBagBehaviourObject() = default;
  virtual void DoInBag(MyCharacter& /*character*/) {}
  virtual void DoOutBag(MyCharacter& /*character*/) {}
  virtual bool IsPasssive() const { return true; }
};

class Item : public LooseObject, public IBagAmountObject {
 public:
  // While this is false, DoStart doesn't listen to actions for the grass effect, and
  // DoGrassIdleEffect plays nothing.
  bool myUseGlobalGrassIdleEffect = true;
  Ref<ItemEntity> myItemEntity() const { return myEntity.As<ItemEntity>(); }
  bool Visible() const override { return myVisible; }
  // Setting the value that it already has does nothing, so listeners hear of real changes only.
  void SetVisible(bool visible);
  int32_t GetAmount() const override;
  // With 3 uses left it stores 2 and fires OnAmountUpdated; with 1 left it stores 0 and stays
  // silent; at 0 it changes nothing, so the amount doesn't fall below zero here.
  virtual void UpdateAmount();  // the server has taken one use away
  void DoGrassIdleEffect() override;
  void DoStart() override;
  void DoRemove(bool immediate) override;
  COMPONENT(Item, LooseObject, myUseGlobalGrassIdleEffect)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action) override;
  bool IsForPlayer() const;
  // Starts as true, so that SetVisible(false) in DoStart gets past the check for an unchanged
  // value and hides the renderers.
  bool myVisible = true;
};

class ItemAction : public Item {
 public:
  Weak<MyItemActionInfo> myItemInfo;
  Ref<ItemActionEntity> myItemActionEntity() const { return myEntity.As<ItemActionEntity>(); }
  void Touch(SceneObject& character) override;
  COMPONENT(ItemAction, Item, Optional, myItemInfo)
};

class ItemBagAction : public Item, public IBagBehaviourObject {
 public:
  Weak<MyItemBagActionInfo> myItemInfo;
  Ref<ItemBagActionEntity> myItemBagActionEntity() const { return myEntity.As<ItemBagActionEntity>(); }
  COMPONENT(ItemBagAction, Item, Optional, myItemInfo)
};

class ItemBullet : public Item, public IBagBehaviourObject {
 public:
  Weak<MyItemBulletInfo> myItemInfo;
  Ref<ItemBulletEntity> myItemBulletEntity() const { return myEntity.As<ItemBulletEntity>(); }
  COMPONENT(ItemBullet, Item, Optional, myItemInfo)
};

class ItemPassiveBuff : public Item {
 public:
  Weak<MyItemPassiveBuffInfo> myItemInfo;
  Ref<ItemPassiveBuffEntity> myItemPassiveBuffEntity() const { return myEntity.As<ItemPassiveBuffEntity>(); }
  void Touch(SceneObject& character) override;
  COMPONENT(ItemPassiveBuff, Item, Optional, myItemInfo)
};

// The properties are filed under the item's entity id, so DoOutBag takes back what this item gave
// and needs no record of its own.
class ItemBagPassive : public ItemPassiveBuff, public IBagBehaviourObject {
 public:
  Ref<ItemBagPassiveEntity> myItemBagPassiveEntity() const { return myEntity.As<ItemBagPassiveEntity>(); }
  // Overrides the base, which would take one use away at each touch.
  void Touch(SceneObject&) override {}
  void DoInBag(MyCharacter& character) override;
  void DoOutBag(MyCharacter& character) override;
  COMPONENT(ItemBagPassive, ItemPassiveBuff)
};

class ItemSkill : public Item {
 public:
  Weak<MyItemSkillInfo> myItemInfo;
  Ref<ItemSkillEntity> myItemSkillEntity() const { return myEntity.As<ItemSkillEntity>(); }
  void Touch(SceneObject& character) override;
  void DoStart() override;
  COMPONENT(ItemSkill, Item, Optional, myItemInfo)
};

class ItemSourceSkill : public Item {
 public:
  Weak<MyItemSourceSkillInfo> myItemInfo;
  Ref<ItemSourceSkillEntity> myItemSkillEntity() const { return myEntity.As<ItemSourceSkillEntity>(); }
  void Touch(SceneObject& character) override;
  COMPONENT(ItemSourceSkill, Item, Optional, myItemInfo)
};

// Tints an item by the side of the character that made it.
class ItemFactionColor : public MyGameObjectComponent {
 public:
  // If the maker's entity can't be found, the material keeps the colour that it has.
  void StartImpl() override;
  COMPONENT(ItemFactionColor, MyGameObjectComponent, myFriendColor, myEnermyColor, myRenderer)

 private:
  Color myFriendColor, myEnermyColor;
  Weak<MeshRenderer> myRenderer;
};

// ---- accessories

class Accessory : public LooseObject, public IBattleObject, public IAnimatorObject {
 public:
  Weak<MyCharacter> myOwner;  // set by the action that wears it
  // SetVisible switches these on and off together with the renderers.
  List<Weak<Node>> myRenderObjs;
  Weak<Animator> myAnimator;
  Weak<Node> myWearEffect;
  bool myUseDefaultDropEffect = true, myUseGlobalGrassIdleEffect = true;
  // While an action of one of these types runs, the effect of the same index plays.
  List<MyActionType> myActionTypes;
  // A type without an effect at its index plays nothing.
  List<Weak<Node>> myEffects;

  Ref<AccessoryEntity> myAccessoryEntity() const { return myEntity.As<AccessoryEntity>(); }
  bool Visible() const override { return myVisible; }
  void SetVisible(bool value);
  virtual void DoTakeOff() {}
  Weak<Animator> GetAnimator() const override { return myAnimator; }
  void DoGrassIdleEffect() override;
  void DoStart() override;
  void DoRemove(bool immediate) override;
  COMPONENT(Accessory, LooseObject, myWearEffect, myUseDefaultDropEffect, myUseGlobalGrassIdleEffect, myActionTypes,
            Optional, myRenderObjs, myAnimator, myEffects)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action) override;
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) override;
  // One handle for each action type: a second action of the same type doesn't start the effect
  // again, and the entry goes when the last of them ends.
  Map<MyActionType, EffectHandle> myActionEffectDict;
  bool myVisible = true;
};

class AccessoryNormal : public Accessory {
 public:
  Weak<MyAccessoryInfo> myAccessoryInfo;
  COMPONENT(AccessoryNormal, Accessory, Optional, myAccessoryInfo)
};

class AccessoryActionList : public Accessory {
 public:
  Weak<MyAccessoryActionListInfo> myAccessoryInfo;
  COMPONENT(AccessoryActionList, Accessory, Optional, myAccessoryInfo)
};

class AccessoryBullet : public Accessory {
 public:
  Weak<MyAccessoryBulletInfo> myInfo;
  COMPONENT(AccessoryBullet, Accessory, Optional, myInfo)
};

class AccessoryMine : public Accessory {
 public:
  Weak<MyAccessoryMineInfo> myAccessoryInfo;
  Ref<AccessoryMineEntity> myAccessoryMimeEntity() const { return myEntity.As<AccessoryMineEntity>(); }
  COMPONENT(AccessoryMine, Accessory, Optional, myAccessoryInfo)
};

class AccessoryC4Tool : public Accessory {
 public:
  Weak<MyAccessoryC4ToolInfo> myInfo;
  COMPONENT(AccessoryC4Tool, Accessory, Optional, myInfo)
};

// The bomb. It takes its states as the server tells them.
class AccessoryC4 : public Accessory {
 public:
  // Fires after the state is stored and the countdown begun or ended, so a listener reads the new
  // state. DoStart fires it too, and so does a state that is set twice.
  Event<> OnStateChanged;
  Weak<MyAccessoryC4Info> myInfo;
  Ref<AccessoryC4Entity> Entity() const { return myEntity.As<AccessoryC4Entity>(); }
  // The time is stored before the state changes, as the countdown that this starts is reckoned
  // from it.
  void Place(int32_t relativeTime);
  void Pickup();
  void Drop();
  void Explode();
  void Dispose();
  // Goes through SetState with the stored state, so a bomb that is already planted gets its
  // countdown here.
  void DoStart() override;
  void Destroyed() override;
  COMPONENT(AccessoryC4, Accessory, myCountdownTrigger, Optional, myInfo)

 private:
  void SetState(C4State state);
  // With an explosion time of 40 seconds and 12 already passed, the effect is given a duration of
  // 28.
  void ShowCountdown();
  Weak<Node> myCountdownTrigger;
  // Kept so that the countdown can be ended early, by an explosion, a defusal or the end of this
  // object.
  EffectHandle myTrigger;
};
