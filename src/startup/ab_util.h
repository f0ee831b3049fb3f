#pragma once
// Where asset packages lie, how they are named, and which of them a server's list asks for.
//
// A package holds one asset, whose path its name tells; or many under their own paths, when its name
// begins with "@"; or only what other packages need, when it begins with "_".

#include "startup/package_manifest.h"

// A package, and what comparing two lists of packages has told of it.
struct ABMetaNode {
  enum Verdict { Unneeded = -1, Unchanged = 0, Changed = 1, New = 2 };
  Text name, hash;
  int32_t tempTag = Unneeded;
};
using ABMetaNodes = Map<Text, ABMetaNode>;

struct ABUtil {
  static constexpr auto ABRootName = "AssetBundles";  // of the folders, and of the package that lists the others
  static constexpr auto CacheCfgFile = "cache.json";
  static inline std::string RemoteAssetBundlePath;

  static std::string CacheABPath();
  static std::string CacheCfgPath() { return ABFileName2CachePath(CacheCfgFile); }
  static std::string ABFileName2CachePath(std::string_view name);
  static std::string StreamingAssetManifest() { return ABFileName2StreamingPath(ABRootName); }
  static std::string ABFileName2StreamingPath(std::string_view name);
  static std::string RemoteAssetBundleManifestPath() { return ABFileName2RemotePath(ABRootName); }
  static std::string ABFileName2RemotePath(std::string_view name);

  // Whether a package may have this name: it must be a plain file name without another use in the cache. Names come
  // from a server, and mustn't lead to other folders.
  static bool IsPackageName(std::string_view name);
  // "Assets/AssetBundles/Config/boss.csv" is in the package "assetbundles-config-boss=csv", as "boss".
  static std::string Path2AssetBundleName(std::string_view path);
  static std::string AloneABName2RelativePath(std::string name);
  static std::string GetNameFromAloneAssetBundle(std::string_view name);

  static Text LowerPath(std::string_view path);  // paths are the same in any case

  static bool SafeWrite(const std::string& path, std::string_view bytes);
  static void SafeDelete(const std::string& path);

  // Which packages are to be opened from the cache: FullDiff names all of the server's, DiffManifest only those that
  // the app hasn't got itself.
  static ABMetaNodes FullDiff(const PackageManifest& remote);
  static ABMetaNodes DiffManifest(const PackageManifest& streaming, const PackageManifest& remote);
  // What must be done to the cache for that: first come the packages to download, then the files to delete.
  static List<ABMetaNode> DiffCaching(const ABMetaNodes& diff, ABMetaNodes caching);
};
