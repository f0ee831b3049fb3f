/*
 * Opens packages at request from the manifest given to Init, which must run first, and keeps those
 * that open in a map by name. Open sees to the missing dependencies before the package itself;
 * both go through DoLoadAssetBundle, which turns a failure into a log line and null.
 */
#include "startup/asset_bundle_loader.h"

#include "core/log.h"

void AssetBundleLoader::Init(Ptr<const BundlePathParser> parser, Ref<PackageManifest> manifest) {
  myParser = parser;
  myTargetManifest = std::move(manifest);
  myBundles = Empty;
}

Ref<AssetPackage> AssetBundleLoader::Open(const Text& name) {
  if (auto* open = myBundles.Find(name)) return *open;
  // The list of dependencies also names the indirect ones.
  for (auto& needed : myTargetManifest->packages.at(name).dependencies)
    if (!myBundles.contains(needed)) DoLoadAssetBundle(needed);
  return DoLoadAssetBundle(name);
}

Ref<AssetPackage> AssetBundleLoader::DoLoadAssetBundle(const Text& name) {
  auto bundle = myParser->GetBundleMeta(name);
  if (!bundle) {
    LogUtils::Error("loadfromfile return null: {}", name);
    return nullptr;
  }
  try {
    // The right side runs first, so an Open that throws leaves no entry, and the next call tries
    // again.
    return myBundles[name] = AssetPackage::Open(bundle->abpath, bundle->hash);
  } catch (const std::exception& error) {
    LogUtils::Error("loadfromfile: {} failed, {}", bundle->abpath, error.what());
    Discard(name);
    return nullptr;
  }
}

// What came with the app stays: only the cache can be filled again.
void AssetBundleLoader::Discard(const Text& name) {
  auto path = ABUtil::ABFileName2CachePath(name);
  if (myParser->GetBundleMeta(name)->abpath == path) ABUtil::SafeDelete(path);
}
