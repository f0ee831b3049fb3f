#pragma once
// The bases of running actions, and of what tells their end.

#include "model/action_type.h"
#include "model/prop_type.h"
#include "model/source_info.h"
#include "protocol/bases.h"

struct ActionEndInfo;

struct ActionEntity : MySerializable {
  int32_t Cookie = 0;
  MyActionType ActionType{};
  MySubActionType SubActionType{};  // sub-kind, tested by the sub-action conflict rules
  int32_t RelativeStartTime = 0;
  bool EndWhenPersistentRemove = true;
  List<Ref<ActionEndInfo>> EndInfoList = Empty;
  int32_t ActionId = 0;
  RECORD_BASE(ActionEntity, MySerializable, Cookie, ActionType, SubActionType, RelativeStartTime,
              EndWhenPersistentRemove, EndInfoList, ActionId)
};
struct TimedActionEntity : ActionEntity {
  float Time = 0;  // seconds
  Map<PropType, int32_t> SourceProp = Empty;
  RECORD_BASE(TimedActionEntity, ActionEntity, Time, SourceProp)
};
struct StatusActionEntity : TimedActionEntity {
  int32_t EffectID = 0;
  bool EffectTransfer = true, UseGlobalEffect = false;
  List<PropType> PropKeys = Empty;
  List<int32_t> PropValues = Empty;
  ::SourceInfo SourceInfo;
  int32_t EndEffectId = 0;
  uint32_t AiMoveMask = 0;
  ActionStatusType StatusType{};
  RECORD_BASE(StatusActionEntity, TimedActionEntity, EffectID, EffectTransfer, UseGlobalEffect, PropKeys, PropValues,
              SourceInfo, EndEffectId, AiMoveMask, StatusType)
};
struct ImmediateActionEntity : ActionEntity {
  RECORD_BASE(ImmediateActionEntity, ActionEntity)
};
struct ActionEndInfo : MySerializable {
  int32_t Cookie = 0;
  RECORD_BASE(ActionEndInfo, MySerializable, Cookie)
};
struct PosActionEndInfo : ActionEndInfo {
  Vector3 Pos;
  Quaternion Rot;
  RECORD(PosActionEndInfo, ActionEndInfo, Pos, Rot)
};
struct AccessoryActionEntity : ActionEntity {
  RECORD_BASE(AccessoryActionEntity, ActionEntity)
};
struct CharacterActionEntity : ActionEntity {
  RECORD_BASE(CharacterActionEntity, ActionEntity)
};
struct CharacterTimedActionEntity : ActionEntity {
  float Time = 0;
  RECORD_BASE(CharacterTimedActionEntity, ActionEntity, Time)
};
struct DirectionActionEntity : ActionEntity {
  Vector3 Pos, Dir;
  RECORD_BASE(DirectionActionEntity, ActionEntity, Pos, Dir)
};
struct WeaponActionEntity : ActionEntity {
  RECORD_BASE(WeaponActionEntity, ActionEntity)
};
