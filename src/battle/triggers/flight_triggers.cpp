// Kinds that let an effect fly, rain down or stretch between two places. Those that place the effect's own node call
// FirePositionSet when it has its first place: the effect's other triggers may have waited for that.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does.

#include <numbers>

#include "battle/match/utils.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/my_game_object.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_kit.h"
#include "battle_ui/mini_map/mini_map_managers.h"
#include "core/random_utils.h"
#include "engine/navigation.h"
#include "model/moving_entities.h"
#include "protocol/const.h"

namespace {

constexpr float kTiny = 0.00001f;
constexpr Vector3 kUp{0, 1, 0}, kOne{1, 1, 1};

Pose PoseOnBone(const BaseTrigger& trigger, bool onSource, std::string_view bone) {
  return TriggerHelper::GetTransform(trigger, TriggerHelper::GetParentObj(trigger, onSource, bone), bone);
}

// `to`, or the point on the way there at which the walkable ground ends.
Vector3 UpToWall(Vector3 from, Vector3 to) {
  auto mesh = NavMesh::Current();
  auto hit = mesh ? mesh->Raycast(from, to) : NavMesh::Hit();
  if (!hit.blocked) return to;
  // The hit lies on the ground. The result lies on the line, above the hit.
  auto flat = [&](Vector3 point) { return ((point - from) * Vector3{1, 0, 1}).Length(); };
  return Vector3::Lerp(from, to, flat(hit.position) / std::max(kTiny, flat(to)));
}

void EndAfter(BaseTrigger& trigger, float stayTime) {
  if (stayTime <= 0) return trigger.EndAndDestroy();
  trigger.After(stayTime, [&trigger] { trigger.EndAndDestroy(); });
}

// A track is a recorded path, with a pose for each moment. It begins at `origin` in the scene.
struct PlacedTrack {
  Ptr<const AnimationData> track;
  Pose origin;
  float endTime = 0;  // seconds; 0 or less: without end
  bool loop = false;

  // `duration` in seconds; 0: as long as the track, below 0: without end. False if there is no such track.
  bool Load(std::string_view name, float duration, bool loops) {
    track = AnimationManager::GetAnimationData(name);
    if (!track) LogUtils::Error("there is no track \"{}\"", name);
    endTime = duration == 0 && track ? track->GetTotalTime() : duration;
    loop = loops;
    return bool(track);
  }
  float TimeOnTrack(float time) const {
    return loop && track->GetTotalTime() > 0 ? std::fmod(time, track->GetTotalTime()) : time;
  }
  bool IsOver(float time) const { return endTime > 0 && time >= endTime; }
};

}  // namespace

// ---- straight flights

// Flies from a bone of the source to one of the target, or so many world units ahead.
struct TrackTrigger : PositionTrigger {
  bool myUseCurrentPos = false, myCrossWall = false;
  Text myStartBone, myEndBone;
  Vector3 myStartOffset, myEndOffset;
  bool myFollowTarget = true;
  // Above 0: the effect flies so many world units in its first direction, unless it follows its target.
  float myFixMoveDist = 0;
  float myFixTrackTime = -1;  // above 0: seconds of the whole flight, in place of the speed
  float mySpeed = 0, myStartDelay = 0, myStayTime = 0, myAccelerate = 0, myScale = 1;
  Weak<Node> myTrackEndTrigger;
  bool myUseGunDistanceScale = true, myUseSkillScale = false, myUseGunSpeedScale = true, myStopIfFadeout = false;
  bool myCharacterTurnImmediate = true;
  struct {
    float elapsed = 0, speed = 0, moved = 0;
    Vector3 endPos, dir;
    Vector3 addedOffset;  // the parameter "addition_offset"; others may share it, and change it for the next effect
    bool over = false;
  } run;
  void OnTriggerFastForward(float time) override { run.elapsed += time; }
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerFadeout(float) override;
  void UpdatePos(Vector3 pos) override;
  bool IsFixMoveDist() const { return myFixMoveDist > 0 && !myFollowTarget; }
  void UpdateTargetPos();
  void Step(float delta);
  void DoEndTrack();
  TRIGGER(TrackTrigger, PositionTrigger, myUseCurrentPos, myCrossWall, myStartBone, myStartOffset, myEndBone,
          myEndOffset, myFollowTarget, myFixMoveDist, myFixTrackTime, mySpeed, myStartDelay, myStayTime,
          myUseGunDistanceScale, myUseSkillScale, myUseGunSpeedScale, myStopIfFadeout, myAccelerate, myScale,
          myCharacterTurnImmediate, Optional, myTrackEndTrigger)
};
REGISTER_COMPONENT(TrackTrigger)

