#include "battle/actions/ride_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/actions/path_actions.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/moving_objects.h"
#include "model/formula.h"
#include "model/scene_entities.h"

namespace {

template <class T>
T* RunningAs(const Weak<MyCharacter>& character, int32_t cookie) {
  auto action = character ? character->myActionAgent->GetActionByCookie(cookie) : nullptr;
  return action ? action->As<T>() : nullptr;  // null also if it is no T
}

// The player no longer steers the other character: the stick moves his own one again, and with `buttons` they command
// him again, too. Whatever steers a third character by now is left alone.
void ReturnControls(const Weak<MyCharacter>& other, bool buttons) {
  auto me = MeManager::Instance();
  if (!me || !other) return;
  if (me->MyMoveCharacter() == other) me->SetMyMoveCharacter(nullptr);
  if (buttons && me->MyControlCharacter() == other) me->SetMyControlCharacter(nullptr);
}

constexpr int32_t kDriverSeat = 0;  // seat of the rider who steers the mount

}  // namespace

// ---- control

void ControlAction::StartImpl() {
  TimedAction::StartImpl();
  myBeenControlCharacter = FindObject<MyCharacter>(myControlEntity->BeenControlCharacterId);
  if (!myBeenControlCharacter) {
    LogUtils::Error("ControlAction start failed, been control character == null");
    return EndNow(/*isBreak=*/true);
  }
  // If this is the player's own character, his stick and buttons go to the other one.
  HandleMeCharacterUpdated(/*oldChar=*/nullptr, MeManager::MainCharacter());
  // Until the control ends, cameras that follow this character show the other one.
  RedirectObservers(*myCharacter, myControlEntity->BeenControlCharacterId);
  MeManager::Instance()->OnCharacterUpdated.Add(this, &ControlAction::HandleMeCharacterUpdated);
  auto& info = myBeenControlCharacter->myCharacterEntity()->CharacterInfo()->ControlInfo;
  myEffect = TriggerManager::ExecuteTrigger(info.ControllerEffectId, /*source=*/ObjectNode(),
                                            /*target=*/myBeenControlCharacter->node);
}

// The player gets, or loses, the character who controls another one: stick and buttons then go to that one, or come
// back.
void ControlAction::HandleMeCharacterUpdated(const Weak<MyCharacter>& oldChar, const Weak<MyCharacter>& newChar) {
  if (newChar != myCharacter && oldChar != myCharacter) return;
  auto steered = newChar == myCharacter ? myBeenControlCharacter : nullptr;
  MeManager::Instance()->SetMyMoveCharacter(steered);
  MeManager::Instance()->SetMyControlCharacter(steered);
}

// The character no longer steers the other one. This also ends the status that he had for it, and the other one's
// action.
void ControlAction::Release() {
  myActionAgent->EndActionByCookie(myControlEntity->ControllerStatusCookie, /*isBreak=*/true);
  if (auto* other = RunningAs<BeenControlAction>(myBeenControlCharacter, myControlEntity->BeenControlActionCookie))
    other->TryEnd();
  ReturnControls(myBeenControlCharacter, /*buttons=*/true);
}

void BeenControlAction::StartImpl() { myController = FindObject<MyCharacter>(myBeenControlEntity->ControllerId); }
// Always ends, and so returns true: unlike a mount, a character has only one who controls him.
bool BeenControlAction::TryEnd() {
  EndNow(/*isBreak=*/false);
  return true;
}

void BeenControlAction::Release() {
  myActionAgent->EndActionByCookie(myBeenControlEntity->BeenControlStatusCookie, /*isBreak=*/true);
  EndPartnerAction(FindObject(myBeenControlEntity->ControllerId), myBeenControlEntity->ControlActionCookie);
}

// ---- the rider

