#pragma once
// Brings the cache folder in line with a server's list of packages: asks, downloads, deletes, and writes
// the index last, so that an update that breaks off leaves nothing trusted that isn't whole.

#include "core/event.h"
#include "engine/routine.h"
#include "startup/ab_util.h"

// What ends an update; the text is for the player.
struct UpdateError : std::runtime_error {
  using std::runtime_error::runtime_error;
};

class AssetBundleDownloader {
 public:
  // Whether the download may begin: the update waits until one of the listeners answers.
  class IFeedBack : public RefCounted {
   public:
    void FeedBack(bool continueDownload);
    bool Done() const { return myDone; }
    bool Result() const { return myResult; }

   private:
    bool myDone = false, myResult = true;
  };

  MulAction<float> ProgressEvent;                             // 0 to 1
  MulAction<int32_t, int64_t, Ref<IFeedBack>> DownloadEvent;  // number of packages, and their bytes as far as known

  // Each finds out which packages the client is to use, brings the cache up to date for them, and sets TargetManifest
  // and ResultCaching. Throws an UpdateError when that fails.
  Routine StartDownload_Streaming();  // uses only the packages that come with the app
  Routine StartDownload_Caching();    // uses only the server's packages
  Routine StartDownload_Hybrid();     // downloads from the server only what the app hasn't got

  const Ref<PackageManifest>& TargetManifest() const { return myTargetManifest; }
  const ABMetaNodes& ResultCaching() const { return myResultCaching; }  // to be opened from the cache

 private:
  void ReadStreamingManifest();
  Routine ReadRemoteManifest();
  Routine UpdateCache(ABMetaNodes diff);
  Routine ProcessDiff(List<ABMetaNode> nodes);
  Routine PromptDownload(const List<ABMetaNode>& nodes);
  Routine DownloadMetaNode(const ABMetaNode& node);

  Ref<PackageManifest> myStreamingManifest, myRemoteManifest, myTargetManifest;
  ABMetaNodes myResultCaching;
};
