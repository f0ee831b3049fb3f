#pragma once
// The shop. No money is ever taken here: an order stays open until somebody says that it is paid.

#include "server/service.h"
#include "shop/activity_manager.h"

struct CollectionInfo;

class ShopService : public Service {
 public:
  static const ActivityUtil::Activities& Activities();
  // Takes what so many of an item cost today, less a coupon of his (0 is none), and the coupon. Gives that price.
  static int32_t Charge(Player& player, const CollectionInfo& item, int32_t count, PlayerItemType currency,
                        int32_t couponIndex, DCSourceOperate source);
  int32_t DrawOnKeyPool(Player& player, int32_t earned);  // the keys that it adds to those of a match
  void Paid(Player& player, int32_t productId);  // hands over a product for real money

  // For what the client doesn't book by itself.
  void TellCost(const Player& player, PlayerItemType currency, int32_t amount, DCSourceOperate source);
  void Grant(Player& player, const Map<PlayerItemType, int32_t>& items, DCSourceOperate source);

  void Found(Player& player) override;
  void Coming(Player& player) override;
  void Entered(Player& player, bool again) override;

  struct Kept {
    int64_t LastOrder = 0;
    Map<int32_t, int64_t> ChestDays = Empty;  // by player: on which he last got his medal chests
    DESCRIBE(Kept, LastOrder, ChestDays)
  } kept;
};
