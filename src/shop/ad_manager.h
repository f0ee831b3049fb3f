#pragma once
// Rewards for watching ads. There is no provider of ads, so none is ever available; one that is added reports to
// AdManager, and calls AdRewardManager::DoShowAd before each ad.

#include "core/callback.h"
#include "engine/world.h"
#include "shop/records.h"

ENUM(AdErrCode, Success, NotInit, PlayerNotReady, RewardItemNotReady, SDKAdNotReady, NoSupport)

// What a provider is told of the player.
struct PlayerInfo {
  int32_t PlayerId = 0;
  bool HasPassGuide = false, HasPay = false;
};

struct OperPlayerAdOperation {  // goes out again after a reconnect; the reply may be none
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
  AdErrCode IsPlayerRewardEnable(AdPlacement placement) const;
  AdErrCode IsRewardAdEnable(AdPlacement placement) const;
  void CheckRewardAdEnable(AdPlacement placement, Callback<void(AdErrCode)> callback) const;
  void ShowRewardAd(AdPlacement placement);
  bool TryShowRewardAd(AdPlacement placement);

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

// Credits an ad's reward once the server has accepted it and the ad has closed, whichever comes first.
class AdRewardManager : public MonoSingleton<AdRewardManager> {
 public:
  MulAction<const PlayerInfo&> OnPlayerInit;
  bool IsPlayerInited = false;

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

  std::optional<AdRewardItem> CurrentAdItem;
  bool RewardDidCallback = false, AdDidClosed = false;
};
