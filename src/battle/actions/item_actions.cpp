#include "battle/actions/item_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/objects/items.h"
#include "battle/objects/moving_objects.h"
#include "model/action_path.h"
#include "model/item_entities.h"

namespace {

void PlaceScaled(MyGameObject& object, const Pose& pose) {
  object.node->SetLocalScale(pose.scale);
  Place(object, pose.pos, pose.rot);
}

// Puts an item where its flight begins, and plays the effect of that flight. Without a skill that has caused the flight
// there is no effect, and the result stands for a run that was never started.
template <class Record>
TriggerRun BeginFlight(MyGameObject& object, const Record& record) {
  PlaceScaled(object, {record.StartPos, record.StartRot, Vector3{1, 1, 1} * record.StartScale});
  auto* skill = FindObject(record.SkillId);
  return skill ? TriggerManager::ExecuteTrigger(record.EffectID, /*source=*/object.node, /*target=*/object.node,
                                                /*parentObj=*/skill->node)
               : nullptr;
}

// Puts an object down where the end of its action says. With an effect for it, the object hops there.
void PutDown(MyGameObject& object, const PosActionEndInfo& place, bool hop) {
  object.SetRotation(place.Rot);
  if (!hop || !PlayHopTo(*object.node, {place.Pos, place.Rot}).WasStarted()) object.DoSetPosition(place.Pos);
}

}  // namespace

// ---- accessories

void WearAccessoryAction::StartImpl() {
  int32_t id = myWearActionEntity->AccessoryId;
  myAccessory = FindObject<Accessory>(id);
  if (!myAccessory) return;
  auto& entity = *myCharacter->myCharacterEntity();
  myCharacter->myEquipAgent->AddAccessory(myAccessory.get());
  // The list has an accessory once for each time that it is worn. If the character wore this one already when he was
  // received (myRestored), his list has come with it.
  bool listed = myRestored && entity.AccessoryList.contains(id);
  if (!listed) entity.AccessoryList.push_back(id);
  entity.AddAccessoryProp(id, myAccessory->myAccessoryEntity()->AccessoryInfo()->PropDict);
}

// If the match had no such accessory at the start, there is nothing to remove, and nothing happens.
void WearAccessoryAction::EndImpl(bool, BaseAction*) {
  auto& entity = *myCharacter->myCharacterEntity();
  entity.RemoveAccessoryProp(myWearActionEntity->AccessoryId);
  entity.AccessoryList.Remove(myWearActionEntity->AccessoryId);
  myCharacter->myEquipAgent->RemoveAccessory(myAccessory.get());
}

void AccessoryWearedAction::StartImpl() {
  myCharacter = FindObject<MyCharacter>(myWearedActionEntity->CharacterId);
  myAccessory->myOwner = myCharacter;
  // Without a wearer this throws: the error is logged, and the accessory stays visible.
  Node* wearer = myCharacter->node;
  myAccessory->SetVisible(false);  // While it is worn, the effect shows it.
  myAccessory->DoWear(myCharacter.get());
  myEffect = TriggerManager::ExecuteTrigger(myAccessory->myWearEffect, /*source=*/wearer, /*target=*/wearer);
}

void AccessoryWearedAction::EndImpl(bool isBreak, BaseAction*) {
  myAccessory->myOwner = nullptr;
  Detach(isBreak);
}

void AccessoryWearedAction::ClearOnDestroy() { Detach(/*isBreak=*/true); }
// The accessory is taken off: it lies where its wearer is, or where the end of the action says.
void AccessoryWearedAction::Detach(bool isBreak) {
  myAccessory->SetVisible(true);
  myAccessory->DoTakeOff();
  myEffect.End();
  if (myCharacter) Place(*ObjectNode(), PoseOf(*myCharacter->node));
  if (auto endPose = EndPose()) PutDown(*myObject, *endPose, myAccessory->myUseDefaultDropEffect);
  EndPartnerAction(myCharacter.get(), myWearedActionEntity->WearCookie, isBreak);
}

// ---- items

void ItemMoveAction::StartImpl() {
  myRelativeObj = FindObject(myMoveAction->RelativeId);
  myEffect = BeginFlight(*myObject, *myMoveAction);
  GetTargetPos();  // notes the target's place, in case that it goes
}

