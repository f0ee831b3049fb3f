#pragma once

#include "model/action_entity.h"
#include "model/source_info.h"
#include "protocol/message_bases.h"

struct DisableActionEntity : ActionEntity {
  DisableActionEntity() { ActionType = MyActionType::Disable; }
  RECORD(DisableActionEntity, ActionEntity)
};
struct FallActionEntity : ActionEntity {
  Vector3 StartPos;
  Quaternion StartRot;
  float StartSpd = 0;  // downward speed at the start, units per second
  float Grivaty = 10;  // downward acceleration, units per second squared
  Vector3 Speed;       // drift velocity at the start, units per second
  Vector3 RotSpeed;
  FallActionEntity() { ActionType = MyActionType::Fall; }
  RECORD(FallActionEntity, ActionEntity, StartPos, StartRot, StartSpd, Grivaty, Speed, RotSpeed)
};
// It runs on a weapon or item while that lies in a character's bag
struct InBagActionEntity : ActionEntity {
  int32_t CharacterId = 0;  // entity id of the character whose bag holds the object
  int32_t BagIndex = 0;
  InBagActionEntity() { ActionType = MyActionType::EntityInBag; }
  RECORD(InBagActionEntity, ActionEntity, CharacterId, BagIndex)
};
struct RidePlaneActionEntity : ActionEntity {
  int32_t PlaneId = 0;  // entity id of the PlaneEntity that carries the character
  int32_t EffectId = 0;
  RidePlaneActionEntity() { ActionType = MyActionType::RidePlane; }
  RECORD(RidePlaneActionEntity, ActionEntity, PlaneId, EffectId)
};
struct TransferActionEntity : ActionEntity {
  Vector3 Pos;
  List<Ref<ActionEntity>> ActionList;
  TransferActionEntity() { ActionType = MyActionType::Transfer; }
  RECORD(TransferActionEntity, ActionEntity, Pos, ActionList)
};
struct DriftingActionEntity : ActionEntity {
  Vector3 StartPos;
  Quaternion StartRot;
  float Speed = 0;  // drift speed, units per second
  Vector3 Dir;
  int32_t EffectID = 0;
  Vector3 PosOffset;
  float DieDelay = 0;  // seconds
  DriftingActionEntity() { ActionType = MyActionType::Drifting; }
  RECORD(DriftingActionEntity, ActionEntity, StartPos, StartRot, Speed, Dir, EffectID, PosOffset, DieDelay)
};
struct AdditionStatusActionEntity : TimedActionEntity {
  List<MyActionType> ActionTypes = Empty;
  int32_t AdditionActionId = 0;
  AdditionStatusActionEntity() { ActionType = MyActionType::AdditionStatus; }
  RECORD(AdditionStatusActionEntity, TimedActionEntity, ActionTypes, AdditionActionId)
};
struct PassiveBuffActionEntity : ActionEntity {
  int32_t Exp = 0, Level = 0, Hp = 0, Anger = 0;
  bool HpToExp = true, UseSourceHp = false, UseGlobalEffect = true;
  int32_t EffectId = 0;
  bool HpBaseOnSourceAttack = false;
  ::ChangeHpType ChangeHpType{};
  RECORD(PassiveBuffActionEntity, ActionEntity, Exp, Level, Hp, Anger, HpToExp, UseSourceHp, UseGlobalEffect, EffectId,
         HpBaseOnSourceAttack, ChangeHpType)
};
struct NavDriftingActionEntity : ActionEntity {
  Vector3 StartPos;
  Quaternion StartRot;
  float Speed = 0;
  Vector3 Dir;
  uint32_t NavMask = 0;
  int32_t EffectID = 0;
  Vector3 PosOffset;
  float DieDelay = 0;
  NavDriftingActionEntity() { ActionType = MyActionType::Drifting; }
  RECORD(NavDriftingActionEntity, ActionEntity, StartPos, StartRot, Speed, Dir, NavMask, EffectID, PosOffset, DieDelay)
};
struct RideActionEntity : TimedActionEntity {
  int32_t BeenRideCharacterId = 0;  // entity id of the mount
  int32_t BeenRideActionCookie = 0, RiderStatusCookie = 0, Seat = 0;
  RideActionEntity() { ActionType = MyActionType::Ride; }
  RECORD(RideActionEntity, TimedActionEntity, BeenRideCharacterId, BeenRideActionCookie, RiderStatusCookie, Seat)
};
struct StepCountActionEntity : TimedActionEntity {
  int32_t MaxStep = 1, Step = 1;
  bool UseMergeLeftTime = false;
  int32_t EffectId = 0;
  bool RestartWhileExceed = false;
  int32_t StepEndAction = 0;
  StepCountActionEntity() { Time = -1; }
  RECORD(StepCountActionEntity, TimedActionEntity, MaxStep, Step, UseMergeLeftTime, EffectId, RestartWhileExceed,
         StepEndAction)
};
// It runs on the controller, while the controlled character runs a BeenControlActionEntity
struct ControlActionEntity : TimedActionEntity {
  int32_t BeenControlCharacterId = 0;  // entity id of the controlled character
  int32_t BeenControlActionCookie = 0, ControllerStatusCookie = 0;
  ControlActionEntity() { ActionType = MyActionType::Control; }
  RECORD(ControlActionEntity, TimedActionEntity, BeenControlCharacterId, BeenControlActionCookie,
         ControllerStatusCookie)
};

