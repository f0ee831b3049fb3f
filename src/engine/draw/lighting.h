#pragma once
// The light that falls on a scene.

#include "core/vector.h"

struct Lighting {
  Vector3 direction{-0.4f, -0.8f, 0.45f};  // in which the sun shines
  Color color{0.75f, 0.73f, 0.68f, 1};     // of the sun
  Color ambient{0.47f, 0.46f, 0.55f, 1};   // light from all sides
  int shadowSize = 0;                      // pixels on each side of the shadow map; 0 for no shadows
  float shadowStrength = 1;                // 0..1: how much of the sun a shadow takes away
  float haze = 0;                          // 0..1: how much of the background lies over what is far away
  bool operator==(const Lighting&) const = default;
};
