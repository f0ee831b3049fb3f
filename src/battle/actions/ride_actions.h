#pragma once
// One character controls, rides or carries another. Each of the two runs an action, and they end each other. "Catched"
// and "been ride" are how the server's records spell it.
//
// At its end an action gets EndImpl, or ClearOnDestroy if its character leaves the match, and then Release. EndPose()
// is where the server leaves him, and null if it has told no place. Listeners end with their action.

#include "battle/actions/base_action.h"
#include "model/character_actions.h"
#include "model/object_actions.h"

class PlaneObject;

// ---- control: stick and buttons of the controller's player command the other character

class ControlAction : public TimedAction {
 public:
  Weak<MyCharacter> myBeenControlCharacter;
  ActionRecord<ControlActionEntity> myControlEntity{this};

 private:
  void StartImpl() override;
  void Release() override;
  void HandleMeCharacterUpdated(const Weak<MyCharacter>& oldChar, const Weak<MyCharacter>& newChar);
};

class BeenControlAction : public CharacterAction {
 public:
  Weak<MyCharacter> myController;
  ActionRecord<BeenControlActionEntity> myBeenControlEntity{this};
  bool TryEnd();

 private:
  void StartImpl() override;
  void Release() override;
};

// ---- riding

// The character sits on a mount. The rider in the first seat steers it.
class RideAction : public TimedAction {
 public:
  Weak<MyCharacter> myBeenRideCharacter;
  ActionRecord<RideActionEntity> myRideEntity{this};

 private:
  void StartImpl() override;
  void Release() override;
  void TakeSeat();
  void MyBeenRideCharacter_OnPropUpdated(CharacterEntity& mount);
  void HandleMeCharacterUpdated(const Weak<MyCharacter>& oldChar, const Weak<MyCharacter>& newChar);
  Weak<Node> myRiderSlot;
};

// The character is the mount of at least one other.
class BeenRideAction : public CharacterAction {
 public:
  ActionRecord<BeenRideActionEntity> myBeenRideEntity{this};  // has the seats
  bool TryEnd();                                              // ends the action if no seat is taken; true if it ended

 private:
  void StartImpl() override;
  void Release() override;
  void BeenRideActionEntity_OnSeatUpdated(BeenRideActionEntity& record);
  void CurrentRider_OnPropUpdated(CharacterEntity& rider);
  void HandleSetRunAnim(const Vector3& moveDir, const Vector3& faceDir, float speed);
  void HandleStopRunAnim();
  Ref<CharacterEntity> myCurrentDriver;
};

// The character is aboard a plane, and goes where it flies.
class RidePlaneAction : public CharacterAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  void MyPlane_OnPosUpdated();
  ActionRecord<RidePlaneActionEntity> myRideEntity{this};
  Weak<PlaneObject> myPlane;
};

// ---- catching and throwing

// The character holds another one, whom he may throw.
class CatchCharacterAction : public TimedAction {
 public:
  ActionRecord<CatchCharacterActionEntity> myCatchEntity{this};
  MyGameObject* GetCatchedObject() const;

 private:
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void UpdateCatchedCharacterCatchState();
};

// The character is held by another one.
class CatchedAction : public CharacterAction {
 public:
  ActionRecord<CatchedActionEntity> myCatchedEntity{this};
  Weak<MyCharacter> myCatchCharacter;

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void ClearOnDestroy() override;
  void Release() override;
};

class ThrowCharacterAction : public TimedAction {
  void StartImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
};
