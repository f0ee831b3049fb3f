// The lobby's buttons that offer a reward for watching an ad.

#include "account/me.h"
#include "lobby/lobby_ui_root.h"
#include "shop/ad_manager.h"
#include "ui/controls/press_buttons.h"
#include "ui/windows/global_ui_manager.h"

// Shows what a placement's ad gives, while one can be watched.
class AdButtonBase : public PlayerUIBase {
 public:
  void ConfirmCallback() { AdManager::Instance()->ShowRewardAd(myAdId); }
  void Created() override { myBtn->OnClick.Add(this, &AdButtonBase::OnClick); }
  COMPONENT(AdButtonBase, PlayerUIBase, myAdId, myBtn, Content)

 protected:
  virtual bool Show(AdErrCode, const AdRewardItem&) { return false; }  // draws the reward; false hides the button
  Weak<Node> Content;

 private:
  void HandlePlayerUpdate() override;
  void RefreshUI();
  void OnClick();

  AdPlacement myAdId{};
  Weak<Button> myBtn;
  int64_t myClickTime = 0;
};
REGISTER_COMPONENT(AdButtonBase)

void AdButtonBase::HandlePlayerUpdate() {
  Me().OnPlayerAdRewardUpdate.Add(this, [this](Player&) { RefreshUI(); });
  AdManager::Instance()->OnAdClose.Add(this, [this](AdPlacement) { RefreshUI(); });
  RefreshUI();
}

void AdButtonBase::RefreshUI() {
  auto item = AdRewardManager::ItemOf(myAdId);
  Content->SetActive(item && Show(AdManager::Instance()->IsRewardAdEnable(myAdId), *item));
}

// An ad takes a moment to appear. Who clicks again meanwhile doesn't want to see two.
void AdButtonBase::OnClick() {
  constexpr int64_t kLeastPause = 1500;  // ms
  int64_t now = TimeManager::GetTime();
  bool isSecondClick = now - myClickTime < kLeastPause;
  myClickTime = now;
  if (!isSecondClick) ConfirmCallback();
}

class AdBtn : public AdButtonBase {
 public:
  COMPONENT(AdBtn, AdButtonBase, AlwaysShow, myAmountText, myAmountStr)

 private:
  bool Show(AdErrCode code, const AdRewardItem& item) override;

  bool AlwaysShow = false;  // grey while no ad is ready
  Weak<Label> myAmountText;
  Text myAmountStr = "AdBtn.amount";
};
REGISTER_COMPONENT(AdBtn)

bool AdBtn::Show(AdErrCode code, const AdRewardItem& item) {
  myAmountText->text = LanguageManager::GetText(myAmountStr, item.Amount);
  GlobalUIManager::Instance()->SetUIGray(*Content, code != AdErrCode::Success);
  return code == AdErrCode::Success || (AlwaysShow && code != AdErrCode::NoSupport);
}

// An AdBtn for the lobby. It names the kind of the reward, not the amount, and is never shown grey.
class LobbyFlyerBtn : public AdButtonBase {
 public:
  COMPONENT(LobbyFlyerBtn, AdButtonBase, myText, myTextStr)

 private:
  bool Show(AdErrCode code, const AdRewardItem& item) override;

  Weak<Label> myText;
  Text myTextStr = "AdBtn.free";
};
REGISTER_COMPONENT(LobbyFlyerBtn)

bool LobbyFlyerBtn::Show(AdErrCode code, const AdRewardItem& item) {
  myText->text = LanguageManager::GetText(myTextStr, LanguageManager::GetEnumName(item.Type));
  return code == AdErrCode::Success;
}

// Offers the same ad as LobbyFlyerBtn, but as a thing of the lobby's scene that flies there with the reward.
class AdFlyerBtn : public LobbyUIBase {
 public:
  void ConfirmCallback() { AdManager::Instance()->ShowRewardAd(AdPlacement::LobbyFlyer); }
  void Created() override { myButton->OnClick.Add(this, &AdFlyerBtn::ConfirmCallback); }
  COMPONENT(AdFlyerBtn, LobbyUIBase, myButton, myMoneyFlyer, myDiamondFlyer)

 private:
  void HandlePlayerUpdate() override;
  void OnRootUIReady() override;

  Weak<ModelButton> myButton;
  Weak<Node> myMoneyFlyer, myDiamondFlyer;
};
REGISTER_COMPONENT(AdFlyerBtn)

void AdFlyerBtn::HandlePlayerUpdate() {
  Me().OnPlayerAdRewardUpdate.Add(this, [this](Player&) { OnRootUIReady(); });
}

void AdFlyerBtn::OnRootUIReady() {
  auto item = AdRewardManager::ItemOf(AdPlacement::LobbyFlyer);
  bool offered = item && AdManager::Instance()->IsRewardAdEnable(AdPlacement::LobbyFlyer) == AdErrCode::Success;
  myMoneyFlyer->SetActive(offered && item->Type == AdRewardItemType::Money);
  myDiamondFlyer->SetActive(offered && item->Type == AdRewardItemType::Diamond);
  myButton->SetEnableButton(offered);
}
