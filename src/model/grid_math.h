#pragma once
// Which cell of a match's grid lies where. The grid is made of square cells over the ground, of which each may hold one
// terrain: oil, fire, water, ice, grass …

#include "model/game_info.h"

// A cell is known by its coordinate, (X, 0, Z) in whole cells from the origin, or by the same in one number, its grid:
// X in the upper 16 bits and Z in the lower ones. `size` is the length of a cell's side in world units.
struct GridMath {
  Ptr<const GameGridTerrainInfo> Info;

  static int32_t Coordinate2Grid(const Vector3& coordinate);
  static Vector3 Grid2Coordinate(int32_t grid);
  Vector3 Vector2Coordinate(const Vector3& pos, float size) const;
  int32_t Vector2Grid(const Vector3& pos, float size) const;
  int32_t Vector2Grid(const Vector3& pos) const { return Vector2Grid(pos, Info->GridSize); }
  Vector3 Grid2Vector(int32_t grid, float size) const;  // the cell's centre
  Vector3 Grid2Vector(int32_t grid) const { return Grid2Vector(grid, Info->GridSize); }
  Vector3 Vector2GridPos(const Vector3& pos) const;  // the centre of the cell that holds it
  // The cell of that size in which the centre of this one lies.
  int32_t Grid2NewSizeGrid(int32_t grid, float size) const { return Vector2Grid(Grid2Vector(grid), size); }
};
