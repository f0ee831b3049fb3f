#pragma once
// The tables of what the shop sells for real money, for diamonds and for items, and that of gifts which the servers
// give. What is sold at the items' own prices stands in collection_config.csv.

#include "core/decimal.h"
#include "core/table.h"
#include "protocol/enums.h"

ENUM(PayRewardType, Diamond, MonthlyCard, DailyPromotion, PromotionGiftNormal, PromotionGiftDaily, PromotionGiftNewHero,
     PromotionGiftOnce, DiamondVoucher, PromotionGiftLimitTime, ZhiFuBaoCel)

// Something for real money: a row of pay.csv.
struct ProductInfo {
  int32_t ProductId = 0;
  Text Subject, Body;
  Decimal Amount;  // the price, in Currency
  Text Currency;
  bool OnlyForGM = false;  // Only the game's staff sees it.
  Text Icon;
  Map<PlayerItemType, int32_t> Product = Empty;  // what one gets at once
  bool SetPay = false;                           // It counts towards the gift for the first payment.
  int32_t RewardRule = 0;                        // not used so far
  int32_t RewardId = 0;                          // the reward that one gets besides; 0 for none
  // For a monthly card: what one gets each day, and for how many days.
  Map<PlayerItemType, int32_t> DailyReward = Empty;
  int32_t RewardDays = 0;
  PayRewardType RewardType{};
  bool Enable = false;  // The server takes orders for it.
  DESCRIBE(ProductInfo, ProductId, Subject, Body, Amount, Currency, OnlyForGM, Icon, Product, SetPay, RewardRule,
           RewardId, DailyReward, RewardDays, RewardType, Enable)
  OPTIONAL_COLUMNS(Icon, DailyReward, RewardDays)
  COLUMN_NAMES(OnlyForGM = gm, RewardType = product_type)
};

// Gold for diamonds.
struct MoneyProductInfo {
  int32_t Id = 0;
  Text Subject;
  int32_t DiamondCost = 0;
  Text Icon;
  Map<PlayerItemType, int32_t> Product;
  DESCRIBE(MoneyProductInfo, Id, Subject, DiamondCost, Icon, Product)
};

// A chest for items.
struct ChestProductInfo {
  int32_t Id = 0;
  Text Subject;
  int32_t ChestId = 0;
  int32_t Money = 0, Essences = 0;  // the gold and the essences that one gets besides
  Text Icon;
  Map<int32_t, int32_t> Cost;  // by item: how many
  DESCRIBE(ChestProductInfo, Id, Subject, ChestId, Money, Essences, Icon, Cost)

  Map<PlayerItemType, int32_t> Bonus() const;  // Money and Essences, where they aren't 0
};

struct ShopManager {
  static void Init();
  // Each gives null for an unknown id.
  static Ptr<const ProductInfo> GetProduct(int32_t productId) { return ProductDict.Find(productId); }
  static Ptr<const MoneyProductInfo> GetMoneyProduct(int32_t id) { return MoneyProductDict.Find(id); }
  static Ptr<const ChestProductInfo> GetChestProduct(int32_t id) { return ChestDict.Find(id); }

  static inline Table<int32_t, ProductInfo, OnRepeatedKey::Replaces> ProductDict;
  static inline Table<int32_t, MoneyProductInfo, OnRepeatedKey::Replaces> MoneyProductDict;
  static inline Table<int32_t, ChestProductInfo, OnRepeatedKey::Replaces> ChestDict;
};

// What the servers give for a reason, such as the first payment.
struct GiftInfo {
  int32_t Id = 0;
  Text Name;  // a key
  ::GiftType GiftType{};
  Map<int32_t, int32_t> Collection;  // items and their counts
  DESCRIBE(GiftInfo, Id, Name, GiftType, Collection)
};

struct GiftManager {
  static void Init();
  static Ptr<const GiftInfo> GetGift(int32_t id);
  static Ptr<const GiftInfo> GetGiftByType(GiftType type);  // the first of the type; null for none
};
