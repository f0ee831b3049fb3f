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

Ptr<const GridTerrainInfo> Terrain::InfoOf(int32_t cell) const {
  return GridTerrainManager::GetGridTerrainInfo(myCells.Get(cell));
}

GridTerrainType Terrain::TypeAt(Vector3 pos) const {
  auto info = InfoOf(myGrid.Vector2Grid(pos));
  return info ? info->Type : GridTerrainType::None;
}

void Terrain::Hit(GridTerrainType type, Vector3 center, float radius) {
  auto changed = New<GameGridTerrainUpdatedMsg>();
  for (auto& [cell, classId] : myCells)
    if (Distance(myGrid.Grid2Vector(cell), center) <= radius)
      if (int32_t next = InfoOf(cell)->GetChangedClassId(type)) Change(cell, changed->UpdatedDict[cell] = next);
  if (!changed->UpdatedDict.empty()) myMatch.Tell(MsgType::GAME_GRID_TERRAIN_UPDATED, changed);
}

void Terrain::Change(int32_t cell, int32_t classId) {
  myCells[cell] = classId;
  auto& info = *InfoOf(cell);
  if (info.Duration > 0)
    myMatch.After(info.Duration, [=, this, next = info.LifeEndTerrainClassId] {
      if (myCells[cell] != classId) return;
      Change(cell, next);
      myMatch.Tell<GameGridTerrainGridUpdatedMsg>(MsgType::GAME_GRID_TERRAIN_GRID_UPDATED,
                                                  [&](auto& msg) { msg.Grid = cell, msg.ClassId = next; });
    });
  if (dynamic_cast<const GridTerrainFireInfo*>(&info))
    myMatch.After(kSpreadTime,
                  [=, this] { Hit(GridTerrainType::Fire, myGrid.Grid2Vector(cell), myInfo.GridSize * 1.1f); });
}

void Terrain::Step() {
  for (auto* fighter : std::vector(myMatch.fighters)) Affect(*fighter);
}

void Terrain::Affect(Fighter& fighter) {
  int32_t cell = myGrid.Vector2Grid(fighter.Pos());
  auto info = fighter.Radius() > 0 ? InfoOf(cell) : nullptr;
  bool inGrass = info && GameGridTerrain::IsGrass(info->Type);

  auto* hiding = fighter.Doing(MyActionType::GrassHide);
  if (!hiding || !inGrass || hiding->record.To<GridTerrainGrassHideActionEntity>().Grid != cell) {
    if (hiding) fighter.End(hiding->Cookie(), false);
    if (inGrass && fighter.CanBeMoved())
      fighter.Do<GridTerrainGrassHideActionEntity>([&](auto& it) { it.Grid = cell; });
  }
  if (!info) return;

  auto isItsStatus = [&](auto& action) { return action->ActionId == info->ActionId; };
  if (info->ActionId > 0 && std::ranges::none_of(fighter.self.ActionHandler->Actions, isItsStatus))
    fighter.Suffer(info->ActionId, fighter, fighter.Pos());
  auto* fire = dynamic_cast<const GridTerrainFireInfo*>(info.get());
  if (fire && fire->Interval > 0 && myMatch.Now() % Ms(fire->Interval) < Ms(kStep) &&
      !fighter.Doing(MyActionType::Invincible))
    fighter.Hurt(kBurnDamage, {.effectId = kBurnEffect});
}

}  // namespace sim
