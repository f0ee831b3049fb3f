#pragma once
// The launch's update: the packages first, then the loader of assets, then the scripts that mend the client.

#include "engine/component.h"
#include "startup/asset_bundle_downloader.h"

class GameUpdater : public Component {
 public:
  enum class LoadStrategy {
    DEVELOP,          // no packages at all
    PUBLISH,          // the app's own, and from the server what differs
    DEBUG_STREAMING,  // only the app's own
    DEBUG_CACHING     // all from the server
  };

  Event<> OnSuccess;
  Event<const Text&> OnFailed;  // with the text for the player
  AssetBundleDownloader Downloader;

  // Downloads, then prepares the assets and the scripts. At the end either OnSuccess or OnFailed is raised.
  void StartUpdate(std::string remoteUrl, LoadStrategy loadStrategy, bool useHotFix);

 private:
  Routine OnUpdateGame(LoadStrategy loadStrategy, bool useHotFix);
  bool CreateResourceManger(bool useHotFix);

 public:
  COMPONENT(GameUpdater, Component)
};
