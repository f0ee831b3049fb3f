/*
 * Hands each movement to a navigation agent, once Reset has given it a starting point and an area
 * mask.
 */
#include "battle/objects/nav_object.h"

#include "engine/navigation.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(NavObject)

void NavObject::Created() {
  if (!myNavAgent) myNavAgent = node->GetOrAdd<NavAgent>();
}

void NavObject::Reset(const Vector3& pos, uint32_t mask) {
  // The caller's height is dropped: with NavHeight 0, (3, 7, 4) becomes (3, 0, 4).
  node->SetPosition({pos.x, NavHeight, pos.z});
  myNavAgent->areaMask = mask;
}

void NavObject::Move(const Vector3& dir) { myNavAgent->Move(dir); }
