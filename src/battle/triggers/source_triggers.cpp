// Kinds that move, turn, scale, hide or change the source, its bones and its weapon.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does.
//
// Where only one effect of a kind may run, the new one first ends the others (EndOthersOnSource, EndOthersInScene).
// These undo their change at once, which would otherwise undo the new one.

#include "battle/actions/action_agent.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/character_face.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/moving_objects.h"
#include "battle/objects/weapon.h"
#include "battle/skills/indicate_manager.h"
#include "battle/triggers/trigger_kit.h"
#include "engine/trails.h"
#include "model/game_entity_manager.h"
#include "model/moving_entities.h"
#include "model/weapon_info.h"
#include "presentation/bone_parts.h"

// ---- a character's way

// Moves the source by myTargetPos, in the source's own frame, in addition to whatever else moves it.
struct CharacterMoveBase : BaseTrigger {
  Vector3 myTargetPos;
  struct {
    Vector3 dir;
    float dist = 0, moved = 0, elapsed = 0;
  } run;
  void OnTriggerStart() override;
  void MoveTo(float dist);
  TRIGGER(CharacterMoveBase, BaseTrigger, myTargetPos)
};
REGISTER_COMPONENT(CharacterMoveBase)

// Prepares a move by myTargetPos, as seen from the source. MoveTo then makes it step by step.
void CharacterMoveBase::OnTriggerStart() {
  if (!KeepRunningIf(mySourceCharacter() && myTargetPos.Length() > 0.00001f)) return;
  run = {mySource()->Rotation() * myTargetPos.Normalized(), myTargetPos.Length()};
  // The MoveAgent makes its steps on the ground, beginning here.
  mySourceCharacter()->myMoveAgent->SetMoveStartPos(mySource()->Position());
}

// Moves the source on until it is `dist` away from where it started. At the end of its way the effect ends.
void CharacterMoveBase::MoveTo(float dist) {
  if (!KeepRunningIf(mySourceCharacter() && run.moved < run.dist)) return;
  dist = std::min(dist, run.dist);
  float step = dist - run.moved;
  run.moved = dist;
  mySourceCharacter()->myMoveAgent->DoMove(run.dir * step);
  KeepRunningIf(run.moved < run.dist);
}

// Moves the source evenly, within myTime seconds, whatever the speed of its skill.
struct CharacterMoveTrigger : CharacterMoveBase {
  float myTime = 0;
  void EachFrame() override;
  COMPONENT(CharacterMoveTrigger, CharacterMoveBase, myTime)
};
REGISTER_COMPONENT(CharacterMoveTrigger)

void CharacterMoveTrigger::EachFrame() {
  run.elapsed += FrameTime::delta;
  MoveTo(myTime > 0 ? run.dist * run.elapsed / myTime : run.dist);
}

// Moves the source faster and faster. A faster skill shortens the time.
struct CharacterMoveAccTrigger : CharacterMoveBase {
  float mySpeed = 0, myAcc = 0;
  void EachFrame() override;
  COMPONENT(CharacterMoveAccTrigger, CharacterMoveBase, mySpeed, myAcc)
};
REGISTER_COMPONENT(CharacterMoveAccTrigger)

void CharacterMoveAccTrigger::EachFrame() {
  run.elapsed += DeltaTime();
  float time = run.elapsed;
  MoveTo(mySpeed * time + myAcc * time * time / 2);
}

// If the source is on its way, its run animation begins anew, as another animation may have taken its place.
struct CharacterRestoreMoveTrigger : BaseTrigger {
  void OnTriggerStart() override;
  COMPONENT(CharacterRestoreMoveTrigger, BaseTrigger)
};
REGISTER_COMPONENT(CharacterRestoreMoveTrigger)

void CharacterRestoreMoveTrigger::OnTriggerStart() {
  if (mySourceCharacter()) mySourceCharacter()->myMoveAgent->RestoreMove();
  EndAndDestroy();
}

