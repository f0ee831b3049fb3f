#include "battle/objects/game_object_manager.h"

#include "battle/objects/character_agents.h"
#include "battle/objects/entity_holders.h"
#include "core/enum_names.h"
#include "engine/register_component.h"
#include "model/game_entity_manager.h"
#include "startup/preload_manager.h"
#include "startup/template_asset.h"

REGISTER_COMPONENT(GameObjectManager)

// Where the templates of this type lie: a path with a gap for the class id. Empty for a type that has no objects.
static std::string_view PathFormat(EntityType type) {
  using enum EntityType;
  using M = GameObjectManager;
  // clang-format off
  switch (type) {
    case Character: return M::CHARACTER_PATH;
    case Skill: return M::SKILL_PATH;
    case Weapon: case WeaponBreakable: case WeaponClaw: case WeaponGun: case WeaponCover: case WeaponAim:
    case WeaponShield: case WeaponSyringe: case WeaponLink: case WeaponCharge: case WeaponCombo: case WeaponCatch:
    case WeaponBall: return M::WEAPON_PATH;
    case Item: case ItemPassiveBuff: case ItemAction: case ItemSkill: case ItemBullet: case ItemBagAction:
    case ItemSourceSkill: case ItemBagPassive: return M::ITEM_PATH;
    case Grass: return M::GRASS_PATH;
    case MonsterSpawn: return M::MONSER_SPAWN_PATH;
    case FallRegion: return M::FALL_REGION_PATH;
    case C4Region: case ReduceRegion: case DriftingRegion: case Garbage: case RoofRegion: case SmokeRegion:
    case FactionRegion: return M::REGION_PATH;
    case Portal: return M::PORTAL_PATH;
    case WeaponSpawn: case WeaponSpawnInType: case WeaponSpawnCatalog: return M::WEAPON_SPAWN_PATH;
    case Accessory: case AccessoryBullet: case AccessoryActionList: case AccessoryC4: case AccessoryC4Tool:
    case AccessoryMine: return M::ACCESSORY_PATH;
    case ManualStore: case AutoStore: case AutoStoreInType: return M::STORE_PATH;
    case Bubble: case Exit: case PatrolSkill: case Plane: case Ball: case ActionBattle: case SweepRobot: case Arrow:
    case Huoqiu: return M::OTHER_PATH;
    case MatterRegion: return M::MATTER_REGION_PATH;
    case SkillOperate: return M::OPERATE_PATH;
    case Fixture: case FixtureBlock: case FixtureSkill: return M::FIXTURE_PATH;
    case GameToy: return M::GAME_TOY_PATH;
    case WeaponSkin: return M::WEAPON_SKIN_PATH;
    default: return {};
  }
  // clang-format on
}

Text GameObjectManager::GetObjectPath(const EntityInfo& info) {
  auto format = PathFormat(info.EntityType);
  if (!format.empty()) return fmt::format(fmt::runtime(format), info.ClassId);
  std::string name(NameOf(info.EntityType));
  LogUtils::Error("Un supported entityType: {}",
                  name.empty() ? std::to_string(static_cast<int>(info.EntityType)) : name);
  return Empty;
}

// What is loaded before a match are the templates of its objects; afterwards they are dropped.
[[maybe_unused]] static const bool sPreloads = [] {
  PreloadManager::Objects = {[](int32_t id) { GameObjectManager::Instance()->GetRawObject(id); },
                             [](int32_t id) { GameObjectManager::Instance()->RemovePrefab(id); }};
  return true;
}();

void GameObjectManager::Created() {
  // The template of a scene may name the objects that stand in it.
  for (size_t i = 0; i < myIdList.size() && i < myObjectList.size(); ++i) myObjectDic[myIdList[i]] = myObjectList[i];
  myIdList.clear();
  myObjectList.clear();
  SetInstance();
  MakeCurrent();  // The model finds its objects here.
}

void GameObjectManager::Destroyed() { Resign(); }  // From now on the model finds no objects.

// ---- templates

