#include "engine/draw/geometry.h"

#include <numbers>

Matrix4 operator*(const Matrix4& a, const Matrix4& b) {
  Matrix4 result;
  for (int column = 0; column < 4; ++column) {
    for (int row = 0; row < 4; ++row) {
      float sum = 0;
      for (int i = 0; i < 4; ++i) sum += a.At(row, i) * b.At(i, column);
      result.At(row, column) = sum;
    }
  }
  return result;
}

Vector3 Matrix4::ProjectPoint(Vector3 p) const {
  // In a perspective `w` is the distance, by which things get smaller. Nothing can be divided by a distance
  // of 0, but such a point has no place in the picture anyway.
  float w = m[3] * p.x + m[7] * p.y + m[11] * p.z + m[15];
  Vector3 moved = TransformDirection(p) + Position();
  return w == 1 || w == 0 ? moved : moved * (1 / w);
}

Matrix4 Matrix4::Inverse() const {
  // Steps that turn `from` into the identity turn the identity into the inverse. Each column in turn becomes 1 in its
  // own row and 0 in the others. The largest number of the column is moved to that row first, as dividing by it is the
  // most exact.
  Matrix4 from = *this, to;
  for (int column = 0; column < 4; ++column) {
    int pivot = column;
    for (int row = column + 1; row < 4; ++row)
      if (std::abs(from.At(row, column)) > std::abs(from.At(pivot, column))) pivot = row;
    if (from.At(pivot, column) == 0) return {};  // It has no inverse. The identity stands in for it.
    for (int i = 0; i < 4; ++i) {
      std::swap(from.At(pivot, i), from.At(column, i));
      std::swap(to.At(pivot, i), to.At(column, i));
    }
    float factor = 1 / from.At(column, column);
    for (int i = 0; i < 4; ++i) {
      from.At(column, i) *= factor;
      to.At(column, i) *= factor;
    }
    for (int row = 0; row < 4; ++row) {
      if (row == column) continue;
      float part = from.At(row, column);
      for (int i = 0; i < 4; ++i) {
        from.At(row, i) -= part * from.At(column, i);
        to.At(row, i) -= part * to.At(column, i);
      }
    }
  }
  return to;
}

// Column after column: the three axes, and the position.
Matrix4 Matrix4::Transform(Vector3 position, Quaternion rotation, Vector3 scale) {
  Vector3 x = rotation * Vector3{scale.x, 0, 0}, y = rotation * Vector3{0, scale.y, 0},
          z = rotation * Vector3{0, 0, scale.z};
  return {{x.x, x.y, x.z, 0, y.x, y.y, y.z, 0, z.x, z.y, z.z, 0, position.x, position.y, position.z, 1}};
}

// Column after column, as Orthographic below.
Matrix4 Matrix4::Perspective(float fieldOfView, float aspect, float near, float far) {
  float halfAngle = fieldOfView * std::numbers::pi_v<float> / 360;  // degrees to radians
  float zoom = 1 / std::tan(halfAngle), depth = far - near;
  return {{zoom / aspect, 0, 0, 0, 0, zoom, 0, 0, 0, 0, (far + near) / depth, 1, 0, 0, -2 * far * near / depth, 0}};
}

// Column after column. The area, and what lies between `near` and `far`, comes to -1..1 on all axes.
Matrix4 Matrix4::Orthographic(const Rect& area, float near, float far) {
  Vector2 center = area.Center();
  float depth = far - near;
  return {{2 / area.width, 0, 0, 0, 0, 2 / area.height, 0, 0, 0, 0, 2 / depth, 0, -2 * center.x / area.width,
           -2 * center.y / area.height, -(far + near) / depth, 1}};
}

// The upright box around this one, once that has been moved and turned.
Bounds Bounds::Transformed(const Matrix4& by) const {
  auto reach = [&](int row) {
    return std::abs(by.At(row, 0)) * extents.x + std::abs(by.At(row, 1)) * extents.y +
           std::abs(by.At(row, 2)) * extents.z;
  };
  return {by.ProjectPoint(center), {reach(0), reach(1), reach(2)}};
}