// Runs one of three effects, by whether the source has turned left, right or not at all since the start. The last of
// them goes on after this one's end.
struct CharacterTurnTriggerTrigger : BaseTrigger {
  Weak<Node> myLeftYawTrigger, myRightYawTrigger, myStraightTrigger;
  struct {
    Vector3 ahead;
    Weak<Node> chosen;
    TriggerRun child;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  TRIGGER(CharacterTurnTriggerTrigger, BaseTrigger, myLeftYawTrigger, myRightYawTrigger, myStraightTrigger)
};
REGISTER_COMPONENT(CharacterTurnTriggerTrigger)

// EachFrame compares where the source looks with this first direction.
void CharacterTurnTriggerTrigger::OnTriggerStart() {
  if (KeepRunningIf(bool(mySourceCharacter()))) run.ahead = mySource()->Forward();
}

void CharacterTurnTriggerTrigger::EachFrame() {
  if (!KeepRunningIf(bool(mySourceCharacter()))) return;
  Vector3 ahead = mySource()->Forward();
  float right = Vector3::Cross(run.ahead, ahead).y;  // above 0: the source has turned to the right
  bool straight = std::abs(right) < 1e-6f && Vector3::Dot(run.ahead, ahead) > 0;
  auto chosen = right < 0 ? myLeftYawTrigger : myRightYawTrigger;
  if (straight) chosen = myStraightTrigger;
  if (run.chosen == chosen) return;
  run.chosen = chosen;
  run.child.End();
  // Its parent is the trigger that has started this effect, so that it can go on after this one's end.
  run.child = StartChild(chosen, OwnParent());
}

ENUM(DirectionMode, AttackerLink, Attacker)

// Does nothing but end: it is the server that pushes characters back.
struct KnockbackTrigger : BaseTrigger {
  bool myUsePowerDir = true;
  float myDist = 0, mySpeed = 0;
  DirectionMode myDirectionMode{};
  void OnTriggerStart() override { EndAndDestroy(); }
  COMPONENT(KnockbackTrigger, BaseTrigger, myUsePowerDir, myDist, mySpeed, myDirectionMode)
};
REGISTER_COMPONENT(KnockbackTrigger)

// Turns the source to where the camera looks, so that the player sees its back.
struct FaceAgainstCameraTrigger : BaseTrigger {
  void OnTriggerStart() override;
  COMPONENT(FaceAgainstCameraTrigger, BaseTrigger)
};
REGISTER_COMPONENT(FaceAgainstCameraTrigger)

void FaceAgainstCameraTrigger::OnTriggerStart() {
  if (auto camera = FollowCameraController::Instance(); camera && mySourceCharacter())
    mySourceCharacter()->myMoveAgent->SetRotation(Quaternion::Euler(0, camera->CurrentSetting().yaw, 0));
  EndAndDestroy();
}

// ---- the effect's own node

struct RotationTrigger : BaseTrigger {
  Vector3 myRotationSpeed;
  void EachFrame() override;
  COMPONENT(RotationTrigger, BaseTrigger, myRotationSpeed)
};
REGISTER_COMPONENT(RotationTrigger)
void RotationTrigger::EachFrame() {
  node->SetRotation((node->Rotation() * Quaternion::Euler(myRotationSpeed * DeltaTime())).Normalized());
}

struct ScaleTrigger : BaseTrigger {
  Vector3 myScale{1, 1, 1};
  void OnTriggerStart() override;
  COMPONENT(ScaleTrigger, BaseTrigger, myScale)
};
REGISTER_COMPONENT(ScaleTrigger)
void ScaleTrigger::OnTriggerStart() { node->SetLocalScale(myScale); }

// ---- the source's node

// Scales the source and the trails behind it; with OnlyTrail only these. The trails stay so after the effect.
struct ScaleSourceTrigger : BaseTrigger {
  bool OnlyTrail = false, ResetScaleOnEnd = false;
  bool myMutex = false;  // ends the effect of this kind that ran before, even if that has scaled another source
  float Scale = 1;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(ScaleSourceTrigger, BaseTrigger, OnlyTrail, Scale, ResetScaleOnEnd, myMutex)
};
REGISTER_COMPONENT(ScaleSourceTrigger)

void ScaleSourceTrigger::OnTriggerStart() {
  if (myMutex) EndOthersInScene(GetClass());
  if (!OnlyTrail) mySource()->SetLocalScale(Scale);
  for (auto* trail : mySource()->GetAll<TrailRenderer>()) {
    trail->startWidth *= Scale;
    trail->endWidth *= Scale;
  }
}

void ScaleSourceTrigger::OnTriggerEnd() {
  if (ResetScaleOnEnd && !OnlyTrail && mySource()) mySource()->SetLocalScale(1);
}

// Shakes the source for myTime seconds. The farther it is from what the camera follows, the less it shakes. Only one
// source of the scene shakes at a time: the newest one.
struct SourceShakeTrigger : BaseTrigger {
  Vector3 myAmount{1, 1, 1};
  float myTime = 0.5f;
  float myHalfDis = 5;  // world units from what the camera follows at which the shake is half as strong
  struct {
    Shake shake;
    Vector3 startPos;
    float elapsed = 0;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  TRIGGER(SourceShakeTrigger, BaseTrigger, myAmount, myTime, myHalfDis)
};
REGISTER_COMPONENT(SourceShakeTrigger)

void SourceShakeTrigger::OnTriggerStart() {
  EndOthersInScene(GetClass());  // An earlier shake puts its source back now, which may be this very one.
  run = {Shake(*this, myAmount, myTime, myHalfDis), mySource()->Position()};
}

void SourceShakeTrigger::EachFrame() {
  if (!IsRunning()) return;  // A newer shake has ended this one, while the rest of its effect still fades out.
  run.elapsed += FrameTime::delta;
  if (KeepRunningIf(mySource() && run.elapsed < myTime))
    mySource()->SetPosition(run.startPos + run.shake.At(run.elapsed));
}

void SourceShakeTrigger::OnTriggerEnd() {
  if (mySource()) mySource()->SetPosition(run.startPos);
}

// Switches the source's node on or off, and with myEndSetActive once more at its end.
struct ActiveSourceTrigger : BaseTrigger {
  bool myActive = false, myEndSetActive = false;
  float myDelay = 0;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  void Switch();
  COMPONENT(ActiveSourceTrigger, BaseTrigger, myActive, myDelay, myEndSetActive)
};
REGISTER_COMPONENT(ActiveSourceTrigger)

// Switches the source on or off. If it is so already, there is no need to wait for myDelay seconds.
void ActiveSourceTrigger::OnTriggerStart() {
  if (myDelay > 0 && mySource()->IsActiveSelf() != myActive) return After(myDelay, [this] { Switch(); });
  Switch();
}

void ActiveSourceTrigger::Switch() {
  if (mySource()) mySource()->SetActive(myActive);
  EndAndDestroy();
}

void ActiveSourceTrigger::OnTriggerEnd() {
  if (myEndSetActive && mySource()) mySource()->SetActive(myActive);
}

// Hides the source until the effect ends, or with myKeepOnEnd for good. myShowOnStart: shows it instead.
struct HideSourceTrigger : BaseTrigger {
  bool myShowOnStart = false, myKeepOnEnd = false;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  void Show(bool shown);
  COMPONENT(HideSourceTrigger, BaseTrigger, myShowOnStart, myKeepOnEnd)
};
REGISTER_COMPONENT(HideSourceTrigger)

void HideSourceTrigger::OnTriggerStart() {
  EndOthersOnSource(GetClass());  // An earlier effect shows the source again.
  Show(myShowOnStart);
}

void HideSourceTrigger::OnTriggerEnd() {
  if (!myKeepOnEnd) Show(!myShowOnStart);
}

// The source may be a bubble, a weapon or a character. It is seen only while no other reason for hiding it is left.
void HideSourceTrigger::Show(bool shown) {
  if (auto* bubble = TriggerKit::Get<Bubble>(mySource())) bubble->SetVisible(shown, VisibleFlag::HIDE);
  if (auto* weapon = TriggerKit::Get<Weapon>(mySource())) weapon->SetVisible(shown, VisibleFlag::HIDE);
  if (mySourceCharacter()) mySourceCharacter()->SetVisible(shown, VisibleFlag::HIDE);
}

// ---- the source's bones

// Scales one of the source's bones until the effect ends.
struct BoneScalerTrigger : BaseTrigger {
  Text myBoneName;
  float myBoneScale = 0;
  struct {
    Weak<AttachAgent> bones;
    int32_t cookie = 0;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(BoneScalerTrigger, BaseTrigger, myBoneName, myBoneScale)
};
REGISTER_COMPONENT(BoneScalerTrigger)

void BoneScalerTrigger::OnTriggerStart() {
  run.bones = mySourceCharacter() ? mySourceCharacter()->myAttachAgent : mySource()->GetBelow<AttachAgent>();
  if (KeepRunningIf(bool(run.bones))) run.cookie = run.bones->AddBoneScale(myBoneName, myBoneScale);
}

void BoneScalerTrigger::OnTriggerEnd() {
  if (run.bones) run.bones->RemoveBoneScale(myBoneName, run.cookie);
}

// Gives all scaled bones of the source their own size until the effect ends.
struct ResetBoneScalerTrigger : BaseTrigger {
  bool myResetBoneScaler = true, myResetBoneLengthScaler = true;
  struct {
    List<Weak<BoneScaler>> sizes;
    List<Weak<BoneLengthScaler>> lengths;
  } run;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  TRIGGER(ResetBoneScalerTrigger, BaseTrigger, myResetBoneScaler, myResetBoneLengthScaler)
};
REGISTER_COMPONENT(ResetBoneScalerTrigger)

void ResetBoneScalerTrigger::OnTriggerStart() {
  EndOthersOnSource(GetClass());  // An earlier effect lets the bones be scaled again.
  auto reset = [&]<class Scaler>(List<Weak<Scaler>>& stoppedScalers) {
    for (auto* scaler : mySource()->GetAll<Scaler>()) {
      stoppedScalers.push_back(scaler);
      scaler->Reset();
    }
  };
  if (myResetBoneScaler) reset(run.sizes);
  if (myResetBoneLengthScaler) reset(run.lengths);
}

void ResetBoneScalerTrigger::OnTriggerEnd() {
  for (auto& scaler : run.sizes)
    if (scaler) scaler->Resume();
  for (auto& scaler : run.lengths)
    if (scaler) scaler->Resume();
}

// Puts a bone of the source to a bone of the target until the effect ends.
struct SourceBoneAttachToTargetBoneTrigger : BaseTrigger {
  Text mySourceBoneName, myTargetBoneName;
  Vector3 myRotation, myOffset;
  bool myFollowScale = false;
  bool myIsLocalTransform = false;  // the bone gets its place within its parent back; false: its place in the world
  struct {
    Weak<Node> bone, target;
    Pose before;  // which the bone gets back at the end
  } run;
  void OnTriggerStart() override;
  void LateFrame() override { UpdateTransform(); }
  void UpdateTransform();
  void OnTriggerEnd() override;
  static constexpr LateStep kLateStep = LateStep::Attachments;
  TRIGGER(SourceBoneAttachToTargetBoneTrigger, BaseTrigger, mySourceBoneName, myTargetBoneName, myRotation, myOffset,
          myFollowScale, myIsLocalTransform)
};
REGISTER_COMPONENT(SourceBoneAttachToTargetBoneTrigger)

void SourceBoneAttachToTargetBoneTrigger::OnTriggerStart() {
  auto from = TriggerHelper::GetParentObj(*this, /*attachToSource=*/true, mySourceBoneName);
  auto to = TriggerHelper::GetParentObj(*this, /*attachToSource=*/false, myTargetBoneName);
  if (!KeepRunningIf(myTarget() && from && to)) return;  // Without a target, `to` may be the source itself.
  Node* bone = TriggerHelper::GetTransform(*from, mySourceBoneName);
  // The bone's pose is kept, so that OnTriggerEnd can put it back.
  run = {bone, TriggerHelper::GetTransform(*to, myTargetBoneName),
         myIsLocalTransform ? Pose{bone->LocalPosition(), bone->LocalRotation(), bone->LocalScale()}
                            : Pose{bone->Position(), bone->Rotation(), bone->LocalScale()}};
  UpdateTransform();
}

void SourceBoneAttachToTargetBoneTrigger::UpdateTransform() {
  if (!run.bone || !run.target) return;
  run.bone->SetPosition(run.target->ToWorld(myOffset));
  run.bone->SetRotation(run.target->Rotation() * Quaternion::Euler(myRotation));
  if (myFollowScale) run.bone->SetLocalScale(run.target->LocalScale());
}

void SourceBoneAttachToTargetBoneTrigger::OnTriggerEnd() {
  if (!run.bone) return;
  if (myIsLocalTransform) {
    run.bone->SetLocalPosition(run.before.pos);
    run.bone->SetLocalRotation(run.before.rot);
  } else {
    run.bone->SetPosition(run.before.pos);
    run.bone->SetRotation(run.before.rot);
  }
  if (myFollowScale) run.bone->SetLocalScale(run.before.scale);
}

// ---- a character's body, face and skill

// Gives the source another model until the effect ends.
struct CharacterChangeBodyTrigger : BaseTrigger {
  Weak<Node> myBodyPrefab;
  bool myMutex = true;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(CharacterChangeBodyTrigger, BaseTrigger, myBodyPrefab, myMutex)
};
REGISTER_COMPONENT(CharacterChangeBodyTrigger)

void CharacterChangeBodyTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(mySourceCharacter()))) return;
  if (myMutex) EndOthersOnSource(GetClass());  // An earlier effect gives the source its own model back.
  mySourceCharacter()->myBodyAgent->ChangeBody(myBodyPrefab);
}

