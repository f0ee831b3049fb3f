#pragma once
// The cells of a match's grid, in games that have one. Each cell has a class of Config/GridTerrain or is bare ground.
// Grass hides, fire hurts and spreads, and other classes give the status that they name.

#include "model/grid_math.h"
#include "model/grid_terrain_info.h"
#include "server/game/match.h"

namespace sim {

class Terrain {
 public:
  explicit Terrain(Match& match);

  // For a client that connects: all cells with a class, and those that are bare by now though the map gives them one. A
  // client begins with all that the map gives.
  Ref<GameMessageData> Cells() const;
  Ref<GameMessageData> BareCells() const;
  GridTerrainType TypeAt(Vector3 pos) const;
  // Something has hit the ground: fire, water or a blow. Changes the cells within the radius whose class has a rule for
  // it.
  void Hit(GridTerrainType type, Vector3 center, float radius);
  void Step();

 private:
  Ptr<const GridTerrainInfo> InfoOf(int32_t cell) const;  // null for bare ground
  void Change(const Map<int32_t, int32_t>& cells);        // class ids by cell
  void EndLife(const List<int32_t>& cells, int32_t classId, int32_t changeTime);
  void Affect(Fighter& fighter);

  Match& myMatch;
  const GameGridTerrainInfo myInfo;  // a copy, since a client in the same process may load its tables anew
  const GridMath myGrid{&myInfo};
  // Class ids by cell, which is a number that GridMath makes of a position: as the map gives them, and as they are now.
  Map<int32_t, int32_t> myFirstCells = Empty;
  Map<int32_t, int32_t> myCells = Empty;
  Map<int32_t, int32_t> myChangeTimes = Empty;  // of the cells that have changed
};

}  // namespace sim
