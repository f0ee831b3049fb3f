#include "ui/dialogs/message_dialog.h"

#include "core/language_manager.h"
#include "engine/app.h"
#include "net/net_hooks.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(MessageDialog)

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
    dialog->SetActions(/*callback=*/{}, onClose);  // The window can only be closed.
  });
}

void MessageDialog::Init(std::string_view msg) {
  SetText(myText, msg);
  myQuestion = msg;
}
