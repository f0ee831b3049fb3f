#pragma once
// Directions and distances on the ground. They leave out the height: where a body stands is decided by x and z alone.

#include "core/vector.h"

namespace sim {

inline Vector3 Flat(Vector3 v) { return {v.x, 0, v.z}; }
inline float Distance(Vector3 a, Vector3 b) { return Flat(a - b).Length(); }

// Directions have the length 1, or 0 where there is none.
inline Vector3 Ahead(Quaternion rot) { return Flat(rot * Vector3{0, 0, 1}).Normalized(); }
inline Vector3 Towards(Vector3 from, Vector3 to) { return Flat(to - from).Normalized(); }

inline Quaternion Facing(Vector3 dir) { return Quaternion::LookRotation(Flat(dir)); }

}  // namespace sim
