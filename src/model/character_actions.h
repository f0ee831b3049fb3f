#pragma once

#include "core/event.h"
#include "model/action_entity.h"
#include "model/source_info.h"
#include "protocol/message_bases.h"

// ---- movement

ENUM(RotateDirection, CW = 1, CCW = -1)

// A push along a straight line.
struct KnockBackActionEntity : DirectionActionEntity {
  float Speed = 0;  // speed of the constant-speed phase, world units per second
  float Length = 0, AccelerateLength = 0, MaxLength = 0;
  KnockBackActionEntity() { ActionType = MyActionType::Knockback; }
  RECORD_BASE(KnockBackActionEntity, DirectionActionEntity, Speed, Length, AccelerateLength, MaxLength)
};

// A walk in one direction at a constant speed.
struct MoveActionEntity : CharacterActionEntity {
  bool UserMove = false;
  Vector3 StartPos, Dir;
  int32_t Speed = 0;      // speed of the walk, world units per second × 10000
  int32_t TurnSpeed = 0;  // turning speed towards Dir, degrees per second
  MoveActionEntity() { ActionType = MyActionType::Move; }
  RECORD_BASE(MoveActionEntity, CharacterActionEntity, UserMove, StartPos, Dir, Speed, TurnSpeed)
};
// A slide that slows down to a stop.
struct SlideActionEntity : CharacterActionEntity {
  bool UserMove = false;
  Vector3 StartPos;
  int32_t Dec = 0;
  float NSpd = 0;  // speed at the start of the slide, world units per second
  Vector3 NDir;
  SlideActionEntity() { ActionType = MyActionType::Slide; }
  RECORD(SlideActionEntity, CharacterActionEntity, UserMove, StartPos, Dec, NSpd, NDir)
};
// A walk along a path of waypoints.
struct NavMoveActionEntity : CharacterActionEntity {
  List<Vector3> Path;
  int32_t Speed = 0;      // speed, world units per second × 10000
  int32_t TurnSpeed = 0;  // turning speed towards each leg's direction, degrees per second
  NavMoveActionEntity() { ActionType = MyActionType::NavMove; }
  RECORD(NavMoveActionEntity, CharacterActionEntity, Path, Speed, TurnSpeed)
};
// A turn to face a direction.
struct TurnActionEntity : CharacterActionEntity {
  Vector3 Dir;
  int32_t TurnSpeed = 0;  // turning speed, degrees per second
  Quaternion SourceRot;
  TurnActionEntity() { ActionType = MyActionType::Turn; }
  RECORD_BASE(TurnActionEntity, CharacterActionEntity, Dir, TurnSpeed, SourceRot)
};
// A timed level step of a character.
struct ScaleActionEntity : CharacterTimedActionEntity {
  int32_t ScaleLevel = 0;
  ScaleActionEntity() { ActionType = MyActionType::Scale; }
  RECORD(ScaleActionEntity, CharacterTimedActionEntity, ScaleLevel)
};
// A character knocked flying in a straight line.
struct LinearFlyActionEntity : CharacterActionEntity {
  float Speed = 0;  // speed of the flight, world units per second
  float RotSpeed = 0, Length = 0;
  Vector3 Pos;
  Quaternion Rot;
  int32_t SkillId = 0;
  Vector3 TargetPos;
  Text TrackAnim;
  bool UseTrack = false;
  bool HitOnEnd = false;  // never travels
  LinearFlyActionEntity() { ActionType = MyActionType::KnockFly; }
  RECORD(LinearFlyActionEntity, CharacterActionEntity, Speed, RotSpeed, Length, Pos, Rot, SkillId, TargetPos, TrackAnim,
         UseTrack)
};
// The move that a skill gives its caster.
struct SkillMoveActionEntity : CharacterActionEntity {
  bool Local = true, LocalDir = false, NavMove = true;
  Vector3 Pos;
  float Speed = 0;         // speed at the start, world units per second
  float Acceleration = 0;  // change of the speed, world units per second squared
  float Time = 0;
  int32_t EffectId = 0;
  bool TargetInNav = false;
  Vector3 StartPos;
  Text TrackName;
  float TrackLength = 10;
  bool DontScaleTrackY = false;
  SkillMoveActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(SkillMoveActionEntity, CharacterActionEntity, Local, LocalDir, NavMove, Pos, Speed, Acceleration, Time,
         EffectId, TargetInNav, StartPos, TrackName, TrackLength, DontScaleTrackY)
};
struct OwnerMoveByWeaponPartActionEntity : CharacterActionEntity {
  Text TrackName = "";
  Vector3 StartPos;
  float MaxLength = 0;
  Vector3 Dir;
  float MoveSpeed = 0;  // speed, world units per second
  Quaternion Rot;
  float StartDelay = 0;
  int32_t TriggerId = 0;
  OwnerMoveByWeaponPartActionEntity() { ActionType = MyActionType::OwnerMoveByWeaponPart; }
  RECORD(OwnerMoveByWeaponPartActionEntity, CharacterActionEntity, TrackName, StartPos, MaxLength, Dir, MoveSpeed, Rot,
         StartDelay, TriggerId)
};
// A turn that keeps the character facing a target.
struct RestrictTurnActionEntity : TurnActionEntity {
  int32_t TargetId = 0;
  RestrictTurnActionEntity() { ActionType = MyActionType::RestrictTurn; }
  RECORD(RestrictTurnActionEntity, TurnActionEntity, TargetId)
};
// A walk with a speed ramp and a slide carried into it.
struct AccMoveActionEntity : MoveActionEntity {
  int32_t Acc = 0;
  float StartSpd = 0;  // speed at the start of the walk, world units per second
  int32_t Dec = 0;
  float NSpd = 0;
  Vector3 NDir;
  AccMoveActionEntity() { ActionType = MyActionType::Move; }
  RECORD(AccMoveActionEntity, MoveActionEntity, Acc, StartSpd, Dec, NSpd, NDir)
};
// A move along a sampled track.
struct TrackMoveActionEntity : CharacterActionEntity {
  Text TrackName;
  Vector3 Offset, StartPos, TargetPos;
  float MoveToTargetTime = 0;
  int32_t TrackBackActionId = 0;
  bool AutoEnd = false;
  float TrackBackDelay = 0;
  Quaternion Rot;
  TrackMoveActionEntity() { ActionType = MyActionType::TrackMove; }
  RECORD(TrackMoveActionEntity, CharacterActionEntity, TrackName, Offset, StartPos, TargetPos, MoveToTargetTime,
         TrackBackActionId, AutoEnd, TrackBackDelay, Rot)
};
struct BlockTurnActionEntity : StatusActionEntity {
  BlockTurnActionEntity() { ActionType = MyActionType::RestrictTurn; }
  RECORD(BlockTurnActionEntity, StatusActionEntity)
};
// A move that homes in on another object.
struct MoveToTargetActionEntity : CharacterActionEntity {
  int32_t TargetId = 0;
  float MoveSpeed = 0;  // speed, world units per second
  int32_t TriggerId = 0;
  Vector3 StartPos;
  MoveToTargetActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(MoveToTargetActionEntity, CharacterActionEntity, TargetId, MoveSpeed, TriggerId, StartPos)
};
// A rotation in place about the vertical axis, through a given angle or without end.
struct RotateActionEntity : CharacterActionEntity {
  int32_t TurnSpeed = 0;  // base speed of the rotation, degrees per second
  int32_t Angle = 0;      // angle to rotate through, degrees
  Quaternion SourceRot;
  List<PropType> AffectSpeedProps;
  ::RotateDirection RotateDirection = ::RotateDirection::CW;
  PropMap ExtraProp;
  RotateActionEntity() { ActionType = MyActionType::Turn; }
  RECORD(RotateActionEntity, CharacterActionEntity, TurnSpeed, Angle, SourceRot, AffectSpeedProps, RotateDirection,
         ExtraProp)
};
// The end record of a walk, telling where the character stopped and which way it faces.
struct MoveActionEndInfo : ActionEndInfo {
  bool UserStop = false;
  Vector3 Pos;
  Quaternion Rot;
  RECORD(MoveActionEndInfo, ActionEndInfo, UserStop, Pos, Rot)
};

