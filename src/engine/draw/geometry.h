#pragma once
// Rectangles, matrices and boxes for whatever is drawn. y points up; a rectangle's x and y are its
// bottom left corner.

#include <algorithm>
#include <array>

#include "core/describe.h"
#include "core/vector.h"

struct Rect {
  float x = 0, y = 0, width = 0, height = 0;
  bool operator==(const Rect&) const = default;
  float Right() const { return x + width; }
  float Top() const { return y + height; }
  Vector2 Min() const { return {x, y}; }
  Vector2 Size() const { return {width, height}; }
  Vector2 Center() const { return {x + width / 2, y + height / 2}; }
  bool Contains(Vector2 p) const { return p.x >= x && p.y >= y && p.x < Right() && p.y < Top(); }
  Rect Grown(float by) const { return {x - by, y - by, width + 2 * by, height + 2 * by}; }
  Rect Intersection(const Rect& other) const {  // empty rectangles have no negative size
    float left = std::max(x, other.x), bottom = std::max(y, other.y);
    return {left, bottom, std::max(0.f, std::min(Right(), other.Right()) - left),
            std::max(0.f, std::min(Top(), other.Top()) - bottom)};
  }
  static Rect Between(Vector2 min, Vector2 max) { return {min.x, min.y, max.x - min.x, max.y - min.y}; }
  DESCRIBE(Rect, x, y, width, height)
};

// Columns one after the other, as the graphics interface takes them.
struct Matrix4 {
  std::array<float, 16> m{1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  float& At(int row, int column) { return m[column * 4 + row]; }  // 0 to 3
  float At(int row, int column) const { return m[column * 4 + row]; }
  bool operator==(const Matrix4&) const = default;
  friend Matrix4 operator*(const Matrix4& a, const Matrix4& b);  // first b, then a
  Vector3 ProjectPoint(Vector3 p) const;                         // for any matrix, also a projection
  Vector3 TransformDirection(Vector3 d) const {
    return {m[0] * d.x + m[4] * d.y + m[8] * d.z, m[1] * d.x + m[5] * d.y + m[9] * d.z,
            m[2] * d.x + m[6] * d.y + m[10] * d.z};
  }
  // For matrices without a projection, which is quicker.
  Vector3 TransformPoint(Vector3 p) const { return TransformDirection(p) + Position(); }
  Vector3 Position() const { return {m[12], m[13], m[14]}; }
  Matrix4 Inverse() const;  // the identity when there is none

  static Matrix4 Transform(Vector3 position, Quaternion rotation = Quaternion::Identity(), Vector3 scale = {1, 1, 1});
  // What lies ahead (+z) between near and far goes to -1..1 on every axis.
  static Matrix4 Perspective(float fieldOfView, float aspect, float near, float far);
  static Matrix4 Orthographic(const Rect& area, float near, float far);
};

struct Bounds {
  Vector3 center;
  Vector3 extents;  // half the size
  Vector3 Min() const { return center - extents; }
  Vector3 Max() const { return center + extents; }
  Bounds Transformed(const Matrix4& by) const;
  static Bounds Between(Vector3 min, Vector3 max) { return {(min + max) * 0.5f, (max - min) * 0.5f}; }
};

struct Ray {
  Vector3 origin, direction{0, 0, 1};
  Vector3 At(float distance) const { return origin + direction * distance; }
};