void TrackTrigger::OnTriggerStart() {
  // A character who is just turning quickly looks in his new direction at once, so that the effect leaves from there.
  if (auto character = mySourceCharacter(); character && myCharacterTurnImmediate)
    character->myMoveAgent->SetRotation(character->myMoveAgent->GetCharacterRotation());

  run.addedOffset = Param<Vector3>("addition_offset").value_or(Vector3());
  if (!myUseCurrentPos) {
    Pose start = PoseOnBone(*this, /*onSource=*/true, myStartBone);
    node->SetPosition(start.pos + start.rot * (myStartOffset + run.addedOffset));
    node->SetLocalScale(1);
  }

  UpdateTargetPos();
  Vector3 toEnd = run.endPos - node->Position();
  run.dir = toEnd.Normalized();
  node->SetRotation(Quaternion::LookRotation(toEnd));

  run.speed = myFixTrackTime > kTiny ? toEnd.Length() / myFixTrackTime : mySpeed;
  if (auto gun = TriggerKit::ParentGunSkill(*this); gun && myUseGunSpeedScale) run.speed *= gun->GunFlySpeedScale;
  // The effect has started too late: it flies the way that it would have made by now.
  if (float late = run.elapsed * SpeedScale() - myStartDelay; late > 0) Step(late);
  FirePositionSet();
}

// Finds the end of the flight: at the target's bone, farther away for some guns, but before the next wall.
void TrackTrigger::UpdateTargetPos() {
  Pose end = PoseOnBone(*this, /*onSource=*/false, myEndBone);
  Vector3 offset = myEndOffset + run.addedOffset;
  Vector3 from = node->Position();
  if (myUseSkillScale && ParentSkillEntity()) offset = offset * ParentSkillEntity()->Scale;

  run.endPos = end.pos + end.rot * offset;
  if (auto gun = TriggerKit::ParentGunSkill(*this); gun && myUseGunDistanceScale)
    run.endPos = from + (run.endPos - from) * gun->GunDistanceScale;
  if (!myCrossWall) run.endPos = UpToWall(from, run.endPos);
}

void TrackTrigger::EachFrame() {
  if (run.over) return;
  run.elapsed += DeltaTime();
  Step(DeltaTime());
}

// Flies on for `delta` seconds.
void TrackTrigger::Step(float delta) {
  if (run.elapsed < myStartDelay) return;
  float step = (run.speed + run.elapsed * myAccelerate) * delta;  // It gains speed during its delay, too.
  if (IsFixMoveDist()) {  // The flight has a length of its own, in its first direction.
    node->SetPosition(node->Position() + run.dir * step);
    run.moved += step;
    if (run.moved > myFixMoveDist) DoEndTrack();
    return;
  }

  if (myFollowTarget && myTarget()) UpdateTargetPos();
  Vector3 toEnd = run.endPos - node->Position();
  if (step >= toEnd.Length()) {
    node->SetPosition(run.endPos);
    return DoEndTrack();
  }
  node->SetPosition(node->Position() + toEnd.Normalized() * step);
  node->SetRotation(Quaternion::LookRotation(toEnd));
  // The effect is as large as its skill. (myUseSkillScale is only about myEndOffset.) One that flies a length of its
  // own has returned above, and keeps the size with which it has started.
  if (auto skill = ParentSkillEntity()) node->SetLocalScale(skill->Scale * myScale);
}

