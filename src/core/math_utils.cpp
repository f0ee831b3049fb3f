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
  float p = Clamp(0.f, 1.f, percent), s = Clamp(0.f, 1.f, smooth);
  if (s == 0) return p;
  float a = s * 0.5f, b = 1 / (a - a * a);
  if (p <= a) return p * p * b / 2;
  if (p <= 1 - a) return (p - a) * a * b + a * a * b / 2;
  float q = p - (1 - a);
  return q * a * b + (1 - s) * a * b + a * a * b / 2 - q * q * b / 2;
}
