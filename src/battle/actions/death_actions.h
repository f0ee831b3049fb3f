#pragma once
// Dying, playing dead, and coming back.
//
// At its end an action gets EndImpl, or ClearOnDestroy if its character leaves the match, and then Release. With
// `myRestored` it ran already when this client received the character, with all that the start gives.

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

// The character falls as if he died. The effect that the record names lets him get up when this ends.
class FakeDieStartAction : public StatusAction {
  void StartImpl() override;
  void Release() override;
  EffectHandle myDieTriggerList;
};

// The character gets up from his feigned death. He has health again when this ends.
class FakeDieAction : public CharacterAction {
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
// The object lives again, with the health that the record tells. Ends at once.
class ReliveAction : public CharacterAction {
  void StartImpl() override;
};
