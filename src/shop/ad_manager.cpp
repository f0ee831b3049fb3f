#include "shop/ad_manager.h"

#include "account/me.h"
#include "core/resouce_utils.h"
#include "engine/template.h"
#include "lobby/lobby_ui_root.h"
#include "protocol/req_type.h"
#include "startup/client_config_manager.h"
#include "ui/controls/press_buttons.h"
#include "ui/dialogs/prompts.h"
#include "ui/dialogs/watch_ad_dialogs.h"
#include "ui/parts.h"
#include "ui/windows/global_ui_manager.h"

CONFIG_STEP(AdManager)
REGISTER_COMPONENT(AdManager)
REGISTER_COMPONENT(AdRewardManager)

static Ref<AdRewardItem> ItemOf(AdPlacement placement) {
  return MeManager::MainPlayer() ? Me().AdRewardDict.Get(placement) : nullptr;
}

int32_t AdRewardItem::GetTotalTimes() const {
  int32_t total = 0;
  for (auto& [type, times] : TimesDict) total += times;
  return total;
}

// ---- requests and the push

void OperPlayerAdOperation::DoOperation(AdPlacement placement, AdUserOperation operation, Answer callback,
                                        Answer errCallback) {
  auto req = New<PlayerAdOperationRequest>();
  req->Placement = placement;
  req->AdOperation = operation;
  auto accepted = [=](const Ref<PlayerAdOperationResponse>& rep) {
    if (rep) Me().Award(rep->RewardList, DCSourceOperate::RewardAd);
    callback(rep, 0);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_AD_OPERATION, req, errCallback, accepted, true);
}

void OperPlayerInitAdAbTest::DoOperation(const Map<AdPlacement, Text>& config, Callback<void(int32_t)> callback,
                                         Callback<void(int32_t)> errCallback) {
  auto req = New<PlayerInitAdAbTestRequest>();
  req->ConfigDict = config;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_AD_INIT_ABTEST, req, errCallback, callback);
}

static void MsgPlayerUpdateAdReward(Player& player, const PlayerUpdateAdRewardMsg& msg) {
  player.UpdateAdReward(msg.AdRewardDict);
}
PLAYER_PUSH(PLAYER_UPDATE_AD_REWARD, MsgPlayerUpdateAdReward)

// ---- towards a provider

static Set<Text> sSupportChannel;  // absent until it is read

void AdManager::Init() {
  sSupportChannel = Empty;
  for (auto& channel : ResouceUtils::LoadLines("AssetBundles/Config/ad_channel.txt")) sSupportChannel.Add(channel);
}

void AdManager::Started() {
  AdRewardManager::Instance()->OnPlayerInit.Add(this, [this](const PlayerInfo& info) { Player = info; });
}

bool AdManager::EnableInCurrentChannel() { return sSupportChannel.contains(ClientConfigManager::Channel()); }

AdErrCode AdManager::IsPlayerRewardEnable(AdPlacement) const {
  return sSupportChannel.IsAbsent() ? AdErrCode::NotInit : AdErrCode::NoSupport;
}

AdErrCode AdManager::IsRewardAdEnable(AdPlacement placement) const {
  AdErrCode code = IsPlayerRewardEnable(placement);
  return code == AdErrCode::Success && !IsAdReady ? AdErrCode::SDKAdNotReady : code;
}

void AdManager::CheckRewardAdEnable(AdPlacement placement, Callback<void(AdErrCode)> callback) const {
  callback(IsRewardAdEnable(placement));
}

bool AdManager::TryShowRewardAd(AdPlacement) { return false; }

void AdManager::ShowRewardAd(AdPlacement placement) {
  if (!TryShowRewardAd(placement)) Prompts::Tell("no_ad_available");
}

void AdManager::Report(const Text& id, AdUserOperation operation) {
  if (!PlacementAdDict.contains(id)) return;
  AdPlacement placement = PlacementAdDict.at(id);
  AdRewardManager::Instance()->PlayerOperateAd(placement, operation);
  if (operation == AdUserOperation::WatchReward) OnAdOpen(placement);
  if (operation == AdUserOperation::CloseRewrad) OnAdClose(placement);
}

// ---- the rewards

void AdRewardManager::Started() {
  MeManager::Instance()->OnPlayerUpdate.Add(this, &AdRewardManager::PlayerChanged);
  PlayerChanged();
}

