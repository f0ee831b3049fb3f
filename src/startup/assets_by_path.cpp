#include "startup/assets_by_path.h"

#include "core/log.h"
#include "core/resouce_utils.h"
#include "engine/files.h"

namespace {
constexpr auto kBuiltIn = "/resources";
}

ResourcesManager& ResourcesManager::Instance() {
  static ResourcesManager manager;
  return manager;
}

// `cachingABs` are the packages that an update has downloaded. The others come with the app.
void ResourcesManager::Init(Ref<PackageManifest> targetManifest, const ABMetaNodes& cachingABs) {
  // Without a list of packages there are only the built-in assets.
  if (targetManifest) {
    myPathParser.Init(*targetManifest, cachingABs);
    myABLoader.Init(&myPathParser, targetManifest);
    ResouceUtils::AssetLoader = [](std::string_view path) {
      auto asset = Instance().Load<TextAsset>(path);
      return asset ? std::move(asset->text) : Text();
    };
  }
  myTargetManifest = std::move(targetManifest);
  myInit = true;
}

// Without a path when no package lists the asset; without a package when that can't be opened.
AssetSource ResourcesManager::FindPackaged(std::string_view path) {
  auto meta = myTargetManifest ? myPathParser.GetResourceMeta(path) : nullptr;
  if (!meta) return {};
  return {myABLoader.Open(meta->bundle), meta->bundle, meta->assetName, Text(path)};
}

const Ref<AssetPackage>& ResourcesManager::BuiltIn() {
  if (!myBuiltIn) Guard([&] { myBuiltIn = AssetPackage::Open(Files::AppFolder() + kBuiltIn); });
  return myBuiltIn;
}

AssetSource ResourcesManager::FindBuiltIn(std::string_view path) {
  Text name = ABUtil::LowerPath(path);
  if (!BuiltIn() || !myBuiltIn->Has(name)) return {};
  return {myBuiltIn, {}, name, Text(path)};
}

List<Text> ResourcesManager::PathsBelow(std::string_view folder) {
  Text start = ABUtil::LowerPath(folder);
  List<Text> paths{Empty};
  for (auto& [path, meta] : myPathParser.ResourceMetas())
    if (path.starts_with(start)) paths.push_back(path);
  if (!BuiltIn()) return paths;
  for (auto path : myBuiltIn->Names())
    if (path.starts_with(start) && !myPathParser.GetResourceMeta(path)) paths.emplace_back(path);
  return paths;
}

AssetSource ResourcesManager::FindPackagedOrLog(std::string_view path) {
  auto source = FindPackaged(path);
  if (source.path.empty() && myTargetManifest) LogUtils::Error("get rs meta failed!!!!{}", path);
  return source;
}

// An asset that a package lists is not looked for elsewhere, even if the package can't be opened.
AssetSource ResourcesManager::FindAnywhere(std::string_view path) {
  auto source = FindPackaged(path);
  return source.path.empty() ? FindBuiltIn(path) : source;
}

void ResourcesManager::LoadOrLog(const AssetSource& source, const std::function<void()>& load) {
  try {
    load();
  } catch (const std::exception& error) {
    LogUtils::Error("load asset failed: {}, {}", source.path, error.what());
    // Removes the package's file, so that the next start downloads it again.
    if (dynamic_cast<const DamagedPackage*>(&error) && !source.bundle.empty()) myABLoader.Discard(source.bundle);
  }
}
