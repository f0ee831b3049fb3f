#pragma once
// Lends walkers to those who drift. A walker finds the way over the navigation mesh.

#include <deque>

#include "engine/world.h"

class NavObject;

class NavObjectManager : public SceneInstance<NavObjectManager> {
 public:
  Weak<NavObject> GetNavObj();  // active
  void ReturnNavObj(const Weak<NavObject>& obj);

  void Created() override;
  COMPONENT(NavObjectManager, Component, NavObjPrefab)

 private:
  Weak<Node> NavObjPrefab;
  std::deque<Weak<NavObject>> NavObjPool;
};
