#pragma once
// What costs real money, and what adverts earn. No money is ever taken here: an order stays open until somebody says
// that it is paid.

#include "server/service.h"

struct ProductInfo;

class PaymentService : public Service {
 public:
  void DeliverProduct(Player& player, int32_t productId);   // hands it over
  Map<int32_t, DateTime> DailyGifts(const Player& player);  // since when each is on offer

  void PlayerConnecting(Player& player) override;

  struct Saved {
    int64_t LastOrder = 0;
    SavedMap<int32_t, int64_t> AdDays = Empty;               // by player: the day whose adverts his record counts
    Map<int64_t, Map<int32_t, int32_t>> DailyGifts = Empty;  // by day and rule
    SavedMap<int32_t, Set<int32_t>> HeroGifts = Empty;  // by player: the new heroes' gifts that he has been offered
    DESCRIBE(Saved, LastOrder, AdDays, DailyGifts, HeroGifts)
  } saved;

 private:
  void CountGift(Player& player, const ProductInfo& product);
  void ExtendCard(Player& player, const ProductInfo& product);
};
