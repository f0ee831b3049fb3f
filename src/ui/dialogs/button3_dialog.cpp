#include "ui/dialogs/button3_dialog.h"

#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(Button3Dialog)

void Button3Dialog::YesBtnClickHandler() { RunAndClose(myCallback); }
void Button3Dialog::NoBtnClickHandler() { RunAndClose(myNoCallback); }
void Button3Dialog::CancelBtnClickHandler() { RunAndClose(myCancelCallback); }

void Button3Dialog::Popup(std::string_view text, Action yesCallback, Action noCallback, Action cancelCallback) {
  if (auto dialog = WindowManager::Open<Button3Dialog>())
    dialog->Init(text, std::move(yesCallback), std::move(noCallback), std::move(cancelCallback));
}

void Button3Dialog::Created() {
  myYesBtn->OnClick.Add(this, &Button3Dialog::YesBtnClickHandler);
  myNoBtn->OnClick.Add(this, &Button3Dialog::NoBtnClickHandler);
  myCancelBtn->OnClick.Add(this, &Button3Dialog::CancelBtnClickHandler);
}

void Button3Dialog::Init(std::string_view text, Action yesCallback, Action noCallback, Action cancelCallback) {
  SetActions(std::move(yesCallback), std::move(cancelCallback));
  myNoCallback = std::move(noCallback);
  SetText(myContent, text);
}
