#include "engine/world.h"

#include <algorithm>
#include <array>

#include "engine/register.h"
#include "engine/world_lists.h"

std::vector<Node*> WorldLists::roots, WorldLists::doomedRoots;
std::vector<WorldLists::Timed> WorldLists::timed;
std::vector<Weak<Node>> WorldLists::doomed;
std::vector<Weak<Component>> WorldLists::doomedComponents;

MulAction<const std::string&> World::OnSceneLoaded, World::OnSceneUnloaded;

namespace {

// Active components that have work in a pass. A place is emptied at once and closed up between passes.
using Pass = std::vector<Component*>;
Pass sEachFrame;
std::array<Pass, static_cast<size_t>(LateStep::Count)> sLate;
std::vector<Weak<Component>> sToStart;
std::vector<std::shared_ptr<RoutineRun>> sRoutines;

std::string sScene;
std::string sNextScene;
World::Builder sNextBuild;
bool sShuttingDown = false;

void Enter(Pass& pass, Component* component, int32_t& place) {
  place = static_cast<int32_t>(pass.size());
  pass.push_back(component);
}
void Leave(Pass& pass, int32_t& place) {
  if (place >= 0) pass[static_cast<size_t>(place)] = nullptr;
  place = -1;
}
template <class F>
void Walk(Pass& pass, int32_t Component::* place, F&& step) {
  size_t kept = 0;
  for (size_t i = 0; i < pass.size(); ++i) {  // closes up the gaps that earlier frames left
    if (pass[i]) {
      pass[kept] = pass[i];
      pass[kept]->*place = static_cast<int32_t>(kept);
      ++kept;
    }
  }
  pass.resize(kept);
  for (size_t i = 0; i < kept; ++i) {  // those that enter meanwhile have their turn in the next frame
    try {
      for (; i < kept; ++i)
        if (pass[i]) step(pass[i]);
    } catch (const std::exception& error) {
      LogUtils::Error(error);
    }
  }
}

void StepRoutines(bool drawn) {
  for (size_t i = 0, count = sRoutines.size(); i < count; ++i) {
    auto run = sRoutines[i];
    if (!run->IsOver()) run->Step(drawn);
  }
  std::erase_if(sRoutines, [](auto& run) { return run->IsOver(); });
}

const ComponentTraits& TraitsOf(const Component& component) {
  return *static_cast<const ComponentTraits*>(component.GetClass().traits);
}

}  // namespace

// ---- components

[[maybe_unused]] static const bool sRegisteredComponent = RegisterClasses<Component>();

void Component::SetEnabled(bool enabled) {
  if (enabled == myEnabled) return;
  myEnabled = enabled;
  if (node->myActive) WorldLists::UpdateActivity({this});
}

void Component::Destroy() {
  if (myDoomed) return;
  SetEnabled(false);
  myDoomed = true;
  WorldLists::doomedComponents.emplace_back(this);
}

void Component::Run(Routine routine) {
  RoutineSlot slot;
  Run(slot, std::move(routine));
}

void Component::Run(RoutineSlot& slot, Routine routine) {
  slot.Stop();
  if (!node->myActive || !myEnabled || myDoomed) return;
  auto run = std::make_shared<RoutineRun>(std::move(routine));
  slot.myRun = run;
  myRoutines.push_back(run);
  run->Step();
  if (!run->IsOver()) sRoutines.push_back(run);
  std::erase_if(myRoutines, [](auto& one) { return one->IsOver(); });
}

void Component::StopRoutines() {
  for (auto& run : std::exchange(myRoutines, {})) run->Stop();
}

void Component::After(double seconds, std::function<void()> step) {
  Run([](double seconds, std::function<void()> step) -> Routine {
    co_await Seconds(seconds);
    step();
  }(seconds, std::move(step)));
}

