#pragma once
// What the shop sells for real money, for diamonds and for items, and the gifts that the server grants.

#include "core/decimal.h"
#include "core/table.h"
#include "protocol/enums.h"

ENUM(PayRewardType, Diamond, MonthlyCard, DailyPromotion, PromotionGiftNormal, PromotionGiftDaily, PromotionGiftNewHero,
     PromotionGiftOnce, DiamondVoucher, PromotionGiftLimitTime, ZhiFuBaoCel)

struct ProductInfo {
  int32_t ProductId = 0;
  Text Subject, Body;
  Decimal Amount;  // of real money
  Text Currency;
  bool OnlyForGM = false;
  Text Icon;
  Map<PlayerItemType, int32_t> Product = Empty;
  bool SetPay = false;
  int32_t RewardRule = 0, RewardId = 0;
  Map<PlayerItemType, int32_t> DailyReward = Empty;
  int32_t RewardDays = 0;
  PayRewardType RewardType{};
  bool Enable = false;
  DESCRIBE(ProductInfo, ProductId, Subject, Body, Currency, OnlyForGM, Icon, Product, SetPay, RewardRule, RewardId,
           DailyReward, RewardDays, RewardType, Enable)
  OPTIONAL_COLUMNS(Icon, DailyReward, RewardDays)
  COLUMN_NAMES(OnlyForGM = gm, RewardType = product_type)
};

struct MoneyProductInfo {
  int32_t Id = 0;
  Text Subject;
  int32_t DiamondCost = 0;
  Text Icon;
  Map<PlayerItemType, int32_t> Product;
  DESCRIBE(MoneyProductInfo, Id, Subject, DiamondCost, Icon, Product)
};

struct ChestProductInfo {
  int32_t Id = 0;
  Text Subject;
  int32_t ChestId = 0;
  int32_t Money = 0, Essences = 0;  // come with it
  Text Icon;
  Map<int32_t, int32_t> Cost;
  DESCRIBE(ChestProductInfo, Id, Subject, ChestId, Money, Essences, Icon, Cost)

  Map<PlayerItemType, int32_t> Bonus() const;  // those of the two that there are
};

struct ShopManager {
  static void Init();
  static Ptr<const ProductInfo> GetProduct(int32_t productId) { return ProductDict.Find(productId); }
  static Ptr<const MoneyProductInfo> GetMoneyProduct(int32_t id) { return MoneyProductDict.Find(id); }
  static Ptr<const ChestProductInfo> GetChestProduct(int32_t id) { return ChestDict.Find(id); }

  static inline Table<int32_t, ProductInfo, OnRepeatedKey::Replaces> ProductDict;
  static inline Table<int32_t, MoneyProductInfo, OnRepeatedKey::Replaces> MoneyProductDict;
  static inline Table<int32_t, ChestProductInfo, OnRepeatedKey::Replaces> ChestDict;
};

struct GiftInfo {
  int32_t Id = 0;
  Text Name;  // a key
  ::GiftType GiftType{};
  Map<int32_t, int32_t> Collection;
  DESCRIBE(GiftInfo, Id, Name, GiftType, Collection)
};

struct GiftManager {
  static void Init();
  static Ptr<const GiftInfo> GetGift(int32_t id);
  static Ptr<const GiftInfo> GetGiftByType(GiftType type);  // the first
};
