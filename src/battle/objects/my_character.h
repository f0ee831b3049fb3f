#pragma once
// The object of a hero, a robot or a monster. What it does is the work of its agents, components of the same node.

#include "battle/objects/my_game_object.h"
#include "model/character_entity.h"

class AnimationControllerBase;
class AttachAgent;
class BodyAgent;
class BoneScaler;
class CircleNode;
class EquipAgent;
class ItemAgent;
class MoveAgent;
class MyCharacterInfo;
class PickAgent;
class SoundAgent;
class VisibleJudger;
enum class GrassState : int32_t;

class MyCharacter : public ActionObject, public IBattleObject {
 public:
  using DamageDel = Event<MyCharacter*, IBattleObject*, int32_t>;  // who is hurt, the attacker or null, the damage
  DamageDel OnDamage;
  Event<MyCharacter*, int32_t> OnCure;
  Event<MyCharacter*, MyGameObject*> OnDie;  // who fell, the killer or null
  Event<MyCharacter*> OnRelive, OnWeaponFly;
  Event<GrassState> OnFadeUpdated;
  Event<> OnSkillReady;
  Event<MyCharacter*, bool> OnAIStateUpdated;
  Event<MyCharacter*, int32_t, float> OnCd;  // the character, the skill's class id, seconds
  Event<int32_t> OnSkillSelected, OnLocalShieldUpdated;
  Event<bool> OnHideAttachUI;

  void FireDamage(IBattleObject* source, int32_t hp) { OnDamage(this, source, hp); }
  void FireCure(int32_t hp) { OnCure(this, hp); }
  void FireDie(MyGameObject* killer) { OnDie(this, killer); }
  void FireRelive() { OnRelive(this); }
  void FireFadeUpdated(GrassState state) { OnFadeUpdated(state); }
  void FireWeaponFly() { OnWeaponFly(this); }
  void FireSkillReady();  // fills the character's anger as well
  void FireAIStateUpdated(bool isAI);
  void FireCd(int32_t skillId, float cd) { OnCd(this, skillId, cd); }
  void FireSkillSelected(int32_t index) { OnSkillSelected(index); }
  void FireLocalShieldUpdated(int32_t shield) { OnLocalShieldUpdated(shield); }

  Weak<MyCharacterInfo> myCharacterInfo;
  Weak<AttachAgent> myAttachAgent;  // the next agents are in character_agents.h
  Weak<EquipAgent> myEquipAgent;
  Weak<ItemAgent> myItemAgent;
  Weak<BodyAgent> myBodyAgent;
  Weak<PickAgent> myPickAgent;                          // only the player's own has one, in matches with a bag
  Weak<AnimationControllerBase> myAnimationController;  // drives the body that is shown
  Weak<MoveAgent> myMoveAgent;
  Weak<SoundAgent> mySoundAgent;
  Weak<VisibleJudger> myVisibleJudger;  // from here on each may be null
  Weak<BoneScaler> myHeadScaler;
  Weak<CircleNode> myCircleNode;
  Weak<Node> myCatchCharacterSlot, myFlyPart, myAngerSkillTrigger, myMoveProphetPrefab, myDestroyEffectPrefab;
  bool myUseDefDestroyEffect = true, myShowAttachUI = true, myShowFactionEffect = true;
  float myScaleTime = 0.5f, myTargetScale = 1, myCameraDistScale = 1;

  // Poses, by what the character does. The postfix is added to the names of animations, as in "run_box", and the index
  // is the animator's parameter "weapon".
  Text myAnimationPostfix;
  int32_t myWeaponAnimIndex = 0;
  Text myCatchCharacterAnimPostfix = "box";
  int32_t myCatchCharacterWeaponIndex = 1;
  Text myCoveredAnimPostfix = "covered";
  int32_t myCoveredWeaponIndex = 16;
  Text mySwimAnimPostfix = "swim";
  int32_t mySwimWeaponIndex = 27;
  Text myScaredAnimPostfix = "scared";
  int32_t myScaredWeaponIndex = 49;