// The flight is over. The effect stays there for myStayTime seconds.
void TrackTrigger::DoEndTrack() {
  if (run.over) return;
  run.over = true;
  if (myTrackEndTrigger) StartChild(myTrackEndTrigger, this, TriggerParams::Of({{"hit_pos", run.endPos}}));
  EndAfter(*this, myStayTime);
}

void TrackTrigger::OnTriggerFadeout(float) {
  if (myStopIfFadeout) DoEndTrack();
}

// The bullet has been moved (SkillScenario::MoveBulletEffects), and its end moves with it.
void TrackTrigger::UpdatePos(Vector3 pos) {
  run.endPos += pos - node->Position();
  node->SetPosition(pos);
}

// ---- flights along a recorded track, by the servers' clock

// Lays the track from a bone of the source to another one, also of the target, and flies along it.
struct TrackAnimationTrigger : PositionTrigger {
  Text myBoneName, myTargetBoneName, myAnimationName;
  Vector3 myOffset, myTargetOffset;
  bool myTargetOnTriggerTarget = false;
  float myStandardTrackLength = 0;  // world units that the track covers when it isn't stretched
  bool myEnableTrackScale = true, myTrackScaleY = false, myTrackScaleX = false;
  float mySpeed = 1;
  bool myScaleSpeedByDist = false, myUseFlyDir = true, myTrackFixToGround = false, myLoop = false;
  float myDuration = 0;  // seconds; 0: as long as the track; below 0: without end
  float myStayTime = 0, myPreEndTime = 0;
  bool myFollowSource = false, myFixPosBySourceRot = true, myFixRot = false, myHideWhileSourceInvisible = false;
  bool myUseGunDistanceScale = true, myUseGunSpeedScale = true;
  Weak<Node> myPreEndTrigger;
  struct : PlacedTrack {
    int64_t startTime = 0;
    float late = 0, speed = 0;
    Vector3 prePos;
    Weak<MyGameObject> watched;
    bool preEnded = false, over = false;
  } run;
  void OnTriggerFastForward(float time) override { run.late += time; }
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  float TrackLength() const {
    return myStandardTrackLength != 0 ? myStandardTrackLength : Const::STANDARD_TRACK_LENGTH;
  }
  float UpdateTrackPosAndRot(bool endOnSource, float distanceScale);
  void UpdateTransform(float time);
  TRIGGER(TrackAnimationTrigger, PositionTrigger, myBoneName, myOffset, myTargetOnTriggerTarget, myTargetBoneName,
          myTargetOffset, myAnimationName, myStandardTrackLength, myEnableTrackScale, myTrackScaleY, myTrackScaleX,
          mySpeed, myScaleSpeedByDist, myUseFlyDir, myTrackFixToGround, myLoop, myDuration, myStayTime, myFollowSource,
          myFixPosBySourceRot, myFixRot, myHideWhileSourceInvisible, myUseGunDistanceScale, myUseGunSpeedScale,
          myPreEndTime, Optional, myPreEndTrigger)
};
REGISTER_COMPONENT(TrackAnimationTrigger)

// Lays a recorded path, the track, between two bones, and begins to fly along it.
void TrackAnimationTrigger::OnTriggerStart() {
  Text name = myAnimationName.empty() ? Param<Text>("track").value_or("") : myAnimationName;
  if (!KeepRunningIf(run.Load(name, myDuration, myLoop))) return;
  run.startTime = TimeManager::GetTime();

  auto gun = TriggerKit::ParentGunSkill(*this);
  bool endsOnSource = !myTargetOnTriggerTarget;
  float dist = UpdateTrackPosAndRot(endsOnSource, gun && myUseGunDistanceScale ? gun->GunDistanceScale : 1);
  // On a long way the track's time passes more slowly, so that the effect flies equally fast over any distance.
  run.speed = myScaleSpeedByDist ? mySpeed * TrackLength() / std::max(kTiny, dist) : mySpeed;
  if (gun && myUseGunSpeedScale) run.speed *= gun->GunFlySpeedScale;

  // The effect may be hidden together with the object at which its track ends: RelayVisible tells the effect's other
  // triggers whenever that is hidden or shown.
  auto endParent = TriggerHelper::GetParentObj(*this, /*attachToSource=*/endsOnSource, myTargetBoneName);
  if (myHideWhileSourceInvisible && endParent) run.watched = endParent->GetAbove<MyGameObject>();
  if (run.watched) TriggerKit::RelayVisible(*this, *run.watched);

  UpdateTransform(0);  // If the effect has started too late, EachFrame makes up for it.
  FirePositionSet();
}

