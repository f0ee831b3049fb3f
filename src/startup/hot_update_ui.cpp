#include "startup/hot_update_ui.h"

#include "core/language_manager.h"
#include "engine/register_component.h"
#include "startup/channel_manager.h"
#include "startup/version_manager.h"

REGISTER_COMPONENT(HotUpdateUI)

namespace {

Text SizeText(int64_t size) {
  // The web server may not tell any sizes. The server list then says about how much it is.
  if (size < 1) size = ChannelManager::CurrentServer().updateSize;
  bool large = size > HotUpdateUI::MbSize;
  return std::to_string(size / (large ? HotUpdateUI::MbSize : 1024)) + (large ? "M" : "K");
}

// The newest notice of the hot fixes that this client lacks.
const UpdateNotice* HotFixNotice() {
  int32_t present = VersionManager::HotFixVersion;
  int32_t next = VersionManager::GetHotFixVersion(ChannelManager::CurrentServer().version);
  LogUtils::Info("hotfixVersion:{}\tnewHotfixVersion:{}", present, next);
  const UpdateNotice* found = nullptr;
  int32_t newest = present;
  for (auto& [version, notice] : ChannelManager::CurrentServer().hotfixNotices) {
    if (notice.show && version > newest && version <= next) {
      found = &notice;
      newest = version;
    }
  }
  return found;
}

}  // namespace

void HotUpdateUI::Created() {
  myUpdater->OnSuccess.Add(this, &HotUpdateUI::OnSuccess);
  myUpdater->OnFailed.Add(this, [this](const Text& error) { OnUpdateFailed(error); });
  myUpdater->Downloader.ProgressEvent.Add(this, [this](float progress) { mySlider->SetValue(progress); });
  myUpdater->Downloader.DownloadEvent.Add(this, &HotUpdateUI::OnDownloadEvent);
}

void HotUpdateUI::StartUpdate(GameUpdater::LoadStrategy loadStrategy) {
  ShowText("Launch.loading");
  mySlider->SetValue(0);
  // This address holds the packages for all platforms.
  myUpdater->StartUpdate(ChannelManager::CurrentServer().assetBundleUrlAndroid, loadStrategy, /*useHotFix=*/true);
}

void HotUpdateUI::OnSuccess() {
  mySlider->SetValue(1);
  ShowText("Launch.end");
  // Noted even if the server has switched the hot fixes off (disableHotFix): it would refuse a client with an older
  // number.
  VersionManager::SetHotFixVersion(ChannelManager::CurrentServer().version);
  OnUpdateSuccess();
}

// The updater has found out how much is to be downloaded, and waits until `feedBack` says whether it may. The player is
// asked if the server wants that and has a notice on this update; otherwise the download begins at once.
void HotUpdateUI::OnDownloadEvent(int32_t downloadCount, int64_t downloadSize, FeedBack feedBack) {
  // With disableHotFix the client is to use what came with the app, so there is nothing to ask the player.
  if (downloadCount == 0 || ChannelManager::CurrentServer().disableHotFix)
    return feedBack->FeedBack(/*continueDownload=*/true);
  auto* notice = ChannelManager::CurrentServer().showUpdateConfirm ? HotFixNotice() : nullptr;
  if (!notice) return AllowDownload(feedBack);
  UpdateNotice question = *notice;
  question.content = LanguageManager::TextOrItself(notice->content) + "\n\n" +
                     LanguageManager::GetText("Launch.confirm", SizeText(downloadSize));
  myHotfixNoticeDialog->node->SetActive(true);
  myHotfixNoticeDialog->Init(question);
  myHotfixNoticeDialog->OnConfirm.Add(this, [this, feedBack] { AllowDownload(feedBack); });
  myHotfixNoticeDialog->OnClose.Add(this, [feedBack] { feedBack->FeedBack(/*continueDownload=*/false); });
}

void HotUpdateUI::AllowDownload(const FeedBack& feedBack) {
  ShowText("Launch.updating");
  feedBack->FeedBack(/*continueDownload=*/true);
}

void HotUpdateUI::ShowText(std::string_view key) { mySliderText->text = LanguageManager::GetText(key); }
