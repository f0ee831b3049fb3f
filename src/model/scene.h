#pragma once
// What the records of a match ask of the scene that shows them. The client's scene objects and their registry
// implement it; without a scene the same rules run unseen.
//
//   if (auto* weapon = entity.ObjectAs<Weapon>()) weapon->PlayBroken();  // the object, where it is of that class

#include "core/containers.h"
#include "core/ref.h"
#include "core/vector.h"

struct ActionEntity;
struct ActionHandler;
struct GameEntity;

// The object that shows one entity. Each kind overrides what it can do and takes no notice of the rest.
class SceneObject {
 public:
  SceneObject() = default;
  SceneObject(const SceneObject&) = delete;
  virtual ~SceneObject() { SetEntity(nullptr); }

  Ref<GameEntity> myEntity;
  // The entity then knows this object, too. With null, this object and its last entity part.
  void SetEntity(const Ref<GameEntity>& entity);

  void Start() {
    if (!myStarted) {
      myStarted = true;
      DoStart();
    }
  }

  virtual int32_t ClassId() const = 0;  // as it was placed or created
  virtual void DoStart() {}             // once, when it has its entity
  virtual void SetPosition(const Vector3& pos) = 0;
  virtual void SetRotation(const Quaternion& rot) = 0;
  virtual void SetScale(float scale) = 0;
  virtual void PlayAppear() {}  // when it joins a running match

  // ---- whatever runs actions
  virtual void PlayActions(const Ref<ActionHandler>&) {}  // instead of all that it runs now
  virtual void DoAction(const Ref<ActionEntity>&) {}
  virtual bool IsAngerStopped() const { return false; }  // by one of them

  // ---- characters
  virtual void DoBeforeApply() {}  // around the taking over of actions and properties
  virtual void DoApply() {}

  // ---- skills, toys, stores, accessories and items
  virtual void SetSource(SceneObject*) {}
  virtual void PlayToyAppear() {}
  virtual void MoveBulletEffects(const Vector3&) {}
  virtual void ShowGoods() {}
  virtual void DoWear(SceneObject* /*wearer*/) {}  // null: nobody wears the accessory
  virtual void Touch(SceneObject& /*character*/) {}

  // ---- weapons
  virtual void SetBullet(int32_t /*clip*/, int32_t /*bullet*/) {}
  virtual void UpdateEnegy(int32_t) {}

 private:
  bool myStarted = false;
};

// The objects of the running match by entity id. The current scene is the one that called MakeCurrent last.
class MatchScene {
 public:
  MatchScene() = default;
  MatchScene(const MatchScene&) = delete;
  virtual ~MatchScene() { Resign(); }
  void MakeCurrent() { ourCurrent = this; }
  void Resign() {
    if (ourCurrent == this) ourCurrent = nullptr;
  }
  static MatchScene* Current() { return ourCurrent; }
  static SceneObject* Find(int32_t entityId) { return ourCurrent ? ourCurrent->GetObject(entityId) : nullptr; }

  virtual SceneObject* GetObject(int32_t entityId) const = 0;
  virtual List<int32_t> IDList() const = 0;
  // Makes the object of an entity, with its assets loaded, and starts it. Null when its class has no template.
  virtual SceneObject* InstantiateGameObject(GameEntity& entity) = 0;
  virtual void DestroyGameObject(int32_t entityId, bool immediate) = 0;  // or after the object's own delay

  virtual void SetPickable(int32_t /*entityId*/, bool) {}  // into the bag of the player's own character

 private:
  static inline MatchScene* ourCurrent = nullptr;
};
