#include "battle/objects/my_game_object.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/entity_holders.h"
#include "battle/objects/object_effects.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "model/formula.h"
#include "model/track.h"

REGISTER_COMPONENT(MyGameObject)
REGISTER_COMPONENT(ActionObject)
REGISTER_COMPONENT(LooseObject)
REGISTER_COMPONENT(MyGameObjectComponent)
REGISTER_COMPONENT(ByVisualObject)

MyGameObject* IBattleObject::GetObject() { return dynamic_cast<MyGameObject*>(this); }

int32_t IBattleObject::GetBattleProp(PropType propType) const {
  return Formula::GetProp(GetBattlePropDict(), propType);
}

const PropMap& IBattleObject::GetBattlePropDict() const {
  static const PropMap none;
  return none;
}

// ---- what the template gives

// The first component of that kind on the node or below it; null if there is none.
static Component* FindBelow(const Node& node, const ClassInfo& kind) {
  for (auto& component : node.Components())
    if (component->GetClass().IsKindOf(kind)) return component.get();
  for (auto* child : node.Children())
    if (auto* found = FindBelow(*child, kind)) return found;
  return nullptr;
}

// What a member of an object refers to if its template doesn't say so: a component by its class, a node by its name.
// A list of renderers is filled with all of them. For a single renderer the template must say which one it means.
static Object* FindFor(const Member& member, const Node& node) {
  if (auto* kind = member.type->declaredClass)
    return kind->IsKindOf(ClassOf<Renderer>()) ? nullptr : FindBelow(node, *kind);
  // The member `myHead` stands for the node "Head".
  return node.Find(member.name.substr(member.name.starts_with("my") ? 2 : 0)).get();
}

// Sets the references that the object's template leaves empty.
void MyGameObject::FindMissingParts() {
  myComplete = true;
  for (auto& member : GetClass().Members()) {
    if (member.type->kind != ValueKind::Scene) continue;  // It refers to no node or component.
    auto& link = *static_cast<WeakBase*>(member.AddressIn(this));
    if (!link) link = Weak<Object>(FindFor(member, *node));
  }
  if (myRenderers.IsAbsent())
    for (auto* renderer : node->GetAll<Renderer>(/*includeInactive=*/true)) myRenderers.push_back(renderer);
  // An object that stands in a scene from the start names its class here.
  if (auto holder = node->Get<MyEntityInfo>(); holder && holder->myClassId > 0) holder->UseClassInfo(holder->myClassId);
}

void MyGameObject::Created() {
  if (!myComplete) FindMissingParts();
}

// The holder knows the class of an object also while that has no entity.
int32_t MyGameObject::myClassId() const {
  auto holder = node->Get<MyEntityInfo>();
  if (!holder) return myEntity ? myEntity->_ClassID : 0;
  auto info = holder->GetInfo();
  return info ? info->ClassId : holder->myClassId;
}

// ---- the object's life

void MyGameObject::DoStart() {
  myHasStart = true;
  OnStart(this);
}

// The entity has left the match. Its object may stay for a moment, for the effects of its end.
void MyGameObject::DoRemove(bool immediate) {
  Guard([&] { OnBeforeRemove(this); });  // Even if a listener fails, the object must go.
  myDestroying = true;
  node->Destroy(immediate ? 0 : myDestroyDelay);
  OnRemove(this);
}

void MyGameObject::Destroyed() {
  if (myEntity && myEntity->GameObject.get() == this) myEntity->GameObject = nullptr;
  OnDestroyEvent(this);
}

void MyGameObject::ClearListener() {
  OnStart.Clear();
  OnRemove.Clear();
}

void MyGameObject::DoSetPosition(const Vector3& pos) { node->SetPosition(pos); }

void MyGameObject::SetPosition(const Vector3& pos) {
  if (MathUtils::IsValid(pos)) DoSetPosition(pos);
}

void MyGameObject::SetRotation(const Quaternion& rot) {
  // A rotation that the server hasn't set holds only zeros.
  if (MathUtils::IsValid(rot)) node->SetRotation(rot == Quaternion() ? Quaternion::Identity() : rot);
}

void MyGameObject::SetScale(float scale) { node->SetLocalScale(scale); }

void MyGameObject::PlayAppear() {
  if (auto effect = node->Get<AppearEffect>()) effect->Play();
}

// ---- what the kinds of objects share

void MyGameObject::ShowRenderers(bool shown) {
  for (auto& renderer : myRenderers)
    if (renderer) renderer->SetEnabled(shown);
}

// Puts the object to where a recorded movement is after `time` seconds.
void MyGameObject::PlaceOnTrack(const AnimationData& track, double time) {
  if (!std::isfinite(time)) return;
  Pose pose = track.Sample(static_cast<float>(time));
  node->SetPosition(pose.pos);
  node->SetRotation(pose.rot);
}

// Nobody can walk on that area of the navigation mesh while it is closed.
void MyGameObject::SetNavAreaClosed(int32_t area, bool closed) {
  auto game = myEntity->Game();
  uint32_t bit = 1u << (area & 31);
  if (game) game->SetNavMask(closed ? game->NavMask() | bit : game->NavMask() & ~bit);
}

// Colours the renderer, which stays as transparent as it is.
void MyGameObject::Tint(Renderer& renderer, Color color) {
  auto material = renderer.OwnMaterial();
  float alpha = material->HasProperty("_TintColor") ? material->GetColor("_TintColor").a : 1;
  material->SetColor("_TintColor", color.WithAlpha(alpha));
}

TriggerRun MyGameObject::PlayOnSelf(Weak<Node> effect, Ref<TriggerParams> param) {
  return TriggerManager::ExecuteTrigger(effect, /*source=*/node, /*target=*/node, /*parentObj=*/{}, param);
}

void ActionObject::PlayActions(const Ref<ActionHandler>& handler) {
  myActionAgent->myHandler = handler;
  myActionAgent->RefreshActions();
}

void ActionObject::DoAction(const Ref<ActionEntity>& action) { myActionAgent->DoAction(action); }

// Calls the two handlers below when an action of the object starts or ends.
void LooseObject::ListenToActions(bool listen) {
  myActionAgent->OnActionStart.Remove(this, &LooseObject::MyActionAgent_OnActionStart);
  myActionAgent->OnActionEnd.Remove(this, &LooseObject::MyActionAgent_OnActionEnd);
  if (!listen) return;
  myActionAgent->OnActionStart.Add(this, &LooseObject::MyActionAgent_OnActionStart);
  myActionAgent->OnActionEnd.Add(this, &LooseObject::MyActionAgent_OnActionEnd);
}

void LooseObject::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) { SetMarkedInGrass(false); }
void LooseObject::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) { SetMarkedInGrass(true); }

// An object that lies in grass would be overlooked, so the manager lets it play an effect there.
void LooseObject::SetMarkedInGrass(bool marked) {
  auto grass = GridTerrainGrassManager::Instance();
  if (!grass) return;
  if (marked)
    grass->RegisterGrassIdle(this);
  else
    grass->UnregisterGrassIdle(this);
}

void LooseObject::RemoveGrassIdleEffect() { myGrassIdleEffectIns.End(); }

// Calls StartImpl once the object has its entity.
void MyGameObjectComponent::Started() {
  if (!myGameObject) myGameObject = node->GetAbove<MyGameObject>();
  if (myGameObject->HasStart()) return StartImpl();
  myGameObject->OnStart.Add(this, [this](MyGameObject*) { StartImpl(); });
}
