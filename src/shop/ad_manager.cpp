#include "shop/ad_manager.h"

#include "account/me.h"
#include "core/resouce_utils.h"
#include "net/push.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "startup/client_config_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/dialogs/watch_ad_dialogs.h"

CONFIG_STEP(AdManager)
REGISTER_COMPONENT(AdManager)
REGISTER_COMPONENT(AdRewardManager)

Ref<AdRewardItem> AdRewardManager::ItemOf(AdPlacement placement) {
  return MeManager::MainPlayer() ? Me().AdRewardDict.Get(placement) : nullptr;
}

// How many ads the player has watched there today, whatever they gave him.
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
    // Only what the server gives besides. The reward for the ad itself isn't in this list: DoAdReward books that.
    if (rep) Me().Award(rep->RewardList, DCSourceOperate::RewardAd);
    callback(rep, /*errCode=*/0);
  };
  constexpr bool kSendAgainAfterReconnect = true;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_AD_OPERATION, req, errCallback, accepted, kSendAgainAfterReconnect);
}

// Tells the server which variant of an A/B test the player has at each placement of ads. Both callbacks get the error
// code, which is always 0 for `callback`.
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

static Set<Text> sSupportChannel;  // the channels in which there are ads; absent until the file is read

void AdManager::Init() {
  sSupportChannel = Empty;
  for (auto& channel : ResouceUtils::LoadLines("AssetBundles/Config/ad_channel.txt")) sSupportChannel.Add(channel);
}

void AdManager::Started() {
  AdRewardManager::Instance()->OnPlayerInit.Add(this, [this](const PlayerInfo& info) { Player = info; });
}

bool AdManager::EnableInCurrentChannel() { return sSupportChannel.contains(ClientConfigManager::Channel()); }

// There is no provider of ads yet, so the answer is never Success.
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

bool AdManager::TryShowRewardAd(AdPlacement) { return false; }  // as there is no provider

void AdManager::ShowRewardAd(AdPlacement placement) {
  if (!TryShowRewardAd(placement)) Prompts::Tell("no_ad_available");
}

// `id` is the provider's own name for the placement of an ad.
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

// Another player may have logged in. Tells AdManager what a provider of ads wants to know of him.
void AdRewardManager::PlayerChanged() {
  constexpr int32_t kGuidedMatches = 3;  // New players are led through so many.
  auto& player = MeManager::MainPlayer();
  IsPlayerInited = bool(player);
  if (!player) return;
  OnPlayerInit(
      {.PlayerId = player->Id, .HasPassGuide = player->DataEndCount > kGuidedMatches, .HasPay = player->HasPay});
}

AdErrCode AdRewardManager::IsAdRewardEnable(AdPlacement placement) const {
  if (!MeManager::MainPlayer()) return AdErrCode::PlayerNotReady;
  return ItemOf(placement) && ItemOf(placement)->Enable ? AdErrCode::Success : AdErrCode::RewardItemNotReady;
}

// Called before an ad is shown: notes the reward for it, and that neither the reply nor the end of the ad has come.
void AdRewardManager::DoShowAd(AdPlacement placement) {
  RewardDidCallback = AdDidClosed = false;
  CurrentAdItem.reset();
  if (auto item = ItemOf(placement)) CurrentAdItem = *item;
}

// Tells the server what the player has done with an ad. The ad's end and the reply may come in either order.
void AdRewardManager::PlayerOperateAd(AdPlacement placement, AdUserOperation operation) {
  if (operation == AdUserOperation::GivenReward) {
    auto accepted = [this] {
      RewardDidCallback = true;
      DoAdReward();
    };
    auto refused = [this] {
      RewardDidCallback = true;
      CurrentAdItem.reset();  // so that the end of the ad gives him nothing
    };
    return OperPlayerAdOperation::DoOperation(placement, operation, {this, accepted}, {this, refused});
  }
  OperPlayerAdOperation::DoOperation(placement, operation);
  if (operation == AdUserOperation::CloseRewrad) {
    AdDidClosed = true;
    DoAdReward();
  }
}

static PlayerItemType CurrencyOf(AdRewardItemType type) {
  if (type == AdRewardItemType::KeyPool) return PlayerItemType::KeyPool;
  if (type == AdRewardItemType::Money) return PlayerItemType::Money;
  return PlayerItemType::Diamond;
}

// Gives the reward once the server has accepted it and the ad is closed, whichever comes last.
void AdRewardManager::DoAdReward() {
  if (!RewardDidCallback || !AdDidClosed || !CurrentAdItem) return;
  auto item = *CurrentAdItem;
  CurrentAdItem.reset();
  WatchAdRewardDialog::Popup(item.Type, item.Amount, [item, player = MeManager::MainPlayer()] {
    if (item.Type == AdRewardItemType::BlackCoin) return;  // The client doesn't book these by itself.
    player->AwardPlayerItem(CurrencyOf(item.Type), item.Amount, DCSourceOperate::RewardAd);
  });
}

// ---- for whoever adds a provider of ads: nothing calls these three yet

// Asks for the rewards of ads that the player has watched without getting anything for them.
void AdRewardManager::TryCompensateAdReward() {
  for (auto& [placement, item] : Me().AdRewardDict) {
    bool isOwed = item && item->Enable && item->Reward;
    if (isOwed) OperPlayerAdOperation::DoOperation(placement, AdUserOperation::CompensateRewardNormal);
  }
}

void AdRewardManager::PopupConfirm(AdRewardItemType type, int32_t count, Callback<void()> callback,
                                   Callback<void()> cancelCallback) {
  WatchAdConfirmDialog::Popup(type, count, callback, cancelCallback);
}

void AdRewardManager::InitAbTestConfig(const Map<AdPlacement, Text>& configDict) {
  OperPlayerInitAdAbTest::DoOperation(configDict);
}
