#pragma once
// Panels of the launch screen with a notice for the player.

#include "engine/ui/buttons.h"
#include "startup/server_list.h"

class LaunchNoticeUI : public Component {
 public:
  Event<> OnClose, OnConfirm;  // The player has pressed a button. The panel is hidden after it.

  void Init(const UpdateNotice& notice);
  void Created() override;
  COMPONENT(LaunchNoticeUI, Component, myTitle, myText, Optional, myCloseBtn, myConfirmBtn)

 private:
  Weak<Label> myTitle, myText;
  Weak<Button> myCloseBtn, myConfirmBtn;  // each may be left out
};

// A text in a panel that grows with it.
class LaunchUpdateUI : public Component {
 public:
  void Init(const Text& content);
  COMPONENT(LaunchUpdateUI, Component, myText)

 private:
  Weak<Label> myText;
};
