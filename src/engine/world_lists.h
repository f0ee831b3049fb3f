#pragma once
// What nodes, components and the frame share with each other; nobody else includes this.

#include <vector>

#include "engine/node.h"

struct WorldLists {
  struct Doom {
    Weak<Node> node;
    double time;
    bool now;
  };
  static std::vector<Node*> roots, doomedRoots;
  static std::vector<Doom> doomed;
  static std::vector<Weak<Component>> doomedComponents;

  // Creates those that are new, then brings each into the state that its flags ask for.
  static void Switch(const std::vector<Component*>& components);
};

struct WorldAccess {
  static void Delete(Node* node);
  static void Remove(Component& component);
  static bool Start(Component& component);  // whether it is to start now
  static bool Survives(const Node& node);
};
