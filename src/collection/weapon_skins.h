#pragma once
// Which skins there are for which weapon.

#include "core/containers.h"

struct Player;

struct WeaponSkinManager {
  static void Init();
  static int32_t GetWeaponId(int32_t skinId) { return SkinWeaponDict.Get(skinId); }  // 0 when the id is no skin
  static List<int32_t> GetOwnSkins(const Player& player, int32_t weaponId);          // those that the player has
  static inline Map<int32_t, int32_t> SkinWeaponDict;                                // the weapon of each skin
  static inline Map<int32_t, List<int32_t>> WeaponSkinsDIct;                         // the skins of each weapon
};
