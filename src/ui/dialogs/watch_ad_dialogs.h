#pragma once
#include "protocol/enums.h"
#include "ui/dialogs/dialog.h"

// Asks whether to watch an advert for a reward.
class WatchAdConfirmDialog : public Dialog {
 public:
  static void Popup(AdRewardItemType type, int32_t amount, Action callback, Action cancelCallback = {});
  void Init(AdRewardItemType type, int32_t amount, Action callback, Action cancelCallback);

  virtual void ConfirmBtnClickHandler();
  virtual void CancelBtnClickHandler();
  void Created() override;
  COMPONENT(WatchAdConfirmDialog, Dialog, myContent, myIcon, myConfirmBtn, myCancelBtn)

 private:
  Weak<Label> myContent;
  Weak<Picture> myIcon;
  Weak<Button> myConfirmBtn, myCancelBtn;
};

// Shows what an advert has earned; the action runs when the player closes it.
class WatchAdRewardDialog : public Dialog {
 public:
  static void Popup(AdRewardItemType type, int32_t amount, Action callback = {});
  void Init(AdRewardItemType type, int32_t amount, Action callback);
  COMPONENT(WatchAdRewardDialog, Dialog, myContent, myIcon)

 private:
  Weak<Label> myContent;
  Weak<Picture> myIcon;
};
