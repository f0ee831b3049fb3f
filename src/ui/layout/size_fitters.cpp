#include "ui/layout/size_fitters.h"

#include <algorithm>
#include <climits>

#include "engine/register_component.h"
#include "engine/ui/node_rect.h"

REGISTER_COMPONENT(ChildPreferredSizeFitter)
REGISTER_COMPONENT(ChildSizeFitter)
REGISTER_COMPONENT(PreferredSizeClamp)
REGISTER_COMPONENT(ContentSizeImmediate)
REGISTER_COMPONENT(FitSize)
REGISTER_COMPONENT(FollowSize)
REGISTER_COMPONENT(FixedSize)

// SizeBeyondAnchors is the whole size of a node, unless its anchors stretch it with its parent. Then it is only what
// the node has beyond them.

// ---- by children

LayoutRoom ChildPreferredSizeFitter::RequestedRoom(int axis) {
  return {.min = -1, .preferred = GetPreferredSize(axis), .flexible = -1};  // -1 asks for nothing.
}
ChildPreferredSizeFitter::ArrangeTarget ChildPreferredSizeFitter::GetArrangeTarget() const {
  return ArrangeTarget::Children;
}
// Marks the layout of the child, with all those that lie around it, and so this one.
void ChildPreferredSizeFitter::SetDirty() { Layout::RebuildLater(myChild ? myChild.get() : node); }
void ChildPreferredSizeFitter::Enabled() { SetDirty(); }
void ChildPreferredSizeFitter::Disabled() { SetDirty(); }

float ChildPreferredSizeFitter::GetPreferredSize(int axis) const {
  if (!myChild) return -1;  // It asks for nothing.
  float size = Layout::PreferredSize(*myChild, axis) + mySizePadding[axis];
  return myMaxClamp[axis] > 0 ? std::min(size, myMaxClamp[axis]) : size;  // 0 is no limit
}

void ChildPreferredSizeFitter::Arrange(int axis) {
  if (myChild && (axis == 0 ? myHorizontalFit : myVerticalFit)) node->rect->SetSize(axis, GetPreferredSize(axis));
}

void ChildSizeFitter::FitChildSize() {
  if (!myHorizontalFit && !myVerticalFit) return;
  bool isEmpty = true;
  Vector3 min, max;  // of the box around all children
  for (auto& child : myChilds) {
    if (!child || !child->IsActive()) continue;
    Layout::RebuildNow(child.get());  // Its size may have yet to follow a change of its content.
    for (auto& corner : child->rect->WorldCorners()) {
      if (isEmpty) min = max = corner;
      isEmpty = false;
      min = {std::min(min.x, corner.x), std::min(min.y, corner.y), 0};
      max = {std::max(max.x, corner.x), std::max(max.y, corner.y), 0};
    }
  }
  if (isEmpty) return;
  Vector3 size = node->ToLocal(max) - node->ToLocal(min);
  if (myHorizontalFit) node->rect->SetWidth(size.x + mySizePadding.x);
  if (myVerticalFit) node->rect->SetHeight(size.y + mySizePadding.y);
}

// ---- by what the node's other components ask for

LayoutRoom PreferredSizeClamp::RequestedRoom(int axis) {
  // Of the other elements on this node, the one with the highest priority tells the room.
  LayoutRoom room{.min = 0, .preferred = 0, .flexible = -1};
  int highest = -1;
  EachElement(*node, [&](UIElement& element) {
    if (&element == this || element.LayoutPriority() <= highest) return;
    LayoutRoom asked = element.RequestedRoom(axis);
    if (asked.min < 0 && asked.preferred < 0 && asked.flexible < 0) return;  // this element asks for nothing
    room = asked;
    highest = element.LayoutPriority();
  });
  if (highest < 0) {
    LogUtils::Error("gameObject do not have a ILayoutElement");
    return room;
  }
  Vector2 limits = axis == 0 ? myHorizontalClamp : myVerticalClamp;  // x is the least room, y the greatest
  room.preferred = std::min(std::max(room.preferred, limits.x), limits.y);
  return room;
}

Vector2 ContentSizeImmediate::GetPreferredSize() const {
  Layout::RebuildNow(node);
  auto& fitter = *node->Get<SizeFitter>();
  auto size = [&](int axis, FitMode mode) {
    if (mode == FitMode::PreferredSize) return Layout::PreferredSize(*node, axis);
    if (mode == FitMode::MinSize) return Layout::MinSize(*node, axis);
    return node->rect->SizeBeyondAnchors()[axis];  // The fitter leaves this axis alone.
  };
  return {size(0, fitter.horizontal), size(1, fitter.vertical)};
}

void FitSize::Enabled() { Run(SetSize()); }

Routine FitSize::SetSize() {
  co_await NextFrame();  // texts are laid out by then
  Vector2 size = myContentSize->GetPreferredSize() + myExtend;
  node->rect->SetSizeBeyondAnchors({std::max(size.x, myMinSize.x), std::max(size.y, myMinSize.y)});
}

// ---- by others

void FollowSize::Created() { myOriginSize = node->rect->SizeBeyondAnchors(); }

void FollowSize::EachFrame() {
  auto* followed = myFollow.get();
  if (followed && !FollowObjectName.empty()) followed = followed->Child(FollowObjectName).get();
  Vector2 size = myOriginSize;  // for the time when there is nothing to follow
  // On each axis myShouldFollow is 1 to take the size of the other node, and 0 to keep the own one.
  // Only what is taken from there is extended, as the own size would grow with every frame.
  if (followed && followed->rect)
    size = (followed->rect->SizeBeyondAnchors() + mySizeExtend) * myShouldFollow +
           node->rect->SizeBeyondAnchors() * (Vector2{1, 1} - myShouldFollow);
  node->rect->SetSizeBeyondAnchors(size);
}

void FixedSize::Enabled() {
  Vector2 size = node->rect->SizeBeyondAnchors();
  node->rect->SetSizeBeyondAnchors({mySize.x > 0 ? mySize.x : size.x, mySize.y > 0 ? mySize.y : size.y});
}
