/*
 * Answers questions about an item by joining the player's entries with the item table, the new
 * marks, the sale limits and the prices. It keeps nothing between calls. The queries leave the
 * player's record as it is, while Wear and TakeOffWhatHasGone change it, mainly through the
 * player's own equip functions.
 */
#include "collection/item_state.h"

#include "collection/new_marks.h"
#include "collection/time_limit_manager.h"
#include "ui/ui_hooks.h"

int32_t ItemState::HeroOf(int32_t look) {
  auto row = look >= 1 ? CollectionManager::GetCollectionInfo(look) : nullptr;
  return row ? row->CharacterId : 0;
}

bool ItemState::IsOwned(const Player& player, const CollectionInfo& info) {
  // One item can have several entries, for example an expired one beside a valid one. A single
  // entry that is unexpired and not used up is enough.
  return std::ranges::any_of(player.FindCollectionsById(info.Id, info.CollectionType), [&](int32_t index) {
    auto entry = player.GetCollectionData(index);
    return entry && entry->Count >= 1 && !entry->IsExpired();
  });
}

bool ItemState::CanReceive(const Player& player, const CollectionInfo& info) {
  return info.CanRepeat || !IsOwned(player, info);
}

bool ItemState::IsNew(const Player& player, int32_t id, CollectionType type) {
  auto& indexes = player.FindCollectionsById(id, type);
  return !indexes.empty() && CollectionNewMarkManager::Instance()->IsNewCollection(indexes[0]);
}

bool ItemState::CanBuyNow(const CollectionInfo& info) {
  return CollectionLimitManager::CanBuy(info, TimeManager::GetDateTime());
}

void ItemState::Wear(Player& player, const CollectionInfo& info) {
  bool isLook =
      info.CollectionType == CollectionType::Character || info.CollectionType == CollectionType::CharacterSkin;
  // Without the hero himself the choice of hero stays as it was, but the look is still put on
  // below.
  if (isLook && player.ExistCollection(info.CharacterId)) player.CharacterClassId = info.CharacterId;
  player.EquipCollection(info);
}

void ItemState::TakeOffWhatHasGone(Player& player) {
  // Putting on a hero himself gives him his own look. The loop needs a copy, as that changes the map.
  for (auto [hero, look] : Map<int32_t, int32_t>(player.SelectedCharacterSkinId)) {
    // A look equal to the hero's id is already his own, so there is nothing to fall back to.
    if (look != hero && !player.ExistCollection(look))
      player.EquipCollection(*CollectionManager::GetCollectionInfo(hero));
  }
  for (auto [weapon, skin] : Map<int32_t, int32_t>(player.WeaponSkins))
    if (!player.ExistCollection(skin)) player.SelectWeaponSkin(weapon, /*skinId=*/0);

  for (auto type : {CollectionType::WinAction, CollectionType::LoseAction, CollectionType::MVPAction}) {
    auto& ownedPoses = player.FindCollectionsByType(type);
    bool wearsOne = false;
    for (auto& [poseId, indexes] : ownedPoses) wearsOne |= player.IsCollectionEquip(poseId, type);
    // Only poses that the player still has were asked about, so one that is worn but gone counts
    // as none. Then the first pose in the map is put on.
    if (ownedPoses.empty() || wearsOne) continue;
    int32_t firstPoseId = ownedPoses.begin()->first;
    player.EquipCollection(*CollectionManager::GetCollectionInfo(firstPoseId));
  }
}

int32_t ItemState::Price(int32_t id, PlayerItemType currency) { return UiHooks::FindPrice(id, currency).current; }
