#include "battle/objects/moving_objects.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/entity_holders.h"
#include "engine/register_component.h"
#include "model/track.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<PatrolSkillObject, BallObject, Bubble, PlaneObject, ArrowObj, Huoqiu>();

// DoStart is called once an object has its entity, the record in the match, and DoRemove when that leaves the match.

// ---- patrols

// When the present run began on the server, by the frame clock.
double PatrolSkillObject::ServerStartTime() const {
  return FrameTime::now - TimeManager::CalcTimeElapsed(myPatrolEntity()->StartTime());
}

// The patrol goes on from where it is by the server's start time. Even if it rushes just now, it shows the effect of
// its usual walk until the server's next Move.
void PatrolSkillObject::DoStart() {
  MyGameObject::DoStart();
  myStartTime = ServerStartTime();
  myTrack = AnimationManager::GetAnimationData(myPatrolEntity()->PatrolSkillInfo()->AnimationTrackName);
  myMoveTrigger = PlayOnSelf(myMoveTriggerPrefab);
}

void PatrolSkillObject::EachFrame() {
  // The patrol moves by game time, which may run slower than the server's. A difference of so many seconds is left
  // alone, so that the motion stays smooth.
  constexpr double kDrift = 0.2;
  auto entity = myPatrolEntity();
  if (!myTrack || myTrack->GetTotalTime() <= 0 || entity->Paused) return;
  if (double start = ServerStartTime(); std::abs(start - myStartTime) > kDrift) myStartTime = start;

  auto info = entity->PatrolSkillInfo();
  double total = myTrack->GetTotalTime();
  double timeOnTrack =
      entity->StartTrackTime + (entity->Rush ? info->RushSpeed : info->Speed) * (FrameTime::now - myStartTime);

  // A patrol of the type Pingpong goes back on every second round.
  bool turned = info->LoopType == PartolType::Pingpong && std::fmod(timeOnTrack / total, 2) >= 1;
  double time = std::fmod(timeOnTrack, total);
  bool forward = entity->StartForward != turned;
  PlaceOnTrack(*myTrack, forward ? time : total - time);
}

// The server starts a new run: from which point of the track, which way, and whether it rushes at somebody.
void PatrolSkillObject::Move(int32_t relativeStartTime, float trackTime, bool forward, bool rush) {
  auto entity = myPatrolEntity();
  entity->Die = false;
  entity->Paused = false;
  entity->RelativeStartTime = relativeStartTime;
  entity->StartTrackTime = trackTime;
  entity->StartForward = forward;
  entity->Rush = rush;
  myStartTime = ServerStartTime();
  for (auto* effect : {&myDieTrigger, &myMoveTrigger, &myRushTrigger}) effect->End();
  if (rush)
    myRushTrigger = PlayOnSelf(myRushTriggerPrefab);
  else
    myMoveTrigger = PlayOnSelf(myMoveTriggerPrefab);
}

// The patrol stands still until the server's next Move. Only its rush has an effect that ends with that.
void PatrolSkillObject::Stop() {
  myPatrolEntity()->Paused = true;
  myRushTrigger.End();
}

// The patrol shows that it is dead. It still moves on, until the server stops it.
void PatrolSkillObject::Die() {
  myPatrolEntity()->Die = true;
  myDieTrigger = PlayOnSelf(myDieTriggerPrefab);
}

void PatrolSkillObject::HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) {
  PlayOnSelf(myDamageTriggerPrefab);
}

// ---- balls that roll along a track

const PropMap& BallObject::GetBattlePropDict() const { return myBallEntity()->BallInfo()->BattlePropDict; }

void BallObject::DoStart() {
  MyGameObject::DoStart();
  auto entity = myBallEntity();
  myTrack = AnimationManager::GetAnimationData(entity->BallInfo()->TrackName);
  // The ball may have begun to roll before the player came.
  if (entity->Moving) StartRoll(entity->Dir, entity->StartPos, entity->RelativeStartTime, entity->Length);
}

// The ball's track tells where it rolls. So only the start time counts.
void BallObject::StartRoll(const Vector3& dir, const Vector3& startPos, int32_t relativeStartTime, float length) {
  if (myTrack) Run(myRoll, Roll(myEntity->Game()->ToAbsoluteTime(relativeStartTime)));
}

// Plays the track from the server's start time on, until its end.
Routine BallObject::Roll(int64_t startTime) {
  for (float speed = myBallEntity()->BallInfo()->AnimSpeed;; co_await NextFrame()) {
    float time = TimeManager::CalcTimeElapsed(startTime) * speed;
    if (time >= myTrack->GetTotalTime()) break;
    PlaceOnTrack(*myTrack, time);
  }
}

// ---- bubbles

void Bubble::DoStart() {
  ActionObject::DoStart();
  SetScale(myBubbleEntity()->Scale);
}

void Bubble::SetVisible(bool shown, int32_t reason) {
  if (!VisibleFlag::SetShown(myHidingReasons, shown, reason)) return;  // It is seen or hidden as before.
  ShowRenderers(Visible());
  FireVisibleUpdated();
}

void Bubble::DoFloatAnimation() {
  if (myAnimator) myAnimator->Play("float");
}

void Bubble::DoRemove(bool immediate) {
  // What falls off the map vanishes without an effect.
  if (!myActionAgent->IsCurrentActionType(MyActionType::Fall)) PlayOnSelf(DestroyEffectPrefab);
  myActionAgent->OnRemove();
  ActionObject::DoRemove(immediate);
}

// ---- planes, arrows and fireballs

// The plane may have taken off before the player came.
void PlaneObject::DoStart() {
  MyGameObject::DoStart();
  auto entity = myPlaneEntity();
  myStartTime = FrameTime::realNow - TimeManager::CalcTimeElapsed(entity->StartTime());
  myDir = (entity->EndPos - entity->StartPos).Normalized();
}

void PlaneObject::EachFrame() {
  if (HasStart()) UpdatePos();
}

// The plane flies straight on at its speed until the server removes it. Who is aboard follows by the event.
void PlaneObject::UpdatePos() {
  auto entity = myPlaneEntity();
  auto flown = static_cast<float>(FrameTime::realNow - myStartTime) * entity->PlaneInfo()->Speed;
  SetPosition(entity->StartPos + myDir * flown);
  OnPosUpdated(this);
}

void ArrowObj::DoStart() {
  ActionObject::DoStart();
  myActionAgent->OnActionStart.Add(this, &ArrowObj::MyActionAgent_OnActionStart);
}

// An arrow that sticks in somebody no longer draws a trail.
void ArrowObj::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  if (myTrail && action.myType() == MyActionType::ItemHook) myTrail->SetActive(false);
}

void ArrowObj::DoRemove(bool immediate) {
  myActionAgent->OnActionStart.RemoveAll(this);
  myActionAgent->OnRemove();
  ActionObject::DoRemove(immediate);
}

void Huoqiu::DoRemove(bool immediate) {
  myActionAgent->OnRemove();
  ActionObject::DoRemove(immediate);
}
