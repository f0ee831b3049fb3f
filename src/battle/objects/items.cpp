#include "battle/objects/items.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/entity_holders.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/my_character.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"
#include "engine/renderer.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<Item, ItemAction, ItemBagAction, ItemBullet, ItemPassiveBuff, ItemBagPassive, ItemSkill,
                    ItemSourceSkill, ItemFactionColor, Accessory, AccessoryNormal, AccessoryActionList, AccessoryBullet,
                    AccessoryMine, AccessoryC4Tool, AccessoryC4>();

// DoStart is called once an object has its entity, the record in the match, and DoRemove when that leaves the match.

// ---- items

void Item::DoStart() {
  LooseObject::DoStart();
  if (MeManager::Instance()->IsObserve) return SetVisible(true);  // A spectator sees all items, also in grass.
  SetVisible(IsForPlayer());
  ListenToActions(myUseGlobalGrassIdleEffect);  // An action ends the effect that marks the item in grass.
  SetMarkedInGrass(true);                       // From now on it has that effect whenever it lies there.
}

// Whether the player may see the item, by its VisibleType and who has made it. If its maker isn't in the match, or not
// any more, all see it.
bool Item::IsForPlayer() const {
  auto source = GameObjectManager::Find<MyCharacter>(myItemEntity()->SourceInfo.Id);
  switch (source ? myItemEntity()->ItemInfo()->VisibleType : ItemVisibleType::Any) {
    case ItemVisibleType::Self:
      return source->myEntity == MeManager::MainCharacterEntity();
    case ItemVisibleType::Enermy:
      return source->GetFaction() != MeManager::Faction();
    case ItemVisibleType::Friend:
      return source->GetFaction() == MeManager::Faction();
    default:
      return true;
  }
}

void Item::DoRemove(bool immediate) {
  LooseObject::DoRemove(immediate);
  ListenToActions(false);  // OnRemove ends all actions, and the item would be marked in grass again.
  SetMarkedInGrass(false);
  myActionAgent->OnRemove();
}

void Item::SetVisible(bool visible) {
  if (myVisible == visible) return;
  myVisible = visible;
  ShowRenderers(visible);
  FireVisibleUpdated();
}

int32_t Item::GetAmount() const { return myItemEntity()->Amount; }

// One use of the item is gone. When none is left the server removes it, so nobody is told of that here.
void Item::UpdateAmount() {
  auto& amount = myItemEntity()->Amount;
  if (amount < 1) return;
  --amount;
  if (amount >= 1) OnAmountUpdated(this);
}

void Item::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  if (action.myType() == MyActionType::Catched) SetVisible(true);  // All see what somebody holds in his hands.
  LooseObject::MyActionAgent_OnActionStart(obj, action);
}

void Item::DoGrassIdleEffect() {
  if (myUseGlobalGrassIdleEffect && !myGrassIdleEffectIns && myActionAgent->IsCurrentIdle())
    myGrassIdleEffectIns = PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myItemGrassIdleTrigger));
}

// A character has picked up or used the item, which takes one of its uses.
void ItemAction::Touch(SceneObject& character) { UpdateAmount(); }
void ItemPassiveBuff::Touch(SceneObject& character) { UpdateAmount(); }
void ItemSourceSkill::Touch(SceneObject& character) { UpdateAmount(); }

// Somebody has set off the item. If it was hidden from the player, he sees it now.
void ItemSkill::Touch(SceneObject& character) {
  SetVisible(true);
  UpdateAmount();
}

void ItemSkill::DoStart() {
  Item::DoStart();
  SetScale(myItemSkillEntity()->Scale);
}

void ItemBagPassive::DoInBag(MyCharacter& character) {
  DoOutBag(character);  // A character who was received with the item has its properties already. They count once.
  character.myCharacterEntity()->AddPassiveProp(myEntity->Id,
                                                myItemBagPassiveEntity()->ItemPassiveBuffInfo()->PropDict);
}

