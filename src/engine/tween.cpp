#include "engine/tween.h"

#include <numbers>

#include "core/random_utils.h"
#include "engine/frame_time.h"

float Tween::Ease(Easing easing, float t) {
  constexpr float kTurn = 2 * std::numbers::pi_v<float>, kBack = 1.70158f;
  if (t <= 0 || t >= 1) return t <= 0 ? 0 : 1;
  float u = 1 - t;
  switch (easing) {
    case Easing::InQuad:
      return t * t;
    case Easing::OutQuad:
      return 1 - u * u;
    case Easing::InOutQuad:
      return t < 0.5f ? 2 * t * t : 1 - 2 * u * u;
    case Easing::OutExpo:
      return 1 - std::exp2(-10 * t);
    case Easing::OutBack:
      return 1 - u * u * ((kBack + 1) * u - kBack);
    case Easing::OutElastic:
      return 1 - std::exp2(-10 * t) * std::cos(t * kTurn / 0.3f);
    default:
      return t;
  }
}

Routine Tween::Value(float seconds, Easing easing, std::function<void(float)> step, bool realTime) {
  for (float gone = 0; gone < seconds; gone += realTime ? FrameTime::realDelta : FrameTime::delta) {
    step(Ease(easing, gone / seconds));
    co_await NextFrame();
  }
  step(1);
}

Routine Tween::Move(Weak<Node> node, Vector3 to, float seconds, Easing easing) {
  return Value(seconds, easing, [node, to, from = node->LocalPosition()](float part) {
    if (node) node->SetLocalPosition(from * (1 - part) + to * part);
  });
}

Routine Tween::Scale(Weak<Node> node, Vector3 to, float seconds, Easing easing) {
  return Value(seconds, easing, [node, to, from = node->LocalScale()](float part) {
    if (node) node->SetLocalScale(from * (1 - part) + to * part);
  });
}

Routine Tween::Shake(Weak<Node> node, float seconds, Vector3 amount, bool realTime) {
  constexpr float kSwings = 9;  // a second
  struct Home {
    Weak<Node> node;
    Vector3 position;
    ~Home() {
      if (node) node->SetLocalPosition(position);
    }
  } home{node, node->LocalPosition()};
  auto pace = [&] { return kSwings * seconds * RandomUtils::Range(4.f, 8.f) * (RandomUtils::Below(2) ? 1 : -1); };
  Vector3 paces{pace(), pace(), pace()};
  auto place = [&](float part) {
    Vector3 swing{std::sin(paces.x * part), std::sin(paces.y * part), std::sin(paces.z * part)};
    if (node) node->SetLocalPosition(home.position + amount * swing * (1 - part));
  };
  co_await Value(seconds, Easing::Linear, place, realTime);
}