// Lays the recorded track from the start bone towards the target bone, over `distanceScale` times the way between them.
// Returns the length of that.
float TrackAnimationTrigger::UpdateTrackPosAndRot(bool endOnSource, float distanceScale) {
  Pose start = PoseOnBone(*this, /*onSource=*/true, myBoneName);
  Vector3 from = TriggerKit::OffsetPosition(start, myOffset);
  Vector3 to = TriggerKit::OffsetPosition(PoseOnBone(*this, endOnSource, myTargetBoneName), myTargetOffset);
  if (myTrackFixToGround) to.y = Utils::ToGround(to).y + myTargetOffset.y;
  float dist = Vector3::Distance(from, to);
  float stretch = myEnableTrackScale ? dist * distanceScale / TrackLength() : 1;
  run.origin = {from,
                dist > kTiny ? Quaternion::LookRotation(to - from) : start.rot,
                {myTrackScaleX ? stretch : 1, myTrackScaleY ? stretch : 1, stretch}};
  return dist * distanceScale;
}

void TrackAnimationTrigger::EachFrame() {
  if (run.over || !run.track) return;
  float speed = run.speed * SpeedScale();
  float time = (TimeManager::CalcTimeElapsed(run.startTime) + run.late) * speed;
  UpdateTransform(time);
  // Another effect may start myPreEndTime seconds before the flight is over.
  if (run.endTime > 0 && run.endTime - time < myPreEndTime * speed && !run.preEnded) {
    run.preEnded = true;
    StartChild(myPreEndTrigger, this);
  }
  run.over = run.IsOver(time);
  if (run.over) EndAfter(*this, myStayTime);
}

// Puts the effect to where its track leads after `time` seconds, and turns it.
void TrackAnimationTrigger::UpdateTransform(float time) {
  time = run.TimeOnTrack(time);
  Pose sample = run.track->Sample(time);
  // The track may be laid anew in each frame, as its ends move. It then leads to the target in any case, and guns don't
  // make it longer.
  if (myFollowSource && mySource()) UpdateTrackPosAndRot(/*endOnSource=*/false, /*distanceScale=*/1);
  Vector3 offset = sample.pos * run.origin.scale;
  node->SetPosition(run.origin.pos + (myFixPosBySourceRot ? run.origin.rot * offset : offset));

  if (myUseFlyDir) {
    // At the start there is no position before, so the first bit of the track tells the direction.
    Vector3 dir =
        time == 0 ? run.origin.rot * (run.track->Sample(0.01f).pos - sample.pos) : node->Position() - run.prePos;
    if (dir.LengthSquared() > kTiny) node->SetRotation(Quaternion::LookRotation(dir));
    run.prePos = node->Position();
  } else {
    node->SetRotation(myFixRot ? sample.rot : run.origin.rot * sample.rot);
  }
  if (auto skill = ParentSkillEntity()) node->SetLocalScale(skill->Scale);
}

void TrackAnimationTrigger::OnTriggerEnd() {
  if (run.watched) run.watched->OnVisibleUpdated.RemoveAll(this);
}

