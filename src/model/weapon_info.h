#pragma once
#include "model/entity_info.h"

ENUM(WeaponUsage, Attack, Cure, Move, Control, Debuff, Buff, Shield, Toy)
ENUM(WeaponKind, None, Melee, Guns, Support)
ENUM(BulletCostType, None, Single, Multi)

// A weapon that can be used as a toy.
struct ToyInfo : GSerializable {
  int32_t SkillId = 0;            // whose aim its button shows
  int32_t MaxCountPerPerson = 1;  // in the match at once; 0 or less: any
  List<int32_t> ExcludeGames;     // matches without it, by class id
  RECORD(ToyInfo, GSerializable, SkillId, MaxCountPerPerson, ExcludeGames)
};

struct WeaponInfo : EntityInfo {
  ::WeaponUsage WeaponUsage{};
  SkillType WeaponType{};
  ::WeaponKind WeaponKind{};
  bool IsSceneWeapon = false;
  int32_t SkillId = 0, Quality = 0;
  bool ShowInLobby = true;
  Text GameIcon;
  bool AutoAim = true, IgnoreAutoAimSetting = false;
  ::AutoAimType AutoAimType = ::AutoAimType::Enemy;
  int32_t ArmActionId = 0;
  bool CanPick = true;
  float PickScale = 0;
  bool ScaleByOwner = true, CanNotCatch = false;
  Text CanNotCatchMsg;
  bool CanPickWhenFly = false, CanNotTransfer = false;
  ::ThrowInfo ThrowInfo;
  Vector3 GroundOffset, GroundRotation;
  bool GroundFixRot = false;
  Vector3 ArmedOffset, SpawnOffset, SpawnRotation, PartOffset, PartRot;
  bool DestroyWhileBreak = true;
  float BreakDestroyDelay = -1;
  int32_t BrokenSkillId = 0, BrokenActionId = 0;
  bool DestroyWhenActionEnd = true;
  Ref<::PhyInfo> PhyInfo;
  List<PropType> PropKeys;
  List<int32_t> PropValues;
  bool AIRaycast = false;
  float MinRange = 0, MaxRange = 0, DestroyTime = 20;
  bool IgnoreGameFactor = false;
  List<PropType> BattlePropKeys = Empty;
  List<int32_t> BattlePropValues = Empty;
  List<PropType> BaseKitPropKeys = Empty;
  List<int32_t> BaseKitPropValues = Empty;
  Ref<::ToyInfo> ToyInfo;
  List<DamageType> FilterDamageTypes = Empty;
  RECORD(WeaponInfo, EntityInfo, WeaponUsage, WeaponType, WeaponKind, IsSceneWeapon, SkillId, Quality, ShowInLobby,
         GameIcon, AutoAim, IgnoreAutoAimSetting, AutoAimType, ArmActionId, CanPick, PickScale, ScaleByOwner,
         CanNotCatch, CanNotCatchMsg, CanPickWhenFly, CanNotTransfer, ThrowInfo, GroundOffset, GroundRotation,
         GroundFixRot, ArmedOffset, SpawnOffset, SpawnRotation, PartOffset, PartRot, DestroyWhileBreak,
         BreakDestroyDelay, BrokenSkillId, BrokenActionId, DestroyWhenActionEnd, PhyInfo, PropKeys, PropValues,
         AIRaycast, MinRange, MaxRange, DestroyTime, IgnoreGameFactor, BattlePropKeys, BattlePropValues,
         BaseKitPropKeys, BaseKitPropValues, ToyInfo, FilterDamageTypes)

  PropMap PropDict, BattlePropDict, BaseKitPropDict;  // the last one is added with every load of kits
  void Init() override;
};
struct WeaponSkinInfo : EntityInfo {
  int32_t WeaponClassId = 0, NormalSkillId = 0, BrokenSkillId = 0, SkinTriggerId = 0;
  RECORD(WeaponSkinInfo, EntityInfo, WeaponClassId, NormalSkillId, BrokenSkillId, SkinTriggerId)
};

