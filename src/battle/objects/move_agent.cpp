#include "battle/objects/move_agent.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/animation_controller.h"
#include "engine/navigation.h"
#include "engine/register_component.h"
#include "model/character_actions.h"
#include "model/formula.h"

REGISTER_COMPONENT(MoveAgent)

static constexpr Vector3 kUp{0, 1, 0};
static constexpr Vector3 kAhead{0, 0, 1};

// The match may open and close areas of the navigation mesh at any time.
void MoveAgent::Started() {
  if (auto& game = MeManager::MainGame()) game->OnNavMaskUpdated.Add(this, &MoveAgent::UpdateAreaMask);
  UpdateAreaMask();
  TryFixOnNav();
}

void MoveAgent::Destroyed() {
  if (auto& game = MeManager::MainGame()) game->OnNavMaskUpdated.RemoveAll(this);
  if (myMoveObj) myMoveObj->Destroy();
}

// ---- moves

float MoveAgent::GetSpeed() const { return Formula::Int2Float(myCharacter->myCharacterEntity()->GetSpeed()); }

// The character goes on from the velocity that he has. The part of it along `dir` is his speed at the start, and the
// rest carries him to the side for a while.
void MoveAgent::Move(const Vector3& startPos, const Vector3& dir, float dist, int64_t startTime, float turnSpeed) {
  Vector3 velocity = myMoving || mySliding ? CalcCurVector() : Vector3{};
  float along = Vector3::Dot(dir, velocity);
  Vector3 aside = velocity - dir * along;
  Move(startPos, dir, dist, GetSpeed(), myCharacter->GetBattleProp(PropType::Acceleration),
       myCharacter->GetBattleProp(PropType::Deceleration), along, aside.Length(), aside.Normalized(), startTime,
       turnSpeed);
}

// `startSpd` is the speed along `dir` at the start, which `acc` brings to `speed`. `nSpd` along `nDir` is what is left
// of an earlier move to the side, and `dec` slows it down. `acc` and `dec` are in fixed point. The request to the
// server needs them so, hence myAcc and myDec; the steps are reckoned with myAcceleration and myDeceleration.
void MoveAgent::Move(const Vector3& startPos, const Vector3& dir, float dist, float speed, int32_t acc, int32_t dec,
                     float startSpd, float nSpd, const Vector3& nDir, int64_t startTime, float turnSpeed) {
  SetMoveStartPos(startPos);  // The move object begins there. TryFixPos does the same for the character.
  TryFixOnNav();              // in case that there is no ground near `startPos`
  myAcc = acc;
  myDec = dec;
  myAcceleration = Formula::Int2Float(acc);
  myDeceleration = Formula::Int2Float(dec);
  myMoving = true;
  mySliding = false;
  myStartSpd = startSpd;
  myStartNSpd = nSpd;
  myStartNDir = nDir;
  StartClock(FrameTime::realNow - TimeManager::CalcTimeElapsed(startTime));
  myPreferDir = dir;
  myPreferSpd = speed;
  myMoveDist = dist;
  if (CanTurn()) Turn(dir, turnSpeed);
  // If Turn has begun the run already, the riders of a mount hear of it by this second call.
  SetRunAnim(myPreferDir, myTurnDir, speed);
  TryFixPos(startPos);  // after TryFixOnNav, which may have moved the character
  myWayDone = {};       // No step has been made yet.
}

// The move began at this second of the real-time clock.
void MoveAgent::StartClock(double startTime) {
  myMoveStartTime = startTime;
  myMoveAdditiveTime = -1;  // CalcMoveTime sets it with the first step.
}

// Seconds since the move's start. If less than a frame has passed at the first step, the rest of it is added to this
// and all later times, so that the move is seen at once and goes on evenly.
float MoveAgent::CalcMoveTime() {
  double elapsed = FrameTime::realNow - myMoveStartTime;
  if (myMoveAdditiveTime < 0) myMoveAdditiveTime = std::max(0.0, FrameTime::delta - elapsed);
  return static_cast<float>(elapsed + myMoveAdditiveTime);
}

