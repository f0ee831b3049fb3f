#include "ui/windows/window_parts.h"

#include "core/format.h"
#include "engine/seconds_passed.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(BgPanel)
REGISTER_COMPONENT(DeActiveObject)
REGISTER_COMPONENT(TeamCompleteBlock)
REGISTER_COMPONENT(DisableIfOverlap)

void BgPanel::Enabled() {
  After(0, [this] { WindowManager::Instance()->Popup(myWindowName); });
}

void DeActiveObject::SetActive(bool active) {
  StopRoutines();
  myWaiting = active;
  float delay = active ? myInDelay : myOutDelay;
  if (delay > 0 && IsActive())
    After(delay, [this] { Finish(); });
  else
    Finish();
}

// Where this node is hidden during the delay, nothing is left to wait for.
void DeActiveObject::Disabled() { Finish(); }

void DeActiveObject::Finish() {
  if (!myWaiting) return;
  bool active = *myWaiting;
  myWaiting.reset();
  if (myObject) myObject->SetActive(active);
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
