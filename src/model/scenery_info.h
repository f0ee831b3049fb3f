#pragma once
// Regions, fixtures, spawners, and what moves by itself.

#include "model/ai_info.h"
#include "model/entity_info.h"

// ---- regions

// A stream. It carries along what lies in it or walks through it.
struct DriftingRegionInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  float Speed = 0;           // of things, in world units per second
  float CharacterSpeed = 0;  // of characters
  Vector3 Dir;
  float HeightOffset = 0;
  int32_t CharacterAction = 0;  // action id of what characters get in it
  int32_t OthersAction = 0;     // action id of what things get in it
  int32_t NavMask = 0;          // navigation areas that things may drift over
  RECORD(DriftingRegionInfo, EntityInfo, PhyList, Speed, CharacterSpeed, Dir, HeightOffset, CharacterAction,
         OthersAction, NavMask)
};
// Who steps into it leaves the match.
struct ExitInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  bool IsNoviceTraining = false;
  RECORD(ExitInfo, EntityInfo, PhyInfo, IsNoviceTraining)
};
// A region that belongs to a side. No rule goes with it.
struct FactionRegionInfo : EntityInfo {
  int32_t Faction = 0;
  Ref<PhyInfo> Phy;
  RECORD(FactionRegionInfo, EntityInfo, Faction, Phy)
};
// A pit. What comes over it falls, as far as the flags below allow.
struct FallRegionInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  bool AffectCharacter = true, AffectWeapon = true, AffectAccessory = true, AffectItem = true, AffectOther = true;
  float PreSpeedPercent = 1;  // share of its speed that the falling thing keeps
  RECORD(FallRegionInfo, EntityInfo, PhyList, AffectCharacter, AffectWeapon, AffectAccessory, AffectItem, AffectOther,
         PreSpeedPercent)
};
// A region that shrinks from the start of the match.
struct ReduceRegionInfo : EntityInfo {
  float ScaleReduceSpeed = 0;  // share of its size that it loses each second
  float ReduceTick = 0;        // seconds between two steps
  float MinScale = 0;          // share of its size that remains
  int32_t OutSideSkill = 0;    // skill that strikes whoever stands outside
  Ref<::PhyInfo> PhyInfo;
  RECORD(ReduceRegionInfo, EntityInfo, ScaleReduceSpeed, ReduceTick, MinScale, OutSideSkill, PhyInfo)
};
// A roof. Clients take it away while their player stands under it.
struct RoofRegionInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  RECORD(RoofRegionInfo, EntityInfo, PhyInfo)
};
// Smoke that hides who stands in it.
struct SmokeRegionInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  float DestroyTime = 0;  // seconds
  int32_t ActionId = 0;   // action that characters in it get
  RECORD(SmokeRegionInfo, EntityInfo, PhyInfo, DestroyTime, ActionId)
};
// A site where the bomb can be planted.
struct C4RegionInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  RECORD(C4RegionInfo, EntityInfo, PhyList)
};
// Grass that hides who stands in it.
struct GrassInfo : EntityInfo {
  List<Ref<PhyInfo>> PhyList;
  float DestroyTime = 0;      // seconds that it lives; 0: for ever
  bool FactionLimit = false;  // it hides only the side of the character who has made it
  RECORD(GrassInfo, EntityInfo, PhyList, DestroyTime, FactionLimit)
};
// Who steps into it comes out at TargetPos.
struct PortalInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  Vector3 TargetPos;
  RECORD(PortalInfo, EntityInfo, PhyInfo, TargetPos)
};

// ---- fixtures and operated things

