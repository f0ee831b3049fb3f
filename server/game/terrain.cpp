#include "server/game/terrain.h"

#include "battle/terrain/game_grid_terrain.h"
#include "model/character_actions.h"
#include "protocol/msg_type.h"
#include "server/game/content_ids.h"
#include "server/game/fighter.h"

namespace sim {

constexpr float kSpreadTime = 0.3f;  // seconds that fire takes from a cell to the next
constexpr int32_t kBurnDamage = 90;

Terrain::Terrain(Match& match) : myMatch(match), myInfo(*match.game->GridTerrain->Info) {
  // As on the clients, the first list that names a cell decides.
  auto add = [this](const List<int32_t>& cells, const List<int32_t>& classIds) {
    for (size_t i = 0; i < std::min(cells.size(), classIds.size()); ++i)
      if (!myFirstCells.contains(cells[i])) myFirstCells[cells[i]] = classIds[i];
  };
  add(myInfo.GridTerrainPoses, myInfo.GridTerrainIds);
  add(myInfo.GridTerrainConfigGrids, myInfo.GridTerrainConfigIds);
  myCells = myFirstCells;
}

Ref<GameMessageData> Terrain::Cells() const {
  return Filled<GridTerrainEntityListAppearMsg>([&](auto& msg) { msg.EntityList = myCells; });
}

Ref<GameMessageData> Terrain::BareCells() const {
  return Filled<GameGridTerrainClearListMsg>([&](auto& msg) {
    for (auto& [cell, classId] : myFirstCells)
      if (!myCells.contains(cell)) msg.ClearList.push_back(cell);
  });
}

Ptr<const GridTerrainInfo> Terrain::InfoOf(int32_t cell) const {
  return GridTerrainManager::GetGridTerrainInfo(myCells.Get(cell));
}

GridTerrainType Terrain::TypeAt(Vector3 pos) const {
  auto info = InfoOf(myGrid.Vector2Grid(pos));
  return info ? info->Type : GridTerrainType::None;
}

void Terrain::Hit(GridTerrainType type, Vector3 center, float radius) {
  Map<int32_t, int32_t> changed = Empty;
  for (auto& [cell, classId] : myCells) {
    if (Distance(myGrid.Grid2Vector(cell), center) > radius) continue;
    int32_t nextClassId = InfoOf(cell)->GetChangedClassId(type);
    if (nextClassId > 0) changed[cell] = nextClassId;
  }
  Change(changed);
}

// `cells` holds the new class ids by cell. There is a shorter message for a single one.
static void AnnounceCells(Match& match, const Map<int32_t, int32_t>& cells) {
  if (cells.size() == 1) {
    match.Announce<GameGridTerrainGridUpdatedMsg>(MsgType::GAME_GRID_TERRAIN_GRID_UPDATED, [&](auto& msg) {
      msg.Grid = cells.begin()->first;
      msg.ClassId = cells.begin()->second;
    });
  } else if (!cells.empty()) {
    match.Announce<GameGridTerrainUpdatedMsg>(MsgType::GAME_GRID_TERRAIN_UPDATED,
                                              [&](auto& msg) { msg.UpdatedDict = cells; });
  }
}

void Terrain::Change(const Map<int32_t, int32_t>& cells) {
  AnnounceCells(myMatch, cells);

  // Fire spreads from each new cell to its neighbours. Some classes last only for their Duration. All new cells of such
  // a class end together, by one timer.
  Map<int32_t, List<int32_t>> cellsByClass = Empty;
  for (auto& [cell, classId] : cells) {
    myCells[cell] = classId;
    myChangeTimes[cell] = myMatch.Now();
    cellsByClass[classId].push_back(cell);
    if (!dynamic_cast<const GridTerrainFireInfo*>(InfoOf(cell).get())) continue;
    myMatch.After(kSpreadTime, [=, this, cell = cell] {
      float toNeighbours = myInfo.GridSize * 1.1f;  // not to the cells that only touch it with a corner
      Hit(GridTerrainType::Fire, myGrid.Grid2Vector(cell), toNeighbours);
    });
  }
  for (auto& [classId, ofClass] : cellsByClass) {
    float duration = GridTerrainManager::GetGridTerrainInfo(classId)->Duration;
    if (duration <= 0) continue;
    myMatch.After(duration, [this, ofClass = ofClass, classId = classId, changeTime = myMatch.Now()] {
      EndLife(ofClass, classId, changeTime);
    });
  }
}

// The time of cells that got this class at `changeTime` is over. Those that haven't changed since become what follows
// it, or bare ground. Ice that has melted and frozen again meanwhile lasts longer.
void Terrain::EndLife(const List<int32_t>& cells, int32_t classId, int32_t changeTime) {
  List<int32_t> unchanged = Empty;
  std::ranges::copy_if(cells, std::back_inserter(unchanged), [&](int32_t cell) {
    return myCells.Get(cell) == classId && myChangeTimes.Get(cell) == changeTime;
  });
  int32_t nextClassId = GridTerrainManager::GetGridTerrainInfo(classId)->LifeEndTerrainClassId;
  if (nextClassId > 0) {
    Map<int32_t, int32_t> changed = Empty;
    for (int32_t cell : unchanged) changed[cell] = nextClassId;
    return Change(changed);
  }

  for (int32_t cell : unchanged) myCells.erase(cell);
  if (unchanged.size() == 1)
    myMatch.Announce<GameGridTerrainClearGridMsg>(MsgType::GAME_GRID_TERRAIN_CLEAR_GRID,
                                                  [&](auto& msg) { msg.Grid = unchanged[0]; });
  else if (!unchanged.empty())
    myMatch.Announce<GameGridTerrainClearListMsg>(MsgType::GAME_GRID_TERRAIN_CLEAR_LIST,
                                                  [&](auto& msg) { msg.ClearList = unchanged; });
}

void Terrain::Step() {
  // A copy, so that a fighter could leave the match when the ground hurts him.
  for (auto* fighter : std::vector(myMatch.fighters)) Affect(*fighter);
}

// The action by which the fighter hides in a cell of grass; null when he doesn't. A bush hides him by another one.
static Ref<GridTerrainGrassHideActionEntity> HidingInCell(const Fighter& fighter) {
  for (auto& action : fighter.self.ActionHandler->Actions)
    if (auto hiding = action.As<GridTerrainGrassHideActionEntity>()) return hiding;
  return nullptr;
}

void Terrain::Affect(Fighter& fighter) {
  int32_t cell = myGrid.Vector2Grid(fighter.Pos());
  auto info = fighter.CanBeHit() ? InfoOf(cell) : nullptr;
  if (info && info->Type == GridTerrainType::WaterDeep && fighter.mount) info = nullptr;  // A rider doesn't swim.
  bool inGrass = info && GameGridTerrain::IsGrass(info->Type);

  // A fighter hides in one cell at a time. Who rides, is held or flies through the air doesn't begin to, and who holds
  // a foe is seen as long as he does.
  auto hiding = HidingInCell(fighter);
  bool canHide = inGrass && !fighter.HoldsFoe();
  if (!hiding || !canHide || hiding->Grid != cell) {
    if (hiding) fighter.EndAction(hiding->Cookie, /*broken=*/false);
    if (canHide && fighter.CanBeMoved() && !fighter.Doing(MyActionType::GrassHide))
      fighter.StartAction<GridTerrainGrassHideActionEntity>([&](auto& it) { it.Grid = cell; });
  }

  // Deep water gives a status without a time, which lasts until the fighter is out of it.
  auto* swimming = fighter.Doing(MyActionType::InDeepWater);
  if (swimming && (!info || swimming->record->ActionId != info->ActionId))
    fighter.EndAction(swimming->Cookie(), /*broken=*/false);
  if (!info) return;

  auto isItsStatus = [&](auto& action) { return action->ActionId == info->ActionId; };
  if (info->ActionId > 0 && std::ranges::none_of(fighter.self.ActionHandler->Actions, isItsStatus))
    fighter.ApplyAction(info->ActionId, fighter, fighter.Pos());

  auto* fire = dynamic_cast<const GridTerrainFireInfo*>(info.get());
  if (!fire || fire->Interval <= 0 || fighter.Doing(MyActionType::Invincible)) return;
  // True in one step of each interval, which is the same one for everybody in a fire.
  bool hurtsNow = myMatch.Now() % ToMilliseconds(fire->Interval) < ToMilliseconds(kStepTime);
  if (hurtsNow) fighter.Hurt(kBurnDamage, {.effectId = Ids().FireHit});
}

}  // namespace sim
