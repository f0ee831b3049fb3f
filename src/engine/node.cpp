#include "engine/node.h"

#include <algorithm>

#include "engine/ui/node_rect.h"
#include "engine/world_lists.h"

Node::Node(std::string name, Outside) : name(std::move(name)) {}

Node::Node(std::string name, Node* parent) : name(std::move(name)) {
  AddToParent(parent);
  UpdateActive();
}

Node::~Node() {
  for (auto* list : {&myDoomedChildren, &myChildren})
    while (!list->empty()) delete list->back();  // It takes itself off the list.
  // Before the first component is destroyed, no reference leads to any of them any more, as the destructor of one could
  // use another that is gone.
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
  bool inScene = !parent || parent->myInScene;  // Without a parent it has become a root of the scene.
  if (inScene != myInScene) {
    auto mark = [&](auto& self, Node* node) -> void {  // the whole tree
      node->myInScene = inScene;
      for (auto* child : node->myChildren) self(self, child);
    };
    mark(mark, this);
  }
  if (rect) rect->UpdateFromParent();
  NotifyParent();
}

void Node::RemoveFromParent() {
  auto removeFrom = [&](std::vector<Node*>& list) {  // searched from its end, where most are taken away
    auto found = std::find(list.rbegin(), list.rend(), this);
    if (found != list.rend()) list.erase(std::next(found).base());  // the found one itself, as a forward iterator
  };
  if (myParent)
    removeFrom(myDoomed ? myParent->myDoomedChildren : myParent->myChildren);
  else if (myInScene)
    removeFrom(myDoomed ? WorldLists::doomedRoots : WorldLists::roots);
  if (!myDoomed) NotifyParent();
}

int Node::SiblingIndex() const {
  auto& list = myParent ? myParent->myChildren : WorldLists::roots;
  return static_cast<int>(std::find(list.begin(), list.end(), this) - list.begin());
}

void Node::SetSiblingIndex(int index) {
  auto& siblings = myParent ? myParent->myChildren : WorldLists::roots;
  auto found = std::find(siblings.begin(), siblings.end(), this);
  if (found == siblings.end()) return;  // It is doomed, or the root of a template.
  siblings.erase(found);
  siblings.insert(siblings.begin() + std::clamp<int64_t>(index, 0, static_cast<int64_t>(siblings.size())), this);
  NotifyParent();
}

static float DivideOrZero(float value, float by) { return by != 0 ? value / by : 0; }