// Where the item flies to: a fixed place, or an object, whose last known place counts once it is gone.
Vector3 ItemMoveAction::GetTargetPos() {
  if (myMoveAction->TargetObj < 1) return myMoveAction->TargetPos;
  auto* target = FindObject(myMoveAction->TargetObj);
  if (target && myObject != target) {
    myTargetPos = target->node->Position();
  } else if (!myTargetPos) {
    LogUtils::Error(target ? "WeaponMove TargetPos Cannt not depand on own pos." : "WeaponMove TargetEntity is Null.");
    myTargetPos = Vector3();  // The item flies to the origin of the scene.
  }
  return *myTargetPos;
}

void ItemMoveAction::UpdateImpl() {
  constexpr float kArrived = 0.001f;  // squared world units
  Vector3 target = GetTargetPos();
  Pose pose = PoseAt(*myMoveAction, SecondsSinceStart(), target);
  if (myMoveAction->Speed <= 0) pose.pos = target;  // Without a speed the item is there at once.
  // The way may be told as seen from another object; for a weapon in somebody's hand, from its owner.
  if (myRelativeObj) {
    auto* weapon = dynamic_cast<Weapon*>(myRelativeObj.get());
    const Node& frame = weapon && weapon->myOwner ? *weapon->myOwner->node : *myRelativeObj->node;
    float scale = frame.LocalScale().x;
    pose = {frame.Position() + frame.Rotation() * pose.pos * scale, frame.Rotation() * pose.rot, pose.scale * scale};
  }
  PlaceScaled(*myObject, pose);
  // The target is compared as it stands in the record, even if that is seen from another object. Then the item mostly
  // doesn't arrive by itself, and the server ends the action.
  myShouldEnd = (target - pose.pos).LengthSquared() < kArrived;
}

void ItemTrackAction::StartImpl() { myEffect = BeginFlight(*myObject, *myTrackAction); }
void ItemTrackAction::UpdateImpl() {
  PathPose pose = PoseAt(*myTrackAction, SecondsSinceStart());
  PlaceScaled(*myObject, pose);
  myShouldEnd = pose.over;
}

void ItemTrackAction::ClearOnDestroy() {
  Vector3 pos = ObjectNode()->Position();
  LogUtils::Debug("Item Track Actin End On Destroy, CurrentPos:({:.1f}, {:.1f}, {:.1f})", pos.x, pos.y, pos.z);
}

// Hangs the item on the bone that is nearest to where it has hit. From now on it follows that bone and turns
// with it, but its offset from the bone keeps its direction.
void ItemHookAction::StartImpl() {
  auto& record = *myHookAction;
  auto* character = FindObject<MyCharacter>(record.HookObj);
  if (!character) return;

  float best = std::numeric_limits<float>::max();
  for (size_t i = 0; i < record.HookBone.size(); ++i) {
    Node* bone = character->myAttachAgent->getBone(record.HookBone[i]).get();
    if (!bone) continue;
    Vector3 offset = i < record.Offset.size() ? record.Offset[i] : Vector3();
    float distance = (bone->Position() + offset - record.HitPos).LengthSquared();
    if (distance >= best) continue;
    best = distance;
    myBone = bone;
    myClosestOffset = offset;
  }

  if (myBone) mySourceRot = ObjectNode()->Rotation() * myBone->Rotation().Inverse();
}

void ItemHookAction::UpdateImpl() {
  if (myBone) Place(*ObjectNode(), {myBone->Position() + myClosestOffset, mySourceRot * myBone->Rotation()});
}

void InBagAction::StartImpl() {
  myCharacter = RequireObject<MyCharacter>(myActionEntity->CharacterId);
  auto& owner = *myCharacter->myCharacterEntity();
  // Some items give their owner properties while they are in his bag.
  if (auto* item = dynamic_cast<IBagBehaviourObject*>(myObject.get())) item->DoInBag(*myCharacter);
  auto cell = owner.Bag.Get(myActionEntity->BagIndex);
  // The bag has the item already if both were received with the match.
  bool listed = cell && cell->Entities.contains(myObject->myEntity->Id);
  if (!listed) owner.AddToBag(*myObject->myEntity, myActionEntity->BagIndex);
  ObjectNode()->SetParent(myCharacter->node, /*keepWorld=*/false);
  ObjectNode()->SetLocalPosition({});
  ObjectNode()->SetLocalRotation(Quaternion::Identity());
  SetShown(false);
  // Otherwise the item would be destroyed together with its owner.
  myCharacter->OnBeforeRemove.Add(this, [this](auto&&) { ObjectNode()->SetParent(nullptr); });
}

