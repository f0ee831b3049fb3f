#pragma once
// Moves and turns a character. Each step is made by a hidden move object on the navigation mesh, which the character
// follows. A move is a function of the time since its start, so that one which began on the server a while ago is
// joined at the right point, and both sides find the same path.

#include "battle/objects/my_character.h"

class NavAgent;
enum class RotateDirection : int32_t;

class MoveAgent : public CharacterPart {
 public:
  Event<MyCharacter*> OnStop;
  // Direction of the walk, direction of the look, world units per second.
  Event<const Vector3&, const Vector3&, float> OnSetRunAnim;
  Event<> OnStopRunAnim;

  float myImmediaFixDist = 1;  // world units; who is farther from the start of his move jumps there
  float mySplitMoveDist = 2;
  // How much the model can get nearer to its move object with each step, as a share of the step's length.
  static constexpr float myFixFactor = 0.5f;
  Weak<Node> myMoveObjPrefab, myMoveObj;
  Weak<NavAgent> myNavAgent;

  // ---- the present move: a part along its direction, and what is left of the motion before it, to the side. That
  // part has the N (for normal) in its names. A slide has no other part, so that myStartNDir * myStartNSpd is the
  // velocity with which it began. All values stay as they are when the move or slide has ended.
  bool myMoving = false, mySliding = false, myTurning = false;
  int32_t myAcc = 0, myDec = 0, mySlideDec = 0;  // fixed point
  Vector3 myPreferDir, myStartNDir, myTurnDir;
  float myPreferSpd = 0, myStartSpd = 0, myStartNSpd = 0;

  // `startTime` is in ms by the servers' clock; a `turnSpeed` of 0 or less stands for the character's own.
  void Move(const Vector3& startPos, const Vector3& dir, float dist, int64_t startTime, float turnSpeed);
  void Move(const Vector3& startPos, const Vector3& dir, float dist, float speed, int32_t acc, int32_t dec,
            float startSpd, float nSpd, const Vector3& nDir, int64_t startTime, float turnSpeed);
  void Stop(const Vector3& pos, bool allowSlide);
  void Slide();
  void Slide(const Vector3& startPos, const Vector3& vec, int32_t Dec);
  void EndSlide(const Vector3& pos);
  Vector3 CalcCurVector();  // present velocity, in world units per second
  float GetSpeed() const;

  // ---- single steps
  void DoMove(Vector3 dir, bool onGround = true, bool allowSplit = true);
  void SetMoveStartPos(const Vector3& pos);
  Vector3 GetMoveCurrentPos() const;
  void TryFixPos(const Vector3& startPos);
  void FixOnNav();
  void TryFixOnNav();
  void SetMoveEnable(bool enable);
  bool GetMoveEnable() const { return myMoveEnable; }
  float GetMoveRadius() const;
  float GetMoveHeight() const;
  void InstanceMoveObj();

  // ---- where it faces; speeds are degrees a second
  bool CanTurn() const;
  void Turn(const Vector3& dir, float turnSpeed);
  void StopTurn();
  void SetRotation(const Quaternion& quat);
  void ResetRotation();
  void Rotate(float angle, float turnSpeed, RotateDirection direction);  // an angle of 0 or less: until it is stopped
  void ChangeRotateSpeed(float angle, float turnSpeed, RotateDirection direction);
  bool IsImmediateTurn() const;
  Quaternion GetCharacterRotation() const;  // rotation from which an aim without a direction starts
  float GetTurnSpeed() const;

  // ---- how it is seen to run
  void SetRunAnim(const Vector3& moveDir, const Vector3& faceDir, float spd);
  void ForceSetRunAnim(const Vector3& dir);
  void StopRunAnim();
  void RestoreMove();

  void Started() override;
  void EachFrame() override;
  void Destroyed() override;
  COMPONENT(MoveAgent, CharacterPart, myImmediaFixDist, mySplitMoveDist, myMoveObjPrefab)

 private:
  void StartClock(double startTime);
  float CalcMoveTime();
  bool CalcPos(float maxDist, Vector3& pos, float& moveDist);
  void UpdateAreaMask();
  Routine DelayReEnableNav();
  Routine DoTurn(Vector3 dir, float turnSpeed);
  Routine DoRotate(float angle, float turnSpeed, RotateDirection direction);
  bool UpdateRotate(float angle, RotateDirection direction);
  void ShowRun(const Vector3& moveDir, const Vector3& faceDir, float spd);  // at once
  Routine DoSetRunAnim(float startSpd, float spd, float time);

  bool myMoveEnable = true;
  float myAcceleration = 0, myDeceleration = 0, myMoveDist = 0;
  double myMoveStartTime = 0, myMoveAdditiveTime = -1;
  Vector3 myWayDone;  // way from the start of the move that the steps until now have made
  Quaternion myPreRotation = Quaternion::Identity(), myTargetRotation = Quaternion::Identity();
  double myLastRotateTime = 0;
  float myLastAngle = 0;  // degrees that Rotate has turned him until now; below 0: counter-clockwise
  float myCurRotateSpd = 0, myPreRunAnimSpd = 0, myTargetRunAnimSpd = 0;
  Vector3 myRunMoveDir, myRunFaceDir;  // the newest directions of the run that is shown
  RoutineSlot myRotateCoro, myRunAnimCoro;
};