// ---- skill

// A status that a skill's hit puts on a character.
struct HitSkillActionEntity : StatusActionEntity {
  int32_t SkillId = 0, SourceActionId = 0, TargetActionId = 0;
  HitSkillActionEntity() { ActionType = MyActionType::Status; }
  RECORD_BASE(HitSkillActionEntity, StatusActionEntity, SkillId, SourceActionId, TargetActionId)
};
// A lasting skill state of a character.
struct PersistenceSkillActionEntity : CharacterTimedActionEntity {
  int32_t SkillId = 0;
  PersistenceSkillActionEntity() { ActionType = MyActionType::Status; }
  RECORD(PersistenceSkillActionEntity, CharacterTimedActionEntity, SkillId)
};
// A special-weapon status of a character.
struct SpecialWeaponActionEntity : StatusActionEntity {
  int32_t WeaponClassId = 0, WeaponId = 0;
  bool IsWeaponExtern = false;
  SpecialWeaponActionEntity() { ActionType = MyActionType::SpecialWeapon; }
  RECORD(SpecialWeaponActionEntity, StatusActionEntity, WeaponClassId, WeaponId, IsWeaponExtern)
};
// One cast of a skill by a character.
struct SkillActionEntity : CharacterActionEntity {
  int32_t SkillId = 0;
  Vector3 Pos;
  Quaternion Rot;
  List<Vector3> PosList = Empty;
  int32_t SkillClassId = 0;
  RECORD(SkillActionEntity, CharacterActionEntity, SkillId, Pos, Rot, PosList, SkillClassId)
};
// A status tied to the end of a skill.
struct SkillOnEndActionEntity : StatusActionEntity {
  int32_t SkillId = 0, BreakSkillID = 0;
  bool BreakTimeOffset = false;
  SkillOnEndActionEntity() { ActionType = MyActionType::DieSkill; }
  RECORD(SkillOnEndActionEntity, StatusActionEntity, SkillId, BreakSkillID, BreakTimeOffset)
};
// A status tied to the start of a skill.
struct SkillOnStartActionEntity : StatusActionEntity {
  int32_t SkillId = 0;
  bool DestroySkillWhenActionEnd = false;
  SkillOnStartActionEntity() { ActionType = MyActionType::Poison; }
  RECORD(SkillOnStartActionEntity, StatusActionEntity, SkillId, DestroySkillWhenActionEnd)
};
// A status that a transfer skill puts on a character.
struct TransferSkillActionEntity : StatusActionEntity {
  int32_t FallHitSkill = 0, CharacterEnemyEndAction = 0, CharacterFriendEndAction = 0, OtherEndAction = 0;
  Vector3 FrontFallOffset;
  float RandomRadius = 0;
  int32_t NextSkillIndex = 0, NextSkillId = 0;  // the skill that takes the place of a slot meanwhile
  int32_t TransferEndEffect = 0;
  TransferSkillActionEntity() { ActionType = MyActionType::Status; }
  RECORD(TransferSkillActionEntity, StatusActionEntity, FallHitSkill, CharacterEnemyEndAction, CharacterFriendEndAction,
         OtherEndAction, FrontFallOffset, RandomRadius, NextSkillIndex, NextSkillId, TransferEndEffect)
};
struct SpecialWeaponActionEndInfo : ActionEndInfo {
  List<int32_t> IdList;
  List<Ref<ActionEntity>> ActionList;
  RECORD(SpecialWeaponActionEndInfo, ActionEndInfo, IdList, ActionList)
};

