#pragma once
// Actions of characters: the records by which the game server tells how they move, strike, fall and carry. Members
// that say "action id" name an entry of Config/Game/actions.json. The actions themselves are played by battle/actions.

#include "core/event.h"
#include "model/action_entity.h"
#include "model/source_info.h"
#include "protocol/message_bases.h"

// ---- movement

ENUM(RotateDirection, CW = 1, CCW = -1)

// A push along a straight line.
struct KnockBackActionEntity : DirectionActionEntity {
  float Speed = 0;   // speed of the constant-speed phase, world units per second
  float Length = 0;  // length of the constant-speed phase, world units
  // When greater than 0, a braking phase follows the constant-speed phase: the object slows uniformly so that it
  // comes to rest at MaxLength.
  float AccelerateLength = 0;
  float MaxLength = 0;  // total length of the push; the action ends when it is covered, at once when it is 0
  KnockBackActionEntity() { ActionType = MyActionType::Knockback; }
  RECORD_BASE(KnockBackActionEntity, DirectionActionEntity, Speed, Length, AccelerateLength, MaxLength)
};

// A walk in one direction at a constant speed.
struct MoveActionEntity : CharacterActionEntity {
  bool UserMove = false;  // the walk answers the player's own move command
  Vector3 StartPos;       // position where the walk starts
  Vector3 Dir;            // direction of the walk; the character also turns to face it
  int32_t Speed = 0;      // speed of the walk, world units per second × 10000
  int32_t TurnSpeed = 0;  // turning speed towards Dir, degrees per second
  MoveActionEntity() { ActionType = MyActionType::Move; }
  RECORD_BASE(MoveActionEntity, CharacterActionEntity, UserMove, StartPos, Dir, Speed, TurnSpeed)
};
// A slide that slows down to a stop.
struct SlideActionEntity : CharacterActionEntity {
  bool UserMove = false;
  Vector3 StartPos;
  int32_t Dec = 0;  // deceleration of the slide, world units per second squared x 10000
  float NSpd = 0;   // speed at the start of the slide, world units per second
  Vector3 NDir;     // direction of the slide
  SlideActionEntity() { ActionType = MyActionType::Slide; }
  RECORD(SlideActionEntity, CharacterActionEntity, UserMove, StartPos, Dec, NSpd, NDir)
};
// A walk along a path of waypoints.
struct NavMoveActionEntity : CharacterActionEntity {
  List<Vector3> Path;     // waypoints in order: the first is where the walk starts, the last its destination
  int32_t Speed = 0;      // speed, world units per second × 10000
  int32_t TurnSpeed = 0;  // turning speed towards each leg's direction, degrees per second
  NavMoveActionEntity() { ActionType = MyActionType::NavMove; }
  RECORD(NavMoveActionEntity, CharacterActionEntity, Path, Speed, TurnSpeed)
};
// A turn to face a direction.
struct TurnActionEntity : CharacterActionEntity {
  Vector3 Dir;            // direction to face; its vertical part is ignored
  int32_t TurnSpeed = 0;  // turning speed, degrees per second
  Quaternion SourceRot;   // A RestrictTurnActionEntity sets the character to it first. A plain turn doesn't read it.
  TurnActionEntity() { ActionType = MyActionType::Turn; }
  RECORD_BASE(TurnActionEntity, CharacterActionEntity, Dir, TurnSpeed, SourceRot)
};
// A timed level step of a character.
struct ScaleActionEntity : CharacterTimedActionEntity {
  int32_t ScaleLevel = 0;  // number of levels added to the character's AdditionLevel for as long as the action runs
  ScaleActionEntity() { ActionType = MyActionType::Scale; }
  RECORD(ScaleActionEntity, CharacterTimedActionEntity, ScaleLevel)
};
// A character knocked flying in a straight line.
struct LinearFlyActionEntity : CharacterActionEntity {
  float Speed = 0;     // speed of the flight, world units per second
  float RotSpeed = 0;  // spin of the character about the vertical axis during a straight flight, degrees per second
  float Length = 0;    // length of the flight, world units; the action ends when it is covered
  Vector3 Pos;         // start position; the character is placed there
  Quaternion Rot;      // rotation at the start, which the character takes
  int32_t SkillId = 0;
  Vector3 TargetPos;
  Text TrackAnim;  // name of a sampled track
  bool UseTrack = false;
  bool HitOnEnd = false;  // isn't sent
  LinearFlyActionEntity() { ActionType = MyActionType::KnockFly; }
  RECORD(LinearFlyActionEntity, CharacterActionEntity, Speed, RotSpeed, Length, Pos, Rot, SkillId, TargetPos, TrackAnim,
         UseTrack)
};
// The move that a skill gives its caster.
struct SkillMoveActionEntity : CharacterActionEntity {
  bool Local = true;  // when set, Pos is an offset from StartPos; otherwise a world position
  // When set, the direction of the move is taken in the character's own frame: it is turned by the character's
  // rotation at the start.
  bool LocalDir = false;
  bool NavMove = true;     // when set, the move runs on the navigation surface from StartPos
  Vector3 Pos;             // target of the move (offset or world position, after Local)
  float Speed = 0;         // speed at the start, world units per second
  float Acceleration = 0;  // change of the speed, world units per second squared
  // When greater than 0, the move takes exactly this many seconds at an even speed, and Speed and Acceleration are
  // not used.
  float Time = 0;
  int32_t EffectId = 0;  // id of an effect trigger run on the character while the action runs; 0 or less runs none
  bool TargetInNav = false;
  Vector3 StartPos;              // start position of the move
  Text TrackName;                // name of a sampled track that shapes the move; empty: a straight line
  float TrackLength = 10;        // the length, in world units, that the track covers unscaled
  bool DontScaleTrackY = false;  // when set, only the horizontal part of the track is scaled
  SkillMoveActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(SkillMoveActionEntity, CharacterActionEntity, Local, LocalDir, NavMove, Pos, Speed, Acceleration, Time,
         EffectId, TargetInNav, StartPos, TrackName, TrackLength, DontScaleTrackY)
};
struct OwnerMoveByWeaponPartActionEntity : CharacterActionEntity {
  Text TrackName = "";  // name of a sampled track that shapes the path; empty for a straight line
  Vector3 StartPos;
  float MaxLength = 0;  // length of the move, world units
  Vector3 Dir;          // not used: the direction comes from Rot
  float MoveSpeed = 0;  // speed, world units per second
  // Rotation of the move: the straight path runs along Rot applied to the forward axis, and the character faces Rot.
  Quaternion Rot;
  float StartDelay = 0;   // seconds after the action's start before the move begins
  int32_t TriggerId = 0;  // id of an effect trigger run once on the character when the action starts
  OwnerMoveByWeaponPartActionEntity() { ActionType = MyActionType::OwnerMoveByWeaponPart; }
  RECORD(OwnerMoveByWeaponPartActionEntity, CharacterActionEntity, TrackName, StartPos, MaxLength, Dir, MoveSpeed, Rot,
         StartDelay, TriggerId)
};
// A turn that keeps the character facing a target.
struct RestrictTurnActionEntity : TurnActionEntity {
  int32_t TargetId = 0;  // entity id of the object to keep facing
  RestrictTurnActionEntity() { ActionType = MyActionType::RestrictTurn; }
  RECORD(RestrictTurnActionEntity, TurnActionEntity, TargetId)
};
// A walk with a speed ramp and a slide carried into it.
struct AccMoveActionEntity : MoveActionEntity {
  int32_t Acc = 0;     // rate of the speed ramp, world units per second squared x 10000; 0 means Speed from the start
  float StartSpd = 0;  // speed at the start of the walk, world units per second
  int32_t Dec = 0;     // deceleration of the slide, world units per second squared x 10000; 0 means no slide
  float NSpd = 0;      // speed of the slide at the start, world units per second
  Vector3 NDir;        // direction of the slide
  AccMoveActionEntity() { ActionType = MyActionType::Move; }
  RECORD(AccMoveActionEntity, MoveActionEntity, Acc, StartSpd, Dec, NSpd, NDir)
};
// A move along a sampled track.
struct TrackMoveActionEntity : CharacterActionEntity {
  Text TrackName;     // name of the sampled track
  Vector3 Offset;     // added to every position of the path
  Vector3 StartPos;   // where the track is placed
  Vector3 TargetPos;  // end of the horizontal carry
  // When greater than 0, the whole track is carried horizontally from StartPos to TargetPos in this many
  // seconds, at an even speed; otherwise it stays at StartPos.
  float MoveToTargetTime = 0;
  int32_t TrackBackActionId = 0;
  bool AutoEnd = false;
  float TrackBackDelay = 0;
  Quaternion Rot;  // rotation that the character takes at the start of the move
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
  int32_t TargetId = 0;  // entity id of the target
  float MoveSpeed = 0;   // speed, world units per second
  // Id of an effect trigger run with the character as its source and the target as its target, while the action runs;
  // 0 or less runs none.
  int32_t TriggerId = 0;
  Vector3 StartPos;
  MoveToTargetActionEntity() { ActionType = MyActionType::SkillMove; }
  RECORD(MoveToTargetActionEntity, CharacterActionEntity, TargetId, MoveSpeed, TriggerId, StartPos)
};
// A rotation in place about the vertical axis, through a given angle or without end.
struct RotateActionEntity : CharacterActionEntity {
  int32_t TurnSpeed = 0;  // base speed of the rotation, degrees per second
  int32_t Angle = 0;      // angle to rotate through, degrees
  Quaternion SourceRot;   // rotation that the character is set to when the action starts; the angle counts from it
  // Properties that scale the speed: TurnSpeed is multiplied, for each listed property, by that property's value /
  // 10000, the value being the character's own with ExtraProp's value for it added (Formula::MergeProp).
  List<PropType> AffectSpeedProps;
  // CW (1, the default) rotates by positive angles about the vertical axis, CCW (-1) by negative ones.
  ::RotateDirection RotateDirection = ::RotateDirection::CW;
  PropMap ExtraProp;  // values added to the character's properties for working out the speed
  RotateActionEntity() { ActionType = MyActionType::Turn; }
  RECORD(RotateActionEntity, CharacterActionEntity, TurnSpeed, Angle, SourceRot, AffectSpeedProps, RotateDirection,
         ExtraProp)
};
// The end record of a walk, telling where the character stopped and which way it faces.
struct MoveActionEndInfo : ActionEndInfo {
  bool UserStop = false;  // the walk ends because the player stopped it
  Vector3 Pos;            // where the character stops
  // Facing after the stop: the direction Rot applied to the forward axis (0, 0, 1), reached at the character's own
  // TurnSpeed property.
  Quaternion Rot;
  RECORD(MoveActionEndInfo, ActionEndInfo, UserStop, Pos, Rot)
};