void CharacterChangeBodyTrigger::OnTriggerEnd() {
  if (mySourceCharacter()) mySourceCharacter()->myBodyAgent->ResetBody();
}

// Shows another one of the source's own bodies, and leaves it so.
struct CharacterSwitchBodyTrigger : BaseTrigger {
  Text myBodyName;
  bool myResetWeapon = false;  // changes nothing: the weapon goes with the character in any case
  void OnTriggerStart() override;
  COMPONENT(CharacterSwitchBodyTrigger, BaseTrigger, myBodyName, myResetWeapon)
};
REGISTER_COMPONENT(CharacterSwitchBodyTrigger)

void CharacterSwitchBodyTrigger::OnTriggerStart() {
  if (mySourceCharacter()) mySourceCharacter()->myBodyAgent->SwitchBody(myBodyName, myResetWeapon);
  EndAndDestroy();
}

// Shows by the icons around a character which of several skills comes next.
struct CharacterSwitchSkillTrigger : BaseTrigger {
  float mySwitchInterval = 0;
  int32_t mySkillCount = 0;
  struct {
    int32_t index = 0;
  } run;
  void OnTriggerStart() override { KeepRunningIf(bool(mySourceCharacter())); }
  void LateFrame() override;
  TRIGGER(CharacterSwitchSkillTrigger, BaseTrigger, mySwitchInterval, mySkillCount)
};
REGISTER_COMPONENT(CharacterSwitchSkillTrigger)

