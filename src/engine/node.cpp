#include "engine/node.h"

#include <algorithm>

#include "engine/ui/node_rect.h"
#include "engine/world.h"
#include "engine/world_lists.h"

Node::Node(std::string name, Outside) : name(std::move(name)) {}

Node::Node(std::string name, Node* parent) : name(std::move(name)) {
  AddToParent(parent);
  UpdateActive();
}

Node::~Node() {
  for (auto* list : {&myDoomedChildren, &myChildren})
    while (!list->empty()) delete list->back();  // unlinks itself
  for (auto& component : myComponents) component->EndWeakReferences();
  while (!myComponents.empty()) myComponents.pop_back();
  RemoveFromParent();
}

std::unique_ptr<Node> Node::MakeTemplate(std::string name) {
  return std::unique_ptr<Node>(new Node(std::move(name), Outside()));
}

// ---- the tree

void Node::AddToParent(Node* parent) {
  myParent = parent;
  (parent ? parent->myChildren : WorldLists::roots).push_back(this);
  bool inScene = !parent || parent->myInScene;
  if (inScene != myInScene) {
    auto mark = [&](auto& self, Node* node) -> void {
      node->myInScene = inScene;
      for (auto* child : node->myChildren) self(self, child);
    };
    mark(mark, this);
  }
  if (rect) rect->UpdateFromParent();
  NotifyParent();
}

void Node::RemoveFromParent() {
  auto remove = [&](std::vector<Node*>& list) {
    auto at = std::find(list.rbegin(), list.rend(), this);
    if (at != list.rend()) list.erase(std::next(at).base());
  };
  if (myParent)
    remove(myDoomed ? myParent->myDoomedChildren : myParent->myChildren);
  else if (myInScene)
    remove(myDoomed ? WorldLists::doomedRoots : WorldLists::roots);
  if (!myDoomed) NotifyParent();
}

int Node::SiblingIndex() const {
  auto& list = myParent ? myParent->myChildren : WorldLists::roots;
  return static_cast<int>(std::find(list.begin(), list.end(), this) - list.begin());
}

void Node::SetSiblingIndex(int index) {
  auto& list = myParent ? myParent->myChildren : WorldLists::roots;
  auto at = std::find(list.begin(), list.end(), this);
  if (at == list.end()) return;
  list.erase(at);
  list.insert(list.begin() + std::clamp<int64_t>(index, 0, static_cast<int64_t>(list.size())), this);
  NotifyParent();
}

void Node::SetParent(Node* parent, bool keepWorld) {
  if (parent == myParent || myDoomed) return;
  if (parent && parent->IsBelow(*this)) throw AccessError("a node can't be put below itself: " + name);
  Transform old = WorldTransform();
  RemoveFromParent();
  AddToParent(parent);
  ForgetWorldTransform();
  if (keepWorld) {
    Vector3 above = parent ? parent->Scale() : Vector3{1, 1, 1};
    auto part = [](float whole, float by) { return by != 0 ? whole / by : 0; };
    myScale = {part(old.scale.x, above.x), part(old.scale.y, above.y), part(old.scale.z, above.z)};
    SetRotation(old.rotation);
    SetPosition(old.position);
  }
  UpdateActive();
}

bool Node::IsBelow(const Node& other) const {
  for (auto* node = this; node; node = node->myParent)
    if (node == &other) return true;
  return false;
}

Ptr<Node> Node::Child(std::string_view path) const {
  size_t end = path.find('/');
  for (auto* child : myChildren)
    if (child->name == path.substr(0, end)) return end == path.npos ? child : child->Child(path.substr(end + 1));
  return nullptr;
}

Ptr<Node> Node::Find(std::string_view wanted) const {
  for (auto* child : myChildren) {
    if (child->name == wanted) return child;
    if (auto found = child->Find(wanted)) return found;
  }
  return nullptr;
}

void Node::DestroyChildren() {
  while (!myChildren.empty()) myChildren.back()->Destroy();
}

void Node::Destroy(double delay) {
  if (!myInScene && !myParent) throw AccessError("a template is destroyed by its owner: " + name);
  if (delay > 0) return WorldLists::timed.push_back({Weak<Node>(this), FrameTime::now + delay});
  if (myDoomed) return;
  RemoveFromParent();
  myDoomed = true;
  (myParent ? myParent->myDoomedChildren : WorldLists::doomedRoots).push_back(this);
  WorldLists::doomed.emplace_back(this);
}

void Node::SurviveSceneLoads() {
  if (myParent) SetParent(nullptr);
  mySurvives = true;
}

// ---- activity

void Node::SetActive(bool active) {
  if (active == myActiveSelf) return;
  myActiveSelf = active;
  UpdateActive();
  NotifyParent();
}

// Sets the flags of the whole tree and collects the components that change, in depth-first order.
void Node::Activate(std::vector<Component*>& changed, bool above) {
  bool active = above && myActiveSelf;
  if (active == myActive && !active) return;
  myActive = active;
  for (auto& component : myComponents)
    if ((active && component->myEnabled) != component->myActive || (active && !component->myCreated))
      changed.push_back(component.get());
  for (auto* list : {&myChildren, &myDoomedChildren})
    for (auto* child : *list) child->Activate(changed, active);
}

void Node::UpdateActive() {
  std::vector<Component*> changed;
  Activate(changed, myInScene && (!myParent || myParent->myActive));
  WorldLists::UpdateActivity(changed);
}

// ---- components

void Node::Attach(Component* component) {
  component->node = this;
  myComponents.emplace_back(component);
  if (!rect && static_cast<const ComponentTraits*>(component->GetClass().traits)->element) NodeRect::Of(*this);
  if (myActive) WorldLists::UpdateActivity({component});
}

