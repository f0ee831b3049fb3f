#include "battle/actions/ride_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/actions/path_actions.h"
#include "battle/objects/moving_objects.h"
#include "model/formula.h"
#include "model/scene_entities.h"

namespace {

template <class T>
T* RunningAs(const Weak<MyCharacter>& character, int32_t cookie) {
  auto action = character ? character->myActionAgent->GetActionByCookie(cookie) : nullptr;
  return action ? action->As<T>() : nullptr;
}

// The stick, and with a control the buttons too, go back to the player's own character unless they have gone on.
void GiveBack(const Weak<MyCharacter>& other, bool buttons) {
  auto me = MeManager::Instance();
  if (!me || !other) return;
  if (me->MyMoveCharacter() == other) me->SetMyMoveCharacter(nullptr);
  if (buttons && me->MyControlCharacter() == other) me->SetMyControlCharacter(nullptr);
}

}  // namespace

// ---- control

void ControlAction::StartImpl() {
  TimedAction::StartImpl();
  myBeenControlCharacter = ObjectOf<MyCharacter>(myControlEntity->BeenControlCharacterId);
  if (!myBeenControlCharacter) {
    LogUtils::Error("ControlAction start failed, been control character == null");
    return EndNow(true);
  }
  HandleMeCharacterUpdated(nullptr, MeManager::MainCharacter());
  Follow(*myCharacter, myControlEntity->BeenControlCharacterId);
  MeManager::Instance()->OnCharacterUpdated.Add(this, &ControlAction::HandleMeCharacterUpdated);
  auto& info = myBeenControlCharacter->myCharacterEntity()->CharacterInfo()->ControlInfo;
  myEffect = TriggerManager::ExecuteTrigger(info.ControllerEffectId, OwnNode(), myBeenControlCharacter->node);
}

void ControlAction::HandleMeCharacterUpdated(const Weak<MyCharacter>& oldChar, const Weak<MyCharacter>& newChar) {
  if (newChar != myCharacter && oldChar != myCharacter) return;
  auto steered = newChar == myCharacter ? myBeenControlCharacter : nullptr;
  MeManager::Instance()->SetMyMoveCharacter(steered);
  MeManager::Instance()->SetMyControlCharacter(steered);
}

void ControlAction::Release() {
  myActionAgent->EndActionByCookie(myControlEntity->ControllerStatusCookie, true);
  if (auto* other = RunningAs<BeenControlAction>(myBeenControlCharacter, myControlEntity->BeenControlActionCookie))
    other->TryEnd();
  GiveBack(myBeenControlCharacter, true);
}

void BeenControlAction::StartImpl() { myController = ObjectOf<MyCharacter>(myBeenControlEntity->ControllerId); }
bool BeenControlAction::TryEnd() {
  EndNow(false);
  return true;
}
void BeenControlAction::Release() {
  myActionAgent->EndActionByCookie(myBeenControlEntity->BeenControlStatusCookie, true);
  EndPartner(ObjectOf(myBeenControlEntity->ControllerId), myBeenControlEntity->ControlActionCookie);
}

// ---- the rider

void RideAction::StartImpl() {
  TimedAction::StartImpl();
  HoldStill(myCharacter);
  myBeenRideCharacter = ObjectOf<MyCharacter>(myRideEntity->BeenRideCharacterId);
  if (!myBeenRideCharacter) {
    LogUtils::Error("RideAction start failed, been ride character == null");
    return EndNow(true);
  }
  TakeSeat();
  myBeenRideCharacter->OnBeforeRemove.Add(this, [this](auto&&) { OwnNode()->SetParent(nullptr); });
  if (myRideEntity->Seat == 0) {
    HandleMeCharacterUpdated(nullptr, MeManager::MainCharacter());
    MeManager::Instance()->OnCharacterUpdated.Add(this, &RideAction::HandleMeCharacterUpdated);
  }
  Follow(*myCharacter, myRideEntity->BeenRideCharacterId);
  auto& animation = *myCharacter->myAnimationController;
  animation.UpdateWeaponPostfix();
  animation.CrossFade(animation.AnimName("idle"), 0, 0, 0);

  auto& mount = *myBeenRideCharacter->myCharacterEntity();
  auto& info = mount.CharacterInfo()->RideInfo;
  if (info.ScaleByRider && myRiderSlot != myBeenRideCharacter->node) {
    MyBeenRideCharacter_OnPropUpdated(mount);
    mount.OnPropUpdated.Add(this, &RideAction::MyBeenRideCharacter_OnPropUpdated);
  }
  myEffect = TriggerManager::ExecuteTrigger(info.RiderEffectId, OwnNode(), myBeenRideCharacter->node);
}

