#include "core/vector.h"

#include <algorithm>
#include <numbers>

namespace {
constexpr float kRadians = std::numbers::pi_v<float> / 180;
float Turn(float degrees) { return degrees < 0 ? degrees + 360 : degrees; }
}  // namespace

Vector3 Vector3::Normalized() const {
  float length = Length();
  return length > 0.00001f ? *this * (1 / length) : Vector3();
}
Vector3 Vector3::Lerp(Vector3 a, Vector3 b, float t) { return a + (b - a) * std::clamp(t, 0.f, 1.f); }
float Vector3::Angle(Vector3 a, Vector3 b) {
  float lengths = std::sqrt(a.LengthSquared() * b.LengthSquared());
  return lengths < 1e-15f ? 0 : std::acos(std::clamp(Dot(a, b) / lengths, -1.f, 1.f)) / kRadians;
}

Quaternion operator*(Quaternion a, Quaternion b) {
  return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y + a.y * b.w + a.z * b.x - a.x * b.z,
          a.w * b.z + a.z * b.w + a.x * b.y - a.y * b.x, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
Vector3 operator*(Quaternion q, Vector3 v) {
  Vector3 axis{q.x, q.y, q.z};
  Vector3 t = Vector3::Cross(axis, v) * 2;
  return v + t * q.w + Vector3::Cross(axis, t);
}
Quaternion Quaternion::Normalized() const {
  float length = std::sqrt(x * x + y * y + z * z + w * w);
  if (!(length > 1e-6f)) return Identity();
  return {x / length, y / length, z / length, w / length};
}
Vector3 Quaternion::EulerAngles() const {
  float sinX = std::clamp(2 * (w * x - y * z), -1.f, 1.f);
  if (std::abs(sinX) > 0.99999f) return {Turn(std::asin(sinX) / kRadians), Turn(2 * std::atan2(y, w) / kRadians), 0};
  return {Turn(std::asin(sinX) / kRadians), Turn(std::atan2(2 * (w * y + x * z), 1 - 2 * (x * x + y * y)) / kRadians),
          Turn(std::atan2(2 * (w * z + x * y), 1 - 2 * (x * x + z * z)) / kRadians)};
}
Quaternion Quaternion::Euler(Vector3 degrees) {
  return AngleAxis(degrees.y, {0, 1, 0}) * AngleAxis(degrees.x, {1, 0, 0}) * AngleAxis(degrees.z, {0, 0, 1});
}
Quaternion Quaternion::AngleAxis(float degrees, Vector3 axis) {
  float half = degrees * kRadians / 2;
  Vector3 v = axis.Normalized() * std::sin(half);
  return {v.x, v.y, v.z, std::cos(half)};
}
Quaternion Quaternion::LookRotation(Vector3 ahead, Vector3 up) {
  Vector3 z = ahead.Normalized();
  if (z == Vector3()) return Identity();
  Vector3 x = Vector3::Cross(up, z).Normalized();
  if (x == Vector3()) return FromToRotation({0, 0, 1}, z);
  Vector3 y = Vector3::Cross(z, x);
  float trace = x.x + y.y + z.z;
  if (trace > 0) {
    float s = std::sqrt(trace + 1) * 2;
    return {(y.z - z.y) / s, (z.x - x.z) / s, (x.y - y.x) / s, s / 4};
  }
  if (x.x > y.y && x.x > z.z) {
    float s = std::sqrt(1 + x.x - y.y - z.z) * 2;
    return {s / 4, (y.x + x.y) / s, (z.x + x.z) / s, (y.z - z.y) / s};
  }
  if (y.y > z.z) {
    float s = std::sqrt(1 + y.y - x.x - z.z) * 2;
    return {(y.x + x.y) / s, s / 4, (z.y + y.z) / s, (z.x - x.z) / s};
  }
  float s = std::sqrt(1 + z.z - x.x - y.y) * 2;
  return {(z.x + x.z) / s, (z.y + y.z) / s, s / 4, (x.y - y.x) / s};
}
Quaternion Quaternion::FromToRotation(Vector3 from, Vector3 to) {
  Vector3 a = from.Normalized(), b = to.Normalized();
  float dot = Vector3::Dot(a, b);
  if (dot < -0.99999f) {
    Vector3 axis = Vector3::Cross({1, 0, 0}, a);
    return AngleAxis(180, axis.LengthSquared() < 1e-6f ? Vector3::Cross({0, 1, 0}, a) : axis);
  }
  Vector3 axis = Vector3::Cross(a, b);
  return Quaternion{axis.x, axis.y, axis.z, 1 + dot}.Normalized();
}
Quaternion Quaternion::Lerp(Quaternion a, Quaternion b, float t) {
  t = std::clamp(t, 0.f, 1.f);
  float sign = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w < 0 ? -t : t, rest = 1 - t;
  return Quaternion{a.x * rest + b.x * sign, a.y * rest + b.y * sign, a.z * rest + b.z * sign, a.w * rest + b.w * sign}
      .Normalized();
}
Quaternion Quaternion::Slerp(Quaternion a, Quaternion b, float t) {
  t = std::clamp(t, 0.f, 1.f);
  float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  if (std::abs(dot) > 0.9995f) return Lerp(a, b, t);
  float angle = std::acos(std::abs(dot)), s = std::sin(angle);
  float p = std::sin((1 - t) * angle) / s, q = std::sin(t * angle) / s * (dot < 0 ? -1 : 1);
  return {a.x * p + b.x * q, a.y * p + b.y * q, a.z * p + b.z * q, a.w * p + b.w * q};
}
float Quaternion::Angle(Quaternion a, Quaternion b) {
  float dot = std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
  return dot > 0.999999f ? 0 : std::acos(std::min(dot, 1.f)) * 2 / kRadians;
}

Color Color::Lerp(Color p, Color q, float t) {
  t = std::clamp(t, 0.f, 1.f);
  return {p.r + (q.r - p.r) * t, p.g + (q.g - p.g) * t, p.b + (q.b - p.b) * t, p.a + (q.a - p.a) * t};
}
