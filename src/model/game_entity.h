#pragma once
// Everything in a match has an entity: the base of their records.

#include "protocol/bases.h"

struct ActionEntity;

struct GameEntity : MySerializable {
  int32_t _ClassID = 0;  // class id of the entity
  int32_t Id = 0;        // entity id, unique in the match
  Vector3 _Pos;
  Quaternion _Rot;
  RECORD_BASE(GameEntity, MySerializable, _ClassID, Id, _Pos, _Rot)
};
struct ActionHandler : MySerializable {
  List<Ref<ActionEntity>> Actions = Empty;
  RECORD_BASE(ActionHandler, MySerializable, Actions)
};
struct ActionHandlerCharacter : ActionHandler {
  RECORD(ActionHandlerCharacter, ActionHandler)
};
struct ActionHandlerWeapon : ActionHandler {
  RECORD(ActionHandlerWeapon, ActionHandler)
};
