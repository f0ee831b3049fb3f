#pragma once
// Things that fall out of others: out of crates, beaten monsters and broken weapons.

#include "server/game/body.h"

namespace sim {

// Lets items or weapons hop out of a place. `things` has their class ids and how many of each. They lie there for so
// many seconds, or for good with 0. After that time they are gone wherever they are, so give one only to things that
// are used up when somebody touches them.
void Spill(Match& match, Vector3 from, const Map<int32_t, int32_t>& things, float seconds = 0);

// Lets out what the game has put into things of this class (DropInfo), each by its chance.
void SpillContent(const Body& broken);

// Lets out a little experience and health, which a fallen monster or a broken thing leaves for a while.
void SpillLeavings(Match& match, Vector3 from);

}  // namespace sim
