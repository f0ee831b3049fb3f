#pragma once
// Drives the animator of one body of a character: it is told what happens, and chooses states and parameters.

#include "battle/objects/my_character.h"

class AnimationControllerBase : public CharacterPart {
 public:
  static constexpr float DEF_TRANSITION_TIME = 0.15f;
  float myStandardRunSpeed = 2;          // world units per second at which the run's animation plays at its own pace
  float myExplosiveDieLocalPercent = 0;  // chance of the explosive death when nothing explodes, as a share
  Weak<Animator> myAnimator;             // the first below it, unless it is set
  List<Text> myParamBool;                // absent: all parameters that the next two lists leave
  List<Text> myParamInt = {"weapon", "turn_dir"}, myParamFloat = {"run_blend"};
  Text myAnimPostfix;  // pose that an effect imposes: what is added to the names of animations
  int32_t myAnimIndex = 0;

  // ---- when the character changes its body
  virtual void ResetAnimation() {}
  void UpdateController(AnimationControllerBase& preAnimationController);
  virtual void UpdateControllerImpl(AnimationControllerBase& /*preAnimationController*/) {}
  void ResetParameters();

  // ---- poses
  virtual void UpdateWeaponPostfix() {}
  void UpdateAnimatorState(const Text& postfix, int32_t index);
  void ResetAnimatorState();
  virtual Text AnimName(const Text& animName) const { return animName; }

  virtual bool GetParamBool(const Text& param) const;
  virtual void SetParamBool(const Text& param, bool value);
  virtual int32_t GetParamInteger(const Text& param) const;
  virtual void SetParamInteger(const Text& param, int32_t value);
  virtual float GetParamFloat(const Text& param) const;
  virtual void SetParamFloat(const Text& param, float value);
  // Leaves a loop alone that plays already, and passes over what the animator lacks. Seconds; below 0 the default.
  virtual void CrossFade(const Text& animName, float transitionDuration = DEF_TRANSITION_TIME, int32_t layer = 0,
                         float fastForwardTime = 0);

  virtual void OnFall() {}
  virtual void OnFallEnd() {}
  virtual void OnDamage() {}
  virtual void OnGun() {}
  virtual void OnCatch() {}
  virtual void OnCatched(const Text& /*postfix*/ = {}) {}  // A weapon that catches him may have a pose of its own.
  virtual void OnCatchedEnd() {}
  virtual void OnCovered() {}
  virtual void OnCoverEnd() {}
  virtual void OnDie(const Vector3& /*dir*/, bool /*isExplosive*/) {}
  virtual void OnRelive() {}
  virtual void OnRun(const Vector3& moveDir, const Vector3& turnDir, float speed);
  virtual void OnStop();
  virtual void OnSwim() {}
  virtual void OnSwimEnd() {}
  virtual void OnScared() {}
  virtual void OnScaredEnd() {}
  virtual void OnThrow(const Text& /*throwAnim*/, int32_t /*layer*/) {}
  virtual void OnPick() {}
  virtual void OnSwitch() {}

  void Created() override;
  COMPONENT(AnimationControllerBase, CharacterPart, myStandardRunSpeed, myExplosiveDieLocalPercent, myParamBool,
            myParamInt, myParamFloat, Optional, myAnimator)

 protected:
  enum class Kind { Bool, Integer, Float };
  virtual bool HasParam(const Text& param, Kind kind) const;

 private:
  float GetParam(const Text& param, Kind kind) const;
  void SetParam(const Text& param, Kind kind, float value);
};
