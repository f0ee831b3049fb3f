#pragma once
// The launch screen's update: its progress, and the question whether a download may begin.

#include "startup/game_updater.h"
#include "startup/launch_notice_ui.h"

class Slider;

class HotUpdateUI : public Component {
 public:
  static constexpr int64_t MbSize = 1'048'576;
  Event<> OnUpdateSuccess;
  Event<const Text&> OnUpdateFailed;

  void StartUpdate(GameUpdater::LoadStrategy loadStrategy);
  void Created() override;
  COMPONENT(HotUpdateUI, Component, myUpdater, mySlider, mySliderText, myHotfixNoticeDialog)

 private:
  using FeedBack = Ref<AssetBundleDownloader::IFeedBack>;
  void OnSuccess();
  void OnDownloadEvent(int32_t downloadCount, int64_t downloadSize, FeedBack feedBack);
  void AllowDownload(const FeedBack& feedBack);
  void ShowText(std::string_view key);

  Weak<GameUpdater> myUpdater;
  Weak<Slider> mySlider;
  Weak<Label> mySliderText;
  Weak<LaunchNoticeUI> myHotfixNoticeDialog;
};
