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
  int32_t ClassId = 0;        // the class id; key of the registry
  ::EntityType EntityType{};  // that of the file's name unless the file says otherwise
  Text Name;                  // the keys of the texts that tell of it
  int32_t Price = 0;          // where a store has none of its own
  Text Icon;                  // name of the icon image
  Text Memo;                  // text key of the description
  bool PhyStatic = false;     // read from the file; no client operation uses it
  Text KillerText;            // names it where it, and no character, killed the player
  bool ServiceOnly = false;   // read from the file; no client operation uses it
  int32_t VisualRadius = 0;   // read from the file; no client operation uses it
  Vector3 ShowOffset, ShowRot, ShowScale{1, 1, 1};
  RECORD(EntityInfo, GSerializable, ClassId, EntityType, Name, Price, Icon, Memo, PhyStatic, KillerText, ServiceOnly,
         VisualRadius, ShowOffset, ShowRot, ShowScale)

  // Once, when the file is read. What it throws leaves out the class.
  virtual void Init() {}
  bool ByVisualField() const;  // see GameInfo::HasVisualField
};

// Properties are given as two lists. A repeated key or a missing value throws.
PropMap ToPropDict(const List<PropType>& keys, const List<int32_t>& values);

// ---- shapes, in the plane of the ground

ENUM(ColliderGroup, Character, Weapon, Item, RtBody, RtAttack, Pick, PickCharacter, Brush, LowWall, HighWall, Border,
     Hole, CharacterWarning, Fall, Portal, RtAttackWeapon, RtAttackHook, Drifting, HookWall, Attract, WeaponRtBody,
     CharacterRtBody)

// A shape that strikes, is struck or is touched. All shapes are flat, seen from above, and stand from Buttom to Top.
struct PhyInfo : GSerializable {
  PhyShapeType ShapeType{};
  ColliderGroup Group{};
  float Buttom = 0;  // world units above the ground
  float Top = 0;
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
  bool UseDefAction = true;                     // use the default throw action
  bool Raycast = true;                          // test the flight path against obstacles
  Text Track;                                   // name of a flight track
  float TrackLength = 10;                       // length the track covers
  bool TrackScaleAxisY = true;                  // scale the track's height with its length
  bool UseTrackTime = false;                    // fly in the track's own time
  int32_t SkillId = 0;                          // skill of the throw
  int32_t ReboundActionId = 0;                  // action when the weapon rebounds
  int32_t Cost = 0;                             // durability points that the throw costs the weapon
  int32_t AttackValue = 0;                      // by which the damage is reckoned
  bool BlockCollierUntilTop = false;            // block collisions until the top of the arc
  float BlockColliderBeforeTimePercent = 0.5f;  // block collisions before this share of the flight time
  bool AutoAim = true;
  bool AutoDist = false;         // choose the distance automatically
  float AutoDistMaxLength = 10;  // longest automatic distance
  ::AutoAimType AutoAimType = ::AutoAimType::Enemy;
  float Scale = 1;  // size scale
  Vector3 Offset;   // of the weapon in flight, with its Rotation
  Vector3 Rotation;
  Vector3 RotSpeed;        // spin, in degrees per second about each axis
  float Speed = 20;        // flight speed
  float Dist = 30;         // flight distance
  float Delay = 0.2f;      // delay before release, seconds
  bool Penetrate = false;  // passes through targets
  float BrakingDist = 2;
  float BrakingSpeedRate = 1;     // speed factor while braking
  int32_t Mask = 0;               // collision mask
  Text ThrowAnimation = "throw";  // thrower's animation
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
