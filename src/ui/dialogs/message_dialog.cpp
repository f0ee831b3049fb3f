#include "ui/dialogs/message_dialog.h"

#include "core/language_manager.h"
#include "engine/app.h"
#include "net/net_hooks.h"
#include "startup/my_scene_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/popup_window.h"
#include "ui/windows/second_tap_cover.h"
#include "ui/windows/window_manager.h"

// A short message for whose end nobody waits is shown in this line instead of the panel. It goes by itself, and
// meanwhile the player can use what lies below.
class MessageLine : public Component {
 public:
  // Whether the text fits into the line as it is printed.
  bool HasRoomFor(std::string_view msg) const;
  // Shows the line or the panel of this window.
  void Choose(bool isLine);
  void Enabled() override;
  void Disabled() override;
  COMPONENT(MessageLine, Component, myPanel, myShade, myContent)

 private:
  void CloseIfCovered();
  void HandEscapeOn(PopupWindow&);
  Weak<Node> myPanel;
  Weak<Node> myShade;  // behind the panel; it keeps touches from what lies below
  Weak<Label> myContent;
};
REGISTER_COMPONENT(MessageDialog)
REGISTER_COMPONENT(MessageLine)

bool MessageLine::HasRoomFor(std::string_view msg) const {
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
  WindowManager::Instance()->OnWindowChanged.Add(this, &MessageLine::CloseIfCovered);
  node->GetAbove<PopupWindow>()->OnEscapeClickEvent.Add(this, &MessageLine::HandEscapeOn);
}

void MessageLine::Disabled() { node->GetAbove<PopupWindow>()->OnEscapeClickEvent.RemoveAll(this); }

// A page that opens over the line hides it. It would come up again, and late, when the player leaves the page.
void MessageLine::CloseIfCovered() {
  auto window = node->GetAbove<PopupWindow>();
  bool isOpen = WindowManager::Instance()->myWindowList.contains(window.get());
  if (isOpen && node->IsActiveSelf() && !node->IsActive()) Prompts::CloseWindowOf(*this);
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

static const bool sShowsErrors =
    App::OnStart(App::FirstScene, [] { NetHooks::ShowError = [](int32_t errCode) { MessageDialog::Popup(errCode); }; });

void MessageDialog::PopupEx(std::string_view msg) { Popup(WindowName::MESSAGE_DIALOG_EX, msg); }

void MessageDialog::Popup(int32_t errCode, Action onClose) {
  Popup(LanguageManager::GetErrText(errCode), std::move(onClose));
}

void MessageDialog::Popup(std::string_view dialogName, std::string_view msg, Action onClose) {
  WindowManager::WhenReady([=, dialogName = Text(dialogName), msg = Text(msg)] {
    KeepAwaitedQuestion(dialogName, msg);
    auto dialog = WindowManager::Open<MessageDialog>(dialogName);
    if (!dialog) return;
    dialog->Init(msg);
    dialog->SetActions(/*callback=*/{}, onClose);     // The window can only be closed.
    bool isAwaited = bool(dialog->myCancelCallback);  // perhaps still by whoever has told the same before

    // Who can't get in must have the time to read why.
    auto scenes = MySceneManager::Instance();
    bool isAtLogin = scenes && World::SceneName() == scenes->LoginScene();
    if (auto line = dialog->node->GetBelow<MessageLine>(/*includeInactive=*/true))
      line->Choose(!isAwaited && !isAtLogin && line->HasRoomFor(msg));
  });
}

void MessageDialog::Init(std::string_view msg) {
  SetText(myText, msg);
  myQuestion = msg;
}
