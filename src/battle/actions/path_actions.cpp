#include "battle/actions/path_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/items.h"
#include "battle/objects/nav_object.h"
#include "battle/objects/object_effects.h"
#include "battle/terrain/nav_object_manager.h"
#include "model/weapon_entities.h"
#include "presentation/lighting.h"

namespace {

// Moves the character's move object, which his model follows. A model that has just been put into the scene is placed
// at once.
void StartFrom(MyCharacter& character, const Vector3& pos, bool restored) {
  if (restored)
    character.SetPosition(pos);
  else
    character.myMoveAgent->SetMoveStartPos(pos);
}

// Moves the character over the ground by `step`, until a wall stops him. His move agent does that, which BlockMovement
// would switch off; so a move that uses this leaves it on.
void MoveUntilWall(MyCharacter& character, const Vector3& step) {
  character.myMoveAgent->DoMove(step, /*onGround=*/true, /*allowSplit=*/true);
}

// Skill moves and pushes begin when their record comes, however late that is. They are therefore timed from then on,
// and not from the start that the record tells.
float RealSecondsSince(double time) { return static_cast<float>(FrameTime::realNow - time); }

}  // namespace

// ---- along tracks

void TrackMoveAction::StartImpl() {
  myCharacter->myMoveAgent->SetMoveEnable(false);
  myCharacter->myMoveAgent->SetRotation(myTrackEntity->Rot);
}

void TrackMoveAction::UpdateImpl() { myCharacter->SetPosition(PoseAt(*myTrackEntity, SecondsSinceStart()).pos); }
void TrackMoveAction::Release() {
  LandAtEnd(*myCharacter, EndPose());
  AllowMovement(myCharacter);
}

void AnimationMoveAction::StartImpl() {
  auto& record = *myActionEntity;
  // NavMove shoves a character over the ground; otherwise the object is set to each point of its path.
  if (!myCharacter) record.NavMove = false;
  // Only with NavMove the record tells where the path begins. Any other path leads to its target from where the object
  // stands now, also if the player has joined the match while the object was on its way.
  StartPos = record.NavMove ? record.StartPos : ObjectNode()->Position();
  PrePos = StartPos;
  if (record.NavMove)
    StartFrom(*myCharacter, StartPos, myRestored);
  else
    BlockMovement(myCharacter);  // Nothing happens for an object that is no character.
  myEffect = PlayEffect(record.EffectId);
}

void AnimationMoveAction::UpdateImpl() {
  auto& record = *myActionEntity;
  float time = SecondsSinceStart();
  PathPose pose = PoseAt(record, time, {StartPos});
  if (pose.over) {
    myEffect.End();
    if (!myEndStartTime) myEndStartTime = time;
    // The action stays for a moment after its way, as the record says.
    myShouldEnd = time - *myEndStartTime > record.EndEffectLength;
  }

  if (record.NavMove) {
    MoveUntilWall(*myCharacter, pose.pos - PrePos);
    PrePos = pose.pos;
  } else {
    myObject->SetPosition(pose.pos);
  }
  if (record.UseRot) myObject->SetRotation(pose.rot);
}

void AnimationMoveAction::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) {
  Guard([&] { UpdateImpl(); });  // takes the object as far as its way has led by now
  if (!myActionEntity->NavMove) AllowMovement(myCharacter);
}

void AnimationGlobalMoveAction::StartImpl() { BlockMovement(myCharacter); }
void AnimationGlobalMoveAction::UpdateImpl() {
  PathPose pose = PoseAt(*myActionEntity, SecondsSinceStart());
  Place(*myObject, pose.pos, pose.rot);
  myShouldEnd = pose.over;
}

void AnimationGlobalMoveAction::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) { AllowMovement(myCharacter); }

void SkillMoveAction::StartImpl() {
  auto& record = *mySkillActionEntity;
  myFrom = PoseOf(*ObjectNode());
  myPrePos = record.StartPos;
  if (myRestored) myFrom.pos = record.StartPos;  // The object has left that place before it was received.
  if (record.NavMove)
    StartFrom(*myCharacter, record.StartPos, myRestored);
  else
    myCharacter->myMoveAgent->SetMoveEnable(false);  // BlockMovement would also stop the caster's turn.
  StartTime = FrameTime::realNow - SecondsToSkip();
  myEffect = PlayEffect(record.EffectId);
}

// With NavMove the character is shoved over the ground, where walls stop him. Otherwise he is set to each point of his
// way.
void SkillMoveAction::UpdateImpl() {
  PathPose pose = PoseAt(*mySkillActionEntity, RealSecondsSince(StartTime), myFrom);
  if (mySkillActionEntity->NavMove) {
    MoveUntilWall(*myCharacter, pose.pos - myPrePos);
    myPrePos = pose.pos;
  } else {
    myCharacter->SetPosition(pose.pos);
  }
  myShouldEnd = pose.over;
}

