/*
 * Adds a toggle to the inherited confirm dialog, switched on at creation. It counts only when the
 * player confirms.
 */
#include "ui/dialogs/observe_award_confirm_dialog.h"

#include "ui/ui_hooks.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(ObserveAwardConfirmDialog)

Ptr<ObserveAwardConfirmDialog> ObserveAwardConfirmDialog::Popup2(std::string_view text, Action callback,
                                                                 Action cancelCallback) {
  auto dialog = WindowManager::Open<ObserveAwardConfirmDialog>();
  if (dialog) dialog->Init(text, std::move(callback), std::move(cancelCallback));
  return dialog;
}

void ObserveAwardConfirmDialog::Created() {
  ConfirmDialog::Created();
  myToggle->SetOn(true);
}

void ObserveAwardConfirmDialog::ConfirmBtnClickHandler() {
  // Read before the base handler runs, so that nothing it does to the window or the toggle can
  // change the player's choice.
  bool quiet = myToggle->IsOn();
  ConfirmDialog::ConfirmBtnClickHandler();
  if (quiet) UiHooks::SetObserveAwardQuiet();  // Vouchers are given without this question from now on.
}