// ---- skill

// A status that a skill's hit puts on a character.
struct HitSkillActionEntity : StatusActionEntity {
  int32_t SkillId = 0;         // the skill whose hit set the status
  int32_t SourceActionId = 0;  // action id on the hitting side
  int32_t TargetActionId = 0;  // action id on the side that was hit
  HitSkillActionEntity() { ActionType = MyActionType::Status; }
  RECORD_BASE(HitSkillActionEntity, StatusActionEntity, SkillId, SourceActionId, TargetActionId)
};
// A lasting skill state of a character.
struct PersistenceSkillActionEntity : CharacterTimedActionEntity {
  int32_t SkillId = 0;  // the skill of the state
  PersistenceSkillActionEntity() { ActionType = MyActionType::Status; }
  RECORD(PersistenceSkillActionEntity, CharacterTimedActionEntity, SkillId)
};
// A special-weapon status of a character.
struct SpecialWeaponActionEntity : StatusActionEntity {
  int32_t WeaponClassId = 0;  // configuration id of the weapon
  int32_t WeaponId = 0;
  bool IsWeaponExtern = false;
  SpecialWeaponActionEntity() { ActionType = MyActionType::SpecialWeapon; }
  RECORD(SpecialWeaponActionEntity, StatusActionEntity, WeaponClassId, WeaponId, IsWeaponExtern)
};
// One cast of a skill by a character.
struct SkillActionEntity : CharacterActionEntity {
  int32_t SkillId = 0;  // entity id of the skill in the match; the client finds the skill's scene object by this id
  Vector3 Pos;  // position of the caster when the cast starts; the client corrects the caster's position towards it
  // Facing for the cast: the caster turns towards Rot applied to the forward axis (0, 0, 1), at its TurnSpeed
  // property, unless the skill's configuration sets NoTurn.
  Quaternion Rot;
  List<Vector3> PosList = Empty;
  int32_t SkillClassId = 0;  // configuration id of the skill
  RECORD(SkillActionEntity, CharacterActionEntity, SkillId, Pos, Rot, PosList, SkillClassId)
};
// A status tied to the end of a skill.
struct SkillOnEndActionEntity : StatusActionEntity {
  int32_t SkillId = 0;
  int32_t BreakSkillID = 0;  // the skill for the case that the status is broken off
  bool BreakTimeOffset = false;
  SkillOnEndActionEntity() { ActionType = MyActionType::DieSkill; }
  RECORD(SkillOnEndActionEntity, StatusActionEntity, SkillId, BreakSkillID, BreakTimeOffset)
};
// A status tied to the start of a skill.
struct SkillOnStartActionEntity : StatusActionEntity {
  int32_t SkillId = 0;
  bool DestroySkillWhenActionEnd = false;  // the skill is to be destroyed when this action ends
  SkillOnStartActionEntity() { ActionType = MyActionType::Poison; }
  RECORD(SkillOnStartActionEntity, StatusActionEntity, SkillId, DestroySkillWhenActionEnd)
};
// A status that a transfer skill puts on a character.
struct TransferSkillActionEntity : StatusActionEntity {
  int32_t FallHitSkill = 0, CharacterEnemyEndAction = 0, CharacterFriendEndAction = 0, OtherEndAction = 0;
  Vector3 FrontFallOffset;
  float RandomRadius = 0;
  int32_t NextSkillIndex = 0, NextSkillId = 0;  // the skill that takes the place of a slot meanwhile
  // Id of an effect trigger run on the character when the status ends, with the parameter "pos" set to the position
  // of the status's end record.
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
  // Id of an effect trigger run when the death starts, from the dying character towards the killer; none when below
  // 1.
  int32_t TriggerID = 0;
  // Run the client's default death effect trigger as well, from the dying character towards the killer.
  bool UseDefTrigger = false;
  // Play the default death animation, built from HitDir and IsExplosiveDie, at the start and again whenever the
  // character's body changes during the death; and play the default revival animation when the death ends.
  bool UseDefAnimation = false;
  Vector3 HitDir;               // direction of the killing hit, for the death animation
  bool IsExplosiveDie = false;  // the death is explosive (the death animation's explosive variant)
  PropMap PropDictBeforeDie;    // the dead character's properties just before its death
  int32_t SkillClassId = 0;     // configuration id of the skill that killed; 0 when no skill killed
  DieActionEntity() { ActionType = MyActionType::Die; }
  RECORD(DieActionEntity, CharacterActionEntity, SourceInfo, TriggerID, UseDefTrigger, UseDefAnimation, HitDir,
         IsExplosiveDie, PropDictBeforeDie, SkillClassId)
};
// The server revives an object that has hit points.
struct ReliveActionEntity : ImmediateActionEntity {
  int32_t Hp = 0;       // flat part of the hit points after revival
  float HpPercent = 0;  // share of the maximum hit points in the target value (1.0 = all of them)
  // Share of its experience that a character keeps: when the experience is above MinExp, it becomes the larger of
  // MinExp and experience x ExpPercent cut to an integer towards zero; otherwise it stays.
  float ExpPercent = 0;
  int32_t EffectId = 0;  // id of an effect trigger run on the revived object; none when below 1
  int32_t MinExp = 0;    // the least experience that the revival leaves a character
  ReliveActionEntity() { ActionType = MyActionType::Relive; }
  RECORD(ReliveActionEntity, ImmediateActionEntity, Hp, HpPercent, ExpPercent, EffectId, MinExp)

