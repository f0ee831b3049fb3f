#pragma once
// Walking and turning, which the character's move agent carries out. What the player's own stick has caused is
// already under way.

#include "battle/actions/base_action.h"
#include "model/character_actions.h"

class MoveAction : public CharacterAction {
 protected:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Walk(int32_t acc, int32_t dec, float startSpd, float nSpd, const Vector3& nDir);
};
class AccMoveAction : public MoveAction {
  void StartImpl() override;
};
class SlideAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
// Leg by leg.
class NavMoveAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  bool WalkLeg(const Vector3& from, int64_t startTime);  // false for one without length
  ActionRecord<NavMoveActionEntity> myNavEntity{this};
  int32_t myIndex = 0;
};

class TurnAction : public CharacterAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<TurnActionEntity> myTurnEntity{this};
};
class RotateAction : public CharacterAction, public IRotateAction {
 public:
  float GetRotateSpeed() const override;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<RotateActionEntity> myRotateEntity{this};
};
class RestrictTurnAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<RestrictTurnActionEntity> myTurnEntity{this};
  Weak<MyGameObject> myTarget;
};
