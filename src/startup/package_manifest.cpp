#include "startup/package_manifest.h"

#include "core/codec.h"
#include "engine/files.h"
#include "startup/ab_util.h"
#include "startup/signature.h"

namespace {
constexpr auto kList = "manifest", kSignature = "signature", kPublicKey = "/content_key.pem";
}

Ref<PackageManifest> PackageManifest::Read(const AssetPackage& package) {
  List<PackageInfo> list;
  Codec<List<PackageInfo>>::FromJson(Json::Parse(package.Get(kList), kList), list);
  auto manifest = New<PackageManifest>();
  for (auto& info : list) {
    // The name becomes a part of paths, which must not lead to other folders.
    if (!ABUtil::IsPackageName(info.name)) throw AccessError("not the name of a package: " + info.name);
    manifest->packages.Add(info.name, info);
  }
  return manifest;
}

Ref<PackageManifest> PackageManifest::ReadSigned(const AssetPackage& package) {
  Text key = Files::Read(Files::AppFolder() + kPublicKey);
  if (!Signature::IsValid(package.Get(kList), package.Get(kSignature), key))
    throw AccessError("the list of packages is not signed by the maker of this app");
  return Read(package);
}

std::string PackageManifest::Build(const List<PackageInfo>& packages, const std::string& privateKey) {
  std::string list = Codec<List<PackageInfo>>::ToJson(packages).ToString(/*indented=*/true);
  std::string signature = Signature::Sign(list, privateKey);
  return AssetPackage::Build({{kList, std::move(list)}, {kSignature, std::move(signature)}});
}
