#include "model/game_entity.h"

#include "core/math_utils.h"
#include "model/action_entity.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/game_info.h"
#include "model/scene.h"

// The object shows this entity from now on, and each of the two knows the other. With null it shows none any more.
void SceneObject::SetEntity(const Ref<GameEntity>& entity) {
  if (myEntity && myEntity->GameObject.get() == this) myEntity->GameObject = nullptr;
  myEntity = entity;
  if (entity) entity->GameObject = this;
}

Ptr<const EntityInfo> GameEntity::Info() const { return GameEntityManager::GetEntityInfo(_ClassID); }

Ptr<Game> GameEntity::Game() const { return myGame ? myGame->game : nullptr; }

int64_t GameEntity::ToAbsoluteTime(int32_t relativeTime) const { return Game()->ToAbsoluteTime(relativeTime); }

// Whether something can be there: at most 100 world units outside the map, at any height.
static bool IsInScene(const Vector3& pos, const GameInfo& info) {
  constexpr float margin = 100;
  return pos.x >= info.SceneMin.x - margin && pos.x <= info.SceneMax.x + margin && pos.z >= info.SceneMin.z - margin &&
         pos.z <= info.SceneMax.z + margin;
}

// Logs a place at which nothing can be, and returns false. Outside of a match, any place will do.
static bool CheckPos(const Vector3& pos, Ptr<Game> game) {
  if (!MathUtils::IsValid(pos)) {
    LogUtils::Error("GameEntity Pos.set, pos is nan");
    return false;
  }
  if (!game || IsInScene(pos, *game->Info())) return true;
  LogUtils::Error("GameEntity Pos out of scene, pos:({}, {}, {})", pos.x, pos.y, pos.z);
  return false;
}

void GameEntity::SetPos(const Vector3& pos) {
  if (!CheckPos(pos, Game())) return;
  _Pos = pos;
  OnPosUpdated(*this);
}

void GameEntity::SetRot(const Quaternion& rot) {
  if (!MathUtils::IsValid(rot)) return LogUtils::Error("GameEntity Rot.set, rot is nan");
  _Rot = rot;
  OnRotUpdated(*this);
}

void GameEntity::SetGrid(int32_t grid) {
  if (grid == myGrid) return;
  int32_t old = std::exchange(myGrid, grid);
  OnTerrainGridUpdated(*this, old, grid);
}

// Moves the object to where the record has it. The record's values haven't been checked before. If its position or
// rotation makes no sense, the object stays where it is.
void GameEntity::Apply() {
  if (!GameObject || !CheckPos(_Pos, Game()) || !MathUtils::IsValid(_Rot)) return;
  GameObject->SetPosition(_Pos);
  GameObject->SetRotation(_Rot);
}

// Only scripts call this.
void GameEntity::ClearListener() {
  OnPosUpdated.Clear();
  OnRotUpdated.Clear();
  OnTerrainGridUpdated.Clear();
}

// ---- running actions

// Idle is no action, it means that none runs.
bool ActionHandler::IsCurrentActionType(MyActionType type) const {
  return type == MyActionType::Idle ? Actions.empty() : GetActionByType(type) != nullptr;
}

Ref<ActionEntity> ActionHandler::GetActionByType(MyActionType type) const {
  for (auto& action : Actions)
    if (action && action->ActionType == type) return action;
  return nullptr;
}

void ActionHandler::Add(const Ref<ActionEntity>& action) {
  action->Handler = this;
  Actions.push_back(action);
}

Ref<ActionEntity> ActionHandler::Remove(int32_t cookie) {
  for (size_t i = 0; i < Actions.size(); ++i) {
    if (!Actions[i] || Actions[i]->Cookie != cookie) continue;
    auto action = Actions[i];
    Actions.RemoveAt(i);
    return action;
  }
  return nullptr;
}

IActionHandleEntity::~IActionHandleEntity() {
  if (ActionHandler) ActionHandler->Entity = nullptr;  // others may still hold the handler
}

void IActionHandleEntity::PlayActions(GameEntity& self) {
  if (!ActionHandler) ActionHandler = New<::ActionHandler>();
  ActionHandler->Entity = &self;
  if (self.GameObject) self.GameObject->PlayActions(ActionHandler);
}
