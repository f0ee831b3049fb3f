#pragma once
// Rewards for watching ads. So far the client has no provider of ads, so that no ad is ever available. Whoever adds one
// lets it report to AdManager, and calls AdRewardManager::DoShowAd before each ad. A placement is the reason for which
// an ad is offered, such as the key pool.

#include "core/callback.h"
#include "engine/world.h"
#include "shop/records.h"

ENUM(AdErrCode, Success, NotInit, PlayerNotReady, RewardItemNotReady, SDKAdNotReady, NoSupport)

// What a provider is told of the player.
struct PlayerInfo {
  int32_t PlayerId = 0;
  bool HasPassGuide = false, HasPay = false;
};

// Tells the server what the player has done with an ad. It is sent again if the link breaks before the reply.
// `response` may be null.
struct OperPlayerAdOperation {
  using Answer = Callback<void(const Ref<PlayerAdOperationResponse>& response, int32_t errCode)>;
  static void DoOperation(AdPlacement placement, AdUserOperation operation, Answer callback = {},
                          Answer errCallback = {});
};

struct OperPlayerInitAdAbTest {
  static void DoOperation(const Map<AdPlacement, Text>& config, Callback<void(int32_t)> callback = {},
                          Callback<void(int32_t errCode)> errCallback = {});
};

class AdManager : public MonoSingleton<AdManager> {
 public:
  MulAction<AdPlacement> OnAdOpen, OnAdClose;
  Map<Text, AdPlacement> PlacementAdDict;  // by the provider's ids
  PlayerInfo Player;

  static void Init();
  static bool EnableInCurrentChannel();
  AdErrCode IsPlayerRewardEnable(AdPlacement placement) const;  // without asking whether an ad has been loaded
  AdErrCode IsRewardAdEnable(AdPlacement placement) const;      // whether an ad can be shown now
  void CheckRewardAdEnable(AdPlacement placement, Callback<void(AdErrCode)> callback) const;
  void ShowRewardAd(AdPlacement placement);     // tells the player when there is none
  bool TryShowRewardAd(AdPlacement placement);  // false when there is none

  // What a provider reports.
  void RewardAdLoadSuccess(const Text&, const Text&) { IsAdReady = true; }
  void RewardAdLoadFailed(const Text&, const Text&) { IsAdReady = false; }
  void RewardAdDidOpenCallback(const Text& id, const Text&) { Report(id, AdUserOperation::WatchReward); }
  void RewardAdDidClickCallback(const Text& id, const Text&) { Report(id, AdUserOperation::ClickReward); }
  void RewardAdDidGivenCallback(const Text& id, const Text&) { Report(id, AdUserOperation::GivenReward); }
  void RewardAdDidAbandonCallback(const Text& id, const Text&) { Report(id, AdUserOperation::AbandonReward); }
  void RewardAdDidCloseCallback(const Text& id, const Text&) { Report(id, AdUserOperation::CloseRewrad); }

  void Started() override;
  COMPONENT(AdManager, Component)

 private:
  void Report(const Text& id, AdUserOperation operation);

  bool IsAdReady = false;
};

// Gives the player the reward for an ad as soon as both have happened: the server has accepted it, and the ad has
// closed.
class AdRewardManager : public MonoSingleton<AdRewardManager> {
 public:
  MulAction<const PlayerInfo&> OnPlayerInit;
  bool IsPlayerInited = false;

  static Ref<AdRewardItem> ItemOf(AdPlacement placement);  // what the placement's ads give; null for nothing
  AdErrCode IsAdRewardEnable(AdPlacement placement) const;
  void DoShowAd(AdPlacement placement);
  void PlayerOperateAd(AdPlacement placement, AdUserOperation operation);
  void TryCompensateAdReward();
  void PopupConfirm(AdRewardItemType type, int32_t count, Callback<void()> callback, Callback<void()> cancelCallback);
  void InitAbTestConfig(const Map<AdPlacement, Text>& configDict);

  void Started() override;
  COMPONENT(AdRewardManager, Component)

 private:
  void PlayerChanged();
  void DoAdReward();

  std::optional<AdRewardItem> CurrentAdItem;  // the reward for the ad that is shown
  bool RewardDidCallback = false;             // The server has replied.
  bool AdDidClosed = false;
};
