// Kinds that move the camera of the match, whoever their source is: a WrapMeTrigger keeps them to the player's own.
// In a scene without that camera they end at once. Otherwise it is there until the scene is closed. So what they do
// when they fade out or end must ask for it again.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does.

#include "battle/match/follow_camera.h"
#include "battle/triggers/trigger_kit.h"
#include "model/moving_entities.h"

static Weak<FollowCameraController> MatchCamera() { return FollowCameraController::Instance(); }

// Holds the camera's temporary setting, one at a time: it fades in from where the camera is, and out to the base one.
struct CameraSettingTrigger : BaseTrigger {
  float myFadeinTime = 0;
  float mySmoothPart = 0.6f;  // 0..1: the part of a fade in which it speeds up or slows down, if it has no curve
  AnimationCurve myFadeinCurve, myFadeoutCurve;
  struct {
    CameraSetting start, target, current, atFadeout;
    double fadeinStart = 0;
    std::optional<double> fadeoutStart;
    float fadeinTime = 0, fadeoutTime = 0;
    bool holds = false;
  } run;
  void TakeCamera(CameraSetting start, CameraSetting target, float fadeinTime);
  CameraSetting Blend(const CameraSetting& target) const;
  float Progress(double since, float time, const AnimationCurve& curve) const;
  void LeaveAtMatchEnd();
  void OnTriggerFadeout(float time) override;
  void OnTriggerEnd() override;
  TRIGGER(CameraSettingTrigger, BaseTrigger, myFadeinTime, mySmoothPart, myFadeinCurve, myFadeoutCurve)
};
REGISTER_COMPONENT(CameraSettingTrigger)

// Pulls the camera in or out.
struct CameraDistTrigger : CameraSettingTrigger {
  float myDistAdd = 0, myDistScale = 1;
  bool myRelativeDist = true;  // the distance counts from the one in force; false: from the setting's own
  CameraDistTrigger() { myFadeinTime = 2; }
  void OnTriggerStart() override;
  void EachFrame() override;
  COMPONENT(CameraDistTrigger, CameraSettingTrigger, myDistAdd, myDistScale, myRelativeDist)
};
REGISTER_COMPONENT(CameraDistTrigger)

// Gives the camera to this effect alone. All kinds of this base take it under the name of CameraDistTrigger, so that a
// new one ends the one before, whichever kind that is.
void CameraSettingTrigger::TakeCamera(CameraSetting start, CameraSetting target, float fadeinTime) {
  // This is asked first: the effect before takes its own setting back when it ends, and the camera would jump.
  CameraSetting inForce = MatchCamera()->GetCurrentSetting();
  EndOthersInScene(ClassOf<CameraDistTrigger>(), /*immediate=*/true);
  run = {.start = start,
         .target = target,
         .current = inForce,
         .fadeinStart = FrameTime::now,
         .fadeinTime = fadeinTime,
         .holds = true};
  MatchCamera()->myAllowSmoothMove = false;  // The effect itself leads the camera gently from one setting to the other.
  MatchCamera()->myTempSetting = inForce;
}

// How far a fade of `time` seconds has come since it began, 0 to 1.
float CameraSettingTrigger::Progress(double since, float time, const AnimationCurve& curve) const {
  float ratio = time > 0 ? std::min(1.f, static_cast<float>(FrameTime::now - since) / time) : 1;
  return curve.keys.empty() ? MathUtils::SmoothPercent(ratio, mySmoothPart) : curve.Evaluate(ratio);
}

// The setting for this moment: on its way to `target` or, during the fade-out, back to the scene's own one.
CameraSetting CameraSettingTrigger::Blend(const CameraSetting& target) const {
  if (run.fadeoutStart)
    return CameraSetting::Lerp(run.atFadeout, MatchCamera()->CurrentSetting(),
                               Progress(*run.fadeoutStart, run.fadeoutTime, myFadeoutCurve));
  return CameraSetting::Lerp(run.start, target, Progress(run.fadeinStart, run.fadeinTime, myFadeinCurve));
}

// From now on Blend leads back to the scene's own setting, within `time` seconds.
void CameraSettingTrigger::OnTriggerFadeout(float time) {
  run.atFadeout = run.current;
  run.fadeoutStart = FrameTime::now;
  run.fadeoutTime = time;
}

void CameraSettingTrigger::OnTriggerEnd() {
  LeaveAtMatchEnd();
  if (!run.holds) return;  // The match's camera never got this effect's setting, or has another one now.
  run.holds = false;
  if (!MatchCamera()) return;
  MatchCamera()->myTempSetting.reset();
  MatchCamera()->myAllowSmoothMove = true;
}

