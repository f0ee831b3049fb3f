#pragma once

#include "core/event.h"
#include "engine/node.h"

class NavAgent;

// A walker: finds the way over the navigation mesh for somebody who drifts, and stops at walls. NavObjectManager lends
// it.
class NavObject : public Component {
 public:
  Weak<NavAgent> myNavAgent;  // if the template leaves it empty: the one of the same node
  float NavHeight = 0;
  void Reset(const Vector3& pos, uint32_t mask);
  void Move(const Vector3& dir);
  void Created() override;
  COMPONENT(NavObject, Component, NavHeight, Optional, myNavAgent)
};
