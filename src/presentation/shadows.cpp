/*
 * Switches meshes between casting their own shadows and leaving that to a proxy, and gives nodes a
 * circle while a shared switch is on. A CircleNode enters itself in the scene's CircleShadowSystem
 * when it starts and leaves when destroyed. The system calls it back to make or drop its circle,
 * at once on entry or whenever the switch changes.
 */
#include "presentation/shadows.h"

#include "engine/register_component.h"

REGISTER_COMPONENT(ShadowCastSource)
REGISTER_COMPONENT(CircleNode)
REGISTER_COMPONENT(CircleShadowSystem)
REGISTER_COMPONENT(ShadowNotImportant)
REGISTER_COMPONENT(SceneShadowSetting)

void ShadowCastSource::Created() {
  for (auto* renderer : node->GetAll<MeshRenderer>()) {
    if (!renderer->castShadows) continue;
    myCastRenders.push_back(renderer);
    renderer->castShadows = !myUseProxy;  // A proxy is a simpler body that casts the shadow in their place.
  }
  if (myProxyCaster) myProxyCaster->SetActive(true);
}

void CircleNode::Started() {
  if (auto system = CircleShadowSystem::Instance()) system->NotifyAdd(*this);
}
void CircleNode::Destroyed() {
  if (auto system = CircleShadowSystem::Instance()) system->NotifyRemove(*this);
}

void CircleNode::SetVisible(bool visible) {
  // Kept even without a circle, so that one made later starts out shown or hidden as last asked.
  myVisible = visible;
  UpdateState();
}

void CircleNode::UpdateState() {
  if (myCircle) myCircle->SetActive(myVisible);
}

// Called when circle shadows are switched on, and for a new node while they are on.
void CircleNode::NotifyCreate() {
  if (myCircle) return;
  myCircle = CircleShadowSystem::Instance()->CirclePrefab->Copy(node);
  // Read only here: a changed scale shows when the next circle is made.
  myCircle->SetLocalScale({scale, scale, 1});
  UpdateState();
}

void CircleNode::NotifyDestroy() {
  if (myCircle) myCircle->Destroy();
  myCircle = nullptr;
}

void CircleShadowSystem::Created() { SetInstance(); }

void CircleShadowSystem::SetEnableShadow(bool enable) {
  if (enable == myEnableShadow) return;
  myEnableShadow = enable;
  // The static flag is already set, so a choice made without a system still reaches nodes added
  // later, through NotifyAdd.
  if (!Instance()) return;
  for (auto& circle : Instance()->myNodes) {
    if (!circle) continue;
    if (enable)
      circle->NotifyCreate();
    else
      circle->NotifyDestroy();
  }
}

void CircleShadowSystem::NotifyAdd(CircleNode& circle) {
  NotifyRemove(circle);  // It must not be listed twice.
  myNodes.emplace_back(&circle);
  if (myEnableShadow) circle.NotifyCreate();
}

void CircleShadowSystem::NotifyRemove(CircleNode& circle) { std::erase(myNodes, Weak<CircleNode>(&circle)); }

void SceneShadowSetting::Created() { SetInstance(); }
