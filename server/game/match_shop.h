#pragma once
// A shop in a match, where money buys weapons, items and accessories. There are two kinds: a counter, whose menu the
// player's client shows, and a pad, which offers one thing at a time and sells it to whoever steps on it.

#include <map>
#include <memory>

#include "model/spawn_entities.h"
#include "server/game/fighter.h"

namespace sim {

class Shop : public BodyOf<StoreEntity, StoreInfo> {
 public:
  Shop(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

  int32_t Sell(Fighter& buyer, int32_t goodsId);  // an error code, 0 when it is sold
  void SetOpen(bool open);                        // a counter
  static void RestockPads(Match& match);          // All pads get new goods, as for a new round.
  // A counter forgets that the player's hero stands in it, so that the next step tells his client. It needs that after
  // a reconnect.
  void Greet(const Seat& seat) {
    if (entity.As<ManualStoreEntity>()) myVisits.erase(seat.fighter);
  }

  void Step() override;
  float Appeal(const Fighter& robot) const override;

 private:
  int32_t CurrentGoods() const;
  void Clear();
  Shop* OppositePad() const;  // null when there is none
  int32_t DrawGoods() const;
  void TakeDelivery();
  void ChangeGoods();
  void NoteVisitor(Fighter& fighter, bool isInside);
  int32_t GoodsFor(const Fighter& buyer) const;
  int32_t NeedOf(const Fighter& robot) const;

  struct Visit {
    bool hasBought = false;  // since the fighter has come
  };
  std::map<const Fighter*, Visit> myVisits;  // by fighter; only of those who stand in the shop now
  // What the pad gets in this round, one after the other. It shares this list with the pad that stands opposite, so
  // that neither side is luckier. Whichever of both is empty first draws what the other one will get as well.
  std::shared_ptr<List<int32_t>> myDeliveries = std::make_shared<List<int32_t>>(Empty);
  size_t myDeliveriesTaken = 0;
  int32_t myOfferTime = 0;  // when a pad got its present goods, or was emptied
};

}  // namespace sim