// Weapons have a flag for each reason to be hidden. Items have no flags, so the whole node is switched off.
void InBagAction::SetShown(bool shown) {
  if (auto* weapon = dynamic_cast<Weapon*>(myObject.get()))
    weapon->SetVisible(shown, VisibleFlag::BAG);
  else if (dynamic_cast<Item*>(myObject.get()))
    ObjectNode()->SetActive(shown);
}

// Takes the object out of the bag. It lies where its owner is, or hops from there to where the end of the action says.
void InBagAction::EndImpl(bool, BaseAction*) {
  ClearOnDestroy();
  SetShown(true);
  ObjectNode()->SetParent(nullptr, /*keepWorld=*/false);
  if (myCharacter) myObject->DoSetPosition(myCharacter->node->Position());
  if (auto endPose = EndPose()) PutDown(*myObject, *endPose, /*hop=*/true);
}

// The item is no longer in the bag, and its owner loses what it gave him there.
void InBagAction::ClearOnDestroy() {
  if (!myCharacter) return;
  if (auto* item = dynamic_cast<IBagBehaviourObject*>(myObject.get())) item->DoOutBag(*myCharacter);
  myCharacter->myCharacterEntity()->RemoveInBag(myActionEntity->BagIndex, myObject->myEntity->Id);
}

void UseItemAction::StartImpl() {
  CharacterTimedAction::StartImpl();
  auto& record = *myUseItemEntity;
  myCharacter->myMoveAgent->SetRotation(Quaternion::LookRotation(record.TargetPos - ObjectNode()->Position()));
  if (record.EffectId < 1) return;
  auto* target = CreateTemporaryNode("UseItemTarget", {record.TargetPos}, /*seconds=*/3);
  // The start is the same for all players, so with it as the seed they see the same.
  auto param = TriggerParams::Of({{"random_seed", RecordStartTime()}});
  myEffect = TriggerManager::ExecuteTrigger(record.EffectId, /*source=*/ObjectNode(), /*target=*/target,
                                            /*parentObj=*/{}, param,
                                            /*parentTrigger=*/nullptr, SecondsSinceStart());
}

// Ends the effect only if the use is broken off during its casting time. Otherwise the effect plays on.
void UseItemAction::EndImpl(bool, BaseAction*) {
  if (SecondsSinceStart() >= myUseItemEntity->Intonate) myEffect.LetRunOn();
  myCharacter->myMoveAgent->ResetRotation();  // Whoever uses it on the run looks where he runs again.
}

// ---- bubbles and fireballs

void BubbleFlyAction::StartImpl() {
  Place(*ObjectNode(), PoseAt(*myBubbleFlyEntity, SecondsSinceStart()));
  if (auto* bubble = dynamic_cast<Bubble*>(myObject.get())) bubble->DoFloatAnimation();
}

void BubbleFlyAction::UpdateImpl() {
  PathPose pose = PoseAt(*myBubbleFlyEntity, SecondsSinceStart());
  ObjectNode()->SetPosition(pose.pos);
  myShouldEnd = pose.over;
}

// A transfer has put the bubble elsewhere, and its flight goes on from there.
void BubbleFlyAction::UpdatePos(const Vector3&, const Ref<ActionEntity>& action) {
  auto& record = *myBubbleFlyEntity;
  auto& next = action.To<BubbleFlyActionEntity>();
  record.Dist = next.Dist;
  record.RelativeStartTime = next.RelativeStartTime;
  record.StartPos = next.StartPos;
  ObjectNode()->SetPosition(PoseAt(record, SecondsSinceStart()).pos);
}

// The bubble stays before the character who blows it, and goes when he does.
void BubbleScaleAction::UpdateImpl() {
  auto* character = FindObject<MyCharacter>(myBubbleScaleEntity->SourceId);
  if (!character) {
    myShouldEnd = true;
    return;
  }
  PathPose pose = PoseAt(*myBubbleScaleEntity, SecondsSinceStart(), PoseOf(*character->node));
  ObjectNode()->SetPosition(pose.pos);
  ObjectNode()->SetLocalScale(pose.scale);
  myShouldEnd = pose.over;
}

// The fireball stays with its owner until the server lets it fly.
void FireballChargeAction::UpdateImpl() {
  if (auto* owner = FindObject<MyCharacter>(myAction->Owner))
    PlaceScaled(*myObject, PoseAt(*myAction, SecondsSinceStart(), PoseOf(*owner->node)));
  else
    myShouldEnd = true;
}
