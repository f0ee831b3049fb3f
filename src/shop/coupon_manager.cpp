#include "shop/coupon_manager.h"

CONFIG_STEP(CouponManager)

static Table<int32_t, CouponInfo> sCoupons;

void CouponManager::Init() {
  sCoupons.Load("AssetBundles/Config/coupon.csv", "id");
  for (auto& [id, coupon] : sCoupons) CollectionManager::Attach(id, coupon);
}
Ptr<const CouponInfo> CouponManager::GetInfo(int32_t id) { return sCoupons.Find(id); }
