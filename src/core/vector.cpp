#include "core/vector.h"

#include <algorithm>
#include <numbers>

namespace {
constexpr float kRadians = std::numbers::pi_v<float> / 180;  // a degree
float From0To360(float degrees) { return degrees < 0 ? degrees + 360 : degrees; }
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
Vector3 operator*(Quaternion q, Vector3 v) {  // the vector turned by the rotation
  Vector3 axis{q.x, q.y, q.z};
  Vector3 across = Vector3::Cross(axis, v) * 2;
  return v + across * q.w + Vector3::Cross(axis, across);
}
Quaternion Quaternion::Normalized() const {
  float length = std::sqrt(x * x + y * y + z * z + w * w);
  if (!(length > 1e-6f)) return Identity();  // also when a number is NaN
  return {x / length, y / length, z / length, w / length};
}
Vector3 Quaternion::EulerAngles() const {
  float sinX = std::clamp(2 * (w * x - y * z), -1.f, 1.f);
  float xAngle = From0To360(std::asin(sinX) / kRadians);
  // Looking straight up or down, turns about y and z are the same. All of it is then given as one about y.
  if (std::abs(sinX) > 0.99999f) return {xAngle, From0To360(2 * std::atan2(y, w) / kRadians), 0};
  return {xAngle, From0To360(std::atan2(2 * (w * y + x * z), 1 - 2 * (x * x + y * y)) / kRadians),
          From0To360(std::atan2(2 * (w * z + x * y), 1 - 2 * (x * x + z * z)) / kRadians)};
}
Quaternion Quaternion::Euler(Vector3 degrees) {
  return AngleAxis(degrees.y, {0, 1, 0}) * AngleAxis(degrees.x, {1, 0, 0}) * AngleAxis(degrees.z, {0, 0, 1});
}
Quaternion Quaternion::AngleAxis(float degrees, Vector3 axis) {
  float half = degrees * kRadians / 2;
  Vector3 v = axis.Normalized() * std::sin(half);
  return {v.x, v.y, v.z, std::cos(half)};
}
// The rotation that turns the axes to x, y and z, which are 1 long and at right angles to each other. It is worked out
// from its largest part, so that nothing is divided by a number near 0.
static Quaternion FromAxes(Vector3 x, Vector3 y, Vector3 z) {
  float trace = x.x + y.y + z.z;
  if (trace > 0) {
    float w4 = std::sqrt(trace + 1) * 2;  // four times the part w, and so on
    return {(y.z - z.y) / w4, (z.x - x.z) / w4, (x.y - y.x) / w4, w4 / 4};
  }
  if (x.x > y.y && x.x > z.z) {
    float x4 = std::sqrt(1 + x.x - y.y - z.z) * 2;
    return {x4 / 4, (y.x + x.y) / x4, (z.x + x.z) / x4, (y.z - z.y) / x4};
  }
  if (y.y > z.z) {
    float y4 = std::sqrt(1 + y.y - x.x - z.z) * 2;
    return {(y.x + x.y) / y4, y4 / 4, (z.y + y.z) / y4, (z.x - x.z) / y4};
  }
  float z4 = std::sqrt(1 + z.z - x.x - y.y) * 2;
  return {(z.x + x.z) / z4, (z.y + y.z) / z4, z4 / 4, (x.y - y.x) / z4};
}
Quaternion Quaternion::LookRotation(Vector3 ahead, Vector3 up) {
  Vector3 z = ahead.Normalized();
  if (z == Vector3()) return Identity();
  Vector3 x = Vector3::Cross(up, z).Normalized();
  if (x == Vector3()) return FromToRotation({0, 0, 1}, z);  // straight up or down
  return FromAxes(x, Vector3::Cross(z, x), z);
}
Quaternion Quaternion::FromToRotation(Vector3 from, Vector3 to) {
  Vector3 a = from.Normalized(), b = to.Normalized();
  float dot = Vector3::Dot(a, b);
  bool isOpposite = dot < -0.99999f;
  if (isOpposite) {  // Any axis at a right angle will do.
    Vector3 axis = Vector3::Cross({1, 0, 0}, a);
    return AngleAxis(180, axis.LengthSquared() < 1e-6f ? Vector3::Cross({0, 1, 0}, a) : axis);
  }
  Vector3 axis = Vector3::Cross(a, b);
  // Once they are divided by their length, these four numbers are the turn.
  return Quaternion{axis.x, axis.y, axis.z, 1 + dot}.Normalized();
}
Quaternion Quaternion::Lerp(Quaternion a, Quaternion b, float t) {
  t = std::clamp(t, 0.f, 1.f);
  float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  float partA = 1 - t;
  float partB = dot < 0 ? -t : t;  // b and -b are the same rotation, but one of them is nearer.
  return Quaternion{a.x * partA + b.x * partB, a.y * partA + b.y * partB, a.z * partA + b.z * partB,
                    a.w * partA + b.w * partB}
      .Normalized();
}
Quaternion Quaternion::Slerp(Quaternion a, Quaternion b, float t) {
  t = std::clamp(t, 0.f, 1.f);
  float dot = a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w;
  bool isNear = std::abs(dot) > 0.9995f;
  if (isNear) return Lerp(a, b, t);  // The formula below would divide by almost 0.
  float angle = std::acos(std::abs(dot)), sine = std::sin(angle);
  float partA = std::sin((1 - t) * angle) / sine;
  float partB = std::sin(t * angle) / sine * (dot < 0 ? -1 : 1);
  return {a.x * partA + b.x * partB, a.y * partA + b.y * partB, a.z * partA + b.z * partB, a.w * partA + b.w * partB};
}
float Quaternion::Angle(Quaternion a, Quaternion b) {
  float dot = std::abs(a.x * b.x + a.y * b.y + a.z * b.z + a.w * b.w);
  return dot > 0.999999f ? 0 : std::acos(std::min(dot, 1.f)) * 2 / kRadians;
}

Color Color::Lerp(Color p, Color q, float t) {
  t = std::clamp(t, 0.f, 1.f);
  return {p.r + (q.r - p.r) * t, p.g + (q.g - p.g) * t, p.b + (q.b - p.b) * t, p.a + (q.a - p.a) * t};
}