void CharacterSwitchSkillTrigger::LateFrame() {
  auto skill = ParentSkillEntity();
  if (!skill || !mySourceCharacter() || mySwitchInterval <= 0 || mySkillCount <= 0) return;
  // The skills take turns, each for mySwitchInterval seconds.
  int32_t index = ClampTo<int32_t>(TimeManager::CalcTimeElapsed(skill->StartTime()) / mySwitchInterval) % mySkillCount;
  if (run.index != index) {  // The first skill stands out from the start, so nothing is told of it then.
    run.index = index;
    mySourceCharacter()->FireSkillSelected(index);  // Its icon beside the character stands out now.
  }
}

// Gives the source another face, such as a laughing one.
struct ChangeFacTrigger : BaseTrigger {
  float myDuration = 1;  // seconds; 0 or less: until the effect is ended
  Text myFaceName = FaceAgent::NormalFace;
  bool myChangeToNormalOnEnd = true;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(ChangeFacTrigger, BaseTrigger, myDuration, myFaceName, myChangeToNormalOnEnd)
};
REGISTER_COMPONENT(ChangeFacTrigger)

void ChangeFacTrigger::OnTriggerStart() {
  auto face = mySource()->Get<FaceAgent>();
  if (!face) return;  // The effect changes nothing, and lasts until something else ends it.
  face->ChangeFace(myFaceName);
  if (myDuration <= 0) return;
  // The effect begins to end now, and its fade-out lasts as long as the face.
  Info().myFadeoutTime = myDuration;
  EndAndDestroy();
}

