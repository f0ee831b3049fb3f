#pragma once
// How rectangles find their sizes and places. Components say how much room they would like; groups place
// their children by that, and fitters their own rectangle. What changes marks its layout, and all marked
// ones are brought up to date once a frame, before it is drawn: first all widths, then all heights.

#include "engine/node.h"

struct PaintState;  // engine/ui/canvas.h

// The room that is asked for on one axis. Below 0 it has no say.
struct LayoutRoom {
  float min = -1, preferred = -1, flexible = -1;  // flexible: its share of what is left over
};

// The base of all that takes part in layouts. Axis 0 is the width, 1 the height.
class UIElement : public Component {
 public:
  enum class ArrangeTarget { Nothing, Itself, Children };

  virtual void Measure(int) {}  // before Ask, once all below it are measured
  virtual LayoutRoom RequestedRoom(int) { return {}; }
  virtual int LayoutPriority() const { return 0; }      // of several on one node the highest is heard
  virtual bool IgnoresLayout() const { return false; }  // the group above leaves its node alone
  virtual ArrangeTarget GetArrangeTarget() const { return ArrangeTarget::Nothing; }
  virtual void Arrange(int) {}

  // Changes how its node and all below it are drawn and touched.
  virtual void ChangePaintState(PaintState&) const {}
  virtual class Graphic* AsGraphic() { return nullptr; }

  COMPONENT(UIElement, Component)
};

// The active ones of a node.
template <class F>
void EachElement(const Node& node, F&& step) {
  for (auto& component : node.Components())
    if (component->IsActive() && static_cast<const ComponentTraits*>(component->GetClass().traits)->element)
      step(static_cast<UIElement&>(*component));
}

struct Layout {
  static void RebuildLater(Node* node);  // its layout is to be rebuilt, with the groups around it
  static void RebuildNow(Node* node);    // everything from this node down, at once
  static void RebuildPending();          // everything that is marked

  // What the node asks for: of each the word of the active component with the highest priority.
  static LayoutRoom RequestedRoom(const Node& node, int axis);
  static float MinSize(const Node& node, int axis);        // 0 when nothing has a say
  static float PreferredSize(const Node& node, int axis);  // the same, and at least the least size

 private:
  static void ArrangeTree(Node& node, int axis);
};
