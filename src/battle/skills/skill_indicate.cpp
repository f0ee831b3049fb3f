#include "battle/skills/skill_indicate.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/weapon.h"
#include "battle/skills/indicate_manager.h"
#include "battle/skills/skill_lookup.h"
#include "battle/triggers/trigger_helper.h"
#include "battle_ui/hud/cancel_skill_region.h"
#include "engine/navigation.h"
#include "engine/renderer.h"
#include "model/formula.h"
#include "ui/effects/tween_kinds.h"

REGISTER_COMPONENT(SkillIndicate)
REGISTER_COMPONENT(RaycastIndicate)
REGISTER_COMPONENT(BowIndicate)
REGISTER_COMPONENT(MultiIndicateScaler)
REGISTER_COMPONENT(MultiIndicateTrackScaler)

// ---- one mark

// Without a region, as for the marks of others, the mark can't be cancelled.
void SkillIndicate::Init(const Weak<CancelSkillRegion>& cancelRegion, Ptr<const SkillIndicateInfo> indicateInfo) {
  myIndicateInfo = indicateInfo;
  myScale = myRoot->LocalScale();
  if (cancelRegion) cancelRegion->OnSkillCancelStateChanged.Add(this, &SkillIndicate::HandleCancel);
  HandleCancel(cancelRegion && cancelRegion->Canceled());
}

void SkillIndicate::HandleCancel(bool cancel) {
  myCanceled = cancel;
  ShowState(cancel ? SkillIndicateState::CancelOrDisable : SkillIndicateState::Normal);
}

void SkillIndicate::SetState(SkillIndicateState state) {
  if (!myCanceled) ShowState(state);
}

void SkillIndicate::ShowState(SkillIndicateState state) {
  myState = state;
  // The last look serves all states that have none of their own.
  size_t shown = std::min(static_cast<size_t>(state), myIndicate.size() - 1);
  for (size_t i = 0; i < myIndicate.size(); ++i) myIndicate[i]->SetActive(i == shown);
}

void SkillIndicate::SetOffset(const Vector3& offset) {
  myOffset = offset;
  myRoot->SetLocalPosition(myIndicateInfo->ScaleOffsetByGlobalScale ? offset * myGlobalScale : offset);
}

// Some templates scale their parts in a way of their own. The global scale is the size of the character or his weapon.
void SkillIndicate::SetScale(const Vector3& scale) {
  myScale = scale;
  if (auto scaler = myRoot->Get<IIndicateScaler>())
    scaler->SetScale(scale * myGlobalScale);
  else
    myRoot->SetLocalScale(scale * myGlobalScale);
}

// The character or his weapon has another size now, and the mark is scaled by it.
void SkillIndicate::SetGlobalScale(float scale) {
  myGlobalScale = scale;
  SetScale(myScale);
  SetOffset(myOffset);
}

void RaycastIndicate::SetTimeScale(float timeScale) { myTimeScale = timeScale; }

void RaycastIndicate::EachFrame() {
  myLastTime += FrameTime::delta;  // seconds since the line has appeared
  bool turned = myLastRot != node->Rotation();
  myLastRot = node->Rotation();
  Trace();

  float span = myMaxLength - myMinLength;
  float duration = myDuration * myTimeScale;
  float grown = duration > 0 ? std::min(1.f, static_cast<float>(FrameTime::now - myStartTime) / duration) : 1;
  myLength = std::max(myMinLength, std::min(myRaycastLimitLength, myMinLength + span * grown));
  // The animation shows the line from its shortest to its longest, and stands still at its present length.
  for (auto& animator : mySampleObj) {
    animator->speed = 0;
    animator->Play(myAnimation, /*layer=*/0, span > 0 ? (myLength - myMinLength) / span : 1);
    animator->Step(0);
  }
  if (myStaticFadeout && !myStaticFadeoutCurve.keys.empty()) Fade(turned);
}

// Finds how long the line may be before it meets a wall. Like shots, it goes on over ground where nobody can ever walk.
// All lengths of the line are kept without its scale, which is Size().
void RaycastIndicate::Trace() {
  myRaycastLimitLength = myMaxLength;
  auto mesh = NavMesh::Current();
  auto& game = MeManager::MainGame();
  if (!mesh || !game) return;
  // NavMask() has the areas that are closed now. Only the open ones let the line through.
  auto from = node->Position();
  auto hit = mesh->Raycast(from, from + node->Forward() * (myMaxLength * Size()), ~game->NavMask() | kNeverWalkedArea);
  if (hit.blocked) myRaycastLimitLength = hit.distance / Size();
}

