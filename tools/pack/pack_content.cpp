/*
 * Builds the app's folder from the content and art folders: loose files are copied, built-in
 * assets go into one package, and the rest is sorted into named packages with a signed list. Both
 * kinds of assets come through ReadFolders, which turns file names into the paths the client uses
 * and puts them in a fixed order. Derived files join the assets before these are sorted into
 * packages, so they obey the same rules. The one private key yields both the public key laid
 * beside the app and the signature on the list, so the two have to come from the same run.
 */
#include "tools/pack/pack_content.h"

#include <algorithm>
#include <filesystem>
#include <map>

#include "core/codec.h"
#include "engine/files.h"
#include "startup/ab_util.h"
#include "startup/signature.h"
#include "startup/simple_encrypt.h"
#include "tools/content/content_files.h"
#include "tools/pack/bake_scenes.h"
#include "tools/pack/list_dependences.h"

namespace fs = std::filesystem;

namespace {

// Everybody may read the file: nothing in it is secret, and a web server may offer it that runs as another user.
void Write(const fs::path& path, std::string_view bytes) {
  if (!Files::Write(path, bytes)) throw AccessError("can't write " + path.string());
  fs::permissions(path, fs::perms::group_read | fs::perms::others_read, fs::perm_options::add);
}

// One asset on its way into a package. A folder whose files are joined is also one source.
struct Source {
  std::string path;  // the path by which the client names it
  std::string bytes;
};

// Scripts are renamed before the extension is dropped, so the top folder decides what is left:
// HotFixLua/main.lua becomes HotFixLua/main.bytes, but Other/main.lua becomes Other/main.
void ReadFolder(const fs::path& folder, std::vector<Source>& sources) {
  for (auto& entry : fs::recursive_directory_iterator(folder)) {
    bool isInJoinedFolder = IsFolderToJoin(entry.path().parent_path());  // It is read together with its folder.
    // A folder to join goes on as a single source. Plain folders are skipped here, but the
    // iterator still goes down into them.
    if (!IsFolderToJoin(entry) && (!entry.is_regular_file() || isInJoinedFolder)) continue;
    fs::path path = entry.path().lexically_relative(folder);
    std::string bytes = ReadContent(entry.path());
    if (path.extension() == ".lua") {
      SimpleEncrypt::encode(bytes);
      path.replace_extension(".bytes");
    }
    std::string topFolder = path.begin()->string();
    bool keepsExtension = topFolder == "AssetBundles" || topFolder == "HotFixLua";
    if (!keepsExtension) path.replace_extension();
    sources.push_back({path.generic_string(), std::move(bytes)});
  }
}

// Sorting puts equal paths side by side, which adjacent_find needs, and makes the result
// independent of the order in which the file system lists the folders. Twins arise because
// extensions are dropped: Icons/gold.png and Icons/gold.json would both be Icons/gold, and the run
// ends with an error.
std::vector<Source> ReadFolders(const fs::path& content, const fs::path& art) {
  std::vector<Source> sources;
  ReadFolder(content, sources);
  ReadFolder(art, sources);
  std::sort(sources.begin(), sources.end(), [](auto& a, auto& b) { return a.path < b.path; });
  auto twin = std::adjacent_find(sources.begin(), sources.end(), [](auto& a, auto& b) { return a.path == b.path; });
  if (twin != sources.end()) throw AccessError("two files are both known as " + twin->path);
  return sources;
}

// Adds what follows from the other files: the navigation meshes, and the lists of what is loaded before a match.
void AddDerivedFiles(std::vector<Source>& sources) {
  // The map holds views into `sources`, so these must stay untouched until both the meshes and the
  // lists are made. `derived` owns its strings and outlives the changes below.
  std::map<std::string_view, std::string_view> byPath;
  for (auto& source : sources) byPath[source.path] = source.bytes;
  auto derived = BakeScenes(byPath);
  derived.merge(ListDependences(byPath));
  // A derived file replaces one that was read under the same path, so that no path occurs twice.
  std::erase_if(sources, [&](auto& source) { return derived.contains(source.path); });
  for (auto& [path, bytes] : derived) sources.push_back({path, bytes});
}

// `rules` give the package for each beginning of a path. The longest one that fits counts.
std::string PackageOf(const std::string& path, const Map<Text, Text>& rules) {
  // With rules for "A/" and "A/B/", the path "A/B/c" goes by the second. A rule with an empty
  // beginning fits every path and yields to any other that fits.
  const std::pair<Text, Text>* best = nullptr;
  for (auto& rule : rules)
    if (path.starts_with(rule.first) && (!best || rule.first.size() > best->first.size())) best = &rule;
  if (!best) throw AccessError("no package is given for " + path);
  return best->second;
}

// The rules are matched against the path without "Assets/", while the names inside the packages
// are made from the path with it. The map gathers the files of a package wherever they stand in
// `sources`.
std::vector<ContentPackage> SortIntoPackages(std::vector<Source> sources, const Map<Text, Text>& rules) {
  std::map<std::string, ContentPackage> packages;
  for (auto& source : sources) {
    std::string path = "Assets/" + source.path;
    std::string assetName(ABUtil::LowerPath(path));
    std::string packageName = PackageOf(source.path, rules);
    bool isAlone = packageName.empty();  // The file has a package of its own, which is named after it.
    if (isAlone) {
      // Both names are derived from the path, the asset's by way of the package's, and replace the
      // ones set above.
      packageName = ABUtil::Path2AssetBundleName(path);
      assetName = ABUtil::GetNameFromAloneAssetBundle(packageName);
    }
    auto& package = packages[packageName];
    package.name = packageName;
    package.assets.push_back({std::move(assetName), std::move(source.bytes)});
  }
  std::vector<ContentPackage> all;
  for (auto& [name, package] : packages) all.push_back(std::move(package));
  return all;
}

}  // namespace

