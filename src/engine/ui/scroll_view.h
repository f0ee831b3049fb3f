#pragma once
// Moves its content within its viewport by drags and the wheel, glides on afterwards, and springs back
// from beyond the ends.

#include "core/event.h"
#include "engine/ui/layout.h"
#include "engine/ui/pointer.h"

ENUM(ScrollMovement, Unrestricted, Elastic, Clamped)

class ScrollView : public UIElement, public IDragHandler, public IScrollHandler {
 public:
  MulAction<Vector2> OnValueChanged;  // the normalised position, whenever the content has moved
  bool horizontal = false, vertical = true;
  ScrollMovement movement = ScrollMovement::Elastic;
  float elasticity = 0.1f;  // seconds of the spring back
  bool inertia = true;
  float decelerationRate = 0.135f;  // share of the velocity left after a second
  float scrollSensitivity = 40;     // units a notch of the wheel

  const Weak<Node>& Content() const { return myContent; }
  Node* Viewport() const { return myViewport ? myViewport.get() : node; }
  void SetContent(Node* content) { myContent = content; }
  Vector2 Velocity() const { return myVelocity; }
  void SetVelocity(Vector2 velocity) { myVelocity = velocity; }
  void StopMovement() { myVelocity = {}; }
  bool IsDragging() const { return myDragging; }
  // 0 left and bottom, 1 right and top.
  Vector2 NormalizedPosition();
  void SetNormalizedPosition(Vector2 position);
  void SetNormalizedPosition(int axis, float position);

  void OnPotentialDrag(PointerEvent& event) override;
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void OnScroll(PointerEvent& event) override;
  static constexpr LateStep kLateStep = LateStep::Widgets;
  void LateFrame() override;
  void Disabled() override;
  COMPONENT(ScrollView, UIElement, horizontal, vertical, movement, elasticity, inertia, decelerationRate,
            scrollSensitivity, myContent, Optional, myViewport)

 protected:
  // All movements go through this one, except those that the others make by themselves.
  virtual void SetContentAnchoredPosition(Vector2 position);
  void UpdateBounds();    // both rectangles in the viewport's own space
  void UpdatePrevData();  // the present place becomes the one that velocity is measured from
  // The content was moved by that without being scrolled: a drag goes on from there, at its speed.
  void ShiftDragStart(Vector2 by) {
    myPrevPosition += by;
    myContentStart += by;
  }
  const Rect& ContentBounds() const { return myContentBounds; }
  const Rect& ViewBounds() const { return myViewBounds; }
  Vector2 OffsetBackIntoRange(Vector2 moved = {}) const;  // what brings the content back into its range
  Vector2 myPrevPosition;

 private:
  Weak<Node> myContent, myViewport;
  Rect myContentBounds, myViewBounds, myPrevContentBounds, myPrevViewBounds;
  Vector2 myVelocity, myPointerStart, myContentStart;
  bool myDragging = false;
  int myFinger = 0;  // the one that drags
};

// The feel of all that scrolls.
struct ScrollPhysics {
  // How far a pull of `beyond` units past the end is shown in a view of that size.
  static float RubberDelta(float beyond, float viewSize);
  // A critically damped spring from `from` towards `to`; carries the velocity on.
  static float SmoothDamp(float from, float to, float& velocity, float smoothTime, float seconds);
  // The velocity of what follows a finger and has just moved by that.
  static float VelocityAfterMove(float velocity, float moved, float seconds);
};
