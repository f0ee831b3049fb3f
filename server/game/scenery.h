#pragma once
// What stands on a map: pads for weapons, stores, areas, crates, what goes round, and where things appear.

#include <map>

#include "model/item_info.h"
#include "model/moving_entities.h"
#include "model/spawn_entities.h"
#include "model/store_info.h"
#include "server/game/fighter.h"

namespace sim {

// Makes the body for an entity of any class.
Body& SpawnBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot);
void StartSpawning(Match& match);  // by the game's SpawnList
// Where what flies into a portal at this place comes out again; none where there isn't one.
std::optional<Vector3> ExitAt(const Match& match, Vector3 place);

bool IsLeftOut(const Fighter& fighter);  // by a ring that shrinks, or nearly so

// Lets items or weapons hop out of something, by their class ids and counts. They lie there for so long, or for good.
void Spill(Match& match, Vector3 from, const Map<int32_t, int32_t>& things, float lies = 0);
void SpillContent(const Body& broken);           // as the game says of its kind
void SpillLeavings(Match& match, Vector3 from);  // of a monster or a crate: a little experience and health, for a while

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
  void SetOpen(bool open);
  void Greet(const Seat& seat) { myVisitors.erase(seat.fighter); }  // anew, if he stands in it
  void Step() override;
  float Appeal(const Fighter& robot) const override;

 private:
  void Clear();
  void DrawGoods();
  void ChangeGoods();
  // What he gets without asking, or 0. A pad sells in no other way; at a counter only robots are served so.
  int32_t GoodsFor(const Fighter& buyer) const;
  int32_t NeedOf(const Fighter& robot) const;

  std::map<const Fighter*, bool> myVisitors;  // whether each has bought since he came
  int32_t myOfferTime = 0;                    // or, of an empty pad, that of its last sale
};

}  // namespace sim
