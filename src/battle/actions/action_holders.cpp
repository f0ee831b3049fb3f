// Holders let designers author and inspect records on templates. No running match reads them.

#include "engine/register_component.h"
#include "model/character_actions.h"
#include "model/item_actions.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"

// Holds a plain StepStatus value instead of an action record, so it doesn't derive from
// ActionEntityWrap and has no Entity(). The member is named like its type, hence the leading ::
// for the type. HOLDER(StepStatus) below makes a different class, StepStatusActionEntityWrap.
class StepStatusWrap : public Component {
  ::StepStatus StepStatus;

 public:
  COMPONENT(StepStatusWrap, Component, StepStatus)
};
REGISTER_COMPONENT(StepStatusWrap)

class ActionEntityWrap : public Component {
 public:
  Text myEditorMemo;
  // Gives the record of a holder as the common base, so that a reader needn't know which kind of
  // record it holds. Null if none has been set.
  virtual Ref<ActionEntity> Entity() const = 0;
  COMPONENT(ActionEntityWrap, Component, myEditorMemo)
};
REGISTER_COMPONENT(ActionEntityWrap)

template <class Record>
class ActionHolder : public ActionEntityWrap {
 public:
  Ref<ActionEntity> Entity() const override { return myEntity; }

 protected:
  // Keeps the exact record type, while Entity() shows only the base. It is protected rather than
  // private because the classes made by NAMED_HOLDER name it in their COMPONENT line.
  Ref<Record> myEntity;
};
// COMPONENT is given ActionEntityWrap as the base, although the class derives from it by way of
// ActionHolder<Record>. That template in between is never registered itself.
#define NAMED_HOLDER(Name, Record)              \
  class Name : public ActionHolder<Record> {    \
   public:                                      \
    COMPONENT(Name, ActionEntityWrap, myEntity) \
  };                                            \
  REGISTER_COMPONENT(Name)
// HOLDER(Move) makes MoveActionEntityWrap, which holds a MoveActionEntity. A holder named
// otherwise needs NAMED_HOLDER, as TickDamageEntityWrap does.
#define HOLDER(name) NAMED_HOLDER(name##ActionEntityWrap, name##ActionEntity)

// clang-format off
NAMED_HOLDER(TickDamageEntityWrap, TickDamageActionEntity)
HOLDER(ActionListIn) HOLDER(AdditionKnockBack) HOLDER(AdditionProp) HOLDER(AdditionPropLevel) HOLDER(AdditionStatus)
HOLDER(AnimationGlobalMove) HOLDER(AnimationMove) HOLDER(Appear) HOLDER(Attach) HOLDER(Attached) HOLDER(Attracted)
HOLDER(CatchBall) HOLDER(CatchCharacter) HOLDER(CatchWeapon) HOLDER(Catched) HOLDER(CatchedByWeapon)
HOLDER(CatchedByWeaponPart) HOLDER(CatchedWithDamageByWeaponPart) HOLDER(ChangeBody) HOLDER(CharacterPartFly)
HOLDER(ChargeProtect) HOLDER(CountDown) HOLDER(Covered) HOLDER(CoveredByBubble) HOLDER(Die) HOLDER(DirectionStatus)
HOLDER(Drifting) HOLDER(EndActionOnStatus) HOLDER(Flat) HOLDER(Frozen) HOLDER(GridTerrainGrassHide) HOLDER(Hide)
HOLDER(HideSmoke) HOLDER(HideWeapon) HOLDER(HitSkill) HOLDER(InDeepWater) HOLDER(ItemHook) HOLDER(KnockBack)
HOLDER(Move) HOLDER(NavDrifting) HOLDER(PassiveBuff) HOLDER(Protect) HOLDER(Reborn) HOLDER(Relive) HOLDER(RestrictTurn)
HOLDER(RidePlane) HOLDER(Rotate) HOLDER(Scale) HOLDER(Scared) HOLDER(Shield) HOLDER(Skill) HOLDER(SkillMove)
HOLDER(SkillOnEnd) HOLDER(SkillOnStart) HOLDER(SkillTransfer) HOLDER(SpecialWeapon) HOLDER(Status) HOLDER(StepCount)
HOLDER(StepStatus) HOLDER(SyncStatus) HOLDER(ThrowWeapon) HOLDER(TierStatus) HOLDER(TrackMove) HOLDER(TransferSkill)
HOLDER(UseItem) HOLDER(WeaponCatch) HOLDER(WeaponCharge) HOLDER(WeaponPartFly) HOLDER(WeaponRebound) HOLDER(WeaponSpawn)
HOLDER(WeaponSyringeFull) HOLDER(WeaponTimeBoom)
    // clang-format on
