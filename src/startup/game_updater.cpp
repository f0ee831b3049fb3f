#include "startup/game_updater.h"

#include "core/language_manager.h"
#include "engine/register_component.h"
#include "startup/ab_caching.h"
#include "startup/assets_by_path.h"
#include "startup/lua_hot_fixer.h"

REGISTER_COMPONENT(GameUpdater)

void GameUpdater::StartUpdate(std::string remoteUrl, LoadStrategy loadStrategy, bool useHotFix) {
  ABUtil::RemoteAssetBundlePath = std::move(remoteUrl);
  ABCaching::Init();
  Run(OnUpdateGame(loadStrategy, useHotFix));
}

Routine GameUpdater::OnUpdateGame(LoadStrategy loadStrategy, bool useHotFix) {
  try {
    if (loadStrategy == LoadStrategy::PUBLISH) co_await Downloader.StartDownload_Hybrid();
    if (loadStrategy == LoadStrategy::DEBUG_STREAMING) co_await Downloader.StartDownload_Streaming();
    if (loadStrategy == LoadStrategy::DEBUG_CACHING) co_await Downloader.StartDownload_Caching();
  } catch (const std::exception& error) {
    OnFailed(error.what());
    co_return;
  }
  LogUtils::Info("更新完成!!!");  // "The update is complete."
  if (!CreateResourceManger(useHotFix)) {
    // One of the cache's packages may be broken. The next attempt downloads them anew. The player reads: "The assets
    // can't be opened. Try again with a good link."
    ABCaching::CleanCache();
    OnFailed(LanguageManager::GetText("初始化资源异常, 请确保网络连接正常后重试"));
    co_return;
  }
  co_await Seconds(0.2);  // The full bar can be seen for a moment.
  OnSuccess();
}

bool GameUpdater::CreateResourceManger(bool useHotFix) {
  try {
    ResourcesManager::Instance().Init(Downloader.TargetManifest(), Downloader.ResultCaching());
    if (useHotFix) LuaHotFixer::Instance().Init();
    return true;
  } catch (const std::exception& error) {
    LogUtils::Error("init resourcesmanager failed!!! {}", error.what());
    return false;
  }
}