  // What it leaves of health and experience; it never takes health, nor experience below MinExp.
  int32_t HpAfter(int32_t hp, int32_t maxHp) const;
  int32_t ExpAfter(int32_t exp) const;
};
// A rebirth status of a character.
struct RebornActionEntity : StatusActionEntity {
  int32_t RebornHP = 0;     // hit points of the rebirth
  float FakeStartTime = 0;  // a start time of the feigned death
  RebornActionEntity() { ActionType = MyActionType::Reborn; }
  RECORD(RebornActionEntity, StatusActionEntity, RebornHP, FakeStartTime)
};
// A status that begins a character's feigned death.
struct FakeDieStartActionEntity : StatusActionEntity {
  // Id of an effect trigger run when the status starts, from the character towards the status's source; none when
  // below 1.
  int32_t TriggerID = 0;
  bool UseDefTrigger = false;   // run the client's default death effect trigger as well, towards the status's source
  Vector3 HitDir;               // direction of the hit, for the death animation
  bool IsExplosiveDie = false;  // explosive variant of the death animation
  FakeDieStartActionEntity() { ActionType = MyActionType::FakeDieStart; }
  RECORD(FakeDieStartActionEntity, StatusActionEntity, TriggerID, UseDefTrigger, HitDir, IsExplosiveDie)
};
// The feigned-death state of a character, after which it goes on living.
struct FakeDieActionEntity : CharacterActionEntity {
  int32_t RebornHP = 0;  // the character's hit points when the action ends
  FakeDieActionEntity() { ActionType = MyActionType::FakeDie; }
  RECORD(FakeDieActionEntity, CharacterActionEntity, RebornHP)
};
// Properties of one level of a level-property table, given to a character for a time.
struct AdditionPropLevelActionEntity : CharacterTimedActionEntity {
  Text LevelType;  // selects the level-property table, as for AdditionPropActionEntity
  // The level whose properties the character gets while the action runs (held within the table's levels).
  int32_t Level = 0;
  // Extra properties: when Level is above 0 and this map contains HPAdditionScale, its value replaces the level's.
  PropMap PropDict = Empty;
  ActionStatusType StatusType{};  // kind of status that the action counts as
  RECORD(AdditionPropLevelActionEntity, CharacterTimedActionEntity, LevelType, Level, PropDict, StatusType)
};
// Properties added to a character from a level-property table, sliding over time between two levels.
struct AdditionPropActionEntity : CharacterActionEntity {
  Text LevelType;           // selects the level-property table
  int32_t MinLevel = 0;     // first level of the range, held within the table's levels
  int32_t MaxLevel = 0;     // second level of the range, held within the table's levels
  float StartPercent = 0;   // fraction at the action's start
  float TargetPercent = 0;  // fraction that the action moves to and then keeps
  float Interval = 0;
  float Speed = 0;  // change of the fraction per second, taken towards TargetPercent
  // Extra properties: when the level's properties contain BuffDamageScale, their AttackScale is multiplied by this
  // map's BuffDamageScale divided by 10000.
  PropMap PropDict = Empty;
  ActionStatusType StatusType{};  // kind of status that the action counts as
  AdditionPropActionEntity() { ActionType = MyActionType::AdditionProp; }
  RECORD(AdditionPropActionEntity, CharacterActionEntity, LevelType, MinLevel, MaxLevel, StartPercent, TargetPercent,
         Interval, Speed, PropDict, StatusType)

