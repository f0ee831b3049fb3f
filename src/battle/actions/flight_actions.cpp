#include "battle/actions/flight_actions.h"

#include "battle/actions/action_kit.h"

// ---- whole weapons

void WeaponFlyAction::StartImpl() {
  auto& record = *myWeaponFlyEntity;
  myTarget = FindObject(record.TargetId);
  // How far the start is above the ground.
  myHeight = record.StartPos.y - myWeapon->ToGround(record.StartPos, record.Rot).y;
  Place(*ObjectNode(), CalcPos(SecondsSinceStart()));
  TriggerManager::ExecuteGlobal(&TriggerManager::myWeaponFlyTrigger, /*source=*/ObjectNode(), /*target=*/ObjectNode());
  if (auto* thrower = FindObject<MyCharacter>(record.SourceEntityId)) thrower->myEquipAgent->FireWeaponThrowed();
}

// Where the weapon is `time` seconds after its start. With a target its way leads to where that is now, so the target
// can't step aside. This also turns the flight itself: the record's Rot, myRot and myDir.
PathPose WeaponFlyAction::CalcPos(float time) {
  auto& record = *myWeaponFlyEntity;
  if (myTarget) record.Rot = RotationTo(record.StartPos, myTarget->node->Position());
  myRot = record.Rot;
  myDir = myRot * Vector3{0, 0, 1};
  return PoseAt(record, time, myHeight);
}

void WeaponFlyAction::UpdateImpl() {
  float time = SecondsSinceStart();
  PathPose pose = CalcPos(time);
  Place(*ObjectNode(), pose);
  // A weapon that has landed may still slide on until its way is over.
  if (time >= myWeaponFlyEntity->Duration && !IsLand) {
    IsLand = true;
    OnLand(*this);
  }
  myShouldEnd = pose.over;
}

void WeaponFlyAction::EndImpl(bool, BaseAction*) {
  OnLand.Clear();  // A weapon that is stopped in the air never lands.
  if (!myWeapon) return;
  if (auto endPose = EndPose())
    Place(*myWeapon, endPose->Pos, endPose->Rot);
  else  // The server has told no place, so the weapon comes down where it is.
    myWeapon->Drop(ObjectNode()->Position(), myRot);
  myWeapon->Break(myWeaponFlyEntity->Cost);  // Each throw wears the weapon.
  myWeapon->OnFlyEnd(*this);
}

// A transfer has put the weapon elsewhere, and its flight goes on from there in the same direction. `record` tells the
// new start, and how far the weapon flies from there.
void WeaponFlyAction::UpdatePos(const Vector3&, const Ref<ActionEntity>& record) {
  auto& next = record.To<WeaponFlyActionEntity>();
  myWeaponFlyEntity->Dist = next.Dist;
  myWeaponFlyEntity->RelativeStartTime = next.RelativeStartTime;
  myWeaponFlyEntity->StartPos = next.StartPos;
  Place(*ObjectNode(), CalcPos(SecondsSinceStart()));
}

MyGameObject* WeaponCatchAction::GetCatchedObject() const { return FindObject(myCatchEntity->CatchedEntityId); }
void WeaponCatchAction::StartImpl() {
  TimedAction::StartImpl();
  myHoldsCharacter = dynamic_cast<MyCharacter*>(GetCatchedObject());
  SetHolding(true);
}

void WeaponCatchAction::EndImpl(bool, BaseAction*) { SetHolding(false); }
// The weapon's animation shows that it holds a character.
void WeaponCatchAction::SetHolding(bool holding) {
  auto* weapon = dynamic_cast<Weapon*>(myObject.get());
  if (myHoldsCharacter && weapon) weapon->AnimatorSetBool("attack", holding);
}

