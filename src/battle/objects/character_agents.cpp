#include "battle/objects/character_agents.h"

#include "battle/match/utils.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/items.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "device/setting_manager.h"
#include "engine/register_component.h"
#include "engine/renderer.h"
#include "engine/spring_bone.h"
#include "presentation/bone_parts.h"

REGISTER_COMPONENT(EquipAgent)
REGISTER_COMPONENT(MyBody)
REGISTER_COMPONENT(BodyAgent)
REGISTER_COMPONENT(AttachAgent)
REGISTER_COMPONENT(PickAgent)
REGISTER_COMPONENT(ItemAgent)

// ---- equipment

void EquipAgent::SetWeapon(Weak<Weapon> weapon) {
  if (weapon == myWeapon) return;
  auto previous = std::exchange(myWeapon, weapon);
  FireWeaponUpdated(previous.get(), weapon.get());
}

void EquipAgent::SetSpareWeapon(Weak<Weapon> weapon) {
  if (weapon == mySpareWeapon) return;
  auto previous = std::exchange(mySpareWeapon, weapon);
  FireSpareWeaponUpdated(previous.get(), weapon.get());
}

void EquipAgent::FireWeaponUpdated(Weapon* previous, Weapon* weapon) {
  OnWeaponUpdated(myCharacter.get(), previous, weapon);
}

void EquipAgent::FireSpareWeaponUpdated(Weapon* previous, Weapon* weapon) {
  OnSpareWeaponUpdated(myCharacter.get(), previous, weapon);
}

void EquipAgent::FireWeaponThrowed() { OnWeaponThrowed(myCharacter.get()); }
void EquipAgent::AddAccessory(Weak<Accessory> accessory) { myAccessoryList.push_back(accessory); }
void EquipAgent::RemoveAccessory(Weak<Accessory> accessory) { myAccessoryList.Remove(accessory); }

// ---- bodies

// Finds what the template of the body doesn't name.
void MyBody::FindMissingParts() {
  if (!myAnimationController) myAnimationController = node->GetBelow<AnimationControllerBase>(/*includeInactive=*/true);
  if (SkinnedRenderers.IsAbsent())
    for (auto* renderer : node->GetAll<Renderer>(/*includeInactive=*/true)) SkinnedRenderers.push_back(renderer);
}

// Some bodies stay switched on while they are hidden, and only their renderers are switched.
void MyBody::Switch(bool isOn) {
  if (!mySetRendererOnlyAtSwitch) return node->SetActive(isOn);
  for (auto& renderer : SkinnedRenderers) renderer->node->SetActive(isOn);
}

// The first body is shown unless the template names another one.
void BodyAgent::Init() {
  for (auto& body : myBodys) {
    if (myPreBody.empty()) myPreBody = body->node->name;
    myBodyDict[body->node->name] = body;
  }
}

Weak<MyBody> BodyAgent::GetBody() const { return myTmpBody ? myTmpBody : GetBody(myPreBody); }

// One of the character's own bodies. It is asked for also before Init has filled the map.
Weak<MyBody> BodyAgent::GetBody(const Text& name) const {
  if (auto* known = myBodyDict.Find(name)) return *known;
  auto found = std::ranges::find_if(myBodys, [&](auto& body) { return body->node->name == name; });
  return found == myBodys.end() ? nullptr : *found;
}

const List<Weak<Renderer>>& BodyAgent::GetCurrentRenderers() const { return GetBody()->SkinnedRenderers; }

// Shows the body `to`, whose animator goes on with what the other one was doing. The caller then hides `from`.
void BodyAgent::HandOver(MyBody& from, MyBody& to) {
  to.Switch(true);  // first, as an animator begins anew when it is shown, and forgets what it was told before
  myCharacter->myAnimationController->ResetAnimation();  // The old body doesn't run when it is shown again.
  myCharacter->myAnimationController = to.myAnimationController;
  to.myAnimationController->myCharacter = myCharacter;
  to.myAnimationController->UpdateController(*from.myAnimationController);
  to.node->SetLocalPosition(to.myOffset);
  myCharacter->myMoveAgent->RestoreMove();  // If the character walks, the new body is seen to run.
}

// Shows another one of the character's own bodies. His weapon goes with him, so `resetWeapon`, which templates may set,
// has nothing to do.
void BodyAgent::SwitchBody(const Text& newBody, bool resetWeapon) {
  if (newBody == myPreBody || !myBodyDict.contains(newBody)) return;
  auto old = GetBody(myPreBody);
  auto body = GetBody(newBody);
  myPreBody = newBody;
  if (myTmpBody) return;  // The new body is shown when the temporary one goes.
  HandOver(*old, *body);
  old->Switch(false);  // before the event, by which his weapon leaves a hidden hand
  FireBodyChanged(myCharacter.get(), body.get());
}