// Flies a recorded track, which leads along y, from the source to the target. Both are elements of the screen, and have
// the effect's parent.
struct TrackAnimationUITrigger : BaseTrigger {
  float myStandardLength = 0;  // units of the screen that the track covers when it isn't stretched
  Vector3 myTargetOffset, mySourceOffset;
  Text myAnimationName;
  float mySpeed = 1, myDuration = 0, myDelayStart = 0;
  bool myLoop = false;
  struct : PlacedTrack {
    int64_t startTime = 0;
    bool waits = false;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  TRIGGER(TrackAnimationUITrigger, BaseTrigger, myStandardLength, myTargetOffset, mySourceOffset, myAnimationName,
          mySpeed, myLoop, myDuration, myDelayStart)
};
REGISTER_COMPONENT(TrackAnimationUITrigger)

void TrackAnimationUITrigger::OnTriggerStart() {
  if (!KeepRunningIf(myTarget() && myStandardLength > 0 && run.Load(myAnimationName, myDuration, myLoop))) return;
  auto local = [](const Node& element) {
    return Pose{element.LocalPosition(), element.LocalRotation(), element.LocalScale()};
  };
  Vector3 from = TriggerKit::OffsetPosition(local(*mySource()), mySourceOffset);
  Vector3 toTarget = TriggerKit::OffsetPosition(local(*myTarget()), myTargetOffset) - from;
  // In spite of its name the parameter "scaleOffset" is one more factor on the size of the track.
  run.origin = {from,
                toTarget.Length() > kTiny ? Quaternion::FromToRotation(kUp, toTarget) : mySource()->LocalRotation(),
                Param<Vector3>("scaleOffset").value_or(kOne) * (toTarget.Length() / myStandardLength)};
  run.startTime = TimeManager::GetTime();
  run.waits = myDelayStart > 0;
  EachFrame();
}

void TrackAnimationUITrigger::EachFrame() {
  if (!run.track || (run.waits && TimeManager::CalcTimeElapsed(run.startTime) < myDelayStart)) return;
  if (run.waits) {  // The delay is over, and the flight begins.
    run.waits = false;
    run.startTime = TimeManager::GetTime();
  }
  float time = TimeManager::CalcTimeElapsed(run.startTime) * mySpeed * SpeedScale();
  node->SetLocalPosition(TriggerKit::OffsetPosition(run.origin, run.track->Sample(run.TimeOnTrack(time)).pos));
  if (run.IsOver(time)) EndAndDestroy();
}

// ---- many effects, at places that all clients draw alike. They run only under a skill.

// Starts one flying effect after another. The skill knows them by running numbers.
struct MultiTrackTrigger : BaseTrigger {
  int32_t myTriggerId = 0, myStartIndex = 0;
  Text myBoneName;
  Vector3 myOffset, myStartPosRange;
  float myAngleRange = 0, myInterval = 0;
  struct {
    SimpleRandom random = SimpleRandom(0);
    Weak<Node> origin;
    int32_t index = 0;
    float waited = 0, interval = 0;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  void StartNextEffect();
  TRIGGER(MultiTrackTrigger, BaseTrigger, myTriggerId, myBoneName, myOffset, myStartPosRange, myAngleRange,
          myStartIndex, myInterval)
};
REGISTER_COMPONENT(MultiTrackTrigger)

void MultiTrackTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(ParentSkillEntity()))) return;
  // This seed is the same on all clients.
  run.random = SimpleRandom(ParentSkillEntity()->StartTime());
  run.origin = TriggerHelper::GetParentObj(*this, /*attachToSource=*/true, myBoneName);
  run.index = myStartIndex;
  run.interval = myInterval / SpeedScale();
  StartNextEffect();
}

// Starts an effect whenever another interval is over. A slow frame doesn't delay those that follow.
void MultiTrackTrigger::EachFrame() {
  if (!KeepRunningIf(bool(ParentSkillEntity()))) return;
  run.waited += FrameTime::delta;
  if (run.waited < run.interval) return;
  run.waited -= run.interval;
  StartNextEffect();
}