// ---- death, revival and property

// The death of a character.
struct DieActionEntity : CharacterActionEntity {
  ::SourceInfo SourceInfo;
  int32_t TriggerID = 0;
  bool UseDefTrigger = false, UseDefAnimation = false;
  Vector3 HitDir;
  bool IsExplosiveDie = false;
  PropMap PropDictBeforeDie;
  int32_t SkillClassId = 0;
  DieActionEntity() { ActionType = MyActionType::Die; }
  RECORD(DieActionEntity, CharacterActionEntity, SourceInfo, TriggerID, UseDefTrigger, UseDefAnimation, HitDir,
         IsExplosiveDie, PropDictBeforeDie, SkillClassId)
};
// The server revives an object that has hit points.
struct ReliveActionEntity : ImmediateActionEntity {
  int32_t Hp = 0;
  float HpPercent = 0, ExpPercent = 0;
  int32_t EffectId = 0, MinExp = 0;
  ReliveActionEntity() { ActionType = MyActionType::Relive; }
  RECORD(ReliveActionEntity, ImmediateActionEntity, Hp, HpPercent, ExpPercent, EffectId, MinExp)

  // What it leaves of health and experience; it never takes health, nor experience below MinExp.
  int32_t HpAfter(int32_t hp, int32_t maxHp) const;
  int32_t ExpAfter(int32_t exp) const;
};
// A rebirth status of a character.
struct RebornActionEntity : StatusActionEntity {
  int32_t RebornHP = 0;
  float FakeStartTime = 0;
  RebornActionEntity() { ActionType = MyActionType::Reborn; }
  RECORD(RebornActionEntity, StatusActionEntity, RebornHP, FakeStartTime)
};
// A status that begins a character's feigned death.
struct FakeDieStartActionEntity : StatusActionEntity {
  int32_t TriggerID = 0;
  bool UseDefTrigger = false;
  Vector3 HitDir;
  bool IsExplosiveDie = false;
  FakeDieStartActionEntity() { ActionType = MyActionType::FakeDieStart; }
  RECORD(FakeDieStartActionEntity, StatusActionEntity, TriggerID, UseDefTrigger, HitDir, IsExplosiveDie)
};
// The feigned-death state of a character, after which it goes on living.
struct FakeDieActionEntity : CharacterActionEntity {
  int32_t RebornHP = 0;
  FakeDieActionEntity() { ActionType = MyActionType::FakeDie; }
  RECORD(FakeDieActionEntity, CharacterActionEntity, RebornHP)
};
// Properties of one level of a level-property table, given to a character for a time.
struct AdditionPropLevelActionEntity : CharacterTimedActionEntity {
  Text LevelType;
  int32_t Level = 0;
  PropMap PropDict = Empty;
  ActionStatusType StatusType{};
  RECORD(AdditionPropLevelActionEntity, CharacterTimedActionEntity, LevelType, Level, PropDict, StatusType)
};
// Properties added to a character from a level-property table, sliding over time between two levels.
struct AdditionPropActionEntity : CharacterActionEntity {
  Text LevelType;
  int32_t MinLevel = 0, MaxLevel = 0;
  float StartPercent = 0;   // fraction at the action's start
  float TargetPercent = 0;  // fraction that the action moves to and then keeps
  float Interval = 0;
  float Speed = 0;  // change of the fraction per second, taken towards TargetPercent
  PropMap PropDict = Empty;
  ActionStatusType StatusType{};
  AdditionPropActionEntity() { ActionType = MyActionType::AdditionProp; }
  RECORD(AdditionPropActionEntity, CharacterActionEntity, LevelType, MinLevel, MaxLevel, StartPercent, TargetPercent,
         Interval, Speed, PropDict, StatusType)