// From myStaticFadeoutStartTime seconds on, the line fades by the template's curve while it isn't turned. Turning it
// shows it again.
void RaycastIndicate::Fade(bool turned) {
  if (myLastTime > myStaticFadeoutStartTime) myFadeoutTime += FrameTime::delta;
  if (turned) myFadeoutTime = 0;
  float alpha = myStaticFadeoutCurve.Evaluate(myFadeoutTime);
  if (myPreAlpha == alpha) return;
  myPreAlpha = alpha;
  for (auto& renderer : myRenderers) {
    auto material = renderer->OwnMaterial();
    material->SetColor(myShaderColorName, material->GetColor(myShaderColorName).WithAlpha(alpha));
  }
}

// The mark grows for as long as the weapon takes to charge, which depends on its kits, too.
void BowIndicate::Init(const Weak<CancelSkillRegion>& cancelRegion, Ptr<const SkillIndicateInfo> indicateInfo) {
  SkillIndicate::Init(cancelRegion, indicateInfo);
  auto me = MeManager::MainCharacter();
  if (me && me->myEquipAgent->myWeapon)
    myTween->duration *=
        Formula::GetFloatProp(PropsWithKits(*me, me->myEquipAgent->myWeapon), PropType::WeaponChargeTimeScale);
}

void MultiIndicateScaler::SetScale(const Vector3& scale) {
  for (auto& object : myScaleObjs) object->SetLocalScale(scale);
}

void MultiIndicateTrackScaler::SetScale(const Vector3& scale) {
  for (size_t i = 0; i < myScaleObjs.size(); ++i) {
    Vector3 toEnd = myLength * scale + myOffsets[i];  // The offset leads from the segment to the mark's origin.
    // Each segment is 1 unit long in its template, so its scale is its length.
    myScaleObjs[i]->SetLocalScale({1, 1, toEnd.Length()});
    myScaleObjs[i]->SetLocalRotation(Quaternion::LookRotation(toEnd));
  }
}

// ---- all marks of one aim

static Vector3 Uniform(float size) { return {size, size, size}; }

static void Remove(Weak<SkillIndicate>& mark) {
  if (mark) mark->node->Destroy();
  mark = nullptr;
}

// How many times as long as usual the mark grows. It keeps pace with the skill, which may take longer to charge.
static float TimeScaleOf(const SkillIndicateInfo& info, const PropMap& props) {
  auto prop = [&](PropType type, bool used = true) { return used ? Formula::GetFloatProp(props, type) : 1; };
  float speed = prop(PropType::SkillSpeedScale);
  return prop(PropType::WeaponChargeTimeScale, info.UseWeaponChargeTimeScale) *
         prop(PropType::SkillChargeTimeScale, info.UseSkillChargeTimeScale) * prop(PropType::SkillActionTimeScale) /
         (speed > 0 ? speed : 1);
}

// By how many metres the throw of what the character holds is longer than its mark's table says: some heroes throw far,
// and so do some kits. A weapon that comes back doesn't glide on at the end.
static float ExtraThrowLength(const MyCharacter& character) {
  auto& weapon = character.myEquipAgent->myWeapon;
  bool throwsFoe = !weapon || character.myActionAgent->IsCurrentActionType(MyActionType::CatchCharacter);
  auto props = PropsWithKits(character, throwsFoe ? nullptr : weapon);
  auto extra = [&](float length) { return Formula::THROW_DIST(props, length) - length; };
  if (throwsFoe) return extra(character.Info().ThrowCharacterLength);
  auto entity = weapon->myWeaponEntity();
  auto& info = entity->WeaponInfo()->ThrowInfo;
  bool returns = info.ReboundActionId > 0 || entity->IsThrowReturnBack();
  return extra(info.Dist) - (returns ? info.BrakingDist : 0);
}

