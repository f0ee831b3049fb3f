#pragma once
// Aiming a weapon whose shots land on a chosen point: the stick moves that point, and the camera looks at it.

#include "battle/triggers/effect_handle.h"
#include "battle_ui/hud/game_ui_base.h"
#include "core/containers.h"
#include "core/vector.h"

class Animator;
class BaseAction;
class DownUpButton;
class Picture;
class WeaponAim;
struct PointerEvent;

// The cool-down on the button that fires.
class AimCdImage : public Component {
 public:
  void Init(WeaponAim& weapon);
  void UpdateVisible();
  void EachFrame() override;
  void Disabled() override;
  COMPONENT(AimCdImage, Component, myCdImage, myAnimator, myCdAnim, myReadyAnim, Optional, myAttackEffectPrefab)

 private:
  void OnAimSkillResponse(int32_t err);
  Weak<Picture> myCdImage;
  Weak<Animator> myAnimator;
  Text myCdAnim = "cd", myReadyAnim = "ready";
  Weak<Node> myAttackEffectPrefab;
  EffectHandle myEffect;
  Weak<WeaponAim> myWeapon;
  float myCd = 0;            // seconds of the cool-down; 0: the weapon is ready
  bool myCurrentCd = false;  // the cool-down was running in the last frame
  Subscriptions mySubscriptions;
};

// The aiming itself. Its node lies within the group of buttons that are shown meanwhile: hiding that group ends it.
class AimHandler : public Component {
 public:
  MulAction<PointerEvent&> OnAimBtnAttackDown, OnAimBtnAttackUp, OnAimExitUp;
  void Init(WeaponAim* weapon);  // begins to aim; null only ends it

  static constexpr LateStep kLateStep = LateStep::Aim;
  void Created() override;
  void LateFrame() override;
  void Disabled() override;
  void Destroyed() override;
  COMPONENT(AimHandler, Component, myAimCenter, myEffectRangeNearPrefab, myEffectRangeFarPrefab, myEffectRangeOffset,
            myEffectTargetPrefab, myAimBtnAttack, myAimBtnExit, myDamageAnimators, myAimCdImage, myDamageAnimation,
            myOutOfRangeEffect, myOutOfRangeAnimator, myOutOfRangeAnimation)

 private:
  void UpdateRanges();
  void UpdateAimPos();
  void UpdateRings();
  void OnScaleUpdate();
  void MarkTarget(BaseAction& action);

  Weak<Node> myAimCenter, myEffectRangeNearPrefab, myEffectRangeFarPrefab, myEffectTargetPrefab, myOutOfRangeEffect;
  Vector3 myEffectRangeOffset;
  Weak<DownUpButton> myAimBtnAttack, myAimBtnExit;
  List<Weak<Animator>> myDamageAnimators;
  Weak<AimCdImage> myAimCdImage;
  Weak<Animator> myOutOfRangeAnimator;
  Text myDamageAnimation = "damage", myOutOfRangeAnimation = "outofrange";
  float mySpeed = 0;                     // speed of the chosen point, in units of the world a second
  float myMinRange = 0, myMaxRange = 0;  // how near and how far the weapon shoots
  Vector3 myDir;                         // where the stick is pushed; all 0 while it rests
  Weak<WeaponAim> myWeapon;
  Weak<Node> myEffectRangeNear, myEffectRangeFar;
  bool myAiming = false, myOutOfRange = false;
  Subscriptions mySubscriptions;
};