// Starts the next effect at a place and in a direction that are drawn by chance, the same on all clients.
void MultiTrackTrigger::StartNextEffect() {
  auto spread = [&](float range) { return run.random.Range(-range, range); };
  Node* skill = myParentSkill()->node;
  // The bone's place or, if there is no object with it, the skill's.
  Pose origin = TriggerHelper::GetTransform(*this, run.origin, myBoneName, {skill->Position(), skill->Rotation()});
  Vector3 offset = myOffset;
  if (myStartPosRange != Vector3())
    offset += {spread(myStartPosRange.x), spread(myStartPosRange.y), spread(myStartPosRange.z)};
  origin.pos += origin.rot * offset;
  if (myAngleRange > 0) origin.rot = Quaternion::AngleAxis(spread(myAngleRange), kUp) * origin.rot;
  // The skill keeps each of these effects under a number of its own, by which it can be ended.
  int32_t key = run.index++;
  myParentSkill()->StartSkillClientTrigger(key, myTriggerId,
                                           TriggerParams::Of({{"pos", origin.pos}, {"rot", origin.rot}}));
}

// Waves of effects that fall around the skill's target, along recorded tracks.
struct MultiTargetPosTrigger : BaseTrigger {
  List<Weak<Node>> TrackTrigger;
  List<Text> TrackName;
  float Interval = 0, HitAreaRadius = 0, HitRadius = 0, HitRadiusRange = 0;
  int32_t CountPerPeriod = 0, MaxHitRound = 0;
  struct {
    SimpleRandom random = SimpleRandom(0);
    double startTime = 0;
    int32_t round = 0, index = 0;
    bool begun = false;
  } run;
  void OnTriggerStart() override;
  void LateFrame() override;
  void DropEffect(const SkillEntity& skill);
  TRIGGER(MultiTargetPosTrigger, BaseTrigger, TrackTrigger, TrackName, Interval, HitAreaRadius, HitRadius,
          HitRadiusRange, CountPerPeriod, MaxHitRound)
};
REGISTER_COMPONENT(MultiTargetPosTrigger)

void MultiTargetPosTrigger::OnTriggerStart() {
  if (!KeepRunningIf(mySourceCharacter() && ParentSkillEntity() && !TrackTrigger.empty() && !TrackName.empty())) return;
  // The seed is the same on all clients, so that they draw the same places.
  run = {.random = SimpleRandom(ParentSkillEntity()->StartTime()), .startTime = FrameTime::now, .begun = true};
}

// Every Interval seconds a round of CountPerPeriod effects falls, MaxHitRound times.
void MultiTargetPosTrigger::LateFrame() {
  auto skill = ParentSkillEntity();
  if (!run.begun || !skill || run.round >= MaxHitRound) return;
  if (static_cast<float>(FrameTime::now - run.startTime) * skill->Speed <= Interval * static_cast<float>(run.round))
    return;
  ++run.round;
  for (int32_t i = 0; i < CountPerPeriod; ++i) DropEffect(*skill);
}

// Lets one effect fall somewhere around the skill's target. Its track is the recorded path along which it flies.
void MultiTargetPosTrigger::DropEffect(const SkillEntity& skill) {
  float radius = HitAreaRadius * run.random.NextFloat();
  float angle = run.random.NextFloat() * 2 * std::numbers::pi_v<float>;
  // What falls is meant for a hit of HitRadius. Some hits are wider, by HitRadiusRange at most.
  float scale = HitRadiusRange > 0 ? 1 + run.random.NextFloat() * HitRadiusRange / std::max(kTiny, HitRadius) : 1;
  int32_t index = run.index++;
  // Only places and sizes are alike on all clients. Each client chooses the track itself.
  StartChild(TrackTrigger[static_cast<size_t>(index % TrackTrigger.Count())], this,
             TriggerParams::Of({{"index", index},
                                {"track", TrackName[static_cast<size_t>(RandomUtils::Range(0, TrackName.Count()))]},
                                {"pos", skill.TargetPos + Vector3{std::cos(angle), 0, std::sin(angle)} * radius},
                                {"scale", scale}}));
}

