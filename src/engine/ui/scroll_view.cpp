#include "engine/ui/scroll_view.h"

#include <algorithm>
#include <cmath>

#include "engine/frame_time.h"
#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(ScrollView)

// The farther the finger goes, the less the content follows, and it never follows by a whole view.
float ScrollPhysics::RubberDelta(float beyond, float viewSize) {
  if (viewSize <= 0) return 0;
  constexpr float kFollowsAtFirst = 0.55f;  // of the finger's way
  return std::copysign((1 - 1 / (std::abs(beyond) * kFollowsAtFirst / viewSize + 1)) * viewSize, beyond);
}

float ScrollPhysics::SmoothDamp(float from, float to, float& velocity, float smoothTime, float seconds) {
  if (seconds <= 0) return from;
  float omega = 2 / std::max(0.0001f, smoothTime);  // how hard the spring pulls
  float x = omega * seconds;
  float decay = 1 / (1 + x + 0.48f * x * x + 0.235f * x * x * x);  // about e to the power of -x
  float distance = from - to, step = (velocity + omega * distance) * seconds;
  velocity = (velocity - omega * step) * decay;
  float reached = to + (distance + step) * decay;
  bool isPastGoal = to > from ? reached > to : reached <= to;
  if (isPastGoal) {  // It stops there.
    velocity = 0;
    reached = to;
  }
  return reached;
}

float ScrollPhysics::VelocityAfterMove(float velocity, float moved, float seconds) {
  if (seconds <= 0) return velocity;
  // Comes near the new speed within about a tenth of a second.
  return velocity + (moved / seconds - velocity) * std::min(1.f, seconds * 10);
}

void ScrollView::UpdateBounds() {
  auto* view = Viewport();
  myViewBounds = view->rect->Area();
  myContentBounds = {};
  if (!myContent || !myContent->rect) return;
  Vector2 min{INFINITY, INFINITY}, max{-INFINITY, -INFINITY};
  for (auto& corner : myContent->rect->WorldCorners()) {
    Vector3 local = view->ToLocal(corner);
    min = {std::min(min.x, local.x), std::min(min.y, local.y)};
    max = {std::max(max.x, local.x), std::max(max.y, local.y)};
  }
  // Content smaller than the view counts as large as the view, and grows away from its pivot.
  Vector2 pivot = myContent->rect->Pivot();
  for (int axis : {0, 1}) {
    float missing = myViewBounds.Size()[axis] - (max[axis] - min[axis]);
    if (missing <= 0) continue;
    min[axis] -= missing * pivot[axis];
    max[axis] += missing * (1 - pivot[axis]);
  }
  myContentBounds = Rect::Between(min, max);
}

void ScrollView::UpdatePrevData() {
  myPrevPosition = myContent ? myContent->rect->Position() : Vector2{};
  myPrevContentBounds = myContentBounds;
  myPrevViewBounds = myViewBounds;
}

Vector2 ScrollView::OffsetBackIntoRange(Vector2 moved) const {
  if (movement == ScrollMovement::Unrestricted) return {};
  constexpr float kRoundingError = 0.001f;
  const bool scrolls[] = {horizontal, vertical};
  Vector2 contentMin = myContentBounds.Min() + moved, contentMax = contentMin + myContentBounds.Size();
  Vector2 viewMin = myViewBounds.Min(), viewMax = viewMin + myViewBounds.Size();
  Vector2 result;
  for (int axis : {0, 1}) {
    if (!scrolls[axis]) continue;
    // UpdateBounds makes the content at least as large as the view, so there is a gap on one side at most.
    float gapBefore = contentMin[axis] - viewMin[axis];
    float gapBehind = viewMax[axis] - contentMax[axis];
    if (gapBefore > kRoundingError)
      result[axis] = -gapBefore;
    else if (gapBehind > kRoundingError)
      result[axis] = gapBehind;
  }
  return result;
}

void ScrollView::SetContentAnchoredPosition(Vector2 position) {
  Vector2 now = myContent->rect->Position();
  if (!horizontal) position.x = now.x;
  if (!vertical) position.y = now.y;
  if (position == now) return;
  myContent->rect->SetPosition(position);
  UpdateBounds();
}

Vector2 ScrollView::NormalizedPosition() {
  UpdateBounds();
  Vector2 position;
  for (int axis : {0, 1}) {
    float range = myContentBounds.Size()[axis] - myViewBounds.Size()[axis];
    float scrolled = myViewBounds.Min()[axis] - myContentBounds.Min()[axis];
    // Content that fits counts as scrolled to its upper end (1) and to its left end (0), but to its right end (1) if it
    // sticks out on the left.
    bool fits = range <= 0.01f;  // with room for rounding errors
    if (!fits)
      position[axis] = scrolled / range;
    else
      position[axis] = scrolled > 0 || axis == 1 ? 1.f : 0.f;
  }
  return position;
}

void ScrollView::SetNormalizedPosition(Vector2 position) {
  SetNormalizedPosition(/*axis=*/0, position.x);
  SetNormalizedPosition(/*axis=*/1, position.y);
}

