#pragma once
// What is sold for the game's own currencies. What costs real money stands in payments.h.

#include "server/service.h"
#include "shop/activity_manager.h"

struct CollectionInfo;
struct PlayerAwardItemMsg;

class ShopService : public Service {
 public:
  static const ActivityUtil::Activities& Activities();
  // Takes what so many of an item cost today, less a coupon of his (0 is none), and the coupon. Gives that price.
  static int32_t ChargeForItem(Player& player, const CollectionInfo& item, int32_t count, PlayerItemType currency,
                               int32_t couponIndex, DCSourceOperate source);
  int32_t TakeFromKeyPool(Player& player, int32_t earned);  // the keys that it adds to those of a match
  void TryUnlockBlackMarket(const Player& player);          // in a moment, when the lobby that he enters is ready
  void FillDailyProducts(Player& player);                   // the slots that a new level has opened

  // For what the client doesn't book by itself.
  static Ref<PlayerAwardItemMsg> ItemAmountsMsg(const Map<PlayerItemType, int32_t>& items, DCSourceOperate source,
                                                bool notify = false);
  void SendCost(const Player& player, PlayerItemType currency, int32_t amount, DCSourceOperate source);
  void GiveAndShow(Player& player, const Map<PlayerItemType, int32_t>& items, DCSourceOperate source);

  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void Step() override;

  struct Saved {
    SavedMap<int32_t, int64_t> NextChest = Empty;  // by player: when his next medal chest comes
    DESCRIBE(Saved, NextChest)
  } saved;

 private:
  int32_t GiveDueChests(Player& player);

  Map<int32_t, int64_t> myUnlocks;  // by player: when
};