// Deletes the whole folder first, so packages of an earlier run don't linger beside the new list.
void WritePackages(const std::string& folder, std::vector<ContentPackage> packages, const std::string& privateKey) {
  fs::remove_all(folder);
  fs::create_directories(folder);
  List<PackageInfo> list{Empty};
  for (auto& package : packages) {
    std::string bytes = AssetPackage::Build(std::move(package.assets));
    // The hash is taken from the package as read back from the very bytes that are written, so the
    // list and the file agree.
    list.push_back({package.name, AssetPackage::FromBytes(bytes)->Hash(), package.dependencies});
    Write(fs::path(folder) / package.name, bytes);
  }
  // The list comes last because it needs the hash of each package.
  Write(fs::path(folder) / ABUtil::ABRootName, PackageManifest::Build(list, privateKey));
}

void PackContent(const std::string& content, const std::string& art, const std::string& appFolder,
                 const std::string& privateKey) {
  fs::path from = content;
  fs::path to = appFolder;
  fs::create_directories(to);
  // Overwrites files of the same name but removes nothing, so files from an earlier run stay,
  // unlike those in the packages' folder.
  fs::copy(from / "app", to, fs::copy_options::recursive | fs::copy_options::overwrite_existing);
  Write(to / "content_key.pem", Signature::PublicKey(privateKey));

  // Built-in assets need no package rule, and their names are made from the path without
  // "Assets/".
  std::vector<AssetPackage::Asset> builtIn;
  for (auto& source : ReadFolders(from / "resources", fs::path(art) / "resources"))
    builtIn.push_back({ABUtil::LowerPath(source.path), std::move(source.bytes)});
  Write(to / "resources", AssetPackage::Build(std::move(builtIn)));

  auto sources = ReadFolders(from / "assets", fs::path(art) / "assets");
  AddDerivedFiles(sources);
  Map<Text, Text> rules;
  Codec<Map<Text, Text>>::FromJson(Json::Parse(Files::Read(from / "packages.json"), "packages.json"), rules);
  WritePackages(to / ABUtil::ABRootName, SortIntoPackages(std::move(sources), rules), privateKey);
}
