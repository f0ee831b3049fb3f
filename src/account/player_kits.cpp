// The weapon kits that the player wears.

#include "account/player.h"
#include "collection/weapon_kit_manager.h"
#include "core/value_in.h"
#include "model/formula.h"
#include "protocol/err_code.h"

bool Player::IsSlotLocked(int32_t weaponClassId, int32_t slot) const {
  return GetWeaponExpLevel(weaponClassId) < Formula::GET_KIT_WEAPON_LEVEL_LIMIT(slot);
}

const List<int32_t>& Player::GetWearedKitsByWeapon(int32_t weaponClassId) const {
  return ValueIn(WeaponKits, weaponClassId);
}
int32_t Player::GetWearedKitByWeapon(int32_t weaponClassId, int32_t slot) const {
  auto& slots = GetWearedKitsByWeapon(weaponClassId);
  return slots.HasIndex(slot) ? slots[slot] : 0;
}

bool Player::IsKitWeared(int32_t kitIndex) const {
  auto data = GetCollectionData(kitIndex);
  auto kit = data ? WeaponKitManager::GetInfo(data->Id) : nullptr;
  return kit && GetWearedKitsByWeapon(kit->FitWeapon).contains(kitIndex);
}

int32_t Player::WearKit(int32_t slot, int32_t weaponClassId, int32_t kitIndex) {
  if (kitIndex < 1 || weaponClassId < 1 || slot < 0) return ErrCode::PLAYER_PARAM_ID_ERROR;
  if (IsSlotLocked(weaponClassId, slot) || slot >= Formula::MAX_KIT_SLOT) return ErrCode::PLAYER_KIT_SLOT_LIMIT;
  auto data = GetCollectionData(kitIndex);
  if (!data) return ErrCode::PLAYER_KIT_NOT_EXIST;
  if (IsKitWeared(kitIndex)) return ErrCode::PLAYER_KIT_WEARED;
  auto kit = WeaponKitManager::GetInfo(data->Id);
  if (!kit) return ErrCode::PLAYER_KIT_NOT_EXIST;
  int32_t errCode = WeaponKitManager::CanWear2(*this, weaponClassId, *kit);  // 0 when the weapon can wear it
  if (errCode != 0) return errCode;

  auto& slots = WeaponKits[weaponClassId];  // empty for a weapon that has never worn a kit
  if (slots.Count() < Formula::MAX_KIT_SLOT) slots.resize(Formula::MAX_KIT_SLOT);
  if (slots[slot] > 0) return ErrCode::PLAYER_KIT_SLOT_FULL;
  slots[slot] = kitIndex;
  OnWeaponKitWearChanged(*this, weaponClassId);
  return 0;
}

int32_t Player::TakeoffKit(int32_t slot, int32_t weaponClassId) {
  if (weaponClassId < 1 || slot < 0) return ErrCode::PLAYER_PARAM_ID_ERROR;
  if (GetWearedKitByWeapon(weaponClassId, slot) <= 0) return ErrCode::PLAYER_KIT_NOT_EXIST;
  WeaponKits.at(weaponClassId)[slot] = 0;
  OnWeaponKitWearChanged(*this, weaponClassId);
  return 0;
}

List<int32_t> Player::GetEmptyKitSlots(int32_t weaponClassId) const {
  List<int32_t> empty = Empty;
  for (int32_t slot = 0; slot < Formula::MAX_KIT_SLOT; ++slot)
    if (!IsSlotLocked(weaponClassId, slot) && GetWearedKitByWeapon(weaponClassId, slot) == 0) empty.push_back(slot);
  return empty;
}

// A kit that the player has several times is listed as often.
List<int32_t> Player::GetOwnKitsByWeapon(int32_t weaponClassId) const {
  Map<int32_t, int32_t> counts = Empty;
  for (auto& kit : WeaponKitManager::GetKitsByWeapon(weaponClassId))
    counts[kit->ClassId] = GetCollectionAmount(kit->ClassId, CollectionType::WeaponKit);
  return WeaponKitManager::BreakKits(counts);
}

// WeaponKits has the indexes of the entries in the player's bag. This gives their ids. Entries that the bag no longer
// has are left out.
Map<int32_t, List<int32_t>> Player::GetWeaponKitDict() const {
  Map<int32_t, List<int32_t>> kits = Empty;
  for (auto& [weapon, slots] : WeaponKits) {
    auto& ids = kits[weapon] = Empty;
    for (int32_t index : slots)
      if (auto data = GetCollectionData(index)) ids.push_back(data->Id);
  }
  return kits;
}
