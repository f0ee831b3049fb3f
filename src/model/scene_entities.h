#pragma once

#include "model/game_entity.h"
#include "model/source_info.h"
#include "protocol/bases.h"

struct GarbageEntity : GameEntity {
  RECORD(GarbageEntity, GameEntity)
};

// A fixed scenery object with hit points.
struct FixtureEntity : GameEntity {
  int32_t Hp = 0;
  RECORD_BASE(FixtureEntity, GameEntity, Hp)
};

struct FixtureSkillEntity : FixtureEntity {
  RECORD(FixtureSkillEntity, FixtureEntity)
};
struct FallRegionEntity : GameEntity {
  RECORD(FallRegionEntity, GameEntity)
};
struct C4RegionEntity : GameEntity {
  RECORD(C4RegionEntity, GameEntity)
};
struct ExitEntity : GameEntity {
  RECORD(ExitEntity, GameEntity)
};
struct DriftingRegionEntity : GameEntity {
  RECORD(DriftingRegionEntity, GameEntity)
};
struct RoofRegionEntity : GameEntity {
  RECORD(RoofRegionEntity, GameEntity)
};
struct FactionRegionEntity : GameEntity {
  RECORD(FactionRegionEntity, GameEntity)
};

// An operable object.
struct OperateEntity : GameEntity {
  int32_t Faction = 0;
  RECORD_BASE(OperateEntity, GameEntity, Faction)
};

struct OperateSkillEntity : OperateEntity {
  RECORD(OperateSkillEntity, OperateEntity)
};
struct MonsterSpawnEntity : GameEntity {
  RECORD(MonsterSpawnEntity, GameEntity)
};
struct PortalEntity : GameEntity {
  RECORD(PortalEntity, GameEntity)
};

struct GrassEntity : GameEntity {
  ::SourceInfo SourceInfo;
  float DestroyTime = 0;  // seconds from the showing of the grass to its fade-out
  RECORD(GrassEntity, GameEntity, SourceInfo, DestroyTime)
};
struct ReduceRegionEntity : GameEntity {
  float Scale = 0;
  int32_t RelativeStartTime = 0;
  RECORD(ReduceRegionEntity, GameEntity, Scale, RelativeStartTime)
};
struct SmokeRegionEntity : GameEntity {
  float DestroyTime = 0;  // lifetime of the smoke in seconds, counted from its showing
  float Scale = 0;
  RECORD(SmokeRegionEntity, GameEntity, DestroyTime, Scale)
};

// A fixture tied to a navigation area.
struct FixtureBlockEntity : FixtureEntity {
  int32_t NavMask = 0;
  RECORD(FixtureBlockEntity, FixtureEntity, NavMask)
};
// A plane that flies along a straight line and carries characters.
struct PlaneEntity : GameEntity {
  List<int32_t> CharacterList = Empty;
  Vector3 StartPos, EndPos;
  int32_t RelativeStartTime = 0;
  RECORD(PlaneEntity, GameEntity, CharacterList, StartPos, EndPos, RelativeStartTime)
};
