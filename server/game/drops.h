#pragma once
// Things that fall out of others: out of crates, beaten monsters and broken weapons.

#include "server/game/body.h"

namespace sim {

// Lets items or weapons hop out of a place. `things` are their class ids and how many of each. They lie there for so
// many seconds; 0: for good.
void Spill(Match& match, Vector3 from, const Map<int32_t, int32_t>& things, float seconds = 0);
void SpillContent(const Body& broken);           // what the game's DropInfo says of its class, each thing by its chance
void SpillLeavings(Match& match, Vector3 from);  // a little experience and health, which lie there for a while

}  // namespace sim
