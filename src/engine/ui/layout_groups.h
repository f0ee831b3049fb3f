#pragma once
// Groups that place the children of their node, and components that ask for a size or take it. Children
// that ask for no size keep the one they have.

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
  std::vector<Node*> PlacedChildren() const;                        // the active children that it places
  void SetRoom(int axis, LayoutRoom room) { myRoom[axis] = room; }  // what RequestedRoom gives; to be set by Measure
  // `from` is the distance from the left or upper edge of the group.
  static void PlaceChild(Node& child, int axis, float from);
  static void PlaceChild(Node& child, int axis, float from, float size);
  float Aligned(int axis) const;                   // 0 for left or top, 0.5 for the middle, 1 for right or bottom
  float ContentStart(int axis, float size) const;  // how far from the left or upper edge content of that size begins

 private:
  LayoutRoom myRoom[2];
};

// Children side by side.
class LinearGroup : public LayoutGroup {
 public:
  float spacing = 0;
  bool reverse = false;  // the last one first
  bool expand = false;   // children share what is left along the axis; those that ask for no size become equally large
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

// Where the cells of a grid lie: cells[i] is the upper left corner of the cell i, counted from that of the group, with
// y down. A line is a row or a column, whichever is filled first.
struct GridCells {
  int32_t count = 0;      // of all cells
  int32_t length = 1;     // cells in a line
  bool byRows = true;     // the lines are rows
  int32_t used[2] = {};   // how many columns and rows there are
  bool mirrored[2] = {};  // whether they are filled from the right, and from below
  Vector2 first;          // corner of the leftmost upper cell
  Vector2 step;           // from one cell to the next
  Vector2 operator[](int index) const;
};

// Children in cells of one size, line after line.
class GridGroup : public LayoutGroup {
 public:
  Vector2 cellSize{100, 100}, spacing;
  GridCorner startCorner = GridCorner::UpperLeft;
  GridAxis startAxis = GridAxis::Horizontal;  // whether it is filled row by row, or column by column
  GridConstraint constraint = GridConstraint::Flexible;
  int32_t constraintCount = 2;  // of columns or rows, unless it is Flexible
  void Measure(int axis) override;
  void Arrange(int axis) override;
  COMPONENT(GridGroup, LayoutGroup, cellSize, spacing, startCorner, startAxis, constraint, constraintCount)

 protected:
  int CellsThatFit(int axis, float size) const;  // at least 1
  int CellsThatFit(int axis) const;              // in its present size
  GridCells CellPositions(int count) const;
};

// Asks for room in place of the other components of its node.
class LayoutElement : public UIElement {
 public:
  bool ignore = false;  // the group above leaves the node where it is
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

// Gives its node the size that the node's components ask for.
class SizeFitter : public UIElement {
 public:
  FitMode horizontal = FitMode::Unconstrained, vertical = FitMode::Unconstrained;
  ArrangeTarget GetArrangeTarget() const override { return ArrangeTarget::Itself; }
  void Arrange(int axis) override;
  void Resized() override { Layout::RebuildLater(node); }
  COMPONENT(SizeFitter, UIElement, horizontal, vertical)
};