// A thing that stands in the arena and takes hits.
struct FixtureInfo : EntityInfo {
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  Ref<PhyInfo> PhyRtBodyInfo;  // shape that is struck
  RECORD(FixtureInfo, EntityInfo, BattlePropKeys, BattlePropValues, PhyRtBodyInfo)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
// A barrier that closes a navigation area while it stands.
struct FixtureBlockInfo : FixtureInfo {
  int32_t NavMask = 0;  // number of that area
  RECORD(FixtureBlockInfo, FixtureInfo, NavMask)
};
// A thing that uses a skill when it breaks.
struct FixtureSkillInfo : FixtureInfo {
  int32_t SkillId = 0;
  float DestroyDelayTime = 0;  // seconds from then until it goes
  List<Vector3> SupportDir;
  RECORD(FixtureSkillInfo, FixtureInfo, SkillId, DestroyDelayTime, SupportDir)
};
// Something to look at, without a rule.
struct GarbageInfo : EntityInfo {
  float DestroyDelay = 0;
  Ref<::PhyInfo> PhyInfo;
  RECORD(GarbageInfo, EntityInfo, DestroyDelay, PhyInfo)
};
// A thing that characters set off by stepping on it.
struct OperateInfo : EntityInfo {
  Ref<::PhyInfo> PhyInfo;
  int32_t Faction = -1;  // side that it obeys; -1: all of them
  RECORD(OperateInfo, EntityInfo, PhyInfo, Faction)
};
struct OperateSkillInfo : OperateInfo {
  int32_t SkillId = 0;
  RECORD(OperateSkillInfo, OperateInfo, SkillId)
};
// A place where monsters come from.
struct MonsterSpawnInfo : EntityInfo {
  bool AutoSpawn = true;
  float StartDelay = 0;  // carried only, as the next two
  float Interval = 0;
  bool AfterDie = true;
  int32_t Amount = 0;  // how many come, all at once
  int32_t BatchCount = 0;
  float Range = 0;  // within this distance from the place, in world units
  float Angle = 0;
  bool InNav = false, FixWeight = false;
  List<int32_t> MonsterIds;  // class ids to draw from, by the weights at the same index
  List<int32_t> Weights;
  int32_t Faction = 127;     // carried only
  List<int32_t> ActionList;  // action ids of what they start with
  AIInfo AiInfo;
  RECORD(MonsterSpawnInfo, EntityInfo, AutoSpawn, StartDelay, Interval, AfterDie, Amount, BatchCount, Range, Angle,
         InNav, FixWeight, MonsterIds, Weights, Faction, ActionList, AiInfo)
};

// ---- what moves by itself

// The plane that brings the players to a royale's island.
struct PlaneInfo : EntityInfo {
  Vector3 Center;
  float MaxOffset = 0, Radius = 0;
  float Speed = 0;  // world units per second
  int32_t RideAction = 0, DropAction = 0;
  float DropRadius = 0;
  RECORD(PlaneInfo, EntityInfo, Center, MaxOffset, Radius, Speed, RideAction, DropAction, DropRadius)
};
ENUM(PartolType, Once, Loop, Pingpong)
// Something that goes round on a track and strikes whom it meets.
struct PatrolSkillInfo : EntityInfo {
  Ref<PhyInfo> AttackPhyInfo;  // shape that strikes
  Ref<PhyInfo> RtBodyPhyInfo;  // shape that is struck
  Ref<PhyInfo> RushPhyInfo;    // who comes into this shape makes it rush
  int32_t SkillId = 0;         // by which it strikes
  float Speed = 0;             // seconds of the track for each second
  float RushSpeed = 0;         // the same while it rushes
  int32_t MaxHp = 0;
  float DieTime = 0;      // seconds that it rushes, and that it lies after MaxHp points of damage
  PartolType LoopType{};  // what it does at the end of the track
  bool DestroyWhileEnd = false;
  Text AnimationTrackName;
  RECORD(PatrolSkillInfo, EntityInfo, AttackPhyInfo, RtBodyPhyInfo, RushPhyInfo, SkillId, Speed, RushSpeed, MaxHp,
         DieTime, LoopType, DestroyWhileEnd, AnimationTrackName)
};
// Something that takes hits and runs actions without being a character.
struct ActionBattleInfo : EntityInfo {
  Ref<PhyInfo> RtBodyPhyInfo;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  RECORD(ActionBattleInfo, EntityInfo, RtBodyPhyInfo, PropKeys, PropValues)

  PropMap PropDict;
  void Init() override { PropDict = ToPropDict(PropKeys, PropValues); }
};
// The sweeper that goes round on a track.
struct SweepRobotInfo : ActionBattleInfo {
  Text AnimationTrackName;
  float Speed = 0;      // seconds of the track for each second
  float HitSpeed = 0;   // the same after it was hit
  int32_t SkillId = 0;  // by which it strikes whom it meets
  int32_t DieAction = 0;
  RECORD(SweepRobotInfo, ActionBattleInfo, AnimationTrackName, Speed, HitSpeed, SkillId, DieAction)
};
// An arrow, whether it flies or sticks somewhere.
struct ArrowInfo : EntityInfo {
  float LifeTime = 0;  // seconds that it stays
  Ref<::PhyInfo> PhyInfo;
  RECORD(ArrowInfo, EntityInfo, LifeTime, PhyInfo)
};
// A boulder that rolls along a track when it is struck.
struct BallInfo : EntityInfo {
  float Speed = 0;
  float Length = 0;     // world units that it rolls
  int32_t SkillID = 0;  // by which it strikes whom it meets
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  Text TrackName;
  float AnimSpeed = 0.25f;  // seconds of the track for each second
  Ref<PhyCircleInfo> PhyRtBodyInfo;
  RECORD(BallInfo, EntityInfo, Speed, Length, SkillID, BattlePropKeys, BattlePropValues, TrackName, AnimSpeed,
         PhyRtBodyInfo)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
// A bubble that traps a character.
struct BubbleInfo : EntityInfo {
  int32_t HP = 0;
  float LifeTime = 0;  // seconds
  Ref<::PhyInfo> PhyInfo;
  int32_t BubbleSkillId = 0, FloatActionId = 0;
  Vector3 GroundOffset;
  int32_t BrokenSkillId = 0;  // skill that strikes who is in it when it bursts
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  RECORD(BubbleInfo, EntityInfo, HP, LifeTime, PhyInfo, BubbleSkillId, FloatActionId, GroundOffset, BrokenSkillId,
         BattlePropKeys, BattlePropValues)

  PropMap BattlePropDict;
  void Init() override { BattlePropDict = ToPropDict(BattlePropKeys, BattlePropValues); }
};
// A fireball.
struct HuoqiuInfo : EntityInfo {
  float ZOffset = 0, YOffset = 0;
  Ref<::PhyInfo> PhyInfo;
  RECORD(HuoqiuInfo, EntityInfo, ZOffset, YOffset, PhyInfo)
};