// From the end of the match on, the camera is GameUI's, which shows more of the field. An effect that still runs or
// fades out then gives it up, without setting it back.
void CameraSettingTrigger::LeaveAtMatchEnd() {
  if (!run.holds || !MeManager::MainGame() || !MeManager::MainGame()->End) return;
  run.holds = false;
  if (MatchCamera()) MatchCamera()->myAllowSmoothMove = true;
}

void CameraDistTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(MatchCamera()))) return;
  // GetCurrentSetting() has what other effects have changed; CurrentSetting() is the scene's own.
  float dist = (myRelativeDist ? MatchCamera()->GetCurrentSetting() : MatchCamera()->CurrentSetting()).dist;
  TakeCamera({.dist = dist}, {.dist = dist * myDistScale + myDistAdd},
             myFadeinTime * TriggerHelper::GetTimeScale(*this));
}

// Changes only the distance; the rest stays as it was when the effect took the camera.
void CameraDistTrigger::EachFrame() {
  LeaveAtMatchEnd();
  if (!run.holds) return;  // The effect hasn't got the camera.
  run.current.dist = Blend(run.target).dist;
  MatchCamera()->myTempSetting = run.current;
}

// Blends to a whole setting.
struct CameraFollowTrigger : CameraSettingTrigger {
  CameraSetting mySetting;  // a roll, dist, fov or yaw of 0 stays as it is
  float myCameraDistScale = 0;
  bool myFollowSourceYaw = false, myRotateOffsetByYaw = false, ScaleDistBySource = false;
  CameraFollowTrigger() { myFadeinTime = 0.5f; }
  void OnTriggerStart() override;
  void EachFrame() override;
  COMPONENT(CameraFollowTrigger, CameraSettingTrigger, mySetting, myCameraDistScale, myFollowSourceYaw,
            myRotateOffsetByYaw, ScaleDistBySource)
};
REGISTER_COMPONENT(CameraFollowTrigger)

void CameraFollowTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(MatchCamera()))) return;
  CameraSetting start = MatchCamera()->GetCurrentSetting();
  CameraSetting target = mySetting;
  // A value of 0 means that the effect leaves it as it is.
  for (auto value : {&CameraSetting::roll, &CameraSetting::dist, &CameraSetting::fov, &CameraSetting::yaw})
    if (target.*value == 0) target.*value = start.*value;
  if (myFollowSourceYaw) target.yaw = mySource()->Rotation().EulerAngles().y;
  if (myCameraDistScale > 0) target.dist *= myCameraDistScale;
  TakeCamera(start, target, myFadeinTime);
}

// Brings the camera nearer to the effect's setting, which may depend on the source's size.
void CameraFollowTrigger::EachFrame() {
  LeaveAtMatchEnd();
  if (!run.holds || !KeepRunningIf(bool(mySource()))) return;
  CameraSetting target = run.target;
  if (ScaleDistBySource) {
    float scale = mySource()->Scale().x;
    target.offset = target.offset * scale;
    target.dist *= scale;
  }
  if (myRotateOffsetByYaw) target.offset = Quaternion::Euler(0, target.yaw, 0) * target.offset;
  run.current = Blend(target);
  MatchCamera()->myTempSetting = run.current;
}

// The camera follows the source until the effect ends.
struct CameraObserveTrigger : BaseTrigger {
  bool myStopSmoothMove = false;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(CameraObserveTrigger, BaseTrigger, myStopSmoothMove)
};
REGISTER_COMPONENT(CameraObserveTrigger)

void CameraObserveTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(MatchCamera()))) return;
  if (myStopSmoothMove) MatchCamera()->myAllowSmoothMove = false;  // The camera jumps to the source.
  MatchCamera()->Observe(mySource());
}

void CameraObserveTrigger::OnTriggerEnd() {
  if (!MatchCamera()) return;
  if (myStopSmoothMove) MatchCamera()->myAllowSmoothMove = true;
  MatchCamera()->Observe({});  // follows the usual one again
}

// Shakes the camera for myTime seconds. The farther the effect is from what the camera follows, the weaker that is.
struct CameraShakeSimpleTrigger : BaseTrigger {
  Vector3 myAmount{1, 1, 1};
  float myTime = 0.5f;
  float myHalfDis = 5;  // world units from what the camera follows at which the shake is half as strong
  // The shake gets stronger with the size of the parent skill, and with how far the gun shoots.
  bool ScaleBySkillScale = false, ScaleByGunDistanceScale = false;
  struct {
    ::Shake shake;
    float elapsed = 0;
  } run;
  void OnTriggerStart() override;
  void Shake();
  void EachFrame() override;
  void OnTriggerEnd() override;
  TRIGGER(CameraShakeSimpleTrigger, BaseTrigger, myAmount, myTime, myHalfDis, ScaleBySkillScale,
          ScaleByGunDistanceScale)
};
REGISTER_COMPONENT(CameraShakeSimpleTrigger)

void CameraShakeSimpleTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(MatchCamera()))) return;
  EndOthersInScene(GetClass());  // All shakes use the camera's one offset.
  // How strong the shake is depends on where the effect is.
  PositionTrigger::WhenPlaced(this, &CameraShakeSimpleTrigger::Shake);
}

void CameraShakeSimpleTrigger::Shake() {
  auto skill = ParentSkillEntity();
  float scale = (skill && ScaleBySkillScale ? skill->Scale : 1) *
                (skill && ScaleByGunDistanceScale ? skill->GunDistanceScale : 1);
  run.shake = ::Shake(*this, myAmount * scale, myTime, myHalfDis);
}

void CameraShakeSimpleTrigger::EachFrame() {
  if (!IsRunning()) return;  // A newer shake has the camera, while the rest of this effect still fades out.
  run.elapsed += FrameTime::delta;
  if (KeepRunningIf(MatchCamera() && run.elapsed < myTime)) MatchCamera()->myOffset = run.shake.At(run.elapsed);
}

void CameraShakeSimpleTrigger::OnTriggerEnd() {
  if (MatchCamera()) MatchCamera()->myOffset = {};
}

// Pins the source to the camera.
struct CameraStaticTrigger : BaseTrigger {
  struct {
    std::optional<Pose> source;
    Weak<Node> parent;
    Weak<Node> standIn;  // node at the source's old place, which the camera follows meanwhile
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(CameraStaticTrigger, BaseTrigger)
};
REGISTER_COMPONENT(CameraStaticTrigger)

void CameraStaticTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(MatchCamera()))) return;
  Node& source = *mySource();
  run = {Pose{source.Position(), source.Rotation(), source.LocalScale()}, source.Parent()};
  // The camera can't follow what hangs on it. A stand-in takes the source's part, where the camera looks now.
  if (MatchCamera()->myFollow == &source) {
    run.standIn = new Node("CameraStandIn");
    run.standIn->SetPosition(MatchCamera()->FollowObj()->Position());
    run.standIn->SetRotation(run.source->rot);
    run.standIn->SetLocalScale(run.source->scale);
    MatchCamera()->Observe(run.standIn);
  }
  source.SetParent(MatchCamera()->node);
}

void CameraStaticTrigger::OnTriggerEnd() {
  TriggerKit::Destroy(run.standIn);
  if (run.source && mySource()) {
    mySource()->SetParent(run.parent.get());
    mySource()->SetPosition(run.source->pos);
    mySource()->SetRotation(run.source->rot);
    mySource()->SetLocalScale(run.source->scale);
  }
  // The camera follows the usual one again, even if it was another effect that had pointed it elsewhere.
  if (MatchCamera()) MatchCamera()->Observe({});
}

// The camera stands still, and glides back while the effect fades out.
struct PauseFollowCameraTrigger : BaseTrigger {
  void OnTriggerStart() override;
  void OnTriggerFadeout(float fadeoutTime) override;
  void OnTriggerEnd() override;
  Routine Glide(float seconds);
  COMPONENT(PauseFollowCameraTrigger, BaseTrigger)
};
REGISTER_COMPONENT(PauseFollowCameraTrigger)

void PauseFollowCameraTrigger::OnTriggerStart() {
  if (KeepRunningIf(bool(MatchCamera()))) MatchCamera()->Pause = true;
}

void PauseFollowCameraTrigger::OnTriggerFadeout(float fadeoutTime) {
  if (MatchCamera()) Run(Glide(fadeoutTime));
}

Routine PauseFollowCameraTrigger::Glide(float seconds) {
  Pose from{MatchCamera()->node->Position(), MatchCamera()->node->Rotation()};
  Pose to = from;
  // The glide ends where the camera would be if it hadn't stood still.
  MatchCamera()->CalcCameraPos(to.pos, to.rot);
  Vector3 angles = to.rot.EulerAngles();
  LogUtils::Debug("TaretPos:({}, {}, {}),rot:({}, {}, {})", to.pos.x, to.pos.y, to.pos.z, angles.x, angles.y, angles.z);

  for (double start = FrameTime::now; FrameTime::now - start < seconds;) {
    // The glide speeds up for half of the time and slows down for the other half.
    float share = MathUtils::SmoothPercent(static_cast<float>(FrameTime::now - start) / seconds, /*smooth=*/1);
    MatchCamera()->node->SetPosition(Vector3::Lerp(from.pos, to.pos, share));
    MatchCamera()->node->SetRotation(Quaternion::Lerp(from.rot, to.rot, share));
    co_await NextFrame();
  }
  MatchCamera()->Pause = false;
}

// An effect that ends without a fade-out hasn't glided, and the camera still stands.
void PauseFollowCameraTrigger::OnTriggerEnd() {
  if (MatchCamera()) MatchCamera()->Pause = false;
}
