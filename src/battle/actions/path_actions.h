#pragma once
// Moves that place their object themselves, frame by frame, on the paths of model/action_path.h.
//
// With `myRestored` an action ran already when this client received its object, and is joined in the middle. At the end
// comes EndImpl, and then Release, which also comes when the object leaves the match. EndPose() is where the server
// leaves the object, and null if it has told no place.

#include "battle/actions/status_actions.h"
#include "model/action_path.h"

class DriftingEffect;
class NavObject;
class Renderer;

// ---- along tracks

// The character follows a recorded track, until the server ends that.
class TrackMoveAction : public CharacterAction, public IPositionAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void Release() override;
  void UpdatePos(const Vector3&, const Ref<ActionEntity>&) override {}
  ActionRecord<TrackMoveActionEntity> myTrackEntity{this};
};

// The object follows a recorded track from where it is, as for a jump.
class AnimationMoveAction : public CharacterAction {
 public:
  ActionRecord<AnimationMoveActionEntity> myActionEntity{this};

 private:
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  Vector3 StartPos, PrePos;
  std::optional<float> myEndStartTime;  // seconds since the start when the track ended; empty while it runs
};

// The object follows a recorded track that tells places of the world, wherever the object was before.
class AnimationGlobalMoveAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<AnimationGlobalMoveActionEntity> myActionEntity{this};
};

// A skill moves its caster.
class SkillMoveAction : public CharacterAction, public IPositionAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void Release() override;
  void UpdatePos(const Vector3&, const Ref<ActionEntity>&) override {}
  ActionRecord<SkillMoveActionEntity> mySkillActionEntity{this};
  Pose myFrom;           // where the move begins; with NavMove only the rotation counts
  Vector3 myPrePos;      // where the path was in the last frame; only for NavMove
  double StartTime = 0;  // in real time
};

// The object flies to another one, wherever that goes.
class MoveToTargetAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  ActionRecord<MoveToTargetActionEntity> myMoveActionEntity{this};
  Weak<MyGameObject> myTarget;
};

// ---- drifts

// The base of both drifts: the object is carried along, as by a stream.
class DriftingActionBase : public CharacterAction {
 protected:
  void Drift(const Vector3& start, int32_t effectId);
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;

 private:
  Weak<DriftingEffect> myDriftingEffect;
};

class DriftingAction : public DriftingActionBase {
  void StartImpl() override;
  void UpdateImpl() override;
  ActionRecord<DriftingActionEntity> myDriftEntity{this};
};

// A drift that stops at walls.
class NavDriftingAction : public DriftingActionBase {
  void StartImpl() override;
  void UpdateImpl() override;
  void Release() override;
  ActionRecord<NavDriftingActionEntity> myDriftEntity{this};
  Weak<NavObject> myNavObj;
  int64_t myPreCalcTime = 0;
};

// ---- pushed, pulled and dropped

// A blow pushes the object away.
class KnockBackAction : public CharacterAction {
 protected:
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;

 private:
  ActionRecord<KnockBackActionEntity> myKnockBackEntity{this};
  Vector3 myPrePos;
  double myStartTime = 0;
};

class AdditionKnockBackAction : public KnockBackAction {
  void StartImpl() override;
};

// The object falls off the map, or into a pit.
class FallAction : public CharacterAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void Release() override;
  void ForRenderers(void (*change)(Renderer&));  // calls `change` for each renderer of the character or weapon
  static void DisableShadow(Renderer& rnd);
  static void EnableShadow(Renderer& rnd);
  ActionRecord<FallActionEntity> myFallEntity{this};
  Quaternion myOwnRot = Quaternion::Identity();  // rotation that a thrown weapon had before it fell
  bool myPausedCamera = false;
};

// The character has been knocked flying. He follows a track, or flies straight on and spins.
class LinearFlyAction : public CharacterAction, public IPositionAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  void UpdatePos(const Vector3& pos, const Ref<ActionEntity>& action) override;
  ActionRecord<LinearFlyActionEntity> myLinearFlyEntity{this};
  Vector3 myDir;
  float myDist = 0;  // world units flown by now; after a transfer they are counted again
  bool myHasTrack = false;
};

// The object is pulled to a centre, such as a vortex.
class AttractedAction : public StatusAction {
  void StartImpl() override;
  void UpdateImpl() override;
  void EndImpl(bool isBreak, BaseAction* nextAction) override;
  Vector3 Pull(float seconds);  // where the pull takes the object in that many seconds
  ActionRecord<AttractedActionEntity> myAttractedActionEntity{this};
  Weak<MyGameObject> myCenterObject;
  Vector3 myStartPos;
  double myPreCalcTime = 0;
  bool myAttractedEnd = false;  // the object has reached the centre
};

// Puts the object elsewhere. Moves that are running go on from there, by the records that the server has sent for them.
// The server also ends this action.
class TransferAction : public CharacterAction {
  void StartImpl() override;
};
