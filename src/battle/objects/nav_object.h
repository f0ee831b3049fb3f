#pragma once
// Two walkers beside the move agent.

#include "core/event.h"
#include "engine/node.h"

class BaseAction;
class CharacterController;
class MyCharacter;
class NavAgent;
struct CharacterEntity;

// Is pushed over the navigation mesh, for things that drift.
class NavObject : public Component {
 public:
  Weak<NavAgent> myNavAgent;  // that of its node, unless it is set
  float NavHeight = 0;
  void Reset(const Vector3& pos, uint32_t mask);
  void Move(const Vector3& dir);
  void Created() override;
  COMPONENT(NavObject, Component, NavHeight, Optional, myNavAgent)
};

// A ghost that walks ahead of a character against the level's colliders, and is back whenever that can't move.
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
  void GoBack();
  Weak<CharacterController> myCharacterController;
  Weak<MyCharacter> myCharacter;
  Vector3 myMoveDir;
  float myMoveDist = 0, mySpeed = 0;
  int32_t myRestrictCount = 0;  // running actions that forbid moves
};