// An object has dropped this weapon, which hops from there to its own place.
void WeaponDropAction::StartImpl() {
  TimedAction::StartImpl();
  myPlace = {myObject->myEntity->Pos(), myObject->myEntity->Rot()};
  auto* source = FindObject(myWeaponDropActionEntity->SourceId);
  // If that object has gone, the record still knows where it was.
  Vector3 start = source ? source->node->Position() : myWeaponDropActionEntity->SourcePos;
  Place(*myObject, {start.x, myPlace.pos.y, start.z}, myPlace.rot);
  myEffect = PlayHopTo(*ObjectNode(), myPlace, /*seconds=*/2);
  if (myEffect) return;
  // Without that effect nothing moves the weapon to its place.
  Place(*myObject, myPlace.pos, myPlace.rot);
  myShouldEnd = true;
}

void WeaponDropAction::UpdateImpl() {
  TimedAction::UpdateImpl();
  if (!myEffect) myShouldEnd = true;  // The weapon has hopped to its place.
}

void WeaponDropAction::EndImpl(bool, BaseAction*) {
  myEffect.End();
  Place(*myObject, myPlace.pos, myPlace.rot);
}

// A character or a weapon hangs in another weapon now, as in a net. The character is still seen there, the weapon
// isn't.
void CatchedByWeaponAction::StartImpl() {
  myWeapon = dynamic_cast<Weapon*>(myObject.get());
  myCatchWeapon = RequireObject<Weapon>(myCatchedEntity->CatchWeaponId);
  myCatchWeaponOwner = myCatchWeapon->myOwner;

  if (myCharacter) {
    myCharacter->myAnimationController->OnCatched(myCatchWeapon->myAnimationPostfix);
    BlockMovement(myCharacter);
    // Until he is free, cameras that follow him show his catcher.
    if (myCatchWeaponOwner) RedirectObservers(*myCharacter, myCatchWeaponOwner->myEntity->Id);
  } else if (myWeapon) {
    myWeapon->SetVisible(false, VisibleFlag::DISABLE);
    myWeapon->OnCatched();  // The ground that it closed while it lay there is open again.
    MyWeaponEntity_OnScaleUpdated();
    myCatchWeapon->myWeaponEntity()->OnScaleUpdate.Add(this, [this] { MyWeaponEntity_OnScaleUpdated(); });
  }

  myActionAgent->OnActionLateUpdate.Add(this, &CatchedByWeaponAction::LateUpdateImpl);
  LateUpdateImpl();
}

// Keeps what the weapon has caught in its slot, after the weapon itself has moved in this frame.
void CatchedByWeaponAction::LateUpdateImpl() {
  if (!myCatchWeapon || IsEnd()) return;
  auto& slot = myCatchWeapon->myCatchSlot ? *myCatchWeapon->myCatchSlot : *myCatchWeapon->node;
  Place(*myObject, slot.Position(), slot.Rotation() * Quaternion::Euler(90, 0, 0));  // lying in it
}

// A caught weapon takes the size of the one that holds it, and keeps it until somebody takes it into his hand. A broken
// record may name the weapon itself as its catcher; this would then call itself for ever.
void CatchedByWeaponAction::MyWeaponEntity_OnScaleUpdated() {
  if (myCatchWeapon && myCatchWeapon != myWeapon && !IsEnd())
    myWeapon->SetScale(myCatchWeapon->GetScale(), /*smooth=*/false);
}

void CatchedByWeaponAction::EndImpl(bool, BaseAction* nextAction) {
  // Who is thrown stays where he is, as his flight begins there.
  bool thrown = myCharacter && IsActionOfType(nextAction, MyActionType::KnockFly);
  bool toldWithoutPlace = myEndInfo && !EndPose();  // The server wants the object to stay where it is.
  if (!thrown && !toldWithoutPlace) {
    // The object comes down where the server says, or on the ground below if the client itself ends the action.
    PlaceAtEnd(*myObject, EndPose(),
               myCatchWeaponOwner ? myCatchWeaponOwner->node->Rotation() : Quaternion::Identity());
  }

  if (myCharacter) {
    ObjectNode()->SetParent(nullptr);  // in case that something carried the character when he was caught
    myCharacter->myAnimationController->OnCatchedEnd();
    AllowMovement(myCharacter);
  } else if (myWeapon) {
    myWeapon->SetVisible(true, VisibleFlag::DISABLE);
    myWeapon->OnCatchedEnd();
  }
}