void SkillMoveAction::Release() {
  LandAtEnd(*myCharacter, EndPose());
  if (!mySkillActionEntity->NavMove) AllowMovement(myCharacter);
}

void MoveToTargetAction::StartImpl() {
  myTarget = FindObject(myMoveActionEntity->TargetId);
  // Only the player's own character could walk off: the stick moves him before the server answers.
  if (IsMainCharacter(myCharacter)) BlockMovement(myCharacter);
  myEffect = TriggerManager::ExecuteTrigger(myMoveActionEntity->TriggerId, /*source=*/ObjectNode(),
                                            /*target=*/NodeOf(myTarget.get()));
}

// This action doesn't end by itself. If the target is gone, the object waits where it is until the server ends it.
void MoveToTargetAction::UpdateImpl() {
  if (!myTarget) return;
  PathPose pose = PoseAt(*myMoveActionEntity, SecondsSinceStart(), myTarget->node->Position());
  Place(*myObject, pose.pos, pose.rot);
}

void MoveToTargetAction::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) {
  if (IsMainCharacter(myCharacter)) AllowMovement(myCharacter);
}

// ---- drifts

// Puts the object to the start of its drift, and plays the record's effect. Without one the object's own is played.
void DriftingActionBase::Drift(const Vector3& start, int32_t effectId) {
  myObject->DoSetPosition(start);
  if (effectId >= 1)
    myEffect = PlayEffect(effectId);
  else
    myDriftingEffect = ObjectNode()->Get<DriftingEffect>();
  if (myDriftingEffect) myDriftingEffect->Play();
  BlockMovement(myCharacter);
}

void DriftingActionBase::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) { AllowMovement(myCharacter); }
void DriftingActionBase::Release() {
  if (myDriftingEffect) myDriftingEffect->EndPlay();
}

void DriftingAction::StartImpl() { Drift(myDriftEntity->StartPos, myDriftEntity->EffectID); }
void DriftingAction::UpdateImpl() {
  if (myDriftEntity->Speed > 0) myObject->DoSetPosition(PoseAt(*myDriftEntity, SecondsSinceStart()).pos);
}

void NavDriftingAction::StartImpl() {
  auto& record = *myDriftEntity;
  Drift(record.StartPos, record.EffectID);
  myNavObj = NavObjectManager::Instance()->GetNavObj();
  // The offset belongs to the way of the drift. What doesn't drift stays at StartPos.
  myNavObj->Reset(record.StartPos + record.PosOffset, record.NavMask);
  // The first step of a restored drift is as long as all that it has drifted before.
  myPreCalcTime = myRestored ? RecordStartTime() : TimeManager::GetTime();
}

void NavDriftingAction::UpdateImpl() {
  auto& record = *myDriftEntity;
  if (record.Speed <= 0 || !myNavObj) return;
  int64_t lastStep = std::exchange(myPreCalcTime, TimeManager::GetTime());
  float seconds = TimeManager::CalcTimeElapsed(lastStep);
  // An unseen object goes over the ground below, where walls stop it. What drifts follows it, and keeps its height.
  myNavObj->Move(record.Dir * (seconds * record.Speed));
  Vector3 pos = myNavObj->node->Position();
  myObject->DoSetPosition({pos.x, record.StartPos.y + record.PosOffset.y, pos.z});
}

void NavDriftingAction::Release() {
  DriftingActionBase::Release();
  if (auto pool = NavObjectManager::Instance(); pool && myNavObj) pool->ReturnNavObj(myNavObj);
}

// ---- pushed, pulled and dropped

// A character is shoved over the ground, where walls stop him. Other objects are set to each point of the way.
void KnockBackAction::StartImpl() {
  myPrePos = myKnockBackEntity->Pos;
  if (myCharacter) {
    StartFrom(*myCharacter, myPrePos, myRestored);
  } else {
    if (auto* weapon = dynamic_cast<Weapon*>(myObject.get())) weapon->OnTaken();  // from where it lay
    ObjectNode()->SetPosition(myPrePos);
  }
  myStartTime = FrameTime::realNow - SecondsToSkip();
  myShouldEnd = PoseAt(*myKnockBackEntity, 0).over;  // A push without a length is over at once.
  // The push may end before the next frame. The object must have gone its way by then.
  if (myRestored) UpdateImpl();
}

