#pragma once
// Actions by which characters handle weapons, and those of the weapons and their flying parts.

#include "model/action_entity.h"
#include "protocol/message_bases.h"

// ---- of the character who handles a weapon

// The character holds the weapon in hand while the action runs.
struct ArmWeaponActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0;                 // entity id of the weapon that the character holds
  int32_t WeaponArmedActionCookie = 0;  // cookie of the weapon's twin record for the same holding
  bool IsPick = false;                  // true when the character takes the weapon up for this arming
  ArmWeaponActionEntity() { ActionType = MyActionType::ArmWeapon; }
  RECORD(ArmWeaponActionEntity, CharacterActionEntity, WeaponId, WeaponArmedActionCookie, IsPick)
};
// The character carries a second weapon, not in hand, while the action runs.
struct SpareWeaponActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0;  // entity id of the spare weapon
  SpareWeaponActionEntity() { ActionType = MyActionType::SpareWeapon; }
  RECORD(SpareWeaponActionEntity, CharacterActionEntity, WeaponId)
};
struct WeaponSpawnActionEntity : WeaponActionEntity {
  WeaponSpawnActionEntity() { ActionType = MyActionType::WeaponSpawn; }
  RECORD(WeaponSpawnActionEntity, WeaponActionEntity)
};
struct WeaponDropActionEntity : TimedActionEntity {
  int32_t SourceId = 0;  // entity id of the source object whose position the drop starts from
  Vector3 SourcePos;     // position of the source, for when the source object no longer exists
  WeaponDropActionEntity() { ActionType = MyActionType::WeaponSpawn; }
  RECORD(WeaponDropActionEntity, TimedActionEntity, SourceId, SourcePos)
};
// The character puts its weapon down.
struct PutdownWeaponActionEntity : TimedActionEntity {
  Vector3 Pos;
  Quaternion Rot;  // rotation that the character turns to when the action starts
  // Effect trigger played on the character when greater than 0, started as far in as the time already passed since
  // the action's start time; 0 or less means the client's default throw-weapon effect.
  int32_t EffectID = 0;
  PutdownWeaponActionEntity() { ActionType = MyActionType::PutdownWeapon; }
  RECORD(PutdownWeaponActionEntity, TimedActionEntity, Pos, Rot, EffectID)
};
// A status of a syringe weapon that is full.
struct WeaponSyringeFullActionEntity : StatusActionEntity {
  int32_t SkillId = 0;       // skill of the full syringe
  int32_t SpurtSkillId = 0;  // skill of the full syringe's spurt attack
  bool IsPoison = false;     // true when the syringe holds poison rather than a cure
  bool IsSpray = false;      // true when the full syringe attacks by spraying
  WeaponSyringeFullActionEntity() { ActionType = MyActionType::WeaponSyringeFull; }
  RECORD(WeaponSyringeFullActionEntity, StatusActionEntity, SkillId, SpurtSkillId, IsPoison, IsSpray)
};

// ---- of the weapon

