#include "ui/controls/toggles.h"

#include "ui/parts.h"

REGISTER_COMPONENT(ToggleGroupDispatcher)
REGISTER_COMPONENT(ToggleLook)
REGISTER_COMPONENT(ToggleColor)
REGISTER_COMPONENT(ToggleObject)
REGISTER_COMPONENT(ToggleScale)
REGISTER_COMPONENT(MyToggleGroup)
REGISTER_COMPONENT(MyToggle)
REGISTER_COMPONENT(SliderColor)

// ---- the dispatcher

void ToggleGroupDispatcher::Created() { myGroup->allowSwitchOff = myAllowSwitchOff; }

void ToggleGroupDispatcher::Started() {
  if (!myDefaultObj || CurrentSelect() != myDefaultObj.get()) return;  // Another toggle was chosen meanwhile.
  auto& toggle = *myDefaultObj->Get<Toggle>();
  toggle.SetOn(true);
  if (myAllowSwitchOff) toggle.interactable = false;  // A touch would switch it off, which only code may do.
}

Node* ToggleGroupDispatcher::CurrentSelect() {
  if (!myCurrentSelect && myDefaultObj) myCurrentSelect = myDefaultObj;
  return myCurrentSelect.get();
}

void ToggleGroupDispatcher::ToggerValueChangedHandler(bool value) {
  if (!value) return;
  if (auto* active = myGroup->ChosenToggle()) SetCurrentSelect(active->node);
}

void ToggleGroupDispatcher::SetCurrentSelect(Node* value) {
  if (myLock || value == CurrentSelect()) return;
  auto* next = value ? &*value->Get<Toggle>() : nullptr;  // throws for a node without a toggle, before any change
  if (auto old = myCurrentSelect ? myCurrentSelect->Get<Toggle>() : nullptr) {
    old->interactable = true;
    old->SetOn(false);
  }
  myCurrentSelect = value;
  myLock = true;  // SetOn raises the toggle's event, whose handler calls this function again.
  if (next) {
    // With myAllowSwitchOff the group lets its last toggle be switched off. Only code may do that, so the chosen toggle
    // takes no touches.
    if (myAllowSwitchOff) next->interactable = false;
    next->SetOn(true);
  }
  myToggleChangedEvent(value);  // Until all listeners have heard it, none of them can choose another toggle.
  myLock = false;
}

// ---- what shows the state

void ToggleLook::ValueChangeHandler(bool value) { SetValue(value); }
void ToggleLook::Created() { myToggle->OnValueChanged.Add(this, &ToggleLook::ValueChangeHandler); }
void ToggleLook::Started() { JoinGroup(); }

void ToggleLook::JoinGroup() {
  SetValue(myToggle->IsOn());
  auto group = node->GetAbove<ToggleGroupDispatcher>();
  if (!group) return;
  myToggle->SetGroup(group->myGroup.get());
  // All looks of the toggle come here, some of them twice. Add only replaces the group's listener, so that it hears of
  // each change once.
  myToggle->OnValueChanged.Add(group.get(), &ToggleGroupDispatcher::ToggerValueChangedHandler);
}

void ToggleColor::SetValue(bool value) {
  for (auto& graphic : myGraphics) {
    graphic->color = value ? myActiveColor : myDeactiveColor;
    if (auto label = graphic->node->Get<Label>())
      label->outline = value ? myActiveOutlineColor : myDeactiveOutlineColor;
  }
}

void ToggleObject::Created() {
  Init();  // what subclasses do first
  ToggleLook::Created();
  JoinGroup();  // The other looks do so later, in Started.
}

void ToggleObject::SetValue(bool value) {
  Parts::Show(myActiveObj, value);
  Parts::Show(myDeactiveObj, !value);
}

void ToggleObject::ValueChangeHandler(bool value) {
  SetValue(value);
  OnValueChanged(value);
}

void ToggleScale::SetValue(bool value) { myTarget->SetLocalScale(value ? myActiveScale : myDeactiveScale); }

// ---- plain buttons

void MyToggleGroup::Started() {
  if (!_CurrentToggle && myDefToggle) SetCurrentToggle(myDefToggle.get());
}

void MyToggleGroup::SetCurrentToggle(MyToggle* value) {
  if (value == _CurrentToggle.get()) return;
  auto old = std::exchange(_CurrentToggle, Weak<MyToggle>(value));
  if (old) old->UpdateSelected();  // Both toggles ask the group whether they are the chosen one.
  if (value) value->UpdateSelected();
  OnToggleSelected(value);
}

void MyToggle::Choose() { myGroup->SetCurrentToggle(this); }

void MyToggle::Created() {
  myBtn->OnClick.Add(this, &MyToggle::Choose);
  if (!myGroup) myGroup = node->GetAbove<MyToggleGroup>();
}

void MyToggle::UpdateSelected() {
  mySelected = myGroup->CurrentToggle() == this;
  Parts::Show(mySelectedObjs, mySelected);
  Parts::Show(myUnSelectedObjs, !mySelected);
  OnSelectionUpdated(*this);
}

// ---- sliders

void SliderColor::Enabled() { mySlider->OnValueChanged.Add(this, &SliderColor::HandleValueChanged); }
void SliderColor::Disabled() { mySlider->OnValueChanged.Remove(this, &SliderColor::HandleValueChanged); }

void SliderColor::HandleValueChanged(float) {
  if (!myImage) return;
  float t = mySlider->Ratio();
  myImage->color =
      t <= 0.5f ? Color::Lerp(myStartColor, myMiddleColor, 2 * t) : Color::Lerp(myMiddleColor, myEndColor, 2 * t - 1);
}
