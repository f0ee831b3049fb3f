#pragma once
// What fingers and the mouse do to the user interface. A component hears of it by one of the interfaces
// below:
//
//   class Knob : public Component, public IPressHandler { void OnPointerDown(PointerEvent& event) override; ... };
//
// A press belongs to the topmost graphic under it, or to the nearest node above that hears of presses or
// clicks; a drag likewise to the nearest that hears of drags. All components of that node are told, in
// order: down, potential drag; after DragThreshold begin drag and drags; up, click (over the same node), or
// drop (over another one), end drag. When a drag begins elsewhere than the press, as in a list below a
// button, the press ends at once with an up and no click follows.

#include "core/describe.h"
#include "core/ref.h"
#include "core/vector.h"

class Node;

struct PointerEvent {
  enum Button { Left, Right, Middle };
  int finger = 0;  // the mouse is finger 0
  Button button = Left;
  Vector2 position, pressPosition;  // pixels of the screen, from its lower left corner
  Vector2 delta;                    // since the last event
  Vector2 scroll;                   // of the wheel, in notches; y is positive away from the user
  bool dragging = false;
  Weak<Node> pressed, dragged;  // the nodes that hear of the press and of the drag
  Weak<Node> over;              // the topmost under the pointer now
  bool IsPrimary() const { return button == Left; }
};

struct IPressHandler {
  virtual ~IPressHandler() = default;
  virtual void OnPointerDown(PointerEvent& event) = 0;
  virtual void OnPointerUp(PointerEvent&) {}
};
struct IClickHandler {
  virtual ~IClickHandler() = default;
  virtual void OnPointerClick(PointerEvent& event) = 0;
};
// Also sent to all nodes above. Fingers enter when they press and leave when they are lifted.
struct IHoverHandler {
  virtual ~IHoverHandler() = default;
  virtual void OnPointerEnter(PointerEvent& event) = 0;
  virtual void OnPointerExit(PointerEvent& event) = 0;
};
struct IDragHandler {
  virtual ~IDragHandler() = default;
  virtual void OnPotentialDrag(PointerEvent&) {}  // It was pressed, so that a drag may follow.
  virtual void OnBeginDrag(PointerEvent&) {}
  virtual void OnDrag(PointerEvent& event) = 0;
  virtual void OnEndDrag(PointerEvent&) {}
};
struct IDropHandler {
  virtual ~IDropHandler() = default;
  virtual void OnDrop(PointerEvent& event) = 0;  // event.dragged was let go over it
};
struct IScrollHandler {
  virtual ~IScrollHandler() = default;
  virtual void OnScroll(PointerEvent& event) = 0;
};
// At most one node is selected: the one pressed last that can be, or by Pointers::Select.
struct ISelectHandler {
  virtual ~ISelectHandler() = default;
  virtual void OnSelect() {}
  virtual void OnDeselect() {}
  virtual void OnUpdateSelected() {}  // each frame
};

struct Pointers {
  static float DragThreshold();           // how many pixels a finger must move before its press becomes a drag
  static void Select(Node* node);         // null ends the selection
  static Node* Selected();                // null when there is none
  static Node* NodeUnder(Vector2 pixel);  // the topmost node there that catches touches; null when there is none
  static bool IsOverUI(Vector2 pixel) { return NodeUnder(pixel) != nullptr; }

 private:
  friend struct Input;
  friend class TouchCover;
  friend class Canvas;
  static void Press(int finger, PointerEvent::Button button, Vector2 place);
  static void Move(int finger, Vector2 place);
  static void Release(int finger, PointerEvent::Button button, bool isCancelled);
  static void Scroll(Vector2 place, Vector2 notches);
  static void EachFrame();
};
