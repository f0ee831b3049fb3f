#pragma once
// The rows of products that change each day. The table has the rules of their slots; the server fills them.

#include "core/callback.h"
#include "core/table.h"
#include "shop/records.h"

struct CollectionInfo;
struct Player;
struct PlayerRewardResponse;

struct SlotRule {
  bool AlwaysSell = false;  // its Reward, in place of what the server draws
  int32_t SlotId = 0, LimitLevel = 0, RewardRule = 0;
  Map<int32_t, int32_t> Reward;
  bool UseCurrency = false;
  PlayerItemType Currency{};
  bool SellLimit = false;  // once, until the next draw
  DESCRIBE(SlotRule, AlwaysSell, SlotId, LimitLevel, RewardRule, Reward, UseCurrency, Currency, SellLimit)
  COLUMN_NAMES(LimitLevel = level)

  bool HasTime = false;
  DateTime StartTime, EndTime;

  bool IsTimeLimit(DateTime now) const { return HasTime && (now < StartTime || now > EndTime); }  // closed
  PlayerItemType CurrencyOf(int32_t productId) const;
};

struct DailyProductManager {
  static void Init();
  static inline List<Text> ProductTypeList;

  static int32_t GetMaxSlot(const Text& dailyProductType);  // how many there are
  static int32_t GetMaxSlotsByLevel(const Text& dailyProductType, int32_t level, DateTime time);
  // An open rule with times counts before the ordinary one; may be none.
  static Ptr<const SlotRule> GetSlotConfig(const Text& dailyProductType, int32_t id, DateTime time);
  // These three by the ordinary rules.
  static int32_t GetUnlockLevel(const Text& dailyProductType, int32_t index);
  static int32_t GetSlotRule(const Text& dailyProductType, int32_t id);
  static bool IsAlwaysSell(const Text& dailyProductType);

  // He can use it: he lacks it, or may have several. One golden kit is enough.
  static bool IsOnSaleTo(const Player& player, const CollectionInfo& product);

  // An error code, or 0.
  static int32_t GetProductIdAndCount(const Player& player, const Text& dailyProductType, int32_t slot, DateTime time,
                                      int32_t& id, int32_t& count);
};

// Of these two a refusal is only logged.
struct OperPlayerGetDailyProduct {
  static void DoOperation(Callback<void()> callback);
};

struct OperPlayerRefreshDailyProduct {
  static void DoOperation(const Text& dailyProductType, Callback<void()> callback);
};

struct OperPlayerBuyDailyProduct {  // the price is booked by a push
  static void DoOperation(const Text& dailyProductType, int32_t slot, PlayerItemType currency, int32_t couponIndex,
                          Callback<void(const PlayerRewardResponse&)> callback);
};
