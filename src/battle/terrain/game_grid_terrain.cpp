#include "battle/terrain/game_grid_terrain.h"

#include "battle/match/my_game.h"
#include "battle/objects/my_character.h"
#include "battle/terrain/grid_terrain_entity.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "model/game_manager.h"
#include "model/match_hooks.h"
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

  // Cells that the server has sent already stay as they are.
  auto stage = [this](const List<int32_t>& grids, const List<int32_t>& classIds) {
    for (size_t i = 0; i < std::min(grids.size(), classIds.size()); ++i)
      if (!myGridTerrainDict.contains(grids[i])) myGridTerrainDict[grids[i]] = classIds[i];
  };
  stage(Info->GridTerrainPoses, Info->GridTerrainIds);
  stage(Info->GridTerrainConfigGrids, Info->GridTerrainConfigIds);
  auto staged = std::exchange(myGridTerrainDict, {});
  for (auto& [grid, classId] : staged) CreateGridTerrainEntity(grid, classId);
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

// Takes the terrain of a cell away.
void GameGridTerrain::ClearGrid(int32_t grid) {
  auto entity = GetTerrain(grid);
  if (!entity) return;
  entity->OnDestroy();
  GridTerrainDict.erase(grid);
  if (myVisualSystemIndex > 0 && entity->Info->ByVisual)
    VisualFieldManager::Instance()->RemoveVisualObj(myVisualSystemIndex, Grid2Vector(grid), grid);
  // An object that can't be destroyed stays for the terrain that comes next.
  if (entity->GridTerrain && entity->GridTerrain->CanDestroy)
    GameGridTerrainObjectManager::Instance()->DestroyGridTerrainObject(grid);
  entity->ResetObject();
}

// Gives a cell a terrain of this class; null, with an error line, if the class is unknown.
Ref<GridTerrainEntity> GameGridTerrain::CreateGridTerrainEntity(int32_t grid, int32_t classId) {
  auto entity = GridTerrainEntity::Create(classId);
  if (!entity) return nullptr;
  entity->Bind(*this, grid);
  GridTerrainDict[grid] = entity;
  // Cells that the visual field watches get their object only when they come into view.
  if (myVisualSystemIndex <= 0 || !entity->Info->ByVisual ||
      VisualFieldManager::Instance()->AddVisualObj(myVisualSystemIndex, Grid2Vector(grid), grid))
    CreateGridTerrainObject(*entity);
  entity->Start();
  return entity;
}

