#include "engine/world.h"

#include <algorithm>

#include "engine/animator.h"
#include "engine/world_lists.h"

WorldLists::Pass WorldLists::eachFrame;
std::array<WorldLists::Pass, static_cast<size_t>(LateStep::Count)> WorldLists::late;
std::vector<Weak<Component>> WorldLists::toStart;
std::vector<std::shared_ptr<RoutineRun>> WorldLists::routines;
std::vector<Node*> WorldLists::roots, WorldLists::doomedRoots;
std::vector<WorldLists::Timed> WorldLists::timed;
std::vector<Weak<Node>> WorldLists::doomed;
std::vector<Weak<Component>> WorldLists::doomedComponents;

MulAction<const std::string&> World::OnSceneLoaded, World::OnSceneUnloaded;

namespace {

std::string sScene;
std::string sNextScene;
World::Builder sNextBuild;  // empty while no scene is to be loaded
bool sShuttingDown = false;

// Calls `step` for all components of a pass. What one of them throws is logged, and the others go on. `index` is the
// member by which a component knows its place in the pass.
template <class F>
void Walk(WorldLists::Pass& pass, int32_t Component::* index, F&& step) {
  // Closes the gaps that earlier frames have left.
  size_t count = 0;
  for (size_t i = 0; i < pass.size(); ++i) {
    if (!pass[i]) continue;
    pass[count] = pass[i];
    pass[count]->*index = static_cast<int32_t>(count);
    ++count;
  }
  pass.resize(count);

  // Components that enter meanwhile stand behind `count` and have their turn in the next frame. There is one `try` for
  // many of them, as each costs time. After an error the outer loop goes on behind the component that has thrown.
  for (size_t i = 0; i < count; ++i) {
    try {
      for (; i < count; ++i)
        if (pass[i]) step(pass[i]);
    } catch (const std::exception& error) {
      LogUtils::Error(error);
    }
  }
}

void StepRoutines(bool frameIsDrawn) {
  auto& routines = WorldLists::routines;
  // Routines that begin meanwhile have made their first step already.
  for (size_t i = 0, count = routines.size(); i < count; ++i) {
    auto run = routines[i];
    if (!run->IsOver()) run->Step(frameIsDrawn);
  }
  std::erase_if(routines, [](auto& run) { return run->IsOver(); });
}

int32_t StartOrderOf(const Weak<Component>& component) {
  return component ? static_cast<const ComponentTraits*>(component->GetClass().traits)->startOrder : 0;
}

void StartNewComponents() {
  while (!WorldLists::toStart.empty()) {  // The first ones may bring others.
    auto starting = std::exchange(WorldLists::toStart, {});
    std::ranges::stable_sort(starting, {}, StartOrderOf);
    for (auto& component : starting)
      if (component && WorldAccess::MarkStarted(*component)) Guard([&] { component->Started(); });
  }
}

void DestroyDoomed() {
  // Nodes for which Destroy was called with a delay. Those that are gone meanwhile fall off the list.
  for (auto& entry : std::exchange(WorldLists::timed, {})) {
    if (entry.node && entry.time > FrameTime::now)
      WorldLists::timed.push_back(entry);
    else if (entry.node)
      entry.node->Destroy();
  }
  // The lists may grow on the way: what is destroyed may destroy other things.
  auto& components = WorldLists::doomedComponents;
  for (size_t i = 0; i < components.size(); ++i)
    if (auto* component = components[i].get()) WorldAccess::Remove(*component);
  components.clear();
  auto& nodes = WorldLists::doomed;
  for (size_t i = 0; i < nodes.size(); ++i)
    if (auto* node = nodes[i].get()) WorldAccess::Delete(node);
  nodes.clear();
}

}  // namespace

void WorldAccess::Delete(Node* node) {
  node->SetActive(false);
  std::vector<Weak<Component>> components;
  Collect(*node, components);
  // All of them hear of it while the whole tree is still there.
  for (auto& component : components)
    if (component && component->myCreated) Guard([&] { component->Destroyed(); });
  delete node;
}

// Gives the components of a whole tree. Children that are marked for destruction end with their parent, too.
void WorldAccess::Collect(const Node& node, std::vector<Weak<Component>>& found) {
  for (auto& component : node.myComponents) found.emplace_back(component.get());
  for (auto* list : {&node.myChildren, &node.myDoomedChildren})
    for (auto* child : *list) Collect(*child, found);
}

