// What scripts do with scene objects beyond the methods of Node and Component. Static methods of a class
// named …Extension are found on every object that fits their first parameter: node:SetName("Shop").

#include "engine/frame_time.h"
#include "engine/node.h"

struct NodeExtension {
  static Text Name(const Node& node);
  static void SetName(Node& node, const Text& name);
  // A component by the name of its class; none when there is none.
  static Component* GetComponent(const Node& node, const Text& className);
  static Component* AddComponent(Node& node, const Text& className);
};
Text NodeExtension::Name(const Node& node) { return node.name; }
void NodeExtension::SetName(Node& node, const Text& name) { node.name = name; }
Component* NodeExtension::GetComponent(const Node& node, const Text& className) {
  auto* info = ClassInfo::Find(className, ClassOf<Component>());
  for (auto& component : node.Components())
    if (info && !component->IsDoomed() && component->GetClass().IsKindOf(*info)) return component.get();
  return nullptr;
}
Component* NodeExtension::AddComponent(Node& node, const Text& className) {
  auto* info = ClassInfo::Find(className, ClassOf<Component>());
  if (!info) throw AccessError("there is no component class " + className);
  return node.Add(*info);
}

struct ComponentExtension {
  static Node* GetNode(const Component& component);
};
Node* ComponentExtension::GetNode(const Component& component) { return component.node; }

struct GameClock {
  static double Now();   // seconds of game time
  static float Delta();  // of the last frame
  static double RealNow();
};
double GameClock::Now() { return FrameTime::now; }
float GameClock::Delta() { return FrameTime::delta; }
double GameClock::RealNow() { return FrameTime::realNow; }
