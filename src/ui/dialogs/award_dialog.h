#pragma once
#include "ui/dialogs/dialog.h"

// Shows an item of the collection that the player has won.
class AwardDialog : public Dialog {
 public:
  static Ptr<AwardDialog> Popup(std::string_view text, int32_t awardId, int32_t awardCount, Action callback);
  void Init(std::string_view text, int32_t awardId, int32_t awardCount, Action callback);
  void SetConfirmText(std::string_view text);

  virtual void ConfirmBtnClickHandler();
  void Created() override;
  COMPONENT(AwardDialog, Dialog, myCollectionItemUI, myContent, myConfirmBtn, myConfirmText)

 private:
  Weak<Node> myCollectionItemUI;
  Weak<Label> myContent;
  Weak<Button> myConfirmBtn;
  Weak<Label> myConfirmText;
};
