#include "startup/ab_util.h"

#include <algorithm>
#include <filesystem>

#include "engine/files.h"

namespace {

constexpr std::string_view kAssetRoot = "Assets/";

std::string Join(const std::string& folder, std::string_view name) { return folder + "/" + std::string(name); }

}  // namespace

std::string ABUtil::CacheABPath() { return Join(Files::DataFolder(), ABRootName); }
std::string ABUtil::ABFileName2CachePath(std::string_view name) { return Join(CacheABPath(), name); }
std::string ABUtil::ABFileName2StreamingPath(std::string_view name) {
  return Join(Join(Files::AppFolder(), ABRootName), name);
}
std::string ABUtil::ABFileName2RemotePath(std::string_view name) { return Join(RemoteAssetBundlePath, name); }

bool ABUtil::IsPackageName(std::string_view name) {
  auto plain = [](char c) { return static_cast<uint8_t>(c) >= ' ' && c != '/' && c != '\\'; };
  return !name.empty() && name[0] != '.' && name != CacheCfgFile && std::all_of(name.begin(), name.end(), plain);
}

std::string ABUtil::Path2AssetBundleName(std::string_view path) {
  std::string name = LowerPath(path.substr(kAssetRoot.size()));
  std::ranges::replace(name, '/', '-');
  std::ranges::replace(name, '.', '=');
  return name;
}

// For a package with a single asset, such as "assetbundles-config-boss=csv": the path of that asset.
std::string ABUtil::AloneABName2RelativePath(std::string name) {
  std::ranges::replace(name, '-', '/');
  std::ranges::replace(name, '=', '.');
  return name;
}

// The name of that asset in its package: "boss".
std::string ABUtil::GetNameFromAloneAssetBundle(std::string_view name) {
  name.remove_prefix(name.rfind('-') + 1);
  return std::string(name.substr(0, name.rfind('=')));
}

// Changes only the letters A to Z, whatever the device's language.
Text ABUtil::LowerPath(std::string_view path) {
  Text lower(path);
  for (char& c : lower)
    if (c >= 'A' && c <= 'Z') c = static_cast<char>(c + 'a' - 'A');
  return lower;
}

// Writes a file, and tries again if it isn't there in full afterwards. False if it never is.
bool ABUtil::SafeWrite(const std::string& path, std::string_view bytes) {
  for (int tries = 0; tries < 10; ++tries) {
    std::error_code error;
    if (Files::Write(path, bytes) && std::filesystem::file_size(path, error) == bytes.size()) return true;
  }
  return false;
}

void ABUtil::SafeDelete(const std::string& path) {
  std::error_code ignored;
  std::filesystem::remove(path, ignored);
}

ABMetaNodes ABUtil::FullDiff(const PackageManifest& remote) {
  ABMetaNodes diff{Empty};
  for (auto& [name, package] : remote.packages) diff[name] = {name, package.hash};
  return diff;
}

// `streaming` lists the app's own packages, `remote` the server's. The result keeps the order in which it is filled,
// and is downloaded in that order: first what the app lacks, then what it has in another version.
ABMetaNodes ABUtil::DiffManifest(const PackageManifest& streaming, const PackageManifest& remote) {
  ABMetaNodes missing{Empty}, changed{Empty};
  for (auto& [name, package] : remote.packages) {
    auto* own = streaming.packages.Find(name);
    if (!own)
      missing[name] = {name, package.hash};
    else if (own->hash != package.hash)
      changed[name] = {name, package.hash};
  }
  for (auto& [name, node] : changed) missing[name] = node;
  return missing;
}

List<ABMetaNode> ABUtil::DiffCaching(const ABMetaNodes& diff, ABMetaNodes caching) {
  List<ABMetaNode> work{Empty};
  for (auto& [name, wanted] : diff) {
    auto* cached = caching.Find(name);
    if (!cached) {
      work.push_back({name, wanted.hash, ABMetaNode::New});
    } else if (cached->hash == wanted.hash) {
      cached->tempTag = ABMetaNode::Unchanged;
    } else {
      cached->tempTag = ABMetaNode::Changed;
      work.push_back({name, wanted.hash, ABMetaNode::Changed});
    }
  }
  // All that `diff` doesn't name is still "Unneeded", and is to be deleted.
  for (auto& [name, cached] : caching)
    if (cached.tempTag == ABMetaNode::Unneeded) work.push_back(cached);
  return work;
}
