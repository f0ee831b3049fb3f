#include "ui/windows/window_parts.h"

#include <ranges>

#include "core/format.h"
#include "engine/input.h"
#include "engine/seconds_passed.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(BgPanel)
REGISTER_COMPONENT(DeActiveObject)
REGISTER_COMPONENT(TeamCompleteBlock)
REGISTER_COMPONENT(DisableIfOverlap)
REGISTER_COMPONENT(ClearOfDialogs)
REGISTER_COMPONENT(HidesOnEscape)

// A frame later, as the scene may make its WindowManager after this node.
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

void HidesOnEscape::Enabled() {
  auto window = node->GetAbove<PopupWindow>();
  if (window) window->OnEscapeClickEvent.Add(this, [this](PopupWindow&) { node->SetActive(false); });
}

void HidesOnEscape::EachFrame() {
  if (!Input::KeyWentDown(KeyCode::Escape)) return;
  bool liesInWindow = bool(node->GetAbove<PopupWindow>());
  // While a dialog lies over this part, the key is meant for the dialog.
  if (!liesInWindow && !ClearOfDialogs::IsDialogSeen()) node->SetActive(false);
}

void HidesOnEscape::Disabled() {
  if (auto window = node->GetAbove<PopupWindow>()) window->OnEscapeClickEvent.RemoveAll(this);
}

bool TakesAllTouches(const PopupWindow& window) {
  auto ownMask = window.node->GetBelow<WindowMask>(/*includeInactive=*/true);  // It may belong to a part of the window.
  return window.myFullscreen || window.myMaskType != WinMaskType::None || (ownMask && ownMask->node->IsActiveSelf());
}

// A line of text without a mask may lie above the dialog.
bool ClearOfDialogs::IsDialogSeen() {
  auto windows = WindowManager::Instance();
  if (!windows) return false;
  for (auto& window : std::views::reverse(windows->myWindowList)) {
    if (!window) continue;
    if (window->myFullscreen) return false;
    if (TakesAllTouches(*window)) return true;
  }
  return false;
}

void ClearOfDialogs::Enabled() {
  if (auto windows = WindowManager::Instance()) windows->OnWindowChanged.Add(this, &ClearOfDialogs::Place);
  Place();
}

void ClearOfDialogs::Place() {
  if (!myUsualPosition) myUsualPosition = node->rect->Position();
  node->rect->SetPosition(IsDialogSeen() ? myPositionOverDialog : *myUsualPosition);
}
