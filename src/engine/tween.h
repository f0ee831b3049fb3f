#pragma once
// Changes over time that code starts. Each is a routine, and so ends with its component or its slot:
//
//   Run(myShake, Tween::Shake(node, 0.5f, {1, 1, 0}));
//   Run(Tween::Value(0.3f, Easing::OutExpo, [this, from, to](float part) { Place(from + (to - from) * part); }));

#include "engine/node.h"

ENUM(Easing, Linear, InQuad, OutQuad, InOutQuad, OutExpo, OutBack, OutElastic)

struct Tween {
  static float Ease(Easing easing, float part);  // 0 at 0, 1 at 1; some go beyond between them

  // Calls `step` now with 0 and then each frame, the last time with exactly 1.
  static Routine Value(float seconds, Easing easing, std::function<void(float)> step, bool realTime = false);
  // From the node's present local values.
  static Routine Move(Weak<Node> node, Vector3 to, float seconds, Easing easing = Easing::OutQuad);
  static Routine Scale(Weak<Node> node, Vector3 to, float seconds, Easing easing = Easing::OutQuad);
  // Around its local position, by at most `amount` on each axis, less and less. It ends where it began, also when it
  // is stopped.
  static Routine Shake(Weak<Node> node, float seconds, Vector3 amount, bool realTime = false);
};
