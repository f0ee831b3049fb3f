#include "battle/objects/object_effects.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"

REGISTER_COMPONENT(AnimationEffect)
REGISTER_COMPONENT(AppearEffect)
REGISTER_COMPONENT(AttachEffect)
REGISTER_COMPONENT(DriftingEffect)
REGISTER_COMPONENT(FactionEffect)

// ---- steps

// Only the player's own character has the common effects of steps. The others keep what their templates name, if any.
void AnimationEffect::Started() {
  if (!myCharacter || myCharacter != MeManager::MainCharacter()) return;
  auto& agent = *myCharacter->myActionAgent;
  agent.OnActionStart.Add(this, [this](Node*, BaseAction& action) { HandleAction(action); });
  agent.OnActionEnd.Add(this, &AnimationEffect::MyActionAgent_OnActionEnd);
  // What the character does already may have steps of its own, as in water.
  for (auto& action : agent.Actions())
    if (HandleAction(*action)) break;
  if (!myStepTriggerPrefab) myStepTriggerPrefab = TriggerManager::GetGlobalPrefab(&TriggerManager::myDefMoveTrigger);
}

// The manager lists the types of actions in which steps look otherwise, and an effect at the same index for each.
bool AnimationEffect::HandleAction(BaseAction& action) {
  auto triggers = TriggerManager::Instance();
  int index = triggers ? triggers->myMoveStatusList.IndexOf(action.myType()) : -1;
  if (index < 0) return false;
  myEffectAction = &action;
  myStepTriggerPrefab = triggers->myMoveTriggerList[index];
  return true;
}

void AnimationEffect::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  if (&action == myEffectAction)
    myStepTriggerPrefab = TriggerManager::GetGlobalPrefab(&TriggerManager::myDefMoveTrigger);
}

// The animations of running call this whenever a foot comes down.
void AnimationEffect::OnStep() {
  if (myCharacter && myCharacter->myMoveAgent->myMoving)
    TriggerManager::ExecuteTrigger(myStepTriggerPrefab, myCharacter->node);
}

// ---- coming and drifting

// Plays the object's own effect for its appearance, or else the common one of its kind.
void AppearEffect::Play() {
  auto commonEffect =
      node->Get<Weapon>() ? &TriggerManager::myDefWeaponAppearTrigger : &TriggerManager::myDefCharacterAppearTrigger;
  auto prefab = myAppearTrigger ? myAppearTrigger : TriggerManager::GetGlobalPrefab(commonEffect);
  TriggerManager::ExecuteTrigger(prefab, /*source=*/node, /*target=*/node);
  myIsPlaying = true;
  After(myAnimTime, [this] { EndPlay(); });
}

void AppearEffect::EndPlay() { myIsPlaying = false; }

// Something carries the object away, as a stream does, until EndPlay.
void DriftingEffect::Play() {
  myObject = TriggerManager::ExecuteTrigger(myDriftingTrigger, /*source=*/node, /*target=*/node);
}
void DriftingEffect::EndPlay() { myObject.End(); }

// ---- effects on bones

void AttachEffect::Created() {
  CharacterPart::Created();
  if (myCharacter) myCharacter->OnVisibleUpdated.Add(this, &AttachEffect::Character_OnVisibleUpdated);
}

void AttachEffect::Character_OnVisibleUpdated(MyGameObject* character) {
  for (auto& effect : myEffects)
    if (effect) effect->SetActive(character->Visible());
}

// Hangs each effect on the bone of the same index.
void AttachEffect::Attach() {
  Delete();
  for (size_t i = 0; i < myBoneNames.size(); ++i) {
    Node* effect = UIUtils::Instantiate(*myEffectPrefabs[i], *node->Get<AttachAgent>()->getBone(myBoneNames[i]));
    effect->name = myEffectPrefabs[i]->name;
    if (!myLayer.empty()) UIUtils::SetLayer(*effect, myLayer);
    myEffects.push_back(effect);
  }
}

// Removes the effects from their bones, where they are found by name.
void AttachEffect::Delete() {
  myEffects.clear();
  Ptr<AttachAgent> bones = node->Get<AttachAgent>();
  bones->GenerateBoneMap();  // The bones of a template that is being made weren't looked for yet.
  for (size_t i = 0; i < myBoneNames.size(); ++i)
    if (auto effect = bones->getBone(myBoneNames[i])->Child(myEffectPrefabs[i]->name)) effect->Destroy();
}

// ---- the mark of a side

// Whether the mark of a character's side is hidden while he does this.
bool FactionEffect::ExistAnyAction(BaseAction& action) {
  using enum MyActionType;
  static const List<MyActionType> hiding = {FlyAimSkill, Die,  Catched,         Covered,       AppearAnimation, Disable,
                                            Hide,        Ride, CatchedByWeapon, SkillTransfer, Attach};
  return hiding.contains(action.myType());
}

// Shows the mark of the character's side whenever nothing hides it.
void FactionEffect::Started() {
  myCharacter = node->GetAbove<MyCharacter>();
  if (!myCharacter) return LogUtils::Error("FactionEffect not attach to character.");
  auto& agent = *myCharacter->myActionAgent;
  agent.OnActionStart.Add(this, [this](Node*, BaseAction&) { UpdateContentVisible(); });
  agent.OnActionEnd.Add(this, [this](Node*, BaseAction&, bool) { UpdateContentVisible(); });
  myCharacter->OnVisibleUpdated.Add(this, [this](MyGameObject*) { UpdateContentVisible(); });
  myCharacter->OnHideAttachUI.Add(this, &FactionEffect::Character_OnHideAttachUI);
  UpdateContentVisible();
}

void FactionEffect::Character_OnHideAttachUI(bool hide) { UpdateContentVisible(); }

// Counts the reasons to hide the mark anew each time. Single ends can't be matched to starts, as some actions are
// dropped or change their type.
void FactionEffect::UpdateContentVisible() {
  myHideCount = myCharacter->IsHideAttachUI();
  for (auto& action : myCharacter->myActionAgent->Actions()) myHideCount += !action->IsEnd() && ExistAnyAction(*action);
  myContent->SetActive(myHideCount == 0 && myCharacter->Visible());
}
