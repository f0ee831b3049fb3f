#include "core/math_utils.h"

#include "core/log.h"

bool MathUtils::IsValid(Vector3 value) {
  if (!value.IsFinite()) LogUtils::Error("Vector3 not valid: ({}, {}, {})", value.x, value.y, value.z);
  return value.IsFinite();
}

bool MathUtils::IsValid(Quaternion value) {
  if (!value.IsFinite()) LogUtils::Error("Quaternion not valid: ({}, {}, {}, {})", value.x, value.y, value.z, value.w);
  return value.IsFinite();
}

float MathUtils::SmoothPercent(float percent, float smooth) {
  float time = Clamp(0.f, 1.f, percent);
  smooth = Clamp(0.f, 1.f, smooth);
  if (smooth == 0) return time;
  // It speeds up evenly until `ramp`, keeps its speed, and slows down evenly in the last `ramp` of the time. The
  // acceleration is such that it arrives at 1.
  float ramp = smooth / 2;
  float acceleration = 1 / (ramp - ramp * ramp);
  float speed = acceleration * ramp;
  float afterRamp = acceleration * ramp * ramp / 2;  // how far it has come by then
  if (time <= ramp) return acceleration * time * time / 2;
  if (time <= 1 - ramp) return afterRamp + speed * (time - ramp);
  float slowing = time - (1 - ramp);
  return afterRamp + speed * (1 - smooth) + speed * slowing - acceleration * slowing * slowing / 2;
}