void AdRewardManager::PlayerChanged() {
  auto& player = MeManager::MainPlayer();
  if ((IsPlayerInited = bool(player))) OnPlayerInit({player->Id, player->DataEndCount > 3, player->HasPay});
}

AdErrCode AdRewardManager::IsAdRewardEnable(AdPlacement placement) const {
  if (!MeManager::MainPlayer()) return AdErrCode::PlayerNotReady;
  return ItemOf(placement) && ItemOf(placement)->Enable ? AdErrCode::Success : AdErrCode::RewardItemNotReady;
}

void AdRewardManager::DoShowAd(AdPlacement placement) {
  RewardDidCallback = AdDidClosed = false;
  CurrentAdItem.reset();
  if (auto item = ItemOf(placement)) CurrentAdItem = *item;
}

void AdRewardManager::PlayerOperateAd(AdPlacement placement, AdUserOperation operation) {
  if (operation == AdUserOperation::GivenReward) {
    return OperPlayerAdOperation::DoOperation(placement, operation,
                                              {this,
                                               [this] {
                                                 RewardDidCallback = true;
                                                 DoAdReward();
                                               }},
                                              {this, [this] {
                                                 RewardDidCallback = true;
                                                 CurrentAdItem.reset();
                                               }});
  }
  OperPlayerAdOperation::DoOperation(placement, operation);
  if (operation == AdUserOperation::CloseRewrad) {
    AdDidClosed = true;
    DoAdReward();
  }
}

void AdRewardManager::DoAdReward() {
  if (!RewardDidCallback || !AdDidClosed || !CurrentAdItem) return;
  auto item = *std::exchange(CurrentAdItem, std::nullopt);
  WatchAdRewardDialog::Popup(item.Type, item.Amount, [item, player = MeManager::MainPlayer()] {
    using enum AdRewardItemType;
    if (item.Type == BlackCoin) return;
    auto type = PlayerItemType::Diamond;
    if (item.Type == KeyPool)
      type = PlayerItemType::KeyPool;
    else if (item.Type == Money)
      type = PlayerItemType::Money;
    player->AwardPlayerItem(type, item.Amount, DCSourceOperate::RewardAd);
  });
}

void AdRewardManager::TryCompensateAdReward() {
  for (auto& [placement, item] : Me().AdRewardDict)
    if (item && item->Enable && item->Reward)
      OperPlayerAdOperation::DoOperation(placement, AdUserOperation::CompensateRewardNormal);
}

void AdRewardManager::PopupConfirm(AdRewardItemType type, int32_t count, Callback<void()> callback,
                                   Callback<void()> cancelCallback) {
  WatchAdConfirmDialog::Popup(type, count, callback, cancelCallback);
}

void AdRewardManager::InitAbTestConfig(const Map<AdPlacement, Text>& configDict) {
  OperPlayerInitAdAbTest::DoOperation(configDict);
}

// ---- buttons

// Shows what a placement's ad gives, while one can be watched.
class AdButtonBase : public PlayerUIBase {
 public:
  void ConfirmCallback() { AdManager::Instance()->ShowRewardAd(myAdId); }
  void Created() override { myBtn->OnClick.Add(this, &AdButtonBase::OnClick); }
  COMPONENT(AdButtonBase, PlayerUIBase, myAdId, myBtn, Content)

 protected:
  virtual bool Show(AdErrCode, const AdRewardItem&) { return false; }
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
  auto item = ItemOf(myAdId);
  Content->SetActive(item && Show(AdManager::Instance()->IsRewardAdEnable(myAdId), *item));
}

void AdButtonBase::OnClick() {
  constexpr int64_t kLeastPause = 1500;
  int64_t now = TimeManager::GetTime();
  if (now - std::exchange(myClickTime, now) >= kLeastPause) ConfirmCallback();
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

// The same as a thing that flies through the lobby.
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
  auto item = ItemOf(AdPlacement::LobbyFlyer);
  bool offered = item && AdManager::Instance()->IsRewardAdEnable(AdPlacement::LobbyFlyer) == AdErrCode::Success;
  myMoneyFlyer->SetActive(offered && item->Type == AdRewardItemType::Money);
  myDiamondFlyer->SetActive(offered && item->Type == AdRewardItemType::Diamond);
  myButton->SetEnableButton(offered);
}
