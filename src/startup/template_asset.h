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

  // Gives the template that is in use already, or loads it. Null when there is none of that path.
  static Ref<Template> Find(std::string_view path);
  // The root of a template to which the template being read refers, and which lives as long as that one. Outside of
  // reading a template, the result is kept for good.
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
