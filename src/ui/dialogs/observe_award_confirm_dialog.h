#pragma once
#include "ui/dialogs/confirm_dialog.h"

// Asks before a voucher is given to a watched player, and whether to ask again.
class ObserveAwardConfirmDialog : public ConfirmDialog {
 public:
  // Opens this dialog, while the inherited Popup opens the plain one.
  static Ptr<ObserveAwardConfirmDialog> Popup2(std::string_view text, Action callback, Action cancelCallback = {});
  void ConfirmBtnClickHandler() override;
  void Created() override;
  COMPONENT(ObserveAwardConfirmDialog, ConfirmDialog, myToggle)

 private:
  Weak<Toggle> myToggle;  // on: not to be asked again
};
