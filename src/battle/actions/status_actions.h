#pragma once
// What the server lays on a character for a while.
//
// With `myRestored` an action ran already when this client received the character, with all that the start gives. At
// the end comes EndImpl, or ClearOnDestroy if he leaves the match, and then Release. EndPose() is where the server
// leaves him, and null if it has told no place. Listeners end with their action.

#include "battle/actions/base_action.h"
#include "model/character_actions.h"
#include "model/object_actions.h"
#include "model/status_actions.h"

// Gives its character properties and shows its effects, until it ends. If another status of the same type follows at
// once, that takes over the effects, so that they don't start anew.
class StatusAction : public TimedAction, public IStatusAction {
 public:
  ActionRecord<StatusActionEntity> myStatusEntity{this};
  ActionStatusType GetStatusType() const override { return myStatusEntity->StatusType; }

 protected:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  virtual void AddTriggerParam(TriggerParams& param);

 private:
  EffectHandle myGlobalEffect;
};

// These look like their effects, and no more.
class AppearAction : public StatusAction {};
class CountDownAction : public StatusAction {};
class DisposeC4Action : public StatusAction {};
class PlaceC4Action : public StatusAction {};
class RebornAction : public StatusAction {};
class SkillOnEndAction : public StatusAction {};
class SkillOnStartAction : public StatusAction {};
class SmokeHideAction : public StatusAction {};
class SpecialWeaponAction : public StatusAction {};
class TickDamageAction : public StatusAction {};
class TierStatusAction : public StatusAction {};
class HitSkillAction : public StatusAction {};
class ChangeBodyAction : public HitSkillAction {};
class FrozenAction : public StatusAction {};
class ShieldAction : public StatusAction {};
class AdditionStatusAction : public TimedAction {};
class StepStatusAction : public BaseAction {};

// Whatever cures the source of this status cures the character, too. In return the source gains as much anger as the
// character does.
class SyncStatusAction : public CharacterAction {
  void StartImpl() override;
  void Release() override;
  void MyCharacterEntity_OnAddAnger(CharacterEntity& character, int32_t value);
  void SourceCharacter_OnUnlimitedHpUpdated(CharacterEntity& character, int32_t hp, ChangeHpType changeType,
                                            bool hpToExp);
  void SourceCharacter_OnActionStart(Node* obj, BaseAction& action);
  ActionRecord<SyncStatusActionEntity> mySyncActionEntity{this};
  Weak<MyCharacter> mySourceCharacter;
  int32_t AngerStep = 0, HpStep = 0, ActionStartStep = 0;  // how many calls deep each listener is within itself
};

// ---- protection and restraint

// A shield, which takes damage in place of the character until its points are used up.
class ProtectAction : public StatusAction, public IFilterDamageAction {
 public:
  ActionRecord<ProtectActionEntity> myProtectEntity{this};
  void FilterDamage(int32_t damageValue) override;
  int32_t GetShieldHp() const override;
  MyGameObject* GetObject() const override;

 protected:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void AddTriggerParam(TriggerParams& param) override;
  void UpdateShield();
};

// A shield that gains points while it lasts.
class ChargeProtectAction : public ProtectAction {
 public:
  ActionRecord<ChargeProtectActionEntity> myChargeEntity{this};

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  int32_t Charged() const;
  int32_t myPreValue = 0;
};

// The character walks about under a weapon that covers him, such as a box. That makes him slower.
class CoveredAction : public CharacterAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  ActionRecord<CoveredActionEntity> myCoveredActionEntity{this};
};

// The character is caught in a bubble. He glides into its middle, and goes where it goes.
class CoveredByBubbleAction : public StatusAction, public IPositionAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void UpdatePos(const Vector3& pos, const Ref<ActionEntity>& action) override;
  ActionRecord<CoveredByBubbleActionEntity> myCoveredByBubbleActionEntity{this};
  Weak<MyGameObject> myBubble;
  double StartTime = 0;
  Vector3 StartPos;
};

class ScaredAction : public StatusAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
// The character swims.
class InDeepWaterAction : public StatusAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};

// A disabled object counts as gone for a while, such as a broken weapon of the map until another one comes.
class DisableAction : public CharacterAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void SetEnabled(bool enabled);
};

// While it runs, the player can't turn the character.
class BlockTurnAction : public StatusAction {
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
// The character has been pressed flat.
class FlatAction : public StatusAction {
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<FlatActionEntity> myFlatActionEntity{this};
};

// ---- properties and steps

// Gives the character properties that slide between two levels of the table that LevelType names.
class AdditionPropAction : public CharacterAction, public IStatusAction {
  void UpdateImpl() override;
  void Release() override;
  ActionStatusType GetStatusType() const override { return myPropEntity->StatusType; }
  ActionRecord<AdditionPropActionEntity> myPropEntity{this};
  float myPrePercent = -1;
};

// Gives the character the properties of one level of the table that LevelType names.
class AdditionPropLevelAction : public CharacterTimedAction, public IStatusAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionStatusType GetStatusType() const override { return myLevelEntity->StatusType; }
  ActionRecord<AdditionPropLevelActionEntity> myLevelEntity{this};
};

// Gives the character something for good, such as health or a level.
class PassiveBuffAction : public CharacterAction {
  void StartImpl() override;
  ActionRecord<PassiveBuffActionEntity> myPassiveBuffActionEntity{this};
};
// Plays an effect that shows which step has been reached.
class StepCountAction : public BaseAction {
  void StartImpl() override;
  ActionRecord<StepCountActionEntity> myStepEntity{this};
};
// When it begins, it turns the character. His next way starts at the place that the record names.
class DirectionStatusAction : public StatusAction {
  void StartImpl() override;
  ActionRecord<DirectionStatusActionEntity> myDirectionEntity{this};
};

// The character is as strong, and so as big, as with some levels more.
class ScaleAction : public CharacterTimedAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<ScaleActionEntity> myScaleEntity{this};
};

// ---- one character hides on another, who carries him; the two end together

class AttachAction : public StatusAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override { EndImpl(/*isBreak=*/false, /*nextAction=*/nullptr); }
  ActionRecord<AttachActionEntity> myAttachEntity{this};
  Weak<MyCharacter> myTarget;
};

class AttachedAction : public StatusAction {
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override { EndImpl(/*isBreak=*/false, /*nextAction=*/nullptr); }
  ActionRecord<AttachedActionEntity> myAttachedEntity{this};
};
