#pragma once
// What can be pressed, beside the toolkit's own button.

#include "core/event.h"
#include "engine/ui/buttons.h"

// The base of all that can be clicked, on a screen or in the world. Who listens to OnClick needn't know which it is.
class IButton : public Component {
 public:
  MulAction<> OnClick;
  void FireClick();
  COMPONENT(IButton, Component)
};

class UIButton : public IButton {
 public:
  void Created() override;
  COMPONENT(UIButton, IButton, myButton)

 private:
  Weak<Button> myButton;
};

// A thing of the scene that can be pressed. The lobby finds what a finger touches and sends it the messages below. The
// first finger holds the thing; it is released when any finger is lifted.
class ModelButton : public IButton {
 public:
  MulAction<> OnTouchDown, OnTouchUp, OnTouchMoved;
  bool enableButton() const { return _enable; }  // while false, touches pass through the thing
  void SetEnableButton(bool enable);

  void TouchDown();
  void TouchMoved();
  void TouchUp();
  void FireButtonClick();  // A touch has begun and ended on this thing.
  MESSAGES(TouchDown, TouchMoved, TouchUp, FireButtonClick)

  void Disabled() override;
  COMPONENT(ModelButton, IButton, _enable)

 protected:
  // While this is false, no touch counts, not even a release: a button that is held then stays so until the next one.
  virtual bool IsTouchValid() { return true; }
  virtual void HandleOnMouseDown() {}
  virtual void HandleOnMouseDrag() {}
  virtual void HandleOnMouseUp() {}

 private:
  bool _enable = true;
  bool myTouchDown = false;
};

// A button for what is done as long as it is held. Hiding the button ends that.
class DownUpButton : public Button {
 public:
  MulAction<PointerEvent&> OnDown, OnUp;
  bool IsDown() const { return myDown; }

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void Disabled() override;
  COMPONENT(DownUpButton, Button)

 private:
  bool myDown = false;
  int myFinger = 0;  // which one holds it
};

// Shows a window while its node is held.
class LongPressPanel : public Component, public IPressHandler {
 public:
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void Disabled() override;
  COMPONENT(LongPressPanel, Component, myWindowName, myPressTime)

 private:
  Routine DelayShow();
  Text myWindowName;
  float myPressTime = 0;  // seconds that the node must be held before the window shows
};

// Switches the button or the like on its node, and the grey look with it.
class SelectableUIExt : public Component {
 public:
  void Enable(bool value, bool setGray);
  COMPONENT(SelectableUIExt, Component)

 private:
  bool myEnable = true;  // as last set by Enable
};

// An invisible place that catches touches.
class NoDrawingRayCast : public Graphic {
 public:
  COMPONENT(NoDrawingRayCast, Graphic)
};
