#pragma once
#include "ui/dialogs/dialog.h"

// Asks the player for a decision:
//
//   ConfirmDialog::Popup(LanguageManager::GetText("team_leave"), {this, &TeamPanel::Leave});
class ConfirmDialog : public Dialog {
 public:
  // `callback` runs when the player confirms, `cancelCallback` when he cancels or closes the window in another way.
  // Without `canClose` there is only the button to confirm.
  static Ptr<ConfirmDialog> Popup(std::string_view text, Action callback, Action cancelCallback = {},
                                  bool canClose = true);
  // Asks the same once no other window is open.
  static void PopupQueue(std::string_view text, Action callback);

  void Init(std::string_view text, Action callback, Action cancelCallback, bool canClose = true);
  void SetConfirmText(std::string_view text);
  void SetCancelText(std::string_view text);

  virtual void ConfirmBtnClickHandler();
  virtual void CancelBtnClickHandler();
  void Created() override;
  COMPONENT(ConfirmDialog, Dialog, myContent, myConfirmBtn, myCancelBtn, myConfirmText, myCancelText)

 private:
  Weak<Label> myContent;
  Weak<Button> myConfirmBtn, myCancelBtn;
  Weak<Label> myConfirmText, myCancelText;
};
