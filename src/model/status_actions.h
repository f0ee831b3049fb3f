#pragma once
// Statuses: actions that change a character for a while, such as frozen, shielded or poisoned.

#include "model/action_entity.h"
#include "protocol/message_bases.h"

// The values of a status from one step on; the ends hold beyond them.
struct StepStatus {
  List<int32_t> ActionList;
  int32_t StartIndex = 0;
  DESCRIBE(StepStatus, ActionList, StartIndex)

  int32_t GetAction(int32_t step) const;
};

struct StepStatusActionEntity : ActionEntity {
  int32_t StepStatusIndex = 0;  // index of a step definition
  int32_t Step = 0;             // current step
  RECORD(StepStatusActionEntity, ActionEntity, StepStatusIndex, Step)
};
struct TierStatusActionEntity : StatusActionEntity {
  int32_t Tier = 1;     // current tier; multiplies every value of Props
  int32_t MaxTier = 0;  // highest tier
  RECORD(TierStatusActionEntity, StatusActionEntity, Tier, MaxTier)

  PropMap Props() const override;
};
struct PickActionEntity : ImmediateActionEntity {
  RECORD(PickActionEntity, ImmediateActionEntity)
};
struct SwitchActionEntity : ImmediateActionEntity {
  RECORD(SwitchActionEntity, ImmediateActionEntity)
};

// ---- concealment and states of the body

struct EndActionOnStatusActionEntity : StatusActionEntity {
  int32_t ActionOnEnd = 0;          // the action to be done when the status ends, by number
  bool DoActionWhileBreak = false;  // whether ActionOnEnd is also done when the status is broken off
  RECORD(EndActionOnStatusActionEntity, StatusActionEntity, ActionOnEnd, DoActionWhileBreak)
};
struct FrozenActionEntity : StatusActionEntity {
  FrozenActionEntity() { ActionType = MyActionType::Freeze; }
  RECORD(FrozenActionEntity, StatusActionEntity)
};
struct CoveredByBubbleActionEntity : StatusActionEntity {
  int32_t AdditionAction = 0;  // refers to an additional action by number
  int32_t BubbleId = 0;        // entity id of the bubble that covers the character
  CoveredByBubbleActionEntity() { ActionType = MyActionType::CoveredByBubble; }
  RECORD(CoveredByBubbleActionEntity, StatusActionEntity, AdditionAction, BubbleId)
};
struct FlatActionEntity : StatusActionEntity {
  // Effect trigger id that the client runs, with the character's scene object as both source and target, when the
  // flattened state ends.
  int32_t EndTrigger = 0;
  int32_t HideWeaponActionId = 0;  // action id of the hide-weapon action that goes with the status
  FlatActionEntity() { ActionType = MyActionType::Flat; }
  RECORD(FlatActionEntity, StatusActionEntity, EndTrigger, HideWeaponActionId)
};
struct InDeepWaterActionEntity : StatusActionEntity {
  int32_t HideWeaponActionId = 0;
  InDeepWaterActionEntity() { ActionType = MyActionType::InDeepWater; }
  RECORD(InDeepWaterActionEntity, StatusActionEntity, HideWeaponActionId)
};
struct HideSmokeActionEntity : StatusActionEntity {
  int32_t SmokeId = 0;  // identifies the smoke that hides the character
  HideSmokeActionEntity() { ActionType = MyActionType::SmokeHide; }
  RECORD(HideSmokeActionEntity, StatusActionEntity, SmokeId)
};
struct DirectionStatusActionEntity : StatusActionEntity {
  // World position: when the status starts on a character, the client sets the character's movement position (the
  // navigation object that its model follows) to this point.
  Vector3 Pos;
  // Direction: at the same moment the client turns the character at once to look along the opposite of Dir (with the
  // world's up direction as up).
  Vector3 Dir;
  DirectionStatusActionEntity() { ActionType = MyActionType::Status; }
  RECORD(DirectionStatusActionEntity, StatusActionEntity, Pos, Dir)
};
struct ScaredActionEntity : StatusActionEntity {
  float Range = 0;
  float MoveIntervalMin = 0;  // lower bound of the interval between the scared character's moves
  float MoveIntervalMax = 0;  // upper bound of that interval
  int32_t HideWeaponActionId = 0;
  ScaredActionEntity() { ActionType = MyActionType::Scared; }
  RECORD(ScaredActionEntity, StatusActionEntity, Range, MoveIntervalMin, MoveIntervalMax, HideWeaponActionId)
};
struct AppearActionEntity : StatusActionEntity {
  AppearActionEntity() { ActionType = MyActionType::AppearAnimation; }
  RECORD(AppearActionEntity, StatusActionEntity)
};

// ---- links, shields and damage over time

