#pragma once
// Rectangles that take their size from something else.
//
// Layouts ask by RequestedRoom how much room a UIElement needs, and let it set sizes by Arrange: axis 0 is the width, 1
// the height. If several components of a node ask for room, the one with the highest LayoutPriority counts.

#include "core/containers.h"
#include "engine/ui/layout_groups.h"

// As large as a child asks to be.
class ChildPreferredSizeFitter : public UIElement {
 public:
  float GetPreferredSize(int axis) const;
  LayoutRoom RequestedRoom(int axis) override;
  int LayoutPriority() const override { return 100; }
  ArrangeTarget GetArrangeTarget() const override;  // so that it hears when its children change
  void Arrange(int axis) override;
  void SetDirty();
  void Enabled() override;
  void Disabled() override;
  COMPONENT(ChildPreferredSizeFitter, UIElement, myHorizontalFit, myVerticalFit, mySizePadding, myMaxClamp, Optional,
            myChild)

 private:
  Weak<Node> myChild;
  bool myHorizontalFit = false, myVerticalFit = false;
  Vector2 mySizePadding;  // by which it is larger than the child
  Vector2 myMaxClamp;     // the greatest size; 0 is no limit
};

// As large as the box around some children, whenever that is asked for.
class ChildSizeFitter : public Component {
 public:
  void FitChildSize();
  COMPONENT(ChildSizeFitter, Component, myChilds, myHorizontalFit, myVerticalFit, mySizePadding)

 private:
  List<Weak<Node>> myChilds;
  bool myHorizontalFit = false, myVerticalFit = false;
  Vector2 mySizePadding;
};

// Keeps what another component of its node asks for between limits.
class PreferredSizeClamp : public UIElement {
 public:
  LayoutRoom RequestedRoom(int axis) override;
  int LayoutPriority() const override { return myLayoutPriority; }
  COMPONENT(PreferredSizeClamp, UIElement, myHorizontalClamp, myVerticalClamp, myLayoutPriority)

 private:
  Vector2 myHorizontalClamp, myVerticalClamp;  // from, to
  int32_t myLayoutPriority = 101;
};

// The size that the SizeFitter of its node is going to give.
class ContentSizeImmediate : public Component {
 public:
  Vector2 GetPreferredSize() const;
  COMPONENT(ContentSizeImmediate, Component)
};

// Gives its node that size of another node, one frame after it appears.
class FitSize : public Component {
 public:
  void Enabled() override;
  COMPONENT(FitSize, Component, myContentSize, myExtend, myMinSize)

 private:
  Routine SetSize();
  Weak<ContentSizeImmediate> myContentSize;
  Vector2 myExtend, myMinSize;
};

// Follows the size of another node, or of one below it.
class FollowSize : public Component {
 public:
  void Created() override;
  void EachFrame() override;
  COMPONENT(FollowSize, Component, myFollow, FollowObjectName, mySizeExtend, myShouldFollow)

 private:
  Weak<Node> myFollow;
  Text FollowObjectName;  // the path below myFollow to the node that counts; empty for myFollow itself
  Vector2 mySizeExtend;
  Vector2 myShouldFollow;  // 0 keeps the own size, 1 takes the other's
  Vector2 myOriginSize;
};

class FixedSize : public Component {
 public:
  void Enabled() override;
  COMPONENT(FixedSize, Component, mySize)

 private:
  Vector2 mySize;  // 0 keeps what is there
};
