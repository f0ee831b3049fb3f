#pragma once
// What can be pressed, beside the toolkit's own button.

#include "core/event.h"
#include "engine/ui/buttons.h"

// Anything with a click, be it a button of a screen or a thing of the world: who listens needn't know.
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

// A thing of the scene, pressed by touches that the lobby casts into it; it sends them by name. The first
// finger holds it, and the first one that is lifted releases it.
class ModelButton : public IButton {
 public:
  MulAction<> OnTouchDown, OnTouchUp, OnTouchMoved;
  bool enableButton() const { return _enable; }  // off: touches pass through it
  void SetEnableButton(bool enable);

  void TouchDown();
  void TouchMoved();
  void TouchUp();
  void FireButtonClick();  // a touch began and ended on it
  MESSAGES(TouchDown, TouchMoved, TouchUp, FireButtonClick)

  void Disabled() override;
  COMPONENT(ModelButton, IButton, _enable)

 protected:
  virtual bool IsTouchValid() { return true; }
  virtual void HandleOnMouseDown() {}
  virtual void HandleOnMouseDrag() {}
  virtual void HandleOnMouseUp() {}

 private:
  bool _enable = true;
  bool myTouchDown = false;
};

// Something is done as long as it is held. Hiding it ends the hold.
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
  float myPressTime = 0;  // seconds until it shows
};

// Switches the button or the like on its node, and the grey look with it.
class SelectableUIExt : public Component {
 public:
  void Enable(bool value, bool setGray);
  COMPONENT(SelectableUIExt, Component)

 private:
  bool myEnable = true;  // whatever the template says
};

// An invisible place that catches touches.
class NoDrawingRayCast : public Graphic {
 public:
  COMPONENT(NoDrawingRayCast, Graphic)
};