// The present velocity, in world units a second. Without an acceleration the full speed is there at once, and without a
// deceleration nothing is left of the motion before. A character who was faster than he now wants to be counts as
// slowed down at once, though CalcPos slows him down by and by.
Vector3 MoveAgent::CalcCurVector() {
  float time = CalcMoveTime();
  float aside = myDeceleration <= 0 ? 0 : std::max(0.f, myStartNSpd - time * myDeceleration);
  float along = myAcceleration <= 0 ? myPreferSpd : std::min(myPreferSpd, time * myAcceleration + myStartSpd);
  return myPreferDir * along + myStartNDir * aside;
}

// How far the move has brought the character by now: `pos` is the way from its start, and `moveDist` the part of it
// that led along the move's own direction. True when he has come to rest. With an acceleration he may come a little
// farther than `maxDist`; EachFrame then ends the move.
bool MoveAgent::CalcPos(float maxDist, Vector3& pos, float& moveDist) {
  float time = CalcMoveTime();
  if (myAcceleration <= 0) {
    moveDist = std::min(maxDist, time * myPreferSpd);
  } else {
    float change = myPreferSpd > myStartSpd ? myAcceleration : -myAcceleration;
    float changeTime = std::min(time, (myPreferSpd - myStartSpd) / change);  // seconds until the speed is reached
    moveDist = (myStartSpd + 0.5f * change * changeTime) * changeTime + myPreferSpd * (time - changeTime);
  }
  pos = myPreferDir * moveDist;

  // To that comes the way to the side, on which the motion before this move dies down.
  if (myDeceleration <= 0) return myPreferSpd <= 0;
  float untilRest = myStartNSpd / myDeceleration;  // seconds
  float brakeTime = std::min(time, untilRest);
  pos += myStartNDir * ((myStartNSpd - 0.5f * myDeceleration * brakeTime) * brakeTime);
  return myPreferSpd <= 0 && untilRest <= time;
}

void MoveAgent::EachFrame() {
  if (!myMoving && !mySliding) return;
  Vector3 fromStart;
  float moved = 0;
  bool atRest = CalcPos(myMoveDist, fromStart, moved);
  Vector3 step = fromStart - myWayDone;
  myWayDone = fromStart;
  DoMove(step, /*onGround=*/true, /*allowSplit=*/true);
  constexpr float kArrived = 0.01f;  // world units before the end of the way
  // Only the player's own character slides on by himself. The server tells when others do.
  if (myMoving && myMoveDist - moved <= kArrived)
    Stop(node->Position(), /*allowSlide=*/myCharacter == MeManager::MainMoveCharacter());
  if (atRest) mySliding = false;  // A walk is never at rest. It ends above, by its distance.
}

// The character stops where he is. `pos` isn't read, as all callers give just that place.
void MoveAgent::Stop(const Vector3& pos, bool allowSlide) {
  if (!myMoving) return;
  myMoving = false;
  if (allowSlide) Slide();
  StopRunAnim();
  // This ends the turn to the walk's direction, but not that of a Turn action. `myTurning` stays set:
  // GetCharacterRotation still has to tell where he was turning, if his turns count as done at once.
  if (CanTurn()) myRotateCoro.Stop();
  OnStop(myCharacter.get());
}

// The character slides on with the velocity that he has.
void MoveAgent::Slide() {
  mySlideDec = myCharacter->GetBattleProp(PropType::Deceleration);
  Slide(node->Position(), CalcCurVector(), mySlideDec);
}

// Slides on from `startPos` with the velocity `vec`, which `Dec` (in fixed point) brings to rest. That is a move
// without a direction of its own, which has only what is left of the one before.
void MoveAgent::Slide(const Vector3& startPos, const Vector3& vec, int32_t Dec) {
  Stop(startPos, /*allowSlide=*/false);  // ends a walk; nothing happens if Stop itself has called this
  myDeceleration = Formula::Int2Float(Dec);
  mySliding = true;
  myStartNSpd = vec.Length();
  myStartNDir = vec.Normalized();
  myStartSpd = 0;
  myPreferSpd = 0;
  myPreferDir = {};
  myWayDone = {};
  TryFixPos(startPos);
  StartClock(FrameTime::realNow);
}

// The slide has ended at `pos`.
void MoveAgent::EndSlide(const Vector3& pos) {
  mySliding = false;
  TryFixPos(pos);
}