  float PercentAt(float time) const;  // the fraction reached after that many seconds
};
// A countdown status on a character.
struct CountDownActionEntity : StatusActionEntity {
  int32_t SkillId = 0;       // the skill of the countdown
  int32_t BreakSkillID = 0;  // the skill for the case that the countdown is broken off
  bool BreakTimeOffset = false;
  float CrazyCountRate = 0.3f;  // a rate of the list-driven countdown
  int32_t CountDown = 0;        // the number of seconds that the countdown display counts down from, one per second
  // When it holds numbers, the numbers that the countdown display shows instead, one per second, from the first to
  // the last.
  List<int32_t> CountDownList = Empty;
  CountDownActionEntity() { ActionType = MyActionType::Status; }
  RECORD(CountDownActionEntity, StatusActionEntity, SkillId, BreakSkillID, BreakTimeOffset, CrazyCountRate, CountDown,
         CountDownList)
};
// A status that ties a character to a source character.
struct SyncStatusActionEntity : CharacterActionEntity {
  ::SourceInfo SourceInfo;
  int32_t EffectId = 0;
  int32_t SyncLevel = 0;  // level of the tie, handed to the effect EffectId as "status_level"
  int32_t ExtraActionId = 0;
  // Id of the effect trigger run, from the source towards this character, each time hit points that the source gains
  // are passed on to this character.
  int32_t SyncHpEffectId = 0;
  // Id of the effect trigger run, from this character towards the source, each time anger that this character gains
  // is passed on to the source.
  int32_t SyncAngerEffectId = 0;
  // Id of the effect trigger run, from the source towards this character, each time a buff status starts on the
  // source.
  int32_t SyncStatusEffectId = 0;
  SyncStatusActionEntity() { ActionType = MyActionType::SyncStatus; }
  RECORD(SyncStatusActionEntity, CharacterActionEntity, SourceInfo, EffectId, SyncLevel, ExtraActionId, SyncHpEffectId,
         SyncAngerEffectId, SyncStatusEffectId)
};