void KnockBackAction::UpdateImpl() {
  PathPose pose = PoseAt(*myKnockBackEntity, RealSecondsSince(myStartTime));
  if (myCharacter) {
    MoveUntilWall(*myCharacter, pose.pos - myPrePos);
    myPrePos = pose.pos;
  } else {
    ObjectNode()->SetPosition(pose.pos);
  }
  myShouldEnd = pose.over;
}

void KnockBackAction::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) {
  if (auto* weapon = dynamic_cast<Weapon*>(myObject.get())) weapon->OnTakenEnd();
}

void AdditionKnockBackAction::StartImpl() {
  KnockBackAction::StartImpl();
  myEffect = PlayEffect(myEntity.To<AdditionKnockBackActionEntity>().EffectId, SecondsSinceStart());
}

void FallAction::StartImpl() {
  // This moves only the model. SetPosition would also bring a character's move object, which looks for ground.
  myObject->DoSetPosition(myFallEntity->StartPos);
  BlockMovement(myCharacter);  // does nothing when a weapon or another thing falls
  if (myCharacter) myCharacter->myAnimationController->OnFall();
  // The camera stays above while the player's own character falls.
  if (auto camera = FollowCameraController::Instance(); camera && IsMainCharacter(myCharacter)) {
    camera->Pause = true;
    myPausedCamera = true;
  }
  if (auto* weapon = dynamic_cast<Weapon*>(myObject.get()))  // A weapon is turned as in a throw.
    myOwnRot = Quaternion::Euler(weapon->myWeaponEntity()->WeaponInfo()->ThrowInfo.Rotation);
  ForRenderers(DisableShadow);
}

void FallAction::UpdateImpl() {
  PathPose pose = PoseAt(*myFallEntity, SecondsSinceStart());
  Place(*myObject, pose.pos, pose.rot * myOwnRot);
}

void FallAction::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) {
  AllowMovement(myCharacter);
  if (myCharacter) myCharacter->myAnimationController->OnFallEnd();
  ForRenderers(EnableShadow);
}

void FallAction::Release() {
  if (auto camera = FollowCameraController::Instance(); camera && myPausedCamera) camera->Pause = false;
}

// Changes how a falling character or weapon is drawn. Other things stay as they are.
void FallAction::ForRenderers(void (*change)(Renderer&)) {
  if (!myCharacter && !dynamic_cast<Weapon*>(myObject.get())) return;
  for (auto& renderer : myObject->myRenderers)
    if (renderer) change(*renderer);
}

void FallAction::DisableShadow(Renderer& rnd) { rnd.shaderValues.SetColor("_ShadowColor", {0, 0, 0, 0}); }
void FallAction::EnableShadow(Renderer& rnd) {
  if (auto setting = GlobalShaderSetting::Instance()) rnd.shaderValues.SetColor("_ShadowColor", setting->ShadowColor);
}

static constexpr auto* kFlyingOnBelly = "gun";  // animation, and the animator's parameter that keeps it going

void LinearFlyAction::StartImpl() {
  auto& record = *myLinearFlyEntity;
  myDir = record.Rot * Vector3{0, 0, 1};
  myCharacter->SetPosition(record.Pos);
  myObject->SetRotation(PoseAt(record, SecondsToSkip()).rot);  // Only a restored flight has seconds to skip.
  if (!record.TrackAnim.empty()) {
    myHasTrack = bool(AnimationManager::GetAnimationData(record.TrackAnim));
    myCharacter->myAnimationController->CrossFade(kFlyingOnBelly, /*transitionDuration=*/0.15f, /*layer=*/0,
                                                  /*fastForwardTime=*/0);
    myCharacter->myAnimationController->SetParamBool(kFlyingOnBelly, true);
  }

  float flown = std::min(record.Speed * SecondsSinceStart(), record.Length);
  if (flown > 0) myCharacter->myMoveAgent->DoMove(myDir * flown, /*onGround=*/false, /*allowSplit=*/true);
  // A new flight has been moved ahead, too, as its record comes late. That isn't counted as a part of its length, so it
  // is seen for as long as if it had come in time.
  if (myRestored) myDist = flown;
}

// A flight with a recorded track follows that. Any other one leads straight on, while the character spins.
void LinearFlyAction::UpdateImpl() {
  auto& record = *myLinearFlyEntity;
  if (myHasTrack) {
    PathPose pose = PoseAt(record, SecondsSinceStart());
    myCharacter->SetPosition(pose.pos);
    myShouldEnd = pose.over;
    return;
  }

  auto& agent = *myCharacter->myMoveAgent;
  agent.SetRotation(ObjectNode()->Rotation() * Quaternion::Euler(0, FrameTime::delta * record.RotSpeed, 0));
  float left = record.Length - myDist;
  float step = std::min(record.Speed * FrameTime::delta, left);
  agent.DoMove(myDir * step, /*onGround=*/false, /*allowSplit=*/true);
  myDist += step;
  myShouldEnd = step >= left || record.Speed <= 0;
}