// Moves the move object by a step, and lets the model follow it. A long step is split, so that none leads through a
// wall.
void MoveAgent::DoMove(Vector3 dir, bool onGround, bool allowSplit) {
  constexpr float kLongStep = 2;        // world units
  constexpr float kLongestStep = 1000;  // farther than any map reaches
  float length = dir.Length();
  if (!std::isfinite(length) || (myNavAgent && !myNavAgent->IsEnabled())) return;

  if (length > kLongStep && allowSplit) {
    float piece = mySplitMoveDist > 0 ? mySplitMoveDist : kLongStep;
    for (float left = std::min(length, kLongestStep); left > 0; left -= piece)
      DoMove(dir * (std::min(left, piece) / length), onGround, /*allowSplit=*/false);
    return;
  }

  if (onGround) dir.y = 0;
  Vector3 before = GetMoveCurrentPos();
  if (myNavAgent) myNavAgent->Move(dir);
  Vector3 target = GetMoveCurrentPos();
  Vector3 alongside = node->Position() + (target - before);
  Vector3 gap = target - alongside;

  // If the model is away from the move object, it gets nearer by a part of each step.
  float reach = length * myFixFactor;
  myCharacter->DoSetPosition(gap.Length() > reach ? alongside + gap.Normalized() * reach : target);
}

// ---- the move object

// The move object walks on the navigation mesh in the character's place, and his model follows it.
void MoveAgent::InstanceMoveObj() {
  if (!myMoveEnable || !myMoveObjPrefab) return;
  if (myMoveObj) myMoveObj->Destroy();
  myMoveObj = myMoveObjPrefab->Copy();
  myMoveObj->SetRotation(node->Rotation());
  myNavAgent = myMoveObj->Get<NavAgent>();
  UpdateAreaMask();
  SetMoveStartPos(node->Position());
}

void MoveAgent::UpdateAreaMask() {
  auto& game = MeManager::MainGame();
  if (game && myNavAgent) myNavAgent->areaMask = ~(game->NavMask() | kNeverWalkedArea);
}

// Puts the move object there, or to the nearest ground.
void MoveAgent::SetMoveStartPos(const Vector3& pos) {
  if (!myNavAgent || !MathUtils::IsValid(pos)) return;
  myNavAgent->SetEnabled(false);  // When it is enabled again, it goes to the nearest ground.
  myMoveObj->SetPosition(pos);
  myNavAgent->SetEnabled(true);
}

Vector3 MoveAgent::GetMoveCurrentPos() const { return (myMoveObj ? myMoveObj.get() : node)->Position(); }
float MoveAgent::GetMoveRadius() const { return myNavAgent ? myNavAgent->radius : 0.15f; }
float MoveAgent::GetMoveHeight() const { return myNavAgent ? myNavAgent->height : 1; }

// Sets the character to `startPos` if he is far from it. A small gap stays, as a jump would be seen.
void MoveAgent::TryFixPos(const Vector3& startPos) {
  if (Vector3::Distance(node->Position(), startPos) > myImmediaFixDist) myCharacter->SetPosition(startPos);
}

static std::optional<Vector3> NearestGround(Vector3 to, const Weak<NavAgent>& agent) {
  auto mesh = NavMesh::Current();
  return mesh ? mesh->Nearest(to, agent ? agent->areaMask : NavMesh::kAllAreas) : std::nullopt;
}

// Puts the character to the nearest ground on which he can stand.
void MoveAgent::FixOnNav() {
  if (auto ground = NearestGround(node->Position(), myNavAgent)) myCharacter->SetPosition(*ground);
}

// If the move object has left the ground, the model is put back on it. The move object looks for the ground itself when
// it is enabled again.
void MoveAgent::TryFixOnNav() {
  if (!myNavAgent || !myNavAgent->IsActive() || myNavAgent->IsOnNavMesh()) return;
  myNavAgent->SetEnabled(false);
  if (auto ground = NearestGround(node->Position(), myNavAgent)) node->SetPosition(*ground);
  myNavAgent->SetEnabled(true);
}

// While this is off, moves go on in time but don't move the character: something else places him. On a hidden node
// nothing changes, as DelayReEnableNav couldn't run there.
void MoveAgent::SetMoveEnable(bool enable) {
  if (!node->IsActive()) return;
  myMoveEnable = enable;
  if (!myNavAgent) return;
  myNavAgent->SetEnabled(enable);
  if (!enable || myNavAgent->IsOnNavMesh()) return;
  Run(DelayReEnableNav());  // once more with the next frame, as callers may still place the character
  TryFixOnNav();
}

