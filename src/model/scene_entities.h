#pragma once
// The ground of a match: its regions, fixtures and scenery.

#include "model/game_entity.h"
#include "model/scenery_info.h"
#include "model/source_info.h"

// ---- regions

struct FallRegionEntity : GameEntity {
  RECORD(FallRegionEntity, GameEntity)
  Ptr<const ::FallRegionInfo> FallRegionInfo() const { return InfoAs<::FallRegionInfo>(); }
};
struct C4RegionEntity : GameEntity {
  RECORD(C4RegionEntity, GameEntity)
  Ptr<const ::C4RegionInfo> C4RegionInfo() const { return InfoAs<::C4RegionInfo>(); }
};
struct ExitEntity : GameEntity {
  RECORD(ExitEntity, GameEntity)
  Ptr<const ExitInfo> TrainingOutGateInfo() const { return InfoAs<ExitInfo>(); }
};
struct DriftingRegionEntity : GameEntity {
  RECORD(DriftingRegionEntity, GameEntity)
  Ptr<const ::DriftingRegionInfo> DriftingRegionInfo() const { return InfoAs<::DriftingRegionInfo>(); }
};
struct RoofRegionEntity : GameEntity {
  RECORD(RoofRegionEntity, GameEntity)
  Ptr<const RoofRegionInfo> RoofInfo() const { return InfoAs<RoofRegionInfo>(); }
};
struct FactionRegionEntity : GameEntity {
  RECORD(FactionRegionEntity, GameEntity)
  Ptr<const ::FactionRegionInfo> FactionRegionInfo() const { return InfoAs<::FactionRegionInfo>(); }
};
struct PortalEntity : GameEntity {
  RECORD(PortalEntity, GameEntity)
  Ptr<const ::PortalInfo> PortalInfo() const { return InfoAs<::PortalInfo>(); }
};
struct ReduceRegionEntity : GameEntity {
  float Scale = 0;                // the region's scale factor as the game server holds it
  int32_t RelativeStartTime = 0;  // when the region began to shrink, in milliseconds after the match's initial time
  RECORD(ReduceRegionEntity, GameEntity, Scale, RelativeStartTime)
  Ptr<const ::ReduceRegionInfo> ReduceRegionInfo() const { return InfoAs<::ReduceRegionInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
};
struct SmokeRegionEntity : GameEntity {
  float DestroyTime = 0;  // seconds that it is shown
  // Horizontal size factor of the smoke: the client scales it by Scale on both horizontal axes and by 1 upright.
  float Scale = 0;
  RECORD(SmokeRegionEntity, GameEntity, DestroyTime, Scale)
  Ptr<const SmokeRegionInfo> RoofInfo() const { return InfoAs<SmokeRegionInfo>(); }
};
struct GrassEntity : GameEntity {
  ::SourceInfo SourceInfo;
  float DestroyTime = 0;  // seconds that it is shown; 0: always
  RECORD(GrassEntity, GameEntity, SourceInfo, DestroyTime)
  Ptr<const ::GrassInfo> GrassInfo() const { return InfoAs<::GrassInfo>(); }
};

// ---- fixtures

struct FixtureEntity : GameEntity {
  int32_t Hp = 0;  // hit points; the client shows them and clamps its own updates to the fixture's maximum hit points
  RECORD_BASE(FixtureEntity, GameEntity, Hp)
  Ptr<const ::FixtureInfo> FixtureInfo() const { return InfoAs<::FixtureInfo>(); }
};
struct FixtureSkillEntity : FixtureEntity {
  RECORD(FixtureSkillEntity, FixtureEntity)
  Ptr<const ::FixtureSkillInfo> FixtureSkillInfo() const { return InfoAs<::FixtureSkillInfo>(); }
};
struct FixtureBlockEntity : FixtureEntity {
  int32_t NavMask = 0;  // the navigation area that it closes
  RECORD(FixtureBlockEntity, FixtureEntity, NavMask)
  Ptr<const ::FixtureBlockInfo> FixtureBlockInfo() const { return InfoAs<::FixtureBlockInfo>(); }
};
struct GarbageEntity : GameEntity {
  RECORD(GarbageEntity, GameEntity)
  Ptr<const ::GarbageInfo> GarbageInfo() const { return InfoAs<::GarbageInfo>(); }
};

// ---- what is operated, and what spawns

struct OperateEntity : GameEntity {
  int32_t Faction = 0;  // that sees how it is operated
  RECORD_BASE(OperateEntity, GameEntity, Faction)
  Ptr<const ::OperateInfo> OperateInfo() const { return InfoAs<::OperateInfo>(); }
};
struct OperateSkillEntity : OperateEntity {
  RECORD(OperateSkillEntity, OperateEntity)
  Ptr<const ::OperateSkillInfo> OperateSkillInfo() const { return InfoAs<::OperateSkillInfo>(); }
};
struct MonsterSpawnEntity : GameEntity {
  RECORD(MonsterSpawnEntity, GameEntity)
  Ptr<const ::MonsterSpawnInfo> MonsterSpawnInfo() const { return InfoAs<::MonsterSpawnInfo>(); }
};

// Flies along a straight line and carries characters.
struct PlaneEntity : GameEntity {
  List<int32_t> CharacterList = Empty;  // entity ids of the characters riding the plane
  Vector3 StartPos;                     // start point of the flight line
  Vector3 EndPos;                       // end point of the flight line
  int32_t RelativeStartTime = 0;        // milliseconds after the match's initial time at which the flight began
  RECORD(PlaneEntity, GameEntity, CharacterList, StartPos, EndPos, RelativeStartTime)
  Ptr<const ::PlaneInfo> PlaneInfo() const { return InfoAs<::PlaneInfo>(); }
  int64_t StartTime() const { return ToAbsoluteTime(RelativeStartTime); }
};
