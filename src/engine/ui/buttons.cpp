#include "engine/ui/buttons.h"

#include "engine/register_component.h"
#include "engine/ui/canvas.h"

REGISTER_COMPONENT(Selectable)
REGISTER_COMPONENT(Button)
REGISTER_COMPONENT(Toggle)
REGISTER_COMPONENT(ToggleGroup)

// ---- what all widgets share

bool Selectable::IsInteractable() const {
  // A CanvasGroup above may have switched off all that lies below it.
  return interactable && IsActive() && Canvas::PaintStateOf(*node).interactable;
}
void Selectable::OnPointerDown(PointerEvent& event) { myPressed = event.IsPrimary() && IsInteractable(); }
void Selectable::OnPointerUp(PointerEvent&) { myPressed = false; }
void Selectable::Disabled() { myPressed = false; }

void Selectable::ChangePaintState(PaintState& state) const {
  constexpr Color kPressedTint{0.8f, 0.8f, 0.84f, 1};
  constexpr Color kOffTint{0.72f, 0.72f, 0.76f, 1};
  constexpr float kOffGrey = 0.85f;
  // Only its own switch makes it grey. A CanvasGroup that switches it off leaves its look alone.
  if (!interactable) {
    state.grey = kOffGrey;
    state.tint = state.tint * kOffTint;
  } else if (myPressed) {
    state.tint = state.tint * kPressedTint;
  }
}

// ---- buttons

void Button::OnPointerClick(PointerEvent& event) {
  if (event.IsPrimary() && IsInteractable()) OnClick();
}

// ---- toggles

void Toggle::Created() {
  if (auto picture = node->Get<Picture>()) myBoxOff = picture->box;
  if (myGroup) SetGroup(myGroup.get());  // The template has named the group, which doesn't know the toggle yet.
  UpdateLook();
}

void Toggle::UpdateLook() {
  if (myMark) myMark->SetActive(isOn);
  if (boxOn == BoxStyle::None) return;  // Its picture always stays the same.
  if (auto picture = node->Get<Picture>()) picture->box = isOn ? boxOn : myBoxOff;
}

void Toggle::SetOn(bool on) {
  if (on == isOn) return;
  // One that joins a group while it is on isn't the chosen one, and SetGroup can switch it off.
  bool mustStayOn = !on && myGroup && !myGroup->allowSwitchOff && myGroup->ChosenToggle() == this;
  if (mustStayOn) return;
  isOn = on;
  UpdateLook();
  if (on && myGroup) {  // Whoever hears that another one is off finds this one on already.
    for (auto* other : myGroup->Toggles()) {
      if (other == this || !other->isOn) continue;
      other->isOn = false;
      other->UpdateLook();
      other->OnValueChanged(false);
    }
  }
  OnValueChanged(on);
}

void Toggle::SetGroup(ToggleGroup* group) {
  if (myGroup) std::erase(myGroup->myToggles, Weak<Toggle>(this));
  myGroup = group;
  if (!group) return;
  bool isSecondOn = isOn && group->ChosenToggle();  // The one that was there first stays on.
  group->myToggles.emplace_back(this);
  if (isSecondOn) SetOn(false);
}

// Screens switch off the chosen toggle of a group, as it can't be chosen again. It isn't to look as if it couldn't be
// had.
void Toggle::ChangePaintState(PaintState& state) const {
  bool isChosen = isOn && myGroup;
  if (interactable || !isChosen) Selectable::ChangePaintState(state);
}

void Toggle::OnPointerClick(PointerEvent& event) {
  if (event.IsPrimary() && IsInteractable()) SetOn(!isOn);
}

std::vector<Toggle*> ToggleGroup::Toggles() const {
  std::vector<Toggle*> toggles;
  for (auto& toggle : myToggles)
    if (toggle) toggles.push_back(toggle.get());
  return toggles;
}

Toggle* ToggleGroup::ChosenToggle() const {
  for (auto* toggle : Toggles())
    if (toggle->IsOn()) return toggle;
  return nullptr;
}

void ToggleGroup::AllOff() {
  bool wasAllowed = allowSwitchOff;  // While it is false, SetOn keeps the last one on.
  allowSwitchOff = true;
  for (auto* toggle : Toggles()) toggle->SetOn(false);
  allowSwitchOff = wasAllowed;
}