void WorldAccess::Remove(Component& component) {
  if (component.myCreated) Guard([&] { component.Destroyed(); });
  auto& all = component.node->myComponents;
  auto found = std::find_if(all.begin(), all.end(), [&](auto& one) { return one.get() == &component; });
  auto removed = std::move(*found);  // Its destructor may look at the node, which then has a whole list without it.
  all.erase(found);
}

bool WorldAccess::MarkStarted(Component& component) {
  if (!component.myActive || component.myStarted) return false;
  component.myStarted = true;
  return true;
}

bool WorldAccess::Survives(const Node& node) { return node.mySurvives; }

// ---- the frame

// Replaces the scene by the one that LoadScene was called for.
static void ChangeScene() {
  auto build = std::exchange(sNextBuild, {});
  std::string name = sNextScene;  // What is destroyed below may ask for yet another scene, which is then the next one.
  for (auto* root : std::vector(WorldLists::roots))
    if (!WorldAccess::Survives(*root)) root->Destroy();
  DestroyDoomed();
  std::string old = std::exchange(sScene, name);
  if (!old.empty()) World::OnSceneUnloaded(old);
  Guard(build);
  World::OnSceneLoaded(sScene);
}

void World::RunFrame(double realSeconds) {
  // Game time is slowed down or stopped by `scale`, while real time always goes on.
  FrameTime::realDelta = static_cast<float>(realSeconds);
  FrameTime::delta = FrameTime::realDelta * FrameTime::scale;
  FrameTime::realNow += realSeconds;
  FrameTime::now += realSeconds * static_cast<double>(FrameTime::scale);
  ++FrameTime::frame;

  StartNewComponents();
  Walk(WorldLists::eachFrame, &Component::myFrameIndex, [](Component* component) { component->EachFrame(); });
  StepRoutines(/*frameIsDrawn=*/false);
  for (size_t step = 0; step < WorldLists::late.size(); ++step) {
    StartNewComponents();  // The step before may have brought some.

    // What the network reports may still show nodes. After that their animators can set how they are first seen.
    bool isNetworkDone = step == static_cast<size_t>(LateStep::Network) + 1;
    if (isNetworkDone) Animator::ShowFirstPoses();
    Walk(WorldLists::late[step], &Component::myLateIndex, [](Component* component) { component->LateFrame(); });
  }
  DestroyDoomed();
  if (sNextBuild) ChangeScene();
}

void World::ResumeAfterDrawing() { StepRoutines(/*frameIsDrawn=*/true); }

// ---- finding nodes

const std::vector<Node*>& World::Roots() { return WorldLists::roots; }

Ptr<Node> World::Find(std::string_view name) {
  for (auto* root : WorldLists::roots) {
    if (root->name == name) return root;
    if (auto found = root->Find(name)) return found;
  }
  return nullptr;
}

// When a node has the first name of the path, only the rest of it is looked for below that node.
static Ptr<Node> FindActiveAmong(const std::vector<Node*>& nodes, std::string_view path) {
  for (auto* node : nodes) {
    if (!node->IsActive()) continue;
    if (node->name == path) return node;
    bool isFirstOfPath = path.starts_with(node->name) && path[node->name.size()] == '/';
    auto rest = path.substr(isFirstOfPath ? node->name.size() + 1 : 0);
    if (auto found = FindActiveAmong(node->Children(), rest)) return found;
  }
  return nullptr;
}

Ptr<Node> World::FindActive(std::string_view path) { return FindActiveAmong(Roots(), path); }

static void CollectWithTag(const std::vector<Node*>& nodes, std::string_view tag, std::vector<Node*>& found) {
  for (auto* node : nodes) {
    if (!node->IsActive()) continue;
    if (node->tag == tag) found.push_back(node);
    CollectWithTag(node->Children(), tag, found);
  }
}

std::vector<Node*> World::FindAllWithTag(std::string_view tag) {
  std::vector<Node*> found;
  CollectWithTag(Roots(), tag, found);
  return found;
}

Ptr<Node> World::FindWithTag(std::string_view tag) {
  auto found = FindAllWithTag(tag);
  return found.empty() ? nullptr : Ptr(found.front());
}

// ---- scenes

void World::LoadScene(std::string name, Builder build) {
  sNextScene = std::move(name);
  sNextBuild = std::move(build);
}
const std::string& World::SceneName() { return sScene; }

void World::ShutDown() {
  sShuttingDown = true;
  while (!WorldLists::roots.empty()) WorldLists::roots.back()->Destroy();  // takes it off the list at once
  DestroyDoomed();
  WorldLists::routines.clear();
  sNextBuild = {};
  sScene.clear();
  sShuttingDown = false;  // Tests go on with an empty world.
}
bool World::IsShuttingDown() { return sShuttingDown; }
