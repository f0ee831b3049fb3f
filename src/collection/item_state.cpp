#include "collection/item_state.h"

#include "collection/new_marks.h"
#include "collection/time_limit_manager.h"
#include "ui/ui_hooks.h"

bool ItemState::IsOwned(const Player& player, const CollectionInfo& info) {
  return std::ranges::any_of(player.FindCollectionsById(info.Id, info.CollectionType), [&](int32_t index) {
    auto entry = player.GetCollectionData(index);
    return entry && entry->Count >= 1 && !entry->IsExpired();
  });
}

bool ItemState::CanReceive(const Player& player, const CollectionInfo& info) {
  return info.CanRepeat || !player.ExistCollection(info.Id, info.CollectionType);
}

bool ItemState::IsNew(const Player& player, int32_t id, CollectionType type) {
  auto& indexes = player.FindCollectionsById(id, type);
  return !indexes.empty() && CollectionNewMarkManager::Instance()->IsNewCollection(indexes[0]);
}

bool ItemState::CanBuyNow(const CollectionInfo& info) {
  return CollectionLimitManager::CanBuy(info, TimeManager::GetDateTime());
}

int32_t ItemState::Price(int32_t id, PlayerItemType currency) { return UiHooks::FindPrice(id, currency).current; }
