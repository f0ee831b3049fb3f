#pragma once
// A change over time that code starts. It is a routine, and so ends with its component or its slot:
//
//   Run(Tween::ZeroToOne(0.3f, Easing::OutExpo, [this, from, to](float part) { Place(from + (to - from) * part); }));

#include "engine/node.h"

enum class Easing { Linear, OutExpo };  // OutExpo begins quickly and ends slowly.

struct Tween {
  // Calls `step` now with 0 and then each frame, the last time with exactly 1. If `seconds` is 0, it is called with 1
  // only.
  static Routine ZeroToOne(float seconds, Easing easing, std::function<void(float)> step);
};
