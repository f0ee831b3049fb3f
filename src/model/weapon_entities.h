#pragma once
// Weapons: in a hand, on the ground or in the air.

#include "model/game_entity.h"
#include "model/source_info.h"
#include "model/weapon_kit.h"

struct WeaponEntity : GameEntity, IActionHandleEntity {
  int32_t Quality = 0;                // what it still endures
  int32_t RelativeLastSkillTime = 0;  // when its cool-down began
  float Cd = 0;                       // seconds
  float Scale = 1;                    // size factor of the weapon model
  int32_t NavMask = -1;               // the navigation area that it closes; -1 for none
  int32_t WeaponSkinId = 0;           // the skin's class id; 0 or less or the weapon's own: none
  RECORD_BASE(WeaponEntity, GameEntity, ActionHandler, Quality, RelativeLastSkillTime, Cd, Scale, NavMask, WeaponSkinId)

  Ptr<const ::WeaponInfo> WeaponInfo() const { return InfoAs<::WeaponInfo>(); }
  int64_t LastSkillTime() const { return ToAbsoluteTime(RelativeLastSkillTime); }
  void Apply() override;
  void SetScale(float scale);
  Event<> OnScaleUpdate;

  // ---- kits; whoever arms the weapon unloads the old ones and loads his own
  void LoadKits(const List<int32_t>& kits);
  void UnloadKits();
  void AddKitProp(const PropMap& props);
  void SetKitParam(const Map<WeaponKitParamType, WeaponKitParam>& params);
  void SetKitSkillParam(const Map<SkillParamType, SkillParam>& params);
  Event<> OnKitLoaded;

  List<int32_t> Kits = Empty;   // ids of the kits loaded, in load order
  PropMap KitPropDict = Empty;  // summed property values of the base kit properties and of every loaded kit
  Map<WeaponKitParamType, WeaponKitParam> KitParamDict = Empty;  // weapon parameters set by kits
  Map<SkillParamType, SkillParam> KitSkillParamDict = Empty;     // skill parameters merged from kits
  PropMap PropDict = Empty;                                      // of the configuration and the kits

  // ---- its skills: those of its kits come before those of its skin and its own
  virtual int32_t GetSkillId() const;
  int32_t GetBrokenSkillId() const;
  int32_t GetArmedBrokenSkillId() const { return KitParam(WeaponKitParamType::ArmedBrokenSkill, 0); }
  virtual int32_t GetThrowSkillId() const;
  bool IsThrowReturnBack() const { return KitParam(WeaponKitParamType::ThrowReturnBack, false); }
  int32_t ThrowReturnSkill() const;

 protected:
  // Throws when a kit has set something else than a T.
  template <class T>
  T KitParam(WeaponKitParamType type, T fallback) const {
    auto* param = KitParamDict.Find(type);
    return param ? std::get<T>(*param) : std::move(fallback);
  }

 private:
  using OwnInfo = ::WeaponInfo;
  int32_t ChooseSkillId(WeaponKitParamType type, int32_t WeaponSkinInfo::* ofSkin, int32_t OwnInfo::* own) const;
};

struct WeaponWithBulletEntity : WeaponEntity {
  int32_t Clip = 0;    // what is left of the spare magazines, in fixed point
  float ReloadCd = 0;  // seconds
  int32_t Bullet = 0;  // and of the loaded one
  RECORD_BASE(WeaponWithBulletEntity, WeaponEntity, Clip, ReloadCd, Bullet)

  Ptr<const WeaponWithBulletInfo> BulletInfo() const { return InfoAs<WeaponWithBulletInfo>(); }
  BulletCostType BulletType() const;
  int32_t TryGetLastBulletSkillId() const { return KitParam(WeaponKitParamType::LastBulletSkillId, 0); }
};
struct WeaponGunEntity : WeaponWithBulletEntity {
  RECORD_BASE(WeaponGunEntity, WeaponWithBulletEntity)
  Ptr<const WeaponGunInfo> GunInfo() const { return InfoAs<WeaponGunInfo>(); }
};
struct WeaponAimEntity : WeaponGunEntity {
  RECORD(WeaponAimEntity, WeaponGunEntity)
  Ptr<const WeaponAimInfo> AimInfo() const { return InfoAs<WeaponAimInfo>(); }
};
struct WeaponLinkEntity : WeaponWithBulletEntity {
  RECORD(WeaponLinkEntity, WeaponWithBulletEntity)
  Ptr<const WeaponLinkInfo> LinkInfo() const { return InfoAs<WeaponLinkInfo>(); }
};