Component* Node::Add(const ClassInfo& info) {
  if (!info.create) throw AccessError(std::string(info.name) + " is abstract");
  auto* component = static_cast<Component*>(info.create());
  Attach(component);
  return component;
}

void Node::Notify(bool ComponentTraits::* overrides, void (Component::*hook)()) {
  for (size_t i = 0; i < myComponents.size(); ++i) {  // a hook may add more
    auto* component = myComponents[i].get();
    if (component->myActive && static_cast<const ComponentTraits*>(component->GetClass().traits)->*overrides)
      Guard([&] { (component->*hook)(); });
  }
}

void Node::NotifyParent() {
  if (myParent && myParent->myActive) myParent->Notify(&ComponentTraits::childrenChanged, &Component::ChildrenChanged);
}

void Node::Send(std::string_view operation, const std::any& value) {
  // Components may come and go while they are called.
  std::vector<Weak<Component>> receivers;
  for (auto& component : myComponents) receivers.emplace_back(component.get());
  for (auto& receiver : receivers) {
    if (!receiver) continue;
    for (auto* info = &receiver->GetClass(); info; info = info->base) {
      auto* traits = static_cast<const ComponentTraits*>(info->traits);
      auto* entry = traits && traits->messages ? traits->messages() : nullptr;
      while (entry && entry->call && entry->name != operation) ++entry;
      if (!entry || !entry->call) continue;
      Guard([&] { entry->call(receiver.get(), value); });
      break;
    }
  }
}

// ---- the place

void Node::ForgetWorldTransform() {
  if (!myWorldKnown) return;  // then nobody below knows its own either
  myWorldKnown = false;
  for (auto* list : {&myChildren, &myDoomedChildren})
    for (auto* child : *list) child->ForgetWorldTransform();
}

const Node::Transform& Node::WorldTransform() const {
  if (!myWorldKnown) {
    if (myParent) {
      auto& above = myParent->WorldTransform();
      myWorld = {above.position + above.rotation * (above.scale * myPosition), above.rotation * myRotation,
                 above.scale * myScale};
    } else {
      myWorld = {myPosition, myRotation, myScale};
    }
    myWorldKnown = true;
  }
  return myWorld;
}

void Node::SetLocalPosition(Vector3 position) {
  myPosition = position;
  if (rect) rect->TakeNodePosition();
  ForgetWorldTransform();
}
void Node::SetPosition(Vector3 position) { SetLocalPosition(myParent ? myParent->ToLocal(position) : position); }
void Node::SetRotation(Quaternion rotation) {
  SetLocalRotation(myParent ? myParent->Rotation().Inverse() * rotation : rotation);
}
Vector3 Node::ToWorld(Vector3 local) const {
  auto& place = WorldTransform();
  return place.position + place.rotation * (place.scale * local);
}
Vector3 Node::ToLocal(Vector3 world) const {
  auto& place = WorldTransform();
  Vector3 turned = place.rotation.Inverse() * (world - place.position);
  auto part = [](float whole, float by) { return by != 0 ? whole / by : 0; };
  return {part(turned.x, place.scale.x), part(turned.y, place.scale.y), part(turned.z, place.scale.z)};
}

// ---- copies

Node* Node::Copy(Node* parent) const {
  Node* copy = CopyTree();
  copy->AddToParent(parent);
  copy->UpdateActive();
  return copy;
}

std::unique_ptr<Node> Node::CopyAsTemplate() const { return std::unique_ptr<Node>(CopyTree()); }

Node* Node::CopyTree() const {
  std::vector<const Node*> copied;
  Node* copy = CopyNodes(nullptr, copied);
  auto redirect = [](WeakBase& link, void*) {
    auto* target = link.Target();
    if (auto* node = dynamic_cast<Node*>(target)) {
      if (node->myCopy) link = Weak<Node>(node->myCopy);
    } else if (auto* component = dynamic_cast<Component*>(target); component && component->node->myCopy) {
      size_t index = 0;  // among those that were copied
      for (auto& one : component->node->myComponents) {
        if (one.get() == component) break;
        index += !one->myDoomed;
      }
      auto& copied = component->node->myCopy->myComponents;
      link = index < copied.size() ? Weak<Component>(copied[index].get()) : Weak<Component>();
    }
  };
  for (auto* from : copied)
    for (auto& component : from->myCopy->myComponents)
      for (auto& member : component->GetClass().Members())
        if (member.type->hasSceneReferences)
          member.type->visitSceneReferences(member.AddressIn(component.get()), redirect, nullptr);
  for (auto* from : copied) from->myCopy = nullptr;
  return copy;
}

Node* Node::CopyNodes(Node* parent, std::vector<const Node*>& copied) const {
  auto* copy = new Node(name, Outside());
  copied.push_back(this);
  myCopy = copy;
  copy->tag = tag;
  copy->layer = layer;
  copy->usedTemplates = usedTemplates;
  copy->myPosition = myPosition;
  copy->myRotation = myRotation;
  copy->myScale = myScale;
  copy->myActiveSelf = myActiveSelf;
  if (rect) copy->rect = rect->CopyFor(*copy);
  copy->myParent = parent;
  if (parent) parent->myChildren.push_back(copy);
  copy->myComponents.reserve(myComponents.size());
  for (auto& component : myComponents) {
    if (component->myDoomed) continue;
    auto& info = component->GetClass();
    auto* made = static_cast<Component*>(info.create());
    made->node = copy;
    made->myEnabled = component->myEnabled;
    for (auto& member : info.Members()) member.type->copy(member.AddressIn(component.get()), member.AddressIn(made));
    copy->myComponents.emplace_back(made);
  }
  copy->myChildren.reserve(myChildren.size());
  for (auto* child : myChildren) child->CopyNodes(copy, copied);
  return copy;
}
