#pragma once
// What a skill is for its caster: the action that keeps him busy. The skill itself is played by its SkillScenario.
//
// With `myRestored` an action ran already when this client received its character. At the end comes EndImpl, or
// ClearOnDestroy if the character leaves the match. EndPose() is where the server leaves him, and null if it has told
// no place.

#include "battle/actions/status_actions.h"

class SkillScenario;
struct SkillInfo;

class SkillAction : public CharacterAction, public IStopAngerAction {
 public:
  Weak<SkillScenario> mySkillScenario;  // null if the skill's scene object is gone before the action
  ActionRecord<SkillActionEntity> mySkillActionEntity{this};
  Ptr<const SkillInfo> mySkillInfo;  // null if the skill has never had a scene object
  int32_t myWeaponId = 0;            // below 1 for a skill of the character himself

  int32_t GetSkillID() const;
  bool GetStopAnger() const override;
  std::string ToString() const override;

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void PayCosts();
  void PlayVoice();
  void EndScenario(bool isBreak);
  void EndWeaponSkill(bool isBreak);
  bool IsRestarting() const;
  float myMainActionLength = 0;  // 0 once it is over
};

// A skill moves the object somewhere, as by a dash or a pull: from rest and ever faster.
class SkillTransferAction : public StatusAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override { EndImpl(/*isBreak=*/false, /*nextAction=*/nullptr); }
  bool IsArmedWeapon() const;
  ActionRecord<SkillTransferActionEntity> myTransferEntity{this};
  bool myShouldMove = false;
};

// One of the character's slots holds another skill for a while.
class TransferSkillAction : public StatusAction, public ICharacterSkillAction {
  int32_t GetSkill(int32_t index) const override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<TransferSkillActionEntity> myTransferEntity{this};
};