void ChangeFacTrigger::OnTriggerEnd() {
  if (auto* face = TriggerKit::Get<FaceAgent>(mySource()); face && myChangeToNormalOnEnd)
    face->ChangeFace(FaceAgent::NormalFace);
}

// ---- the weapon in the source's hand

struct WeaponTriggerBase : BaseTrigger {
  struct {
    Weak<Weapon> weapon;  // weapon that the effect has changed
    Weak<WeaponTrail> trail;
  } run;
  Weapon* WeaponInHand() const { return TriggerKit::WeaponInHand(mySourceCharacter()); }
  TRIGGER(WeaponTriggerBase, BaseTrigger)
};
REGISTER_COMPONENT(WeaponTriggerBase)

struct HideWeaponTrigger : WeaponTriggerBase {
  VisibleFlagType myVisibleFlagType = VisibleFlagType::HideWeapon;
  List<int32_t> KeepVisibleWeapon;  // class ids of weapons that are not hidden
  bool myShow = false;              // true: shows the weapon again instead
  bool myMutex = true;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(HideWeaponTrigger, WeaponTriggerBase, myVisibleFlagType, KeepVisibleWeapon, myShow, myMutex)
};
REGISTER_COMPONENT(HideWeaponTrigger)

void HideWeaponTrigger::OnTriggerStart() {
  if (myMutex) EndOthersOnSource(GetClass());  // An earlier effect shows the weapon again.
  auto* weapon = WeaponInHand();
  if (!weapon || (!myShow && KeepVisibleWeapon.contains(weapon->myClassId()))) return;
  weapon->SetVisible(myShow, VisibleFlag::Of(myVisibleFlagType));
  if (!myShow) run.weapon = weapon;  // OnTriggerEnd shows it again.
}

