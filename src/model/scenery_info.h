#pragma once
// Regions, fixtures, spawners, and what moves by itself.

#include "model/ai_info.h"
#include "model/entity_info.h"

// ---- regions

struct DriftingRegionInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  float Speed = 0, CharacterSpeed = 0;
  Vector3 Dir;
  float HeightOffset = 0;
  int32_t CharacterAction = 0, OthersAction = 0, NavMask = 0;
  RECORD(DriftingRegionInfo, EntityInfo, PhyList, Speed, CharacterSpeed, Dir, HeightOffset, CharacterAction,
         OthersAction, NavMask)
};
struct ExitInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  bool IsNoviceTraining = false;
  RECORD(ExitInfo, EntityInfo, PhyInfo, IsNoviceTraining)
};
struct FactionRegionInfo : EntityInfo {
  int32_t Faction = 0;
  Ref<PhyInfo> Phy;
  RECORD(FactionRegionInfo, EntityInfo, Faction, Phy)
};
struct FallRegionInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  bool AffectCharacter = true, AffectWeapon = true, AffectAccessory = true, AffectItem = true, AffectOther = true;
  float PreSpeedPercent = 1;
  RECORD(FallRegionInfo, EntityInfo, PhyList, AffectCharacter, AffectWeapon, AffectAccessory, AffectItem, AffectOther,
         PreSpeedPercent)
};
struct ReduceRegionInfo : EntityInfo {
  float ScaleReduceSpeed = 0, ReduceTick = 0, MinScale = 0;
  int32_t OutSideSkill = 0;
  Ref<::PhyInfo> PhyInfo;
  RECORD(ReduceRegionInfo, EntityInfo, ScaleReduceSpeed, ReduceTick, MinScale, OutSideSkill, PhyInfo)
};
struct RoofRegionInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  RECORD(RoofRegionInfo, EntityInfo, PhyInfo)
};
struct SmokeRegionInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  float DestroyTime = 0;
  int32_t ActionId = 0;
  RECORD(SmokeRegionInfo, EntityInfo, PhyInfo, DestroyTime, ActionId)
};
struct C4RegionInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  RECORD(C4RegionInfo, EntityInfo, PhyList)
};
struct GrassInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  float DestroyTime = 0;
  bool FactionLimit = false;
  RECORD(GrassInfo, EntityInfo, PhyList, DestroyTime, FactionLimit)
};
struct PortalInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  Vector3 TargetPos;
  RECORD(PortalInfo, EntityInfo, PhyInfo, TargetPos)
};

// ---- fixtures and operated things

struct FixtureInfo : EntityInfo {
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  Ref<PhyInfo> PhyRtBodyInfo;
  RECORD(FixtureInfo, EntityInfo, BattlePropKeys, BattlePropValues, PhyRtBodyInfo)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
struct FixtureBlockInfo : FixtureInfo {
  int32_t NavMask = 0;
  RECORD(FixtureBlockInfo, FixtureInfo, NavMask)
};
struct FixtureSkillInfo : FixtureInfo {
  int32_t SkillId = 0;
  float DestroyDelayTime = 0;
  List<Vector3> SupportDir;
  RECORD(FixtureSkillInfo, FixtureInfo, SkillId, DestroyDelayTime, SupportDir)
};
struct GarbageInfo : EntityInfo {
  float DestroyDelay = 0;
  Ref<::PhyInfo> PhyInfo;
  RECORD(GarbageInfo, EntityInfo, DestroyDelay, PhyInfo)
};
struct OperateInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  int32_t Faction = -1;
  RECORD(OperateInfo, EntityInfo, PhyInfo, Faction)
};
struct OperateSkillInfo : OperateInfo {
  int32_t SkillId = 0;
  RECORD(OperateSkillInfo, OperateInfo, SkillId)
};
struct MonsterSpawnInfo : EntityInfo {
  bool AutoSpawn = true;
  float StartDelay = 0, Interval = 0;
  bool AfterDie = true;
  int32_t Amount = 0, BatchCount = 0;
  float Range = 0, Angle = 0;
  bool InNav = false, FixWeight = false;
  List<int32_t> MonsterIds, Weights;
  int32_t Faction = 127;
  List<int32_t> ActionList;
  AIInfo AiInfo;
  RECORD(MonsterSpawnInfo, EntityInfo, AutoSpawn, StartDelay, Interval, AfterDie, Amount, BatchCount, Range, Angle,
         InNav, FixWeight, MonsterIds, Weights, Faction, ActionList, AiInfo)
};

