#include "ui/dialogs/message_line.h"

#include "engine/register_component.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/popup_window.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(MessageLine)

bool MessageLine::IsShownIn(const PopupWindow& window) {
  auto line = window.node->GetBelow<MessageLine>(/*includeInactive=*/true);
  return line && line->node->IsActiveSelf();
}

bool MessageLine::Write(std::string_view msg) {
  myContent->text = msg;
  return msg.find('\n') == std::string_view::npos && myContent->PreferredWidth() <= myContent->TextArea().width;
}

void MessageLine::Choose(bool isLine) {
  myPanel->SetActive(!isLine);
  myShade->SetActive(!isLine);
  node->SetActive(false);
  node->SetActive(isLine);               // The time to read begins anew.
  if (!isLine) SecondTapCover::Start();  // A second quick tap isn't meant for the panel.
}

void MessageLine::Enabled() {
  constexpr float kTimeToRead = 3;  // seconds
  After(kTimeToRead, [this] { Prompts::CloseWindowOf(*this); });
  // These replace the listeners from the last time.
  WindowManager::Instance()->OnWindowChanged.Add(this, &MessageLine::GiveWay);
  node->GetAbove<PopupWindow>()->OnEscapeClickEvent.Add(this, &MessageLine::HandEscapeOn);
}

// While anybody listens to the Escape key, the key doesn't close the window. As a panel it shall do so again.
void MessageLine::Disabled() { node->GetAbove<PopupWindow>()->OnEscapeClickEvent.RemoveAll(this); }

// Another window has opened over the line. Behind it the line couldn't be read, and would come up again, and late, when
// the player leaves that window.
void MessageLine::GiveWay() {
  auto window = node->GetAbove<PopupWindow>();
  auto& windows = *WindowManager::Instance();
  bool isOpen = windows.myWindowList.contains(window.get());
  if (isOpen && node->IsActiveSelf() && windows.GetTopWindow() != window.get()) Prompts::CloseWindowOf(*this);
}

// The key is meant for the page below, which the player uses while the line passes.
void MessageLine::HandEscapeOn(PopupWindow&) {
  auto& windows = *WindowManager::Instance();
  // Without a page below, a window that has waited for its turn may open now. The key isn't meant for that one.
  bool hasPageBelow = windows.myWindowList.Count() > 1;
  Prompts::CloseWindowOf(*this);
  auto* below = windows.GetTopWindow();
  if (hasPageBelow && below) below->OnEscapeClick();
}