  float PercentAt(float time) const;  // the fraction reached after that many seconds
};
// A countdown status on a character.
struct CountDownActionEntity : StatusActionEntity {
  int32_t SkillId = 0, BreakSkillID = 0;
  bool BreakTimeOffset = false;
  float CrazyCountRate = 0.3f;
  int32_t CountDown = 0;
  List<int32_t> CountDownList = Empty;
  CountDownActionEntity() { ActionType = MyActionType::Status; }
  RECORD(CountDownActionEntity, StatusActionEntity, SkillId, BreakSkillID, BreakTimeOffset, CrazyCountRate, CountDown,
         CountDownList)
};
// A status that ties a character to a source character.
struct SyncStatusActionEntity : CharacterActionEntity {
  ::SourceInfo SourceInfo;
  int32_t EffectId = 0, SyncLevel = 0, ExtraActionId = 0, SyncHpEffectId = 0, SyncAngerEffectId = 0;
  int32_t SyncStatusEffectId = 0;
  SyncStatusActionEntity() { ActionType = MyActionType::SyncStatus; }
  RECORD(SyncStatusActionEntity, CharacterActionEntity, SourceInfo, EffectId, SyncLevel, ExtraActionId, SyncHpEffectId,
         SyncAngerEffectId, SyncStatusEffectId)
};

