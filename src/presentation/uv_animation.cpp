#include "presentation/uv_animation.h"

#include "core/math_utils.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(UVAnimation)

void UVAnimation::Reset() {
  myOffset = {};
  myRunning = true;
}

void UVAnimation::Stop() {
  myOffset = {1, 1};  // the end of the animation, which goes from 0 to 1
  myRunning = false;
  Apply();
}

void UVAnimation::EachFrame() {
  if (!myRunning || FrameTime::delta == 0) return;  // While time stands still, this mustn't look like the end.
  if (myRenderer && !myRunInvisible && !myRenderer->IsSeen()) return;
  Vector2 next = myOffset + mySpeed * FrameTime::delta;
  for (int axis : {0, 1})
    next[axis] = myLoop ? next[axis] - std::floor(next[axis]) : MathUtils::Clamp(/*min=*/0.f, /*max=*/1.f, next[axis]);
  myRunning = myLoop || next != myOffset;  // Without a loop it rests at the end.
  myOffset = next;
  Apply();
}

void UVAnimation::Apply() {
  if (!myRenderer) {
    LogUtils::Error("UVAnimation myRenderer == null");
    myRunning = false;
    return;
  }
  // The value holds the texture's tiling, x and y, and its offset. Only the offset changes.
  auto* tiling = myRenderer->shaderValues.Find("_MainTex_ST");
  if (!tiling && !myRenderer->materials.empty()) tiling = myRenderer->materials[0]->Find("_MainTex_ST");
  auto within = [](Vector2 range, float part) { return range.x + (range.y - range.x) * part; };
  myRenderer->shaderValues.SetTextureOffset("_MainTex", {within(myRangeX, myOffset.x), within(myRangeY, myOffset.y)},
                                            tiling ? Vector2{tiling->vector.r, tiling->vector.g} : Vector2{1, 1});
}
