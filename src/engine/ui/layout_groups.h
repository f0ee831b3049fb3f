#pragma once
// Groups that place the children of their node, and the components that say or fit a size. Children
// that have no say in their size keep the one they have.

#include "core/containers.h"
#include "engine/draw/text_layout.h"
#include "engine/ui/layout.h"

struct Padding {
  int32_t left = 0, right = 0, top = 0, bottom = 0;
  int32_t Total(int axis) const { return axis == 0 ? left + right : top + bottom; }
  int32_t Start(int axis) const { return axis == 0 ? left : top; }
  DESCRIBE(Padding, left, right, top, bottom)
};

class LayoutGroup : public UIElement {
 public:
  Padding padding;
  TextAnchor alignment = TextAnchor::UpperLeft;  // of what is smaller than the rectangle

  LayoutRoom RequestedRoom(int axis) override { return myRoom[axis]; }
  ArrangeTarget GetArrangeTarget() const override { return ArrangeTarget::Children; }
  void Resized() override;
  void ChildrenChanged() override;
  COMPONENT(LayoutGroup, UIElement, padding, alignment)

 protected:
  std::vector<Node*> PlacedChildren() const;  // the active children that it places
  void SetRoom(int axis, LayoutRoom room) { myRoom[axis] = room; }
  // `from` counts from the left or upper edge.
  static void PlaceChild(Node& child, int axis, float from);
  static void PlaceChild(Node& child, int axis, float from, float size);
  float Aligned(int axis) const;                     // 0 left or top, 0.5, 1
  float ContentStart(int axis, float needed) const;  // where content of that size begins

 private:
  LayoutRoom myRoom[2];
};

// Children side by side.
class LinearGroup : public LayoutGroup {
 public:
  float spacing = 0;
  bool reverse = false;  // the last one first
  bool expand = false;   // children share what is left along the axis
  bool stretch = false;  // each is as large as the group across it
  void Measure(int axis) override;
  void Arrange(int axis) override;
  virtual int MainAxis() const = 0;
  COMPONENT(LinearGroup, LayoutGroup, spacing, reverse, expand, stretch)
};
class HorizontalGroup : public LinearGroup {
 public:
  int MainAxis() const override { return 0; }
  COMPONENT(HorizontalGroup, LinearGroup)
};
class VerticalGroup : public LinearGroup {
 public:
  int MainAxis() const override { return 1; }
  COMPONENT(VerticalGroup, LinearGroup)
};

ENUM(GridCorner, UpperLeft, UpperRight, LowerLeft, LowerRight)
ENUM(GridAxis, Horizontal, Vertical)
ENUM(GridConstraint, Flexible, FixedColumnCount, FixedRowCount)

// The upper left corners of a grid's cells, from the group's upper left corner with y down.
struct GridCells {
  int32_t count = 0, length = 1;  // of all, and of a line
  bool byRows = true;             // the lines are rows
  int32_t used[2] = {};           // columns and rows
  bool mirrored[2] = {};          // counted from the right, from below
  Vector2 first, step;
  Vector2 operator[](int index) const;
};

// Cells of one size, line after line.
class GridGroup : public LayoutGroup {
 public:
  Vector2 cellSize{100, 100}, spacing;
  GridCorner startCorner = GridCorner::UpperLeft;
  GridAxis startAxis = GridAxis::Horizontal;  // which line is filled first
  GridConstraint constraint = GridConstraint::Flexible;
  int32_t constraintCount = 2;
  void Measure(int axis) override;
  void Arrange(int axis) override;
  COMPONENT(GridGroup, LayoutGroup, cellSize, spacing, startCorner, startAxis, constraint, constraintCount)

 protected:
  int CellsThatFit(int axis, float size) const;  // at least 1
  int CellsThatFit(int axis) const;              // into its present size
  GridCells CellPositions(int count) const;
};

// Overrules what the other components of its node ask for.
class LayoutElement : public UIElement {
 public:
  bool ignore = false;
  Vector2 min{-1, -1}, preferred{-1, -1}, flexible{-1, -1};
  int32_t priority = 1;
  LayoutRoom RequestedRoom(int axis) override {
    return axis == 0 ? LayoutRoom{min.x, preferred.x, flexible.x} : LayoutRoom{min.y, preferred.y, flexible.y};
  }
  int LayoutPriority() const override { return priority; }
  bool IgnoresLayout() const override { return ignore; }
  COMPONENT(LayoutElement, UIElement, ignore, min, preferred, flexible, priority)
};

ENUM(FitMode, Unconstrained, MinSize, PreferredSize)

// Gives its own rectangle the size that its content asks for.
class SizeFitter : public UIElement {
 public:
  FitMode horizontal = FitMode::Unconstrained, vertical = FitMode::Unconstrained;
  ArrangeTarget GetArrangeTarget() const override { return ArrangeTarget::Itself; }
  void Arrange(int axis) override;
  void Resized() override { Layout::RebuildLater(node); }
  COMPONENT(SizeFitter, UIElement, horizontal, vertical)
};
