#pragma once
#include "ui/dialogs/dialog.h"

// A text that the player is to read: its only button stays locked and counts down for some seconds.
class DelayConfirmDialog : public Dialog {
 public:
  static Ptr<DelayConfirmDialog> Popup(std::string_view text, Action callback, float delaySec);
  void Init(std::string_view text, Action callback, float delaySec);

  virtual void ConfirmBtnClickHandler();
  void Created() override;
  void Enabled() override;
  COMPONENT(DelayConfirmDialog, Dialog, myContent, myConfirmBtn, myConfirmText)

 private:
  Routine DelayEnableBtn();
  Weak<Label> myContent;
  Weak<Button> myConfirmBtn;
  Weak<Label> myConfirmText;
  Text myConfirmStr;
  // When the countdown began, and how many seconds it takes. It goes on while another window covers this one.
  double myStart = 0;
  float myDelay = 0;
  RoutineSlot myCountdown;
};
