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
  float elasticity = 0.1f;  // about how many seconds it takes to spring back
  bool inertia = true;
  float decelerationRate = 0.135f;  // the part of its speed that is left after a second of gliding
  float scrollSensitivity = 40;     // units for each notch of the wheel

  const Weak<Node>& Content() const { return myContent; }
  Node* Viewport() const { return myViewport ? myViewport.get() : node; }
  void SetContent(Node* content) { myContent = content; }  // for lists that are made without a template
  Vector2 Velocity() const { return myVelocity; }
  void SetVelocity(Vector2 velocity) { myVelocity = velocity; }
  void StopMovement() { myVelocity = {}; }
  bool IsDragging() const { return myDragging; }
  // Which part of the content is shown: 0 is its left or lower end, 1 the other one.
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
  // Moves the content. Drags, the wheel and gliding come through here, but not SetNormalizedPosition.
  virtual void SetContentAnchoredPosition(Vector2 position);
  void UpdateBounds();    // measures ContentBounds and ViewBounds
  void UpdatePrevData();  // from the present place the next velocity is measured
  // To be called when the content was moved by so much without being scrolled. A drag then goes on from there.
  void ShiftDragStart(Vector2 by) {
    myPrevPosition += by;
    myContentStart += by;
  }
  const Rect& ContentBounds() const { return myContentBounds; }  // both in the viewport's own space
  const Rect& ViewBounds() const { return myViewBounds; }
  // By how much the content, once it is moved by that, must go back to fill the view again. Zero when it does.
  Vector2 OffsetBackIntoRange(Vector2 moved = {}) const;
  Vector2 myPrevPosition;  // of the content in the last frame

 private:
  void GlideAndSpringBack(Vector2 backIntoRange, float seconds);  // one frame of what it does by itself
  Weak<Node> myContent, myViewport;
  Rect myContentBounds, myViewBounds, myPrevContentBounds, myPrevViewBounds;
  Vector2 myVelocity;                      // units a second
  Vector2 myPointerStart, myContentStart;  // where the finger and the content were when the drag began
  bool myDragging = false;
  int myFinger = 0;  // the finger that drags
};

// How scrolling feels, for all that scrolls.
struct ScrollPhysics {
  // A finger pulls the content `beyond` units past its end. Gives how many of them the content follows.
  static float RubberDelta(float beyond, float viewSize);
  // Moves on from `from` towards `to` as a spring does that doesn't swing. `velocity` is kept from call to call.
  static float SmoothDamp(float from, float to, float& velocity, float smoothTime, float seconds);
  // The velocity of what follows a finger, which has moved by that in so many seconds.
  static float VelocityAfterMove(float velocity, float moved, float seconds);
};
