#include "server/game/terrain.h"

#include "model/character_actions.h"
#include "server/game/fighter.h"

namespace sim {

constexpr float kSpreadTime = 0.3f;  // of fire, from a cell to the next
constexpr int32_t kBurnDamage = 90, kBurnEffect = 1007;

Terrain::Terrain(Match& match) : myMatch(match), myInfo(*match.game->GridTerrain->Info) {
  for (size_t i = 0; i < myInfo.GridTerrainConfigGrids.size(); ++i)
    myCells[myInfo.GridTerrainConfigGrids[i]] = myInfo.GridTerrainConfigIds[i];
}

Ref<GameMessageData> Terrain::Cells() const {
  return Filled<GridTerrainEntityListAppearMsg>([&](auto& msg) { msg.EntityList = myCells; });
}

Ref<GameMessageData> Terrain::BareCells() const {
  return Filled<GameGridTerrainClearListMsg>([&](auto& msg) {
    std::ranges::copy_if(myInfo.GridTerrainConfigGrids, std::back_inserter(msg.ClearList),
                         [&](int32_t cell) { return !myCells.contains(cell); });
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
  for (auto& [cell, classId] : myCells)
    if (Distance(myGrid.Grid2Vector(cell), center) <= radius)
      if (int32_t next = InfoOf(cell)->GetChangedClassId(type)) changed[cell] = next;
  Change(changed);
}

void Terrain::Change(const Map<int32_t, int32_t>& cells) {
  if (cells.size() == 1)
    myMatch.Announce<GameGridTerrainGridUpdatedMsg>(MsgType::GAME_GRID_TERRAIN_GRID_UPDATED, [&](auto& msg) {
      msg.Grid = cells.begin()->first;
      msg.ClassId = cells.begin()->second;
    });
  else if (!cells.empty())
    myMatch.Announce<GameGridTerrainUpdatedMsg>(MsgType::GAME_GRID_TERRAIN_UPDATED,
                                                [&](auto& msg) { msg.UpdatedDict = cells; });
  Map<int32_t, List<int32_t>> kinds = Empty;
  for (auto& [cell, classId] : cells) {
    myCells[cell] = classId;
    kinds[classId].push_back(cell);
    if (dynamic_cast<const GridTerrainFireInfo*>(InfoOf(cell).get()))
      myMatch.After(kSpreadTime, [=, this, cell = cell] {
        Hit(GridTerrainType::Fire, myGrid.Grid2Vector(cell), myInfo.GridSize * 1.1f);
      });
  }
  for (auto& [classId, alike] : kinds)
    if (float lasts = GridTerrainManager::GetGridTerrainInfo(classId)->Duration; lasts > 0)
      myMatch.After(lasts, [this, alike = alike, classId = classId] { PassOn(alike, classId); });
}

// Those that are still as they were become what follows, or bare ground.
void Terrain::PassOn(const List<int32_t>& cells, int32_t from) {
  List<int32_t> left = Empty;
  std::ranges::copy_if(cells, std::back_inserter(left), [&](int32_t cell) { return myCells.Get(cell) == from; });
  if (int32_t next = GridTerrainManager::GetGridTerrainInfo(from)->LifeEndTerrainClassId) {
    Map<int32_t, int32_t> changed = Empty;
    for (int32_t cell : left) changed[cell] = next;
    return Change(changed);
  }
  for (int32_t cell : left) myCells.erase(cell);
  if (left.size() == 1)
    myMatch.Announce<GameGridTerrainClearGridMsg>(MsgType::GAME_GRID_TERRAIN_CLEAR_GRID,
                                                  [&](auto& msg) { msg.Grid = left[0]; });
  else if (!left.empty())
    myMatch.Announce<GameGridTerrainClearListMsg>(MsgType::GAME_GRID_TERRAIN_CLEAR_LIST,
                                                  [&](auto& msg) { msg.ClearList = left; });
}

void Terrain::Step() {
  for (auto* fighter : std::vector(myMatch.fighters)) Affect(*fighter);
}

void Terrain::Affect(Fighter& fighter) {
  int32_t cell = myGrid.Vector2Grid(fighter.Pos());
  auto info = fighter.HitRadius() > 0 ? InfoOf(cell) : nullptr;
  bool inGrass = info && GameGridTerrain::IsGrass(info->Type);

  auto* hiding = fighter.Doing(MyActionType::GrassHide);
  if (!hiding || !inGrass || hiding->record.To<GridTerrainGrassHideActionEntity>().Grid != cell) {
    if (hiding) fighter.EndAction(hiding->Cookie(), false);
    if (inGrass && fighter.CanBeMoved())
      fighter.StartAction<GridTerrainGrassHideActionEntity>([&](auto& it) { it.Grid = cell; });
  }
  // Deep water gives a status without a time, which lasts until the fighter is out of it.
  auto* swimming = fighter.Doing(MyActionType::InDeepWater);
  if (swimming && (!info || swimming->record->ActionId != info->ActionId)) fighter.EndAction(swimming->Cookie(), false);
  if (!info) return;

  auto isItsStatus = [&](auto& action) { return action->ActionId == info->ActionId; };
  if (info->ActionId > 0 && std::ranges::none_of(fighter.self.ActionHandler->Actions, isItsStatus))
    fighter.ApplyAction(info->ActionId, fighter, fighter.Pos());
  auto* fire = dynamic_cast<const GridTerrainFireInfo*>(info.get());
  if (fire && fire->Interval > 0 && myMatch.Now() % ToMilliseconds(fire->Interval) < ToMilliseconds(kStepTime) &&
      !fighter.Doing(MyActionType::Invincible))
    fighter.Hurt(kBurnDamage, {.effectId = kBurnEffect});
}

}  // namespace sim
