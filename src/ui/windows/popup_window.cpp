#include "ui/windows/popup_window.h"

#include "engine/register_component.h"
#include "ui/lists/scroll_companions.h"
#include "ui/ui_hooks.h"
#include "ui/ui_unique_id.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(PopupWindow)
REGISTER_COMPONENT(WindowMask)

void PopupWindow::OnClose() { OnCloseEvent(*this); }
void PopupWindow::Created() { myUniqueID = UiUniqueID::QueryUniqueID(); }

void PopupWindow::Started() {
  if (auto animator = node->Get<Animator>()) animator->Step(0);  // The first picture already shows the animation.
  ScrollRectFrameAdjuster::AddBelow(*node);
}

void PopupWindow::Enabled() {
  // The window moves in, which needs more frames to look smooth.
  constexpr double kLongestEntrance = 2;  // seconds
  UiHooks::RaiseFrameRate(myUniqueID);
  After(kLongestEntrance, [this] { UiHooks::RestoreFrameRate(myUniqueID); });
}

void PopupWindow::Disabled() { UiHooks::RestoreFrameRate(myUniqueID); }

void PopupWindow::OnMaskClick() {
  if (myAutoClose) WindowManager::Instance()->Close(*node);
}

void PopupWindow::OnEscapeClick() {
  // Whoever listens decides alone what the key does.
  if (OnEscapeClickEvent.Count() > 0)
    OnEscapeClickEvent(*this);
  else if (myEscapeClose)
    WindowManager::Instance()->Close(*node);
}

void WindowMask::OnPointerClick(PointerEvent& event) {
  // A drag that begins and ends on the mask is no touch beside the window.
  if ((event.position - event.pressPosition).Length() > Pointers::DragThreshold()) return;
  if (SecondTapCover::IsThere()) return;  // It was meant for what lay here before the window.
  if (auto* window = WindowManager::Instance()->GetTopPage()) window->OnMaskClick();
}
