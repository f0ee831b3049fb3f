#include "startup/bundle_path_parser.h"

#include "core/log.h"

namespace {
constexpr std::string_view kAssetRoot = "assets/";
}

Ptr<const BundleMeta> BundlePathParser::GetBundleMeta(std::string_view name) const { return myBundleMetas.Find(name); }

// Finds out where each package lies, and in which one each asset. The first character of a package's name tells its
// kind (see ab_util.h).
void BundlePathParser::Init(const PackageManifest& targetManifest, const ABMetaNodes& cachingABs) {
  myBundleMetas = Empty;
  myResourceMetas = Empty;
  for (auto& [name, package] : targetManifest.packages) {
    Text path = cachingABs.contains(name) ? ABUtil::ABFileName2CachePath(name) : ABUtil::ABFileName2StreamingPath(name);
    myBundleMetas.Add(name, {path, name, package.hash});
    if (name[0] == '@') {  // a package of many assets
      Ref<AssetPackage> opened;
      if (!Guard([&path, &opened, &hash = package.hash] { opened = AssetPackage::Open(path, hash); }))
        throw AccessError("loadfromfile错误: " + path);  // "can't be loaded"
      // Here the assets have their whole paths, which begin with "assets/". The name of a single one lacks that.
      for (auto asset : opened->Names())
        myResourceMetas.Add(ABUtil::LowerPath(asset.substr(kAssetRoot.size())), {name, Text(asset)});
    } else if (name[0] != '_') {  // A single asset. With "_" it would only be there for other packages.
      myResourceMetas.Add(ABUtil::LowerPath(ABUtil::AloneABName2RelativePath(name)),
                          {name, ABUtil::GetNameFromAloneAssetBundle(name)});
    }
  }
}

Ptr<const ResourceMeta> BundlePathParser::GetResourceMeta(std::string_view path) const {
  return myResourceMetas.Find(ABUtil::LowerPath(path));
}
