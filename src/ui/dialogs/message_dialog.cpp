#include "ui/dialogs/message_dialog.h"

#include "core/language_manager.h"
#include "engine/app.h"
#include "net/net_hooks.h"
#include "startup/my_scene_manager.h"
#include "ui/dialogs/message_line.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(MessageDialog)

// The network lies in a lower layer, which can't open windows. It shows errors by this hook.
static const bool sShowsErrors =
    App::OnStart(App::FirstScene, [] { NetHooks::ShowError = [](int32_t errCode) { MessageDialog::Popup(errCode); }; });

void MessageDialog::PopupEx(std::string_view msg) { Popup(WindowName::MESSAGE_DIALOG_EX, msg); }

void MessageDialog::Popup(std::string_view msg, Action onClose) {
  Popup(WindowName::MESSAGE_DIALOG, msg, std::move(onClose));
}

void MessageDialog::Popup(int32_t errCode, Action onClose) {
  Popup(LanguageManager::GetErrText(errCode), std::move(onClose));
}

void MessageDialog::Popup(std::string_view dialogName, std::string_view msg, Action onClose) {
  // Between two scenes there are no windows. Then the message waits for those of the next scene.
  WindowManager::WhenReady([=, dialogName = Text(dialogName), msg = Text(msg)] {
    KeepAwaitedQuestion(dialogName, msg);
    auto dialog = WindowManager::Open<MessageDialog>(dialogName);
    if (!dialog) return;
    dialog->Init(msg);
    dialog->SetActions(/*callback=*/{}, /*cancelCallback=*/onClose);  // The window can only be closed.

    // A short message can be shown as a line, which goes by itself. But it stays until the player closes it if somebody
    // waits for that: this caller, or one who has told the same before. So it does at the login, as who can't get in
    // must have the time to read why.
    auto line = dialog->node->GetBelow<MessageLine>(/*includeInactive=*/true);
    if (!line) return;
    bool isAwaited = bool(dialog->myCancelCallback);
    auto scenes = MySceneManager::Instance();
    bool isAtLogin = scenes && World::SceneName() == scenes->LoginScene();
    bool fits = line->Write(msg);
    line->Choose(/*isLine=*/fits && !isAwaited && !isAtLogin);
  });
}

void MessageDialog::Init(std::string_view msg) {
  SetText(myText, msg);
  myQuestion = msg;
}