void WorldLists::UpdateActivity(const std::vector<Component*>& components) {
  std::vector<Weak<Component>> alive(components.begin(), components.end());
  for (auto& component : alive) {
    if (!component || component->myCreated || !component->node->myActive) continue;
    component->myCreated = true;
    Guard([&] { component->Created(); });
  }
  for (auto& component : alive) {
    if (!component) continue;
    bool active = component->node->myActive && component->myEnabled && !component->myDoomed;
    if (active == component->myActive) {
      if (!active) component->StopRoutines();  // that it began when it was created
      continue;
    }
    component->myActive = active;
    auto& traits = TraitsOf(*component);
    auto& late = sLate[static_cast<size_t>(traits.lateStep)];
    if (active) {
      if (traits.eachFrame) Enter(sEachFrame, component.get(), component->myFrameIndex);
      if (traits.lateFrame) Enter(late, component.get(), component->myLateIndex);
      if (!component->myStarted) sToStart.push_back(component);
      Guard([&] { component->Enabled(); });
      if (traits.resized && component && component->myActive && component->node->rect)
        Guard([&] { component->Resized(); });
    } else {
      Leave(sEachFrame, component->myFrameIndex);
      Leave(late, component->myLateIndex);
      component->StopRoutines();
      Guard([&] { component->Disabled(); });
    }
  }
}

// ---- the frame

