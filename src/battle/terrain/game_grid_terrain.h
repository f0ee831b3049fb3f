#pragma once
// The grid of a match on the client: what each cell holds, the objects that show it, and who hears of its changes.

#include <array>

#include "core/callback.h"
#include "core/event.h"
#include "model/grid_math.h"
#include "protocol/message_bases.h"

class GridTerrainEntity;
class MyGridTerrain;

void RegisterTerrainRecords();

// The server sends the first cells before the match is applied, and every change after that.
struct GameGridTerrain : MySerializable, GridMath {
  RECORD(GameGridTerrain, MySerializable)

  static constexpr std::array<Vector3, 4> Beside = {{{-1, 0, 0}, {1, 0, 0}, {0, 0, -1}, {0, 0, 1}}};
  static constexpr float AreaSize = 9;  // listeners hear of the changes in their own square of this side

  Map<int32_t, Ref<GridTerrainEntity>> GridTerrainDict = Empty;  // the cells, once it is applied
  Ref<GridTerrainEntity> GetTerrain(int32_t grid) const { return GridTerrainDict.Get(grid); }
  GridTerrainType GetTerrainType(int32_t grid) const;
  GridTerrainType GetTerrainType(const Vector3& pos) const { return GetTerrainType(Vector2Grid(pos)); }
  static bool IsGrass(GridTerrainType type) {
    return type == GridTerrainType::Grass || type == GridTerrainType::GrassNoFade;
  }
  bool CanChangeTerrain(const Vector3&) const { return true; }

  void Apply();
  void ClearListener();
  void AddGrid(const Map<int32_t, int32_t>& cells);  // class ids by grid key
  void UpdateGrid(const Map<int32_t, int32_t>& cells);
  void UpdateGrid(int32_t grid, int32_t classId);
  void ClearGrid(const List<int32_t>& grids);
  void ClearGrid(int32_t grid);

  Event<int32_t> OnGridTerrainUpdated;  // grid key of the cell that has another terrain now
  using Change = Event<int32_t>;
  Change& OnAreaUpdated(int32_t grid);  // the same for the area around a cell

  void OnVisualFieldIn(const Set<int32_t>& grids);
  void OnVisualFieldOut(const Set<int32_t>& grids);
  void OpenShadow();
  void CloseShadow();
  CallbackOwner Lifetime;  // ends with the terrain, which tells its cells that it is gone

 private:
  Ref<GridTerrainEntity> CreateGridTerrainEntity(int32_t grid, int32_t classId);
  void CreateGridTerrainObject(GridTerrainEntity& entity);
  void UpdateTerrainShadow();
  void UpdateTerrainShadow(MyGridTerrain* object);

  struct Area : RefCounted {
    Event<int32_t> updated;
  };
  Map<int32_t, int32_t> myGridTerrainDict = Empty;           // class ids, until it is applied
  Map<int32_t, Ref<Area>> myGridTerrainUpdatedDict = Empty;  // per-area change listeners
  int32_t myVisualSystemIndex = 0;  // index of the visual system registered with the view-field manager; 0 when none
  bool myApplied = false;           // set when Apply has finished
  bool myOpenShadow = false;        // the last shadow request asked for shadows on
  bool myShouldSetShadow = false;   // a shadow request has been made at least once
};