void Node::SetParent(Node* parent, bool keepWorld) {
  if (parent == myParent || myDoomed) return;
  if (parent && parent->IsBelow(*this)) throw AccessError("a node can't be put below itself: " + name);
  Transform old = WorldTransform();
  RemoveFromParent();
  AddToParent(parent);
  ForgetWorldTransform();
  if (keepWorld) {  // It stays where it is in the world, with the same size.
    Vector3 parentScale = parent ? parent->Scale() : Vector3{1, 1, 1};
    myScale = {DivideOrZero(old.scale.x, parentScale.x), DivideOrZero(old.scale.y, parentScale.y),
               DivideOrZero(old.scale.z, parentScale.z)};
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
  size_t slash = path.find('/');
  for (auto* child : myChildren) {
    if (child->name != path.substr(0, slash)) continue;
    return slash == path.npos ? child : child->Child(path.substr(slash + 1));
  }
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
  RemoveFromParent();  // This tells the parent only of nodes that aren't doomed, so it comes before the mark.
  myDoomed = true;
  (myParent ? myParent->myDoomedChildren : WorldLists::doomedRoots).push_back(this);
  WorldLists::doomed.emplace_back(this);  // It is deleted at the end of the frame.
}

void Node::SurviveSceneLoads() {
  if (myParent) SetParent(nullptr);  // Only roots survive, with all below them.
  mySurvives = true;
}

// ---- activity

void Node::SetActive(bool active) {
  if (active == myActiveSelf) return;
  myActiveSelf = active;
  UpdateActive();
  NotifyParent();
}

// Sets the flags of the whole tree, and collects in depth-first order the components that must be created, enabled or
// disabled for that.
void Node::Activate(std::vector<Component*>& changed, bool isParentActive) {
  bool active = isParentActive && myActiveSelf;
  if (!active && !myActive) return;  // Nothing below it was active either.
  myActive = active;
  for (auto& component : myComponents) {
    bool changes = (active && component->myEnabled) != component->myActive;
    bool isNew = active && !component->myCreated;  // It is created even if it isn't enabled.
    if (changes || isNew) changed.push_back(component.get());
  }
  for (auto* list : {&myChildren, &myDoomedChildren})
    for (auto* child : *list) child->Activate(changed, active);
}

void Node::UpdateActive() {
  std::vector<Component*> changed;
  // A root of the scene has no parent, and counts as if it had an active one.
  bool isParentActive = myInScene && (!myParent || myParent->myActive);
  Activate(changed, isParentActive);
  WorldLists::UpdateActivity(changed);
}

// ---- components

void Node::Attach(Component* component) {
  component->node = this;
  myComponents.emplace_back(component);
  // What belongs to the user interface needs a rectangle, which Of makes.
  if (!rect && static_cast<const ComponentTraits*>(component->GetClass().traits)->element) NodeRect::Of(*this);
  if (myActive) WorldLists::UpdateActivity({component});
}

Component* Node::Add(const ClassInfo& info) {
  if (!info.create) throw AccessError(std::string(info.name) + " is abstract");
  auto* component = static_cast<Component*>(info.create());
  Attach(component);
  return component;
}

// Calls a hook, as Resized, on the active components. `overrides` is the trait that tells whether a class has that
// hook.
void Node::Notify(bool ComponentTraits::* overrides, void (Component::*hook)()) {
  for (size_t i = 0; i < myComponents.size(); ++i) {  // A hook may add more components.
    auto* component = myComponents[i].get();
    if (component->myActive && static_cast<const ComponentTraits*>(component->GetClass().traits)->*overrides)
      Guard([&] { (component->*hook)(); });
  }
}

void Node::NotifyParent() {
  if (myParent && myParent->myActive) myParent->Notify(&ComponentTraits::childrenChanged, &Component::ChildrenChanged);
}

// The operation of that name which a class or its nearest base class lists in its MESSAGES. Null when there is none.
static const MessageEntry* FindMessage(const ClassInfo& componentClass, std::string_view operation) {
  for (auto* info = &componentClass; info; info = info->base) {
    auto* traits = static_cast<const ComponentTraits*>(info->traits);
    if (!traits || !traits->messages) continue;
    for (auto* entry = traits->messages(); entry->call; ++entry)  // The last one of the list is empty.
      if (entry->name == operation) return entry;
  }
  return nullptr;
}

void Node::Send(std::string_view operation, const std::any& value) {
  // Components may come and go while they are called.
  std::vector<Weak<Component>> receivers;
  for (auto& component : myComponents) receivers.emplace_back(component.get());
  for (auto& receiver : receivers) {
    auto* message = receiver ? FindMessage(receiver->GetClass(), operation) : nullptr;
    if (message) Guard([&] { message->call(receiver.get(), value); });
  }
}

// ---- the place

void Node::ForgetWorldTransform() {
  if (!myWorldKnown) return;  // Then no node below it knows its own either.
  myWorldKnown = false;
  for (auto* list : {&myChildren, &myDoomedChildren})
    for (auto* child : *list) child->ForgetWorldTransform();
}

const Node::Transform& Node::WorldTransform() const {
  if (myWorldKnown) return myWorld;
  myWorldKnown = true;
  myWorld = {myPosition, myRotation, myScale};
  if (!myParent) return myWorld;
  auto& above = myParent->WorldTransform();
  myWorld.position = above.position + above.rotation * (above.scale * myPosition);
  myWorld.rotation = above.rotation * myRotation;
  myWorld.scale = above.scale * myScale;
  return myWorld;
}

void Node::SetLocalPosition(Vector3 position) {
  myPosition = position;
  if (rect) rect->TakeNodePosition();  // The rectangle keeps it as a distance from its anchors.
  ForgetWorldTransform();
}
void Node::SetPosition(Vector3 position) { SetLocalPosition(myParent ? myParent->ToLocal(position) : position); }
void Node::SetRotation(Quaternion rotation) {
  SetLocalRotation(myParent ? myParent->Rotation().Inverse() * rotation : rotation);
}
Vector3 Node::ToWorld(Vector3 local) const {
  auto& world = WorldTransform();
  return world.position + world.rotation * (world.scale * local);
}
Vector3 Node::ToLocal(Vector3 point) const {
  auto& world = WorldTransform();
  Vector3 turned = world.rotation.Inverse() * (point - world.position);
  return {DivideOrZero(turned.x, world.scale.x), DivideOrZero(turned.y, world.scale.y),
          DivideOrZero(turned.z, world.scale.z)};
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
  std::vector<const Node*> copied;  // each has its copy in myCopy
  Node* copy = CopyNodes(/*parent=*/nullptr, copied);

  // The copy of a component whose node was copied. Null for a doomed one, as those are left out.
  static constexpr auto copyOf = [](const Component& original) -> Component* {
    if (original.myDoomed) return nullptr;
    size_t index = 0;  // among the copies
    for (auto& other : original.node->myComponents) {
      if (other.get() == &original) break;
      if (!other->myDoomed) ++index;
    }
    return original.node->myCopy->myComponents[index].get();
  };
  // The copied members still refer to the nodes and components of the original. Those that were copied are replaced.
  auto redirect = [](WeakBase& reference, void*) {
    auto* target = reference.Target();
    if (auto* node = dynamic_cast<Node*>(target)) {
      if (node->myCopy) reference = Weak<Node>(node->myCopy);
    } else if (auto* component = dynamic_cast<Component*>(target)) {
      if (component->node->myCopy) reference = Weak<Component>(copyOf(*component));
    }
  };
  for (auto* original : copied) {
    for (auto& component : original->myCopy->myComponents) {
      for (auto& member : component->GetClass().Members()) {
        if (member.type->hasSceneReferences)
          member.type->visitSceneReferences(member.AddressIn(component.get()), redirect, /*context=*/nullptr);
      }
    }
  }
  for (auto* original : copied) original->myCopy = nullptr;
  return copy;
}

// Copies this node and all below it, and notes in `copied` which nodes now have a copy. References among the copies
// still lead to the originals.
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
  // Not by AddToParent: that would make the uppermost copy, which has no parent, a root of the scene.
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