// ---- catch, throw and ride

// A character throws the weapon that it holds.
struct ThrowWeaponActionEntity : TimedActionEntity {
  Vector3 Pos;
  Quaternion Rot;     // facing of the throw: the thrower is turned to it when the action starts
  bool Drag = false;  // the button was dragged before its release
  float Length = 0;   // length of the throw
  float Speed = -1;
  // Id of an effect trigger run on the thrower when the action starts, started as far on as the time since the
  // action's start; when 0 or below, the client's default throw-weapon effect runs instead.
  int32_t EffectID = 0;
  Vector3 TargetPos;          // target position of the throw
  bool HasTargetPos = false;  // TargetPos holds a target
  Text ThrowAnimation;        // name of the throw animation that the thrower plays when the action starts
  ThrowWeaponActionEntity() { ActionType = MyActionType::Throw; }
  RECORD(ThrowWeaponActionEntity, TimedActionEntity, Pos, Rot, Drag, Length, Speed, EffectID, TargetPos, HasTargetPos,
         ThrowAnimation)
};
// A character catches a weapon.
struct CatchWeaponActionEntity : TimedActionEntity {
  bool DoCatchAnim = true;  // the character plays its catch animation when the action starts
  CatchWeaponActionEntity() { ActionType = MyActionType::CatchWeapon; }
  RECORD(CatchWeaponActionEntity, TimedActionEntity, DoCatchAnim)
};
// The catcher's side of a catch.
struct CatchCharacterActionEntity : TimedActionEntity {
  int32_t ShieldActionId = 0;
  int32_t CatchedCharacterId = 0;   // entity id of the caught character
  int32_t CatchedActionCookie = 0;  // cookie of the caught character's CatchedActionEntity
  // When set and the caught character is itself running a catch, the start of this action restarts the timer of that
  // catch; the same is repeated down a chain of catches as long as each catch's record sets this flag.
  bool UpdateCatchState = false;
  CatchCharacterActionEntity() { ActionType = MyActionType::CatchCharacter; }
  RECORD(CatchCharacterActionEntity, TimedActionEntity, ShieldActionId, CatchedCharacterId, CatchedActionCookie,
         UpdateCatchState)
};
// The caught character's side of a catch.
struct CatchedActionEntity : CharacterActionEntity {
  int32_t CatchCharacterId = 0;  // entity id of the catcher
  int32_t CatchCookie = 0;       // cookie of the catcher's CatchCharacterActionEntity
  // Id of an effect trigger run on the caught character when the action starts, started as far on as the time since
  // the action's start; none when below 1.
  int32_t EffectId = 0;
  CatchedActionEntity() { ActionType = MyActionType::Catched; }
  RECORD(CatchedActionEntity, CharacterActionEntity, CatchCharacterId, CatchCookie, EffectId)
};
// The catcher throws the character that it holds.
struct ThrowCharacterActionEntity : TimedActionEntity {
  // Facing of the throw: the thrower is turned to it when the action starts, and the client runs its default throw-
  // character effect.
  Quaternion Rot;
  ThrowCharacterActionEntity() { ActionType = MyActionType::Throw; }
  RECORD(ThrowCharacterActionEntity, TimedActionEntity, Rot)
};
// A character that other characters ride.
struct BeenRideActionEntity : CharacterActionEntity {
  List<int32_t> RiderIds;  // one entry per seat, indexed by seat number
  // One entry per seat, indexed like RiderIds: the cookie of the ride action (RideActionEntity) of the character in
  // the seat.
  List<int32_t> RideActionCookies;
  int32_t BeenRideStatusCookie = 0;  // cookie of a status action on the mount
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
  Text TrackName = "";      // name of a sampled track animation that shapes the flight
  Vector3 StartPos;         // world position where the flight starts
  float Speed = 0;          // straight flight: speed in world units per second
  int32_t FlyEffectId = 0;  // id of an effect trigger run on the flying part from the start; none when below 1
  float MaxLength = 0;      // straight flight: the greatest distance flown in world units; the part stays there
  // Orientation of the flight: the straight flight runs along its forward axis, a track is turned by it, and the
  // character turns to it when the action starts.
  Quaternion Rot;
  int32_t TargetId = 0;  // entity id of an object that the part flies towards; none when 0 or below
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
  int32_t BallId = 0;
  int32_t NeverCatchedAction = 0, CannotPassAction = 0;
  CatchBallActionEntity() { ActionType = MyActionType::CatchBall; }
  RECORD(CatchBallActionEntity, ActionEntity, BallId, NeverCatchedAction, CannotPassAction)
};
// The controlled side of a control.
struct BeenControlActionEntity : CharacterActionEntity {
  int32_t ControllerId = 0;             // entity id of the controlling character
  int32_t ControlActionCookie = 0;      // cookie of the controller's control action
  int32_t BeenControlStatusCookie = 0;  // cookie of a status action on the controlled character
  BeenControlActionEntity() { ActionType = MyActionType::BeenControl; }
  RECORD(BeenControlActionEntity, CharacterActionEntity, ControllerId, ControlActionCookie, BeenControlStatusCookie)
};

