#pragma once
// Coupons: items that lower the price of a purchase and are used up by it.

#include "collection/collection_manager.h"

struct CouponInfo : CollectionPartInfo {
  ::PlayerItemType PlayerItemType{};  // The coupon is for prices in this currency.
  int32_t DiscountValue = 0;          // how much it takes off; if 0, DiscountPercent counts
  float DiscountPercent = 1;          // the part of the price that is still to be paid: 0.8 for a fifth off
  int32_t MinPrice = 0;               // the lowest price for which it can be used
  List<int32_t> ProductIds;           // the items for which it can be used; empty: all
  List<CollectionType> ProductTypes;  // the types of items for which it can be used; empty: all
  DESCRIBE(CouponInfo, PlayerItemType, DiscountValue, DiscountPercent, MinPrice, ProductIds, ProductTypes)
  COLUMN_NAMES(PlayerItemType = item_type)

  // 0 when it can be used for this purchase, else the code of the reason.
  int32_t CanUse(const ::CollectionInfo& product, ::PlayerItemType itemType, int32_t price) const;
  int32_t Discount(int32_t price) const;  // the price with the coupon; below 0 when the coupon is worth more
};

struct CouponManager {
  static void Init();
  static Ptr<const CouponInfo> GetInfo(int32_t id);  // null when the item is no coupon
};
