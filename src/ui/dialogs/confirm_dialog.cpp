#include "ui/dialogs/confirm_dialog.h"

#include "core/language_manager.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(ConfirmDialog)

void ConfirmDialog::ConfirmBtnClickHandler() { CloseAndRun(myCallback); }
void ConfirmDialog::CancelBtnClickHandler() { RunAndClose(myCancelCallback); }

Ptr<ConfirmDialog> ConfirmDialog::Popup(std::string_view text, Action callback, Action cancelCallback, bool canClose) {
  KeepAwaitedQuestion(WindowName::CONFIRM_DIALOG, text);  // One for whose end somebody waits stays open below this.
  auto dialog = WindowManager::Open<ConfirmDialog>();
  if (dialog) dialog->Init(text, std::move(callback), std::move(cancelCallback), canClose);
  return dialog;
}

void ConfirmDialog::PopupQueue(std::string_view text, Action callback) {
  if (!WindowManager::Instance()) return;  // In a scene without windows the player isn't asked.
  WindowManager::Queue<ConfirmDialog>(OrderedPopupPriority::Low, [text = Text(text), callback](ConfirmDialog& dialog) {
    dialog.Init(text, callback, /*cancelCallback=*/{});
  });
}

void ConfirmDialog::Created() {
  myConfirmBtn->OnClick.Add(this, &ConfirmDialog::ConfirmBtnClickHandler);
  myCancelBtn->OnClick.Add(this, &ConfirmDialog::CancelBtnClickHandler);
}

void ConfirmDialog::Init(std::string_view text, Action callback, Action cancelCallback, bool canClose) {
  SetActions(std::move(callback), std::move(cancelCallback));
  SetText(myContent, text);
  myQuestion = text;
  SetText(myConfirmText, LanguageManager::GetText("confirm"));
  SetText(myCancelText, LanguageManager::GetText("cancel"));
  myConfirmBtn->node->SetActive(true);
  myCancelBtn->node->SetActive(canClose);
  if (auto window = node->Get<PopupWindow>()) window->myAutoClose = canClose;  // A touch beside it cancels, too.
}

void ConfirmDialog::SetConfirmText(std::string_view text) { myConfirmText->text = text; }
void ConfirmDialog::SetCancelText(std::string_view text) { myCancelText->text = text; }
