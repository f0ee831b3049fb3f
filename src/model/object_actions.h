#pragma once
// Actions that run on anything: falling, drifting, riding, being caught. See also character_actions.h.

#include "model/action_entity.h"
#include "model/source_info.h"
#include "protocol/message_bases.h"

struct DisableActionEntity : ActionEntity {
  DisableActionEntity() { ActionType = MyActionType::Disable; }
  RECORD(DisableActionEntity, ActionEntity)
};
struct FallActionEntity : ActionEntity {
  Vector3 StartPos;     // where the fall starts; the object is placed there when the action starts
  Quaternion StartRot;  // the object's rotation when the fall starts
  float StartSpd = 0;   // downward speed at the start, units per second
  float Grivaty = 10;   // downward acceleration, units per second squared
  Vector3 Speed;        // drift velocity at the start, units per second
  Vector3 RotSpeed;     // spin as Euler angles in degrees per second, applied on top of StartRot
  FallActionEntity() { ActionType = MyActionType::Fall; }
  RECORD(FallActionEntity, ActionEntity, StartPos, StartRot, StartSpd, Grivaty, Speed, RotSpeed)
};
// It runs on a weapon or item while that lies in a character's bag.
struct InBagActionEntity : ActionEntity {
  int32_t CharacterId = 0;  // entity id of the character whose bag holds the object
  int32_t BagIndex = 0;     // index of the BagCell in that character's Bag that holds the object
  InBagActionEntity() { ActionType = MyActionType::EntityInBag; }
  RECORD(InBagActionEntity, ActionEntity, CharacterId, BagIndex)
};
struct RidePlaneActionEntity : ActionEntity {
  int32_t PlaneId = 0;   // entity id of the PlaneEntity that carries the character
  int32_t EffectId = 0;  // effect trigger started on the character for the ride
  RidePlaneActionEntity() { ActionType = MyActionType::RidePlane; }
  RECORD(RidePlaneActionEntity, ActionEntity, PlaneId, EffectId)
};
struct TransferActionEntity : ActionEntity {
  Vector3 Pos;  // the position the object is moved to
  List<Ref<ActionEntity>> ActionList;
  TransferActionEntity() { ActionType = MyActionType::Transfer; }
  RECORD(TransferActionEntity, ActionEntity, Pos, ActionList)
};
struct DriftingActionEntity : ActionEntity {
  Vector3 StartPos;  // where the drift starts; the object is placed there when the action starts
  Quaternion StartRot;
  float Speed = 0;       // drift speed, units per second
  Vector3 Dir;           // drift direction; not normalised, so its length scales the speed
  int32_t EffectID = 0;  // effect trigger started on the object
  Vector3 PosOffset;     // offset added to StartPos for the path of the drift
  float DieDelay = 0;    // seconds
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
  int32_t Exp = 0;    // experience added to the character
  int32_t Level = 0;  // levels added to the character
  // HP added to the character (negative takes HP away), scaled by the HP-change scale that ChangeHpType selects; the
  // resulting change of the character's HP is reported as a cure.
  int32_t Hp = 0;
  int32_t Anger = 0;    // anger added to the character
  bool HpToExp = true;  // HP beyond the maximum may turn into experience, where the match's settings allow it
  bool UseSourceHp = false;
  bool UseGlobalEffect = true;  // start the shared buff pick-up effect on the character
  int32_t EffectId = 0;         // effect trigger started on the character; none when below 1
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
  uint32_t NavMask = 0;  // navigation area mask, one bit per area, that the drift may cross
  int32_t EffectID = 0;
  Vector3 PosOffset;
  float DieDelay = 0;
  NavDriftingActionEntity() { ActionType = MyActionType::Drifting; }
  RECORD(NavDriftingActionEntity, ActionEntity, StartPos, StartRot, Speed, Dir, NavMask, EffectID, PosOffset, DieDelay)
};
struct RideActionEntity : TimedActionEntity {
  int32_t BeenRideCharacterId = 0;   // entity id of the mount
  int32_t BeenRideActionCookie = 0;  // cookie of the mount's running BeenRideActionEntity
  int32_t RiderStatusCookie = 0;     // cookie of an action on the rider itself that lasts as long as the ride
  int32_t Seat = 0;                  // seat index on the mount, from 0
  RideActionEntity() { ActionType = MyActionType::Ride; }
  RECORD(RideActionEntity, TimedActionEntity, BeenRideCharacterId, BeenRideActionCookie, RiderStatusCookie, Seat)
};
struct StepCountActionEntity : TimedActionEntity {
  int32_t MaxStep = 1;  // highest step count
  int32_t Step = 1;     // the current step count; handed to the effect trigger as its parameter "status_step"
  bool UseMergeLeftTime = false;
  int32_t EffectId = 0;  // effect trigger started on the object while the action runs; none when below 1
  bool RestartWhileExceed = false;
  int32_t StepEndAction = 0;
  StepCountActionEntity() { Time = -1; }
  RECORD(StepCountActionEntity, TimedActionEntity, MaxStep, Step, UseMergeLeftTime, EffectId, RestartWhileExceed,
         StepEndAction)
};
// It runs on the controller, while the controlled character runs a BeenControlActionEntity.
struct ControlActionEntity : TimedActionEntity {
  int32_t BeenControlCharacterId = 0;   // entity id of the controlled character
  int32_t BeenControlActionCookie = 0;  // cookie of the controlled character's running BeenControlActionEntity
  // Cookie of an action on the controller itself that lasts as long as the control; it is ended, as broken, when the
  // control ends.
  int32_t ControllerStatusCookie = 0;
  ControlActionEntity() { ActionType = MyActionType::Control; }
  RECORD(ControlActionEntity, TimedActionEntity, BeenControlCharacterId, BeenControlActionCookie,
         ControllerStatusCookie)
};