IndicateUnit::IndicateUnit(MyCharacter& character, const SkillInfo& skillInfo, const SkillIndicateInfo& indicateInfo,
                           const Weak<CancelSkillRegion>& region)
    : myCharacter(&character), mySkill(skillInfo), myInfo(indicateInfo) {
  myPrePos = character.node->Position();
  myPreRot = character.node->Rotation();
  myTargetPos = myPrePos;
  myTargetRot = myPreRot;
  auto& manager = *IndicateManager::Instance();
  // The template of that name; `otherwise` if the marks name none of their own.
  auto custom = [&](const Text& name, const Weak<Node>& otherwise) {
    int index = name.empty() ? -1 : manager.myCustomIndicateNames.IndexOf(name);
    return index < 0 ? otherwise : manager.myCustomIndicatePrefabs[static_cast<size_t>(index)];
  };
  auto props = Props();
  // For a skill that the table of aims lacks, `reach` is 0 and `distScale` 1.
  auto reach = Formula::GetControlAttackRange(mySkill.ClassId, props);
  auto distScale = Formula::GetControlDistScale(mySkill.ClassId, props);
  bool moves = myInfo.DragType == IndicateDragType::Move;

  // The main mark is as large as what the skill hits, if that is known.
  float size = myInfo.Radius;
  if (reach.radius > 0)
    size = reach.radius;
  else if (moves)
    size = mySkill.AimHitRadius;

  // By their type the marks have other templates, and a main mark of another shape.
  Weak<Node> main = custom(myInfo.IndicateName, manager.myRangeSmallIndicate);
  Weak<Node> track;
  Vector3 scale = Uniform(size);
  const Vector3 oblong{myInfo.Size.x, 1, myInfo.Size.y};
  Vector3 offset = myInfo.Offset;
  switch (myInfo.Type) {
    case IndicateType::Circle:
      break;
    case IndicateType::Rect:
      main = manager.myRectIndicate;
      scale = oblong;
      break;
    case IndicateType::ArrowAttack:
      main = manager.myArrowIndicate;
      scale = oblong;
      break;
    case IndicateType::ArrowThrow:
      main = manager.myArrowThrowIndicate;
      scale = oblong + Vector3{0, 0, ExtraThrowLength(character)};
      break;
    case IndicateType::CircleWithTrack:
      track = custom(myInfo.TrackName, manager.myTrackIndicatePrefab);
      break;
    case IndicateType::Custom:
      track = custom(myInfo.TrackName, /*otherwise=*/nullptr);
      scale = Uniform(1);
      break;
    case IndicateType::CircleWithMove:
      track = custom(myInfo.TrackName, manager.myMoveTrackIndicatePrefab);
      offset.z += std::max(0.f, reach.minRange);
      break;
    default:
      main = manager.myDefaultIndicate;
      scale = Uniform(1);
  }

  myMain = Make(main, region);
  if (myMain) {
    myMain->SetScale(moves ? Uniform(size) : scale);
    myMain->SetOffset(offset);
    if (auto timed = myMain->node->Get<ITimeScaleObject>()) timed->SetTimeScale(TimeScaleOf(myInfo, props));
  }

  // The track leads from the character to the main mark.
  myTrack = Make(track, region);
  if (myTrack) {
    myTrack->node->SetPosition(TrackStart());
    myTrack->SetOffset({0, offset.y, 0});
    myTrack->SetScale({1, 1, offset.z});
  }

  // Two rings around the character show how far the skill reaches, and how near it can't strike.
  if (myInfo.RangeRadius > 0) myRange = Make(manager.myRangeLargeIndicate, region);
  if (myRange) {
    myRange->SetOffset({0, offset.y, 0});
    myRange->SetScale(
        Uniform((moves ? mySkill.MaxAimDist : myInfo.RangeRadius) * distScale.max * myInfo.TargetDistScale));
  }
  if (myInfo.HasMinRangeIndicate) myMinRange = Make(manager.myRangeSmallIndicate, region);
  if (myMinRange && moves) myMinRange->SetScale(Uniform(mySkill.MinAimDist * distScale.min * myInfo.TargetDistScale));
}

IndicateUnit::~IndicateUnit() {
  RemoveAllWithoutIndicate();
  Remove(myMain);
}

void IndicateUnit::RemoveAllWithoutIndicate() {
  for (auto* mark : {&myTrack, &myRange, &myMinRange}) Remove(*mark);
}

// A mark from its template, at the character; null without a template.
Weak<SkillIndicate> IndicateUnit::Make(const Weak<Node>& prefab, const Weak<CancelSkillRegion>& region) const {
  if (!prefab) return nullptr;
  Weak<SkillIndicate> mark = prefab->Copy()->Get<SkillIndicate>();
  mark->node->SetPosition(myCharacter->node->Position());
  mark->Init(region, &myInfo);
  return mark;
}