// ---- links between two places, for as long as both are there

// The base of both links. A derived trigger sets run.linkObj, and perhaps an object for each end.
struct LinkBase : PositionTrigger {
  Text myStartBone, myEndBone;
  Vector3 myStartOffset, myEndOffset;
  // World units by which the link is made longer. The first one also moves its beginning by as much towards the end. So
  // a link that begins 1 unit after its start, and reaches just to its end, has 1 and -2 here.
  float myStartLengthOffset = 0, myEndLengthOffset = 0;
  float myOriginalLinkLength = 10;  // length of the link's model along z, in world units
  struct {
    Weak<Node> startParent, endParent;
    Weak<Node> startObj, endObj, linkObj;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override { UpdatePosition(); }
  bool UpdatePosition();
  TRIGGER(LinkBase, PositionTrigger, myStartBone, myStartOffset, myStartLengthOffset, myEndBone, myEndOffset,
          myEndLengthOffset, myOriginalLinkLength)
};
REGISTER_COMPONENT(LinkBase)

// Finds the two objects between which the link is stretched, one at the source and one at the target.
void LinkBase::OnTriggerStart() {
  run.startParent = TriggerHelper::GetParentObj(*this, /*attachToSource=*/true, myStartBone);
  run.endParent = TriggerHelper::GetParentObj(*this, /*attachToSource=*/false, myEndBone);
  if (UpdatePosition()) FirePositionSet();
}

// Stretches the link between its two ends. Without one of them the effect ends, and the result is false.
bool LinkBase::UpdatePosition() {
  if (!KeepRunningIf(run.startParent && run.endParent && run.linkObj)) return false;
  Vector3 start =
      TriggerKit::OffsetPosition(TriggerHelper::GetTransform(*this, run.startParent, myStartBone), myStartOffset);
  Vector3 end = TriggerKit::OffsetPosition(TriggerHelper::GetTransform(*this, run.endParent, myEndBone), myEndOffset);
  Vector3 toEnd = end - start;
  float stretch = (toEnd.Length() + myStartLengthOffset + myEndLengthOffset) / myOriginalLinkLength;
  bool shown = stretch > 0.001f;

  auto put = [&](const Weak<Node>& object, Vector3 pos) {
    if (!object) return;
    object->SetPosition(pos);
    // If the effect's own node is the link, it keeps its rotation while the link is too short to be seen.
    if (shown || object != node) object->SetRotation(Quaternion::LookRotation(toEnd));
  };
  put(run.startObj, start);
  put(run.endObj, end);
  put(run.linkObj, start + toEnd.Normalized() * myStartLengthOffset);
  run.linkObj->SetLocalScale(shown ? Vector3{1, 1, stretch} : Vector3());
  return true;
}

// The effect's own node is the link that is stretched.
struct LinkTrigger : LinkBase {
  void OnTriggerStart() override;
  COMPONENT(LinkTrigger, LinkBase)
};
REGISTER_COMPONENT(LinkTrigger)

void LinkTrigger::OnTriggerStart() {
  run.linkObj = node;
  LinkBase::OnTriggerStart();
}

// Stretches an object of its own, between two others.
struct DirectLinkTrigger : LinkBase {
  Weak<Node> myStartObjPrefab, myEndObjPrefab, myLinkPrefab, myObjStartTrigger, myObjFadeoutTrigger;
  void OnTriggerStart() override;
  void OnTriggerFadeout(float) override { StartOnObjects(myObjFadeoutTrigger); }
  void OnTriggerEnd() override;
  void StartOnObjects(Weak<Node> prefab);
  COMPONENT(DirectLinkTrigger, LinkBase, myLinkPrefab, Optional, myStartObjPrefab, myEndObjPrefab, myObjStartTrigger,
            myObjFadeoutTrigger)
};
REGISTER_COMPONENT(DirectLinkTrigger)

// Makes the link, and what is seen at its two ends, if the template has something for these.
void DirectLinkTrigger::OnTriggerStart() {
  run.startObj = TriggerKit::CreateShownCopy(myStartObjPrefab, node);
  run.endObj = TriggerKit::CreateShownCopy(myEndObjPrefab, node);
  run.linkObj = TriggerKit::CreateShownCopy(myLinkPrefab, node);
  StartOnObjects(myObjStartTrigger);
  // Puts all three to their places. It comes last, as it then tells the effect's other triggers that all is there.
  LinkBase::OnTriggerStart();
}

void DirectLinkTrigger::StartOnObjects(Weak<Node> prefab) {
  for (auto object : {run.startObj, run.endObj, run.linkObj})
    TriggerManager::ExecuteTrigger(prefab, /*source=*/object, /*target=*/object);
}

void DirectLinkTrigger::OnTriggerEnd() {
  for (auto object : {run.startObj, run.endObj, run.linkObj}) TriggerKit::Destroy(object);
}

// ---- a flight across the whole map

// Flies from one side of the map to the other, over the place of the source.
struct CrossMapTrigger : BaseTrigger {
  Weak<Node> myMiniMapPointPrefeb, myObjPrefab, CrossTrigger;
  float RandomTrackDir = 0;
  float FlyTime = 5;  // seconds in which it flies half of the map's diagonal
  struct {
    Weak<Node> object;
    Vector3 crossPos, velocity;
    float elapsed = 0;
    bool crossed = false;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  TRIGGER(CrossMapTrigger, BaseTrigger, myObjPrefab, RandomTrackDir, CrossTrigger, FlyTime, Optional,
          myMiniMapPointPrefeb)
};
REGISTER_COMPONENT(CrossMapTrigger)

void CrossMapTrigger::OnTriggerStart() {
  if (!KeepRunningIf(MeManager::MainGame() && myObjPrefab && FlyTime > 0)) return;
  auto& map = *MeManager::MainGame()->Info();
  constexpr Vector3 kFlat{1, 0, 1};
  run.crossPos = mySource()->Position() * kFlat + kUp * map.GroundHeight;
  Vector3 toCentre = ((map.SceneMin + map.SceneMax) * 0.5f - run.crossPos) * kFlat;

  // The object comes from either side of the map, up to half of RandomTrackDir degrees beside the centre.
  float turn =
      RandomUtils::Range(-RandomTrackDir / 2, RandomTrackDir / 2) + (RandomUtils::Range(0, 2) == 0 ? 0 : 180.f);
  Quaternion heading = Quaternion::AngleAxis(turn, kUp) * Quaternion::LookRotation(toCentre);
  run.velocity = heading * Vector3{0, 0, ((map.SceneMax - map.SceneMin) * kFlat).Length() / 2 / FlyTime};

  run.object = TriggerKit::CreateShownCopy(myObjPrefab, /*parent=*/nullptr);
  run.object->SetPosition(run.crossPos - run.velocity * FlyTime);
  run.object->SetRotation(heading * Quaternion::AngleAxis(-90, kUp));  // the model's x axis points ahead
  if (auto marks = GlobalMiniMapManager::Instance(); marks && myMiniMapPointPrefeb)
    marks->AddPoint(*myMiniMapPointPrefeb, *run.object);
}

// The object is over the place of the source after FlyTime, and flies on until another trigger ends the effect.
void CrossMapTrigger::EachFrame() {
  if (!run.object) return;
  run.elapsed += DeltaTime();
  run.object->SetPosition(run.crossPos + run.velocity * (run.elapsed - FlyTime));
  if (run.elapsed > FlyTime && !run.crossed) {
    run.crossed = true;
    StartChild(CrossTrigger, this);
  }
}

void CrossMapTrigger::OnTriggerEnd() {
  // Without a mark for the object, RemovePoint does nothing.
  if (auto marks = GlobalMiniMapManager::Instance(); marks && run.object) marks->RemovePoint(*run.object);
  TriggerKit::Destroy(run.object);
}
