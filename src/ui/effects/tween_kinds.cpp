#include "ui/effects/tween_kinds.h"

#include "engine/renderer.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"

REGISTER_COMPONENT(UGUITweenAlpha)
REGISTER_COMPONENT(UGUITweenColor)
REGISTER_COMPONENT(UGUITweenPosition)
REGISTER_COMPONENT(UGUITweenRotate)
REGISTER_COMPONENT(UGUITweenScale)
REGISTER_COMPONENT(UGUITweenActive)
REGISTER_COMPONENT(UGUITweenController)
REGISTER_COMPONENT(SetTweenerDelay)

// The part that the tween changes: the first one on its node or below it. It is looked for again once it is gone.
template <class T>
static T* Find(const Node& node, Weak<T>& known) {
  if (!known) known = node.GetBelow<T>();
  return known.get();
}

// The tween's curve can lead beyond its start and its end. Then `factor` is below 0 or above 1. An opacity or a colour
// stops at both ends, while a place or a size goes on.
float UGUITweenAlpha::Blend(float from, float to, float factor) {
  return from + (to - from) * std::clamp(factor, 0.f, 1.f);
}

float* UGUITweenAlpha::Target() {
  if (auto* group = Find(*node, mCanvasGroup)) return &group->alpha;
  if (auto* graphic = Find(*node, mGraphic)) return &graphic->color.a;
  auto* text = Find(*node, mTextMesh);
  return text ? &text->color.a : nullptr;
}

float UGUITweenAlpha::Value() {
  auto* alpha = Target();
  return alpha ? *alpha : 0;
}

void UGUITweenAlpha::SetValue(float alpha) {
  if (auto* target = Target()) *target = alpha;
}

Color UGUITweenColor::Blend(Color from, Color to, float factor) {
  return Color::Lerp(from, to, std::clamp(factor, 0.f, 1.f));
}

Color UGUITweenColor::Value() {
  auto* graphic = Find(*node, mGraphic);
  return graphic ? graphic->color : Color();
}

void UGUITweenColor::SetValue(Color color) {
  if (auto* graphic = Find(*node, mGraphic)) graphic->color = color;
}

void UGUITweenPosition::SetValue(Vector3 place) {
  if (worldSpace)
    node->SetPosition(place);
  else
    node->SetLocalPosition(place);
}
Vector3 UGUITweenPosition::Blend(Vector3 from, Vector3 to, float factor) { return from * (1 - factor) + to * factor; }

void UGUITweenRotate::SetValue(Vector3 angles) { node->SetLocalRotation(Quaternion::Euler(angles)); }
Vector3 UGUITweenRotate::Blend(Vector3 from, Vector3 to, float factor) { return Vector3::Lerp(from, to, factor); }

void UGUITweenScale::SetValue(Vector3 scale) { node->SetLocalScale(scale); }
Vector3 UGUITweenScale::Blend(Vector3 from, Vector3 to, float factor) {
  return UGUITweenPosition::Blend(from, to, factor);
}

void UGUITweenActive::SetValue(bool active) { Obj().SetActive(active); }
bool UGUITweenActive::Blend(bool from, bool to, float factor) { return factor >= 0.5f ? to : from; }

void UGUITweenController::BeginPlay() {
  myTweener->SetEnabled(true);
  myTweener->ResetToStart();
  myTweener->PlayForward();
  if (myPlayTime <= 0) return;
  StopRoutines();  // An earlier call may still wait for its end.
  After(myPlayTime, [this] { EndPlay(); });
}

void UGUITweenController::EndPlay() {
  myTweener->SetEnabled(false);
  myTweener->ResetToStart();
}

void UGUITweenController::Disabled() {
  if (myTweener) EndPlay();
}

void SetTweenerDelay::Enabled() {
  if (!myTweener) myTweener = node->Get<UGUITweener>();
  if (myTweener) myEnableTime = myTweener->Now();
}

void SetTweenerDelay::Disabled() {
  if (!myTweener) return;
  // The tween waits for its whole delay again when the node is shown again. What has passed of it is taken off here.
  double shown = myTweener->Now() - myEnableTime;
  myTweener->delay = std::max(0.f, myTweener->delay - static_cast<float>(shown));
}