int32_t IndicateUnit::SkillId() const { return mySkill.ClassId; }
bool IndicateUnit::IsRefused() const { return myMain && myMain->CancelOrDisable(); }

PropMap IndicateUnit::Props() const {
  bool attack = myInfo.SkillType == IndicateSkillType::Attack;
  return PropsWithKits(*myCharacter, attack ? myCharacter->myEquipAgent->myWeapon : nullptr);
}

Vector3 IndicateUnit::TrackStart() const {
  auto* own = myCharacter->node;
  return (myInfo.TrackStartBone.empty() ? own : TriggerHelper::GetTransform(*own, myInfo.TrackStartBone))->Position();
}

void IndicateUnit::UpdateIndicateState(SkillIndicateState state) {
  if (!myMain) return;
  for (auto& mark : {myRange, myMinRange, myTrack, myMain})
    if (mark) mark->SetState(state);
}

// Takes a new aim. The marks are there at once or, if `smooth`, glide there in the next frames: the manager then calls
// UpdateIndicatePos(true) in each of them.
void IndicateUnit::UpdateIndicatePos(const Vector3& pos, const Quaternion& rot, bool smooth) {
  if (!myCharacter) return;
  auto own = myCharacter->node->Position();
  myTargetPos = own + (pos - own) * myInfo.TargetDistScale;
  myTargetRot = rot;
  if (!smooth) UpdateIndicatePos(/*smooth=*/false);
}

// Puts all marks where the last aim wants them or, if `smooth`, a bit nearer to that. Only smooth steps change the
// place from which the marks glide on (myPrePos, myPreRot). It begins at the character.
void IndicateUnit::UpdateIndicatePos(bool smooth) {
  if (!myMain || !myCharacter) return;
  if (smooth) {
    float t = std::min(1.f, FrameTime::delta * IndicateManager::Instance()->myLerpSpeed);
    myPrePos = Vector3::Lerp(myPrePos, myTargetPos, t);
    myPreRot = Quaternion::Lerp(myPreRot, myTargetRot, t);
  }
  auto own = myCharacter->node->Position();
  auto pos = smooth ? myPrePos : myTargetPos;
  auto rot = smooth ? myPreRot : myTargetRot;
  for (auto& ring : {myRange, myMinRange})
    if (ring) ring->node->SetPosition(own);
  if (myTrack) myTrack->node->SetPosition(TrackStart());

  // Some marks turn around the character. The others go to the aim point.
  if (myInfo.DragType == IndicateDragType::Rotate) {
    myMain->node->SetPosition(own);
    myMain->node->SetRotation(rot);
    if (myTrack) myTrack->node->SetRotation(rot);
    return;
  }
  myMain->node->SetPosition(pos);
  if (myInfo.UseLookRotation) myMain->node->SetRotation(Quaternion::LookRotation(pos - own));
  if (!myTrack) return;
  auto toPos = pos - myTrack->node->Position();
  myTrack->node->SetRotation(Quaternion::LookRotation(toPos));
  myTrack->SetScale({1, 1, toPos.Length()});
}

// The marks of a character's own skill grow with him, all others with his weapon.
void IndicateUnit::UpdateIndicateScale() {
  if (!myCharacter) return;
  auto& weapon = myCharacter->myEquipAgent->myWeapon;
  float scale = 1;
  if (myInfo.SkillType == IndicateSkillType::Character)
    scale = myCharacter->GetScale();
  else if (weapon)
    scale = weapon->GetScale();
  UpdateIndicateScale(scale);
}

// `scale`: the size of the character or of his weapon.
void IndicateUnit::UpdateIndicateScale(float scale) {
  if (myMain) myMain->SetGlobalScale(scale);
  if (myTrack && myInfo.TrackScale) myTrack->node->SetLocalScale(scale);
  if (myMinRange) myMinRange->node->SetLocalScale(scale);  // The nearest aim lies as much farther away.
  if (!myRange) return;
  myRange->node->SetLocalScale(scale);
  if (!mySkill.UpdateMaxAimDist) return;  // The reach of most skills doesn't change while they are aimed.
  float distScale = Formula::GetControlDistScale(mySkill.ClassId, Props()).max;
  myRange->SetScale(Uniform(mySkill.MaxAimDist * distScale * myInfo.TargetDistScale));
}
