#pragma once
// Buttons and toggles, and the base of all widgets that can be pressed. They find their parts by name below their node
// (myMark takes "Mark"), and work without them. A caption is a Label on the same node. Events are raised only when
// something has really changed.

#include "core/event.h"
#include "engine/ui/graphic.h"
#include "engine/ui/pointer.h"

class Selectable : public UIElement, public IPressHandler, public IHoverHandler {
 public:
  bool interactable = true;
  // Whether it can be pressed: it is active, and neither its own switch nor that of a CanvasGroup above it is off.
  bool IsInteractable() const;
  bool IsPressed() const { return myPressed; }

  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerEnter(PointerEvent&) override {}
  void OnPointerExit(PointerEvent&) override {}
  void Disabled() override;
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Selectable, UIElement, interactable)

 private:
  bool myPressed = false;
};

class Button : public Selectable, public IClickHandler {
 public:
  MulAction<> OnClick;
  void Click() { OnClick(); }  // as if it had been clicked, even while it can't be pressed

  void OnPointerClick(PointerEvent& event) override;
  COMPONENT(Button, Selectable)
};

class ToggleGroup;

class Toggle : public Selectable, public IClickHandler {
 public:
  MulAction<bool> OnValueChanged;
  bool IsOn() const { return isOn; }
  void SetOn(bool on);                                  // may do nothing, when its group must have one that is on
  ToggleGroup* Group() const { return myGroup.get(); }  // null when it has none
  void SetGroup(ToggleGroup* group);

  void Created() override;
  void OnPointerClick(PointerEvent& event) override;
  void ChangePaintState(PaintState& state) const override;
  COMPONENT(Toggle, Selectable, isOn, boxOn, Optional, myMark, myGroup)

 private:
  friend class ToggleGroup;
  void UpdateLook();
  bool isOn = false;
  BoxStyle boxOn = BoxStyle::None;     // that its picture has while it is on; None leaves the picture alone
  BoxStyle myBoxOff = BoxStyle::None;  // that its picture had at first
  Weak<Node> myMark;                   // shown while it is on
  Weak<ToggleGroup> myGroup;
};

// Of its toggles at most one is on.
class ToggleGroup : public UIElement {
 public:
  bool allowSwitchOff = false;  // whether the one that is on can be switched off, so that none is
  std::vector<Toggle*> Toggles() const;
  Toggle* ChosenToggle() const;  // the one that is on; null when none is
  void AllOff();
  COMPONENT(ToggleGroup, UIElement, allowSwitchOff)

 private:
  friend class Toggle;
  std::vector<Weak<Toggle>> myToggles;
};