void RideAction::TakeSeat() {
  int32_t seat = myRideEntity->Seat, rider = myObject->myEntity->Id;
  auto at = static_cast<size_t>(seat);
  // A mount that was received with its riders has him already.
  if (auto ridden = myBeenRideCharacter->myActionAgent->GetAction<BeenRideAction>())
    if (auto& seats = *ridden->myBeenRideEntity; !seats.RiderIds.Has(seat) || seats.RiderIds[at] != rider)
      seats.AddRider(seat, rider, myCookie());

  auto& info = myBeenRideCharacter->myCharacterEntity()->CharacterInfo()->RideInfo;
  if (info.RideBone.Has(seat)) myRiderSlot = myBeenRideCharacter->myAttachAgent->getBone(info.RideBone[at]);
  if (!myRiderSlot) myRiderSlot = myBeenRideCharacter->node;
  OwnNode()->SetParent(myRiderSlot.get(), false);
  OwnNode()->SetLocalPosition(info.RidePos.Has(seat) ? info.RidePos[at] : Vector3());
  OwnNode()->SetLocalRotation(Quaternion::Euler(info.RideRot.Has(seat) ? info.RideRot[at] : Vector3()));
}

// He keeps his size on a mount that grows.
void RideAction::MyBeenRideCharacter_OnPropUpdated(CharacterEntity& mount) {
  float scale = mount.GetFloatProp(PropType::Scale);
  if (myRiderSlot) myRiderSlot->SetLocalScale(scale > 0 ? 1 / scale : 1);
}

void RideAction::HandleMeCharacterUpdated(const Weak<MyCharacter>& oldChar, const Weak<MyCharacter>& newChar) {
  if (newChar == myCharacter || oldChar == myCharacter)
    MeManager::Instance()->SetMyMoveCharacter(newChar == myCharacter ? myBeenRideCharacter : nullptr);
}

void RideAction::Release() {
  auto& record = *myRideEntity;
  OwnNode()->SetParent(nullptr);
  PutDown(*myObject, EndPlace(), OwnNode()->Rotation());
  SetFree(myCharacter);
  myActionAgent->EndActionByCookie(record.RiderStatusCookie, true);
  myCharacter->myAnimationController->UpdateWeaponPostfix();
  if (auto* ridden = RunningAs<BeenRideAction>(myBeenRideCharacter, record.BeenRideActionCookie)) {
    ridden->myBeenRideEntity->RemoveRider(record.Seat, myObject->myEntity->Id);
    ridden->TryEnd();
  }
  if (record.Seat == 0) GiveBack(myBeenRideCharacter, false);
}

// ---- the mount

void BeenRideAction::StartImpl() {
  myCharacter->myAnimationController->UpdateWeaponPostfix();
  myCharacter->myMoveAgent->OnSetRunAnim.Add(this, &BeenRideAction::HandleSetRunAnim);
  myCharacter->myMoveAgent->OnStopRunAnim.Add(this, &BeenRideAction::HandleStopRunAnim);
  if (!myBeenRideEntity->ScaleByRider) return;
  myBeenRideEntity->OnSeatUpdated.Add(this, &BeenRideAction::BeenRideActionEntity_OnSeatUpdated);
  BeenRideActionEntity_OnSeatUpdated(*myBeenRideEntity);
}

void BeenRideAction::HandleSetRunAnim(const Vector3& moveDir, const Vector3& faceDir, float speed) {
  for (int32_t id : myBeenRideEntity->RiderIds)
    if (auto* rider = ObjectOf<MyCharacter>(id); rider && myCharacter != rider)
      rider->myMoveAgent->SetRunAnim(moveDir, faceDir, speed);
}
void BeenRideAction::HandleStopRunAnim() {
  for (int32_t id : myBeenRideEntity->RiderIds)
    if (auto* rider = ObjectOf<MyCharacter>(id); rider && myCharacter != rider) rider->myMoveAgent->StopRunAnim();
}

void BeenRideAction::BeenRideActionEntity_OnSeatUpdated(BeenRideActionEntity& record) {
  if (myCurrentDriver) myCurrentDriver->OnPropUpdated.RemoveAll(this);
  myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
  auto* driver = record.RiderIds.empty() ? nullptr : ObjectOf<MyCharacter>(record.RiderIds[0]);
  myCurrentDriver = driver && myCharacter != driver ? driver->myCharacterEntity() : nullptr;
  if (!myCurrentDriver) return;
  myCurrentDriver->OnPropUpdated.Add(this, &BeenRideAction::CurrentRider_OnPropUpdated);
  CurrentRider_OnPropUpdated(*myCurrentDriver);
}

// It grows by as much as its driver has.
void BeenRideAction::CurrentRider_OnPropUpdated(CharacterEntity& rider) {
  auto& mount = *myCharacter->myCharacterEntity();
  mount.RemoveActionProp(myCookie());
  if (int32_t scale = rider.GetProp(PropType::Scale); scale > Formula::FLOAT_SCALE)
    mount.AddActionProp(myCookie(), {{PropType::Scale, scale - Formula::FLOAT_SCALE}});
}

bool BeenRideAction::TryEnd() {
  if (std::ranges::any_of(myBeenRideEntity->RiderIds, [](int32_t id) { return id >= 1; })) return false;
  EndNow(false);
  return true;
}

