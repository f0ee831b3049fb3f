#pragma once
// The objects of a scene by entity id, and the templates that they are made from.
//
//   if (auto weapon = GameObjectManager::Find<Weapon>(msg.WeaponId)) weapon->DoCd(msg.Cd);

#include "battle/objects/my_game_object.h"
#include "engine/world.h"

class GameObjectManager : public SceneInstance<GameObjectManager>, public MatchScene {
 public:
  static constexpr std::string_view CHARACTER_PATH = "Bundles/Prefabs/Character/{0}",
                                    SKILL_PATH = "Bundles/Prefabs/Skill/{0}/_skill",
                                    WEAPON_PATH = "Bundles/Prefabs/Weapon/{0}", ITEM_PATH = "Bundles/Prefabs/Item/{0}",
                                    GRASS_PATH = "Bundles/Prefabs/Grass/{0}",
                                    MONSER_SPAWN_PATH = "Bundles/Prefabs/MonsterSpawn/{0}",
                                    REGION_PATH = "Bundles/Prefabs/Region/{0}", FALL_REGION_PATH = REGION_PATH,
                                    PORTAL_PATH = "Bundles/Prefabs/Portal/{0}",
                                    WEAPON_SPAWN_PATH = "Bundles/Prefabs/WeaponSpawn/{0}",
                                    ACCESSORY_PATH = "Bundles/Prefabs/Accessory/{0}",
                                    STORE_PATH = "Bundles/Prefabs/Store/{0}", OTHER_PATH = "Bundles/Prefabs/Other/{0}",
                                    MATTER_REGION_PATH = "Bundles/Prefabs/MatterRegion/{0}",
                                    OPERATE_PATH = "Bundles/Prefabs/Operate/{0}",
                                    FIXTURE_PATH = "Bundles/Prefabs/Fixture/{0}",
                                    GAME_TOY_PATH = "Bundles/Prefabs/GameToy/{0}",
                                    WEAPON_SKIN_PATH = "Bundles/Prefabs/WeaponSkin/{0}";
  static Text GetObjectPath(const EntityInfo& info);  // empty, and logged, for a type that has no objects

  Event<MyGameObject*> OnObjectCreated, OnObjectRemoved;

  // The object of an id where it is of that class (a Weak) or has that interface (a Ptr); none also without a registry.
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
  Weak<Node> GetRawObject(int32_t classID);  // loaded once, also when that fails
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
