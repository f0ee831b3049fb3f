#pragma once
// What lives in a cell of the match's grid. Only grass, and what fire makes of it, does more than be there.

#include "battle/terrain/grass_manager.h"
#include "model/grid_terrain.h"

class GridTerrainGrass;

class GridTerrainEntity : public RefCounted, public Object {
 public:
  static Ref<GridTerrainEntity> Create(int32_t classId);  // none, and logged, for a class that can't be

  Ptr<const GridTerrainInfo> Info;
  int32_t Grid = 0;
  Weak<MyGridTerrain> GridTerrain;  // its scene object, which may come and go with the camera's view
  int64_t StartTime = 0;

  void Bind(GameGridTerrain& terrain, int32_t grid);
  Ptr<GameGridTerrain> Terrain() const;  // none once the match is gone
  virtual void Start();
  virtual void OnDestroy() {}
  virtual void ResetObject();
  virtual void Refresh() {}  // it has a new object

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

  List<Character> CharacterList;  // those inside
  void Enter(const Character& character);
  void Leave(const Character& character);
  GrassState GetState(const Character& character) const;
  bool IsSeenThrough() const;

  void Start() override;
  void OnDestroy() override;
  void Refresh() override;

 private:
  void SpreadView(const CharacterEntity& character);
  void ClearState(int32_t characterId);  // withdraws his view
  void RemoveSeerFrom(int32_t characterId, int32_t grid);
  void See(const CharacterEntity& character);
  void CantSee(int32_t characterId);
  void CheckCanSee();
  void OnGridTerrainUpdated(int32_t grid);

  Map<int32_t, int32_t> mySeers;           // their factions by their ids
  Map<int32_t, Set<int32_t>> ViewVisited;  // of each one inside: the cells that his view has tried
  GrassLooks myLooks;
};

class GridTerrainGrassNoFadeEntity : public GridTerrainGrassEntity {
 public:
  GridTerrainGrassNoFadeEntity() : GridTerrainGrassEntity(GrassLooks::RimmedCell) {}
};
