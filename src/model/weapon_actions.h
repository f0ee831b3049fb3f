#pragma once

#include "model/action_entity.h"
#include "protocol/message_bases.h"

// ---- of the character who handles a weapon

// The character holds the weapon in hand while the action runs.
struct ArmWeaponActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0, WeaponArmedActionCookie = 0;
  bool IsPick = false;
  ArmWeaponActionEntity() { ActionType = MyActionType::ArmWeapon; }
  RECORD(ArmWeaponActionEntity, CharacterActionEntity, WeaponId, WeaponArmedActionCookie, IsPick)
};
// The character carries a second weapon, not in hand, while the action runs.
struct SpareWeaponActionEntity : CharacterActionEntity {
  int32_t WeaponId = 0;
  SpareWeaponActionEntity() { ActionType = MyActionType::SpareWeapon; }
  RECORD(SpareWeaponActionEntity, CharacterActionEntity, WeaponId)
};
struct WeaponSpawnActionEntity : WeaponActionEntity {
  WeaponSpawnActionEntity() { ActionType = MyActionType::WeaponSpawn; }
  RECORD(WeaponSpawnActionEntity, WeaponActionEntity)
};
struct WeaponDropActionEntity : TimedActionEntity {
  int32_t SourceId = 0;
  Vector3 SourcePos;
  WeaponDropActionEntity() { ActionType = MyActionType::WeaponSpawn; }
  RECORD(WeaponDropActionEntity, TimedActionEntity, SourceId, SourcePos)
};
// The character puts its weapon down.
struct PutdownWeaponActionEntity : TimedActionEntity {
  Vector3 Pos;
  Quaternion Rot;
  int32_t EffectID = 0;
  PutdownWeaponActionEntity() { ActionType = MyActionType::PutdownWeapon; }
  RECORD(PutdownWeaponActionEntity, TimedActionEntity, Pos, Rot, EffectID)
};
// A status of a syringe weapon that is full.
struct WeaponSyringeFullActionEntity : StatusActionEntity {
  int32_t SkillId = 0, SpurtSkillId = 0;
  bool IsPoison = false;
  bool IsSpray = false;  // true when the full syringe attacks by spraying
  WeaponSyringeFullActionEntity() { ActionType = MyActionType::WeaponSyringeFull; }
  RECORD(WeaponSyringeFullActionEntity, StatusActionEntity, SkillId, SpurtSkillId, IsPoison, IsSpray)
};

// ---- of the weapon

// The weapon is held in a character's hand while the action runs.
struct WeaponArmedActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0, ArmWeaponActionCookie = 0;
  WeaponArmedActionEntity() { ActionType = MyActionType::WeaponArmed; }
  RECORD(WeaponArmedActionEntity, WeaponActionEntity, CharacterId, ArmWeaponActionCookie)
};
struct WeaponAimActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0;
  WeaponAimActionEntity() { ActionType = MyActionType::WeaponAim; }
  RECORD(WeaponAimActionEntity, WeaponActionEntity, CharacterId)
};
// The weapon is carried, hidden, as a character's spare weapon while the action runs.
struct WeaponSparedActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0;
  WeaponSparedActionEntity() { ActionType = MyActionType::WeaponSpared; }
  RECORD(WeaponSparedActionEntity, WeaponActionEntity, CharacterId)
};
// The flight of a thrown weapon.
struct WeaponFlyActionEntity : WeaponActionEntity {
  int32_t SourceEntityId = 0;
  Text TrackName = "";
  Vector3 StartPos;
  Quaternion StartRot, Rot;
  float Speed = 0;  // flight speed, world units per second
  Vector3 RotSpeed;
  float Dist = 0;
  int32_t SkillId = 0;
  bool Penetrate = false;
  bool Raycast = false;  // true when the flight's collisions are found by casting rays
  int32_t Cost = 0;
  float BrakingDist = 0, BrakingSpeedRate = 0, Duration = 0, TrackLength = 0;
  bool UseTrackTime = false, TrackScaleAxisY = false;
  int32_t TargetId = 0;
  WeaponFlyActionEntity() { ActionType = MyActionType::WeaponFly; }
  RECORD(WeaponFlyActionEntity, WeaponActionEntity, SourceEntityId, TrackName, StartPos, StartRot, Rot, Speed, RotSpeed,
         Dist, SkillId, Penetrate, Raycast, Cost, BrakingDist, BrakingSpeedRate, Duration, TrackLength, UseTrackTime,
         TrackScaleAxisY, TargetId)
};
// A cover weapon covers a character while the action runs.
struct WeaponCoverActionEntity : WeaponActionEntity {
  int32_t CharacterId = 0, Quality = 0;
  WeaponCoverActionEntity() { ActionType = MyActionType::WeaponCover; }
  RECORD(WeaponCoverActionEntity, WeaponActionEntity, CharacterId, Quality)
};
// A status that counts down to the weapon's explosion.
struct WeaponTimeBoomActionEntity : StatusActionEntity {
  int32_t BoomSkillId = 0;
  float HitBoomDelay = 0;  // delay of the explosion, seconds, once the weapon is hit
  List<DamageType> HitBoomType;
  bool HitChangeSource = true;
  WeaponTimeBoomActionEntity() { ActionType = MyActionType::Status; }
  RECORD(WeaponTimeBoomActionEntity, StatusActionEntity, BoomSkillId, HitBoomDelay, HitBoomType, HitChangeSource)
};
// A catching weapon holds a caught entity.
struct WeaponCatchActionEntity : TimedActionEntity {
  int32_t OwnerActionCookie = 0, CatchedEntityId = 0, CatchedActionCookie = 0;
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
  float ReboundDist = 0, ReturnBackDist = 0;
  WeaponReboundActionEntity() { ActionType = MyActionType::WeaponRebound; }
  RECORD(WeaponReboundActionEntity, WeaponActionEntity, ReboundDist, ReturnBackDist)
};