// Who comes back to life has his usual body.
void BodyAgent::OnRelive() { SwitchBody("Body", /*resetWeapon=*/false); }

// Shows another body until ResetBody. `myPreBody` names the character's own one.
void BodyAgent::ChangeBody(Weak<Node> bodyPrefab) {
  RemoveTmpBody();
  AddTmpBody(bodyPrefab);
  auto own = GetBody(myPreBody);
  HandOver(*own, *myTmpBody);
  own->Switch(false);  // before the event, as in SwitchBody
  FireBodyChanged(myCharacter.get(), myTmpBody.get());
}

// The character has his own body again.
void BodyAgent::ResetBody() {
  if (!myTmpBody) return;
  auto own = GetBody(myPreBody);
  HandOver(*myTmpBody, *own);
  FireBodyChanged(myCharacter.get(), own.get());
  RemoveTmpBody();
}

// Gives the character a body besides his own. There is only one at a time.
void BodyAgent::AddTmpBody(Weak<Node> bodyPrefab) {
  if (myTmpBody) return;
  if (!bodyPrefab->Get<MyBody>()) throw AccessError("no body: " + bodyPrefab->name);
  myTmpBody = bodyPrefab->Copy(node)->Get<MyBody>();
  myTmpBody->FindMissingParts();
  for (auto& renderer : myTmpBody->SkinnedRenderers) myCharacter->myRenderers.push_back(renderer);
  myCharacter->UpdateVisible();
}

void BodyAgent::RemoveTmpBody() {
  if (!myTmpBody) return;
  for (auto& renderer : myTmpBody->SkinnedRenderers) myCharacter->myRenderers.Remove(renderer);
  myTmpBody->node->Destroy();
  myTmpBody = nullptr;
}

// ---- bones

// Lists the node and all below it by name; of several with the same name the last one counts. What is switched off is
// no bone.
static void MapBones(Node& bone, Map<Text, Weak<Node>>& map) {
  Text name = bone.name;  // The spaces around a name don't count.
  name.erase(name.find_last_not_of(" \t") + 1).erase(0, name.find_first_not_of(" \t"));
  map[name] = &bone;
  for (auto* child : bone.Children())
    if (child->IsActiveSelf()) MapBones(*child, map);
}

void AttachAgent::Created() { Init(); }

// Templates may list their bones. Otherwise they are all nodes below the model's root.
void AttachAgent::Init() {
  if (myBoneNameList.IsAbsent()) return GenerateBoneMap();
  Utils::FillMapByList(myBoneNameList, myBoneList, myBoneMap);
}

// Finds all bones below the model's root. The two lists then hold them, too, sorted by name.
void AttachAgent::GenerateBoneMap() {
  myBoneMap.clear();
  MapBones(*node, myBoneMap);
  Utils::FillListByMapSort(myBoneMap, myBoneNameList, myBoneList);
}

// Makes a bone larger or smaller until RemoveBoneScale gets the number that this returns.
int32_t AttachAgent::AddBoneScale(const Text& bone, float scale) {
  int32_t cookie = NewBoneScalerCookie();
  myBoneScale[bone][cookie] = scale;
  CalcBoneScale(bone);
  return cookie;
}

void AttachAgent::RemoveBoneScale(const Text& bone, int32_t cookie) {
  if (auto* factors = myBoneScale.Find(bone)) {
    factors->erase(cookie);
    if (factors->empty()) myBoneScale.erase(bone);
  }
  CalcBoneScale(bone);
}

// A bone has the scale that its model gives it, times all factors that AddBoneScale has added.
void AttachAgent::CalcBoneScale(const Text& bone) {
  auto& scaler = myBoneScaler[bone];
  if (!scaler && getBone(bone)) scaler = getBone(bone)->GetOrAdd<BoneScaler>();
  if (!scaler) return;
  scaler->myScale = myBoneOriginScale.Get(bone, 1);
  for (auto& [cookie, factor] : myBoneScale.Get(bone)) scaler->myScale *= factor;
}

// ---- things to pick up, and the slots for items

void PickAgent::AddPickable(int32_t id) { myPickableList.push_back(GameObjectManager::Find(id)); }
void PickAgent::RemovePickable(int32_t id) { myPickableList.Remove(GameObjectManager::Find(id)); }

// The nearest thing that the character may pick up; null if there is none.
Weak<MyGameObject> PickAgent::FindNearEntity() const {
  Weak<MyGameObject> nearest;
  float nearestDistance = 0;
  for (auto& object : myPickableList) {
    if (!object || object->myDestroying) continue;
    float distance = (object->node->Position() - node->Position()).LengthSquared();
    if (!nearest || distance < nearestDistance) {
      nearest = object;
      nearestDistance = distance;
    }
  }
  return nearest;
}

