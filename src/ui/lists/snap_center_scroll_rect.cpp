#include "ui/lists/snap_center_scroll_rect.h"

#include <algorithm>
#include <cmath>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/scroll_view.h"

REGISTER_COMPONENT(SnapCenterScrollRect)
REGISTER_COMPONENT(BiggestCenter)

// The list moves along one axis: `myPosId` is 0 for x, and 1 for y. A place is a coordinate on it, which counts from
// the middle, in the content as in the view. So an element at 100 in the content comes to the middle of the view when
// the content is at -100.

namespace {
float Along(Vector3 place, int axis) { return axis == 0 ? place.x : place.y; }
Vector3 At(float place, int axis) { return axis == 0 ? Vector3{place, 0, 0} : Vector3{0, place, 0}; }
}  // namespace

void SnapCenterScrollRect::Disabled() { myListener = myDragging = false; }
bool SnapCenterScrollRect::IsDraggedBy(const PointerEvent& event) const {
  return myDragging && event.IsPrimary() && event.finger == myFinger;
}
void SnapCenterScrollRect::Created() { myPosId = myMoveDir == MoveDir::Horizon ? 0 : 1; }
void SnapCenterScrollRect::Started() { myPrevPos = Position(); }

float SnapCenterScrollRect::Position() const { return Along(myContent->LocalPosition(), myPosId); }
void SnapCenterScrollRect::SetPosition(float position) {
  Vector3 place = myContent->LocalPosition();
  myContent->SetLocalPosition(myPosId == 0 ? Vector3{position, place.y, 0} : Vector3{place.x, position, 0});
}
float SnapCenterScrollRect::CenterInContent() const {
  return Along(myContent->ToLocal(myViewport->Position()), myPosId);
}

// ---- elements

// The elements that are shown. They are read anew when SetDirty was called or one of them is gone.
const std::vector<Weak<Node>>& SnapCenterScrollRect::contentChildren() {
  isDirty |= std::any_of(myContentChildren.begin(), myContentChildren.end(), [](auto& child) { return !child; });
  if (!isDirty) return myContentChildren;
  isDirty = false;
  myContentChildren.clear();
  for (auto* child : myContent->Children())
    if (child->IsActive()) myContentChildren.emplace_back(child);
  return myContentChildren;
}

// The element nearest to the place `s` in the content, along the axis on which the list moves. 0 for an empty list.
int SnapCenterScrollRect::GetClosestIndex(float s) {
  auto& children = contentChildren();
  auto distance = [&](auto& child) { return std::abs(Along(child->LocalPosition(), myPosId) - s); };
  auto closest =
      std::min_element(children.begin(), children.end(), [&](auto& a, auto& b) { return distance(a) < distance(b); });
  return children.empty() ? 0 : static_cast<int>(closest - children.begin());
}

Node* SnapCenterScrollRect::GetClosestTransform(float s) {
  auto& children = contentChildren();
  return children.empty() ? nullptr : children[static_cast<size_t>(GetClosestIndex(s))].get();
}

// How far the list must go back after a move by `delta`, if its first or last element would then have passed the
// middle; 0 if none has. All elements are taken to be equally large, so it doesn't matter which one lies at which end.
float SnapCenterScrollRect::CalculateOffset(float delta) {
  auto& children = contentChildren();
  if (children.empty()) return 0;
  float half = myContent->rect->Size()[myPosId] / 2;
  auto inView = [&](float place) {  // where a place of the content lies in the view after the move
    return Along(myViewport->ToLocal(myContent->ToWorld(At(place, myPosId))), myPosId) + delta;
  };
  // The middles of the two outermost elements.
  float rightOrUpper = inView(half - children.front()->rect->Size()[myPosId] / 2);
  float leftOrLower = inView(-half + children.back()->rect->Size()[myPosId] / 2);
  if (rightOrUpper < 0) return -rightOrUpper;
  if (leftOrLower > 0) return -leftOrLower;
  return 0;
}

void SnapCenterScrollRect::CenterOn(int index, bool force) {
  if (index < 0) return;
  myDragging = false;                   // A finger that still drags the list has no effect any more.
  Layout::RebuildNow(myContent.get());  // The elements may be new, and not in their places yet.
  auto& children = contentChildren();
  if (static_cast<size_t>(index) < children.size())
    myTargetPos = -Along(children[static_cast<size_t>(index)]->LocalPosition(), myPosId);
  if (force) SetPosition(myTargetPos);  // at once; otherwise the list glides there
}

