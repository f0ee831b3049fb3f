#pragma once
// What goes round the map on a track, and hurts and throws back those whom it meets.

#include "server/game/body.h"

namespace sim {

// Makes the body for an entity whose class is such a thing. Null for any other class.
Body* SpawnRover(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

}  // namespace sim
