#pragma once
// Dying, playing dead, and coming back.

#include "battle/actions/status_actions.h"

class DieAction : public CharacterAction {
 public:
  ActionRecord<DieActionEntity> myDieEntity{this};

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void AwardAnger();
  void PlayDeath();
};
class FakeDieStartAction : public StatusAction {
  void StartImpl() override;
  void Release() override;
  EffectHandle myDieTriggerList;
};
class FakeDieAction : public CharacterAction {
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
class ReliveAction : public CharacterAction {
  void StartImpl() override;
};