// Brings the move object to the nearest ground with the next frame.
Routine MoveAgent::DelayReEnableNav() {
  co_await NextFrame();
  if (myNavAgent && myNavAgent->IsEnabled()) SetMoveStartPos(GetMoveCurrentPos());
}

// ---- where the character faces

float MoveAgent::GetTurnSpeed() const { return static_cast<float>(myCharacter->GetBattleProp(PropType::TurnSpeed)); }
// Who turns by 1000 degrees a second and more counts as turned at once.
bool MoveAgent::IsImmediateTurn() const { return GetTurnSpeed() >= 1000; }

// The rotation that goes with the player's commands. A quick turn counts as done.
Quaternion MoveAgent::GetCharacterRotation() const {
  return myTurning && IsImmediateTurn() ? myTargetRotation : node->Rotation();
}

// Whether the character may face the way that he walks. A Turn action says itself where he faces, and a rider faces the
// way of his mount.
bool MoveAgent::CanTurn() const {
  auto& actions = *myCharacter->myActionAgent;
  return !actions.IsCurrentActionType(MyActionType::Turn) && actions.CanDoAction(MyActionType::Turn) &&
         !actions.IsCurrentActionType(MyActionType::Ride) && !myCharacter->HasFixedRotation();
}

// With a `turnSpeed` of 0 or less the character turns as fast as his properties say.
void MoveAgent::Turn(const Vector3& dir, float turnSpeed) {
  StopTurn();
  myTurnDir = dir;
  if (myMoving) SetRunAnim(myPreferDir, dir, myPreferSpd);
  Vector3 flat{dir.x, 0, dir.z};
  if (!flat.IsFinite() || flat.LengthSquared() < 0.001f) return;
  if (turnSpeed <= 0) turnSpeed = GetTurnSpeed();
  constexpr float kAtOnce = 3000;  // degrees a second; a turn of that speed isn't worth showing
  if (turnSpeed > kAtOnce) return SetRotation(Quaternion::LookRotation(flat.Normalized()));
  Run(myRotateCoro, DoTurn(flat.Normalized(), turnSpeed));
}

// Turns frame by frame until the character faces `dir`.
Routine MoveAgent::DoTurn(Vector3 dir, float turnSpeed) {
  if (turnSpeed <= 0) turnSpeed = 1;  // Without a speed the turn would never end.
  myPreRotation = node->Rotation();
  myTargetRotation = Quaternion::LookRotation(dir);
  float angle = Quaternion::Angle(myPreRotation, myTargetRotation);
  myTurning = angle >= 0.01f;

  // He turns the shorter way round. Half a turn has none, so it always goes to the left.
  float toTheLeft = Vector3::Cross(myTargetRotation * kAhead, myPreRotation * kAhead).y;
  bool isHalfTurn = std::abs(toTheLeft) < 0.00001f && angle >= 175;
  float sign = isHalfTurn || toTheLeft >= 0.00001f ? -1 : 1;

  // The server tells the turns of other characters only now and then. They turn smoothly, as jumps would look like
  // jerks.
  constexpr float kShortestTurn = 0.15f;  // seconds
  if (myCharacter != MeManager::MainControlCharacter()) turnSpeed = std::min(turnSpeed, angle / kShortestTurn);

  for (float elapsed = 0; myTurning; co_await NextFrame()) {
    elapsed += FrameTime::delta;
    float turned = std::min(elapsed * turnSpeed, angle);
    myCharacter->SetRotation(Quaternion::AngleAxis(sign * turned, kUp) * myPreRotation);
    if (turned >= angle) break;
  }
  myTurning = false;
}

void MoveAgent::StopTurn() {
  myRotateCoro.Stop();
  myTurning = false;
}

void MoveAgent::SetRotation(const Quaternion& quat) {
  StopTurn();
  myCharacter->SetRotation(quat);
}

// After a turn of its own a walking character faces his way again. One who stands stays as he is.
void MoveAgent::ResetRotation() {
  if (myMoving && CanTurn()) Turn(myPreferDir, /*turnSpeed=*/-1);
}

// Rotates the character by `angle` degrees. With an angle of 0 or less he goes round until he is stopped.
void MoveAgent::Rotate(float angle, float turnSpeed, RotateDirection direction) {
  StopTurn();
  Run(myRotateCoro, DoRotate(angle, turnSpeed > 0 ? turnSpeed : GetTurnSpeed(), direction));
}