// Tells whenever another thing is the nearest that the character may pick up.
void PickAgent::EachFrame() {
  auto nearest = FindNearEntity();
  // An object that has gone reads as none, too, so WasSet tells whether there has been one.
  if (nearest == myPickableObj && nearest.WasSet() == myPickableObj.WasSet()) return;
  myPickableObj = nearest;
  OnPickableUpdate();
}

void ItemAgent::Created() {
  CharacterPart::Created();
  for (int32_t i = 0; i < myMaxItemCount; ++i) myItemList.push_back(-1);  // an empty slot
}

int32_t ItemAgent::GetItem(int32_t index) const { return myItemList[index]; }

void ItemAgent::TakeItem(int32_t index, int32_t classID) {
  myItemList[index] = classID;
  OnItemUpdated(myCharacter.get(), index);
}

void ItemAgent::ConsumeItem(int32_t index) { TakeItem(index, /*classID=*/-1); }

void ItemAgent::ResetItem() {
  for (int32_t i = 0; i < myItemList.Count(); ++i)
    if (myItemList[i] > 0) ConsumeItem(i);
}

// ---- parts of models that nobody else needs to know

// Lets the bones of a model swing while it is seen and the quality allows it. It stands beside a renderer.
class DynamicBoneAgent : public Component {
 public:
  void Generate();
  void UpdateBones();
  void HandleOnQualityChanged();
  void Started() override;
  COMPONENT(DynamicBoneAgent, Component, Optional, myCharacter, myDynamicBones)

 private:
  void SetSeen(bool seen);
  Weak<MyCharacter> myCharacter;
  List<Weak<SpringBone>> myDynamicBones;
  bool myEnable = false, myVisible = false;
};
REGISTER_COMPONENT(DynamicBoneAgent)

// Finds the swinging bones of the character or weapon to which the model belongs. A weapon's character is the one who
// holds it now, and null if it lies on the ground.
void DynamicBoneAgent::Generate() {
  myDynamicBones.clear();
  Component* owner = node->GetAbove<MyCharacter>().get();
  if (!owner) owner = node->GetAbove<Weapon>().get();
  if (!owner) return;
  for (auto* bone : owner->node->GetAll<SpringBone>()) myDynamicBones.push_back(bone);
  myCharacter = owner->node->GetAbove<MyCharacter>();
}

void DynamicBoneAgent::Started() {
  if (myDynamicBones.IsAbsent()) Generate();
  SettingManager::OnQualityChanged.Add(this, &DynamicBoneAgent::HandleOnQualityChanged);
  HandleOnQualityChanged();
  Ptr<Renderer> renderer = node->Get<Renderer>();
  renderer->OnSeen.Add(this, &DynamicBoneAgent::SetSeen);
  myVisible = renderer->IsSeen();
  UpdateBones();
}

// The player's own character swings from the middle quality on, all others only at a high one.
void DynamicBoneAgent::HandleOnQualityChanged() {
  auto level = SettingManager::QualityLevel();
  bool own = myCharacter && myCharacter == MeManager::MainCharacter();
  myEnable = level >= (own ? QualityLevelEnum::Mid : QualityLevelEnum::High);
  if (myVisible) UpdateBones();  // Bones that nobody sees are off in any case.
}

void DynamicBoneAgent::SetSeen(bool seen) {
  myVisible = seen;
  if (myEnable) UpdateBones();
}

void DynamicBoneAgent::UpdateBones() {
  for (auto& bone : myDynamicBones) {
    if (bone)
      bone->SetEnabled(myEnable && myVisible);
    else
      LogUtils::Error("dynamic bone == null, character: {}",
                      myCharacter ? std::to_string(myCharacter->myClassId()) : "");
  }
}

// These three components only hold what their templates say.
class PickableAgent : public Component {
 public:
  Weak<MyGameObject> myObj;
  void Created() override { myObj = myObj ? myObj : node->GetAbove<MyGameObject>(); }
  COMPONENT(PickableAgent, Component, Optional, myObj)
};
REGISTER_COMPONENT(PickableAgent)

class IndividualAnimations : public Component {
 public:
  List<int32_t> myLayers;
  List<Text> myOriginClipNames;
  List<Ref<AnimatorTable>> myAnimationClips;  // tables of animations, by the same index as the names
  List<Text> myUpperMask;                     // the bones of the upper body
  COMPONENT(IndividualAnimations, Component, myLayers, myOriginClipNames, myAnimationClips, myUpperMask)
};
REGISTER_COMPONENT(IndividualAnimations)

class MyModelTempory : public Component {
 public:
  int32_t myClassId = 0;
  COMPONENT(MyModelTempory, Component, myClassId)
};
REGISTER_COMPONENT(MyModelTempory)
