#pragma once
// The configuration of all entity classes. It is complete before the client connects and only read from then on,
// also while records are decoded.

#include "core/containers.h"
#include "core/ref.h"

struct EntityInfo;
struct GameEntity;

struct GameEntityManager {
  static void Init();
  static void Clear();

  static Ptr<const EntityInfo> GetEntityInfo(int32_t classId);  // none for an unknown class
  template <class T>
  static Ptr<const T> GetInfo(int32_t classId) {  // also none for one of another kind
    return dynamic_cast<const T*>(GetEntityInfo(classId).get());
  }
  // An empty entity of that class, for use outside of matches; none when there can't be one.
  static Ref<GameEntity> CreateGameEntity(int32_t classId);

  // Class ids in the order of loading. They may name classes that couldn't be read.
  static inline List<int32_t> CharacterIdList = Empty, WeaponIdList = Empty, ItemIdList = Empty, SkillIdList = Empty,
                              WeaponSkinIdList = Empty;
};
