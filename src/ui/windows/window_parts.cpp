#include "ui/windows/window_parts.h"

#include <ranges>

#include "core/format.h"
#include "engine/seconds_passed.h"
#include "ui/dialogs/message_line.h"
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

// All that are shown, in the order in which they came.
static std::vector<Weak<HidesOnEscape>> sShownParts;

void HidesOnEscape::Enabled() {
  myWindow = node->GetAbove<PopupWindow>();
  // A tooltip is drawn over all windows, and is shown for the top one.
  auto windows = WindowManager::Instance();
  auto canvas = node->GetAbove<Canvas>();
  auto canvasOfWindows = windows ? windows->node->Get<Canvas>() : nullptr;
  bool liesOverWindows = canvas && canvasOfWindows && canvas->order > canvasOfWindows->order;
  if (!myWindow && liesOverWindows) myWindow = windows->GetTopPage();
  sShownParts.push_back(this);
}

void HidesOnEscape::Disabled() { std::erase(sShownParts, this); }

// Whether the key is meant for this window before it is for what lies below. A line of text that passes, or a panel
// beside which the player goes on playing, leaves the key to others.
static bool TakesEscape(const PopupWindow& window) {
  return !MessageLine::IsShownIn(window) && (window.myEscapeClose || TakesAllTouches(window));
}

bool HidesOnEscape::IsCovered() const {
  for (auto& window : std::views::reverse(WindowManager::Instance()->myWindowList)) {
    if (!window) continue;
    if (window == myWindow) return false;
    if (TakesEscape(*window)) return true;
  }
  return false;
}

bool HidesOnEscape::HideLast() {
  auto isOnTop = [](auto& part) { return part && !part->IsCovered(); };
  auto last = std::ranges::find_if(std::views::reverse(sShownParts), isOnTop);
  if (last == sShownParts.rend()) return false;
  auto& part = **last;
  if (part.OnEscape.Count() > 0)
    part.OnEscape();
  else
    part.node->SetActive(false);
  return true;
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
