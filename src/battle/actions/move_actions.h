#pragma once
// Walking and turning, which the character's move agent carries out. What the player's own stick has caused is
// already under way.
//
// `nextAction` is the new action that takes the place of one that ends, and null if there is none. `myEndInfo` is what
// the server has told about the end, and null if it has told nothing.

#include "battle/actions/base_action.h"
#include "model/character_actions.h"

class MoveAction : public CharacterAction {
 protected:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Walk(int32_t acc, int32_t dec, float startSpd, float nSpd, const Vector3& nDir);
};

// A walk that gathers speed.
class AccMoveAction : public MoveAction {
  void StartImpl() override;
};

// The character slides on after a walk until he comes to rest.
class SlideAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};

// The character walks along a path, leg by leg.
class NavMoveAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  bool WalkLeg(const Vector3& from, int64_t startTime);
  ActionRecord<NavMoveActionEntity> myNavEntity{this};
  int32_t myIndex = 0;  // index of the point where the present leg begins
};

class TurnAction : public CharacterAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<TurnActionEntity> myTurnEntity{this};
};

// The character turns by so many degrees. His properties may change how fast he does so, even on the way.
class RotateAction : public CharacterAction, public IRotateAction {
 public:
  float GetRotateSpeed() const override;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<RotateActionEntity> myRotateEntity{this};
};

// The character keeps facing his target. Without one he turns once.
class RestrictTurnAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<RestrictTurnActionEntity> myTurnEntity{this};
  Weak<MyGameObject> myTarget;
};
