#pragma once
// The buttons of the battle screen that can be dragged to aim.

#include <optional>

#include "ui/controls/press_buttons.h"

class CancelSkillRegion;

// Where the knob of a small stick is while the finger is at `offset` from the stick's middle: it stays within the ring.
Vector3 WithinRadius(const Vector3& offset, float radius);

// The small stick within such a button, which drives it.
class SkillBtnJoyStick : public Component {
 public:
  void ShowDelay();  // a tap never shows it
  void OnDrag(const PointerEvent& event);
  void DragButton(const Vector3& offset);
  void OnPointerUp();
  COMPONENT(SkillBtnJoyStick, Component, myBackground, myButton, myRadiusView, myShowDelay)

 private:
  Weak<Node> myBackground, myButton;  // the ring, and the knob within it
  float myRadiusView = 80, myShowDelay = 0.2f;
};

// A button that tells when it is dragged, and when a press is long. Who listens to OnUp still sees the flags of that
// press.
class DragSkillButton : public DownUpButton, public IDragHandler {
 public:
  float myDragThreshold = 10;  // pixels of a screen up to 1280 x 720, squared
  Weak<SkillBtnJoyStick> mySkillJoyStick;
  Weak<CancelSkillRegion> myCancelSkillRegion;

  bool IsDrag = false, IsLongPress = false;
  std::optional<PointerEvent> DragData;  // the last drag of this press
  Event<Node*, PointerEvent&> OnButtonDrag;
  Event<> OnButtonDragEnd;

  static bool IsDraging(const PointerEvent* data, float squaredThreshold);
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPotentialDrag(PointerEvent& event) override {
    event.dragging = true;
  }  // The button has a threshold of its own.
  void OnDrag(PointerEvent& event) override;
  COMPONENT(DragSkillButton, DownUpButton, myDragThreshold, Optional, mySkillJoyStick, myCancelSkillRegion)

 private:
  Routine WaitLongPress();
  RoutineSlot myLongPressCorotine;
};