void HideWeaponTrigger::OnTriggerEnd() {
  if (run.weapon) run.weapon->SetVisible(true, VisibleFlag::Of(myVisibleFlagType));
}

struct WeaponAnimTrigger : WeaponTriggerBase {
  Text myAnim;
  float transitionDuration = 0.05f;
  void OnTriggerStart() override;
  COMPONENT(WeaponAnimTrigger, WeaponTriggerBase, myAnim, transitionDuration)
};
REGISTER_COMPONENT(WeaponAnimTrigger)

void WeaponAnimTrigger::OnTriggerStart() {
  if (WeaponInHand()) WeaponInHand()->PlayAnimation(myAnim, transitionDuration);
  EndAndDestroy();
}

struct WeaponAnimParamTrigger : WeaponTriggerBase {
  Text myAnimParam;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(WeaponAnimParamTrigger, WeaponTriggerBase, myAnimParam)
};
REGISTER_COMPONENT(WeaponAnimParamTrigger)

void WeaponAnimParamTrigger::OnTriggerStart() {
  run.weapon = WeaponInHand();
  if (KeepRunningIf(bool(run.weapon))) run.weapon->AnimatorSetBool(myAnimParam, true);
}

void WeaponAnimParamTrigger::OnTriggerEnd() {
  if (run.weapon) run.weapon->AnimatorSetBool(myAnimParam, false);
}

// Runs the effect that the skin of the weapon in hand adds to its blows, if there is such a skin.
struct WeaponSkinEffectTrigger : WeaponTriggerBase {
  void OnTriggerStart() override;
  COMPONENT(WeaponSkinEffectTrigger, WeaponTriggerBase)
};
REGISTER_COMPONENT(WeaponSkinEffectTrigger)

