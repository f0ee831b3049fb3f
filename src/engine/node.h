#pragma once
// A thing of the scene: a name, a place, children and components. Nodes outside of the scene are templates: nothing of
// them runs until Copy puts a copy into the scene.

#include <any>
#include <memory>
#include <string>
#include <vector>

#include "core/vector.h"
#include "engine/component.h"

class NodeRect;  // engine/ui/node_rect.h

class Node : public Object {
 public:
  explicit Node(std::string name = "Node", Node* parent = nullptr);  // Without a parent it is a root of the scene.
  ~Node() override;

  std::string name, tag;
  int32_t layer = 0;
  Ref<NodeRect> rect;             // its place within a user interface; empty for nodes of the world
  Ref<RefCounted> usedTemplates;  // keeps the templates alive that this node and its copies refer to

  // ---- the tree
  Node* Parent() const { return myParent; }
  const std::vector<Node*>& Children() const { return myChildren; }  // without those marked for destruction
  int SiblingIndex() const;
  void SetSiblingIndex(int index);
  void SetAsLastSibling() { SetSiblingIndex(INT32_MAX); }
  // Null makes it a root of the scene. It keeps its place in the world, or else its place within the parent.
  void SetParent(Node* parent, bool keepWorld = true);
  bool IsBelow(const Node& other) const;  // also true for the node itself
  // These are empty when there is none. Who relies on the node just uses it, which then throws.
  Ptr<Node> Child(std::string_view path) const;  // "Panel/Title", one name a level
  Ptr<Node> Find(std::string_view name) const;   // the first of that name anywhere below, depth first
  void DestroyChildren();

  // ---- activity
  bool IsActiveSelf() const { return myActiveSelf; }
  bool IsActive() const { return myActive; }  // in the scene, and switched on with all its parents
  void SetActive(bool active);
  // Destroys it at the end of the frame. Until then it runs, but is no child of its parent any more. With a delay, in
  // seconds of game time, nothing changes until that is over.
  void Destroy(double delay = 0);
  bool IsDoomed() const { return myDoomed; }
  void SurviveSceneLoads();

  // ---- components
  template <class T>
  T* Add() {
    auto* component = new T();
    Attach(component);
    return component;
  }
  Component* Add(const ClassInfo& info);
  // The first component of a class or interface: on this node, on it or above it, on it or below it. Empty when there
  // is none.
  template <class T>
  Ptr<T> Get() const {
    for (auto& component : myComponents)
      if (auto* found = As<T>(component.get()); found && !component->myDoomed) return found;
    return nullptr;
  }
  template <class T>
  Ptr<T> GetAbove() const {
    for (auto* node = this; node; node = node->myParent)
      if (auto found = node->Get<T>()) return found;
    return nullptr;
  }
  template <class T>
  Ptr<T> GetBelow(bool includeInactive = false) const {
    if (auto found = Get<T>()) return found;
    for (auto* child : myChildren)
      if (includeInactive || child->myActiveSelf)
        if (auto found = child->GetBelow<T>(includeInactive)) return found;
    return nullptr;
  }
  template <class T>
  std::vector<T*> GetAll(bool includeInactive = false) const {  // on it and below it, depth first
    std::vector<T*> found;
    Collect(found, includeInactive);
    return found;
  }
  template <class T>
  T* GetOrAdd() {
    auto found = Get<T>();
    return found ? found.get() : Add<T>();
  }
  const std::vector<std::unique_ptr<Component>>& Components() const { return myComponents; }  // also doomed ones

  // Calls the operation of that name on each component of this node that has it; see MESSAGES.
  void Send(std::string_view operation, const std::any& value = {});

  // ---- the place: angles in degrees, see core/vector.h
  const Vector3& LocalPosition() const { return myPosition; }
  const Quaternion& LocalRotation() const { return myRotation; }
  const Vector3& LocalScale() const { return myScale; }
  void SetLocalPosition(Vector3 position);
  void SetLocalRotation(Quaternion rotation) {
    myRotation = rotation;
    ForgetWorldTransform();
  }
  void SetLocalScale(Vector3 scale) {
    myScale = scale;
    ForgetWorldTransform();
  }
  void SetLocalScale(float scale) { SetLocalScale({scale, scale, scale}); }
  Vector3 Position() const { return WorldTransform().position; }
  Quaternion Rotation() const { return WorldTransform().rotation; }
  Vector3 Scale() const { return WorldTransform().scale; }
  void SetPosition(Vector3 position);
  void SetRotation(Quaternion rotation);
  Vector3 Forward() const { return Rotation() * Vector3{0, 0, 1}; }
  Vector3 Up() const { return Rotation() * Vector3{0, 1, 0}; }
  Vector3 Right() const { return Rotation() * Vector3{1, 0, 0}; }
  Vector3 ToWorld(Vector3 local) const;  // a point
  Vector3 ToLocal(Vector3 point) const;  // a point of the world

  // Puts a copy of this node, with all below it, into the scene. References between the copied nodes and components
  // lead to the copies. If it is active, its components are created and enabled before this returns.
  Node* Copy(Node* parent = nullptr) const;

  // A node outside of the scene, to be filled and then copied.
  static std::unique_ptr<Node> MakeTemplate(std::string name);
  std::unique_ptr<Node> CopyAsTemplate() const;

 private:
  friend class World;
  friend struct WorldLists;
  friend struct WorldAccess;
  friend class Component;
  friend class NodeRect;
  struct Transform {
    Vector3 position;
    Quaternion rotation = Quaternion::Identity();
    Vector3 scale{1, 1, 1};
  };
  struct Outside {};  // marks the constructor of nodes outside of the scene
  Node(std::string name, Outside);

  template <class T>
  static T* As(Component* component) {
    if constexpr (std::is_base_of_v<Component, T>)
      return component->GetClass().IsKindOf(ClassOf<T>()) ? static_cast<T*>(component) : nullptr;
    else
      return dynamic_cast<T*>(component);
  }
  template <class T>
  void Collect(std::vector<T*>& found, bool includeInactive) const {
    for (auto& component : myComponents)
      if (auto* wanted = As<T>(component.get()); wanted && !component->myDoomed) found.push_back(wanted);
    for (auto* child : myChildren)
      if (includeInactive || child->myActiveSelf) child->Collect(found, includeInactive);
  }
  void Attach(Component* component);
  void AddToParent(Node* parent);
  void RemoveFromParent();
  void UpdateActive();  // to be called when flags have changed: enables and disables this node and those below it
  void Activate(std::vector<Component*>& changed, bool isParentActive);
  void ForgetWorldTransform();  // its place has changed; it is worked out anew when somebody asks
  // Calls a hook on all active components whose class overrides it.
  void Notify(bool ComponentTraits::* overrides, void (Component::*hook)());
  void NotifyParent();  // its children have changed
  const Transform& WorldTransform() const;
  Node* CopyTree() const;  // a copy outside of the scene
  Node* CopyNodes(Node* parent, std::vector<const Node*>& copied) const;

  Node* myParent = nullptr;
  std::vector<Node*> myChildren;
  std::vector<Node*> myDoomedChildren;
  std::vector<std::unique_ptr<Component>> myComponents;
  Vector3 myPosition, myScale{1, 1, 1};
  Quaternion myRotation = Quaternion::Identity();
  mutable Transform myWorld;
  mutable bool myWorldKnown = false;
  bool myActiveSelf = true, myActive = false, myInScene = false, myDoomed = false, mySurvives = false;
  mutable Node* myCopy = nullptr;  // its copy, while CopyTree is at work
};
