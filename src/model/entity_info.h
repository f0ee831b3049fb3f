#pragma once
// What all entities of a class share. The configuration has one file a class; its keys are the members below.

#include "core/record.h"
#include "model/match_types.h"
#include "model/prop_dict.h"

ENUM(EntityType, Character, Skill, Weapon, Item, WeaponBreakable, WeaponClaw, WeaponGun, ItemPassiveBuff, WeaponCover,
     WeaponAim, WeaponShield, WeaponSyringe, Grass, MonsterSpawn, FallRegion, Portal, WeaponSpawn, ItemSubstitue,
     Accessory, AccessoryBullet, ItemAction, AccessoryActionList, Store, ManualStore, AutoStore, Bubble, C4Region,
     AccessoryC4, AccessoryC4Tool, ReduceRegion, Exit, DriftingRegion, AccessoryMine, MatterRegion, WeaponLink,
     WeaponCharge, WeaponCombo, ItemSkill, Operate, SkillOperate, WeaponWithBullet, ItemBullet, ItemBagAction,
     ItemSourceSkill, Fixture, FixtureBlock, WeaponSpawnInType, AutoStoreInType, PatrolSkill, Plane, Ball, Garbage,
     ActionBattle, SweepRobot, FixtureSkill, WeaponSpawnCatalog, WeaponCatch, Arrow, RoofRegion, SmokeRegion,
     ItemBagPassive, FactionRegion, Huoqiu, GameToy, WeaponBall, WeaponSkin)

struct EntityInfo : GSerializable {
  int32_t ClassId = 0;
  ::EntityType EntityType{};  // that of the file's name unless the file says otherwise
  Text Name;                  // the keys of the texts that tell of it
  int32_t Price = 0;          // where a store has none of its own
  Text Icon, Memo;
  bool PhyStatic = false;
  Text KillerText;  // names it where it, and no character, killed the player
  bool ServiceOnly = false;
  int32_t VisualRadius = 0;
  Vector3 ShowOffset, ShowRot, ShowScale{1, 1, 1};
  RECORD(EntityInfo, GSerializable, ClassId, EntityType, Name, Price, Icon, Memo, PhyStatic, KillerText, ServiceOnly,
         VisualRadius, ShowOffset, ShowRot, ShowScale)

  // Once, when the file is read. What it throws leaves out the class.
  virtual void Init() {}
  bool ByVisualField() const;  // shown on the mini-map only where it is seen
};

// Properties are given as two lists. A repeated key or a missing value throws.
PropMap ToPropDict(const List<PropType>& keys, const List<int32_t>& values);

// ---- shapes, in the plane of the ground

ENUM(ColliderGroup, Character, Weapon, Item, RtBody, RtAttack, Pick, PickCharacter, Brush, LowWall, HighWall, Border,
     Hole, CharacterWarning, Fall, Portal, RtAttackWeapon, RtAttackHook, Drifting, HookWall, Attract, WeaponRtBody,
     CharacterRtBody)

struct PhyInfo : GSerializable {
  PhyShapeType ShapeType{};
  ColliderGroup Group{};
  float Buttom = 0, Top = 0;
  RECORD(PhyInfo, GSerializable, ShapeType, Group, Buttom, Top)

  virtual Ref<PhyInfo> Clone() const { return New<PhyInfo>(*this); }
};
struct PhyCircleInfo : PhyInfo {
  Vector2 Center, Offset;
  float Radius = 0;
  PhyCircleInfo() { ShapeType = PhyShapeType::Circle; }
  RECORD(PhyCircleInfo, PhyInfo, Center, Offset, Radius)

  Ref<PhyInfo> Clone() const override { return New<PhyCircleInfo>(*this); }
};
struct PhyPolygonInfo : PhyInfo {
  List<Vector2> Vecties;  // the corners
  Vector2 Offset;
  PhyPolygonInfo() { ShapeType = PhyShapeType::Polygon; }
  RECORD(PhyPolygonInfo, PhyInfo, Vecties, Offset)

  Ref<PhyInfo> Clone() const override { return New<PhyPolygonInfo>(*this); }
};
struct PhyRectInfo : PhyInfo {
  float Hx = 0, Hy = 0;  // half of its sides
  Vector2 Center, Offset;
  float Angle = 0;
  PhyRectInfo() { ShapeType = PhyShapeType::Rect; }
  RECORD(PhyRectInfo, PhyInfo, Hx, Hy, Center, Offset, Angle)

  Ref<PhyInfo> Clone() const override { return New<PhyRectInfo>(*this); }
};

// ---- parts of several classes

ENUM(AutoAimType, Any, Friend, Enemy)

struct ThrowInfo {
  Text Tag;
  bool UseDefAction = true, Raycast = true;
  Text Track;
  float TrackLength = 10;
  bool TrackScaleAxisY = true, UseTrackTime = false;
  int32_t SkillId = 0, ReboundActionId = 0, Cost = 0, AttackValue = 0;
  bool BlockCollierUntilTop = false;
  float BlockColliderBeforeTimePercent = 0.5f;
  bool AutoAim = true, AutoDist = false;
  float AutoDistMaxLength = 10;
  ::AutoAimType AutoAimType = ::AutoAimType::Enemy;
  float Scale = 1;
  Vector3 Offset, Rotation, RotSpeed;
  float Speed = 20, Dist = 30, Delay = 0.2f;
  bool Penetrate = false;
  float BrakingDist = 2, BrakingSpeedRate = 1;
  int32_t Mask = 0;
  Text ThrowAnimation = "throw";
  DESCRIBE(ThrowInfo, Tag, UseDefAction, Raycast, Track, TrackLength, TrackScaleAxisY, UseTrackTime, SkillId,
           ReboundActionId, Cost, AttackValue, BlockCollierUntilTop, BlockColliderBeforeTimePercent, AutoAim, AutoDist,
           AutoDistMaxLength, AutoAimType, Scale, Offset, Rotation, RotSpeed, Speed, Dist, Delay, Penetrate,
           BrakingDist, BrakingSpeedRate, Mask, ThrowAnimation)
};

struct StepSkill {
  float Time = 0;  // seconds
  int32_t Skill = 0;
  DESCRIBE(StepSkill, Time, Skill)
};
