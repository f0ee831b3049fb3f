#pragma once
// The settings of each kind of weapon, as its file in Config/Entity gives them.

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

// A weapon. The kinds below add what only they have.
struct WeaponInfo : EntityInfo {
  ::WeaponUsage WeaponUsage{};
  SkillType WeaponType{};     // the kind of its skills, by which properties raise them
  ::WeaponKind WeaponKind{};  // carried only
  bool IsSceneWeapon = false;
  int32_t SkillId = 0;      // normal attack skill
  int32_t Quality = 0;      // damage that it takes before it breaks
  bool ShowInLobby = true;  // the weapon is listed in the lobby's weapon list and in the weapon-change panel
  Text GameIcon;            // icon sprite name of the weapon's list entries
  bool AutoAim = true;
  bool IgnoreAutoAimSetting = false;                 // it aims by itself even if the player has switched that off
  ::AutoAimType AutoAimType = ::AutoAimType::Enemy;  // at whom it aims by itself
  int32_t ArmActionId = 0;                           // status that its owner has while he holds it
  bool CanPick = true;                               // the weapon can be picked up
  float PickScale = 0;
  bool ScaleByOwner = true;     // the armed weapon's scale is multiplied by its owner's scale
  bool CanNotCatch = false;     // neither a net nor held out hands catch it
  Text CanNotCatchMsg;          // message key that goes with CanNotCatch
  bool CanPickWhenFly = false;  // carried only
  bool CanNotTransfer = false;  // the weapon cannot be transferred
  ::ThrowInfo ThrowInfo;        // how the weapon flies when thrown; its SkillId is the default throw skill
  Vector3 GroundOffset;         // place of the weapon while it lies on the ground
  Vector3 GroundRotation;       // its rotation there
  bool GroundFixRot = false;    // it always lies the same way round
  Vector3 ArmedOffset;          // offset when armed
  Vector3 SpawnOffset;          // place on the stand where it appears
  Vector3 SpawnRotation;        // its rotation there
  Vector3 PartOffset;           // place of its flying part
  Vector3 PartRot;              // its rotation
  bool DestroyWhileBreak = true;
  float BreakDestroyDelay = -1;
  int32_t BrokenSkillId = 0;   // skill that strikes around it when it breaks
  int32_t BrokenActionId = 0;  // carried only
  bool DestroyWhenActionEnd = true;
  Ref<::PhyInfo> PhyInfo;    // its shape
  List<PropType> PropKeys;   // properties that its owner has in addition
  List<int32_t> PropValues;  // their values, at the same index
  bool AIRaycast = false;
  float MinRange = 0;      // nearest distance at which robots strike with it
  float MaxRange = 0;      // farthest one
  float DestroyTime = 20;  // seconds after which it vanishes when nobody takes it
  bool IgnoreGameFactor = false;
  List<PropType> BattlePropKeys = Empty;  // the weapon's own properties when it is struck
  List<int32_t> BattlePropValues = Empty;
  List<PropType> BaseKitPropKeys = Empty;  // properties that all weapons of this class have, as if a kit gave them
  List<int32_t> BaseKitPropValues = Empty;
  Ref<::ToyInfo> ToyInfo;  // present when the weapon is also a toy
  List<DamageType> FilterDamageTypes = Empty;
  RECORD(WeaponInfo, EntityInfo, WeaponUsage, WeaponType, WeaponKind, IsSceneWeapon, SkillId, Quality, ShowInLobby,
         GameIcon, AutoAim, IgnoreAutoAimSetting, AutoAimType, ArmActionId, CanPick, PickScale, ScaleByOwner,
         CanNotCatch, CanNotCatchMsg, CanPickWhenFly, CanNotTransfer, ThrowInfo, GroundOffset, GroundRotation,
         GroundFixRot, ArmedOffset, SpawnOffset, SpawnRotation, PartOffset, PartRot, DestroyWhileBreak,
         BreakDestroyDelay, BrokenSkillId, BrokenActionId, DestroyWhenActionEnd, PhyInfo, PropKeys, PropValues,
         AIRaycast, MinRange, MaxRange, DestroyTime, IgnoreGameFactor, BattlePropKeys, BattlePropValues,
         BaseKitPropKeys, BaseKitPropValues, ToyInfo, FilterDamageTypes)