struct WeaponBreakableEntity : WeaponEntity {
  ::SourceInfo SourceInfo;
  RECORD_BASE(WeaponBreakableEntity, WeaponEntity, SourceInfo)
  Ptr<const ::WeaponBreakableInfo> WeaponBreakableInfo() const { return InfoAs<::WeaponBreakableInfo>(); }
};
struct WeaponCoverEntity : WeaponBreakableEntity {
  RECORD(WeaponCoverEntity, WeaponBreakableEntity)
  Ptr<const ::WeaponCoverInfo> WeaponCoverInfo() const { return InfoAs<::WeaponCoverInfo>(); }
};

struct WeaponBallEntity : WeaponEntity {
  RECORD(WeaponBallEntity, WeaponEntity)
  Ptr<const WeaponBallInfo> BallInfo() const { return InfoAs<WeaponBallInfo>(); }
};
struct WeaponCatchEntity : WeaponEntity {
  RECORD(WeaponCatchEntity, WeaponEntity)
  Ptr<const WeaponCatchInfo> CatchInfo() const { return InfoAs<WeaponCatchInfo>(); }
  int32_t GetThrowSkillId() const override;  // another one while it holds a character
};
struct WeaponChargeEntity : WeaponEntity {
  int32_t RelativeEnegyUpdateTime = 0;  // time at which Enegy was last set
  int32_t Enegy = 0;  // the weapon's energy at that time; from then on it refills toward the configured maximum
  RECORD(WeaponChargeEntity, WeaponEntity, RelativeEnegyUpdateTime, Enegy)
  Ptr<const WeaponChargeInfo> ChargeInfo() const { return InfoAs<WeaponChargeInfo>(); }
  int64_t EnegyUpdateTime() const { return ToAbsoluteTime(RelativeEnegyUpdateTime); }
  int32_t CalcEnegy() const;  // with what has come back since then
  int32_t CalcEnegy(float seconds) const;
};
struct WeaponComboEntity : WeaponEntity {
  RECORD(WeaponComboEntity, WeaponEntity)
  Ptr<const WeaponComboInfo> ComboInfo() const { return InfoAs<WeaponComboInfo>(); }
  List<WeaponComboSkillInfo> GetComboInfoList() const;
};
struct WeaponShieldEntity : WeaponEntity {
  int32_t ShieldQuality = 0;           // shield points left
  int32_t RelativeLastDamageTime = 0;  // time of the shield's last damage
  RECORD(WeaponShieldEntity, WeaponEntity, ShieldQuality, RelativeLastDamageTime)
  Ptr<const WeaponShieldInfo> ShieldInfo() const { return InfoAs<WeaponShieldInfo>(); }
  int64_t LastDamageTime() const { return ToAbsoluteTime(RelativeLastDamageTime); }
  // By the properties of its owner and its kits: how much it holds, and what is left of it so long after a blow.
  int32_t CalcMaxQuality(const PropMap& props) const;
  int32_t CalcQuality(double seconds, const PropMap& props) const;
  int32_t GetShieldBrokenSkillId() const { return KitParam(WeaponKitParamType::ShieldBrokenSkill, 0); }
};
struct WeaponSyringeEntity : WeaponEntity {
  RECORD(WeaponSyringeEntity, WeaponEntity)
  Ptr<const WeaponSyringeInfo> SyringeInfo() const { return InfoAs<WeaponSyringeInfo>(); }
  int32_t GetSkillId() const override;  // that of what it has drawn in, once it is full
  int32_t GetSyringeFullSkillId() const { return KitParam(WeaponKitParamType::SyringeFullSkill, 0); }
};
