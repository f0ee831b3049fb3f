#pragma once
// Vectors, rotations and colours as match rules and scenes use them: 32-bit floats, left-handed,
// y up, +z ahead; a positive yaw turns +z towards +x. Angles are in degrees.

#include <cmath>
#include <cstdint>

struct Vector2 {
  float x = 0, y = 0;
  friend Vector2 operator+(Vector2 a, Vector2 b) { return {a.x + b.x, a.y + b.y}; }
  friend Vector2 operator-(Vector2 a, Vector2 b) { return {a.x - b.x, a.y - b.y}; }
  friend Vector2 operator*(Vector2 a, Vector2 b) { return {a.x * b.x, a.y * b.y}; }
  friend Vector2 operator*(Vector2 a, float s) { return {a.x * s, a.y * s}; }
  Vector2 operator-() const { return {-x, -y}; }
  Vector2& operator+=(Vector2 b) { return *this = *this + b; }
  Vector2& operator-=(Vector2 b) { return *this = *this - b; }
  bool operator==(const Vector2&) const = default;
  float Length() const { return std::sqrt(x * x + y * y); }
  float& operator[](int axis) { return axis == 0 ? x : y; }
  float operator[](int axis) const { return axis == 0 ? x : y; }
};

struct Vector3 {
  float x = 0, y = 0, z = 0;
  friend Vector3 operator+(Vector3 a, Vector3 b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
  friend Vector3 operator-(Vector3 a, Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
  friend Vector3 operator*(Vector3 a, Vector3 b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
  friend Vector3 operator*(Vector3 a, float s) { return {a.x * s, a.y * s, a.z * s}; }
  friend Vector3 operator*(float s, Vector3 a) { return a * s; }
  Vector3 operator-() const { return {-x, -y, -z}; }
  Vector3& operator+=(Vector3 b) { return *this = *this + b; }
  Vector3& operator-=(Vector3 b) { return *this = *this - b; }
  bool operator==(const Vector3&) const = default;
  float LengthSquared() const { return x * x + y * y + z * z; }
  float Length() const { return std::sqrt(LengthSquared()); }
  Vector3 Normalized() const;  // with a length of 1; zero when it is 0.00001 long or less
  bool IsFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z); }
  static float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
  static Vector3 Cross(Vector3 a, Vector3 b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
  }
  static float Distance(Vector3 a, Vector3 b) { return (a - b).Length(); }
  static Vector3 Lerp(Vector3 a, Vector3 b, float t);  // from a (t = 0) to b (t = 1), never beyond
  static float Angle(Vector3 a, Vector3 b);            // 0..180 degrees
};

// All zero until it is set, as on the wire: not the identity.
struct Quaternion {
  float x = 0, y = 0, z = 0, w = 0;
  bool operator==(const Quaternion&) const = default;
  friend Quaternion operator*(Quaternion a, Quaternion b);  // first b, then a
  friend Vector3 operator*(Quaternion q, Vector3 v);
  Quaternion Normalized() const;
  Quaternion Inverse() const { return {-x, -y, -z, w}; }
  Vector3 EulerAngles() const;  // 0..360 each
  bool IsFinite() const { return std::isfinite(x) && std::isfinite(y) && std::isfinite(z) && std::isfinite(w); }
  static constexpr Quaternion Identity() { return {0, 0, 0, 1}; }
  static Quaternion Euler(Vector3 degrees);  // turns about z, then x, then y
  static Quaternion Euler(float x, float y, float z) { return Euler({x, y, z}); }
  static Quaternion AngleAxis(float degrees, Vector3 axis);
  static Quaternion LookRotation(Vector3 ahead, Vector3 up = {0, 1, 0});  // identity for a zero direction
  static Quaternion FromToRotation(Vector3 from, Vector3 to);
  // From a (t = 0) to b (t = 1) by the shorter turn. Slerp turns evenly; Lerp is quicker and hardly different.
  static Quaternion Lerp(Quaternion a, Quaternion b, float t);
  static Quaternion Slerp(Quaternion a, Quaternion b, float t);
  static float Angle(Quaternion a, Quaternion b);
};

struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  bool operator==(const Color&) const = default;
  friend Color operator*(Color p, Color q) { return {p.r * q.r, p.g * q.g, p.b * q.b, p.a * q.a}; }
  Color WithAlpha(float alpha) const { return {r, g, b, alpha}; }
  static Color Lerp(Color p, Color q, float t);
  static constexpr Color Hex(uint32_t rgb, float alpha = 1) {
    auto share = [&](int shift) { return static_cast<float>(rgb >> shift & 255) / 255; };
    return {share(16), share(8), share(0), alpha};
  }
};
