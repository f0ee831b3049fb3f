#include "startup/template_asset.h"

#include <algorithm>

#include "core/containers.h"
#include "engine/template.h"
#include "startup/assets_by_path.h"

namespace {

Map<Text, Template*>& InUse() {
  // Never deleted, as the last templates are destroyed only when the program ends, and then look for themselves here.
  static auto& templates = *new Map<Text, Template*>;
  return templates;
}

}  // namespace

// What is read at present, the innermost last, with what it has referred to so far.
struct TemplateReading {
  std::string_view path;
  std::vector<Ref<Template>> uses;
  static inline std::vector<TemplateReading*> all;
  explicit TemplateReading(std::string_view path) : path(path) { all.push_back(this); }
  ~TemplateReading() { all.pop_back(); }
};

static int sKeeping = 0;  // how many KeepReferences there are
Template::KeepReferences::KeepReferences() { ++sKeeping; }
Template::KeepReferences::~KeepReferences() { --sKeeping; }

// A copy of any node may outlive its template, and still needs the templates to which that one refers.
static void KeepTemplates(Node& node, const Ref<RefCounted>& usedTemplates) {
  node.usedTemplates = usedTemplates;
  for (auto* child : node.Children()) KeepTemplates(*child, usedTemplates);
}

Template::Template(const Json& json, const std::string& path) : myPath(ABUtil::LowerPath(path)) {
  TemplateReading reading(myPath);  // FindForReference notes there to which templates this one refers.
  myRoot = ReadTemplate(json, path);
  InUse()[myPath] = this;
  if (reading.uses.empty()) return;
  auto uses = New<Uses>();
  uses->templates = std::move(reading.uses);
  KeepTemplates(*myRoot, uses);
}

Template::~Template() {
  if (InUse().Get(myPath) == this) InUse().erase(myPath);  // A newer one of this path may be there.
}

Node* Template::Copy(Node* parent) const { return myRoot->Copy(parent); }

Ref<Template> Template::Find(std::string_view path) {
  auto* used = InUse().Find(ABUtil::LowerPath(path));
  return used ? Ref(*used) : ResourcesManager::Instance().Load2<Template>(path);
}

Node* Template::FindForReference(std::string_view path) {
  for (auto* outer : TemplateReading::all)
    if (outer->path == ABUtil::LowerPath(path))
      throw AccessError("templates that refer to each other: " + std::string(path));
  auto found = Find(path);
  if (!found) return nullptr;
  static std::vector<Ref<Template>> kept;
  // A template holds those that it refers to. If none is being read, nobody would hold this one, so it is kept for
  // good. The same goes for what a material or another asset refers to, as it may outlive the template that is being
  // read (KeepReferences).
  bool isForGood = TemplateReading::all.empty() || sKeeping > 0;
  auto& uses = isForGood ? kept : TemplateReading::all.back()->uses;
  if (std::find(uses.begin(), uses.end(), found) == uses.end()) uses.push_back(found);
  return found->Root();
}
