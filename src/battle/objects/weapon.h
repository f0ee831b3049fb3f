#pragma once
// The object of a weapon. Its actions decide where it is; it keeps its look, size and effects in step, and answers
// what the controls ask of it. The kinds are in weapon_kinds.h.

#include "battle/objects/my_game_object.h"
#include "battle/objects/weapon_skin.h"
#include "model/weapon_entities.h"

class SkillAction;
class SkillScenario;
class VisibleJudger;

class Weapon : public LooseObject, public IBattleObject, public IAnimatorObject {
 public:
  Event<Weapon*, float> OnCd;  // seconds
  Event<> SkillStartEvent, SkillEndEvent, WeaponArmedEvent;
  Event<Weapon*, MyCharacter*, MyCharacter*> OnOwnerUpdated;      // the owner before, the owner now; each may be null
  Event<Weapon*, const List<Weak<Renderer>>&> OnRendererUpdated;  // the renderers before

  // ---- its model; each part may be missing
  Weak<Animator> myAnimator;
  List<Weak<Node>> myDefaultSkinObjs, myParticles;
  Weak<VisibleJudger> myVisibleJudger;
  Weak<Node> myFlyPart, myCatchSlot, myTrail;

  // ---- in a hand
  Text myPickBone = "Weapon_R", myArmAimPara, myAnimationPostfix;
  Vector3 myPickPosition, myPickRotation;
  int32_t myWeaponAnimIndex = 0;
  bool myRunAnim = false, myMultiJoystick = false, myContinueCastOnAttackDown = false;
  float myScaleTime = 0.5f;

  // ---- its effects
  Vector3 mySpawnScale{1, 1, 1}, mySpawnRotationSpeed{0, 60, 0}, mySpawnFloatOffset{0, 0.1f, 0};
  Weak<Node> mySpawnTrigger, myDestroyEffectPrefab, myIdleEffect, myGrassIdleEffect, myPickTriggerPrefab,
      myOwnerPickTriggerPrefab, myThrowTriggerPrefab, myFlyEndTriggerPrefab;
  bool myUseDefDestroyEffect = true, myPutdownOnDestroy = false, myUseGlobalIdleEffect = true,
       myUseGlobalGrassEffect = true;
  float myDestroyFastForwardWhenFly = 0, myRemoveIdleEffectDelayOnRemove = 0;

  Ref<WeaponEntity> myWeaponEntity() const { return myEntity.As<WeaponEntity>(); }
  Weak<MyCharacter> myOwner;  // null while nobody has it; changed by SetOwner only
  void SetOwner(Weak<MyCharacter> owner);
  bool IsArmed() const { return isArmed; }
  bool IsInSkill() const { return isInSkill; }
  Weak<SkillScenario> CurrentSkill() const { return myCurrentSkill; }
  int32_t CurrentSkinId() const;
  int32_t GetWeaponSkinEffectTrigger() const;  // effect that its skin adds to its blows; 0: none
  bool Visible() const override { return myHidingReasons == 0; }
  void SetVisible(bool shown, int32_t reason);  // a VisibleFlag

  // ---- size and place
  float myScale = 1;  // always 1: from which effects begin to scale the weapon; its size is GetScale()
  float GetScale() const;
  using MyGameObject::SetScale;
  void SetScale(float scale, bool smooth);
  void UpdateGameObjectScale(bool smooth);
  float UpdateScaleFake(float scale);  // changes only the model; returns the size that it shows
  Vector3 ToGround(const Vector3& pos, const Quaternion& rot) const;
  void Drop(const Vector3& pos, const Quaternion& rot);
  void Break(int32_t value);
  Vector3 GetServerPos() const;
  Quaternion GetServerRot() const;
  Vector3 GetPartPos() const;
  Quaternion GetPartRot() const;
  void ResetFlyPart();
  void ResetNavMask();  // opens the navigation area that the weapon closes while it lies there

  // ---- animation
  void PlayAnimation(const Text& anim, float transitionDuration);  // a share of the animation's length
  void AnimatorSetBool(const Text& param, bool value);
  void CrossFade(const Text& anim, float transitionDuration, float fastForwardTime);
  void OnRun(bool blockMove, float runBlend);
  void OnStopRun();
  virtual Text GetAnimationPostfix() const { return {}; }
  Weak<Animator> GetAnimator() const override { return myAnimator; }