void CatchedByWeaponAction::ClearOnDestroy() { PlaceAtEnd(*myObject, EndPose(), ObjectNode()->Rotation()); }
// The weapon that has caught the object no longer holds anything.
void CatchedByWeaponAction::Release() {
  EndPartnerAction(FindObject(myCatchedEntity->CatchWeaponId), myCatchedEntity->CatchCookie);
}

// ---- a weapon's part

// Takes the part off the weapon, so that it flies by itself, and starts the effect on it.
void WeaponPartAction::DetachPart(int32_t effectId) {
  myFlyPart = myWeapon->myFlyPart;
  if (!myFlyPart) return;
  myFlyPart->SetParent(nullptr);
  Place(*myFlyPart, {GetPartPos(), GetPartRot()});  // Some kinds find the rotation together with the position.
  myEffect = TriggerManager::ExecuteTrigger(effectId, /*source=*/myFlyPart, /*target=*/ObjectNode());
}

void WeaponPartAction::UpdateImpl() {
  if (myFlyPart) myFlyPart->SetPosition(GetPartPos());
}

void WeaponPartAction::EndImpl(bool, BaseAction*) { ClearOnDestroy(); }
void WeaponPartAction::ClearOnDestroy() {
  myEffect.End();
  if (myWeapon) myWeapon->ResetFlyPart();
}

void WeaponPartFlyAction::StartImpl() {
  DetachPart(myFlyActionEntity->FlyEffectId);
  if (!myFlyPart) LogUtils::Error("WeaponPartFlyAction StartImpl myFlyPart == null");
}

void WeaponPartFlyAction::UpdateImpl() {
  if (!myFlyPart) LogUtils::Error("WeaponPartFlyAction UpdateImpl myFlyPart == null");
  WeaponPartAction::UpdateImpl();
}

void WeaponPartFlyAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  if (!myFlyPart) LogUtils::Error("WeaponPartFlyAction UpdateImpl EndImpl == null");
  WeaponPartAction::EndImpl(isBreak, nextAction);
}

Vector3 WeaponPartFlyAction::GetPartPos() {
  PathPose pose = PoseAt(*myFlyActionEntity, SecondsSinceStart());
  myRot = pose.rot;  // for GetPartRot
  return pose.pos;
}

void WeaponPartFlyTraceAction::StartImpl() {
  myTraceCharacter = FindObject<MyCharacter>(myEntity.To<WeaponPartFlyTraceActionEntity>().TraceId);
  WeaponPartFlyAction::StartImpl();
}

Vector3 WeaponPartFlyTraceAction::GetPartPos() {
  if (myTraceCharacter)
    myFlyActionEntity->Rot = RotationTo(myFlyActionEntity->StartPos, myTraceCharacter->node->Position());
  return WeaponPartFlyAction::GetPartPos();
}

void WeaponPartStayAction::StartImpl() {
  myCureCharacter = FindObject<MyCharacter>(myCureActionEntity->CureCharacterId);  // DetachPart puts the part there.
  DetachPart(myCureActionEntity->CureEffectId);
}

void WeaponPartStayAction::UpdateImpl() {
  if (myFlyPart) Place(*myFlyPart, CalcPos());
}

PathPose WeaponPartStayAction::CalcPos() const {
  if (!myWeapon || !myCureCharacter) return {};  // the origin
  return {PartStayPose(ObjectNode()->Position(), myCureCharacter->node->Position())};
}

void WeaponPartFixedAction::StartImpl() {
  myTarget = FindObject(myFixedActionEntity->FixTargetId);  // DetachPart puts the part there.
  DetachPart(myFixedActionEntity->EffectId);
}

Vector3 WeaponPartFixedAction::GetPartPos() {
  return myTarget ? myTarget->node->Position() : myFixedActionEntity->FixedPos;
}

