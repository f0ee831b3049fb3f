#include "ui/effects/ugui_tweener.h"

#include <numbers>

#include "engine/frame_time.h"

REGISTER_COMPONENT(UGUITweener)

static constexpr float kPi = std::numbers::pi_v<float>;

// Leads from 0 to 1 as a ball falls: it bounces back three times, each time less far. `val` is the time, from 0 to 1.
static float BounceLogic(float val) {
  // Each arc has its turning point at the time `middle`, where the value is `lowest`.
  auto arc = [val](float middle, float lowest) { return 7.5625f * (val - middle) * (val - middle) + lowest; };
  if (val < 0.363636f) return arc(0, 0);
  if (val < 0.727272f) return arc(0.545454f, 0.75f);
  if (val < 0.90909f) return arc(0.818181f, 0.9375f);
  return arc(0.9545454f, 0.984375f);
}

// Where a tween is at the share `v` of its time, both from 0 to 1. With `steep` the curve is stronger.
static float Ease(TweenMethod method, bool steep, float v) {
  switch (method) {
    case TweenMethod::Linear:
      return v;
    case TweenMethod::EaseIn:
      v = 1 - std::sin(kPi / 2 * (1 - v));
      return steep ? v * v : v;
    case TweenMethod::EaseOut:
      v = std::sin(kPi / 2 * v);
      return steep ? 1 - (1 - v) * (1 - v) : v;
    case TweenMethod::EaseInOut: {
      v -= std::sin(2 * kPi * v) / (2 * kPi);
      if (!steep) return v;
      float fromMiddle = 2 * v - 1;  // -1 at the start, 1 at the end
      float left = 1 - std::abs(fromMiddle);
      return std::copysign(1 - left * left, fromMiddle) * 0.5f + 0.5f;
    }
    case TweenMethod::BounceIn:
      return BounceLogic(v);
    case TweenMethod::BounceOut:
      return 1 - BounceLogic(1 - v);
  }
  return v;
}

void UGUITweener::PlayForward() { Play(/*forward=*/true); }
void UGUITweener::PlayReverse() { Play(/*forward=*/false); }
void UGUITweener::ResetToStart() { Reset(/*factor=*/0); }
void UGUITweener::ResetToEnd() { Reset(/*factor=*/1); }
void UGUITweener::Created() {
  if (!autoPlay) SetEnabled(false);
}
void UGUITweener::Started() { Step(); }
void UGUITweener::EachFrame() { Step(); }
void UGUITweener::Disabled() { SetStarted(false); }

// Shows what belongs to this factor. The method eases it first, and then the curve of the template, if there is one.
void UGUITweener::Sample(float factor, bool isFinished) {
  OnUpdate(animationCurve.Evaluate(Ease(method, steeperCurves, std::clamp(factor, 0.f, 1.f))), isFinished);
}

// ---- playing

double UGUITweener::Now() const { return ignoreTimeScale ? FrameTime::realNow : FrameTime::now; }

void UGUITweener::SetStarted(bool started) {
  bool hasChanged = mStarted != started;
  mStarted = started;
  if (!hasChanged || style != TweenStyle::Once) return;  // Tweens that repeat aren't announced.
  if (started)
    OnTweenStart(*this);
  else
    OnTweenEnd(*this);
}

void UGUITweener::SetTweenFactor(float factor) { mFactor = std::clamp(factor, 0.f, 1.f); }

// By how much the factor changes in a second. When the duration has been changed, this reckons it anew. The tween then
// runs forward, also if it ran in reverse before.
float UGUITweener::amountPerDelta() {
  if (mDuration != duration) {
    mDuration = duration;
    mAmountPerDelta = duration > 0 ? 1 / duration : 1000;  // 1000 is so fast that it ends with the next step.
  }
  return mAmountPerDelta;
}

void UGUITweener::Play(bool forward) {
  mAmountPerDelta = std::abs(amountPerDelta()) * (forward ? 1 : -1);  // below 0 the tween runs in reverse
  SetEnabled(true);
  Step();  // The first step is seen in this frame already.
}

// Plays on in the other direction.
void UGUITweener::Toggle() {
  // At its start a tween can only go forward.
  mAmountPerDelta = mFactor > 0 ? -amountPerDelta() : std::abs(amountPerDelta());
  SetEnabled(true);
}

void UGUITweener::ResetToBeginning() { Reset(mAmountPerDelta < 0 ? 1 : 0); }

void UGUITweener::Reset(float factor) {
  SetStarted(false);  // The next step begins with the delay again.
  mFactor = factor;
  Sample(factor, /*isFinished=*/false);
}

// Moves the tween on by one frame, once its delay is over.
void UGUITweener::Step() {
  if (!mStarted) {
    SetStarted(true);
    mStartTime = Now() + delay;
  }
  if (Now() < mStartTime) return;
  // After a pause of the app, real time counts for a second at most.
  mFactor += amountPerDelta() * (ignoreTimeScale ? std::clamp(FrameTime::realDelta, 0.f, 1.f) : FrameTime::delta);
  if (style == TweenStyle::Loop) {  // begins anew at its end; in reverse it stays at its start value
    if (mFactor > 1) mFactor -= std::floor(mFactor);
  } else if (style == TweenStyle::PingPong) {
    if (mFactor > 1 || mFactor < 0) {  // It turns round, and goes back by as much as it has gone too far.
      float beyond = std::abs(mFactor) - std::floor(std::abs(mFactor));
      mFactor = mFactor > 1 ? 1 - beyond : beyond;
      mAmountPerDelta = -mAmountPerDelta;
    }
  } else if (duration == 0 || mFactor > 1 || mFactor < 0) {  // played once, and at its end
    return Finish();
  }
  Sample(mFactor, /*isFinished=*/false);
}

void UGUITweener::Finish() {
  mFactor = std::clamp(mFactor, 0.f, 1.f);
  Sample(mFactor, /*isFinished=*/true);
  // It ends here, unless what it has just shown has turned it round.
  if (duration == 0 || (mFactor == 1 && mAmountPerDelta > 0) || (mFactor == 0 && mAmountPerDelta < 0)) {
    SetEnabled(false);
    SetStarted(false);  // Disabled does this, too, but isn't called if the node is hidden.
  }
  auto before = std::exchange(current, Weak<UGUITweener>(this));  // a listener may finish another one
  onFinished();
  if (eventReceiver && !callWhenFinished.empty())
    Guard([&] { eventReceiver->Send(callWhenFinished, static_cast<UGUITweener*>(this)); });
  current = before;
}

// Makes a tween ready to run once, also one that was used before. Its curve and its message are reset. All else stays
// as its owner has set it, such as the method, the delay and the listeners of onFinished.
void UGUITweener::Prepare(float time) {
  SetStarted(false);
  duration = time;
  mFactor = 0;
  mAmountPerDelta = std::abs(mAmountPerDelta);  // forward again; amountPerDelta() sees to the new duration
  style = TweenStyle::Once;
  animationCurve = {};
  eventReceiver = nullptr;
  callWhenFinished = {};
  SetEnabled(true);
}

void UGUITweener::CopyTo(UGUITweener& tweener) const {
  tweener.SetEnabled(IsEnabled() && autoPlay);  // otherwise the copy waits for Play
  tweener.delay = delay;
  tweener.duration = duration;
  tweener.animationCurve = animationCurve;
  tweener.ignoreTimeScale = ignoreTimeScale;
  tweener.style = style;
}
