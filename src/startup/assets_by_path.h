#pragma once
// Assets by their path, from the asset packages or from what is built into the app:
//
//   auto logo = ResourcesManager::Instance().Load2<Texture>("Bundles/Image/logo");
//   auto hero = co_await ResourcesManager::Instance().Load2Async<Template>("Bundles/Prefabs/hero");
//
// A path counts from the asset root and is the same in any case; texts and scripts are named with their
// extension, everything else without. What can't be loaded is logged and none. Nothing is kept here: see
// ResourceManager for that.

#include "engine/worker.h"
#include "startup/asset_bundle_loader.h"
#include "startup/asset_types.h"

// Where the bytes of an asset lie.
struct AssetSource {
  Ref<AssetPackage> package;
  Text bundle, name, path;
  explicit operator bool() const { return bool(package); }
};

template <class T>
class ResourceLoadRequest;

class ResourcesManager {
 public:
  static ResourcesManager& Instance();
  // Without a manifest there are only the built-in assets.
  void Init(Ref<PackageManifest> targetManifest, const ABMetaNodes& cachingABs);
  bool HasInit() const { return myInit; }

  // From the packages only.
  template <class T>
  Ref<T> Load(std::string_view path) {
    return Read<T>(FindPackagedOrLog(path));
  }
  // From the packages, else built in.
  template <class T>
  Ref<T> Load2(std::string_view path) {
    return Read<T>(FindAnywhere(path));
  }
  template <class T>
  ResourceLoadRequest<T> Load2Async(std::string_view path) {
    return ResourceLoadRequest<T>(FindAnywhere(path));
  }
  template <class T>
  Ref<T> LoadBuiltIn(std::string_view path) {
    return Read<T>(FindBuiltIn(path));
  }
  template <class T>
  ResourceLoadRequest<T> LoadBuiltInAsync(std::string_view path) {
    return ResourceLoadRequest<T>(FindBuiltIn(path));
  }

  // The paths of all assets that begin so, in lower case.
  List<Text> PathsBelow(std::string_view folder);

 private:
  template <class T>
  friend class ResourceLoadRequest;
  // Reads and decodes an asset. Any thread.
  template <class T>
  static auto Prepare(const AssetSource& source) {
    return AssetType<T>::Prepare(source.package->Get(source.name));
  }
  template <class T>
  Ref<T> Read(const AssetSource& source) {
    return MakeAsset<T>(source, [&] { return Prepare<T>(source); });
  }
  template <class T, class F>
  Ref<T> MakeAsset(const AssetSource& source, F prepared) {
    Ref<T> asset;
    if (source) LoadOrLog(source, [&] { asset = AssetType<T>::Make(prepared(), source.path); });
    if (!asset) return asset;
    auto readAgain = [source] { return Prepare<T>(source); };
    if constexpr (std::is_same_v<T, Texture>) asset->ReadAgainBy(readAgain);
    if constexpr (std::is_same_v<T, Sprite>) asset->texture->ReadAgainBy(readAgain);
    return asset;
  }
  void LoadOrLog(const AssetSource& source, const std::function<void()>& load);
  AssetSource FindPackagedOrLog(std::string_view path);
  AssetSource FindAnywhere(std::string_view path);
  AssetSource FindBuiltIn(std::string_view path);
  AssetSource FindPackaged(std::string_view path);
  const Ref<AssetPackage>& BuiltIn();

  Ref<PackageManifest> myTargetManifest;
  BundlePathParser myPathParser;
  AssetBundleLoader myABLoader;
  Ref<AssetPackage> myBuiltIn;
  bool myInit = false;
};

// An asset on its way: its bytes are read and decoded beside the main thread.
template <class T>
class ResourceLoadRequest {
  using Prepared = decltype(AssetType<T>::Prepare({}));

 public:
  explicit ResourceLoadRequest(AssetSource source)
      : mySource(std::move(source)),
        myWork([source = mySource] { return source ? ResourcesManager::Prepare<T>(source) : Prepared(); }) {}
  bool IsDone() const { return myWork.IsDone(); }
  Ref<T> Asset() const {  // once it is done
    return ResourcesManager::Instance().MakeAsset<T>(mySource, [this] { return myWork.Take(); });
  }
  bool await_ready() const noexcept { return false; }
  template <class Promise>
  void await_suspend(std::coroutine_handle<Promise> routine) const {
    myWork.await_suspend(routine);
  }
  Ref<T> await_resume() const { return Asset(); }

 private:
  AssetSource mySource;
  WorkerResult<Prepared> myWork;
};