namespace {

void StartNew() {
  while (!sToStart.empty()) {
    auto starting = std::exchange(sToStart, {});
    std::ranges::stable_sort(starting, {}, [](auto& one) { return one ? TraitsOf(*one).startOrder : 0; });
    for (auto& component : starting) {
      if (!component) continue;
      if (!WorldAccess::MarkStarted(*component)) continue;
      Guard([&] { component->Started(); });
    }
  }
}

void DestroyDoomed() {
  for (auto& one : std::exchange(WorldLists::timed, {})) {
    if (one.node && one.time > FrameTime::now)
      WorldLists::timed.push_back(one);
    else if (one.node)
      one.node->Destroy();
  }
  // Whoever goes may take others with it.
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
  for (auto& component : components)
    if (component && component->myCreated) Guard([&] { component->Destroyed(); });
  delete node;
}

void WorldAccess::Collect(const Node& node, std::vector<Weak<Component>>& found) {
  for (auto& component : node.myComponents) found.emplace_back(component.get());
  for (auto* list : {&node.myChildren, &node.myDoomedChildren})
    for (auto* child : *list) Collect(*child, found);
}

void WorldAccess::Remove(Component& component) {
  if (component.myCreated) Guard([&] { component.Destroyed(); });
  auto& all = component.node->myComponents;
  all.erase(std::find_if(all.begin(), all.end(), [&](auto& one) { return one.get() == &component; }));
}

bool WorldAccess::MarkStarted(Component& component) {
  return component.myActive && !std::exchange(component.myStarted, true);
}

bool WorldAccess::Survives(const Node& node) { return node.mySurvives; }

void World::RunFrame(double realSeconds) {
  FrameTime::realDelta = static_cast<float>(realSeconds);
  FrameTime::delta = FrameTime::realDelta * FrameTime::scale;
  FrameTime::realNow += realSeconds;
  FrameTime::now += realSeconds * static_cast<double>(FrameTime::scale);
  ++FrameTime::frame;

  StartNew();
  Walk(sEachFrame, &Component::myFrameIndex, [](Component* component) { component->EachFrame(); });
  StepRoutines(false);
  for (auto& pass : sLate) {
    StartNew();
    Walk(pass, &Component::myLateIndex, [](Component* component) { component->LateFrame(); });
  }
  DestroyDoomed();

  if (sNextBuild) {
    auto build = std::exchange(sNextBuild, {});
    for (auto* root : std::vector(WorldLists::roots))
      if (!WorldAccess::Survives(*root)) root->Destroy();
    DestroyDoomed();
    std::string old = std::exchange(sScene, sNextScene);
    if (!old.empty()) OnSceneUnloaded(old);
    Guard(build);
    OnSceneLoaded(sScene);
  }
}

void World::ResumeAfterDrawing() { StepRoutines(true); }

const std::vector<Node*>& World::Roots() { return WorldLists::roots; }

Ptr<Node> World::Find(std::string_view name) {
  for (auto* root : WorldLists::roots) {
    if (root->name == name) return root;
    if (auto found = root->Find(name)) return found;
  }
  return nullptr;
}

static Ptr<Node> FindActiveAmong(const std::vector<Node*>& nodes, std::string_view path) {
  for (auto* node : nodes) {
    if (!node->IsActive()) continue;
    if (node->name == path) return node;
    bool above = path.starts_with(node->name) && path[node->name.size()] == '/';
    if (auto found = FindActiveAmong(node->Children(), path.substr(above ? node->name.size() + 1 : 0))) return found;
  }
  return nullptr;
}

Ptr<Node> World::FindActive(std::string_view path) { return FindActiveAmong(Roots(), path); }

std::vector<Node*> World::FindAllWithTag(std::string_view tag) {
  std::vector<Node*> found;
  auto search = [&](auto& self, const std::vector<Node*>& nodes) -> void {
    for (auto* node : nodes) {
      if (!node->IsActive()) continue;
      if (node->tag == tag) found.push_back(node);
      self(self, node->Children());
    }
  };
  search(search, Roots());
  return found;
}

Ptr<Node> World::FindWithTag(std::string_view tag) {
  auto found = FindAllWithTag(tag);
  return found.empty() ? nullptr : Ptr(found.front());
}

void World::LoadScene(std::string name, Builder build) {
  sNextScene = std::move(name);
  sNextBuild = std::move(build);
}
const std::string& World::SceneName() { return sScene; }

void World::ShutDown() {
  sShuttingDown = true;
  while (!WorldLists::roots.empty()) WorldLists::roots.back()->Destroy();
  DestroyDoomed();
  sRoutines.clear();
  sNextBuild = {};
  sScene.clear();
  sShuttingDown = false;
}
bool World::IsShuttingDown() { return sShuttingDown; }

// ---- routines

void Routine::await_suspend(Handle outer) { outer.promise().run->Push(myHandle); }

void RoutineRun::SetWait(const Wait& wait) {
  myWait = wait;
  mySince = FrameTime::frame;
  myUntil = wait.seconds + (wait.kind == Wait::RealTime ? FrameTime::realNow : FrameTime::now);
  myWaiting = true;
}

bool RoutineRun::IsReady(bool drawn) const {
  if (drawn || myWait.kind == Wait::Drawn) return drawn && myWait.kind == Wait::Drawn;
  switch (myWait.kind) {
    case Wait::GameTime:
      return FrameTime::now >= myUntil && FrameTime::frame > mySince;
    case Wait::RealTime:
      return FrameTime::realNow >= myUntil && FrameTime::frame > mySince;
    case Wait::Condition:
      return myWait.done();
    default:
      return FrameTime::frame > mySince;
  }
}

void RoutineRun::Step(bool drawn) {
  myRunning = true;
  if (!Guard([&] { myWaiting = myWaiting && !IsReady(drawn); })) myStopped = true;  // its condition failed
  while (!myStack.empty() && !myWaiting && !myStopped) {
    auto routine = myStack.back();
    routine.promise().run = this;
    routine.resume();
    if (!routine.done()) continue;  // waits, or has called another one
    myStack.pop_back();
    if (auto& error = routine.promise().error; error && myStack.empty()) Guard([&] { std::rethrow_exception(error); });
  }
  myRunning = false;
  if (IsOver()) Free();
}

void RoutineRun::Stop() {
  myStopped = true;
  if (!myRunning) Free();
}

void RoutineRun::Free() {
  myStack.clear();
  myWait = {Wait::Frame};
  Routine ended(std::move(myRoutine));
}