// ---- their objects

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
    if (auto entity = GetTerrain(grid); entity && entity->Info->ByVisual) {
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

// ---- the cells

Ref<GridTerrainEntity> GridTerrainEntity::Create(int32_t classId) {
  auto info = GridTerrainManager::GetGridTerrainInfo(classId);
  if (!info) {
    LogUtils::Error("Unknown GridTerrainEntity ClassId: {}", classId);
    return nullptr;
  }
  Ref<GridTerrainEntity> entity;
  switch (info->Type) {
    using enum GridTerrainType;
    case Oil:
    case Fire:
    case Water:
    case Ice:
    case WaterDeep:
    case Fall:
      entity = New<GridTerrainEntity>();
      break;
    case Grass:
      entity = New<GridTerrainGrassEntity>();
      break;
    case GrassNoFade:
      entity = New<GridTerrainGrassNoFadeEntity>();
      break;
    case GrassFire:
      entity = New<GridTerrainGrassFireEntity>();
      break;
    case GrassAsh:
      entity = New<GridTerrainGrassAshEntity>();
      break;
    default:
      LogUtils::Error("GridTerrainManager --- CreateGridTerrainEntity ----- type {} not exist",
                      info->Type == None ? "None" : std::to_string(static_cast<int32_t>(info->Type)));
      return nullptr;
  }
  entity->Info = info;
  return entity;
}

// Tells the cell where it is. If the terrain goes first, myTerrainLives becomes empty, and Terrain() gives null.
void GridTerrainEntity::Bind(GameGridTerrain& terrain, int32_t grid) {
  myTerrain = &terrain;
  myTerrainLives = terrain.Lifetime.CurrentOwner();
  Grid = grid;
}

Ptr<GameGridTerrain> GridTerrainEntity::Terrain() const { return myTerrainLives ? myTerrain : nullptr; }
Weak<GridTerrainGrass> GridTerrainEntity::GrassObject() const {
  return dynamic_cast<GridTerrainGrass*>(GridTerrain.get());
}
void GridTerrainEntity::Start() { StartTime = TimeManager::GetTime(); }
void GridTerrainEntity::ResetObject() { GridTerrain = nullptr; }

using BurnState = GridTerrainGrass::GridGrassState;

void GridTerrainGrassFireEntity::Start() {
  GridTerrainEntity::Start();
  if (auto grass = GrassObject()) grass->Fire(/*fastForward=*/0);
}

void GridTerrainGrassFireEntity::Refresh() {
  auto grass = GrassObject();
  if (grass && grass->myState != BurnState::Fire) grass->Fire(TimeManager::CalcTimeElapsed(StartTime));
}

void GridTerrainGrassAshEntity::Start() {
  GridTerrainEntity::Start();
  Refresh();
}

// Gives the cell's object, which may be new, the look of ash. Some ash grows back into grass.
void GridTerrainGrassAshEntity::Refresh() {
  auto grass = GrassObject();
  if (!grass || grass->myState == BurnState::Ash) return;
  if (grass->myState != BurnState::Fire) grass->Fire(/*fastForward=*/grass->FireTime);  // burnt down at once
  if (Info->Duration > 0) grass->Grow(TimeManager::CalcTimeElapsed(StartTime));
}

// ---- who sees whom in the grass

void GridTerrainGrassEntity::Start() {
  GridTerrainEntity::Start();
  if (auto grass = GrassObject()) {
    // The object may still show how the cell's grass before has burnt.
    if (grass->myState != BurnState::Grass) grass->ResetState();
    grass->Show();
  }
  Terrain()->OnAreaUpdated(Grid).Add(this, &GridTerrainGrassEntity::OnGridTerrainUpdated);
}

void GridTerrainGrassEntity::Refresh() { CheckCanSee(); }

void GridTerrainGrassEntity::OnDestroy() {
  Terrain()->OnAreaUpdated(Grid).RemoveAll(this);
  for (auto& character : List(CharacterList)) Leave(character);
}

// A character steps into this cell.
void GridTerrainGrassEntity::Enter(const Character& character) {
  if (!CharacterList.contains(character)) CharacterList.push_back(character);
  SpreadView(*character);
  CheckCanSee();  // the character may have seen into this cell before
  myLooks.Watch(character);
}

// A character steps out of this cell. From here he no longer sees into any grass.
void GridTerrainGrassEntity::Leave(const Character& character) {
  if (!CharacterList.Remove(character)) return;
  ClearState(character->Id);
  myLooks.Forget(character);
}

GrassState GridTerrainGrassEntity::GetState(const Character& character) const { return myLooks.GetState(*character); }

// Lets a character see from his cell into its neighbours, and so on, as far as they are grass. Cells that he no longer
// sees into forget him.
void GridTerrainGrassEntity::SpreadView(const CharacterEntity& character) {
  auto& terrain = *Terrain();
  auto* info = dynamic_cast<const GridTerrainGrassInfo*>(Info.get());
  float radius = (info ? info->ViewRadius : 0) + 0.0001f;
  Vector3 origin = terrain.Grid2Vector(Grid);
  Set<int32_t> visited{Grid};
  See(character);
  std::vector<Vector3> reached{origin};
  for (size_t i = 0; i < reached.size(); ++i) {
    for (auto step : GameGridTerrain::Beside) {
      Vector3 next = reached[i] + step * terrain.Info->GridSize;
      int32_t grid = terrain.Vector2Grid(next);
      if (Vector3::Distance(origin, next) > radius || !visited.Add(grid)) continue;
      if (auto grass = terrain.GetTerrain(grid).As<GridTerrainGrassEntity>()) {
        reached.push_back(next);
        grass->See(character);
      }
    }
  }
  auto visitedBefore = std::exchange(ViewVisited[character.Id], visited);
  for (int32_t grid : visitedBefore)
    if (!visited.contains(grid)) RemoveSeerFrom(character.Id, grid);
}

// From this cell the character no longer sees into any other one.
void GridTerrainGrassEntity::ClearState(int32_t characterId) {
  auto visited = ViewVisited.Get(characterId);
  ViewVisited.erase(characterId);
  for (int32_t grid : visited) RemoveSeerFrom(characterId, grid);
}

void GridTerrainGrassEntity::RemoveSeerFrom(int32_t characterId, int32_t grid) {
  if (!Terrain()) return;
  if (auto grass = Terrain()->GetTerrain(grid).As<GridTerrainGrassEntity>()) grass->CantSee(characterId);
}

// Another cell has changed. Who has tried to see into it may see farther now, or less far.
void GridTerrainGrassEntity::OnGridTerrainUpdated(int32_t grid) {
  if (grid == Grid) return;
  for (auto& character : List(CharacterList))
    if (ViewVisited[character->Id].contains(grid)) SpreadView(*character);
}

// The character sees into this cell now. If he is the first of the player's side, all in it are shown.
void GridTerrainGrassEntity::See(const CharacterEntity& character) {
  if (mySeers.contains(character.Id)) return;
  mySeers[character.Id] = character.Faction;
  CheckCanSee();
}

void GridTerrainGrassEntity::CantSee(int32_t characterId) {
  if (mySeers.erase(characterId)) CheckCanSee();
}

bool GridTerrainGrassEntity::IsSeenThrough() const {
  if (MeManager::Instance()->IsObserve) return !mySeers.empty();
  return std::ranges::any_of(mySeers, [](auto& seer) { return seer.second == MeManager::Faction(); });
}

// Shows this cell's grass, and those who stand in it, by whether the player's side sees into it.
void GridTerrainGrassEntity::CheckCanSee() {
  auto colors = GrassManager::Instance();
  if (!colors || !MeManager::Instance()) return;  // the scene is being closed
  bool seen = IsSeenThrough();
  if (auto grass = GrassObject()) seen ? grass->Fade() : grass->Show();
  for (auto& character : List(CharacterList))
    myLooks.SetState(character, seen ? GrassState::Fade : GrassState::Hide,
                     colors->GetFactionColor(character->Faction));
}

// ---- the pushes

static Ptr<GameGridTerrain> GridOf(Game& game) {
  if (!game.GridTerrain) LogUtils::Error("GridTerrain NOT Exists");
  return game.GridTerrain.get();
}

static void MsgGameGridTerrainUpdated(Game& game, const GameGridTerrainUpdatedMsg& msg) {
  if (auto terrain = GridOf(game)) terrain->UpdateGrid(msg.UpdatedDict);
}
GAME_PUSH(GAME_GRID_TERRAIN_UPDATED, MsgGameGridTerrainUpdated)

static void MsgGameGridTerrainGridUpdated(Game& game, const GameGridTerrainGridUpdatedMsg& msg) {
  if (auto terrain = GridOf(game)) terrain->UpdateGrid(msg.Grid, msg.ClassId);
}
GAME_PUSH(GAME_GRID_TERRAIN_GRID_UPDATED, MsgGameGridTerrainGridUpdated)

static void MsgGameGridTerrainClearList(Game& game, const GameGridTerrainClearListMsg& msg) {
  if (auto terrain = GridOf(game)) terrain->ClearGrid(msg.ClearList);
}
GAME_PUSH(GAME_GRID_TERRAIN_CLEAR_LIST, MsgGameGridTerrainClearList)

static void MsgGameGridTerrainClearGrid(Game& game, const GameGridTerrainClearGridMsg& msg) {
  if (auto terrain = GridOf(game)) terrain->ClearGrid(msg.Grid);
}
GAME_PUSH(GAME_GRID_TERRAIN_CLEAR_GRID, MsgGameGridTerrainClearGrid)

// Handled at once, even before the match is applied, as it fills the match.
static void MsgGameGridTerrainEntityAdd(const GridTerrainEntityListAppearMsg& msg) {
  if (auto& game = MeManager::MainGame(); game && game->GridTerrain) game->GridTerrain->AddGrid(msg.EntityList);
}
GAME_PUSH(GAME_GRID_TERRAIN_ENTITY_ADD, MsgGameGridTerrainEntityAdd)
