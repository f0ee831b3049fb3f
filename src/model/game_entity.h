#pragma once
// Everything in a match has an entity: the base of their records.

#include "core/event.h"
#include "model/action_entity.h"
#include "model/entity_info.h"
#include "protocol/message_bases.h"

struct Game;
class SceneObject;

// The way from an entity to its match, which may be gone before it.
struct GamePointer : RefCounted {
  ::Game* game = nullptr;
};

struct GameEntity : MySerializable {
  int32_t _ClassID = 0;  // class id of the entity
  int32_t Id = 0;        // entity id, unique in the match
  // In world units; SetPos checks it.
  Vector3 _Pos;
  Quaternion _Rot;
  RECORD_BASE(GameEntity, MySerializable, _ClassID, Id, _Pos, _Rot)

  Ptr<const EntityInfo> Info() const;  // none for a class that the configuration lacks
  Ptr<::Game> Game() const;            // none outside of a match
  void SetGame(Ref<GamePointer> game) { myGame = std::move(game); }

  // A place that can't be is logged and leaves the old one.
  const Vector3& Pos() const { return _Pos; }
  void SetPos(const Vector3& pos);
  const Quaternion& Rot() const { return _Rot; }
  void SetRot(const Quaternion& rot);
  int32_t Grid() const { return myGrid; }  // its cell of the grid terrain, -1 for none
  void SetGrid(int32_t grid);

  // Puts its state onto its scene object, once that is there.
  virtual void Apply();
  virtual void ClearListener();

  // The object that shows it; none without a scene.
  Ptr<SceneObject> GameObject;
  template <class T>
  Ptr<T> ObjectAs() const {
    return GameObject ? dynamic_cast<T*>(GameObject.get()) : nullptr;
  }

  Event<GameEntity&> OnPosUpdated;                            // SetPos has set a new position
  Event<GameEntity&> OnRotUpdated;                            // SetRot has set a new rotation
  Event<GameEntity&> OnScaleUpdated;                          // only scripts raise and hear it
  Event<GameEntity&, int32_t, int32_t> OnTerrainGridUpdated;  // the old cell, the new one

 protected:
  template <class T>
  Ptr<const T> InfoAs() const {
    return dynamic_cast<const T*>(Info().get());
  }
  int64_t ToAbsoluteTime(int32_t relativeTime) const;  // ms

 private:
  Ref<GamePointer> myGame;
  int32_t myGrid = -1;
};

struct ActionHandler : MySerializable {
  List<Ref<ActionEntity>> Actions = Empty;  // the running ones, the oldest first
  RECORD_BASE(ActionHandler, MySerializable, Actions)

  Ptr<GameEntity> Entity;  // that runs them
  HandlerPointer::Anchor Anchor;

  bool IsCurrentActionType(MyActionType type) const;  // Idle: there is none
  bool IsCurrentIdle() const { return Actions.empty(); }
  Ref<ActionEntity> GetActionByType(MyActionType type) const;  // the oldest, or none

  // For whoever runs them.
  void Add(const Ref<ActionEntity>& action);
  bool Remove(const Ref<ActionEntity>& action) { return Actions.Remove(action); }  // that very one
  Ref<ActionEntity> Remove(int32_t cookie);  // the oldest with it; none when there is none
};
struct ActionHandlerCharacter : ActionHandler {
  RECORD(ActionHandlerCharacter, ActionHandler)
};
struct ActionHandlerWeapon : ActionHandler {
  RECORD(ActionHandlerWeapon, ActionHandler)
};

// An entity that runs actions.
struct IActionHandleEntity {
  Ref<::ActionHandler> ActionHandler;
  const Ref<::ActionHandler>& GetActionHandler() const { return ActionHandler; }

  ~IActionHandleEntity();

 protected:
  void PlayActions(GameEntity& self);  // lets its scene object run what the handler lists
};