void RideAction::StartImpl() {
  TimedAction::StartImpl();
  BlockMovement(myCharacter);
  myBeenRideCharacter = FindObject<MyCharacter>(myRideEntity->BeenRideCharacterId);
  if (!myBeenRideCharacter) {
    LogUtils::Error("RideAction start failed, been ride character == null");
    return EndNow(/*isBreak=*/true);
  }

  TakeSeat();
  // Otherwise the rider would be destroyed together with his mount.
  myBeenRideCharacter->OnBeforeRemove.Add(this, [this](auto&&) { ObjectNode()->SetParent(nullptr); });
  if (myRideEntity->Seat == kDriverSeat) {  // If this is the player's own character, his stick moves the mount.
    HandleMeCharacterUpdated(/*oldChar=*/nullptr, MeManager::MainCharacter());
    MeManager::Instance()->OnCharacterUpdated.Add(this, &RideAction::HandleMeCharacterUpdated);
  }

  // Until the rider gets off, cameras that follow him show his mount.
  RedirectObservers(*myCharacter, myRideEntity->BeenRideCharacterId);
  // The rider sits down at once. ChoosePose would show him running on if he came at a run.
  auto& animation = *myCharacter->myAnimationController;
  animation.UpdateWeaponPostfix();
  animation.CrossFade(animation.AnimName("idle"), /*transitionDuration=*/0, /*layer=*/0, /*fastForwardTime=*/0);

  auto& mount = *myBeenRideCharacter->myCharacterEntity();
  auto& info = mount.CharacterInfo()->RideInfo;
  // The seat of a mount without bones is the mount itself, which must keep its size.
  if (info.ScaleByRider && myRiderSlot != myBeenRideCharacter->node) {
    MyBeenRideCharacter_OnPropUpdated(mount);
    mount.OnPropUpdated.Add(this, &RideAction::MyBeenRideCharacter_OnPropUpdated);
  }
  myEffect =
      TriggerManager::ExecuteTrigger(info.RiderEffectId, /*source=*/ObjectNode(), /*target=*/myBeenRideCharacter->node);
}

// Hangs the rider on his seat's bone of the mount.
void RideAction::TakeSeat() {
  int32_t seat = myRideEntity->Seat;
  int32_t rider = myObject->myEntity->Id;
  auto seatIndex = static_cast<size_t>(seat);
  if (auto ridden = myBeenRideCharacter->myActionAgent->GetAction<BeenRideAction>()) {
    auto& seats = *ridden->myBeenRideEntity;
    // A mount that was received with its riders has him already.
    bool listed = seats.RiderIds.HasIndex(seat) && seats.RiderIds[seatIndex] == rider;
    if (!listed) seats.AddRider(seat, rider, myCookie());
  }

  auto& info = myBeenRideCharacter->myCharacterEntity()->CharacterInfo()->RideInfo;
  if (info.RideBone.HasIndex(seat)) myRiderSlot = myBeenRideCharacter->myAttachAgent->getBone(info.RideBone[seatIndex]);
  if (!myRiderSlot) myRiderSlot = myBeenRideCharacter->node;
  ObjectNode()->SetParent(myRiderSlot.get(), /*keepWorld=*/false);
  ObjectNode()->SetLocalPosition(info.RidePos.HasIndex(seat) ? info.RidePos[seatIndex] : Vector3());
  ObjectNode()->SetLocalRotation(Quaternion::Euler(info.RideRot.HasIndex(seat) ? info.RideRot[seatIndex] : Vector3()));
}

// Scales the rider against his mount's growth, so that he keeps his own size.
void RideAction::MyBeenRideCharacter_OnPropUpdated(CharacterEntity& mount) {
  float scale = mount.GetFloatProp(PropType::Scale);
  if (myRiderSlot) myRiderSlot->SetLocalScale(scale > 0 ? 1 / scale : 1);
}

// The player gets, or loses, the character who steers the mount.
void RideAction::HandleMeCharacterUpdated(const Weak<MyCharacter>& oldChar, const Weak<MyCharacter>& newChar) {
  if (newChar == myCharacter || oldChar == myCharacter)
    MeManager::Instance()->SetMyMoveCharacter(newChar == myCharacter ? myBeenRideCharacter : nullptr);
}

// The rider is off his mount.
void RideAction::Release() {
  auto& record = *myRideEntity;
  ObjectNode()->SetParent(nullptr);
  PlaceAtEnd(*myObject, EndPose(), ObjectNode()->Rotation());
  AllowMovement(myCharacter);
  myActionAgent->EndActionByCookie(record.RiderStatusCookie, /*isBreak=*/true);
  myCharacter->myMoveAgent->StopRunAnim();  // He has run in step with the mount, which may go on without him.
  ChoosePose(*myCharacter);
  if (auto* ridden = RunningAs<BeenRideAction>(myBeenRideCharacter, record.BeenRideActionCookie)) {
    ridden->myBeenRideEntity->RemoveRider(record.Seat, myObject->myEntity->Id);
    ridden->TryEnd();  // unless others still ride the mount
  }
  if (record.Seat == kDriverSeat) ReturnControls(myBeenRideCharacter, /*buttons=*/false);
}

