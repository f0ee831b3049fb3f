#include "tools/pack/bake_scenes.h"

#include "engine/navigation.h"
#include "engine/template.h"

namespace {

// The template of a scene without its components, except those for the navigation.
Json KeepNavigation(const Json& node) {
  constexpr std::string_view kNodeKeys[] = {"use", "edit", "name", "active", "position", "rotation", "scale"};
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
  std::map<std::string, std::unique_ptr<Node>, std::less<>> templates;  // those that were read, by path
  auto find = [&](std::string_view path) -> Node* {
    auto [known, isNew] = templates.try_emplace(std::string(path));
    auto& result = known->second;
    if (!isNew) return result.get();

    auto source = assets.find(path);
    if (source != assets.end())
      result = ReadTemplate(KeepNavigation(Json::Parse(source->second, path)), path);
    else
      result = Node::MakeTemplate("Node");  // It may be built into the app. If it isn't, the client tells.
    return result.get();
  };

  // Templates that scenes use are looked for by this function until all meshes are baked.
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