// ---- catch, throw and ride

// A character throws the weapon that it holds.
struct ThrowWeaponActionEntity : TimedActionEntity {
  Vector3 Pos;
  Quaternion Rot;
  bool Drag = false;
  float Length = 0, Speed = -1;
  int32_t EffectID = 0;
  Vector3 TargetPos;
  bool HasTargetPos = false;
  Text ThrowAnimation;
  ThrowWeaponActionEntity() { ActionType = MyActionType::Throw; }
  RECORD(ThrowWeaponActionEntity, TimedActionEntity, Pos, Rot, Drag, Length, Speed, EffectID, TargetPos, HasTargetPos,
         ThrowAnimation)
};
// A character catches a weapon.
struct CatchWeaponActionEntity : TimedActionEntity {
  bool DoCatchAnim = true;
  CatchWeaponActionEntity() { ActionType = MyActionType::CatchWeapon; }
  RECORD(CatchWeaponActionEntity, TimedActionEntity, DoCatchAnim)
};
// The catcher's side of a catch.
struct CatchCharacterActionEntity : TimedActionEntity {
  int32_t ShieldActionId = 0, CatchedCharacterId = 0, CatchedActionCookie = 0;
  bool UpdateCatchState = false;
  CatchCharacterActionEntity() { ActionType = MyActionType::CatchCharacter; }
  RECORD(CatchCharacterActionEntity, TimedActionEntity, ShieldActionId, CatchedCharacterId, CatchedActionCookie,
         UpdateCatchState)
};
// The caught character's side of a catch.
struct CatchedActionEntity : CharacterActionEntity {
  int32_t CatchCharacterId = 0, CatchCookie = 0, EffectId = 0;
  CatchedActionEntity() { ActionType = MyActionType::Catched; }
  RECORD(CatchedActionEntity, CharacterActionEntity, CatchCharacterId, CatchCookie, EffectId)
};
// The catcher throws the character that it holds.
struct ThrowCharacterActionEntity : TimedActionEntity {
  Quaternion Rot;
  ThrowCharacterActionEntity() { ActionType = MyActionType::Throw; }
  RECORD(ThrowCharacterActionEntity, TimedActionEntity, Rot)
};
// A character that other characters ride.
struct BeenRideActionEntity : CharacterActionEntity {
  List<int32_t> RiderIds;  // one entry per seat, indexed by seat number
  List<int32_t> RideActionCookies;
  int32_t BeenRideStatusCookie = 0;
  bool ScaleByRider = false;
  BeenRideActionEntity() { ActionType = MyActionType::BeenRide; }
  RECORD(BeenRideActionEntity, CharacterActionEntity, RiderIds, RideActionCookies, BeenRideStatusCookie, ScaleByRider)

  // Seat 0 steers. A seat below 1 is free; false when it is taken or there is none.
  bool AddRider(int32_t seat, int32_t id, int32_t cookie);
  void RemoveRider(int32_t seat, int32_t riderId);
  Event<BeenRideActionEntity&> OnSeatUpdated;  // after every change
};
// A part of the character that leaves it and flies.
struct CharacterPartFlyActionEntity : CharacterActionEntity {
  Text TrackName = "";
  Vector3 StartPos;
  float Speed = 0;
  int32_t FlyEffectId = 0;
  float MaxLength = 0;
  Quaternion Rot;
  int32_t TargetId = 0;
  CharacterPartFlyActionEntity() { ActionType = MyActionType::CharacterPartFly; }
  RECORD(CharacterPartFlyActionEntity, CharacterActionEntity, TrackName, StartPos, Speed, FlyEffectId, MaxLength, Rot,
         TargetId)
};
// A character hooked by an arrow.
struct ArrowHookActionEntity : CharacterActionEntity {
  int32_t ArrowId = 0;
  ArrowHookActionEntity() { ActionType = MyActionType::ArrowHook; }
  RECORD(ArrowHookActionEntity, CharacterActionEntity, ArrowId)
};
// A character catches a ball.
struct CatchBallActionEntity : ActionEntity {
  int32_t BallId = 0, NeverCatchedAction = 0, CannotPassAction = 0;
  CatchBallActionEntity() { ActionType = MyActionType::CatchBall; }
  RECORD(CatchBallActionEntity, ActionEntity, BallId, NeverCatchedAction, CannotPassAction)
};
// The controlled side of a control.
struct BeenControlActionEntity : CharacterActionEntity {
  int32_t ControllerId = 0, ControlActionCookie = 0, BeenControlStatusCookie = 0;
  BeenControlActionEntity() { ActionType = MyActionType::BeenControl; }
  RECORD(BeenControlActionEntity, CharacterActionEntity, ControllerId, ControlActionCookie, BeenControlStatusCookie)
};