// ---- movement and capture

// A character caught by a part of a weapon that flies out and comes back.
struct CatchedByWeaponPartActionEntity : ActionEntity {
  ::SourceInfo SourceInfo;
  int32_t CatchWeaponId = 0;  // entity id of the catching weapon
  int32_t CatchCookie = 0;
  float DropDelay = 0;
  int32_t EndActionId = 0;
  float Cd = 0;
  CatchedByWeaponPartActionEntity() { ActionType = MyActionType::Catched; }
  RECORD_BASE(CatchedByWeaponPartActionEntity, ActionEntity, SourceInfo, CatchWeaponId, CatchCookie, DropDelay,
              EndActionId, Cd)
};
struct AnimationMoveActionEntity : ActionEntity {
  Text AnimationTrackName;
  bool UseStandardStartPos = true, UseStandardEndPos = true, NavMove = true;
  Vector3 Pos;
  float Speed = 0;
  bool UseRot = false;
  int32_t EffectId = 0;
  float EndEffectLength = 0;  // seconds the action goes on after the track has ended
  Vector3 StartPos;
  AnimationMoveActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(AnimationMoveActionEntity, ActionEntity, AnimationTrackName, UseStandardStartPos, UseStandardEndPos, NavMove,
         Pos, Speed, UseRot, EffectId, EndEffectLength, StartPos)
};
struct AnimationGlobalMoveActionEntity : ActionEntity {
  Text AnimationTrackName;
  float Speed = 0;
  bool Loop = false;
  AnimationGlobalMoveActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(AnimationGlobalMoveActionEntity, ActionEntity, AnimationTrackName, Speed, Loop)
};
struct ActionListInActionEntity : ActionEntity {
  List<int32_t> ActionList = Empty, RateList = Empty;
  RECORD(ActionListInActionEntity, ActionEntity, ActionList, RateList)
};
struct CatchedWithDamageByWeaponPartActionEntity : CatchedByWeaponPartActionEntity {
  float DamageMinDistance = 2, DamageFactor = 5;
  int32_t DamageEffectId = 0, SkillId = 0;
  float DamagePerDistance = 0, DamageInterval = 0.33f;
  CatchedWithDamageByWeaponPartActionEntity() { ActionType = MyActionType::Catched; }
  RECORD(CatchedWithDamageByWeaponPartActionEntity, CatchedByWeaponPartActionEntity, DamageMinDistance, DamageFactor,
         DamageEffectId, SkillId, DamagePerDistance, DamageInterval)
};
struct WeaponChargeActionEntity : CharacterActionEntity {
  int32_t PropCookie = 0;
  float Interval = 0, Percent = 0;
  float Time = 0;  // seconds of a full charge
  List<PropType> PropKeys = Empty;
  List<int32_t> PropValues = Empty;
  PropMap SkillPropDict = Empty;
  WeaponChargeActionEntity() { ActionType = MyActionType::WeaponCharge; }
  RECORD(WeaponChargeActionEntity, CharacterActionEntity, PropCookie, Interval, Percent, Time, PropKeys, PropValues,
         SkillPropDict)

  PropMap Props() const;                 // at full charge; a repeated key or a missing value throws
  PropMap PropsAt(float percent) const;  // what the character gets at this share of it
};
// A character or a weapon caught and carried by a weapon.
struct CatchedByWeaponActionEntity : ActionEntity {
  int32_t CatchedActionId = 0;
  Vector3 DropOffset;
  ::SourceInfo SourceInfo;
  int32_t CatchCookie = 0;
  int32_t CatchWeaponId = 0;  // entity id of the catching weapon
  CatchedByWeaponActionEntity() { ActionType = MyActionType::Catched; }
  RECORD(CatchedByWeaponActionEntity, ActionEntity, CatchedActionId, DropOffset, SourceInfo, CatchCookie, CatchWeaponId)
};
// A character standing under a roof.
struct HideRoofActionEntity : CharacterActionEntity {
  int32_t RoofId = 0;  // entity id of the roof region the character is under
  HideRoofActionEntity() { ActionType = MyActionType::RoofHide; }
  RECORD(HideRoofActionEntity, CharacterActionEntity, RoofId)
};
