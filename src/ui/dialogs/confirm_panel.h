#pragma once
#include "ui/dialogs/dialog.h"

// The base of panels with an input of their own and two buttons.
class ConfirmPanel : public Dialog {
 public:
  void Init(std::string_view text);
  virtual void ConfirmBtnClickHandler() {}
  virtual void CancelBtnClickHandler() {}
  void Created() override;
  COMPONENT(ConfirmPanel, Dialog, myConfirmBtn, Optional, myContent, myCancelBtn)

 protected:
  Weak<Label> myContent;
  Weak<Button> myConfirmBtn, myCancelBtn;
};