// The template of which the objects of this class are copies. It knows its class, and all its references are set, so
// that no copy has to look for anything. Null if it can't be loaded.
Weak<Node> GameObjectManager::GetRawObject(int32_t classID) {
  if (auto* known = myObjectPrefabMap.Find(classID)) return known->get();
  auto info = GameEntityManager::GetEntityInfo(classID);
  if (!info) return {};
  Text path = GetObjectPath(*info);

  std::shared_ptr<Node> shape;
  if (auto loaded = path.empty() ? nullptr : Template::Find(path)) {
    shape = loaded->Root()->CopyAsTemplate();
    if (auto holder = shape->Get<MyEntityInfo>()) holder->UseClassInfo(classID);
    if (auto object = shape->Get<MyGameObject>()) object->FindMissingParts();
  } else {
    LogUtils::Error("load object failed!!!{}", classID);
  }

  myObjectPrefabMap[classID] = shape;
  return shape.get();
}

void GameObjectManager::RemovePrefab(int32_t classId) { myObjectPrefabMap.erase(classId); }

// A copy of the template, without an entity and not started: something to look at, or what InstantiateGameObject makes
// an object of.
Weak<Node> GameObjectManager::InstantiteModel(int32_t classId, const Vector3& pos, const Quaternion& rot) {
  auto shape = GetRawObject(classId);
  if (!shape) return {};
  Node* copy = shape->Copy();
  if (pos.IsFinite()) copy->SetPosition(pos);
  if (rot.IsFinite() && rot != Quaternion()) copy->SetRotation(rot);  // A rotation that was never set holds only zeros.
  return copy;
}

// ---- objects

MyGameObject* GameObjectManager::GetObject(int32_t id) const { return myObjectDic.Get(id).get(); }

// Also the ids of objects that were destroyed with another one on which they hung. ObjectList leaves these out.
List<int32_t> GameObjectManager::IDList() const {
  List<int32_t> ids = Empty;
  for (auto& [id, object] : myObjectDic) ids.push_back(id);
  return ids;
}

List<Weak<MyGameObject>> GameObjectManager::ObjectList() const {
  List<Weak<MyGameObject>> objects = Empty;
  for (auto& [id, object] : myObjectDic)
    if (object) objects.push_back(object);
  return objects;
}

// Makes the object of an entity that has come into the match. Null if its template is missing or no object.
MyGameObject* GameObjectManager::InstantiateGameObject(GameEntity& entity) {
  if (GetObject(entity.Id)) {
    LogUtils::Error("an object is there already, id: {}", entity.Id);
    return nullptr;
  }
  auto shape = GetRawObject(entity._ClassID);
  if (!shape) return nullptr;
  if (!shape->Get<MyGameObject>()) {
    LogUtils::Error("the template of class {} is no object", entity._ClassID);
    return nullptr;
  }

  auto* object = InstantiteModel(entity._ClassID, entity.Pos(), entity.Rot())->Get<MyGameObject>().get();
  object->SetEntity(Ref(&entity));
  myObjectDic[entity.Id] = object;
  object->Start();  // This is the DoStart of its kind. Listeners of OnObjectCreated get an object that has started.
  OnObjectCreated(object);
  return object;
}

// The entity has left the match, and its object goes: at once if `immediate`, otherwise after its myDestroyDelay.
void GameObjectManager::DestroyGameObject(int32_t id, bool immediate) {
  auto* object = GetObject(id);
  // "There is no such object to remove."
  if (!myObjectDic.erase(id)) return LogUtils::Error("移除gameobject失败: {}", id);
  if (!object) return;  // The object was destroyed with another one on which it hung.
  Guard([&] { OnObjectRemoved(object); });
  // An object that stood in the scene and never started has nothing to undo.
  if (!object->HasStart()) return object->MyGameObject::DoRemove(immediate);
  // If the removal of its kind fails, the object must go all the same.
  if (!Guard([&] { object->DoRemove(immediate); }) && !object->myDestroying)
    object->MyGameObject::DoRemove(/*immediate=*/true);
}

// The player's character has come near a thing that he may pick up, or has left it.
void GameObjectManager::SetPickable(int32_t entityId, bool pickable) {
  auto character = MeManager::MainCharacter();
  if (!character) return;
  // The player's own character has no PickAgent yet if the server has told only after his appearance whose he is.
  if (!character->myPickAgent) character->myPickAgent = character->node->Add<PickAgent>();
  if (pickable)
    character->myPickAgent->AddPickable(entityId);
  else
    character->myPickAgent->RemovePickable(entityId);
}