  // ---- what its actions tell it
  virtual void Reset() {}
  virtual void OnThrow(BaseAction& action);
  virtual void OnFlyEnd(BaseAction& action);
  virtual void OnArmed(bool isPick);
  virtual void OnArmEnd();
  virtual void OnSpared();
  virtual void OnSpareEnd() {}
  virtual void OnCatched();
  virtual void OnCatchedEnd() {}
  virtual void OnTaken();
  virtual void OnTakenEnd() {}
  virtual void OnSkillStart(SkillAction& action);
  virtual void OnSkillEnd(SkillAction& action, bool isBreak);

  // ---- what it can do
  // Whether this kind of weapon acts when its button is pressed, when that is let go, and again after its skill was
  // broken off. IsContinuedCast answers the first for the skill that the button stands for just now.
  virtual bool HasSkillDown() const { return false; }
  virtual bool HasSkillUp() const { return true; }
  virtual bool ContinueAfterBreak() const { return false; }
  virtual bool CanDoSkill() const { return true; }  // false: the attack button throws the weapon
  virtual bool CanDoThrow() const;
  virtual int32_t GetAttackSkill() const;
  bool IsContinuedCast() const;
  bool CanRegisterContinueCast() const;
  virtual void DoCd(float cd);  // starts a cool-down of so many seconds; below 0: as long as its skill says
  void FireCd(float cd) { OnCd(this, cd); }
  virtual float GetCD() const;
  virtual float GetCDRemain() const;  // seconds of the whole cool-down while it runs, otherwise 0
  virtual bool IsInCd() const;

  virtual int32_t GetSourceFaction() const { return kNoFaction; }
  bool IsInCamera() const override;
  void DoGrassIdleEffect() override;
  void RemoveGrassIdleEffect() override;
  void FindMissingParts() override;
  void DoStart() override;
  void DoRemove(bool immediate) override;
  void Created() override;
  COMPONENT(Weapon, LooseObject, myPickBone, myArmAimPara, myAnimationPostfix, myPickPosition, myPickRotation,
            myWeaponAnimIndex, myRunAnim, myMultiJoystick, myContinueCastOnAttackDown, myScaleTime, mySpawnScale,
            mySpawnRotationSpeed, mySpawnFloatOffset, myUseDefDestroyEffect, myPutdownOnDestroy, myUseGlobalIdleEffect,
            myUseGlobalGrassEffect, myDestroyFastForwardWhenFly, myRemoveIdleEffectDelayOnRemove, Optional, myAnimator,
            myDefaultSkinObjs, myParticles, myVisibleJudger, myFlyPart, myCatchSlot, myTrail, mySpawnTrigger,
            myDestroyEffectPrefab, myIdleEffect, myGrassIdleEffect, myPickTriggerPrefab, myOwnerPickTriggerPrefab,
            myThrowTriggerPrefab, myFlyEndTriggerPrefab)

 protected:
  void MyActionAgent_OnActionStart(Node* obj, BaseAction& action) override;
  void MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) override;
  PropMap OwnerProps() const;  // properties of its owner, merged with those of its kits
  bool isInSkill = false;

 private:
  void Weapon_OnOwnerUpdated(Weapon* weapon, MyCharacter* preOwner, MyCharacter* owner);
  void ChangeSkin(int32_t currentSkinId, int32_t newSkinId);
  const WeaponSkin* FindOrBuildSkin(int32_t skinId);
  void SetGameObjectScale(float scale);
  Routine DelayUpdateGameObjectScale();
  void DoIdleEffect();
  void RemoveIdleEffect();
  void PlayDestroyEffects();

  int32_t myHidingReasons = 0;
  bool isArmed = false, myPreBlockMove = false, myRemoved = false;
  Weak<SkillScenario> myCurrentSkill;
  Map<int32_t, WeaponSkin> mySkinDict;
  Weak<Node> myChangeSkinEffect, myFlyPartSlot;
  Vector3 myFlyPartPos;
  Quaternion myFlyPartRot;
  EffectHandle myPickTrigger, myGlobalIdleEffectIns, myIdleEffectIns;
  RoutineSlot myScaleCoro;
};
