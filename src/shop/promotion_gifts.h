#pragma once
// Promotion gifts: packs of items for real money. Each kind has a table and its own way to be on offer. The player's
// record tells which ones the server offers him, and until when.

#include "core/callback.h"
#include "core/random_utils.h"
#include "shop/shop_manager.h"

// What all kinds have.
struct PromotionGiftInfoBase {
  int32_t Id = 0;
  Text Name;                           // a key
  int32_t LevelMin = 0, LevelMax = 0;  // of the players to whom it is offered
  int32_t ProductId = 0;               // the row of pay.csv, with its price and content
  Text Banner;                         // the name of its templates: a button in the lobby, and a banner in the shop
  int32_t OriginalPrice = 0;           // the higher price that the banner names as the usual one
};

#define GIFT_COLUMNS(Class, ...) \
  DESCRIBE(Class, Id, Name, LevelMin, LevelMax, ProductId, Banner, OriginalPrice, __VA_ARGS__)

// The normal gifts follow each other: when one is bought, the next one is offered.
struct NormalPromotionGiftInfo : PromotionGiftInfoBase {
  int32_t GameCount = 0;  // the number of matches after which it is offered
  GIFT_COLUMNS(NormalPromotionGiftInfo, GameCount)
};

// Of these the server draws some each day.
struct DailyPromotionGiftInfo : PromotionGiftInfoBase {
  int32_t Minutes = 0;  // how long it is on offer, here and below
  GIFT_COLUMNS(DailyPromotionGiftInfo, Minutes)
};

// Offered once, when the player has bought a certain normal gift.
struct OncePromotionGiftInfo : PromotionGiftInfoBase {
  int32_t NormalGiftId = 0, Minutes = 0;
  GIFT_COLUMNS(OncePromotionGiftInfo, NormalGiftId, Minutes)
};

// A new hero, for players who don't have him.
struct NewHeroPromotionGiftInfo : PromotionGiftInfoBase {
  int32_t HeroId = 0, Minutes = 0;
  GIFT_COLUMNS(NewHeroPromotionGiftInfo, HeroId, Minutes)
};

// Always on offer, but a player can buy only so many in a period.
struct LimitTimePromotionGiftInfo : PromotionGiftInfoBase {
  int32_t Day = 0;       // the period: each day (1), week (7) or month (30) of the servers' calendar
  int32_t MaxCount = 0;  // how many in each period
  GIFT_COLUMNS(LimitTimePromotionGiftInfo, Day, MaxCount)

  bool IsDaily() const { return Day == 1; }
  bool IsWeekly() const { return Day == 7; }
  bool IsMonthly() const { return Day == 30; }
};

#undef GIFT_COLUMNS

// Draws one of the daily gifts each day.
struct DailyPromotionGiftRule {
  int32_t Id = 0, MinDay = 0, MaxDay = 0;
  int32_t RefreshHourUtc = 0;      // the hour at which it draws
  List<int32_t> GiftIds, Weights;  // the gifts, and how likely each is beside the others
  DESCRIBE(DailyPromotionGiftRule, Id, MinDay, MaxDay, RefreshHourUtc, GiftIds, Weights)

  WeightRandomSelector Selector;
};

// A day that is an exception for a rule: on a black one it offers nothing. What a white one means is known to the real
// servers only.
struct DailyPromotionGiftBlackWhite {
  int32_t Type = 0;  // 0 for a black day, 1 for a white one
  DateTime TimeUtc;  // any time on that day
  int32_t RuleId = 0;
  DESCRIBE(DailyPromotionGiftBlackWhite, Type, TimeUtc, RuleId)
};

struct PromotionGiftManager {
  static void Init();

  static inline Table<int32_t, NormalPromotionGiftInfo> NormalProGifts;
  static inline Table<int32_t, DailyPromotionGiftInfo> DailyProGifts;
  static inline Table<int32_t, OncePromotionGiftInfo> OnceProGifts;
  static inline Table<int32_t, NewHeroPromotionGiftInfo> NewHeroProGifts;
  static inline Table<int32_t, LimitTimePromotionGiftInfo> LimitTimeProGifts;
  static inline Table<int32_t, DailyPromotionGiftRule> DailyProRules;

  // Each gives null for an unknown id.
  static Ptr<const NormalPromotionGiftInfo> GetNormalProGift(int32_t id) { return NormalProGifts.Find(id); }
  static Ptr<const DailyPromotionGiftInfo> GetDailyProGift(int32_t id) { return DailyProGifts.Find(id); }
  static Ptr<const OncePromotionGiftInfo> GetOnceProGift(int32_t id) { return OnceProGifts.Find(id); }
  static Ptr<const NewHeroPromotionGiftInfo> GetNewHeroProGift(int32_t id) { return NewHeroProGifts.Find(id); }
  static Ptr<const LimitTimePromotionGiftInfo> GetLimitTimeProGift(int32_t id) { return LimitTimeProGifts.Find(id); }
  static Ptr<const DailyPromotionGiftRule> GetDailyProRule(int32_t id) { return DailyProRules.Find(id); }
  static const auto& GetAllDailyProGifts() { return DailyProGifts; }
  static const auto& GetAllOnceProGifts() { return OnceProGifts; }
  static const auto& GetAllNewHeroProGifts() { return NewHeroProGifts; }
  static const auto& GetAllDailyProRules() { return DailyProRules; }

  // the one with the next higher id, or null
  static Ptr<const NormalPromotionGiftInfo> GetNextNormalProGift(int32_t id);
  static Ptr<const PromotionGiftInfoBase> GetByProductId(int32_t productId);  // of any kind; null for other products
  // Logs an error when there is no such product, or when it isn't sold as this kind.
  static void CheckProductId(int32_t productId, PayRewardType payRewardType);
  // Tells by `black` and `white` whether that day is an exception for the rule.
  static void IsBlackOrWhite(int32_t ruleId, DateTime timeUtc, bool& black, bool& white);
};

// Fetches the daily gifts that are on offer to the player: by id, since when. A refusal is shown, here and below.
struct OperPlayerGetPromotionGiftDailyList {
  static void DoOperation(Callback<void(const Map<int32_t, DateTime>&)> onSuccess);
};

// Asks the server to draw the daily gifts of this hour anew. The client itself never does; scripts can.
struct OperPlayerDailyPromotionGiftRefresh {
  static void DoOperation(int32_t hour);
};
