/*
 * Maps skins to weapons and back; Init must fill these maps before GetOwnSkins can match a
 * player's skins to a weapon.
 */
#include "collection/weapon_skins.h"

#include "account/player.h"
#include "core/config_steps.h"
#include "model/game_entity_manager.h"
#include "model/weapon_info.h"

CONFIG_STEP(WeaponSkinManager)

void WeaponSkinManager::Init() {
  SkinWeaponDict.clear();
  // Without this, a second Init would append each id to its weapon's list again.
  WeaponSkinsDIct.clear();
  for (int32_t id : GameEntityManager::WeaponSkinIdList) {
    if (auto skin = GameEntityManager::GetInfo<WeaponSkinInfo>(id)) {
      SkinWeaponDict[id] = skin->WeaponClassId;
      WeaponSkinsDIct[skin->WeaponClassId].push_back(id);
    }
  }
}

List<int32_t> WeaponSkinManager::GetOwnSkins(const Player& player, int32_t weaponId) {
  // With no matching skin the result is empty, not absent.
  List<int32_t> skins = Empty;
  for (auto& [id, indexes] : player.FindCollectionsByType(CollectionType::WeaponSkin))
    if (GetWeaponId(id) == weaponId) skins.push_back(id);
  return skins;
}
