#include "engine/tween.h"

#include "engine/frame_time.h"

Routine Tween::ZeroToOne(float seconds, Easing easing, std::function<void(float)> step) {
  for (float gone = 0; gone < seconds; gone += FrameTime::delta) {
    float part = gone / seconds;
    step(easing == Easing::OutExpo ? 1 - std::exp2(-10 * part) : part);
    co_await NextFrame();
  }
  step(1);
}