// ---- the mount

void BeenRideAction::StartImpl() {
  ChoosePose(*myCharacter);
  myCharacter->myMoveAgent->OnSetRunAnim.Add(this, &BeenRideAction::HandleSetRunAnim);
  myCharacter->myMoveAgent->OnStopRunAnim.Add(this, &BeenRideAction::HandleStopRunAnim);
  if (!myBeenRideEntity->ScaleByRider) return;
  myBeenRideEntity->OnSeatUpdated.Add(this, &BeenRideAction::BeenRideActionEntity_OnSeatUpdated);
  BeenRideActionEntity_OnSeatUpdated(*myBeenRideEntity);
}

// The riders show the same steps as their mount. A broken record may list the mount among them; it is left out, as this
// would call itself for ever.
void BeenRideAction::HandleSetRunAnim(const Vector3& moveDir, const Vector3& faceDir, float speed) {
  for (int32_t id : myBeenRideEntity->RiderIds)
    if (auto* rider = FindObject<MyCharacter>(id); rider && myCharacter != rider)
      rider->myMoveAgent->SetRunAnim(moveDir, faceDir, speed);
}

void BeenRideAction::HandleStopRunAnim() {
  for (int32_t id : myBeenRideEntity->RiderIds)
    if (auto* rider = FindObject<MyCharacter>(id); rider && myCharacter != rider) rider->myMoveAgent->StopRunAnim();
}

// Another character may steer now: the one in the first seat. The mount takes its size.
void BeenRideAction::BeenRideActionEntity_OnSeatUpdated(BeenRideActionEntity& record) {
  if (myCurrentDriver) myCurrentDriver->OnPropUpdated.RemoveAll(this);
  myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
  auto* driver = record.RiderIds.empty() ? nullptr : FindObject<MyCharacter>(record.RiderIds[0]);
  myCurrentDriver = driver && myCharacter != driver ? driver->myCharacterEntity() : nullptr;
  if (!myCurrentDriver) return;
  myCurrentDriver->OnPropUpdated.Add(this, &BeenRideAction::CurrentRider_OnPropUpdated);
  CurrentRider_OnPropUpdated(*myCurrentDriver);
}

// A mount grows with the one who steers it, but never shrinks with him.
void BeenRideAction::CurrentRider_OnPropUpdated(CharacterEntity& rider) {
  auto& mount = *myCharacter->myCharacterEntity();
  mount.RemoveActionProp(myCookie());
  if (int32_t scale = rider.GetProp(PropType::Scale); scale > Formula::FLOAT_SCALE)
    mount.AddActionProp(myCookie(), {{PropType::Scale, scale - Formula::FLOAT_SCALE}});
}

// Ends unless somebody still sits on the mount.
bool BeenRideAction::TryEnd() {
  if (std::ranges::any_of(myBeenRideEntity->RiderIds, [](int32_t id) { return id >= 1; })) return false;
  EndNow(/*isBreak=*/false);
  return true;
}

// The mount carries nobody any more. It loses the size that it had from its driver, and its status of being ridden.
// Each rider's own action ends as well. As this one is no longer found, they leave its list of riders as it is.
void BeenRideAction::Release() {
  auto& record = *myBeenRideEntity;
  if (myCurrentDriver) myCurrentDriver->OnPropUpdated.RemoveAll(this);
  myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
  ChoosePose(*myCharacter);
  myActionAgent->EndActionByCookie(record.BeenRideStatusCookie, /*isBreak=*/true);
  for (size_t seat = 0; seat < std::min(record.RiderIds.size(), record.RideActionCookies.size()); ++seat)
    if (record.RiderIds[seat] > 0) EndPartnerAction(FindObject(record.RiderIds[seat]), record.RideActionCookies[seat]);
}

// ---- planes

