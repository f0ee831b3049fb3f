#include "tools/pack/bake_scenes.h"

#include "engine/navigation.h"
#include "engine/template.h"

namespace {

constexpr std::string_view kNodeKeys[] = {"use", "edit", "name", "active", "position", "rotation", "scale"};

Json KeepNavigation(const Json& node) {
  Json kept = Json::Object();
  kept.line = node.line;
  for (auto& [name, value] : node.AsObject()) {
    if (name == "children") {
      Json::Array children;
      for (auto& child : value.AsArray()) children.push_back(KeepNavigation(child));
      kept[name] = children;
    } else if (std::ranges::count(kNodeKeys, name) ||
               (name.starts_with("Nav") && ClassInfo::Find(name, ClassOf<Component>()))) {
      kept[name] = value;
    }
  }
  return kept;
}

}  // namespace

std::map<std::string, std::string> BakeScenes(const std::map<std::string_view, std::string_view>& assets) {
  constexpr std::string_view kScenes = "Scenes/";
  std::map<std::string, std::unique_ptr<Node>, std::less<>> read;
  auto find = [&](std::string_view path) -> Node* {
    auto [known, fresh] = read.try_emplace(std::string(path));
    auto source = assets.find(known->first);
    if (fresh)  // what is missing here may be built into the app; if not, the client tells
      known->second = source == assets.end() ? Node::MakeTemplate("Node")
                                             : ReadTemplate(KeepNavigation(Json::Parse(source->second, path)), path);
    return known->second.get();
  };
  struct Restore {
    decltype(Assets::findPackageTemplate) before;
    ~Restore() { Assets::findPackageTemplate = before; }
  } restore{std::exchange(Assets::findPackageTemplate, find)};

  std::map<std::string, std::string> meshes;
  for (auto& [path, bytes] : assets) {
    if (!path.starts_with(kScenes)) continue;
    std::string baked = NavMesh::Bake(*find(path));
    if (!baked.empty()) meshes["NavMeshes/" + std::string(path.substr(kScenes.size()))] = std::move(baked);
  }
  return meshes;
}