struct WeaponWithBulletInfo : WeaponInfo {
  int32_t Clip = 0;    // spare magazines
  float ReloadCd = 0;  // seconds
  int32_t Bullet = 0;  // a magazine, before properties
  int32_t BulletCostSpeed = 0;
  float BulletCostDelay = 0;
  BulletCostType BulletType{};
  float ComboBulletInterval = 0;
  bool CostWhenSkillStart = true, TakeOverBulletCostByTrigger = false, AutoThrowByBullet = true, CanReload = true;
  RECORD(WeaponWithBulletInfo, WeaponInfo, Clip, ReloadCd, Bullet, BulletCostSpeed, BulletCostDelay, BulletType,
         ComboBulletInterval, CostWhenSkillStart, TakeOverBulletCostByTrigger, AutoThrowByBullet, CanReload)
};
struct WeaponGunInfo : WeaponWithBulletInfo {
  RECORD(WeaponGunInfo, WeaponWithBulletInfo)
};
struct WeaponAimInfo : WeaponGunInfo {
  int32_t AimSkillId = 0;
  float AimMinRange = 0, AimMaxRange = 0;
  int32_t VisualRange = 0;
  RECORD(WeaponAimInfo, WeaponGunInfo, AimSkillId, AimMinRange, AimMaxRange, VisualRange)
};
struct WeaponLinkInfo : WeaponWithBulletInfo {
  RECORD(WeaponLinkInfo, WeaponWithBulletInfo)
};
struct WeaponBreakableInfo : WeaponInfo {
  int32_t ThrowHitSelfIndex = 0;
  List<DamageType> SpecialBreakHitTypes;
  int32_t SpecialBreakSkillId = 0;
  bool SpecialDoBreak = false, FixSourceInfo = false;
  RECORD(WeaponBreakableInfo, WeaponInfo, ThrowHitSelfIndex, SpecialBreakHitTypes, SpecialBreakSkillId, SpecialDoBreak,
         FixSourceInfo)
};
struct WeaponCoverInfo : WeaponBreakableInfo {
  int32_t CoverQuality = 200, CoverActionId = 0;
  RECORD(WeaponCoverInfo, WeaponBreakableInfo, CoverQuality, CoverActionId)
};
struct WeaponBallInfo : WeaponInfo {
  Ref<::PhyInfo> AutoPickPhyInfo;
  RECORD(WeaponBallInfo, WeaponInfo, AutoPickPhyInfo)
};
struct WeaponCatchInfo : WeaponInfo {
  int32_t OwnerCatchCharacterAction = 0, CatchCharacterAction = 0, CatchOtherAction = 0, CharacterCatchedAction = 0;
  int32_t EnemyCatchedAction = 0, OtherCatchedAction = 0;
  List<int32_t> SpecialEntityList;
  int32_t SpecialEntityCatchedActionId = 0;
  Text CatchBiggerMsg = "game_message_2", CatchFullMsg = "game_message_3", CatchEmptyMsg = "game_message_4";
  int32_t MaxCatchOtherCount = 2, ThrowSkillId = 0, ThrowWeaponActionId = 0;
  ::ThrowInfo ThrowOtherInfo;
  float ThrowInterval = 0.5f, PreCatchTime = 1, ThrowAngle = 15;
  RECORD(WeaponCatchInfo, WeaponInfo, OwnerCatchCharacterAction, CatchCharacterAction, CatchOtherAction,
         CharacterCatchedAction, EnemyCatchedAction, OtherCatchedAction, SpecialEntityList,
         SpecialEntityCatchedActionId, CatchBiggerMsg, CatchFullMsg, CatchEmptyMsg, MaxCatchOtherCount, ThrowSkillId,
         ThrowWeaponActionId, ThrowOtherInfo, ThrowInterval, PreCatchTime, ThrowAngle)
};
struct WeaponChargeInfo : WeaponInfo {
  int32_t MaxEnegy = 0, SkillEnegy = 0;  // one use needs the latter
  float EnegyRecoverTime = 0;            // seconds from empty to full
  RECORD(WeaponChargeInfo, WeaponInfo, MaxEnegy, SkillEnegy, EnegyRecoverTime)
};
struct WeaponComboSkillInfo {
  float Time = 0;
  int32_t SkillId = 0;
  bool operator==(const WeaponComboSkillInfo&) const = default;
  DESCRIBE(WeaponComboSkillInfo, Time, SkillId)
};
struct WeaponComboInfo : WeaponInfo {
  List<WeaponComboSkillInfo> ComboSkill;
  RECORD(WeaponComboInfo, WeaponInfo, ComboSkill)
};
struct WeaponShieldInfo : WeaponInfo {
  int32_t ShieldQuality = 0, RepairSpeedPerSecond = 0;
  float BeenAttackCD = 0;
  int32_t BeenAttackCostEnergyRate = 0;
  float BrokenCD = 0;
  bool DestroyWhileShieldBroken = true;
  int32_t AttackBackHitIndex = 0;
  float PreciseAttackBackTime = 0;
  int32_t PreciseAttackBackSkill = 0;
  Ref<::PhyInfo> PhyRtBodyInfo;
  RECORD(WeaponShieldInfo, WeaponInfo, ShieldQuality, RepairSpeedPerSecond, BeenAttackCD, BeenAttackCostEnergyRate,
         BrokenCD, DestroyWhileShieldBroken, AttackBackHitIndex, PreciseAttackBackTime, PreciseAttackBackSkill,
         PhyRtBodyInfo)
};
struct WeaponSyringeInfo : WeaponInfo {
  int32_t SyringeSpurtAttackSkillId = 0, SyringeCureSkillId = 0, SyringeAttackSkillId = 0, SyringeCureSelfSkillID = 0;
  int32_t SyringePoisonSkillID = 0;
  List<::EntityType> SyringeEntityTypes;
  List<int32_t> SyringeAttackSkillIds, SyringeCureSkillIds;
  int32_t SyringeFullActionId = 0;
  RECORD(WeaponSyringeInfo, WeaponInfo, SyringeSpurtAttackSkillId, SyringeCureSkillId, SyringeAttackSkillId,
         SyringeCureSelfSkillID, SyringePoisonSkillID, SyringeEntityTypes, SyringeAttackSkillIds, SyringeCureSkillIds,
         SyringeFullActionId)
};

