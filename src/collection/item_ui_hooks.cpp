// Fills the hooks by which the layer `ui` asks for the names, pictures and prices of items; see ui/ui_hooks.h.

#include "collection/screens/item_parts.h"
#include "collection/weapon_kit_manager.h"
#include "engine/app.h"
#include "model/entity_info.h"
#include "model/game_entity_manager.h"
#include "shop/activity_manager.h"
#include "ui/ui_hooks.h"

// The key of a hero's or weapon's name; empty for an unknown one.
static Text EntityName(int32_t classId) {
  auto info = GameEntityManager::GetEntityInfo(classId);
  return info ? info->Name : Text();
}

static std::optional<CollectionLook> FindCollection(int32_t id) {
  auto info = CollectionManager::GetCollectionInfo(id);
  if (!info) return std::nullopt;
  CollectionLook look{.name = info->Name,
                      .desc = ItemParts::Description(*info),
                      .icon = info->Icon,
                      .quality = static_cast<int32_t>(info->Quality)};
  // Below the name stands whom or what the item is for.
  if (info->CollectionType == CollectionType::SkillBook) look.underName = EntityName(info->CharacterId);
  if (auto kit = info->CollectionType == CollectionType::WeaponKit ? WeaponKitManager::GetInfo(id) : nullptr) {
    look.underName = EntityName(kit->FitWeapon);
    look.unique = kit->Unique;
  }
  return look;
}

static const bool sStarts = App::OnStart(App::FirstScene, [] {
  UiHooks::FindCollection = FindCollection;
  UiHooks::FindPrice = [](int32_t id, PlayerItemType currency) {
    auto info = CollectionManager::GetCollectionInfo(id);
    constexpr int32_t kNotForSale = -1;
    auto& activities = *ActivityManager::Instance();
    return PriceLook{.list = info && info->HasPrice(currency) ? info->GetPrice(currency) : kNotForSale,
                     .current = activities.GetPrice(id, currency),
                     .discount = activities.GetDiscount(id, currency)};
  };
  UiHooks::FindSkillIcon = [](int32_t id) {
    auto info = GameEntityManager::GetEntityInfo(id);
    return info ? info->Icon : Text();
  };
});
