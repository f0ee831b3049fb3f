#include "engine/component.h"

#include "engine/world_lists.h"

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
  WorldLists::doomedComponents.emplace_back(this);  // It is deleted at the end of the frame.
}

// ---- routines

void Component::Run(Routine routine) {
  RoutineSlot slot;
  Run(slot, std::move(routine));
}

void Component::Run(RoutineSlot& slot, Routine routine) {
  slot.Stop();
  // Only active components have routines. IsActive can't tell it, as it is still false while Created runs.
  if (!node->myActive || !myEnabled || myDoomed) return;
  auto run = std::make_shared<RoutineRun>(std::move(routine));
  slot.myRun = run;
  myRoutines.push_back(run);
  run->Step();  // at once, up to its first wait
  if (!run->IsOver()) WorldLists::routines.push_back(run);
  std::erase_if(myRoutines, [](auto& one) { return one->IsOver(); });
}

void Component::StopRoutines() {
  for (auto& run : std::exchange(myRoutines, {})) run->Stop();
}

void Component::After(double seconds, std::function<void()> step) {
  // A routine keeps its parameters, but not what a lambda has captured.
  Run([](double seconds, std::function<void()> step) -> Routine {
    co_await Seconds(seconds);
    step();
  }(seconds, std::move(step)));
}

// ---- activity

namespace {

const ComponentTraits& TraitsOf(const Component& component) {
  return *static_cast<const ComponentTraits*>(component.GetClass().traits);
}

void Enter(WorldLists::Pass& pass, Component* component, int32_t& index) {
  index = static_cast<int32_t>(pass.size());
  pass.push_back(component);
}
// Leaves a gap, as the pass may be under way. World closes it.
void Leave(WorldLists::Pass& pass, int32_t& index) {
  if (index >= 0) pass[static_cast<size_t>(index)] = nullptr;
  index = -1;
}

}  // namespace

void WorldLists::UpdateActivity(const std::vector<Component*>& components) {
  // What is called here may destroy any of them.
  std::vector<Weak<Component>> alive(components.begin(), components.end());
  // First all are created, so that each finds the others ready when it is enabled.
  for (auto& component : alive) {
    if (!component || component->myCreated || !component->node->myActive) continue;
    component->myCreated = true;
    Guard([&] { component->Created(); });
  }
  for (auto& component : alive) {
    if (!component) continue;
    bool active = component->node->myActive && component->myEnabled && !component->myDoomed;
    if (active == component->myActive) {
      if (!active) component->StopRoutines();  // Created may have begun some.
      continue;
    }
    component->myActive = active;
    auto& traits = TraitsOf(*component);
    auto& latePass = late[static_cast<size_t>(traits.lateStep)];
    if (active) {
      if (traits.eachFrame) Enter(eachFrame, component.get(), component->myFrameIndex);
      if (traits.lateFrame) Enter(latePass, component.get(), component->myLateIndex);
      if (!component->myStarted) toStart.push_back(component);  // Even if it is listed twice, it starts once.
      Guard([&] { component->Enabled(); });
      bool isStillActive = component && component->myActive;
      if (traits.resized && isStillActive && component->node->rect) Guard([&] { component->Resized(); });
    } else {
      Leave(eachFrame, component->myFrameIndex);
      Leave(latePass, component->myLateIndex);
      component->StopRoutines();
      Guard([&] { component->Disabled(); });
    }
  }
}
