#include "engine/template.h"

#include "engine/layers.h"
#include "engine/ui/node_rect.h"
#include "engine/ui/theme.h"

std::function<Node*(std::string_view path)> Assets::findPackageTemplate;

Node* Assets::Template(std::string_view path) {
  constexpr std::string_view kOwn = "Widgets/";
  if (path.starts_with(kOwn)) return Theme::Widget(path.substr(kOwn.size()));
  return findPackageTemplate ? findPackageTemplate(path) : nullptr;  // It is empty where no packages are loaded.
}

namespace {

struct Pending {
  Component* component;
  const Json* members;
};

// The node whose component is being read.
thread_local Node* sReading = nullptr;
// What ReadNodeReference gives for the next links, the last one first.
thread_local std::vector<Node*> sFound;

class Reader {
 public:
  explicit Reader(std::string_view source) : mySource(source) {}

  std::unique_ptr<Node> Read(const Json& json) {
    std::unique_ptr<Node> root(Build(json, /*parent=*/nullptr));
    // Members may refer to any node of the template, so they are set when all of its nodes are there.
    for (auto& part : myPending) TryOrLog(*part.members, [&] { Fill(*part.component, *part.members); });
    return root;
  }

 private:
  // An error in one step is logged with the line of `json`, and the rest of the template is read all the same.
  template <class F>
  void TryOrLog(const Json& json, F&& step) {
    try {
      step();
    } catch (const std::exception& error) {
      LogError(json, error.what());
    }
  }
  void LogError(const Json& json, std::string_view text) const {
    if (text.starts_with("line "))  // An error of Json names its line itself.
      LogUtils::Error("{}: {}", mySource, text);
    else
      LogUtils::Error("{}:{}: {}", mySource, json.line, text);
  }

  // The node that `json` begins with: a copy of another template, or an empty one.
  std::unique_ptr<Node> MakeNode(const Json& json) {
    std::unique_ptr<Node> node;
    if (auto* use = json.Find("use")) {
      TryOrLog(*use, [&] {
        auto* shape = Assets::Template(use->AsString());
        if (!shape) use->ThrowExpected("the path of a template");
        node = shape->CopyAsTemplate();
      });
    }
    return node ? std::move(node) : Node::MakeTemplate("Node");  // An empty one also stands in for a missing template.
  }

  // Returns the node that `json` describes. It belongs to its parent; without a parent, to the caller.
  Node* Build(const Json& json, Node* parent) {
    Node* node = nullptr;
    auto* edit = json.Find("edit");
    bool isEdit = edit && parent && !json.Find("use");
    if (isEdit) {  // goes on with a node that the parent has from its own template
      node = parent->Child(edit->AsString()).get();
      if (!node) edit->ThrowExpected("the path of a node");
    } else {
      node = MakeNode(json).release();
      if (parent) node->SetParent(parent, /*keepWorld=*/false);
    }
    for (auto& [name, value] : json.AsObject())
      TryOrLog(value, [&, &name = name, &value = value] { Set(*node, name, value); });
    return node;
  }

  void Set(Node& node, const std::string& name, const Json& value) {
    auto readVector = [&] {
      Vector3 vector;
      Codec<Vector3>::FromJson(value, vector);
      return vector;
    };
    if (name == "use" || name == "edit") return;  // Build has read these two.
    if (name == "children") {
      for (auto& child : value.AsArray()) TryOrLog(child, [&] { Build(child, &node); });
    } else if (name == "name") {
      node.name = value.AsString();
    } else if (name == "tag") {
      node.tag = value.AsString();
    } else if (name == "layer") {
      node.layer = Layers::NumberOf(value.AsString());
    } else if (name == "active") {
      node.SetActive(value.AsBool());
    } else if (name == "position") {
      node.SetLocalPosition(readVector());
    } else if (name == "rotation") {
      node.SetLocalRotation(Quaternion::Euler(readVector()));
    } else if (name == "scale") {
      if (value.IsNumber())
        node.SetLocalScale(static_cast<float>(value.AsNumber()));
      else
        node.SetLocalScale(readVector());
    } else if (name == "rect") {
      NodeRect::Of(node).Read(value);
    } else {
      auto* info = ClassInfo::Find(name, ClassOf<Component>());
      if (!info) throw JsonError("a node has no \"" + name + "\", and there is no component of this name");
      Component* component = nullptr;
      for (auto& present : node.Components())  // of the template that this one starts from
        if (&present->GetClass() == info) component = present.get();
      myPending.push_back({component ? component : node.Add(*info), &value});  // Its members are read at the end.
    }
  }