// ---- of its parts

struct WeaponPartBackActionEntity : WeaponActionEntity {
  Text TrackName = "";
  Vector3 StartPos, TargetPos;
  float Speed = 0;
  int32_t EffectId = 0, SourceTriggerId = 0;
  float StartDelay = 0;
  WeaponPartBackActionEntity() { ActionType = MyActionType::WeaponPartBack; }
  RECORD(WeaponPartBackActionEntity, WeaponActionEntity, TrackName, StartPos, TargetPos, Speed, EffectId,
         SourceTriggerId, StartDelay)
};
struct WeaponPartFlyActionEntity : WeaponActionEntity {
  Text TrackName = "";
  Vector3 StartPos;
  float Speed = 0, MaxLength = 0;
  Quaternion Rot;
  int32_t FlyEffectId = 0;
  WeaponPartFlyActionEntity() { ActionType = MyActionType::WeaponPartFly; }
  RECORD_BASE(WeaponPartFlyActionEntity, WeaponActionEntity, TrackName, StartPos, Speed, MaxLength, Rot, FlyEffectId)
};
struct WeaponPartFixedActionEntity : WeaponActionEntity {
  Vector3 FixedPos;
  Quaternion FixedRot;
  int32_t FixTargetId = 0, EffectId = 0;
  WeaponPartFixedActionEntity() { ActionType = MyActionType::WeaponPartFixed; }
  RECORD(WeaponPartFixedActionEntity, WeaponActionEntity, FixedPos, FixedRot, FixTargetId, EffectId)

  int32_t BackSourceTriggerId = 0;  // of the part's return, like the next; they never travel
  float BackDelay = 0;
};
struct WeaponPartStayActionEntity : WeaponActionEntity {
  int32_t CureCharacterId = 0, CureEffectId = 0;
  WeaponPartStayActionEntity() { ActionType = MyActionType::WeaponPartStay; }
  RECORD(WeaponPartStayActionEntity, WeaponActionEntity, CureCharacterId, CureEffectId)

  Vector3 StartPos;  // like the next it never travels
  int32_t LinkedActionId = 0;
};
// Keys 7-12 as in WeaponPartFlyActionEntity, then.
struct WeaponPartFlyTraceActionEntity : WeaponPartFlyActionEntity {
  int32_t TraceId = 0;
  WeaponPartFlyTraceActionEntity() { ActionType = MyActionType::WeaponPartFly; }
  RECORD(WeaponPartFlyTraceActionEntity, WeaponPartFlyActionEntity, TraceId)
};
