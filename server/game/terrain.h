#pragma once
// The cells of a match's grid: grass hides, fire hurts and spreads, and the others give the status that they name.

#include "model/grid_terrain.h"
#include "model/grid_terrain_info.h"
#include "server/game/match.h"

namespace sim {

class Terrain {
 public:
  explicit Terrain(Match& match);

  // For who comes in, whose client has the map's own cells already: all that there are, and those that are bare now.
  Ref<GameMessageData> Cells() const;
  Ref<GameMessageData> BareCells() const;
  GridTerrainType TypeAt(Vector3 pos) const;
  // Changes the cells within the radius whose class has a rule for what comes.
  void Hit(GridTerrainType type, Vector3 center, float radius);
  void Step();

 private:
  Ptr<const GridTerrainInfo> InfoOf(int32_t cell) const;  // none for bare ground
  void Change(const Map<int32_t, int32_t>& cells);        // to those class ids
  void PassOn(const List<int32_t>& cells, int32_t from);
  void Affect(Fighter& fighter);

  Match& myMatch;
  const GameGridTerrainInfo myInfo;  // a client in the same process may load its tables anew
  const GridMath myGrid{&myInfo};
  Map<int32_t, int32_t> myCells = Empty;  // class ids by grid key
};

}  // namespace sim
