/*
 * Loads the coupons, attaches each to the collection entry of the same id, and works out whether
 * one fits a purchase and what price it leaves.
 */
#include "shop/coupon_manager.h"

#include "protocol/err_code.h"

CONFIG_STEP(CouponManager)

static Table<int32_t, CouponInfo> sCoupons;

void CouponManager::Init() {
  sCoupons.Load("AssetBundles/Config/coupon.csv", "id");
  for (auto& [id, coupon] : sCoupons) CollectionManager::Attach(id, coupon);
}
Ptr<const CouponInfo> CouponManager::GetInfo(int32_t id) { return sCoupons.Find(id); }

int32_t CouponInfo::CanUse(const ::CollectionInfo& product, ::PlayerItemType itemType, int32_t price) const {
  if (itemType != PlayerItemType) return ErrCode::PLAYER_COUPON_PLAYER_ITEM_TYPE;
  // With MinPrice 100, a price of 100 passes and 99 fails; a MinPrice of 0 sets no limit.
  if (MinPrice >= 1 && price < MinPrice) return ErrCode::PLAYER_COUPON_MIN_PRICE;
  bool fits = (ProductIds.empty() || ProductIds.contains(product.Id)) &&
              (ProductTypes.empty() || ProductTypes.contains(product.CollectionType));
  return fits ? 0 : ErrCode::PLAYER_COUPON_NOT_SUPPORT;
}

int32_t CouponInfo::Discount(int32_t price) const {
  // A DiscountValue of 30 turns 100 into 70, whatever DiscountPercent says; without it, 0.5 gives
  // 50.
  return DiscountValue >= 1 ? price - DiscountValue : ClampTo<int32_t>(static_cast<float>(price) * DiscountPercent);
}
