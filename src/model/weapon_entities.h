#pragma once

#include "model/game_entity.h"
#include "model/source_info.h"
#include "protocol/bases.h"

struct WeaponEntity : GameEntity {
  Ref<::ActionHandler> ActionHandler;
  int32_t Quality = 0, RelativeLastSkillTime = 0;
  float Cd = 0;  // seconds
  float Scale = 1;
  int32_t NavMask = -1;
  int32_t WeaponSkinId = 0;  // class id of the weapon-skin configuration shown on the weapon
  RECORD_BASE(WeaponEntity, GameEntity, ActionHandler, Quality, RelativeLastSkillTime, Cd, Scale, NavMask, WeaponSkinId)
};
struct WeaponWithBulletEntity : WeaponEntity {
  int32_t Clip = 0;
  float ReloadCd = 0;  // reload cool-down in seconds
  int32_t Bullet = 0;
  RECORD_BASE(WeaponWithBulletEntity, WeaponEntity, Clip, ReloadCd, Bullet)
};
struct WeaponGunEntity : WeaponWithBulletEntity {
  RECORD_BASE(WeaponGunEntity, WeaponWithBulletEntity)
};
struct WeaponAimEntity : WeaponGunEntity {
  RECORD(WeaponAimEntity, WeaponGunEntity)
};
struct WeaponBreakableEntity : WeaponEntity {
  ::SourceInfo SourceInfo;
  RECORD_BASE(WeaponBreakableEntity, WeaponEntity, SourceInfo)
};
struct WeaponCoverEntity : WeaponBreakableEntity {
  RECORD(WeaponCoverEntity, WeaponBreakableEntity)
};
struct WeaponSyringeEntity : WeaponEntity {
  RECORD(WeaponSyringeEntity, WeaponEntity)
};
struct WeaponLinkEntity : WeaponWithBulletEntity {
  RECORD(WeaponLinkEntity, WeaponWithBulletEntity)
};
struct WeaponComboEntity : WeaponEntity {
  RECORD(WeaponComboEntity, WeaponEntity)
};
struct WeaponCatchEntity : WeaponEntity {
  RECORD(WeaponCatchEntity, WeaponEntity)
};
struct WeaponBallEntity : WeaponEntity {
  RECORD(WeaponBallEntity, WeaponEntity)
};
struct WeaponChargeEntity : WeaponEntity {
  int32_t RelativeEnegyUpdateTime = 0, Enegy = 0;
  RECORD(WeaponChargeEntity, WeaponEntity, RelativeEnegyUpdateTime, Enegy)
};
struct WeaponShieldEntity : WeaponEntity {
  int32_t ShieldQuality = 0, RelativeLastDamageTime = 0;
  RECORD(WeaponShieldEntity, WeaponEntity, ShieldQuality, RelativeLastDamageTime)
};