void BeenRideAction::Release() {
  auto& record = *myBeenRideEntity;
  if (myCurrentDriver) myCurrentDriver->OnPropUpdated.RemoveAll(this);
  myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
  myCharacter->myAnimationController->UpdateWeaponPostfix();
  myActionAgent->EndActionByCookie(record.BeenRideStatusCookie, true);
  for (size_t seat = 0; seat < std::min(record.RiderIds.size(), record.RideActionCookies.size()); ++seat)
    if (record.RiderIds[seat] > 0) EndPartner(ObjectOf(record.RiderIds[seat]), record.RideActionCookies[seat]);
}

// ---- planes

void RidePlaneAction::StartImpl() {
  myPlane = ObjectOf<PlaneObject>(myRideEntity->PlaneId);
  if (!myPlane) return EndNow(true);
  auto& aboard = myPlane->myPlaneEntity()->CharacterList;
  if (!aboard.contains(myObject->myEntity->Id)) aboard.push_back(myObject->myEntity->Id);
  myPlane->OnPosUpdated.Add(this, [this](auto&&) { MyPlane_OnPosUpdated(); });
  myEffect = Play(myRideEntity->EffectId);
  if (myCharacter) myCharacter->myMoveAgent->SetMoveEnable(false);
}
void RidePlaneAction::MyPlane_OnPosUpdated() {
  if (!myObject) return LogUtils::Error("MyPlane_OnPosUpdated, myObject is null");
  if (!myPlane) return LogUtils::Error("MyPlane_OnPosUpdated, myPlane is null");
  Place(*myObject, myPlane->node->Position(), myPlane->node->Rotation());
}
void RidePlaneAction::EndImpl(bool, BaseAction* nextAction) {
  if (myPlane) {
    myPlane->UpdatePos();
    MyPlane_OnPosUpdated();
  }
  auto* jump = nextAction ? nextAction->As<AnimationMoveAction>() : nullptr;
  if (!jump || jump->myActionEntity->NavMove) SetFree(myCharacter);
}
void RidePlaneAction::Release() {
  if (myPlane && myPlane->myPlaneEntity()) myPlane->myPlaneEntity()->CharacterList.Remove(myObject->myEntity->Id);
}

// ---- catching and throwing

MyGameObject* CatchCharacterAction::GetCatchedObject() const { return ObjectOf(myCatchEntity->CatchedCharacterId); }

void CatchCharacterAction::StartImpl() {
  TimedAction::StartImpl();
  myCharacter->myAnimationController->UpdateWeaponPostfix();
  UpdateCatchedCharacterCatchState();
}
void CatchCharacterAction::EndImpl(bool, BaseAction*) { myCharacter->myAnimationController->UpdateWeaponPostfix(); }

// Whoever is caught while he holds another starts holding him anew, and so on down the chain, or round it once.
void CatchCharacterAction::UpdateCatchedCharacterCatchState() {
  List<CatchCharacterAction*> chain = {this};
  while (chain.back()->myCatchEntity->UpdateCatchState) {
    auto* caught = dynamic_cast<MyCharacter*>(chain.back()->GetCatchedObject());
    auto next = caught ? caught->myActionAgent->GetAction<CatchCharacterAction>() : nullptr;
    if (!next || chain.contains(next.get())) return;
    next->ResetTime();
    chain.push_back(next.get());
  }
}

void CatchedAction::StartImpl() {
  if (!myActionAgent->IsCurrentActionType(MyActionType::CatchCharacter))
    myCharacter->myAnimationController->OnCatched("");
  HoldStill(myCharacter);
  myCatchCharacter = ObjectOf<MyCharacter>(myCatchedEntity->CatchCharacterId);
  myEffect = Play(myCatchedEntity->EffectId, Elapsed());
}
void CatchedAction::UpdateImpl() {
  if (!myCatchCharacter) return;
  auto& slot =
      myCatchCharacter->myCatchCharacterSlot ? *myCatchCharacter->myCatchCharacterSlot : *myCatchCharacter->node;
  Place(*myObject, slot.Position(), slot.Rotation());
}
void CatchedAction::EndImpl(bool, BaseAction*) {
  PutDown(*myObject, EndPlace(), Quaternion::Euler(0, OwnNode()->Rotation().EulerAngles().y, 0));
  myCharacter->myAnimationController->OnCatchedEnd();
  SetFree(myCharacter);
}
void CatchedAction::ClearOnDestroy() { PutDown(*myObject, EndPlace(), OwnNode()->Rotation()); }
void CatchedAction::Release() { EndPartner(myCatchCharacter.get(), myCatchedEntity->CatchCookie); }

void ThrowCharacterAction::StartImpl() {
  TimedAction::StartImpl();
  myCharacter->myMoveAgent->SetRotation(myEntity.To<ThrowCharacterActionEntity>().Rot);
  TriggerManager::ExecuteGlobal(&TriggerManager::myThrowCharacterTrigger, OwnNode(), OwnNode());
}