  // The lists above as maps.
  PropMap PropDict, BattlePropDict, BaseKitPropDict;
  void Init() override;
};
struct WeaponSkinInfo : EntityInfo {
  int32_t WeaponClassId = 0;  // class id of the weapon the skin belongs to
  int32_t NormalSkillId = 0;  // normal skill that replaces the weapon's when greater than 0
  int32_t BrokenSkillId = 0;  // broken skill that replaces the weapon's when greater than 0
  int32_t SkinTriggerId = 0;  // effect trigger played for the skin by the weapon object
  RECORD(WeaponSkinInfo, EntityInfo, WeaponClassId, NormalSkillId, BrokenSkillId, SkinTriggerId)
};

// A weapon with a magazine.
struct WeaponWithBulletInfo : WeaponInfo {
  int32_t Clip = 0;             // spare magazines
  float ReloadCd = 0;           // seconds
  int32_t Bullet = 0;           // a magazine, before properties
  int32_t BulletCostSpeed = 0;  // bullets that continuous fire takes each second
  float BulletCostDelay = 0;    // seconds of continuous fire before the first bullet is taken
  BulletCostType BulletType{};  // Single: each shot takes a bullet; Multi: it drains while it fires
  float ComboBulletInterval = 0;
  bool CostWhenSkillStart = true, TakeOverBulletCostByTrigger = false, AutoThrowByBullet = true, CanReload = true;
  RECORD(WeaponWithBulletInfo, WeaponInfo, Clip, ReloadCd, Bullet, BulletCostSpeed, BulletCostDelay, BulletType,
         ComboBulletInterval, CostWhenSkillStart, TakeOverBulletCostByTrigger, AutoThrowByBullet, CanReload)
};
struct WeaponGunInfo : WeaponWithBulletInfo {
  RECORD(WeaponGunInfo, WeaponWithBulletInfo)
};
// A gun that is aimed with a marker of its own.
struct WeaponAimInfo : WeaponGunInfo {
  int32_t AimSkillId = 0;  // skill that shoots at the marker
  float AimMinRange = 0;   // nearest distance of the marker, in world units
  float AimMaxRange = 0;   // farthest one
  int32_t VisualRange = 0;
  RECORD(WeaponAimInfo, WeaponGunInfo, AimSkillId, AimMinRange, AimMaxRange, VisualRange)
};
struct WeaponLinkInfo : WeaponWithBulletInfo {
  RECORD(WeaponLinkInfo, WeaponWithBulletInfo)
};
// A weapon that breaks when it is struck often enough.
struct WeaponBreakableInfo : WeaponInfo {
  int32_t ThrowHitSelfIndex = 0;
  List<DamageType> SpecialBreakHitTypes;
  int32_t SpecialBreakSkillId = 0;
  bool SpecialDoBreak = false, FixSourceInfo = false;
  RECORD(WeaponBreakableInfo, WeaponInfo, ThrowHitSelfIndex, SpecialBreakHitTypes, SpecialBreakSkillId, SpecialDoBreak,
         FixSourceInfo)
};
// A weapon under which its owner hides.
struct WeaponCoverInfo : WeaponBreakableInfo {
  int32_t CoverQuality = 200;  // carried only; Quality is the damage that it takes before it breaks
  int32_t CoverActionId = 0;   // action of its owner while he is under it
  RECORD(WeaponCoverInfo, WeaponBreakableInfo, CoverQuality, CoverActionId)
};
// The ball of the ball mode.
struct WeaponBallInfo : WeaponInfo {
  Ref<::PhyInfo> AutoPickPhyInfo;  // who comes into this shape has the ball
  RECORD(WeaponBallInfo, WeaponInfo, AutoPickPhyInfo)
};
// A net that catches weapons and characters, and throws them again.
struct WeaponCatchInfo : WeaponInfo {
  // Action ids of the owner, the net and what is caught, for characters and for weapons ("Other").
  int32_t OwnerCatchCharacterAction = 0;
  int32_t CatchCharacterAction = 0, CatchOtherAction = 0, CharacterCatchedAction = 0;
  int32_t EnemyCatchedAction = 0, OtherCatchedAction = 0;
  List<int32_t> SpecialEntityList;
  int32_t SpecialEntityCatchedActionId = 0;
  Text CatchBiggerMsg = "game_message_2", CatchFullMsg = "game_message_3", CatchEmptyMsg = "game_message_4";
  int32_t MaxCatchOtherCount = 2;  // weapons that it holds at most
  int32_t ThrowSkillId = 0, ThrowWeaponActionId = 0;
  ::ThrowInfo ThrowOtherInfo;  // how it throws them
  float ThrowInterval = 0.5f, PreCatchTime = 1, ThrowAngle = 15;
  RECORD(WeaponCatchInfo, WeaponInfo, OwnerCatchCharacterAction, CatchCharacterAction, CatchOtherAction,
         CharacterCatchedAction, EnemyCatchedAction, OtherCatchedAction, SpecialEntityList,
         SpecialEntityCatchedActionId, CatchBiggerMsg, CatchFullMsg, CatchEmptyMsg, MaxCatchOtherCount, ThrowSkillId,
         ThrowWeaponActionId, ThrowOtherInfo, ThrowInterval, PreCatchTime, ThrowAngle)
};
struct WeaponChargeInfo : WeaponInfo {
  int32_t MaxEnegy = 0;
  int32_t SkillEnegy = 0;      // energy that one use needs
  float EnegyRecoverTime = 0;  // seconds from empty to full
  RECORD(WeaponChargeInfo, WeaponInfo, MaxEnegy, SkillEnegy, EnegyRecoverTime)
};
struct WeaponComboSkillInfo {
  float Time = 0;  // seconds within which the next blow must come
  int32_t SkillId = 0;
  bool operator==(const WeaponComboSkillInfo&) const = default;
  DESCRIBE(WeaponComboSkillInfo, Time, SkillId)
};
// A weapon whose blows follow each other: who strikes again in time gets the next skill of the list.
struct WeaponComboInfo : WeaponInfo {
  List<WeaponComboSkillInfo> ComboSkill;
  RECORD(WeaponComboInfo, WeaponInfo, ComboSkill)
};
// A shield that takes the blows from its front while it is raised.
struct WeaponShieldInfo : WeaponInfo {
  int32_t ShieldQuality = 0;         // damage that it takes before it breaks
  int32_t RepairSpeedPerSecond = 0;  // points that it regains each second
  float BeenAttackCD = 0;            // seconds for which it can't be raised after a blow
  int32_t BeenAttackCostEnergyRate = 0;
  float BrokenCD = 0;                    // seconds for which it can't be raised after it broke
  bool DestroyWhileShieldBroken = true;  // carried only
  int32_t AttackBackHitIndex = 0;
  float PreciseAttackBackTime = 0;
  int32_t PreciseAttackBackSkill = 0;
  Ref<::PhyInfo> PhyRtBodyInfo;
  RECORD(WeaponShieldInfo, WeaponInfo, ShieldQuality, RepairSpeedPerSecond, BeenAttackCD, BeenAttackCostEnergyRate,
         BrokenCD, DestroyWhileShieldBroken, AttackBackHitIndex, PreciseAttackBackTime, PreciseAttackBackSkill,
         PhyRtBodyInfo)
};
// A syringe: it is filled at somebody, and then cures or hurts others.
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