  Ref<CharacterEntity> myCharacterEntity() const { return myEntity.As<CharacterEntity>(); }
  const CharacterInfo& Info() const;  // the record of myCharacterInfo
  float myBodyRange() const;

  // ---- place and size
  void DoSetPosition(const Vector3& pos) override;
  void SetPosition(const Vector3& pos) override;  // jumps there, together with its move object
  float GetScale() const;
  void UpdateScale();
  void SetHeadScale(float scale);

  // ---- being seen
  bool Visible() const override { return myHidingReasons == 0; }
  bool SelfVisible() const { return mySelfVisible == 0; }
  bool CNVisible() const { return myCNVisible == 0; }
  bool GetVisibleFlag(int32_t flag) const { return (myHidingReasons & flag) == 0; }
  void SetVisible(bool shown, int32_t reason);            // a VisibleFlag
  void SetSelfVisible(bool shown, int32_t reason);        // the same for the model alone; raises no event
  void SetCircleNodeVisible(bool shown, int32_t reason);  // the round shadow at his feet; a CircleNodeVisibleFlag
  void UpdateVisible();
  void HideAttachUI(const void* cookie, bool hide);
  bool IsHideAttachUI() const { return !myHideAttachUISet.empty(); }

  void DoPickWeaponTrigger();
  void EndPickWeaponTrigger();

  // ---- what it may do, as far as the client knows
  virtual void DoCd(int32_t skillId);
  float GetCdRemain(int32_t skillId) const;         // seconds
  int64_t GetLastSkillTime(int32_t skillId) const;  // ms by the servers' clock; 0 for never
  int32_t GetSkill(int32_t index) const;            // class id of the skill in this slot; -1: none
  bool CanDoSkill(int32_t skillId) const;
  bool CanDoThrow() const;
  bool CanTurn() const;
  bool CanMultiJoystick() const;
  bool HasFixedRotation() const;  // a running skill keeps him from turning

  int32_t GetFaction() const override;
  int32_t GetHp() const override;
  void SetHp(int32_t hp, ChangeHpType changeType) override;
  int32_t GetBattleProp(PropType propType) const override;
  const PropMap& GetBattlePropDict() const override;
  bool IsInCamera() const override;
  void HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) override;
  void HandleOnCure(IBattleObject* source, int32_t cureValue) override;

  bool IsAngerStopped() const override;
  void FindMissingParts() override;
  void DoStart() override;
  void DoBeforeApply() override;
  void DoApply() override;
  void DoRemove(bool immediate) override;
  void ClearListener() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(MyCharacter, ActionObject, myCircleNode, myMoveProphetPrefab, myUseDefDestroyEffect, myShowAttachUI,
            myShowFactionEffect, myScaleTime, myCameraDistScale, myAnimationPostfix, myCatchCharacterAnimPostfix,
            myCoveredAnimPostfix, mySwimAnimPostfix, myScaredAnimPostfix, myWeaponAnimIndex,
            myCatchCharacterWeaponIndex, myCoveredWeaponIndex, mySwimWeaponIndex, myScaredWeaponIndex, Optional,
            myCharacterInfo, myAttachAgent, myEquipAgent, myItemAgent, myBodyAgent, myPickAgent, myAnimationController,
            myMoveAgent, mySoundAgent, myVisibleJudger, myHeadScaler, myCatchCharacterSlot, myFlyPart,
            myAngerSkillTrigger, myDestroyEffectPrefab)

 private:
  void MyCharacterEntity_OnPropUpdated(CharacterEntity& entity);
  EffectHandle myPickWeaponTrigger;
  List<const void*> myHideAttachUISet;
  float myScaleVelocity = 0;
  // Reasons to hide the character, his model alone, and the round shadow at his feet; 0: each is seen.
  int32_t myHidingReasons = 0, mySelfVisible = 0, myCNVisible = 0;
};

// A component of a character, on its node or below it.
class CharacterPart : public Component {
 public:
  Weak<MyCharacter> myCharacter;  // the nearest above it, unless it is set
  void Created() override;
  COMPONENT(CharacterPart, Component, Optional, myCharacter)
};
