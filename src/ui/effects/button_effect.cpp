#include "ui/effects/button_effect.h"

#include "engine/ui/buttons.h"
#include "ui/effects/tween_kinds.h"

REGISTER_COMPONENT(ButtonEffect)

void ButtonEffect::Enabled() { InitSourceScale(); }

bool ButtonEffect::CanPress() const {
  auto button = node->Get<Button>();
  return !button || (button->IsEnabled() && button->IsInteractable());
}

// A template can only name a component by its node and class. If both tweens are on one node, both members hold the
// first of them, and this finds the second.
UGUITweenScale* ButtonEffect::UpTweener() const {
  if (myUpTweener.get() != myDownTweener.get()) return myUpTweener.get();
  for (auto& component : myUpTweener->node->Components()) {
    auto* tween = dynamic_cast<UGUITweenScale*>(component.get());
    if (tween && tween != myDownTweener.get()) return tween;
  }
  throw std::runtime_error("ButtonEffect needs two tweens");
}

void ButtonEffect::CopyTweensFrom(const ButtonEffect& shape) {
  myDownTweener = node->Add<UGUITweenScale>();
  shape.myDownTweener->CopyTo(*myDownTweener);
  myUpTweener = node->Add<UGUITweenScale>();
  shape.UpTweener()->CopyTo(*myUpTweener);
}

void ButtonEffect::DestroyWithTweens() {
  UpTweener()->Destroy();
  myDownTweener->Destroy();
  Destroy();
}

void ButtonEffect::SetAbsScale(bool abs) {
  myAbsScale = abs;
  InitSourceScale();
}

void ButtonEffect::InitSourceScale() { mySourceScale = myAbsScale ? Vector3{1, 1, 1} : node->LocalScale(); }

void ButtonEffect::Started() {
  myUpTweener = UpTweener();
  mySourceTo = myDownTweener->to;
}

// A button has one tween for the press and one for the release. `other` is the one that may still be running.
void ButtonEffect::Play(UGUITweenScale& tween, UGUITweenScale& other, Vector3 from, Vector3 to) {
  other.SetEnabled(false);
  tween.from = from;
  tween.to = to;
  tween.SetEnabled(true);
  tween.ResetToBeginning();
  tween.PlayForward();
}

void ButtonEffect::OnPointerDown(PointerEvent&) {
  Vector3 usual = mySourceScale;
  Vector3 factor = mySourceTo;  // by which a press multiplies the scale
  Vector3 pressed{usual.x * factor.x, usual.y * factor.y, usual.z * factor.z};
  if (CanPress()) Play(*myDownTweener, *myUpTweener, usual, pressed);
}

void ButtonEffect::OnPointerUp(PointerEvent&) {
  bool isShrunk = !(node->LocalScale() == mySourceScale);  // The button may have been switched off while it was held.
  if (CanPress() || isShrunk) Play(*myUpTweener, *myDownTweener, node->LocalScale(), mySourceScale);
}

void ButtonEffect::Disabled() {
  if (myDownTweener) myDownTweener->SetEnabled(false);
  if (myUpTweener) myUpTweener->SetEnabled(false);
  node->SetLocalScale(mySourceScale);
}
