#pragma once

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
  int32_t Step = 0;
  RECORD(StepStatusActionEntity, ActionEntity, StepStatusIndex, Step)
};
struct TierStatusActionEntity : StatusActionEntity {
  int32_t Tier = 1, MaxTier = 0;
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
  int32_t ActionOnEnd = 0;
  bool DoActionWhileBreak = false;
  RECORD(EndActionOnStatusActionEntity, StatusActionEntity, ActionOnEnd, DoActionWhileBreak)
};
struct FrozenActionEntity : StatusActionEntity {
  FrozenActionEntity() { ActionType = MyActionType::Freeze; }
  RECORD(FrozenActionEntity, StatusActionEntity)
};
struct CoveredByBubbleActionEntity : StatusActionEntity {
  int32_t AdditionAction = 0;
  int32_t BubbleId = 0;  // entity id of the bubble that covers the character
  CoveredByBubbleActionEntity() { ActionType = MyActionType::CoveredByBubble; }
  RECORD(CoveredByBubbleActionEntity, StatusActionEntity, AdditionAction, BubbleId)
};
struct FlatActionEntity : StatusActionEntity {
  int32_t EndTrigger = 0, HideWeaponActionId = 0;
  FlatActionEntity() { ActionType = MyActionType::Flat; }
  RECORD(FlatActionEntity, StatusActionEntity, EndTrigger, HideWeaponActionId)
};
struct InDeepWaterActionEntity : StatusActionEntity {
  int32_t HideWeaponActionId = 0;
  InDeepWaterActionEntity() { ActionType = MyActionType::InDeepWater; }
  RECORD(InDeepWaterActionEntity, StatusActionEntity, HideWeaponActionId)
};
struct HideSmokeActionEntity : StatusActionEntity {
  int32_t SmokeId = 0;
  HideSmokeActionEntity() { ActionType = MyActionType::SmokeHide; }
  RECORD(HideSmokeActionEntity, StatusActionEntity, SmokeId)
};
struct DirectionStatusActionEntity : StatusActionEntity {
  Vector3 Pos, Dir;
  DirectionStatusActionEntity() { ActionType = MyActionType::Status; }
  RECORD(DirectionStatusActionEntity, StatusActionEntity, Pos, Dir)
};
struct ScaredActionEntity : StatusActionEntity {
  float Range = 0, MoveIntervalMin = 0, MoveIntervalMax = 0;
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
  int32_t SkillId = 0;
  int32_t HitTriggerIndex = 0;  // index of a hit trigger in that skill's trigger list
  int32_t FirstHitTriggerIndex = -1;
  float IntervalTime = 0;  // time between hits, in seconds
  int32_t SkillAttackValue = 0;
  float SkillTimeOffset = 1, SkillAttackPercent = 0;
  RECORD(TickDamageActionEntity, StatusActionEntity, SkillId, HitTriggerIndex, FirstHitTriggerIndex, IntervalTime,
         SkillAttackValue, SkillTimeOffset, SkillAttackPercent)
};
struct ProtectActionEntity : StatusActionEntity {
  int32_t ProtectValue = 0;
  List<DamageType> ExcludeDamageType;
  int32_t HitEffectId = 0, CurValue = 0;
  ProtectActionEntity() { ActionType = MyActionType::Shield; }
  RECORD_BASE(ProtectActionEntity, StatusActionEntity, ProtectValue, ExcludeDamageType, HitEffectId, CurValue)
};
struct ShieldActionEntity : StatusActionEntity {
  List<MyActionType> FilterStatusList = Empty;
  Vector3 CenterOffset;
  ShieldActionEntity() { ActionType = MyActionType::Shield; }
  RECORD(ShieldActionEntity, StatusActionEntity, FilterStatusList, CenterOffset)
};
struct AttractedActionEntity : StatusActionEntity {
  float MaxLength = 0;
  float MaxSpeed = 0;  // pull speed at the centre, in scene units per second
  float ExpRatio = 0;
  Vector3 CenterOffset;
  float CenterRadius = 0;
  float AttractedActionTime = 0;  // time of the attracted action, in seconds
  int32_t AttractedActionId = 0;
  AttractedActionEntity() { ActionType = MyActionType::Attracted; }
  RECORD(AttractedActionEntity, StatusActionEntity, MaxLength, MaxSpeed, ExpRatio, CenterOffset, CenterRadius,
         AttractedActionTime, AttractedActionId)
};
struct SkillTransferActionEntity : StatusActionEntity {
  Vector3 StartOffset, TargetOffset;
  float MoveTime = 0;  // seconds taken to cover the path
  Vector3 Pos;
  int32_t EndActionId = 0;
  Vector3 BeginPos;
  bool KeepCollider = false;
  Quaternion Rot;
  float MoveDelay = 0;  // seconds from the action's start until the movement begins
  bool ObserveSource = false;
  SkillTransferActionEntity() { ActionType = MyActionType::SkillTransfer; }
  RECORD(SkillTransferActionEntity, StatusActionEntity, StartOffset, TargetOffset, MoveTime, Pos, EndActionId, BeginPos,
         KeepCollider, Rot, MoveDelay, ObserveSource)
};
struct AttachActionEntity : StatusActionEntity {
  int32_t TargetId = 0, ExtraActionId = 0, AttachedActionCookie = 0, ExtraActionCookie = 0;
  AttachActionEntity() { ActionType = MyActionType::Attach; }
  RECORD(AttachActionEntity, StatusActionEntity, TargetId, ExtraActionId, AttachedActionCookie, ExtraActionCookie)
};
struct AttachedActionEntity : StatusActionEntity {
  int32_t ProtectActionId = 0, StatusActionId = 0, AttachActionCookie = 0;
  AttachedActionEntity() { ActionType = MyActionType::Attached; }
  RECORD(AttachedActionEntity, StatusActionEntity, ProtectActionId, StatusActionId, AttachActionCookie)
};
struct ChargeProtectActionEntity : ProtectActionEntity {
  int32_t MaxProtectValue = 0;
  float ChargeTime = 0;  // seconds to charge from 0 to MaxProtectValue
  ChargeProtectActionEntity() { ActionType = MyActionType::Shield; }
  RECORD(ChargeProtectActionEntity, ProtectActionEntity, MaxProtectValue, ChargeTime)

  float ChargedAt(float time) const { return ChargeTime > 0 ? MaxProtectValue * time / ChargeTime : MaxProtectValue; }
};
