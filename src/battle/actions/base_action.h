#pragma once
// An action plays one record of the match on one scene object. What the record means is told beside it, in the model
// (model/character_actions.h and its neighbours). A kind of action overrides the steps that it needs, and has a row in
// the table of action_factory.cpp.
//
// When an action ends or is dropped, its effect ends, and cameras that it has turned to another object come back. Once
// its end has been told, the action listens to nothing any more, and a Weak of it is null.

#include "battle/control/me_manager.h"
#include "battle/triggers/effect_handle.h"
#include "core/event.h"
#include "model/action_entity.h"

class Accessory;
class ActionAgent;
class MyCharacter;
class MyGameObject;
class Weapon;

class BaseAction : public RefCounted, public Object {
 public:
  Event<BaseAction&> OnEnd;  // raised after an end, or when the object leaves the match; not when the scene goes
  Ref<ActionEntity> myEntity;
  Weak<MyGameObject> myObject;
  Weak<ActionAgent> myActionAgent;
  Ref<ActionEndInfo> myEndInfo;  // what the server told about its end; null when it told nothing
  bool myPaused = false;
  // The action already ran when its entity was received. What its start gives is then part of the entity's numbers, so
  // it isn't given again.
  bool myRestored = false;
  float SpeedScale = 1;

  MyActionType myType() const { return myEntity->ActionType; }
  MySubActionType mySubType() const { return myEntity->SubActionType; }
  int32_t myCookie() const { return myEntity->Cookie; }
  bool IsEnd() const { return myEnded; }
  template <class T>
  T* As() {  // T is a kind of action or an interface; null if this action is no T
    return dynamic_cast<T*>(this);
  }
  virtual std::string ToString() const;

  // ---- called by the action's agent. An exception in a kind's start, update or end is logged.
  void Init(const Ref<ActionEntity>& entity, MyGameObject* mgo, ActionAgent& actionAgent);
  void StartAction();
  void UpdateAction();
  void PauseAction();
  void ResumeAction();
  void EndAction(bool isBreak, BaseAction* nextAction);
  void Abandon(bool withScene);  // instead of an end: its object leaves the match, or goes with the scene
  virtual bool ShouldEnd() const { return myShouldEnd; }

 protected:
  virtual void AwakeImpl() {}
  virtual void StartImpl() {}
  virtual void UpdateImpl() {}
  virtual void PauseImpl() {}
  virtual void ResumeImpl() {}
  // `isBreak`: the action is broken off. `nextAction`: the new action that ends this one; null if none does.
  virtual void EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) {}
  virtual void ClearOnDestroy() {}       // in place of EndImpl, when the object leaves the match
  virtual void ClearOnSceneDestroy() {}  // in place of EndImpl, when the object goes with its scene
  // Lets go of what it holds outside of its object, after EndImpl as well as after ClearOnDestroy, and even when those
  // have failed.
  virtual void Release() {}

  int64_t RecordStartTime() const { return myMatchInitTime + myEntity->RelativeStartTime; }  // ms by the servers' clock
  float SecondsSinceStart() const;
  // How much of a restored action is over. A new one begins at its beginning, however late its record comes.
  float SecondsToSkip() const { return myRestored ? SecondsSinceStart() : 0; }
  float DeltaTimeScaled() const;
  Ref<PosActionEndInfo> EndPose() const { return myEndInfo.As<PosActionEndInfo>(); }
  void EndNow(bool isBreak);
  Node* ObjectNode() const;
  // Plays an effect on the action's object.
  TriggerRun PlayEffect(int32_t triggerId, float fastForward = 0, Ref<TriggerParams> param = {}) const;
  // Cameras that follow the player of `viewer` show the given entity until the action ends.
  void RedirectObservers(const MyCharacter& viewer, int32_t entityId);

  EffectHandle myEffect;     // lasts as long as the action
  bool myShouldEnd = false;  // The agent ends the action after its next update.

 private:
  void ReleaseAll();
  int64_t myMatchInitTime = 0;  // InitTime of its match, kept because the match may be gone first
  Ref<MeManager::FollowInfo> myFollowIdentityObj;
  bool myInited = false, myStarted = false, myEnded = false;
};

// An action's record as the class that the factory pairs it with; using one of another class throws.
template <class Record>
struct ActionRecord {
  const BaseAction* action;
  Record* operator->() const { return &**this; }
  Record& operator*() const { return action->myEntity.To<Record>(); }
};

// ---- the plain bases. Their member for the object is null if that is of another kind.

class CharacterAction : public BaseAction {
 public:
  Weak<MyCharacter> myCharacter;

 protected:
  void AwakeImpl() override;
};

class WeaponAction : public BaseAction {
 public:
  Weak<Weapon> myWeapon;

 protected:
  void AwakeImpl() override;
};

class AccessoryAction : public BaseAction {
 public:
  Weak<Accessory> myAccessory;

 protected:
  void AwakeImpl() override;
};

// These two end after their record's time, unless that is below 0. A TimedAction doesn't end while it is paused.
class TimedAction : public CharacterAction {
 public:
  void ResetTime();  // The whole time runs again.

 protected:
  void StartImpl() override;
  void UpdateImpl() override;
  float myTime = 0;
  int64_t myStartTime = 0;
};

class CharacterTimedAction : public TimedAction {
 protected:
  void StartImpl() override;
  void UpdateImpl() override;
};

// Ends within its start, so its end is told first.
class ImmediateAction : public BaseAction {
 protected:
  void StartImpl() override;
};
class SwitchAction : public ImmediateAction {
  void StartImpl() override;
};
class PickAction : public ImmediateAction {
  void StartImpl() override;
};
class ActionListInAction : public BaseAction {};

// ---- what others ask of running actions: agent.GetAction<IRotateAction>()

struct IStatusAction {
  virtual ActionStatusType GetStatusType() const = 0;
};

struct IFilterDamageAction {
  Event<> OnProtectValueChanged;
  virtual void FilterDamage(int32_t damageValue) = 0;
  virtual int32_t GetShieldHp() const = 0;  // the share that is left, in fixed point
  virtual MyGameObject* GetObject() const = 0;
};

struct IPositionAction {  // goes on from where a transfer has put it, by the record that replaces its own
  virtual void UpdatePos(const Vector3& pos, const Ref<ActionEntity>& action) = 0;
};
struct IStopAngerAction {
  virtual bool GetStopAnger() const = 0;
};
struct ICharacterSkillAction {
  // Class id of the skill that takes the place of this slot meanwhile; -1: none.
  virtual int32_t GetSkill(int32_t index) const = 0;
};
struct IRotateAction {
  virtual float GetRotateSpeed() const = 0;  // degrees a second
};
struct IWeaponPartPosAction {
  virtual Vector3 GetPartPos() = 0;
  virtual Quaternion GetPartRot() = 0;
};

struct ActionUtils {
  // The action that plays this record for the agent, not yet started. Null, and logged, if no kind plays such records.
  static Ref<BaseAction> CreateActionByEntity(const Ref<ActionEntity>& entity, ActionAgent& aa);
};