// ---- concealment, aim, item-use and C4

// A character aims with an aiming weapon.
struct AimActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0, VisualRange = 0;
  AimActionEntity() { ActionType = MyActionType::Aim; }
  RECORD(AimActionEntity, CharacterActionEntity, WeaponId, VisualRange)
};
// A character hides under a covering weapon.
struct CoveredActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0, EndActionId = 0;
  PropMap SourceProp = Empty;
  CoveredActionEntity() { ActionType = MyActionType::Covered; }
  RECORD(CoveredActionEntity, CharacterActionEntity, WeaponId, EndActionId, SourceProp)
};
struct HideActionEntity : StatusActionEntity {
  HideActionEntity() { ActionType = MyActionType::Hide; }
  RECORD(HideActionEntity, StatusActionEntity)
};
// A character hides in a grass object of the scene.
struct GrassHideActionEntity : CharacterActionEntity {
  int32_t GrassId = 0;
  GrassHideActionEntity() { ActionType = MyActionType::GrassHide; }
  RECORD(GrassHideActionEntity, CharacterActionEntity, GrassId)
};
struct PlaceC4ActionEntity : StatusActionEntity {
  PlaceC4ActionEntity() { ActionType = MyActionType::PlaceC4; }
  RECORD(PlaceC4ActionEntity, StatusActionEntity)
};
struct DisposeC4ActionEntity : StatusActionEntity {
  DisposeC4ActionEntity() { ActionType = MyActionType::DisposeC4; }
  RECORD(DisposeC4ActionEntity, StatusActionEntity)
};
// A character hides in a grass cell of the match's grid terrain.
struct GridTerrainGrassHideActionEntity : CharacterActionEntity {
  int32_t Grid = 0;
  GridTerrainGrassHideActionEntity() { ActionType = MyActionType::GrassHide; }
  RECORD(GridTerrainGrassHideActionEntity, CharacterActionEntity, Grid)
};
struct HideWeaponActionEntity : CharacterTimedActionEntity {
  HideWeaponActionEntity() { ActionType = MyActionType::HideWeapon; }
  RECORD(HideWeaponActionEntity, CharacterTimedActionEntity)
};
// A character uses an item at a target point for Time seconds.
struct UseItemActionEntity : CharacterTimedActionEntity {
  Vector3 TargetPos;
  float Intonate = 0;  // casting time in seconds
  int32_t EffectId = 0;
  RECORD(UseItemActionEntity, CharacterTimedActionEntity, TargetPos, Intonate, EffectId)
};

struct AdditionKnockBackActionEntity : KnockBackActionEntity {
  int32_t HitWallSkillId = 0, EffectId = 0;
  bool EndWhileHit = false;
  int32_t EndActionId = 0;
  AdditionKnockBackActionEntity() { ActionType = MyActionType::Knockback; }
  RECORD(AdditionKnockBackActionEntity, KnockBackActionEntity, HitWallSkillId, EffectId, EndWhileHit, EndActionId)
};
// A status that changes a character's body.
struct ChangeBodyActionEntity : HitSkillActionEntity {
  int32_t HideWeaponActionId = 0;
  ChangeBodyActionEntity() { ActionType = MyActionType::ChangeBody; }
  RECORD(ChangeBodyActionEntity, HitSkillActionEntity, HideWeaponActionId)
};
