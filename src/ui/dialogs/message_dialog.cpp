#include "ui/dialogs/message_dialog.h"

#include "core/language_manager.h"
#include "engine/app.h"
#include "net/net_hooks.h"
#include "startup/my_scene_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/popup_window.h"
#include "ui/windows/window_manager.h"

// A short message for whose end nobody waits is shown in this line instead of the panel. It goes by itself, and
// meanwhile the player can use what lies below. Dialogs for long texts have none.
class MessageLine : public Component {
 public:
  // Shows the line or the panel of this window.
  void Choose(bool isLine, std::string_view msg);
  void Enabled() override;
  COMPONENT(MessageLine, Component, myPanel, myContent)

 private:
  Weak<Node> myPanel;
  Weak<Label> myContent;
};
REGISTER_COMPONENT(MessageDialog)
REGISTER_COMPONENT(MessageLine)

void MessageLine::Choose(bool isLine, std::string_view msg) {
  myContent->text = msg;
  myPanel->SetActive(!isLine);
  node->SetActive(false);
  node->SetActive(isLine);  // The time to read begins anew.
  node->GetAbove<PopupWindow>()->myMaskType = isLine ? WinMaskType::None : WinMaskType::Mask;
}

void MessageLine::Enabled() {
  constexpr float kTimeToRead = 3;  // seconds
  After(kTimeToRead, [this] { Prompts::CloseWindowOf(*this); });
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
    constexpr size_t kLongestLine = 56;  // bytes; a Chinese character has three, and is twice as wide as a letter
    // Who can't get in must have the time to read why.
    auto scenes = MySceneManager::Instance();
    bool isAtLogin = scenes && World::SceneName() == scenes->LoginScene();
    if (auto line = dialog->node->GetBelow<MessageLine>(/*includeInactive=*/true))
      line->Choose(!onClose && !isAtLogin && msg.size() <= kLongestLine, msg);
    dialog->SetActions(/*callback=*/{}, onClose);  // The window can only be closed.
  });
}

void MessageDialog::Init(std::string_view msg) {
  SetText(myText, msg);
  myQuestion = msg;
}