void WeaponSkinEffectTrigger::OnTriggerStart() {
  if (auto* weapon = WeaponInHand())
    TriggerManager::ExecuteTrigger(weapon->GetWeaponSkinEffectTrigger(), weapon->node, myTarget(), myParentObject(),
                                   myParam(), OwnParent());
  EndAndDestroy();
}

struct WeaponTrailTrigger : WeaponTriggerBase {
  float myFadeoutTime = 0.2f;
  void OnTriggerStart() override;
  void OnTriggerEnd() override;
  COMPONENT(WeaponTrailTrigger, WeaponTriggerBase, myFadeoutTime)
};
REGISTER_COMPONENT(WeaponTrailTrigger)

void WeaponTrailTrigger::OnTriggerStart() {
  if (WeaponInHand()) run.trail = TriggerKit::Get<WeaponTrail>(WeaponInHand()->myTrail);
  if (KeepRunningIf(bool(run.trail))) run.trail->Start();
}

void WeaponTrailTrigger::OnTriggerEnd() {
  if (run.trail) run.trail->StopSmoothly(myFadeoutTime);
}

// Scales the weapon. Growth that it has already shortens the time, and so does a faster skill.
struct WeaponScaleTrigger : BaseTrigger {
  float myFromScale = 0, myToScale = 0, myStartTime = 0, myDuration = 0;
  bool myUseOriginScale = true, myRestoreScaleWhileBreak = false, myUpdateIndicate = false;
  struct {
    Weak<Weapon> weapon;
    float from = 0, to = 0, seconds = 0, elapsed = 0;
  } run;
  void OnTriggerStart() override;
  void LateFrame() override { UpdateTransform(); }
  void UpdateTransform();
  void OnTriggerEnd() override;
  void ScaleAimMarks(float scale);
  TRIGGER(WeaponScaleTrigger, BaseTrigger, myFromScale, myToScale, myStartTime, myDuration, myUseOriginScale,
          myRestoreScaleWhileBreak, myUpdateIndicate)
};
REGISTER_COMPONENT(WeaponScaleTrigger)

void WeaponScaleTrigger::OnTriggerStart() {
  // The source is the weapon itself, or the character who holds it.
  run.weapon = TriggerKit::WeaponInHand(mySourceCharacter());
  if (!run.weapon) run.weapon = mySource()->Get<Weapon>();
  if (!KeepRunningIf(bool(run.weapon))) return;
  run.from = myUseOriginScale ? run.weapon->myScale : myFromScale;
  bool keepsSize = myUseOriginScale && myToScale == 0;  // The template names no size to reach.
  run.to = keepsSize ? run.from : myToScale;
  // myDuration is meant for the way from myFromScale. If the weapon has grown already, only a part of it is left.
  float speed = ParentSkillEntity() ? ParentSkillEntity()->Speed : 1;
  bool measurable = run.from != run.to && run.to != myFromScale && speed > 0;
  run.seconds = measurable ? myDuration * (run.to - run.from) / (run.to - myFromScale) / speed : myDuration;
  if (run.seconds > 0) return UpdateTransform();
  run.weapon->UpdateScaleFake(run.to);  // only shows the size; the weapon's record keeps the real one
  EndAndDestroy();
}

// Shows the weapon in its size of this moment. It begins to grow or shrink after myStartTime seconds.
void WeaponScaleTrigger::UpdateTransform() {
  if (!run.weapon || run.seconds <= 0) return;
  run.elapsed += FrameTime::delta;
  if (run.elapsed <= myStartTime) return;
  float share = std::min(1.f, (run.elapsed - myStartTime) / run.seconds);
  float shownScale = run.weapon->UpdateScaleFake(std::lerp(run.from, run.to, share));
  ScaleAimMarks(shownScale);
}

void WeaponScaleTrigger::OnTriggerEnd() {
  if (mySourceCharacter()) ScaleAimMarks(1);  // Without a character nobody aims any more.
  if (myRestoreScaleWhileBreak && run.weapon) run.weapon->UpdateGameObjectScale(/*smooth=*/true);
}

