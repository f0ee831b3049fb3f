#pragma once
#include "ui/dialogs/dialog.h"

// A question that can be answered by yes or no, or not at all.
class Button3Dialog : public Dialog {
 public:
  static void Popup(std::string_view text, Action yesCallback, Action noCallback, Action cancelCallback = {});
  void Init(std::string_view text, Action yesCallback, Action noCallback, Action cancelCallback = {});

  virtual void YesBtnClickHandler();
  void NoBtnClickHandler();
  virtual void CancelBtnClickHandler();
  void Created() override;
  COMPONENT(Button3Dialog, Dialog, myContent, myYesBtn, myNoBtn, myCancelBtn)

 private:
  Weak<Label> myContent;
  Weak<Button> myYesBtn, myNoBtn, myCancelBtn;
  Action myNoCallback;
};