Quaternion WeaponPartFixedAction::GetPartRot() {
  return myTarget ? myTarget->node->Rotation() : myFixedActionEntity->FixedRot;
}

void WeaponPartFixedAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  EndPartnerAction(myWeapon->myOwner.get(), MyActionType::OwnerMoveByWeaponPart);  // Nothing pulls the owner any more.
  WeaponPartAction::EndImpl(isBreak, nextAction);
}

void WeaponPartBackAction::StartImpl() {
  DetachPart(myBackActionEntity->EffectId);
  if (myWeapon->myOwner) TriggerManager::ExecuteTrigger(myBackActionEntity->SourceTriggerId, myWeapon->myOwner->node);
}

// The part waits where it is for StartDelay, and then returns to the weapon.
PathPose WeaponPartBackAction::CalcPos() const {
  auto& record = *myBackActionEntity;
  Vector3 weapon = ObjectNode()->Position();
  float time = SecondsSinceStart() - std::max(record.StartDelay, 0.f);
  if (time < 0) {
    PathPose waiting = PoseAt(record, /*time=*/0, weapon);  // The part has turned already as it will fly.
    waiting.pos = record.StartPos;
    return waiting;
  }
  PathPose pose = PoseAt(record, time, weapon);
  if (record.Speed <= 0) pose.over = true;  // Without a speed it is back at once.
  return pose;
}

void WeaponPartBackAction::UpdateImpl() {
  PathPose pose = CalcPos();
  if (myFlyPart) myFlyPart->SetPosition(pose.pos);
  myShouldEnd = pose.over || !myFlyPart;  // Without the part nothing comes back.
}

// ---- whom a weapon's part catches and pulls

void CatchedByWeaponPartAction::StartImpl() {
  if (myCharacter) myCharacter->myAnimationController->OnCatched();
  BlockMovement(myCharacter);
  myWeapon = RequireObject<Weapon>(myCatchedEntity->CatchWeaponId);
  // This tells when the part is back on the weapon.
  myWeapon->myActionAgent->OnActionEnd.Add(this, &CatchedByWeaponPartAction::MyActionAgent_OnActionEnd);
  UpdateImpl();  // What was caught hangs in its place from this frame on.
}

// Once the part is back on the weapon, whom it has caught glides to it within DropDelay seconds.
void CatchedByWeaponPartAction::MyActionAgent_OnActionEnd(Node*, BaseAction& action, bool) {
  if (action.myType() != MyActionType::WeaponPartBack || myCatchedEntity->DropDelay <= 0) return;
  myCatchPreEnd = true;
  myPreEndStartTime = FrameTime::now;
  myPreEndFromPos = ObjectNode()->Position();
}

void CatchedByWeaponPartAction::UpdateImpl() {
  if (!myWeapon) return;
  if (myCatchPreEnd) {
    float glided = static_cast<float>(FrameTime::now - myPreEndStartTime) / myCatchedEntity->DropDelay;
    // With 1 it speeds up for the first half of the time, and slows down for the second. Then it stays at the weapon.
    float share = MathUtils::SmoothPercent(glided, /*smooth=*/1);
    myObject->DoSetPosition(Vector3::Lerp(myPreEndFromPos, myWeapon->GetPartPos(), share));
  } else if (auto slot = myWeapon->myCatchSlot) {
    Place(*myObject, slot->Position(), slot->Rotation());
  }
}

void CatchedByWeaponPartAction::EndImpl(bool, BaseAction*) {
  ClearOnDestroy();  // puts the object down, and ends the catcher's action
  if (!myCharacter) return;
  myCharacter->myAnimationController->OnCatchedEnd();
  AllowMovement(myCharacter);
  auto* catcher = FindObject<MyCharacter>(myCatchedEntity->SourceInfo.Id);
  // Only for an enemy the weapon needs its cool-down.
  if (catcher && myWeapon && catcher->GetFaction() != myCharacter->GetFaction()) myWeapon->DoCd(myCatchedEntity->Cd);
}