// ---- what moves by itself

struct PlaneInfo : EntityInfo {
  Vector3 Center;
  float MaxOffset = 0, Radius = 0, Speed = 0;
  int32_t RideAction = 0, DropAction = 0;
  float DropRadius = 0;
  RECORD(PlaneInfo, EntityInfo, Center, MaxOffset, Radius, Speed, RideAction, DropAction, DropRadius)
};
ENUM(PartolType, Once, Loop, Pingpong)
struct PatrolSkillInfo : EntityInfo {
  Ref<PhyInfo> AttackPhyInfo, RtBodyPhyInfo, RushPhyInfo;
  int32_t SkillId = 0;
  float Speed = 0, RushSpeed = 0;
  int32_t MaxHp = 0;
  float DieTime = 0;
  PartolType LoopType{};
  bool DestroyWhileEnd = false;
  Text AnimationTrackName;
  RECORD(PatrolSkillInfo, EntityInfo, AttackPhyInfo, RtBodyPhyInfo, RushPhyInfo, SkillId, Speed, RushSpeed, MaxHp,
         DieTime, LoopType, DestroyWhileEnd, AnimationTrackName)
};
struct ActionBattleInfo : EntityInfo {
  Ref<PhyInfo> RtBodyPhyInfo;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  RECORD(ActionBattleInfo, EntityInfo, RtBodyPhyInfo, PropKeys, PropValues)

  PropMap PropDict;
  void Init() override { PropDict = ToPropDict(PropKeys, PropValues); }
};
struct SweepRobotInfo : ActionBattleInfo {
  Text AnimationTrackName;
  float Speed = 0, HitSpeed = 0;
  int32_t SkillId = 0, DieAction = 0;
  RECORD(SweepRobotInfo, ActionBattleInfo, AnimationTrackName, Speed, HitSpeed, SkillId, DieAction)
};
struct ArrowInfo : EntityInfo {
  float LifeTime = 0;
  Ref<::PhyInfo> PhyInfo;
  RECORD(ArrowInfo, EntityInfo, LifeTime, PhyInfo)
};
struct BallInfo : EntityInfo {
  float Speed = 0, Length = 0;
  int32_t SkillID = 0;
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  Text TrackName;
  float AnimSpeed = 0.25f;
  Ref<PhyCircleInfo> PhyRtBodyInfo;
  RECORD(BallInfo, EntityInfo, Speed, Length, SkillID, BattlePropKeys, BattlePropValues, TrackName, AnimSpeed,
         PhyRtBodyInfo)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
struct BubbleInfo : EntityInfo {
  int32_t HP = 0;
  float LifeTime = 0;
  Ref<::PhyInfo> PhyInfo;
  int32_t BubbleSkillId = 0, FloatActionId = 0;
  Vector3 GroundOffset;
  int32_t BrokenSkillId = 0;
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  RECORD(BubbleInfo, EntityInfo, HP, LifeTime, PhyInfo, BubbleSkillId, FloatActionId, GroundOffset, BrokenSkillId,
         BattlePropKeys, BattlePropValues)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
struct HuoqiuInfo : EntityInfo {
  float ZOffset = 0, YOffset = 0;
  Ref<::PhyInfo> PhyInfo;
  RECORD(HuoqiuInfo, EntityInfo, ZOffset, YOffset, PhyInfo)
};
