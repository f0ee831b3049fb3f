#pragma once
// Lends walkers on the navigation mesh to those who drift.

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