// ---- fingers

void SnapCenterScrollRect::OnBeginDrag(PointerEvent& event) {
  if (myDragging || !event.IsPrimary()) return;
  myPointerStartLocalCursor = myViewport->rect->ScreenToLocal(event.position);
  Vector3 place = myContent->LocalPosition();
  myContentStartPosition = {place.x, place.y};
  myFinger = event.finger;
  myDragging = true;
}

void SnapCenterScrollRect::OnDrag(PointerEvent& event) {
  if (!IsDraggedBy(event)) return;
  Vector2 moved = myViewport->rect->ScreenToLocal(event.position) - myPointerStartLocalCursor;
  float position = (myContentStartPosition + moved)[myPosId];
  // Beyond its ends the list follows the finger less and less: only by RubberDelta.
  float backToEnd = CalculateOffset(position - Position());
  SetPosition(position + backToEnd - ScrollPhysics::RubberDelta(backToEnd, myViewport->rect->Size()[myPosId]));
}

void SnapCenterScrollRect::OnEndDrag(PointerEvent& event) {
  if (!IsDraggedBy(event)) return;
  // The list would glide on by `distance`. The element that would then be nearest to the middle becomes its goal.
  float distance = 0;
  constexpr float kStep = 0.02f;  // seconds
  // The share of the velocity that is left after a step.
  float left = std::min(0.99f, std::pow(myDecelerationRate, kStep));
  for (float velocity = myVelocity; std::abs(velocity) > 1; velocity *= left) distance += velocity * kStep;
  // While the content moves one way, the middle of the view goes the other way over it.
  if (auto* closest = GetClosestTransform(CenterInContent() - distance))
    myTargetPos = -Along(closest->LocalPosition(), myPosId);
  myDragging = false;
  myListener = true;  // OnCenter is called once the list has come to rest (EachFrame).
}

void SnapCenterScrollRect::OnPointerClick(PointerEvent& event) {
  if (myDragging || !event.IsPrimary()) return;
  myListener = myClick = true;  // OnCenter is told of the element when the list rests.
  CenterOn(GetClosestIndex(myContent->rect->ScreenToLocal(event.position)[myPosId]), /*force=*/false);
}

// ---- by itself

void SnapCenterScrollRect::EachFrame() {
  float seconds = FrameTime::realDelta, now = Position();
  if (myDragging) {
    myVelocity = ScrollPhysics::VelocityAfterMove(myVelocity, now - myPrevPos, seconds);
  } else {
    float backToEnd = CalculateOffset(/*delta=*/0);  // 0 unless the list was dragged beyond one of its ends
    // The spring comes to rest a little short of the edge. That still counts as inside, or the list would never go on.
    constexpr float kNearEnough = 1;
    bool isInside = std::abs(backToEnd) < kNearEnough;
    float goal = isInside || myClick ? myTargetPos : now + backToEnd;  // A clicked element is the goal in any case.
    float next = ScrollPhysics::SmoothDamp(now, goal, myVelocity, myElasticity, seconds);
    constexpr float kNearlyAtRest = 10;  // units a second
    constexpr float kAtRest = 1;
    if (std::abs(myVelocity) < kNearlyAtRest && myListener) {
      myListener = myClick = false;
      if (auto* centered = GetClosestTransform(CenterInContent())) OnCenter(*centered);
    }
    if (std::abs(myVelocity) < kAtRest)
      myVelocity = 0;
    else
      SetPosition(next);
  }
  myPrevPos = Position();
}

void BiggestCenter::Started() { EachFrame(); }

void BiggestCenter::EachFrame() {
  if (!myCenterObj) myCenterObj = node->GetAbove<SnapCenterScrollRect>()->node;
  float delta = myCenterObj->Position().y - node->Position().y;  // how far the item lies below the list's middle
  if (delta == myLastDelta) return;
  myLastDelta = delta;
  // Each unit of distance multiplies the scale by myScaleFactor once more.
  myScaleObj->SetLocalScale(std::pow(myScaleFactor, std::abs(delta)));
  myScaleObj->SetLocalPosition({myScaleObj->LocalPosition().x, delta * myOffsetFactor, 0});
}