void LinearFlyAction::EndImpl(bool /*isBreak*/, BaseAction* /*nextAction*/) {
  myObject->SetRotation(myLinearFlyEntity->Rot);
  // The model may lag behind the move object, and gets nearer to it with each step. This step goes into the ground, so
  // that the move object itself stays where it is.
  myCharacter->myMoveAgent->DoMove({0, -2, 0}, /*onGround=*/false, /*allowSplit=*/false);
  myCharacter->myAnimationController->SetParamBool(kFlyingOnBelly, false);
}

// A transfer has put the character elsewhere, and his flight goes on from there.
void LinearFlyAction::UpdatePos(const Vector3&, const Ref<ActionEntity>& action) {
  auto& record = *myLinearFlyEntity;
  auto& next = action.To<LinearFlyActionEntity>();
  record.Length = next.Length;
  record.RelativeStartTime = next.RelativeStartTime;
  record.Pos = next.Pos;
  myDist = 0;  // It doesn't count how far he has flown since the transfer, which the next line makes up for.
  myCharacter->SetPosition(record.Pos + myDir * (SecondsSinceStart() * record.Speed));
}

void AttractedAction::StartImpl() {
  StatusAction::StartImpl();
  myStartPos = ObjectNode()->Position();
  // A character's model may lag behind his move object. The pull begins where he is seen.
  if (myCharacter) myCharacter->myMoveAgent->SetMoveStartPos(myStartPos);
  int32_t source = myAttractedActionEntity->SourceInfo.Id;
  myCenterObject = source > 0 ? FindObject(source) : myObject.get();  // Without a source the object stays in its place.
  myPreCalcTime = FrameTime::now;
  if (auto* weapon = dynamic_cast<Weapon*>(myObject.get())) {
    weapon->ResetNavMask();  // The weapon no longer closes the ground on which it lay.
    // While it waited to be taken, it may have been drawn in another size (WeaponSpawnTrigger).
    weapon->node->SetLocalScale(1);
  }
}

void AttractedAction::UpdateImpl() {
  StatusAction::UpdateImpl();
  if (!myCenterObject) return;
  Vector3 pos = ObjectNode()->Position();
  double lastStep = std::exchange(myPreCalcTime, FrameTime::now);
  Vector3 target = Pull(static_cast<float>(FrameTime::now - lastStep));
  if (myCharacter && !myAttractedEnd)  // On the way to the centre, walls stop a character.
    MoveUntilWall(*myCharacter, target - pos);
  else
    myObject->DoSetPosition(target);
}

// Where the pull has the object after that many seconds. Once it has reached the centre it stays there.
Vector3 AttractedAction::Pull(float seconds) {
  constexpr float kArrived = 0.05f;  // world units
  const Node& puller = *myCenterObject->node;
  Vector3 center = puller.Position();
  Vector3 pos = ObjectNode()->Position();
  // Items and accessories are drawn right into the centre, all others keep their height.
  if (!dynamic_cast<Item*>(myObject.get()) && !dynamic_cast<Accessory*>(myObject.get())) {
    center += puller.Rotation() * myAttractedActionEntity->CenterOffset;
    center.y = myStartPos.y;
  }

  Vector3 toCenter{center.x - pos.x, 0, center.z - pos.z};
  if (!myAttractedEnd && toCenter.Length() < kArrived) {
    myAttractedEnd = true;
    BlockMovement(myCharacter);
  }
  if (myAttractedEnd) return center;

  float speed = PullSpeed(*myAttractedActionEntity, toCenter.Length(), puller.LocalScale().x);
  return pos + toCenter.Normalized() * std::min(toCenter.Length(), speed * seconds);
}

void AttractedAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  AllowMovement(myCharacter);
  if (auto endPose = EndPose()) Place(*myObject, endPose->Pos, endPose->Rot);
}

void TransferAction::StartImpl() {
  auto& record = myEntity.To<TransferActionEntity>();
  bool moving = false;  // A move places the object itself.
  for (auto& running : List(myActionAgent->Actions())) {
    auto* move = running->As<IPositionAction>();
    if (!move) continue;
    moving = true;
    // The server tells how the moves that are running go on from the new place.
    auto newRecord = std::ranges::find_if(record.ActionList,
                                          [&](auto& sent) { return sent && sent->Cookie == running->myCookie(); });
    if (newRecord != record.ActionList.end()) move->UpdatePos(record.Pos, *newRecord);
  }
  // A restored action belongs to an object that was received in its new place.
  if (!moving && !myRestored) myObject->SetPosition(record.Pos);
}
