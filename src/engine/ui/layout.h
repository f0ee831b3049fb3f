#pragma once
// How rectangles find their sizes and places. Components say how much room they would like; groups place
// their children by that, and fitters their own rectangle. What changes marks its layout, and all marked
// ones are brought up to date once a frame, before it is drawn: first all widths, then all heights.

#include "engine/node.h"

struct PaintState;  // engine/ui/canvas.h

// The room that a component asks for on one axis. Values below 0 ask for nothing.
struct LayoutRoom {
  float min = -1, preferred = -1;
  float flexible = -1;  // its share of what is left when all have what they prefer
};

// The base of all that takes part in layouts. Axis 0 is the width, 1 the height.
class UIElement : public Component {
 public:
  enum class ArrangeTarget { Nothing, Itself, Children };  // whose rectangles Arrange sets

  // Each layout calls for one axis after the other: Measure from the innermost nodes outwards, and then Arrange from
  // the outermost ones inwards, which asks for RequestedRoom.
  virtual void Measure(int) {}
  virtual LayoutRoom RequestedRoom(int) { return {}; }
  virtual int LayoutPriority() const { return 0; }  // Of several components on a node, the one with the highest counts.
  virtual bool IgnoresLayout() const { return false; }  // Whether the group above leaves its node alone.
  virtual ArrangeTarget GetArrangeTarget() const { return ArrangeTarget::Nothing; }
  virtual void Arrange(int) {}

  // Changes how its node and all below it are drawn and touched.
  virtual void ChangePaintState(PaintState&) const {}
  virtual class Graphic* AsGraphic() { return nullptr; }  // itself, if it is one

  COMPONENT(UIElement, Component)
};

// Calls step(element) for each active UIElement of a node.
template <class F>
void EachElement(const Node& node, F&& step) {
  for (auto& component : node.Components())
    if (component->IsActive() && static_cast<const ComponentTraits*>(component->GetClass().traits)->element)
      step(static_cast<UIElement&>(*component));
}

struct Layout {
  static void RebuildLater(Node* node);  // marks its layout, with the groups around it, for RebuildPending
  static void RebuildNow(Node* node);    // rebuilds everything from this node down
  static void RebuildPending();          // rebuilds everything that is marked

  // What the node asks for. For each value the active component with the highest priority is asked that has one.
  static LayoutRoom RequestedRoom(const Node& node, int axis);
  static float MinSize(const Node& node, int axis);        // 0 when nothing asks for room
  static float PreferredSize(const Node& node, int axis);  // never less than MinSize

 private:
  static void ArrangeTree(Node& node, int axis);
};
