#include "battle/terrain/grid_terrain_entity.h"

#include "battle/terrain/grid_terrain_objects.h"
#include "model/character_entity.h"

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
    case Fall:  // These do nothing by themselves on the client.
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
  if (grass && grass->myState != BurnState::Fire) grass->Fire(/*fastForward=*/TimeManager::CalcTimeElapsed(StartTime));
}

void GridTerrainGrassAshEntity::Start() {
  GridTerrainEntity::Start();
  Refresh();
}

// Gives the cell's object, which may be new, the look of ash. Some ash grows back into grass.
void GridTerrainGrassAshEntity::Refresh() {
  auto grass = GrassObject();
  if (!grass || grass->myState == BurnState::Ash) return;
  // Grass that burns already goes on, and leaves its ash by itself. Any other looks burnt down at once.
  if (grass->myState != BurnState::Fire) grass->Fire(/*fastForward=*/grass->FireTime);
  // Ash that lasts only for a time grows back. Grow plans that, and marks the grass as ash until then.
  if (Info->Duration > 0) grass->Grow(/*fastForward=*/TimeManager::CalcTimeElapsed(StartTime));
}

// ---- who sees whom in the grass

void GridTerrainGrassEntity::Start() {
  GridTerrainEntity::Start();
  if (auto grass = GrassObject()) {
    // When ash has grown back into grass, the cell has kept its object, which may still look burnt.
    if (grass->myState != BurnState::Grass) grass->ResetState();
    grass->Show();
  }
  Terrain()->OnAreaUpdated(Grid).Add(this, &GridTerrainGrassEntity::OnGridTerrainUpdated);
}

void GridTerrainGrassEntity::Refresh() { CheckCanSee(); }

// The grass of this cell goes, and who hid in it is seen. His action of hiding ends later, and calls Leave once more.
void GridTerrainGrassEntity::OnDestroy() {
  Terrain()->OnAreaUpdated(Grid).RemoveAll(this);
  for (auto& character : List(CharacterList)) Leave(character);
}

// A character hides in this cell from now on: he has come here, or grass has grown where he stands. He has left the
// cell before, as nobody hides in two.
void GridTerrainGrassEntity::Enter(const Character& character) {
  if (!CharacterList.contains(character)) CharacterList.push_back(character);
  SpreadView(*character);
  CheckCanSee();  // the character may have seen into this cell before
  myLooks.Watch(character);
}

// A character no longer hides in this cell. He is seen again, and doesn't see into any grass from here any more.
void GridTerrainGrassEntity::Leave(const Character& character) {
  if (!CharacterList.Remove(character)) return;  // OnDestroy has let him leave already.
  ClearState(character->Id);
  myLooks.Forget(character);  // shows him
}

GrassState GridTerrainGrassEntity::GetState(const Character& character) const { return myLooks.GetState(*character); }

// Lets a character see from his cell into its neighbours, and so on, as far as they are grass. Cells that he no longer
// sees into forget him.
void GridTerrainGrassEntity::SpreadView(const CharacterEntity& character) {
  auto& terrain = *Terrain();
  auto* info = dynamic_cast<const GridTerrainGrassInfo*>(Info.get());
  constexpr float kRounding = 0.0001f;  // so that no cell is left out that lies just at the edge
  float radius = (info ? info->ViewRadius : 0) + kRounding;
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
  if (grid == Grid) return;  // This cell itself is new, and nobody hides in it yet.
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
  if (auto grass = GrassObject()) {
    if (seen)
      grass->Fade();
    else
      grass->Show();
  }
  for (auto& character : List(CharacterList))
    myLooks.SetState(character, seen ? GrassState::Fade : GrassState::Hide,
                     colors->GetFactionColor(character->Faction));
}
