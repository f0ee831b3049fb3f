#pragma once
// The terrain of one cell of the match's grid. Only grass, and what fire makes of it, does more than be there.

#include "battle/terrain/game_grid_terrain.h"
#include "battle/terrain/grass_manager.h"

class GridTerrainGrass;

class GridTerrainEntity : public RefCounted, public Object {
 public:
  static Ref<GridTerrainEntity> Create(int32_t classId);  // null, with an error line, if the class is unknown

  Ptr<const GridTerrainInfo> Info;
  int32_t Grid = 0;
  Weak<MyGridTerrain> GridTerrain;  // scene object of the cell; null while the camera doesn't see the cell
  int64_t StartTime = 0;

  void Bind(GameGridTerrain& terrain, int32_t grid);
  Ptr<GameGridTerrain> Terrain() const;  // null once the match is gone
  virtual void Start();
  virtual void OnDestroy() {}
  virtual void ResetObject();
  virtual void Refresh() {}  // called when the cell has got a new scene object

 protected:
  Weak<GridTerrainGrass> GrassObject() const;

 private:
  GameGridTerrain* myTerrain = nullptr;
  Weak<Object> myTerrainLives;
};

class GridTerrainGrassFireEntity : public GridTerrainEntity {
  void Start() override;
  void Refresh() override;
};

class GridTerrainGrassAshEntity : public GridTerrainEntity {
  void Start() override;
  void Refresh() override;
};

// From a cell that he stands in, a character sees through the grass that hangs together with it, up to a radius. Those
// in a cell are hidden unless somebody of the player's side sees into it.
class GridTerrainGrassEntity : public GridTerrainEntity {
 public:
  using Character = Ref<CharacterEntity>;
  explicit GridTerrainGrassEntity(GrassLooks::Style style = GrassLooks::TintedCell) : myLooks(style) {}

  List<Character> CharacterList;  // characters who stand in the cell
  void Enter(const Character& character);
  void Leave(const Character& character);
  GrassState GetState(const Character& character) const;
  bool IsSeenThrough() const;

  void Start() override;
  void OnDestroy() override;
  void Refresh() override;

 private:
  void SpreadView(const CharacterEntity& character);
  void ClearState(int32_t characterId);  // the character no longer sees into any cell
  void RemoveSeerFrom(int32_t characterId, int32_t grid);
  void See(const CharacterEntity& character);
  void CantSee(int32_t characterId);
  void CheckCanSee();
  void OnGridTerrainUpdated(int32_t grid);

  Map<int32_t, int32_t> mySeers;           // the characters who see into this cell: their side by entity id
  Map<int32_t, Set<int32_t>> ViewVisited;  // for each character in the cell: the cells into which he has tried to see
  GrassLooks myLooks;
};

class GridTerrainGrassNoFadeEntity : public GridTerrainGrassEntity {
 public:
  GridTerrainGrassNoFadeEntity() : GridTerrainGrassEntity(GrassLooks::RimmedCell) {}
};
