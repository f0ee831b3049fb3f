#pragma once
// Which package holds the asset of a path, and where that package lies.

#include "startup/ab_util.h"

struct BundleMeta {
  Text abpath, abName, hash;
};
struct ResourceMeta {
  Text bundle;     // the package's name
  Text assetName;  // within it
};

class BundlePathParser {
 public:
  // `cachingABs` are opened from the cache, the others are the app's own. Throws when a package of many
  // assets can't be opened, or when two packages have an asset of the same path.
  void Init(const PackageManifest& targetManifest, const ABMetaNodes& cachingABs);
  Ptr<const ResourceMeta> GetResourceMeta(std::string_view path) const;  // in any case
  Ptr<const BundleMeta> GetBundleMeta(std::string_view name) const;
  const Map<Text, ResourceMeta>& ResourceMetas() const { return myResourceMetas; }

 private:
  Map<Text, BundleMeta> myBundleMetas;
  Map<Text, ResourceMeta> myResourceMetas;  // by the path in lower case
};
