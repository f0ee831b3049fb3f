#pragma once
// What nodes, components and the frame share with each other; nobody else includes this.

#include <vector>

#include "engine/node.h"

struct WorldLists {
  struct Timed {  // is destroyed at that game time
    Weak<Node> node;
    double time;
  };
  static std::vector<Node*> roots, doomedRoots;
  static std::vector<Timed> timed;
  static std::vector<Weak<Node>> doomed;  // with this frame
  static std::vector<Weak<Component>> doomedComponents;

  // Creates those that are new, then brings each into the state that its flags ask for.
  static void UpdateActivity(const std::vector<Component*>& components);
};

struct WorldAccess {
  static void Delete(Node* node);
  static void Collect(const Node& node, std::vector<Weak<Component>>& found);  // those marked for destruction, too
  static void Remove(Component& component);
  static bool MarkStarted(Component& component);  // whether it is to start now
  static bool Survives(const Node& node);
};
