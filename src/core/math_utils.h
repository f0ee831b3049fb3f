#pragma once
// Clamping, and checks that places and turns are finite numbers.

#include <algorithm>

#include "core/vector.h"

struct MathUtils {
  // Unlike in std::clamp, the bounds come first.
  template <class T>
  static T Clamp(T min, T max, T value) {
    return std::max(min, std::min(max, value));
  }
  static Vector3 Clamp(Vector3 min, Vector3 max, Vector3 value) {
    return {Clamp(min.x, max.x, value.x), Clamp(min.y, max.y, value.y), Clamp(min.z, max.z, value.z)};
  }

  // Whether every component is a finite number; one that isn't is logged.
  static bool IsValid(Vector3 value);
  static bool IsValid(Quaternion value);

  // Turns even progress (0..1) into one that speeds up at its beginning and slows down at its end. Both together take
  // `smooth` of the time, 0..1.
  static float SmoothPercent(float percent, float smooth);
};