// A stand where weapons appear.
struct WeaponSpawnInfo : EntityInfo {
  float Interval = 0;         // seconds
  bool SpawnInOrder = false;  // one after the other; otherwise drawn by Weights
  List<int32_t> WeaponIds;    // class ids
  List<int32_t> Weights;
  int32_t ActionId = 0;
  RECORD(WeaponSpawnInfo, EntityInfo, Interval, SpawnInOrder, WeaponIds, Weights, ActionId)
};
struct WeaponSpawnInTypeInfo : WeaponSpawnInfo {
  int32_t Catalog = 0;  // of entity_weights.h, from which weapons are drawn if WeaponIds is empty
  Text WeightPostfix;
  RECORD(WeaponSpawnInTypeInfo, WeaponSpawnInfo, Catalog, WeightPostfix)
};
// A stand that draws from several catalogs, and may belong to a side.
struct WeaponSpawnCatalogInfo : EntityInfo {
  bool InitRefresh = true;
  float Interval = 0;  // seconds from when a weapon is taken until the next one
  bool RefreshEvenIfHasWeapon = false;
  Text WeightPostfix;
  List<int32_t> Catalogs;  // to draw from, by the weights at the same index
  List<int32_t> Weights;
  List<int32_t> MaxTimes;  // carried only
  int32_t ActionId = 0;
  List<Vector3> SpawnOffsets;
  bool IsOffsetRandom = true;
  int32_t Faction = -1;  // whose stand it is; -1: everybody's
  Text Group;
  RECORD(WeaponSpawnCatalogInfo, EntityInfo, InitRefresh, Interval, RefreshEvenIfHasWeapon, WeightPostfix, Catalogs,
         Weights, MaxTimes, ActionId, SpawnOffsets, IsOffsetRandom, Faction, Group)
};