// Turns on from frame to frame until UpdateRotate says that it is done. `turnSpeed` is in degrees a second.
Routine MoveAgent::DoRotate(float angle, float turnSpeed, RotateDirection direction) {
  myTurning = true;
  myLastAngle = 0;
  myPreRotation = node->Rotation();
  myLastRotateTime = FrameTime::now;
  myCurRotateSpd = turnSpeed > 0 ? turnSpeed : 1;  // Without a speed the turn would never end.
  while (!UpdateRotate(angle, direction)) co_await NextFrame();
  myTurning = false;
}

// Rotates the character on by the time since the last call. True once he has turned by `angle`, which he never has if
// that is 0 or less.
bool MoveAgent::UpdateRotate(float angle, RotateDirection direction) {
  double lastTime = std::exchange(myLastRotateTime, FrameTime::now);
  auto passed = static_cast<float>(FrameTime::now - lastTime);
  auto sign = static_cast<float>(direction);  // 1: clockwise, -1: the other way round
  myLastAngle += sign * passed * myCurRotateSpd;
  bool reached = angle > 0 && angle <= std::abs(myLastAngle);
  float turned = reached ? std::copysign(angle, myLastAngle) : myLastAngle;
  myCharacter->SetRotation(Quaternion::AngleAxis(turned, kUp) * myPreRotation);
  return reached;
}

// Changes the speed of a rotation that runs. `angle` is still that of the whole rotation.
void MoveAgent::ChangeRotateSpeed(float angle, float turnSpeed, RotateDirection direction) {
  UpdateRotate(angle, direction);  // The time until now still counts with the old speed.
  myCurRotateSpd = turnSpeed;
}

// ---- how the run is animated

// Small changes of the speed are blended, others are shown at once. `myPreRunAnimSpd` is the speed at which the
// character is seen to run now, and 0 while he stands.
void MoveAgent::SetRunAnim(const Vector3& moveDir, const Vector3& faceDir, float spd) {
  if (myPreRunAnimSpd == 0 || std::abs(myPreRunAnimSpd - spd) > 0.1f) return ShowRun(moveDir, faceDir, spd);
  myRunMoveDir = moveDir;
  myRunFaceDir = faceDir;
  // A speed that is being blended in already isn't begun again. That blend goes on with the new directions.
  if (std::abs(spd - myTargetRunAnimSpd) > 0.00001f)
    Run(myRunAnimCoro, DoSetRunAnim(myPreRunAnimSpd, spd, /*time=*/0.5f));
  // The riders of a mount follow it. They learn of a new run, too: with each Move this is called twice, first by Turn.
  OnSetRunAnim(moveDir, faceDir, spd);
}

// Shows a run at this speed at once. If another speed was being blended in, that ends.
void MoveAgent::ShowRun(const Vector3& moveDir, const Vector3& faceDir, float spd) {
  myRunAnimCoro.Stop();
  myTargetRunAnimSpd = 0;
  myCharacter->myAnimationController->OnRun(moveDir, faceDir, spd);
  myPreRunAnimSpd = spd;
}

// Lets the run that is seen go over from one speed to another within `time` seconds.
Routine MoveAgent::DoSetRunAnim(float startSpd, float spd, float time) {
  myTargetRunAnimSpd = spd;
  for (float elapsed = 0; elapsed < time; co_await NextFrame()) {
    elapsed += FrameTime::delta;
    myPreRunAnimSpd = std::lerp(startSpd, spd, std::min(elapsed / time, 1.f));
    myCharacter->myAnimationController->OnRun(myRunMoveDir, myRunFaceDir, myPreRunAnimSpd);
  }
  myTargetRunAnimSpd = 0;
}

void MoveAgent::ForceSetRunAnim(const Vector3& dir) { ShowRun(dir, dir, GetSpeed()); }

// Shows the character standing.
void MoveAgent::StopRunAnim() {
  myRunAnimCoro.Stop();
  myPreRunAnimSpd = 0;
  myTargetRunAnimSpd = 0;
  myCharacter->myAnimationController->OnStop();
  OnStopRunAnim();
}

// Shows the run again after an effect has shown something else.
void MoveAgent::RestoreMove() {
  if (myMoving) SetRunAnim(myPreferDir, myTurnDir, myPreferSpd);
}
