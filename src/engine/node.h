#pragma once
// A thing of the scene: a name, a place, children and components. Nodes outside of the scene are
// templates: nothing of them runs, and Copy brings them to life.

#include <any>
#include <memory>
#include <string>
#include <vector>

#include "core/vector.h"
#include "engine/component.h"

class NodeRect;  // engine/ui/node_rect.h

class Node : public Object {
 public:
  explicit Node(std::string name = "Node", Node* parent = nullptr);  // without a parent at the root of the scene
  ~Node() override;

  std::string name, tag;
  int32_t layer = 0;
  Ref<NodeRect> rect;             // its place within a user interface; none for nodes of the world
  Ref<RefCounted> usedTemplates;  // what must live as long as this node or a copy of it: the templates it refers to

  // ---- the tree
  Node* Parent() const { return myParent; }
  const std::vector<Node*>& Children() const { return myChildren; }  // without those marked for destruction
  int SiblingIndex() const;
  void SetSiblingIndex(int index);
  void SetAsLastSibling() { SetSiblingIndex(INT32_MAX); }
  // none: to the root of the scene. The place in the world is kept, or the one within the parent.
  void SetParent(Node* parent, bool keepWorld = true);
  bool IsBelow(const Node& other) const;  // or the same
  // What is looked for may be none: test it, or just use it, which throws then.
  Ptr<Node> Child(std::string_view path) const;  // "Panel/Title", one name a level
  Ptr<Node> Find(std::string_view name) const;   // the first of that name anywhere below, depth first
  void DestroyChildren();

  // ---- activity
  bool IsActiveSelf() const { return myActiveSelf; }
  bool IsActive() const { return myActive; }  // with all its parents, in the scene
  void SetActive(bool active);
  // At the end of the frame: it runs until then, but is no child any more. With a delay in seconds of game
  // time it goes on as before until that is over.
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
  // The first of a class or an interface, or none again: on this node, on it or above it, on it or below it.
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
  const std::vector<std::unique_ptr<Component>>& Components() const { return myComponents; }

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
  Vector3 ToLocal(Vector3 world) const;

  // A copy of this node with all below it. References between copied nodes and components point into the
  // copy. An active one is created and enabled before this returns.
  Node* Copy(Node* parent = nullptr) const;

  // A node outside of the scene, to be filled and copied; its owner keeps it.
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
  struct Outside {};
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
      if (auto* one = As<T>(component.get()); one && !component->myDoomed) found.push_back(one);
    for (auto* child : myChildren)
      if (includeInactive || child->myActiveSelf) child->Collect(found, includeInactive);
  }
  void Attach(Component* component);
  void AddToParent(Node* parent);
  void RemoveFromParent();
  void UpdateActive();  // brings this node and those below it into the state that the flags ask for
  void Activate(std::vector<Component*>& changed, bool active);
  void ForgetWorldTransform();
  void Notify(bool ComponentTraits::* overrides, void (Component::*hook)());
  void NotifyParent();  // that its children changed
  const Transform& WorldTransform() const;
  Node* CopyTree() const;  // outside of the scene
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
  mutable Node* myCopy = nullptr;  // while a copy is made
};