// The weapon is held in a character's hand while the action runs.
struct WeaponArmedActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0;  // entity id of the character that holds the weapon (its owner while the action runs)
  int32_t ArmWeaponActionCookie = 0;  // cookie of the character's ArmWeaponActionEntity for the same holding
  WeaponArmedActionEntity() { ActionType = MyActionType::WeaponArmed; }
  RECORD(WeaponArmedActionEntity, WeaponActionEntity, CharacterId, ArmWeaponActionCookie)
};
struct WeaponAimActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0;  // entity id of the character that aims with the weapon
  WeaponAimActionEntity() { ActionType = MyActionType::WeaponAim; }
  RECORD(WeaponAimActionEntity, WeaponActionEntity, CharacterId)
};
// The weapon is carried, hidden, as a character's spare weapon while the action runs.
struct WeaponSparedActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0;  // entity id of the character that carries the weapon
  WeaponSparedActionEntity() { ActionType = MyActionType::WeaponSpared; }
  RECORD(WeaponSparedActionEntity, WeaponActionEntity, CharacterId)
};
// The flight of a thrown weapon.
struct WeaponFlyActionEntity : WeaponActionEntity {
  int32_t SourceEntityId = 0;  // entity id of the character that threw the weapon
  Text TrackName = "";         // name of the sampled track animation that shapes the flight
  Vector3 StartPos;
  // Orientation of the weapon relative to the flight direction, applied after the flight rotation and the spin.
  Quaternion StartRot;
  Quaternion Rot;          // flight rotation: the weapon flies along Rot applied to the forward axis (0, 0, 1)
  float Speed = 0;         // flight speed, world units per second
  Vector3 RotSpeed;        // spin: Euler angles in degrees per second about the x, y and z axes of the flight frame
  float Dist = 0;          // length of the flight before braking, world units
  int32_t SkillId = 0;     // skill of the flying weapon
  bool Penetrate = false;  // true when the flying weapon passes through what it hits
  bool Raycast = false;    // true when the flight's collisions are found by casting rays
  // Durability points that the flight takes from the weapon: when the flight ends, the weapon entity's Quality is
  // lowered by Cost.
  int32_t Cost = 0;
  float BrakingDist = 0;       // length, world units, of a braking stretch after Dist; 0.00001 or less means no braking
  float BrakingSpeedRate = 0;  // speed at the end of the braking stretch, as a share of Speed
  float Duration = 0;          // seconds after the action's start time at which the weapon counts as landed
  float TrackLength = 0;       // length, world units, that the track covers unstretched
  bool UseTrackTime = false;   // true: the track plays at its own time
  bool TrackScaleAxisY = false;  // true: the stretch applies to all three axes of the track
  int32_t TargetId = 0;          // entity id of an object that the flight homes on horizontally
  WeaponFlyActionEntity() { ActionType = MyActionType::WeaponFly; }
  RECORD(WeaponFlyActionEntity, WeaponActionEntity, SourceEntityId, TrackName, StartPos, StartRot, Rot, Speed, RotSpeed,
         Dist, SkillId, Penetrate, Raycast, Cost, BrakingDist, BrakingSpeedRate, Duration, TrackLength, UseTrackTime,
         TrackScaleAxisY, TargetId)
};
// A cover weapon covers a character while the action runs.
struct WeaponCoverActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0;  // entity id of the covered character
  int32_t Quality = 0;      // durability of the cover
  WeaponCoverActionEntity() { ActionType = MyActionType::WeaponCover; }
  RECORD(WeaponCoverActionEntity, WeaponActionEntity, CharacterId, Quality)
};
// A status that counts down to the weapon's explosion.
struct WeaponTimeBoomActionEntity : StatusActionEntity {
  int32_t BoomSkillId = 0;       // skill of the explosion
  float HitBoomDelay = 0;        // delay of the explosion, seconds, once the weapon is hit
  List<DamageType> HitBoomType;  // damage types whose hit sets off the explosion
  // True when a hit makes the hitter the source of the explosion.
  bool HitChangeSource = true;
  WeaponTimeBoomActionEntity() { ActionType = MyActionType::Status; }
  RECORD(WeaponTimeBoomActionEntity, StatusActionEntity, BoomSkillId, HitBoomDelay, HitBoomType, HitChangeSource)
};
// A catching weapon holds a caught entity.
struct WeaponCatchActionEntity : TimedActionEntity {
  int32_t OwnerActionCookie = 0;    // cookie of the weapon owner's action for this catch
  int32_t CatchedEntityId = 0;      // entity id of the caught entity
  int32_t CatchedActionCookie = 0;  // cookie of the caught entity's action for this catch
  WeaponCatchActionEntity() { ActionType = MyActionType::WeaponCatchCharacter; }
  RECORD(WeaponCatchActionEntity, TimedActionEntity, OwnerActionCookie, CatchedEntityId, CatchedActionCookie)
};
// The weapon belongs to a faction while the action runs.
struct WeaponBelongFactionActionEntity : WeaponActionEntity {
  int32_t BelongFaction = 0;
  WeaponBelongFactionActionEntity() { ActionType = MyActionType::WeaponBelongFaction; }
  RECORD(WeaponBelongFactionActionEntity, WeaponActionEntity, BelongFaction)
};
// The weapon rebounds.
struct WeaponReboundActionEntity : WeaponActionEntity {
  float ReboundDist = 0;     // distance of the rebound, world units
  float ReturnBackDist = 0;  // distance of the way back, world units
  WeaponReboundActionEntity() { ActionType = MyActionType::WeaponRebound; }
  RECORD(WeaponReboundActionEntity, WeaponActionEntity, ReboundDist, ReturnBackDist)
};

