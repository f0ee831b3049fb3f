/*
 * Keeps returned walkers switched off in a queue and lends the one idle longest, copying the
 * prefab only when the queue is empty.
 */
#include "battle/terrain/nav_object_manager.h"

#include "battle/objects/nav_object.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(NavObjectManager)

void NavObjectManager::Created() { SetInstance(); }

Weak<NavObject> NavObjectManager::GetNavObj() {
  if (NavObjPool.empty()) NavObjPool.push_back(NavObjPrefab->Copy()->Get<NavObject>());
  auto obj = NavObjPool.front();
  NavObjPool.pop_front();
  obj->node->SetActive(true);
  return obj;
}

// Takes a walker back, so that it can be lent again.
void NavObjectManager::ReturnNavObj(const Weak<NavObject>& obj) {
  // A null entry must not get into the pool, as GetNavObj uses what it takes out at once.
  if (!obj) return;
  obj->node->SetActive(false);
  NavObjPool.push_back(obj);
}
