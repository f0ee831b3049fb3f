#pragma once

#include "core/event.h"
#include "engine/node.h"

class BaseAction;
class CharacterController;
class MyCharacter;
struct CharacterEntity;

// A ghost that walks ahead of a character against the level's colliders, to show where he will come to. It is back with
// him whenever he can't move. Only scripts use it.
class MoveProphet : public Component {
 public:
  bool myMoving = false;
  void Init(MyCharacter* character);
  void Move(const Vector3& dir, float dist, float speed);
  void Stop();
  void SetSpeed(float speed);
  void DoMove(Vector3 dir, bool onGround);
  void EachFrame() override;
  COMPONENT(MoveProphet, Component, myCharacterController)

 private:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action);
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak);
  void MyCharacterEntity_OnPropUpdated(CharacterEntity& entity);
  void ReturnToCharacter();
  Weak<CharacterController> myCharacterController;
  Weak<MyCharacter> myCharacter;
  Vector3 myMoveDir;
  float myMoveDist = 0, mySpeed = 0;
  Set<int32_t> myRestrictingActions = Empty;  // cookies of running actions that forbid moves
};
