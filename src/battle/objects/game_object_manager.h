#pragma once
// The objects of a scene by entity id, and the templates that they are made from.
//
//   if (auto weapon = GameObjectManager::Find<Weapon>(msg.WeaponId)) weapon->DoCd(msg.Cd);

#include "battle/objects/my_game_object.h"
#include "engine/world.h"

class GameObjectManager : public SceneInstance<GameObjectManager>, public MatchScene {
 public:
  // Where the templates lie; {0} stands for the class id.
  static constexpr std::string_view CHARACTER_PATH = "Bundles/Prefabs/Character/{0}";
  static constexpr std::string_view SKILL_PATH = "Bundles/Prefabs/Skill/{0}/_skill";
  static constexpr std::string_view WEAPON_PATH = "Bundles/Prefabs/Weapon/{0}";
  static constexpr std::string_view ITEM_PATH = "Bundles/Prefabs/Item/{0}";
  static constexpr std::string_view GRASS_PATH = "Bundles/Prefabs/Grass/{0}";
  static constexpr std::string_view MONSER_SPAWN_PATH = "Bundles/Prefabs/MonsterSpawn/{0}";
  static constexpr std::string_view REGION_PATH = "Bundles/Prefabs/Region/{0}";
  static constexpr std::string_view FALL_REGION_PATH = REGION_PATH;
  static constexpr std::string_view PORTAL_PATH = "Bundles/Prefabs/Portal/{0}";
  static constexpr std::string_view WEAPON_SPAWN_PATH = "Bundles/Prefabs/WeaponSpawn/{0}";
  static constexpr std::string_view ACCESSORY_PATH = "Bundles/Prefabs/Accessory/{0}";
  static constexpr std::string_view STORE_PATH = "Bundles/Prefabs/Store/{0}";
  static constexpr std::string_view OTHER_PATH = "Bundles/Prefabs/Other/{0}";
  static constexpr std::string_view MATTER_REGION_PATH = "Bundles/Prefabs/MatterRegion/{0}";
  static constexpr std::string_view OPERATE_PATH = "Bundles/Prefabs/Operate/{0}";
  static constexpr std::string_view FIXTURE_PATH = "Bundles/Prefabs/Fixture/{0}";
  static constexpr std::string_view GAME_TOY_PATH = "Bundles/Prefabs/GameToy/{0}";
  static constexpr std::string_view WEAPON_SKIN_PATH = "Bundles/Prefabs/WeaponSkin/{0}";
  static Text GetObjectPath(const EntityInfo& info);  // empty, and logged, for a type that has no objects

  Event<MyGameObject*> OnObjectCreated, OnObjectRemoved;

  // The object of the entity with this id, as a Weak of its class or a Ptr of an interface that it has. Null if there
  // is no such object, if it is of another class, and in a scene without this manager.
  template <class T = MyGameObject>
  static std::conditional_t<std::is_base_of_v<Object, T>, Weak<T>, Ptr<T>> Find(int32_t id) {
    return dynamic_cast<T*>(Instance() ? Instance()->GetObject(id) : nullptr);
  }
  MyGameObject* GetObject(int32_t id) const override;
  List<int32_t> IDList() const override;
  List<Weak<MyGameObject>> ObjectList() const;

  MyGameObject* InstantiateGameObject(GameEntity& entity) override;
  void DestroyGameObject(int32_t id, bool immediate) override;
  // A bare copy, which no entity has and nobody starts; none when there is no template.
  Weak<Node> InstantiteModel(int32_t classId, const Vector3& pos, const Quaternion& rot);
  Weak<Node> GetRawObject(int32_t classID);  // the class's template; null if it can't be loaded, which is tried once
  void RemovePrefab(int32_t classId);

  void SetPickable(int32_t entityId, bool pickable) override;
  void Created() override;
  void Destroyed() override;
  COMPONENT(GameObjectManager, Component, myIdList, Optional, myObjectList)

 private:
  List<int32_t> myIdList;  // entity ids of the objects that stand in the scene, by the same index as the objects
  List<Weak<MyGameObject>> myObjectList;
  Map<int32_t, Weak<MyGameObject>> myObjectDic;
  // By class: completed copies, so that others may still use the originals. Null if there is none.
  Map<int32_t, std::shared_ptr<Node>> myObjectPrefabMap;
};
