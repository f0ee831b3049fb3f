#include "battle_ui/mini_map/mini_map_managers.h"

#include "battle/match/my_game.h"
#include "battle/objects/items.h"
#include "battle/objects/my_character.h"
#include "battle/objects/regions.h"
#include "battle_ui/mini_map/mini_map_points.h"
#include "model/game_mode_info.h"
#include "model/weapon_entities.h"

REGISTER_COMPONENT(MiniMapManagerBase)
REGISTER_COMPONENT(CharacterMiniMapManager)
REGISTER_COMPONENT(GlobalMiniMapManager)
REGISTER_COMPONENT(TeamNormalMiniMapManager)
REGISTER_COMPONENT(ChijiMiniMapManager)
REGISTER_COMPONENT(C4MiniMapManager)
REGISTER_COMPONENT(NoviceTrainingMiniMapManager)

constexpr int32_t kSupplyBox = 327;  // the class id of the boxes with weapons

int32_t MiniMapManagerBase::Add(int32_t id, const Node& prefab, const Callback<void(MiniMapPoint&)>& init) {
  Remove(id);  // The new marker replaces an earlier one of this id.
  int32_t index = MiniMapUI::Instance()->AddPoint(prefab, init);
  myPtDict[id] = index;
  return index;
}

void MiniMapManagerBase::Remove(int32_t id) {
  if (auto* index = myPtDict.Find(id)) MiniMapUI::Instance()->RemovePoint(*index);
  myPtDict.erase(id);
}

void MiniMapManagerBase::Destroyed() {
  auto map = MiniMapUI::Instance();
  if (!map || !map->IsActive()) return;  // The whole battle screen goes away, and the markers with it.
  for (auto& [id, index] : myPtDict) map->RemovePoint(index);
}

// ---- characters

void CharacterMiniMapManager::Created() { SetInstance(); }

void CharacterMiniMapManager::Init() {
  auto game = MyGame::Instance();
  game->OnCharacterAppear.Add(this, &CharacterMiniMapManager::AddCharacter);
  game->OnCharacterDisappear.Add(this, [this](const Ref<CharacterEntity>& entity) { Remove(entity->Id); });
  for (auto& entity : game->myCharacters) AddCharacter(entity);
}

void CharacterMiniMapManager::AddCharacter(const Ref<CharacterEntity>& entity) {
  if (entity->GameObject) Add(entity->Id, *myPointPrefab, BoundTo<MiniMapNormalPoint>(*entity));
}

void CharacterMiniMapManager::MeUpdate(MyCharacter*, MyCharacter*) {
  for (auto& [id, index] : myPtDict) MiniMapUI::Instance()->Refresh(index);
}

// ---- things that effects mark

void GlobalMiniMapManager::Created() { SetInstance(); }

void GlobalMiniMapManager::Init() {
  MeManager::MainGame()->OnRemoveEntity.Add(this, [this](int32_t id) { Remove(id); });
}

int32_t GlobalMiniMapManager::AddPoint(const Node& prefab, GameEntity& entity) {
  auto* index = myPtDict.Find(entity.Id);
  return index ? *index : Add(entity.Id, prefab, BoundTo<GlobalMiniMapPoint>(entity));
}

int32_t GlobalMiniMapManager::AddPoint(const Node& prefab, Node& object) {
  for (auto& [marked, index] : myGoPointDict)
    if (marked == &object) return index;  // It has a marker already.
  int32_t index = MiniMapUI::Instance()->AddPoint(prefab, BoundTo<GlobalMiniMapPoint>(object));
  myGoPointDict.emplace_back(&object, index);
  return index;
}

void GlobalMiniMapManager::RemovePoint(const GameEntity& entity) { Remove(entity.Id); }

void GlobalMiniMapManager::RemovePoint(const Node& object) {
  for (auto& [marked, index] : myGoPointDict)
    if (marked == &object) return RemovePoint(index);
}

void GlobalMiniMapManager::RemovePoint(int32_t index) {
  if (auto map = MiniMapUI::Instance()) map->RemovePoint(index);
  // A marker is noted by its node or by its entity's id.
  std::erase_if(myGoPointDict, [&](auto& entry) { return entry.second == index; });
  for (auto [id, known] : myPtDict) {
    if (known != index) continue;
    myPtDict.erase(id);
    return;
  }
}