// ---- the points where weapons appear

struct WeaponSpawnInfo : EntityInfo {
  float Interval = 0;  // seconds
  bool SpawnInOrder = false;
  List<int32_t> WeaponIds, Weights;
  int32_t ActionId = 0;
  RECORD(WeaponSpawnInfo, EntityInfo, Interval, SpawnInOrder, WeaponIds, Weights, ActionId)
};
struct WeaponSpawnInTypeInfo : WeaponSpawnInfo {
  int32_t Catalog = 0;
  Text WeightPostfix;
  RECORD(WeaponSpawnInTypeInfo, WeaponSpawnInfo, Catalog, WeightPostfix)
};
struct WeaponSpawnCatalogInfo : EntityInfo {
  bool InitRefresh = true;
  float Interval = 0;
  bool RefreshEvenIfHasWeapon = false;
  Text WeightPostfix;
  List<int32_t> Catalogs, Weights, MaxTimes;
  int32_t ActionId = 0;
  List<Vector3> SpawnOffsets;
  bool IsOffsetRandom = true;
  int32_t Faction = -1;
  Text Group;
  RECORD(WeaponSpawnCatalogInfo, EntityInfo, InitRefresh, Interval, RefreshEvenIfHasWeapon, WeightPostfix, Catalogs,
         Weights, MaxTimes, ActionId, SpawnOffsets, IsOffsetRandom, Faction, Group)
};
