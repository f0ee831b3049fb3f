#include "events/screens/lucky_draw.h"

#include "engine/frame_time.h"
#include "ui/effects/widget_sound.h"

// How the pointer stands at a cell, or between two. Also takes the full turns off `index`: RotatePointer goes on from
// there.
Quaternion LuckyDrawUtil::Index2Angle(float& index, int32_t total) {
  if (total < 1) return Quaternion::Identity();
  auto cells = static_cast<float>(total);
  index -= cells * std::floor(index / cells);
  return Quaternion::Euler({0, 0, -360 / cells * index});
}

void LuckyDrawUtil::SetPointerPos(Node& pointer, float index, int32_t total) {
  pointer.SetLocalRotation(Index2Angle(index, total));
}

// The steps by which the pointer slows down and stops at the cell `toIndex`, one for each frame, in cells. It comes
// from `index` with `speed`; a frame lasts `time` seconds.
static List<float> StepsToStop(float index, float speed, float time, float decer, int32_t toIndex, float cells) {
  // Where the pointer would stop if it only slowed down.
  List<float> slowing;
  float end = index;
  for (; speed > 0; speed -= decer * time) {
    slowing.push_back(speed * time);
    end += slowing.back();
  }

  // That isn't the right cell yet. The way from there to it is added by doing some of the steps several times, the
  // large ones first.
  float missing = static_cast<float>(toIndex) - std::fmod(end, cells);
  if (missing <= 0) missing += cells;
  constexpr float kLeastRepeated = 0.001f;  // So little further can't be seen.
  // What is still missing in the end is less than the last step that could be repeated.
  List<float> steps;
  for (float step : slowing) {
    steps.push_back(step);
    for (; step <= missing && step > kLeastRepeated; missing -= step) steps.push_back(step);
  }
  return steps;
}

Routine LuckyDrawUtil::RotatePointer(Weak<Node> pointer, int32_t toIndex, int32_t total, Param param) {
  if (total < 1 || param.myAccer <= 0 || param.myMaxSpeed <= 0 || param.myDecer <= 0)
    co_return SetPointerPos(*pointer, static_cast<float>(toIndex), total);
  float index = 0, speed = 0;
  auto turn = [&](float by) {
    auto cellBefore = static_cast<int32_t>(index);
    index += by;
    pointer->SetLocalRotation(Index2Angle(index, total));
    bool isAtNextCell = static_cast<int32_t>(index) != cellBefore;
    if (auto tick = pointer->Get<WidgetSound>(); tick && isAtNextCell) tick->Play();
    return NextFrame();
  };
  co_await turn(0);  // The frame in which the player taps may be a long one.
  // From here on each frame counts as equally long, so that the way to the stop can be planned ahead.
  const float time = std::clamp(FrameTime::delta, 1.f / 240, 1.f / 15);
  while (speed < param.myMaxSpeed) {
    speed = std::min(speed + param.myAccer * time, param.myMaxSpeed);
    co_await turn(speed * time);
  }
  // Full speed lasts for myKeepTime seconds, and for one frame at least.
  for (float kept = 0; kept == 0 || kept < param.myKeepTime; kept += time) co_await turn(speed * time);

  const List<float> steps = StepsToStop(index, speed, time, param.myDecer, toIndex, static_cast<float>(total));
  for (float step : steps) co_await turn(step);
}
