/*
 * Turns presses into events and windows. ModelButton and DownUpButton each hold a flag from press
 * to release, so a release is reported only after a press, and their Disabled goes through the
 * same release path. LongPressPanel uses a routine as its timer instead, which the next press or
 * release stops. SelectableUIExt switches a button on or off, with its gray look if asked.
 */
#include "ui/controls/press_buttons.h"

#include "engine/physics.h"
#include "ui/effects/gray_ui.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(IButton)
REGISTER_COMPONENT(UIButton)
REGISTER_COMPONENT(ModelButton)
REGISTER_COMPONENT(DownUpButton)
REGISTER_COMPONENT(LongPressPanel)
REGISTER_COMPONENT(SelectableUIExt)
REGISTER_COMPONENT(NoDrawingRayCast)

void IButton::FireClick() { OnClick(); }

void UIButton::Created() { myButton->OnClick.Add(this, &UIButton::FireClick); }

// ---- things of the world

void ModelButton::Disabled() { TouchUp(); }

void ModelButton::SetEnableButton(bool enable) {
  TouchUp();  // A button that is held counts as released.
  // Set only after TouchUp, which returns at once when _enable is false.
  _enable = enable;
  if (auto collider = node->Get<Collider>()) collider->SetEnabled(enable);
}

void ModelButton::TouchDown() {
  if (!_enable || myTouchDown || !IsTouchValid()) return;
  myTouchDown = true;
  HandleOnMouseDown();
  OnTouchDown();
}

void ModelButton::TouchMoved() {
  if (!_enable || !myTouchDown || !IsTouchValid()) return;
  HandleOnMouseDrag();
  OnTouchMoved();
}

void ModelButton::TouchUp() {
  if (!_enable || !myTouchDown || !IsTouchValid()) return;
  myTouchDown = false;
  HandleOnMouseUp();
  OnTouchUp();
}

void ModelButton::FireButtonClick() {
  if (_enable && IsTouchValid()) FireClick();
}

// ---- held buttons

void DownUpButton::OnPointerDown(PointerEvent& event) {
  Button::OnPointerDown(event);
  myDown = true;
  // Kept for Disabled, which gets no event and must still tell OnUp which finger it was.
  myFinger = event.finger;
  OnDown(event);
}

void DownUpButton::OnPointerUp(PointerEvent& event) {
  if (!myDown) return;  // The button was hidden while it was held, which has released it already.
  Button::OnPointerUp(event);
  myDown = false;
  OnUp(event);
}

void DownUpButton::Disabled() {
  Button::Disabled();
  if (!myDown) return;
  PointerEvent event{.finger = myFinger};  // A button that is hidden while it is held counts as released.
  OnPointerUp(event);
}

void LongPressPanel::OnPointerDown(PointerEvent&) {
  StopRoutines();
  Run(DelayShow());
}

Routine LongPressPanel::DelayShow() {
  co_await Seconds(myPressTime);
  WindowManager::Instance()->Popup(myWindowName);
}

void LongPressPanel::OnPointerUp(PointerEvent&) {
  // A release before myPressTime has passed stops the wait, so the window never opens.
  StopRoutines();
  WindowManager::Instance()->Close(myWindowName);
}

void LongPressPanel::Disabled() {
  if (auto windows = WindowManager::Instance()) windows->Close(myWindowName);
}

// ---- others

void SelectableUIExt::Enable(bool value, bool setGray) {
  auto button = node->Get<Selectable>();
  // A repeated value changes nothing, not even the look: Enable(false, true) right after
  // Enable(false, false) doesn't turn the button gray.
  if (value == myEnable || !button) return;
  myEnable = button->interactable = value;
  if (auto gray = setGray ? node->Get<GrayUI>() : nullptr) gray->SetGray(!value);
}
