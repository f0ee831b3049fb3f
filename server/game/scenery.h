#pragma once
// What stands on a map, by the classes of Config/Entity that a game names: weapon stands, crates, targets, a carousel
// and toys. Areas on the ground are in areas.h, what goes round in rovers.h, and shops in match_shop.h.

#include "model/moving_entities.h"
#include "model/spawn_entities.h"
#include "model/store_info.h"
#include "server/game/fighter.h"

namespace sim {

// Makes the body for an entity of any class. Match::Spawn calls it.
Body& SpawnBody(Match& match, int32_t classId, Vector3 pos, Quaternion rot);
void StartSpawning(Match& match);  // From now on things appear as the game's SpawnList says.

// A class id from a catalog of Config/entity_weight.csv, by the weights of the column that the postfix names.
int32_t DrawFromCatalog(Match& match, int32_t catalog, const Text& weightPostfix);

// Something that a player has put down for the fun of it. It vanishes after a while.
class Toy : public BodyOf<GameToyEntity, GameToyInfo> {
 public:
  Toy(Match& match, int32_t classId, Vector3 pos, const Fighter& owner);
  float HitRadius() const override;
  void TakeBlow(const Blow& blow) override;
  void Step() override;
};

}  // namespace sim
