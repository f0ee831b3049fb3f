#pragma once
#include "engine/node.h"
#include "engine/ui/touch_cover.h"

class Button;
class UGUITweenScale;

// Shrinks a button while it is pressed. On a template its tweens may be two of one node.
class ButtonEffect : public Component, public IPressHandler, public ShowsPress {
 public:
  void SetAbsScale(bool abs);
  void InitSourceScale();
  void CopyTweensFrom(const ButtonEffect& shape);  // copies its tweens to the own node
  void DestroyWithTweens();

  void Started() override;
  void Enabled() override;
  void Disabled() override;
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  COMPONENT(ButtonEffect, Component, myDownTweener, myUpTweener, myAbsScale)

 private:
  bool CanPress() const;
  // The tween for the release. Where a template names the same one for press and release, it is the node's second
  // tween.
  UGUITweenScale* UpTweener() const;
  void Play(UGUITweenScale& tween, UGUITweenScale& other, Vector3 from, Vector3 to);
  Weak<UGUITweenScale> myDownTweener, myUpTweener;
  bool myAbsScale = false;  // A released button returns to a scale of 1, not to that of its template.
  Vector3 mySourceScale{1, 1, 1};
  Vector3 mySourceTo{1, 1, 1};  // while pressed, as a part of mySourceScale
};
