#pragma once
// What nodes, components and the frame share with each other. Only node.cpp, component.cpp and world.cpp include this.

#include <array>
#include <memory>
#include <vector>

#include "engine/node.h"

struct WorldLists {
  // The active components that have work in one pass of a frame. Each knows its index. Where a component has left there
  // is null, as a walk may be under way; the next frame closes these gaps.
  using Pass = std::vector<Component*>;
  static Pass eachFrame;
  static std::array<Pass, static_cast<size_t>(LateStep::Count)> late;
  static std::vector<Weak<Component>> toStart;  // have become active for the first time
  static std::vector<std::shared_ptr<RoutineRun>> routines;

  struct Timed {
    Weak<Node> node;
    double time;  // of the game, at which the node is destroyed
  };
  static std::vector<Node*> roots, doomedRoots;
  static std::vector<Timed> timed;
  static std::vector<Weak<Node>> doomed;  // are destroyed at the end of this frame
  static std::vector<Weak<Component>> doomedComponents;

  // To be called when flags of these components or of their nodes have changed. Creates those that are new, then
  // enables or disables each as the flags say.
  static void UpdateActivity(const std::vector<Component*>& components);
};

// The steps of destruction and start that need private members of nodes and components.
struct WorldAccess {
  static void Delete(Node* node);
  // The components of a whole tree, also of nodes that are marked for destruction.
  static void Collect(const Node& node, std::vector<Weak<Component>>& found);
  static void Remove(Component& component);
  static bool MarkStarted(Component& component);  // false when it isn't active or has started before
  static bool Survives(const Node& node);
};
