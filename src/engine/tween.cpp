#include "engine/tween.h"

#include "engine/frame_time.h"

Routine Tween::ZeroToOne(float seconds, Easing easing, std::function<void(float)> step) {
  for (float passed = 0; passed < seconds; passed += FrameTime::delta) {
    float part = passed / seconds;
    // The quick curve comes within a thousandth of 1, which the last step sets.
    step(easing == Easing::OutExpo ? 1 - std::exp2(-10 * part) : part);
    co_await NextFrame();
  }
  step(1);
}
