#pragma once
// What each coupon takes off, and from which purchases.

#include "collection/collection_manager.h"

struct CouponInfo : CollectionPartInfo {
  ::PlayerItemType PlayerItemType{};
  int32_t DiscountValue = 0;
  float DiscountPercent = 1;  // what is left, where there is no DiscountValue
  int32_t MinPrice = 0;
  List<int32_t> ProductIds;  // empty: any
  List<CollectionType> ProductTypes;
  DESCRIBE(CouponInfo, PlayerItemType, DiscountValue, DiscountPercent, MinPrice, ProductIds, ProductTypes)
  COLUMN_NAMES(PlayerItemType = item_type)

  int32_t CanUse(const ::CollectionInfo& product, ::PlayerItemType itemType,
                 int32_t price) const;    // an error code or 0
  int32_t Discount(int32_t price) const;  // what is left of it; may be below 0
};

struct CouponManager {
  static void Init();
  static Ptr<const CouponInfo> GetInfo(int32_t id);
};
