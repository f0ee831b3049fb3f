#pragma once
#include <algorithm>

#include "core/vector.h"

struct MathUtils {
  // Mind the order: the bounds come first.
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

  // Progress 0..1 that speeds up over the first half of `smooth` and slows down over the last.
  static float SmoothPercent(float percent, float smooth);
};
