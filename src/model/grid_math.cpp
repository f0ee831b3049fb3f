#include "model/grid_math.h"

#include "core/numbers.h"

// A number below 0 is stored as this plus its amount: -3 as 0x4003.
static constexpr int32_t kNegative = 0x4000;

// The number of a cell: x in the upper 16 bits, z in the lower ones. Below 0, kNegative is added to the amount.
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
  auto cell = [&](float at) { return std::trunc((at + std::copysign(size / 2, at)) / size); };
  return {cell(pos.x + Info->GridPositionOffset.x), 0, cell(pos.z + Info->GridPositionOffset.y)};
}

int32_t GridMath::Vector2Grid(const Vector3& pos, float size) const {
  return Coordinate2Grid(Vector2Coordinate(pos, size));
}

Vector3 GridMath::Grid2Vector(int32_t grid, float size) const {
  return Grid2Coordinate(grid) * size - Vector3{Info->GridPositionOffset.x, 0, Info->GridPositionOffset.y};
}

Vector3 GridMath::Vector2GridPos(const Vector3& pos) const { return Grid2Vector(Vector2Grid(pos)); }
