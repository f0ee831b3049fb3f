#pragma once
// What costs real money, and what adverts earn. No money is ever taken here: each order is a test, which is delivered
// when the player has agreed to it.

#include "server/service.h"
#include "shop/records.h"

struct ProductInfo;

class PaymentService : public Service {
 public:
  // Gives the player a product that is paid, with everything that follows from paying.
  void DeliverProduct(Player& player, int32_t productId);
  // The Daily Deals that are on offer to the player now, with the time since when.
  Map<int32_t, DateTime> DailyGifts(const Player& player);

  void PlayerConnecting(Player& player) override;

  struct Saved {
    int64_t LastOrder = 0;
    SavedMap<int32_t, int64_t> AdDays = Empty;               // by player: the day whose adverts his record counts
    Map<int64_t, Map<int32_t, int32_t>> DailyGifts = Empty;  // the gifts that were drawn, by day and rule
    SavedMap<int32_t, Set<int32_t>> HeroGifts = Empty;      // by player: the new heroes' gifts that he has been offered
    SavedMap<int32_t, List<Ref<PayOrder>>> Orders = Empty;  // by player: his last ones, also those that are delivered
    DESCRIBE(Saved, LastOrder, AdDays, DailyGifts, HeroGifts, Orders)
  } saved;

 private:
  void CountGift(Player& player, const ProductInfo& product);
  void NoteNewItem(Player& player, int32_t index, const CollectionInfo& item, int32_t count);
  void ExtendCard(Player& player, const ProductInfo& product);
  void OfferAdverts(Player& player);
};
