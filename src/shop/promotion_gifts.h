#pragma once
// Packs for real money that are on offer for a while. The server tells in the player's record which, and until when.

#include "core/callback.h"
#include "core/random_utils.h"
#include "shop/shop_manager.h"

struct PromotionGiftInfoBase {
  int32_t Id = 0;
  Text Name;  // a key
  int32_t LevelMin = 0, LevelMax = 0, ProductId = 0;
  Text Banner;  // names the templates of its button and its banner
  int32_t OriginalPrice = 0;
};

#define GIFT_COLUMNS(Class, ...) \
  DESCRIBE(Class, Id, Name, LevelMin, LevelMax, ProductId, Banner, OriginalPrice, __VA_ARGS__)

struct NormalPromotionGiftInfo : PromotionGiftInfoBase {
  int32_t GameCount = 0;
  GIFT_COLUMNS(NormalPromotionGiftInfo, GameCount)
};

struct DailyPromotionGiftInfo : PromotionGiftInfoBase {
  int32_t Minutes = 0;
  GIFT_COLUMNS(DailyPromotionGiftInfo, Minutes)
};

struct OncePromotionGiftInfo : PromotionGiftInfoBase {
  int32_t NormalGiftId = 0, Minutes = 0;
  GIFT_COLUMNS(OncePromotionGiftInfo, NormalGiftId, Minutes)
};

struct NewHeroPromotionGiftInfo : PromotionGiftInfoBase {
  int32_t HeroId = 0, Minutes = 0;
  GIFT_COLUMNS(NewHeroPromotionGiftInfo, HeroId, Minutes)
};

struct LimitTimePromotionGiftInfo : PromotionGiftInfoBase {
  int32_t Day = 0, MaxCount = 0;  // so many in each day, week or month of the servers' calendar
  GIFT_COLUMNS(LimitTimePromotionGiftInfo, Day, MaxCount)

  bool IsDaily() const { return Day == 1; }
  bool IsWeekly() const { return Day == 7; }
  bool IsMonthly() const { return Day == 30; }
};

#undef GIFT_COLUMNS

struct DailyPromotionGiftRule {
  int32_t Id = 0, MinDay = 0, MaxDay = 0, RefreshHourUtc = 0;
  List<int32_t> GiftIds, Weights;
  DESCRIBE(DailyPromotionGiftRule, Id, MinDay, MaxDay, RefreshHourUtc, GiftIds, Weights)

  WeightRandomSelector Selector;
};

struct DailyPromotionGiftBlackWhite {
  int32_t Type = 0;  // 0 is black
  DateTime TimeUtc;  // its date counts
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

  static Ptr<const NormalPromotionGiftInfo> GetNextNormalProGift(int32_t id);
  static Ptr<const PromotionGiftInfoBase> GetByProductId(int32_t productId);
  static void CheckProductId(int32_t productId, PayRewardType payRewardType);
  static void IsBlackOrWhite(int32_t ruleId, DateTime timeUtc, bool& black, bool& white);
};

// A refusal is shown.
struct OperPlayerGetPromotionGiftDailyList {  // since when each is on offer
  static void DoOperation(Callback<void(const Map<int32_t, DateTime>&)> onSuccess);
};

struct OperPlayerDailyPromotionGiftRefresh {
  static void DoOperation(int32_t hour);
};