void TeamNormalMiniMapManager::Init() {
  GlobalMiniMapManager::Init();
  for (auto& [id, entity] : MeManager::MainGame()->EntityDict()) {
    auto box = entity.As<WeaponEntity>();
    if (!box || box->_ClassID != kSupplyBox) continue;
    bool isHidden = box->ActionHandler->IsCurrentActionType(MyActionType::Disable);
    if (!isHidden) AddPoint(*SupplyBoxMiniMapPointPrefab, *box);
  }
}

// ---- managers of single modes

void ChijiMiniMapManager::Created() { SetInstance(); }

void ChijiMiniMapManager::Init() {
  auto& game = *MeManager::MainGame();
  for (auto& [id, entity] : game.EntityDict()) MeManager_MainGame_OnAddEntity(entity);
  game.OnAddEntity.Add(this, &ChijiMiniMapManager::MeManager_MainGame_OnAddEntity);
  game.OnRemoveEntity.Add(this, [this](int32_t id) {
    // An entity that only gets out of sight may keep its marker: the server goes on telling its place.
    if (auto entity = MeManager::MainGame()->GetEntity(id); entity && IsMarked(*entity)) Remove(id);
  });
  if (!game.Info()->HasVisualField) return;
  for (auto& [id, record] : game.MiniMapEntDict()) MainGame_OnMiniMapEntAdd(record);
  game.OnMiniMapEntAdd.Add(this, &ChijiMiniMapManager::MainGame_OnMiniMapEntAdd);
  game.OnMiniMapEntRemove.Add(this, [this](int32_t id) { Remove(id); });
}

// Whether an entity is marked because it has come into the match. Those of which the server tells the place are marked
// by MainGame_OnMiniMapEntAdd instead.
bool ChijiMiniMapManager::IsMarked(const GameEntity& entity) const {
  auto& match = *MeManager::MainGame()->Info();
  auto info = entity.Info();
  if (!info || !myClassIdList.contains(entity._ClassID)) return false;
  bool serverTellsPlace =
      match.HasVisualField && info->ByVisualField() &&
      (match.MiniMapClassIds.contains(entity._ClassID) || match.MiniMapTypes.contains(info->EntityType));
  return !serverTellsPlace;
}

void ChijiMiniMapManager::MeManager_MainGame_OnAddEntity(const Ref<GameEntity>& entity) {
  if (IsMarked(*entity))
    Add(entity->Id, *myPointPrefabList[myClassIdList.IndexOf(entity->_ClassID)], BoundTo<GlobalMiniMapPoint>(*entity));
}

void ChijiMiniMapManager::MainGame_OnMiniMapEntAdd(const Ref<MiniMapEntity>& record) {
  if (int kind = myClassIdList.IndexOf(record->ClassId); kind >= 0)
    Add(record->Id, *myPointPrefabList[kind], BoundTo<GlobalMiniMapPoint>(record));
}

void C4MiniMapManager::Init() {
  auto& game = *MeManager::MainGame();
  for (auto& [id, entity] : game.EntityDict()) AddEntityHandler(entity);
  game.OnAddEntity.Add(this, &C4MiniMapManager::AddEntityHandler);
  game.OnRemoveEntity.Add(this, [this](int32_t id) { Remove(id); });
}

void C4MiniMapManager::AddEntityHandler(const Ref<GameEntity>& entity) {
  auto& info = dynamic_cast<const GameInfoTeamC4&>(*MeManager::MainGame()->Info());
  auto accessory = entity->ObjectAs<Accessory>();
  bool bomb = entity->_ClassID == info.C4ClassID;  // ToolClassID is that of the pliers that defuse it.
  if (accessory && (bomb || entity->_ClassID == info.ToolClassID))
    Add(entity->Id, bomb ? *myC4MinimapPrefab : *myToolMinimapPrefab, BoundTo<MiniMapC4Point>(*accessory));
}

// The gate stands there from the start to the end of the lesson, so no later entities are waited for.
void NoviceTrainingMiniMapManager::Init() {
  for (auto& [id, entity] : MeManager::MainGame()->EntityDict())
    if (auto gate = entity->ObjectAs<Exit>())
      Add(id, *myOutGateMinimapPrefab, BoundTo<MiniMapNoviceTrainingOutGatePoint>(*gate));
}
