#pragma once
// The daily products: pages of the shop whose offers change each day. A page is called a type, such as "BlackMarket",
// and has numbered slots. The table has a rule for each slot; by these rules the server fills the slots for each
// player.

#include "core/callback.h"
#include "core/table.h"
#include "shop/records.h"

struct CollectionInfo;
struct Player;
struct PlayerRewardResponse;

struct SlotRule {
  bool AlwaysSell = false;       // The slot always sells what Reward names, and the server draws nothing.
  int32_t SlotId = 0;            // from 0 on
  int32_t LimitLevel = 0;        // the player's level from which on he has the slot
  int32_t RewardRule = 0;        // by which the server draws a product
  Map<int32_t, int32_t> Reward;  // an item and how many of it
  bool UseCurrency = false;      // It costs Currency; otherwise the currency that the item's own row names first.
  PlayerItemType Currency{};
  bool SellLimit = false;  // It is sold once, and then not before the server has drawn anew.
  DESCRIBE(SlotRule, AlwaysSell, SlotId, LimitLevel, RewardRule, Reward, UseCurrency, Currency, SellLimit)
  COLUMN_NAMES(LimitLevel = level)

  bool HasTime = false;  // The rule holds only from StartTime to EndTime, and then replaces the slot's ordinary one.
  DateTime StartTime, EndTime;

  // Whether the rule doesn't hold at that time.
  bool IsTimeLimit(DateTime now) const { return HasTime && (now < StartTime || now > EndTime); }
  PlayerItemType CurrencyOf(int32_t productId) const;  // the currency in which this item is sold here
};

struct DailyProductManager {
  static void Init();
  static inline List<Text> ProductTypeList;  // all types, in the order of their tabs

  static int32_t GetMaxSlot(const Text& dailyProductType);  // how many slots the page has
  // How many slots a player of this level has there.
  static int32_t GetMaxSlotsByLevel(const Text& dailyProductType, int32_t level, DateTime time);
  // The rule that holds for a slot at that time; null when there is none.
  static Ptr<const SlotRule> GetSlotConfig(const Text& dailyProductType, int32_t id, DateTime time);
  // When the next rule begins or ends that holds only for a time. Long past when there is none.
  static DateTime NextRuleChange(DateTime now);
  // The next three look at the ordinary rules only, and not at those that hold for a time.
  static int32_t GetUnlockLevel(const Text& dailyProductType, int32_t index);  // out of reach for an unknown slot
  static int32_t GetSlotRule(const Text& dailyProductType, int32_t id);        // its RewardRule; -1 for an unknown slot
  static bool IsAlwaysSell(const Text& dailyProductType);                      // as the page's first slot

  // Whether the player may buy it: he lacks it, or may have several. Of a golden kit one is enough.
  static bool IsOnSaleTo(const Player& player, const CollectionInfo& product);

  // Finds out what a slot sells to the player, and writes it into `id` and `count`. 0, or an error code when the slot
  // is empty.
  static int32_t GetProductIdAndCount(const Player& player, const Text& dailyProductType, int32_t slot, DateTime time,
                                      int32_t& id, int32_t& count);
};

// Fetches the products. Of this request and the next one a refusal is only logged.
struct OperPlayerGetDailyProduct {
  static void DoOperation(Callback<void()> callback);
};

// Pays diamonds to have the server draw a page's products anew.
struct OperPlayerRefreshDailyProduct {
  static void DoOperation(const Text& dailyProductType, Callback<void()> callback);
};

// The callback is called when the product is in the player's record; the price goes off it by a push. `couponIndex` is
// the player's entry of a coupon; 0 for none.
struct OperPlayerBuyDailyProduct {
  static void DoOperation(const Text& dailyProductType, int32_t slot, PlayerItemType currency, int32_t couponIndex,
                          Callback<void(const PlayerRewardResponse&)> callback);
};