struct TickDamageActionEntity : StatusActionEntity {
  int32_t SkillId = 0;                // id of the skill whose damage the action deals
  int32_t HitTriggerIndex = 0;        // index of a hit trigger in that skill's trigger list
  int32_t FirstHitTriggerIndex = -1;  // index of the hit trigger for the first hit; -1: none
  float IntervalTime = 0;             // time between hits, in seconds
  int32_t SkillAttackValue = 0;
  float SkillTimeOffset = 1;
  float SkillAttackPercent = 0;
  RECORD(TickDamageActionEntity, StatusActionEntity, SkillId, HitTriggerIndex, FirstHitTriggerIndex, IntervalTime,
         SkillAttackValue, SkillTimeOffset, SkillAttackPercent)
};
struct ProtectActionEntity : StatusActionEntity {
  int32_t ProtectValue = 0;            // the shield's full value, in shield points
  List<DamageType> ExcludeDamageType;  // damage kinds that the shield does not take
  // Id of the effect trigger played on the shield's holder each time the shield takes damage; 0 or less: none.
  int32_t HitEffectId = 0;
  int32_t CurValue = 0;  // shield points left
  ProtectActionEntity() { ActionType = MyActionType::Shield; }
  RECORD_BASE(ProtectActionEntity, StatusActionEntity, ProtectValue, ExcludeDamageType, HitEffectId, CurValue)
};
struct ShieldActionEntity : StatusActionEntity {
  List<MyActionType> FilterStatusList = Empty;  // action types that the shield filters
  Vector3 CenterOffset;                         // offset of the shield's centre
  ShieldActionEntity() { ActionType = MyActionType::Shield; }
  RECORD(ShieldActionEntity, StatusActionEntity, FilterStatusList, CenterOffset)
};
struct AttractedActionEntity : StatusActionEntity {
  float MaxLength = 0;  // reference length of the pull in scene units, scaled by the centre entity's scale
  float MaxSpeed = 0;   // pull speed at the centre, in scene units per second
  float ExpRatio = 0;   // rate at which the pull speed falls off with distance
  // Offset of the pull's centre point from the centre entity, in that entity's own frame (turned by its rotation).
  Vector3 CenterOffset;
  float CenterRadius = 0;         // radius of the centre, in scene units
  float AttractedActionTime = 0;  // time of the attracted action, in seconds
  int32_t AttractedActionId = 0;
  AttractedActionEntity() { ActionType = MyActionType::Attracted; }
  RECORD(AttractedActionEntity, StatusActionEntity, MaxLength, MaxSpeed, ExpRatio, CenterOffset, CenterRadius,
         AttractedActionTime, AttractedActionId)
};
struct SkillTransferActionEntity : StatusActionEntity {
  Vector3 StartOffset;        // added to BeginPos to give the path's start point
  Vector3 TargetOffset;       // added to Pos to give the path's end point
  float MoveTime = 0;         // seconds taken to cover the path
  Vector3 Pos;                // end position, in scene coordinates
  int32_t EndActionId = 0;    // action id of the action at the transfer's end
  Vector3 BeginPos;           // start position, in scene coordinates
  bool KeepCollider = false;  // whether the object keeps its collider during the transfer
  Quaternion Rot;             // rotation the object takes at the start
  float MoveDelay = 0;        // seconds from the action's start until the movement begins
  // When true and the object is a character, a camera that follows that character's player follows the source instead
  // while the action runs.
  bool ObserveSource = false;
  SkillTransferActionEntity() { ActionType = MyActionType::SkillTransfer; }
  RECORD(SkillTransferActionEntity, StatusActionEntity, StartOffset, TargetOffset, MoveTime, Pos, EndActionId, BeginPos,
         KeepCollider, Rot, MoveDelay, ObserveSource)
};
struct AttachActionEntity : StatusActionEntity {
  int32_t TargetId = 0;              // entity id of the character that this action's character is attached to
  int32_t ExtraActionId = 0;         // action id of an extra action that goes with the attachment
  int32_t AttachedActionCookie = 0;  // cookie of the AttachedActionEntity running on the target
  int32_t ExtraActionCookie = 0;     // cookie of an extra action running on the attaching character
  AttachActionEntity() { ActionType = MyActionType::Attach; }
  RECORD(AttachActionEntity, StatusActionEntity, TargetId, ExtraActionId, AttachedActionCookie, ExtraActionCookie)
};
struct AttachedActionEntity : StatusActionEntity {
  int32_t ProtectActionId = 0;     // action id of a protect action that goes with being attached
  int32_t StatusActionId = 0;      // action id of a status action that goes with being attached
  int32_t AttachActionCookie = 0;  // cookie of the AttachActionEntity running on the source
  AttachedActionEntity() { ActionType = MyActionType::Attached; }
  RECORD(AttachedActionEntity, StatusActionEntity, ProtectActionId, StatusActionId, AttachActionCookie)
};
struct ChargeProtectActionEntity : ProtectActionEntity {
  int32_t MaxProtectValue = 0;  // value up to which the shield charges
  float ChargeTime = 0;         // seconds to charge from 0 to MaxProtectValue
  ChargeProtectActionEntity() { ActionType = MyActionType::Shield; }
  RECORD(ChargeProtectActionEntity, ProtectActionEntity, MaxProtectValue, ChargeTime)

  float ChargedAt(float time) const { return ChargeTime > 0 ? MaxProtectValue * time / ChargeTime : MaxProtectValue; }
};
