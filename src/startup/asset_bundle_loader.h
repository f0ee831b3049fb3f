#pragma once
// The open packages. One is opened at its first use, behind those that it depends on, and stays open.

#include "startup/bundle_path_parser.h"

class AssetBundleLoader {
 public:
  void Init(Ptr<const BundlePathParser> parser, Ref<PackageManifest> manifest);
  Ref<AssetPackage> Open(const Text& name);  // null when it can't be opened, which is logged
  // For a damaged package: removes its file from the cache, so that the next start downloads it again.
  void Discard(const Text& name);

 private:
  Ref<AssetPackage> DoLoadAssetBundle(const Text& name);
  Ptr<const BundlePathParser> myParser;  // knows where each package lies, and its hash
  Ref<PackageManifest> myTargetManifest;
  Map<Text, Ref<AssetPackage>> myBundles;
};