void RidePlaneAction::StartImpl() {
  myPlane = FindObject<PlaneObject>(myRideEntity->PlaneId);
  if (!myPlane) return EndNow(/*isBreak=*/true);
  auto& aboard = myPlane->myPlaneEntity()->CharacterList;
  // The plane's record names the character already if both were received with the match.
  if (!aboard.contains(myObject->myEntity->Id)) aboard.push_back(myObject->myEntity->Id);
  myPlane->OnPosUpdated.Add(this, [this](auto&&) { MyPlane_OnPosUpdated(); });
  myEffect = PlayEffect(myRideEntity->EffectId);
  if (myCharacter) myCharacter->myMoveAgent->SetMoveEnable(false);
}

void RidePlaneAction::MyPlane_OnPosUpdated() {
  if (!myObject) return LogUtils::Error("MyPlane_OnPosUpdated, myObject is null");
  if (!myPlane) return LogUtils::Error("MyPlane_OnPosUpdated, myPlane is null");
  Place(*myObject, myPlane->node->Position(), myPlane->node->Rotation());
}

void RidePlaneAction::EndImpl(bool, BaseAction* nextAction) {
  if (myPlane) myPlane->UpdatePos();  // By OnPosUpdated the character is where the plane is now when he leaves it.
  // A jump that doesn't follow the ground blocks the character's movement itself. If it were allowed until then, he
  // would be put on the ground.
  auto* jump = nextAction ? nextAction->As<AnimationMoveAction>() : nullptr;
  if (!jump || jump->myActionEntity->NavMove) AllowMovement(myCharacter);
}

void RidePlaneAction::Release() {
  if (myPlane && myPlane->myPlaneEntity()) myPlane->myPlaneEntity()->CharacterList.Remove(myObject->myEntity->Id);
}

// ---- catching and throwing

MyGameObject* CatchCharacterAction::GetCatchedObject() const { return FindObject(myCatchEntity->CatchedCharacterId); }

void CatchCharacterAction::StartImpl() {
  TimedAction::StartImpl();
  ChoosePose(*myCharacter);
  UpdateCatchedCharacterCatchState();  // Whoever has been caught may hold somebody, too.
}

void CatchCharacterAction::EndImpl(bool, BaseAction*) { ChoosePose(*myCharacter); }

// Somebody may be caught while he holds another character himself. If the record of his catcher says so, the time for
// which he can hold that one begins again, and so on for whomever that one holds. Characters who hold each other in a
// ring are gone through only once.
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
  // Who holds somebody himself keeps the pose for that.
  if (!myActionAgent->IsCurrentActionType(MyActionType::CatchCharacter))
    myCharacter->myAnimationController->OnCatched();
  BlockMovement(myCharacter);
  myCatchCharacter = FindObject<MyCharacter>(myCatchedEntity->CatchCharacterId);
  myEffect = PlayEffect(myCatchedEntity->EffectId, SecondsSinceStart());
}

void CatchedAction::UpdateImpl() {
  if (!myCatchCharacter) return;
  auto& slot =
      myCatchCharacter->myCatchCharacterSlot ? *myCatchCharacter->myCatchCharacterSlot : *myCatchCharacter->node;
  Place(*myObject, slot.Position(), slot.Rotation());
}

void CatchedAction::EndImpl(bool, BaseAction*) {
  // Without a place from the server the character comes down where he is, upright and facing the same way.
  PlaceAtEnd(*myObject, EndPose(), Quaternion::Euler(0, ObjectNode()->Rotation().EulerAngles().y, 0));
  myCharacter->myAnimationController->OnCatchedEnd();
  AllowMovement(myCharacter);
}

void CatchedAction::ClearOnDestroy() { PlaceAtEnd(*myObject, EndPose(), ObjectNode()->Rotation()); }
void CatchedAction::Release() { EndPartnerAction(myCatchCharacter.get(), myCatchedEntity->CatchCookie); }

void ThrowCharacterAction::StartImpl() {
  TimedAction::StartImpl();
  myCharacter->myMoveAgent->SetRotation(myEntity.To<ThrowCharacterActionEntity>().Rot);
  TriggerManager::ExecuteGlobal(&TriggerManager::myThrowCharacterTrigger, /*source=*/ObjectNode(),
                                /*target=*/ObjectNode());
}

// Whoever throws on the run looks where he runs again.
void ThrowCharacterAction::EndImpl(bool, BaseAction*) { myCharacter->myMoveAgent->ResetRotation(); }
