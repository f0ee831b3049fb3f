#pragma once
// Kits that change the weapon which wears them; each is a collection item of the same id.

#include "collection/collection_manager.h"

struct Player;

struct WeaponKitInfo : CollectionPartInfo {
  int32_t ClassId = 0;
  int32_t FitWeapon = 0;  // the weapon's class
  bool Unique = false;    // a weapon wears one such kit at most
  DESCRIBE(WeaponKitInfo, ClassId, FitWeapon, Unique)
  COLUMN_NAMES(ClassId = id, FitWeapon = weapon)
};

struct WeaponKitManager {
  static void Init();
  static Ptr<const WeaponKitInfo> GetInfo(int32_t id);
  static const List<Ptr<const WeaponKitInfo>>& GetKitsByWeapon(int32_t weaponId);
  static const Map<int32_t, List<Ptr<const WeaponKitInfo>>>& KitsByWeapon();

  static int32_t CanWear2(const Player& player, int32_t weaponId, const WeaponKitInfo& kit);  // an error code or 0
  // Which of two ids comes first: the better kit, then the lower id. -1 is an empty place before all others.
  static bool IsBefore(int32_t x, int32_t y);
  static List<int32_t> BreakKits(const Map<int32_t, int32_t>& counts);  // each id as often as it counts, in order
};
