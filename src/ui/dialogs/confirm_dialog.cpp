#include "ui/dialogs/confirm_dialog.h"

#include "core/language_manager.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(ConfirmDialog)

// To confirm closes the dialog before the action runs. To cancel closes it only afterwards.
void ConfirmDialog::ConfirmBtnClickHandler() { CloseAndRun(myCallback); }
void ConfirmDialog::CancelBtnClickHandler() { RunAndClose(myCancelCallback); }

Ptr<ConfirmDialog> ConfirmDialog::Popup(std::string_view text, Action callback, Action cancelCallback, bool canClose) {
  // There is one window for all questions. If a caller still waits for the answer to another question in it, that
  // dialog stays open below this one. If `text` is the question that is open already, the same dialog shows it again.
  KeepAwaitedQuestion(WindowName::CONFIRM_DIALOG, text);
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
  myQuestion = text;  // KeepAwaitedQuestion compares the next question with it.
  SetText(myConfirmText, LanguageManager::GetText("confirm"));
  SetText(myCancelText, LanguageManager::GetText("cancel"));
  myConfirmBtn->node->SetActive(true);
  myCancelBtn->node->SetActive(canClose);
  if (auto window = node->Get<PopupWindow>()) window->myAutoClose = canClose;  // A touch beside it cancels, too.
}

void ConfirmDialog::SetConfirmText(std::string_view text) { myConfirmText->text = text; }
void ConfirmDialog::SetCancelText(std::string_view text) { myCancelText->text = text; }
