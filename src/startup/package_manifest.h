#pragma once
// The list of all packages in a folder. It is itself an asset, in the package that has the folder's name.

#include "core/containers.h"
#include "core/describe.h"
#include "core/ref.h"
#include "startup/asset_package.h"

struct PackageInfo {
  Text name, hash;
  List<Text> dependencies;  // all of them, also the indirect ones
  DESCRIBE(PackageInfo, name, hash, dependencies)
};

struct PackageManifest : RefCounted {
  Map<Text, PackageInfo> packages;

  // Throws when the package holds no readable list, or names that are no plain file names.
  static Ref<PackageManifest> Read(const AssetPackage& package);
  // The same for a list that comes from a server: it must be signed with the key whose public half the app has.
  static Ref<PackageManifest> ReadSigned(const AssetPackage& package);
  static std::string Build(const List<PackageInfo>& packages, const std::string& privateKey);
};
