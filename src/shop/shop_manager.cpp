/*
 * Fills the product and gift tables from CSV files, keyed by id, in two separate Init steps that
 * must run before any lookup can find a row.
 */
#include "shop/shop_manager.h"

CONFIG_STEP(ShopManager)
CONFIG_STEP(GiftManager)

void ShopManager::Init() {
  ProductDict.Load("AssetBundles/Config/pay.csv", "product_id");
  MoneyProductDict.Load("AssetBundles/Config/buy_money.csv", "id");
  ChestDict.Load("AssetBundles/Config/buy_chest.csv", "id");
}

Map<PlayerItemType, int32_t> ChestProductInfo::Bonus() const {
  Map<PlayerItemType, int32_t> bonus;
  // Negative amounts are left out like 0, so Money 500 with Essences 0 gives one entry.
  if (Money >= 1) bonus[PlayerItemType::Money] = Money;
  if (Essences >= 1) bonus[PlayerItemType::Essences] = Essences;
  return bonus;
}

static Table<int32_t, GiftInfo> sGifts;

void GiftManager::Init() { sGifts.Load("AssetBundles/Config/gift.csv", "id"); }
Ptr<const GiftInfo> GiftManager::GetGift(int32_t id) { return sGifts.Find(id); }

Ptr<const GiftInfo> GiftManager::GetGiftByType(GiftType type) {
  // The key is the id, so a type needs a walk through the rows; the result points into sGifts.
  for (auto& [id, gift] : sGifts)
    if (gift.GiftType == type) return &gift;
  return nullptr;
}
