#include "ui/windows/window_parts.h"

#include "core/format.h"
#include "engine/seconds_passed.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(BgPanel)
REGISTER_COMPONENT(DeActiveObject)
REGISTER_COMPONENT(TeamCompleteBlock)
REGISTER_COMPONENT(DisableIfOverlap)
REGISTER_COMPONENT(GridSlider)
REGISTER_COMPONENT(GridSelector)

void BgPanel::Enabled() {
  After(0, [this] { WindowManager::Instance()->Popup(myWindowName); });
}

void DeActiveObject::SetActive(bool active) {
  StopRoutines();
  float delay = active ? myInDelay : myOutDelay;
  if (delay > 0 && IsActive())
    After(delay, [this, active] { myObject->SetActive(active); });
  else
    myObject->SetActive(active);
}

void TeamCompleteBlock::OnOpen() { Run(myCountdown, Countdown()); }

Routine TeamCompleteBlock::Countdown() {
  constexpr int kSeconds = 5;
  for (SecondsPassed passed; passed <= kSeconds; co_await passed.Next()) myText->text = ToText(kSeconds - passed);
}

void DisableIfOverlap::Started() {
  if (auto windows = WindowManager::Instance())
    windows->OnWindowChanged.Add(this, &DisableIfOverlap::WindowChangedHandler);
}

void DisableIfOverlap::WindowChangedHandler() {
  auto windows = WindowManager::Instance();
  for (auto& object : myDisableIfPopup) object->SetActive(!windows->HasWindowPopup());
  for (auto& object : myDisableIfPopupFullscreen) object->SetActive(!windows->HasFullscreenWindow());
}

void GridSlider::Created() {
  auto& pips = mySlot->Children();
  while (myValue < MaxValue() && pips[static_cast<size_t>(myValue)]->IsActiveSelf()) ++myValue;
}

void GridSlider::SetValue(int value) {
  value = std::clamp(value, 0, MaxValue());
  auto pips = mySlot->Children();
  for (int i = std::min(value, myValue); i < std::min(std::max(value, myValue), MaxValue()); ++i)
    pips[static_cast<size_t>(i)]->SetActive(i < value);
  myValue = value;
}

void GridSelector::Created() {
  if (!mySlot) mySlot = node;
  for (auto* child : std::vector(mySlot->Children())) child->SetActive(false);
}

void GridSelector::SetValue(int value) {
  auto show = [&](bool shown) {
    auto& children = mySlot->Children();
    if (myValue >= 0 && myValue < static_cast<int>(children.size()))
      children[static_cast<size_t>(myValue)]->SetActive(shown);
  };
  show(false);
  myValue = value;
  show(true);
}
