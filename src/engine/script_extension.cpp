// What scripts do with scene objects beyond the methods that sources define. Static methods of a class named …Extension are found on every object that fits
// their first parameter: node:SetName("Shop").

#include "engine/frame_time.h"
#include "engine/node.h"
#include "engine/register.h"

struct NodeExtension {
  static Text Name(const Node& node);
  static void SetName(Node& node, const Text& name);
  static Node* Parent(const Node& node);
  static List<Weak<Node>> Children(const Node& node);
  static bool IsActive(const Node& node);
  static bool IsActiveSelf(const Node& node);
  static Vector3 LocalPosition(const Node& node);
  static Quaternion LocalRotation(const Node& node);
  static Vector3 LocalScale(const Node& node);
  static void SetLocalPosition(Node& node, Vector3 position);
  static void SetLocalRotation(Node& node, Quaternion rotation);
  static void SetLocalScale(Node& node, Vector3 scale);
  static Vector3 Position(const Node& node);
  static Quaternion Rotation(const Node& node);
  // A component by the name of its class; none when there is none.
  static Component* GetComponent(const Node& node, const Text& className);
  static Component* AddComponent(Node& node, const Text& className);
};
Text NodeExtension::Name(const Node& node) { return node.name; }
void NodeExtension::SetName(Node& node, const Text& name) { node.name = name; }
Node* NodeExtension::Parent(const Node& node) { return node.Parent(); }
List<Weak<Node>> NodeExtension::Children(const Node& node) { return {node.Children().begin(), node.Children().end()}; }
bool NodeExtension::IsActive(const Node& node) { return node.IsActive(); }
bool NodeExtension::IsActiveSelf(const Node& node) { return node.IsActiveSelf(); }
Vector3 NodeExtension::LocalPosition(const Node& node) { return node.LocalPosition(); }
Quaternion NodeExtension::LocalRotation(const Node& node) { return node.LocalRotation(); }
Vector3 NodeExtension::LocalScale(const Node& node) { return node.LocalScale(); }
void NodeExtension::SetLocalPosition(Node& node, Vector3 position) { node.SetLocalPosition(position); }
void NodeExtension::SetLocalRotation(Node& node, Quaternion rotation) { node.SetLocalRotation(rotation); }
void NodeExtension::SetLocalScale(Node& node, Vector3 scale) { node.SetLocalScale(scale); }
Vector3 NodeExtension::Position(const Node& node) { return node.Position(); }
Quaternion NodeExtension::Rotation(const Node& node) { return node.Rotation(); }
Component* NodeExtension::GetComponent(const Node& node, const Text& className) {
  auto* info = ClassInfo::Find(className, ClassOf<Component>());
  for (auto& component : node.Components())
    if (info && component->GetClass().Is(*info)) return component.get();
  return nullptr;
}
Component* NodeExtension::AddComponent(Node& node, const Text& className) {
  auto* info = ClassInfo::Find(className, ClassOf<Component>());
  if (!info) throw AccessError("there is no component class " + className);
  return node.Add(*info);
}

struct ComponentExtension {
  static Node* GetNode(const Component& component);
  static bool IsEnabled(const Component& component);
};
Node* ComponentExtension::GetNode(const Component& component) { return component.node; }
bool ComponentExtension::IsEnabled(const Component& component) { return component.IsEnabled(); }

struct GameClock {
  static double Now();   // seconds of game time
  static float Delta();  // of the last frame
  static double RealNow();
};
double GameClock::Now() { return FrameTime::now; }
float GameClock::Delta() { return FrameTime::delta; }
double GameClock::RealNow() { return FrameTime::realNow; }