// ---- concealment, aim, item-use and C4

// A character aims with an aiming weapon.
struct AimActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0;  // entity id of the aiming weapon
  int32_t VisualRange = 0;
  AimActionEntity() { ActionType = MyActionType::Aim; }
  RECORD(AimActionEntity, CharacterActionEntity, WeaponId, VisualRange)
};
// A character hides under a covering weapon.
struct CoveredActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0;  // entity id of the covering weapon
  int32_t EndActionId = 0;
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
  int32_t GrassId = 0;  // entity id of the grass object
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
  int32_t Grid = 0;  // grid key of the grass cell: the key under which the match's grid terrain holds the cell
  GridTerrainGrassHideActionEntity() { ActionType = MyActionType::GrassHide; }
  RECORD(GridTerrainGrassHideActionEntity, CharacterActionEntity, Grid)
};
struct HideWeaponActionEntity : CharacterTimedActionEntity {
  HideWeaponActionEntity() { ActionType = MyActionType::HideWeapon; }
  RECORD(HideWeaponActionEntity, CharacterTimedActionEntity)
};
// A character uses an item at a target point for Time seconds.
struct UseItemActionEntity : CharacterTimedActionEntity {
  Vector3 TargetPos;   // world position at which the item is used
  float Intonate = 0;  // casting time in seconds
  // Id of the item's effect trigger, run from the character towards TargetPos when the action starts, started as far
  // on as the time since the action's start; none when below 1.
  int32_t EffectId = 0;
  RECORD(UseItemActionEntity, CharacterTimedActionEntity, TargetPos, Intonate, EffectId)
};

struct AdditionKnockBackActionEntity : KnockBackActionEntity {
  int32_t HitWallSkillId = 0;
  // Trigger id started on the object when the action starts, when it is 1 or more, fast-forwarded by the time since
  // the action's start and ended with the action.
  int32_t EffectId = 0;
  bool EndWhileHit = false;
  int32_t EndActionId = 0;
  AdditionKnockBackActionEntity() { ActionType = MyActionType::Knockback; }
  RECORD(AdditionKnockBackActionEntity, KnockBackActionEntity, HitWallSkillId, EffectId, EndWhileHit, EndActionId)
};
// A status that changes a character's body.
struct ChangeBodyActionEntity : HitSkillActionEntity {
  int32_t HideWeaponActionId = 0;  // action id of hiding the weapon
  ChangeBodyActionEntity() { ActionType = MyActionType::ChangeBody; }
  RECORD(ChangeBodyActionEntity, HitSkillActionEntity, HideWeaponActionId)
};