// ---- of its parts

struct WeaponPartBackActionEntity : WeaponActionEntity {
  Text TrackName = "";   // name of the sampled track animation that shapes the return
  Vector3 StartPos;      // position where the return starts (where the part is)
  Vector3 TargetPos;     // target position of the return as the server computed it
  float Speed = 0;       // speed of the return; the part only moves with a speed greater than 0
  int32_t EffectId = 0;  // effect played on the part during the return; 0 or less means none
  // Effect trigger played once, at the start, on the weapon's owner (if the weapon has one); 0 or less means none.
  int32_t SourceTriggerId = 0;
  // Seconds after the action's start time during which the part waits at StartPos before it returns; 0 or less means
  // at once.
  float StartDelay = 0;
  WeaponPartBackActionEntity() { ActionType = MyActionType::WeaponPartBack; }
  RECORD(WeaponPartBackActionEntity, WeaponActionEntity, TrackName, StartPos, TargetPos, Speed, EffectId,
         SourceTriggerId, StartDelay)
};
struct WeaponPartFlyActionEntity : WeaponActionEntity {
  Text TrackName = "";      // name of the sampled track animation that shapes the flight
  Vector3 StartPos;         // position where the part's flight starts
  float Speed = 0;          // world units per second
  float MaxLength = 0;      // greatest length of the flight, world units
  Quaternion Rot;           // flight rotation: the part flies along Rot applied to the forward axis (0, 0, 1)
  int32_t FlyEffectId = 0;  // effect played on the part during the flight; less than 1 means none
  WeaponPartFlyActionEntity() { ActionType = MyActionType::WeaponPartFly; }
  RECORD_BASE(WeaponPartFlyActionEntity, WeaponActionEntity, TrackName, StartPos, Speed, MaxLength, Rot, FlyEffectId)
};
struct WeaponPartFixedActionEntity : WeaponActionEntity {
  Vector3 FixedPos;
  Quaternion FixedRot;      // rotation of the part while it holds
  int32_t FixTargetId = 0;  // entity id of an object that the part holds on to
  int32_t EffectId = 0;     // effect played on the part; less than 1 means none
  WeaponPartFixedActionEntity() { ActionType = MyActionType::WeaponPartFixed; }
  RECORD(WeaponPartFixedActionEntity, WeaponActionEntity, FixedPos, FixedRot, FixTargetId, EffectId)

  // Of the part's return. These two never travel.
  int32_t BackSourceTriggerId = 0;
  float BackDelay = 0;
};
struct WeaponPartStayActionEntity : WeaponActionEntity {
  int32_t CureCharacterId = 0;  // entity id of the character at which the part stays
  int32_t CureEffectId = 0;     // effect played on the part; less than 1 means none
  WeaponPartStayActionEntity() { ActionType = MyActionType::WeaponPartStay; }
  RECORD(WeaponPartStayActionEntity, WeaponActionEntity, CureCharacterId, CureEffectId)

  // These two never travel.
  Vector3 StartPos;
  int32_t LinkedActionId = 0;
};
// The same, but the part homes on a character.
struct WeaponPartFlyTraceActionEntity : WeaponPartFlyActionEntity {
  int32_t TraceId = 0;  // entity id of the character that the part homes on
  WeaponPartFlyTraceActionEntity() { ActionType = MyActionType::WeaponPartFly; }
  RECORD(WeaponPartFlyTraceActionEntity, WeaponPartFlyActionEntity, TraceId)
};
