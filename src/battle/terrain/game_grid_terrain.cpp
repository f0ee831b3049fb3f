#include "battle/terrain/game_grid_terrain.h"

#include "battle/match/my_game.h"
#include "battle/terrain/grid_terrain_entity.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "model/game_manager.h"
#include "model/match_hooks.h"
#include "net/push.h"
#include "presentation/visual_field.h"
#include "protocol/register_records.h"

void RegisterTerrainRecords() { RegisterRecords<GameGridTerrain>(); }

[[maybe_unused]] static const bool sHooks = [] {
  MatchHooks::PrepareGridTerrain = [](const MatchHooks::GridTerrain& terrain, int32_t gameClassId) {
    terrain->Info = GameManager::GetGameGridTerrainInfo(gameClassId);
  };
  MatchHooks::ApplyGridTerrain = [](const MatchHooks::GridTerrain& terrain) { terrain->Apply(); };
  MatchHooks::ClearGridTerrainListener = [](const MatchHooks::GridTerrain& terrain) { terrain->ClearListener(); };
  return true;
}();

// Makes all cells, once the match is in place.
void GameGridTerrain::Apply() {
  if (myApplied || !Info) return;
  // On large maps only the cells near the camera's view have objects.
  if (MyGame::Instance() && MyGame::Instance()->UseLocalVisualField) {
    myVisualSystemIndex = VisualFieldManager::Instance()->RegisterVisualSystem(
        {Lifetime.CurrentOwner(), [this](const Set<int32_t>& grids) { OnVisualFieldIn(grids); }},
        {Lifetime.CurrentOwner(), [this](const Set<int32_t>& grids) { OnVisualFieldOut(grids); }});
  }

  // The server has sent some cells already, and these stay as they are. The map's cells come next, and those of the
  // mode fill what is still free.
  auto addMissing = [this](const List<int32_t>& grids, const List<int32_t>& classIds) {
    for (size_t i = 0; i < std::min(grids.size(), classIds.size()); ++i)
      if (!myGridTerrainDict.contains(grids[i])) myGridTerrainDict[grids[i]] = classIds[i];
  };
  addMissing(Info->GridTerrainPoses, Info->GridTerrainIds);
  addMissing(Info->GridTerrainConfigGrids, Info->GridTerrainConfigIds);

  auto cells = std::exchange(myGridTerrainDict, {});
  for (auto& [grid, classId] : cells) CreateGridTerrainEntity(grid, classId);
  myApplied = true;
}

void GameGridTerrain::ClearListener() {
  int32_t index = std::exchange(myVisualSystemIndex, 0);
  if (auto field = VisualFieldManager::Instance(); field && index > 0) field->UnregisterVisualSystem(index);
}

GridTerrainType GameGridTerrain::GetTerrainType(int32_t grid) const {
  auto entity = GetTerrain(grid);
  return entity ? entity->Info->Type : GridTerrainType::None;
}

// Grass must hear of changes near it, but not of all on the map. So each square of AreaSize world units has an event of
// its own, which is made when it is first asked for. This returns that of the square in which the cell `grid` lies.
GameGridTerrain::Change& GameGridTerrain::OnAreaUpdated(int32_t grid) {
  auto& area = myGridTerrainUpdatedDict[Grid2NewSizeGrid(grid, AreaSize)];
  if (!area) area = New<Area>();
  return area->updated;
}

// ---- changes

void GameGridTerrain::AddGrid(const Map<int32_t, int32_t>& cells) { UpdateGrid(cells); }

void GameGridTerrain::UpdateGrid(const Map<int32_t, int32_t>& cells) {
  for (auto& [grid, classId] : cells) UpdateGrid(grid, classId);
}

// A cell has another terrain now, of this class.
void GameGridTerrain::UpdateGrid(int32_t grid, int32_t classId) {
  if (!myApplied) return void(myGridTerrainDict[grid] = classId);  // Apply will make the cell.
  ClearGrid(grid);
  if (!CreateGridTerrainEntity(grid, classId)) return;
  OnGridTerrainUpdated(grid);
  auto& tellArea = OnAreaUpdated(grid);
  tellArea(grid);
}

void GameGridTerrain::ClearGrid(const List<int32_t>& grids) {
  for (int32_t grid : grids) ClearGrid(grid);
}

// Takes the terrain of a cell away. No event tells of that: when the server clears a cell, nobody hides there any more.
void GameGridTerrain::ClearGrid(int32_t grid) {
  auto entity = GetTerrain(grid);
  if (!entity) return;
  entity->OnDestroy();  // Grass looks up this cell once more, to take back who sees into it.
  GridTerrainDict.erase(grid);
  // On large maps the visual field watches some cells, and has to forget this one.
  if (myVisualSystemIndex > 0 && entity->Info->ByVisual)
    VisualFieldManager::Instance()->RemoveVisualObj(myVisualSystemIndex, Grid2Vector(grid), grid);
  // An object that can't be destroyed stays for the terrain that comes next.
  if (entity->GridTerrain && entity->GridTerrain->CanDestroy)
    GameGridTerrainObjectManager::Instance()->DestroyGridTerrainObject(grid);
  entity->ResetObject();  // Whoever still holds the entity must not change the object any more.
}

