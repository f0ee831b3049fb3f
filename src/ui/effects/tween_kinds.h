#pragma once
// The properties that tweens can move, and two small components that drive a tween.

#include "ui/effects/ugui_tweener.h"

class CanvasGroup;
class Graphic;
class TextMesh;

// What all kinds share: a start and an end value. `Kind` says by Value and SetValue what it moves, and by
// Blend what lies between: a factor of 0 gives the start value, and 1 the end value.
template <class Kind, class V>
class TweenOf : public UGUITweener {
 public:
  V from{}, to{};

  void OnUpdate(float factor, bool /*isFinished*/) override { Self().SetValue(Kind::Blend(from, to, factor)); }
  void SetStartToCurrentValue() override { from = Self().Value(); }
  void SetEndToCurrentValue() override { to = Self().Value(); }
  void SetCurrentValueToStart() override { Self().SetValue(from); }
  void SetCurrentValueToEnd() override { Self().SetValue(to); }
  void CopyTo(UGUITweener& tweener) const override {
    UGUITweener::CopyTo(tweener);
    auto& other = dynamic_cast<Kind&>(tweener);
    other.from = from;
    other.to = to;
  }
  // Moves the property from its present value to `target`. With a duration of 0 it has that value at once.
  static Kind* Begin(Node& go, float duration, V target) {
    auto* tween = UGUITweener::Begin<Kind>(go, duration);
    tween->from = tween->Value();
    tween->to = target;
    if (duration <= 0) {
      tween->Sample(1, /*isFinished=*/true);
      tween->SetEnabled(false);
    }
    return tween;
  }

 private:
  Kind& Self() { return static_cast<Kind&>(*this); }
};

// Fades the canvas group on its node or below it; without one the graphic, or else the text in the world.
class UGUITweenAlpha : public TweenOf<UGUITweenAlpha, float> {
 public:
  UGUITweenAlpha() { from = to = 1; }
  float Value();
  void SetValue(float alpha);
  static float Blend(float from, float to, float factor);
  COMPONENT(UGUITweenAlpha, UGUITweener, from, to)

 private:
  float* Target();  // the opacity that the tween changes; null when there is nothing to fade
  Weak<CanvasGroup> mCanvasGroup;
  Weak<Graphic> mGraphic;
  Weak<TextMesh> mTextMesh;
};

class UGUITweenColor : public TweenOf<UGUITweenColor, Color> {
 public:
  UGUITweenColor() { to = {1, 0, 0, 1}; }
  Color Value();
  void SetValue(Color color);
  static Color Blend(Color from, Color to, float factor);
  COMPONENT(UGUITweenColor, UGUITweener, from, to)

 private:
  Weak<Graphic> mGraphic;
};

// The tween's curve may carry positions and scales beyond `from` and `to`. All other properties stop there.
class UGUITweenPosition : public TweenOf<UGUITweenPosition, Vector3> {
 public:
  bool worldSpace = false;
  Vector3 Value() const { return worldSpace ? node->Position() : node->LocalPosition(); }
  void SetValue(Vector3 place);
  static Vector3 Blend(Vector3 from, Vector3 to, float factor);
  COMPONENT(UGUITweenPosition, UGUITweener, from, to, worldSpace)
};

// The values are angles in degrees, so that the node may turn more than once.
class UGUITweenRotate : public TweenOf<UGUITweenRotate, Vector3> {
 public:
  Vector3 Value() const { return node->LocalRotation().EulerAngles(); }
  void SetValue(Vector3 angles);
  static Vector3 Blend(Vector3 from, Vector3 to, float factor);
  COMPONENT(UGUITweenRotate, UGUITweener, from, to)
};

class UGUITweenScale : public TweenOf<UGUITweenScale, Vector3> {
 public:
  UGUITweenScale() { from = to = {1, 1, 1}; }
  Vector3 Value() const { return node->LocalScale(); }
  void SetValue(Vector3 scale);
  static Vector3 Blend(Vector3 from, Vector3 to, float factor);
  COMPONENT(UGUITweenScale, UGUITweener, from, to)
};

// Shows or hides a node half-way.
class UGUITweenActive : public TweenOf<UGUITweenActive, bool> {
 public:
  Weak<Node> obj;  // without it the node of the tween itself
  bool Value() const { return Obj().IsActiveSelf(); }
  void SetValue(bool active);
  static bool Blend(bool from, bool to, float factor);
  COMPONENT(UGUITweenActive, UGUITweener, from, to, Optional, obj)

 private:
  Node& Obj() const { return obj ? *obj : *node; }
};

// Plays a tween for a while, then puts it back to its start.
class UGUITweenController : public Component {
 public:
  void BeginPlay();
  void EndPlay();
  void Disabled() override;
  COMPONENT(UGUITweenController, Component, myTweener, myPlayTime)

 private:
  Weak<UGUITweener> myTweener;
  float myPlayTime = 0;  // seconds; 0 plays without end
};

// While a node is hidden, the delay of its tween stands still. It goes on when the node is shown again.
class SetTweenerDelay : public Component {
 public:
  void Enabled() override;
  void Disabled() override;
  COMPONENT(SetTweenerDelay, Component, Optional, myTweener)

 private:
  Weak<UGUITweener> myTweener;
  double myEnableTime = 0;  // when the node was shown, by the tween's clock
};
