#pragma once
// Areas on the ground that do something to those who stand in them: grass and smoke hide, streams carry along, pits
// swallow, levers set a skill off.

#include "server/game/fighter.h"

namespace sim {

// Makes the body for an entity whose class is an area. Null for any other class.
Body* SpawnArea(Match& match, int32_t classId, Vector3 pos, Quaternion rot);

// Where something that flies into a portal at this place comes out again. None where there is no portal.
std::optional<Vector3> ExitAt(const Match& match, Vector3 place);

// Whether the shrinking ring has left this place outside, or nearly so. Robots then run inside.
bool IsLeftOut(const Match& match, Vector3 place);

}  // namespace sim
