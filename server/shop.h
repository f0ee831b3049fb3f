#pragma once
// What is sold for the game's own currencies. What costs real money stands in payments.h.

#include "server/service.h"
#include "shop/activity_manager.h"

struct CollectionInfo;
struct PlayerAwardItemMsg;

class ShopService : public Service {
 public:
  // Sales, banners and packages, whether they run at present or not.
  static const ActivityUtil::Activities& Activities();
  // Takes today's price of so many of an item from the player, and returns what it was. `couponIndex` is the
  // player's entry of a coupon that lowers the price and is used up; 0 is none.
  static int32_t ChargeForItem(Player& player, const CollectionInfo& item, int32_t count, PlayerItemType currency,
                               int32_t couponIndex, DCSourceOperate source);
  // The keys that the player's pool adds to those that a match has earned. They leave the pool; the caller must give
  // them.
  int32_t TakeFromKeyPool(Player& player, int32_t earned);
  // Called when the player's lobby opens. If his level is high enough, the black market opens for him a moment later.
  void TryUnlockBlackMarket(const Player& player);
  // Puts products into the slots of the daily shop that the player's new level has opened, and tells his client.
  void FillDailyProducts(Player& player);

  // For counters such as money that the client doesn't change by itself.
  static Ref<PlayerAwardItemMsg> ItemAmountsMsg(const Map<PlayerItemType, int32_t>& items, DCSourceOperate source);
  void SendCost(const Player& player, PlayerItemType currency, int32_t amount, DCSourceOperate source);

  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void Step() override;

  struct Saved {
    SavedMap<int32_t, int64_t> NextChest = Empty;  // by player: when his next medal chest comes
    DESCRIBE(Saved, NextChest)
  } saved;

 private:
  int32_t GiveDueChests(Player& player);

  Map<int32_t, int64_t> myUnlocks;  // by player: when the black market opens for him
};
