#pragma once
// A template as an asset. It lives as long as somebody holds it, a template refers to it, or a copy of
// such a template is there.

#include <memory>

#include "core/containers.h"
#include "core/json.h"
#include "engine/node.h"

class Template : public RefCounted {
 public:
  Template(const Json& json, const std::string& path);
  ~Template() override;
  Node* Root() const { return myRoot.get(); }
  Node* Copy(Node* parent = nullptr) const;

  // The one that is in use already, else it is loaded; none when it is missing.
  static Ref<Template> Find(std::string_view path);
  // For a template that refers to it, which keeps it; asked for by others it stays for good.
  static Node* FindForReference(std::string_view path);
  // While one lives, what is referred to stays for good as well: for assets that outlive the template being read.
  struct KeepReferences {
    KeepReferences();
    ~KeepReferences();
  };

 private:
  struct Uses : RefCounted {
    std::vector<Ref<Template>> templates;
  };
  Text myPath;  // in lower case
  std::unique_ptr<Node> myRoot;
};