// With myUpdateIndicate the marks of the aim on the ground have the size of the weapon, too.
void WeaponScaleTrigger::ScaleAimMarks(float scale) {
  if (auto indicators = IndicateManager::Instance(); indicators && myUpdateIndicate)
    indicators->UpdateIndicateScale(scale);
}

// Lets a weapon that waits to be taken float up and down and spin, as far as its template says.
struct WeaponSpawnTrigger : BaseTrigger {
  AnimationCurve myFloatCurve;
  float myFloatDuration = 0;
  struct {
    Weak<Weapon> weapon;
    Vector3 center;
    float phase = 0;
    Quaternion spin = Quaternion::Identity();
  } run;
  // Seconds of one swing. Without a time of its own the weapon hardly moves.
  float Duration() const { return myFloatDuration > 0 ? myFloatDuration : 1000; }
  void OnTriggerStart() override;
  void EachFrame() override;
  TRIGGER(WeaponSpawnTrigger, BaseTrigger, myFloatCurve, myFloatDuration)
};
REGISTER_COMPONENT(WeaponSpawnTrigger)

void WeaponSpawnTrigger::OnTriggerStart() {
  run = {mySource()->Get<Weapon>(), mySource()->Position()};
  if (run.weapon) mySource()->SetLocalScale(run.weapon->mySpawnScale);
}

void WeaponSpawnTrigger::EachFrame() {
  auto* weapon = run.weapon.get();
  if (weapon && weapon->mySpawnRotationSpeed != Vector3()) {
    auto info = GameEntityManager::GetInfo<WeaponInfo>(weapon->myClassId());
    run.spin = (run.spin * Quaternion::Euler(weapon->mySpawnRotationSpeed * FrameTime::delta)).Normalized();
    weapon->node->SetRotation(run.spin * Quaternion::Euler(info ? info->SpawnRotation : Vector3()));
  }
  if (weapon && weapon->mySpawnFloatOffset != Vector3()) {
    run.phase = std::fmod(run.phase + FrameTime::delta / Duration(), 1.f);
    Vector3 offset = weapon->mySpawnFloatOffset;
    weapon->node->SetPosition(
        Vector3::Lerp(run.center + offset, run.center - offset, myFloatCurve.Evaluate(run.phase)));
  }
}

// Beside a WeaponTrail of an attached object: the faster its source spins, the longer and finer the trail.
struct XWeaponTrailParamBySourceRotate : Component, ISourceSetter {
  int32_t myBaseMaxFrame = 0, myBaseGranularity = 0, myBaseSpeed = 0, myMaxSpeed = 0;
  float myTopMaxFrame = 0, myTopGranularigy = 0;
  Weak<ActionAgent> myActionAgent;
  float myPreSpeed = 0;
  void SetSource(Weak<Node> source) override;
  void EachFrame() override;
  COMPONENT(XWeaponTrailParamBySourceRotate, Component, myBaseMaxFrame, myTopMaxFrame, myBaseGranularity,
            myTopGranularigy, myBaseSpeed, myMaxSpeed)
};
REGISTER_COMPONENT(XWeaponTrailParamBySourceRotate)

// Called by the effect that has attached the trail. `source` is who has cast its skill; without a skill, its own
// source.
void XWeaponTrailParamBySourceRotate::SetSource(Weak<Node> source) {
  myActionAgent = TriggerKit::ActionAgentOf(source);
}

void XWeaponTrailParamBySourceRotate::EachFrame() {
  if (!myActionAgent) return;
  float speed = TriggerKit::RotateSpeed(*myActionAgent);
  if (myPreSpeed == speed) return;
  myPreSpeed = speed;
  float share = std::clamp(
      (speed - static_cast<float>(myBaseSpeed)) / static_cast<float>(std::max(1, myMaxSpeed - myBaseSpeed)), 0.f, 1.f);
  auto trail = node->Get<WeaponTrail>();
  trail->maxFrame = ClampTo<int32_t>(std::lerp(static_cast<float>(myBaseMaxFrame), myTopMaxFrame, share));
  trail->granularity = ClampTo<int32_t>(std::lerp(static_cast<float>(myBaseGranularity), myTopGranularigy, share));
}
