#pragma once
#include "ui/dialogs/dialog.h"

// Greets a player who comes back after a long time. The callback runs once, however the window is closed.
class CelebrationReturnGiftPanel : public Dialog {
 public:
  static void Popup(const Text& text, Action callback);
  void Init(const Text& text, Action callback);
  void HandleOnClick();
  void Created() override;
  COMPONENT(CelebrationReturnGiftPanel, Dialog, myReturnText, myBtn)

 private:
  Weak<Label> myReturnText;
  Weak<Button> myBtn;
};