void ItemBagPassive::DoOutBag(MyCharacter& character) {
  character.myCharacterEntity()->RemovePassiveProp(myEntity->Id);
}

// Gives the item the colour of the side that has made it.
void ItemFactionColor::StartImpl() {
  auto item = myGameObject->myEntity.As<ItemEntity>();
  auto source = item->Game()->GetEntity(item->SourceInfo.Id).As<CharacterEntity>();
  if (source)
    myRenderer->OwnMaterial()->SetColor("_Color",
                                        source->Faction == MeManager::Faction() ? myFriendColor : myEnermyColor);
}

// ---- accessories

void Accessory::DoStart() {
  LooseObject::DoStart();
  // Some actions play an effect, and any action ends the one that marks the accessory in grass.
  ListenToActions(!myActionTypes.empty() || myUseGlobalGrassIdleEffect);
  SetMarkedInGrass(true);
}

void Accessory::DoRemove(bool immediate) {
  LooseObject::DoRemove(immediate);
  ListenToActions(false);  // OnRemove would tell it of the end of each action.
  myActionAgent->OnRemove();
  SetMarkedInGrass(false);
}

void Accessory::SetVisible(bool value) {
  if (myVisible == value) return;
  myVisible = value;
  ShowRenderers(value);
  // These are what the template shows beside the model, such as effects.
  for (auto& part : myRenderObjs) part->SetActive(value);
  FireVisibleUpdated();
}

// Plays the effect that the template has for this type of action: myEffects holds one for each of myActionTypes.
void Accessory::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  int index = myActionTypes.IndexOf(action.myType());
  if (myEffects.HasIndex(index) && !myActionEffectDict[action.myType()])
    myActionEffectDict[action.myType()] = PlayOnSelf(myEffects[index]);
  LooseObject::MyActionAgent_OnActionStart(obj, action);
}

void Accessory::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  // This ends the effect, unless another action of the same type still runs.
  if (!myActionAgent->IsCurrentActionType(action.myType())) myActionEffectDict.erase(action.myType());
  LooseObject::MyActionAgent_OnActionEnd(obj, action, isBreak);
}

void Accessory::DoGrassIdleEffect() {
  if (myUseGlobalGrassIdleEffect && !myGrassIdleEffectIns && myActionAgent->IsCurrentIdle())
    myGrassIdleEffectIns = PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myAccessoryGrassIdleTrigger));
}

void AccessoryC4::DoStart() {
  Accessory::DoStart();
  SetState(Entity()->State);
}

void AccessoryC4::Destroyed() {
  Accessory::Destroyed();
  myTrigger.End();
}

// The bomb has been planted, at this time of the match in ms.
void AccessoryC4::Place(int32_t relativeTime) {
  Entity()->RelativePlaceTime = relativeTime;
  SetState(C4State::Start);
}

void AccessoryC4::Pickup() { SetState(C4State::Pickup); }
void AccessoryC4::Drop() { SetState(C4State::Drop); }
void AccessoryC4::Explode() { SetState(C4State::Explode); }
void AccessoryC4::Dispose() { SetState(C4State::Dispose); }

// The bomb ticks from the moment when it is planted until it goes off or is defused.
void AccessoryC4::SetState(C4State state) {
  Entity()->State = state;
  if (state == C4State::Start) ShowCountdown();
  if (state == C4State::Explode || state == C4State::Dispose) myTrigger.End();
  OnStateChanged();
}

// Plays the effect of the ticking bomb for the seconds that are left. Some have passed if the player comes back late.
void AccessoryC4::ShowCountdown() {
  auto bomb = Entity();
  float left =
      static_cast<float>(bomb->AccessoryC4Info()->ExplosionTime) - TimeManager::CalcTimeElapsed(bomb->PlaceTime());
  myTrigger = TriggerManager::ExecuteTrigger(myCountdownTrigger, /*source=*/node, /*target=*/node, /*parentObj=*/node,
                                             TriggerParams::Of({{"duration", ClampTo<int32_t>(left)}}));
}