  void Fill(Component& component, const Json& json) {
    // Another template may be read on the way, for a member that refers to it.
    struct Reading {
      Node* outer = sReading;
      ~Reading() { sReading = outer; }
    } reading;
    sReading = component.node;
    auto& info = component.GetClass();
    for (auto& [name, value] : json.AsObject()) {
      TryOrLog(value, [&, &name = name, &value = value] {
        auto* member = info.FindMember(name);
        if (!member && name == "enabled") return component.SetEnabled(value.AsBool());
        if (!member) throw JsonError(std::string(info.name) + " has no member " + name);
        member->type->fromJson(value, member->AddressIn(&component));
      });
    }
    // Members that are left out may be parts of the template, which have their names.
    for (auto& member : info.Members())
      if (!json.Find(member.name)) FindByName(component, member, json);
  }

  // Sets a member that refers to a part of the template but isn't among the component's `json`, which only tells the
  // line for an error. The member takes the nearest node below that has its name, without "my", and is of the right
  // kind. A list takes the children of that node.
  void FindByName(Component& component, const Member& member, const Json& json) const {
    if (!member.type->hasSceneReferences) return;
    auto name = member.name;
    if (name.starts_with("my")) name.remove_prefix(2);
    if (member.type->kind == ValueKind::Struct) {  // Its members are looked for one by one.
      for (auto& inner : member.type->members()) {
        FindByName(component,
                   {.name = inner.name,
                    .type = inner.type,
                    .offset = member.offset + inner.offset,
                    .isOptional = member.isOptional},
                   json);
      }
      return;
    }
    bool isList = member.type->kind == ValueKind::List && member.type->item->kind == ValueKind::Scene;
    if (!isList && member.type->kind != ValueKind::Scene) return;
    bool isSet = false;  // already by the template that this one starts from
    member.type->visitSceneReferences(
        member.AddressIn(&component), [](WeakBase& link, void* isSet) { *static_cast<bool*>(isSet) |= link.WasSet(); },
        &isSet);
    if (isSet || LinkNearest(component, member, name, isList)) return;
    // What code makes for itself, above all in tests, has no path and may be a mere piece.
    bool isWhole = mySource.find('/') != mySource.npos;
    if (!member.isOptional && isWhole)
      LogError(json,
               fmt::format("{}.{} finds no node \"{}\" of its kind", component.GetClass().name, member.name, name));
  }

  // Looks for the node level by level. False when there is none of that name and kind.
  static bool LinkNearest(Component& component, const Member& member, std::string_view name, bool isList) {
    std::vector<Node*> level{component.node}, below;
    for (; !level.empty(); level = std::exchange(below, {})) {
      for (auto* above : level) {
        for (auto* node : above->Children()) {
          if (node->name == name && Link(component, member, *node, isList)) return true;
          below.push_back(node);
        }
      }
    }
    return false;
  }

  // Lets a member refer to the node or its component, or a list to those of its children. When they are of another kind
  // it stays empty, and the result is false.
  static bool Link(Component& component, const Member& member, Node& node, bool isList) {
    // The codec asks ReadNodeReference for each link. That gives the nodes of sFound in turn, whatever the link says.
    std::vector<Node*> found = isList ? node.Children() : std::vector<Node*>{&node};
    Json::Array links(found.size(), Json(""));
    sFound.assign(found.rbegin(), found.rend());
    try {
      member.type->fromJson(isList ? Json(links) : links[0], member.AddressIn(&component));
      return true;
    } catch (const JsonError&) {  // of another kind
      sFound.clear();
      member.type->reset(member.AddressIn(&component));
      return false;
    }
  }

  std::string mySource;
  std::vector<Pending> myPending;
};

}  // namespace

std::unique_ptr<Node> ReadTemplate(const Json& json, std::string_view source) { return Reader(source).Read(json); }

// "Panel/Title" is a path below the component's node, "../Title" begins at its parent, "/Panel" at the root of the
// template, and "@path" is another template.
Node& ReadNodeReference(const Json& json) {
  if (!sFound.empty()) {  // Reader::Link has found the node by its name.
    Node* found = sFound.back();
    sFound.pop_back();
    return *found;
  }
  std::string_view path = json.AsString();
  Node* node = sReading;  // of the component whose members are read
  if (!node) json.ThrowExpected("nothing outside of a template");
  if (path.starts_with('@')) {
    node = Assets::Template(path.substr(1));
    if (!node) json.ThrowExpected("the path of a template");
    return *node;
  }
  if (path.starts_with('/')) {
    while (node->Parent()) node = node->Parent();
    path.remove_prefix(1);
  }
  constexpr std::string_view kUp = "../";
  while (node && (path == ".." || path.starts_with(kUp))) {
    node = node->Parent();
    path.remove_prefix(std::min(kUp.size(), path.size()));
  }
  if (node && !path.empty() && path != ".") node = node->Child(path).get();
  if (!node) json.ThrowExpected("the path of a node");
  return *node;
}