// Gives a cell a terrain of this class; null, with an error line, if the class is unknown.
Ref<GridTerrainEntity> GameGridTerrain::CreateGridTerrainEntity(int32_t grid, int32_t classId) {
  auto entity = GridTerrainEntity::Create(classId);
  if (!entity) return nullptr;
  entity->Bind(*this, grid);
  GridTerrainDict[grid] = entity;

  // On large maps the visual field watches some cells. These get their object only when they come into view.
  bool isInView = true;
  if (myVisualSystemIndex > 0 && entity->Info->ByVisual)
    isInView = VisualFieldManager::Instance()->AddVisualObj(myVisualSystemIndex, Grid2Vector(grid), grid);
  if (isInView) CreateGridTerrainObject(*entity);

  entity->Start();  // comes last, as it may set fire to the object
  return entity;
}

// ---- the cells' objects

// Gives a cell the object by which it is seen, if its class has one.
void GameGridTerrain::CreateGridTerrainObject(GridTerrainEntity& entity) {
  auto& game = MeManager::MainGame();
  if (!game || !entity.Info->CreateTerrainObject) return;
  auto object = entity.GridTerrain =
      GameGridTerrainObjectManager::Instance()->InstantiateGridTerrainObject(entity.Grid, entity.Info->ObjectClassId());
  if (!object) return;
  object->LoadObject(entity.Grid);
  object->node->SetPosition(Grid2Vector(entity.Grid) + Vector3{0, game->Info()->GroundHeight, 0});
  UpdateTerrainShadow(object.get());
}

// These cells have come near the camera's view, and get their objects.
void GameGridTerrain::OnVisualFieldIn(const Set<int32_t>& grids) {
  for (int32_t grid : grids) {
    if (auto entity = GetTerrain(grid)) {
      CreateGridTerrainObject(*entity);
      entity->Refresh();
    }
  }
}

// These cells are far from the camera's view now, and need no objects.
void GameGridTerrain::OnVisualFieldOut(const Set<int32_t>& grids) {
  for (int32_t grid : grids) {
    if (auto entity = GetTerrain(grid)) {
      entity->ResetObject();
      GameGridTerrainObjectManager::Instance()->DestroyGridTerrainObject(grid);
    }
  }
}

void GameGridTerrain::OpenShadow() {
  myOpenShadow = true;
  UpdateTerrainShadow();
}

void GameGridTerrain::CloseShadow() {
  myOpenShadow = false;
  UpdateTerrainShadow();
}

// Gives all cells the shadows that were asked for, and from now on new cells, too.
void GameGridTerrain::UpdateTerrainShadow() {
  myShouldSetShadow = true;
  for (auto& [grid, entity] : GridTerrainDict) UpdateTerrainShadow(entity->GridTerrain.get());
}

// Until somebody has asked for shadows or against them, the object's template decides.
void GameGridTerrain::UpdateTerrainShadow(MyGridTerrain* object) {
  if (!myShouldSetShadow || !object) return;
  if (myOpenShadow)
    object->OpenShadow();
  else
    object->CloseShadow();
}

// ---- the pushes

static Ptr<GameGridTerrain> TerrainOf(Game& game) {
  if (!game.GridTerrain) LogUtils::Error("GridTerrain NOT Exists");
  return game.GridTerrain.get();
}

static void MsgGameGridTerrainUpdated(Game& game, const GameGridTerrainUpdatedMsg& msg) {
  if (auto terrain = TerrainOf(game)) terrain->UpdateGrid(msg.UpdatedDict);
}
GAME_PUSH(GAME_GRID_TERRAIN_UPDATED, MsgGameGridTerrainUpdated)

// A single cell has another class of terrain now.
static void MsgGameGridTerrainGridUpdated(Game& game, const GameGridTerrainGridUpdatedMsg& msg) {
  if (auto terrain = TerrainOf(game)) terrain->UpdateGrid(msg.Grid, msg.ClassId);
}
GAME_PUSH(GAME_GRID_TERRAIN_GRID_UPDATED, MsgGameGridTerrainGridUpdated)

static void MsgGameGridTerrainClearList(Game& game, const GameGridTerrainClearListMsg& msg) {
  if (auto terrain = TerrainOf(game)) terrain->ClearGrid(msg.ClearList);
}
GAME_PUSH(GAME_GRID_TERRAIN_CLEAR_LIST, MsgGameGridTerrainClearList)

static void MsgGameGridTerrainClearGrid(Game& game, const GameGridTerrainClearGridMsg& msg) {
  if (auto terrain = TerrainOf(game)) terrain->ClearGrid(msg.Grid);
}
GAME_PUSH(GAME_GRID_TERRAIN_CLEAR_GRID, MsgGameGridTerrainClearGrid)

// Handled at once, even before the match is applied, as it fills the match.
static void MsgGameGridTerrainEntityAdd(const GridTerrainEntityListAppearMsg& msg) {
  if (auto& game = MeManager::MainGame(); game && game->GridTerrain) game->GridTerrain->AddGrid(msg.EntityList);
}
GAME_PUSH(GAME_GRID_TERRAIN_ENTITY_ADD, MsgGameGridTerrainEntityAdd)
