#pragma once
// What stands on a map: pads for weapons, stores, areas, crates, what goes round, and where things appear.

#include "model/item_info.h"
#include "model/moving_entities.h"
#include "model/spawn_entities.h"
#include "server/game/fighter.h"

namespace sim {

// Makes the body for an entity of any class.
Body& SpawnBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot);
void StartSpawning(Match& match);  // by the game's SpawnList
// Where what flies into a portal at this place comes out again; none where there isn't one.
std::optional<Vector3> ExitAt(const Match& match, Vector3 place);

// A player has put it there for a while, for the fun of it.
class Toy : public BodyOf<GameToyEntity, GameToyInfo> {
 public:
  Toy(Match& match, int32_t classId, Vector3 pos, const Fighter& owner);
  void Step() override;
};

// A counter with a menu, or a pad that sells one thing to who steps on it.
class Shop : public BodyOf<StoreEntity, StoreInfo> {
 public:
  Shop(Match& match, int32_t classId, Vector3 pos, Quaternion rot);
  int32_t Sell(Fighter& buyer, int32_t goodsId);
  void Open(bool open);
  void Greet(const Seat& seat) { std::erase(myVisitors, seat.fighter); }  // anew, if he stands in it
  void Step() override;
  float Appeal(const Fighter& robot) const override;

 private:
  void DrawGoods();
  void ChangeGoods();
  int32_t GoodsFor(const Fighter& buyer) const;  // the weapon that he takes without being asked, or 0

  std::vector<const Fighter*> myVisitors;
  int32_t myOfferTime = 0;
};

}  // namespace sim