void ScrollView::SetNormalizedPosition(int axis, float position) {
  if (!myContent || !std::isfinite(position)) return;
  UpdateBounds();
  float range = myContentBounds.Size()[axis] - myViewBounds.Size()[axis];  // 0 when all of it fits
  float wanted = myViewBounds.Min()[axis] - position * range;              // place of the content's left or lower edge
  Vector2 contentPosition = myContent->rect->Position();
  float moved = wanted - myContentBounds.Min()[axis];
  if (std::abs(moved) < 0.01f) return;  // It is there already, but for a rounding error.
  contentPosition[axis] += moved;
  myContent->rect->SetPosition(contentPosition);
  myVelocity[axis] = 0;
  UpdateBounds();
}

// ---- fingers and wheel

void ScrollView::OnPotentialDrag(PointerEvent& event) {
  if (event.IsPrimary()) myVelocity = {};
}

void ScrollView::OnBeginDrag(PointerEvent& event) {
  bool isOtherFinger = myDragging && event.finger != myFinger;
  if (!event.IsPrimary() || !IsActive() || !myContent || isOtherFinger) return;
  myFinger = event.finger;
  UpdateBounds();
  myPointerStart = Viewport()->rect->ScreenToLocal(event.position);
  myContentStart = myContent->rect->Position();
  myDragging = true;
}

void ScrollView::OnDrag(PointerEvent& event) {
  // While one finger drags, OnBeginDrag refuses all others. When that one is lifted, the next one takes over here.
  if (!myDragging) OnBeginDrag(event);
  if (!event.IsPrimary() || !IsActive() || !myDragging || event.finger != myFinger || !myContent) return;
  UpdateBounds();
  Vector2 position = myContentStart + Viewport()->rect->ScreenToLocal(event.position) - myPointerStart;
  Vector2 beyond = OffsetBackIntoRange(position - myContent->rect->Position());
  position += beyond;  // The content stops at its end.
  // An elastic list follows the finger a little beyond that.
  if (movement == ScrollMovement::Elastic)
    position -= {ScrollPhysics::RubberDelta(beyond.x, myViewBounds.width),
                 ScrollPhysics::RubberDelta(beyond.y, myViewBounds.height)};
  SetContentAnchoredPosition(position);
}

void ScrollView::OnEndDrag(PointerEvent& event) {
  if (event.IsPrimary() && event.finger == myFinger) myDragging = false;
}

void ScrollView::OnScroll(PointerEvent& event) {
  if (!IsActive() || !myContent) return;
  Layout::RebuildPending();  // The content may have got another size in this frame.
  UpdateBounds();
  Vector2 by{event.scroll.x, -event.scroll.y};  // Turned away from the user, the wheel moves the content down.
  // A list that moves on one axis only follows the wheel on whichever axis that turns more.
  if (vertical && !horizontal) by = {0, std::abs(by.x) > std::abs(by.y) ? by.x : by.y};
  if (horizontal && !vertical) by = {std::abs(by.y) > std::abs(by.x) ? by.y : by.x, 0};
  Vector2 position = myContent->rect->Position() + by * scrollSensitivity;
  if (movement == ScrollMovement::Clamped) position += OffsetBackIntoRange(position - myContent->rect->Position());
  SetContentAnchoredPosition(position);
}

// ---- by itself

void ScrollView::LateFrame() {
  if (!myContent || !myContent->rect) return;
  UpdateBounds();
  float seconds = FrameTime::realDelta;
  Vector2 backIntoRange = OffsetBackIntoRange();
  bool isMoving = !(backIntoRange == Vector2{}) || !(myVelocity == Vector2{});
  if (!myDragging && isMoving) GlideAndSpringBack(backIntoRange, seconds);
  if (myDragging && inertia) {  // It will glide on at this speed when the finger is lifted.
    Vector2 moved = myContent->rect->Position() - myPrevPosition;
    for (int axis : {0, 1}) myVelocity[axis] = ScrollPhysics::VelocityAfterMove(myVelocity[axis], moved[axis], seconds);
  }
  bool hasChanged = !(myViewBounds == myPrevViewBounds) || !(myContentBounds == myPrevContentBounds) ||
                    !(myContent->rect->Position() == myPrevPosition);
  if (hasChanged) {
    OnValueChanged(NormalizedPosition());
    UpdatePrevData();
  }
}

void ScrollView::GlideAndSpringBack(Vector2 backIntoRange, float seconds) {
  constexpr float kStandstill = 1;  // units a second
  Vector2 position = myContent->rect->Position();
  for (int axis : {0, 1}) {
    float& velocity = myVelocity[axis];
    if (movement == ScrollMovement::Elastic && backIntoRange[axis] != 0) {
      float goal = position[axis] + backIntoRange[axis];
      position[axis] = ScrollPhysics::SmoothDamp(position[axis], goal, velocity, elasticity, seconds);
      if (std::abs(velocity) < kStandstill) velocity = 0;
    } else if (inertia) {
      velocity *= std::pow(decelerationRate, seconds);
      if (std::abs(velocity) < kStandstill) velocity = 0;
      position[axis] += velocity * seconds;
    } else {
      velocity = 0;
    }
  }
  if (movement == ScrollMovement::Clamped) position += OffsetBackIntoRange(position - myContent->rect->Position());
  SetContentAnchoredPosition(position);
}

void ScrollView::Disabled() {
  myDragging = false;
  myVelocity = {};
}