void CatchedByWeaponPartAction::ClearOnDestroy() {
  bool toldWithoutPlace = myEndInfo && !EndPose();  // The server wants the object to stay where it is.
  // The object comes down where the server says, or on the ground below if the client itself ends the action.
  if (!toldWithoutPlace) PlaceAtEnd(*myObject, EndPose(), ObjectNode()->Rotation());
  EndPartnerAction(FindObject<MyCharacter>(myCatchedEntity->SourceInfo.Id), myCatchedEntity->CatchCookie);
}

void CatchedWithDamageByWeaponPartAction::StartImpl() {
  CatchedByWeaponPartAction::StartImpl();
  if (!myCharacter) return LogUtils::Error("myCharacter is null");
  if (!myWeapon) return LogUtils::Error("myWeapon is null");
  if (!myWeapon->myOwner) {
    // After a reconnect the weapon may get its owner only after this. The effect is then left out.
    if (myRestored) return;
    return LogUtils::Error("myWeapon.myOwner is null");
  }
  myEffect = TriggerManager::ExecuteTrigger(myEntity.To<CatchedWithDamageByWeaponPartActionEntity>().DamageEffectId,
                                            /*source=*/ObjectNode(), /*target=*/myWeapon->myOwner->node);
}

void OwnerMoveByWeaponPartAction::StartImpl() {
  // Only the player's own character could walk off: the stick moves him before the server answers.
  if (IsMainCharacter(myCharacter)) BlockMovement(myCharacter);
  TriggerManager::ExecuteTrigger(myMoveActionEntity->TriggerId, ObjectNode());
}

void OwnerMoveByWeaponPartAction::UpdateImpl() {
  float time = SecondsSinceStart() - std::max(myMoveActionEntity->StartDelay, 0.f);
  if (time < 0) return;
  PathPose pose = PoseAt(*myMoveActionEntity, time);
  Place(*myObject, pose.pos, pose.rot);
  myShouldEnd = pose.over;
}

void OwnerMoveByWeaponPartAction::EndImpl(bool, BaseAction*) {
  EndPartnerAction(myCharacter->myEquipAgent->myWeapon.get(), MyActionType::WeaponPartFixed);  // The part lets go.
  if (IsMainCharacter(myCharacter)) AllowMovement(myCharacter);
}

// ---- a character's part

void CharacterPartFlyAction::StartImpl() {
  auto& record = *myFlyActionEntity;
  // A character whose model has no such part lets an empty node fly, which carries the effect.
  myFlyPart = myCharacter->myFlyPart ? myCharacter->myFlyPart.get() : new Node("FlyPart");
  myCharacter->myMoveAgent->SetRotation(record.Rot);
  myTarget = FindObject(record.TargetId);
  myFlyPart->SetParent(nullptr);
  Place(*myFlyPart, {GetPartPos(), GetPartRot()});
  myEffect = TriggerManager::ExecuteTrigger(record.FlyEffectId, /*source=*/ObjectNode(), /*target=*/myFlyPart);
}

// Where the part is now. If it flies to an object, its way always leads to where that object is at the moment.
Vector3 CharacterPartFlyAction::GetPartPos() {
  auto& record = *myFlyActionEntity;
  if (myTarget) record.Rot = RotationTo(record.StartPos, myTarget->node->Position());
  PathPose pose = PoseAt(record, SecondsSinceStart());
  myRot = pose.rot;  // for GetPartRot
  return pose.pos;
}

void CharacterPartFlyAction::UpdateImpl() {
  if (!myFlyPart) return LogUtils::Error("CharacterPartFlyAction UpdateImpl myFlyPart == null");
  myFlyPart->SetPosition(GetPartPos());
}

void CharacterPartFlyAction::Release() {
  myEffect.End();
  if (!myFlyPart) return;
  // StartImpl has taken the part off the character. It stays where it has flown to, as each flight begins where its
  // record says.
  if (myCharacter && myCharacter->myFlyPart)
    myFlyPart->SetParent(ObjectNode());
  else
    myFlyPart->Destroy();  // the empty node that StartImpl has made
}
