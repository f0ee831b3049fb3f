#pragma once
// Tweens move one property of their node from a start to an end value. Templates carry them with their
// settings, and screens play them:
//
//   myTween->ResetToBeginning();
//   myTween->PlayForward();
//   myTween->SetOnFinished(this, &Panel::HideHandler);  // in place of all earlier ones
//
// How far a tween has come is its factor: 0 at the start value, 1 at the end value. The kinds are in
// ui/effects/tween_kinds.h.

#include "core/containers.h"
#include "core/event.h"
#include "engine/curve.h"
#include "engine/node.h"

// How the speed changes on the way. BounceIn bounces at the end, as a ball that falls, and BounceOut at the start.
ENUM(TweenMethod, Linear, EaseIn, EaseOut, EaseInOut, BounceIn, BounceOut)
ENUM(TweenStyle, Once, Loop, PingPong)
struct AnimationOrTween {
  enum Direction { Reverse = -1, Toggle, Forward };
};

class UGUITweener : public Component {
 public:
  TweenMethod method = TweenMethod::Linear;
  TweenStyle style = TweenStyle::Once;
  AnimationCurve animationCurve;  // applied after the method; may leave 0..1
  bool ignoreTimeScale = true;    // real time
  float delay = 0;                // after each start
  float duration = 1;
  bool steeperCurves = false;  // EaseIn, EaseOut and EaseInOut change the speed more
  bool autoPlay = true;        // plays when its node appears; otherwise it waits for Play
  int32_t tweenGroup = 0;      // tells several tweens of a node apart; `Begin` uses one of group 0 again

  // A tween that is played once and has come to its end tells these, then sends the message.
  MulAction<> onFinished;
  Weak<Node> eventReceiver;
  Text callWhenFinished;
  static inline Weak<UGUITweener> current;                         // the one whose onFinished is running
  static inline MulAction<UGUITweener&> OnTweenStart, OnTweenEnd;  // Only tweens that are played once raise these.

  void Play(bool forward = true);
  void PlayForward();
  void PlayReverse();
  void Toggle();            // turns round
  void ResetToBeginning();  // to its start value, or to its end value while it plays in reverse
  void ResetToStart();
  void ResetToEnd();
  void Sample(float factor, bool isFinished);
  template <class T, class F>
  void SetOnFinished(T* owner, F step) {
    onFinished.Clear();
    onFinished.Add(owner, std::move(step));
  }

  float tweenFactor() const { return mFactor; }
  void SetTweenFactor(float factor);  // shown with the next step
  float amountPerDelta();             // change of the factor a second; below 0 in reverse
  AnimationOrTween::Direction direction() const {
    return mAmountPerDelta < 0 ? AnimationOrTween::Reverse : AnimationOrTween::Forward;
  }
  double Now() const;  // seconds of the clock that it follows; see ignoreTimeScale

  virtual void OnUpdate(float /*factor*/, bool /*isFinished*/) {}  // shows the value for this factor, eased already
  virtual void SetStartToCurrentValue() {}
  virtual void SetEndToCurrentValue() {}
  virtual void SetCurrentValueToStart() {}
  virtual void SetCurrentValueToEnd() {}
  // Gives its settings to a tween of the same kind. That one keeps its method, its group and its listeners.
  virtual void CopyTo(UGUITweener& tweener) const;

  // The tween of kind T on the node, a new one if need be, ready to run once.
  template <class T>
  static T* Begin(Node& go, float duration) {
    T* tween = nullptr;
    for (auto& component : go.Components()) {
      auto* present = dynamic_cast<T*>(component.get());
      // A tween with a group other than 0 belongs to whoever has given it that number.
      if (!present || present->tweenGroup != 0) continue;
      tween = present;
      break;
    }
    if (!tween) tween = go.Add<T>();
    tween->Prepare(duration);
    return tween;
  }

  void Created() override;
  void Started() override;
  void EachFrame() override;
  void Disabled() override;
  COMPONENT(UGUITweener, Component, method, style, animationCurve, ignoreTimeScale, delay, duration, steeperCurves,
            autoPlay, tweenGroup, callWhenFinished, Optional, eventReceiver)

 private:
  void Step();
  void Finish();
  void Reset(float factor);
  void Prepare(float time);
  void SetStarted(bool started);
  bool mStarted = false;  // The tween plays, or waits for the end of its delay.
  double mStartTime = 0;
  float mDuration = 0;           // the duration for which mAmountPerDelta was reckoned
  float mAmountPerDelta = 1000;  // by how much the factor changes in a second; below 0 in reverse
  float mFactor = 0;             // before the easing
};
