#pragma once
#include "core/containers.h"
#include "engine/node.h"

// Gives nodes of a template by names that the template chooses, for code that looks for them.
class ScriptData : public Component {
 public:
  Node* Get(std::string_view key) const;  // null for an unknown name
  COMPONENT(ScriptData, Component, myNames, myObjects)

 private:
  List<Text> myNames;
  List<Weak<Node>> myObjects;
};