// ---- movement and capture

// A character caught by a part of a weapon that flies out and comes back.
struct CatchedByWeaponPartActionEntity : ActionEntity {
  ::SourceInfo SourceInfo;
  int32_t CatchWeaponId = 0;  // entity id of the catching weapon
  int32_t CatchCookie = 0;    // cookie of the catching action on the source character
  // Seconds over which the caught character glides, eased, to the weapon part's position once the weapon has ended a
  // WeaponPartBack action; 0 or less: no glide.
  float DropDelay = 0;
  int32_t EndActionId = 0;
  // Cool-down given to the catching weapon when the catch ends on a character of another faction than the source (a
  // negative value stands for the weapon's own attack-skill cool-down, 0 for none).
  float Cd = 0;
  CatchedByWeaponPartActionEntity() { ActionType = MyActionType::Catched; }
  RECORD_BASE(CatchedByWeaponPartActionEntity, ActionEntity, SourceInfo, CatchWeaponId, CatchCookie, DropDelay,
              EndActionId, Cd)
};
struct AnimationMoveActionEntity : ActionEntity {
  // The track: the name under which the animation data holds it, its file name without the extension.
  Text AnimationTrackName;
  bool UseStandardStartPos = true;  // true: the track's start point is the origin
  // True: the track's end point is the standard track end point (0, 0, 10) of the shared constants,
  // STANDARD_TRACK_END_POS; false: the track's sample at its end.
  bool UseStandardEndPos = true;
  // True, on a character: the move starts at StartPos and runs through the character's navigation movement.
  bool NavMove = true;
  Vector3 Pos;                // end point of the move
  float Speed = 0;            // playback rate: track time = seconds since the action's start x Speed
  bool UseRot = false;        // true: the object's rotation follows the track's rotation, turned like the track
  int32_t EffectId = 0;       // trigger id started on the object when the move starts and ended when the track ends
  float EndEffectLength = 0;  // seconds the action goes on after the track has ended
  Vector3 StartPos;           // start point of the move when NavMove is true
  AnimationMoveActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(AnimationMoveActionEntity, ActionEntity, AnimationTrackName, UseStandardStartPos, UseStandardEndPos, NavMove,
         Pos, Speed, UseRot, EffectId, EndEffectLength, StartPos)
};
struct AnimationGlobalMoveActionEntity : ActionEntity {
  Text AnimationTrackName;  // the track, named as in AnimationMoveActionEntity
  float Speed = 0;          // playback rate, as in AnimationMoveActionEntity
  bool Loop = false;        // true: track time wraps at the track's length and the action does not end by itself
  AnimationGlobalMoveActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(AnimationGlobalMoveActionEntity, ActionEntity, AnimationTrackName, Speed, Loop)
};
struct ActionListInActionEntity : ActionEntity {
  List<int32_t> ActionList = Empty, RateList = Empty;
  RECORD(ActionListInActionEntity, ActionEntity, ActionList, RateList)
};
struct CatchedWithDamageByWeaponPartActionEntity : CatchedByWeaponPartActionEntity {
  float DamageMinDistance = 2;
  float DamageFactor = 5;
  // Trigger id run from the caught character to the owner of the catching weapon while the catch lasts, when it is 1
  // or more.
  int32_t DamageEffectId = 0;
  int32_t SkillId = 0;  // skill id of the damage
  float DamagePerDistance = 0, DamageInterval = 0.33f;
  CatchedWithDamageByWeaponPartActionEntity() { ActionType = MyActionType::Catched; }
  RECORD(CatchedWithDamageByWeaponPartActionEntity, CatchedByWeaponPartActionEntity, DamageMinDistance, DamageFactor,
         DamageEffectId, SkillId, DamagePerDistance, DamageInterval)
};
struct WeaponChargeActionEntity : CharacterActionEntity {
  int32_t PropCookie = 0;  // key of the property layer that the charge puts on the character
  float Interval = 0;
  float Percent = 0;                 // fixed charge fraction, used when Time is 0 or less
  float Time = 0;                    // seconds of a full charge
  List<PropType> PropKeys = Empty;   // property keys of the charge, parallel to PropValues
  List<int32_t> PropValues = Empty;  // value of each key at full charge
  PropMap SkillPropDict = Empty;     // skill properties of the charge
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
  int32_t CatchCookie = 0;    // cookie of the catching action on the catching weapon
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
