#include "model/grid_math.h"

#include <cmath>

#include "core/numbers.h"

// A number below 0 is stored as this plus its amount: -3 as 0x4003.
static constexpr int32_t kNegative = 0x4000;

int32_t GridMath::Coordinate2Grid(const Vector3& coordinate) {
  auto stored = [](float value) {
    auto whole = ClampTo<int32_t>(value);
    return whole >= 0 ? static_cast<uint32_t>(whole) : kNegative - static_cast<uint32_t>(whole);
  };
  return static_cast<int32_t>(stored(coordinate.x) << 16 | stored(coordinate.z));
}

Vector3 GridMath::Grid2Coordinate(int32_t grid) {
  auto value = [](int32_t stored) { return static_cast<float>(stored > kNegative ? kNegative - stored : stored); };
  return {value(grid >> 16), 0, value(grid & 0xFFFF)};
}

Vector3 GridMath::Vector2Coordinate(const Vector3& pos, float size) const {
  // Cell 0 lies around the origin, so each place belongs to the cell with the nearest centre.
  auto cell = [&](float value) { return std::trunc((value + std::copysign(size / 2, value)) / size); };
  return {cell(pos.x + Info->GridPositionOffset.x), 0, cell(pos.z + Info->GridPositionOffset.y)};
}

int32_t GridMath::Vector2Grid(const Vector3& pos, float size) const {
  return Coordinate2Grid(Vector2Coordinate(pos, size));
}

Vector3 GridMath::Grid2Vector(int32_t grid, float size) const {
  return Grid2Coordinate(grid) * size - Vector3{Info->GridPositionOffset.x, 0, Info->GridPositionOffset.y};
}

Vector3 GridMath::Vector2GridPos(const Vector3& pos) const { return Grid2Vector(Vector2Grid(pos)); }
