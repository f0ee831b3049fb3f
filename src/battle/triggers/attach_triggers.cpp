// Kinds that hang an effect on a bone, and objects under the effect.
//
// An effect runs on its source, which is always there at the start and may be gone later. It may also have a target,
// and a parent skill: the cast that has started it. Its template fills the members that the line TRIGGER or COMPONENT
// lists. `run` holds what changes during a run, and is new at each start. KeepRunningIf ends the effect unless its
// condition holds, and returns whether it does.

#include "battle/match/utils.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/terrain/grass_manager.h"
#include "battle/triggers/trigger_kit.h"
#include "core/random_utils.h"
#include "engine/layers.h"
#include "engine/navigation.h"
#include "model/moving_entities.h"
#include "presentation/effect_parts.h"

static constexpr Vector3 kOne{1, 1, 1};

// ---- effects that hang on a bone

struct AttachToBoneTrigger : PositionTrigger, IAdditionalScale {
  float myMoveTime = -1;      // seconds that the effect follows the bone; below 0: always
  float myMoveLerpSpeed = 0;  // above 0: the effect lags behind the bone, by less the larger this is
  Text myBoneName;
  bool myScaleByParent = true, myAttachToSource = true, myUseHitPos = true, myUseGroundHeight = false;
  bool myUseHitRotation = false, myUseSkillScale = false, myScaleOffset = true, myUseTargetRotation = false;
  Vector3 myOffset, myRandomRotation, myRotation, myRotationMask = kOne;
  float myScale = 1;
  bool myHideWhileSourceInvisible = false, myHideWhileSourceFade = false, myHideWhileSourceWeaponInvisible = false;
  bool myFollowParentActive = true;
  bool myRaycast = false;  // the effect stays on the walkable ground,
  List<int32_t> myMask;    // in these navigation areas
  struct {
    Weak<Node> parent;
    Weak<MyGameObject> owner, weapon;  // objects whose visibility the effect follows
    List<Weak<Node>> hidden;           // the effect's children, which are hidden while the parent is switched off
    bool parentActive = true;
    float time = 0, skillScale = 1;
    Vector3 shift, prePos;  // from the bone to the point that was hit, and the last position
    Vector3 addedOffset;    // the parameter "addition_offset"; others may share it, and change it for the next effect
    std::optional<Quaternion> hitRot;
    Quaternion turn;
  } run;
  void OnTriggerStart() override;
  void LateFrame() override;
  void OnTriggerEnd() override;
  Pose ReadBone() const;
  void Place(Pose bone);
  void ShowChildren(bool shown);
  void WatchOwner();
  TRIGGER(AttachToBoneTrigger, PositionTrigger, myMoveTime, myMoveLerpSpeed, myBoneName, myScaleByParent,
          myAttachToSource, myUseHitPos, myUseGroundHeight, myUseHitRotation, myUseSkillScale, myScaleOffset, myOffset,
          myUseTargetRotation, myRandomRotation, myRotation, myRotationMask, myScale, myAddistionScale,
          myHideWhileSourceInvisible, myHideWhileSourceFade, myHideWhileSourceWeaponInvisible, myFollowParentActive,
          myRaycast, myMask)
};
REGISTER_COMPONENT(AttachToBoneTrigger)

void AttachToBoneTrigger::OnTriggerStart() {
  run.parent = TriggerHelper::GetParentObj(*this, myAttachToSource, myBoneName);
  if (!KeepRunningIf(bool(run.parent))) return;
  Pose bone = ReadBone();

  // The effect may sit at the point that was hit, and follow the bone from there.
  if (myUseHitPos) run.shift = Param<Vector3>("hit_pos").value_or(bone.pos) - bone.pos;
  if (myUseHitRotation) run.hitRot = Param<Quaternion>("hit_rotation");
  if (myUseSkillScale && ParentSkillEntity()) run.skillScale = ParentSkillEntity()->Scale;

  // A random rotation takes the place of the fixed one.
  auto upTo = [](float limit) { return RandomUtils::Range(0.f, limit); };
  auto& random = myRandomRotation;
  run.turn =
      Quaternion::Euler(random == Vector3() ? myRotation : Vector3{upTo(random.x), upTo(random.y), upTo(random.z)});

  run.prePos = bone.pos + run.shift;
  run.addedOffset = Param<Vector3>("addition_offset").value_or(Vector3());
  Place(bone);
  if (myFollowParentActive) ShowChildren(run.parent->IsActive());
  WatchOwner();
  FirePositionSet();  // The effect's other triggers may have waited for its place. They go on now.
}

Pose AttachToBoneTrigger::ReadBone() const {
  Pose bone = TriggerHelper::GetTransform(*this, run.parent, myBoneName);
  // An effect on the source may be turned like the same bone of the target.
  if (myUseTargetRotation && myAttachToSource)
    bone.rot = TriggerHelper::GetTransform(
                   *this, TriggerHelper::GetParentObj(*this, /*attachToSource=*/false, myBoneName), myBoneName, bone)
                   .rot;
  return bone;
}

// Puts the effect to the bone, with its offset, and with as much of rotation and size as the template wants.
void AttachToBoneTrigger::Place(Pose bone) {
  bone.pos += run.shift;
  bone.rot = run.hitRot.value_or(bone.rot);
  if (myRotationMask != kOne) bone.rot = Quaternion::Euler(bone.rot.EulerAngles() * myRotationMask);
  if (myMoveLerpSpeed > 0) {  // The effect lags behind the bone.
    run.prePos = Vector3::Lerp(run.prePos, bone.pos, FrameTime::delta * myMoveLerpSpeed);
    bone.pos = run.prePos;
  }

  float factor = 1;
  if (myUseSkillScale)
    factor = run.skillScale;
  else if (myScaleByParent)
    factor = bone.scale.x;
  Vector3 offset = myOffset + run.addedOffset;
  Vector3 pos = bone.pos + bone.rot * (myScaleOffset ? offset * factor : offset);

  // The effect may have to stay on the walkable ground, in the areas whose numbers are in myMask.
  if (auto mesh = myRaycast ? NavMesh::Current() : nullptr) {
    uint32_t areas = 0;
    for (int32_t area : myMask) areas |= 1u << (area & 31);
    pos = mesh->Nearest(pos, areas, /*maxDistance=*/100).value_or(pos);
  }

  node->SetPosition(myUseGroundHeight ? Utils::ToGround(pos) : pos);
  node->SetRotation(bone.rot * run.turn);
  // myAddistionScale is set by whoever stretches the whole effect to the reach of its skill (EffectRangeAdjuster).
  node->SetLocalScale(myAddistionScale * (myScale * factor));
}

// Hides the effect while its parent is switched off. Only what was shown before is shown again.
void AttachToBoneTrigger::ShowChildren(bool shown) {
  if (run.parentActive == shown) return;
  run.parentActive = shown;
  if (!shown)
    for (auto* child : node->Children())
      if (child->IsActiveSelf()) run.hidden.push_back(child);
  for (auto& child : run.hidden)
    if (child && !child->IsDoomed()) child->SetActive(shown);
  if (shown) run.hidden.clear();
}

// An effect may be hidden while its source, or the weapon in the source's hand, is. The messages OnParentVisible and
// OnParentFade then tell the other triggers of the effect, now and at each change.
void AttachToBoneTrigger::WatchOwner() {
  if (!myHideWhileSourceInvisible && !myHideWhileSourceFade && !myHideWhileSourceWeaponInvisible) return;
  run.owner = run.parent->GetAbove<MyGameObject>();
  if (run.owner && myHideWhileSourceInvisible) TriggerKit::RelayVisible(*this, *run.owner);
  auto* character = dynamic_cast<MyCharacter*>(run.owner.get());
  if (character && myHideWhileSourceFade) {
    auto relay = [this](GrassState state) { node->Send("OnParentFade", state); };
    if (auto grass = GrassManager::Instance(); grass && character->myEntity)
      if (auto state = grass->GetState(character->myCharacterEntity()); state != GrassState::Show) relay(state);
    character->OnFadeUpdated.Add(this, relay);
  }
  if (myHideWhileSourceWeaponInvisible) run.weapon = TriggerKit::WeaponInHand(character);
  if (run.weapon) TriggerKit::RelayVisible(*this, *run.weapon);
}

void AttachToBoneTrigger::LateFrame() {
  if (!run.parent) return;  // The effect stays where the bone was last, until something else ends it.
  if (myFollowParentActive) ShowChildren(run.parent->IsActive());
  run.time += DeltaTime();
  if (myMoveTime < 0 || run.time < myMoveTime) Place(ReadBone());
}

void AttachToBoneTrigger::OnTriggerEnd() {
  for (auto& watched : {run.owner, run.weapon})
    if (watched) watched->OnVisibleUpdated.RemoveAll(this);
  if (auto* character = dynamic_cast<MyCharacter*>(run.owner.get())) character->OnFadeUpdated.RemoveAll(this);
  // The instance will be used again, and then needs its children.
  ShowChildren(true);
}

// Hangs the source on the effect, so that it follows the effect's moves.
struct AttachSourceTrigger : BaseTrigger {
  bool myAttachRotation = false, myAttachScale = false, myAttachPos = true;
  void LateFrame() override;
  void OnTriggerEnd() override { MoveSource(); }  // The effect may have moved since the last LateFrame.
  void MoveSource();
  COMPONENT(AttachSourceTrigger, BaseTrigger, myAttachRotation, myAttachScale, myAttachPos)
};
REGISTER_COMPONENT(AttachSourceTrigger)

// The source goes where the effect goes. Without a source the effect ends.
void AttachSourceTrigger::LateFrame() {
  if (mySource()) return MoveSource();
  // The source should last as long as the skill that moves it. So it is an error if the source is gone although this
  // effect hasn't begun to end.
  bool isEnding = Info().myEnd;
  if (myParentSkill() && !isEnding)
    LogUtils::Error("AttachSourceTrigger end, skill = {}", myParentSkill()->GetSkillID());
  EndAndDestroy();
}

// Puts the source to where the effect is, if there still is a source.
void AttachSourceTrigger::MoveSource() {
  if (!mySource()) return;
  if (myAttachPos) mySource()->SetPosition(node->Position());
  if (myAttachRotation) mySource()->SetRotation(node->Rotation());
  if (myAttachScale) mySource()->SetLocalScale(node->LocalScale());
}

// ---- an attached object, which is driven by the effect's clock

struct AttachObjectTrigger : BaseTrigger {
  static inline bool myGEnable = true;  // false: no effect attaches objects
  static void SetEnable(bool enable);

  Weak<Node> myObjPrefeb;
  Weak<Node> myEffectTrigger;  // effect that runs on the attached object
  bool myUseParentSkill = false;
  int32_t myFadeoutTrigger = 0;  // id of an effect that runs on the object when this effect ends
  Weak<Node> myFadeoutTriggerPrefab;
  float myShowObjectDelay = 0;
  bool myUseTargetTransform = false;
  Vector3 myAttachTargetOffset;
  bool myUseGunDistanceScale = false, myUseGunBulletSizeScale = false, myUseGunBulletWidthScale = false;
  bool myUseAttackRangeScale = true, myParticleScale = true, myParticleFadeout = true, myParticleSimulate = true;
  Text myLayer, myNotifyGlobalKey;
  struct {
    Weak<Node> object;
    List<Weak<ParticleSystem>> particles;
    Weak<EffectRangeAdjuster> rangeAdjuster;
    List<Weak<Renderer>> hidden, faded;
    bool visible = true, isFadeoutPlayed = false;
    bool isRegistered = false;  // other effects find the object by myNotifyGlobalKey
    GrassState grassState = GrassState::Show;
    float late = 0, hiddenTime = 0;
  } run;

  Weak<Node> myObject() const { return run.object; }
  virtual Weak<Node> GetPrefab() const { return myObjPrefeb; }
  virtual void CreateCommonObject();
  void OnTriggerFastForward(float time) override { run.late += time; }
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerFadeout(float fadeoutTime) override;
  void OnTriggerEnd() override;
  void CreateObject();
  void UpdateRange();
  void UpdateSpeed();
  void Unregister();
  void PlayFadeoutEffects();
  List<Weak<Renderer>> Renderers() const;
  void OnParentVisible(bool visible);
  void OnParentFade(GrassState state);
  void OnFadeOut(float fadeOutTime);
  MESSAGES(OnParentVisible, OnParentFade, OnFadeOut)
  TRIGGER(AttachObjectTrigger, BaseTrigger, myUseParentSkill, myFadeoutTrigger, myShowObjectDelay, myUseTargetTransform,
          myAttachTargetOffset, myUseGunDistanceScale, myUseGunBulletSizeScale, myUseGunBulletWidthScale,
          myUseAttackRangeScale, myParticleScale, myParticleFadeout, myParticleSimulate, myLayer, myNotifyGlobalKey,
          Optional, myObjPrefeb, myEffectTrigger, myFadeoutTriggerPrefab)
};
REGISTER_COMPONENT(AttachObjectTrigger)

void AttachObjectTrigger::SetEnable(bool enable) { myGEnable = enable; }

void AttachObjectTrigger::OnTriggerStart() {
  if (!KeepRunningIf(myGEnable && GetPrefab())) return;
  // Another trigger may place the effect, now or later. The object is made when that is done.
  PositionTrigger::WhenPlaced(this, &AttachObjectTrigger::CreateObject);
  if (IsRunning()) EachFrame();  // If the object is there already, this frame counts for it, too.
}

// Copies the object and puts it to its place. CreateObject does the rest; derived kinds may add something in between.
void AttachObjectTrigger::CreateCommonObject() {
  Node* object = TriggerKit::CreateShownCopy(GetPrefab(), node);
  run.object = object;
  if (!object) return;

  bool atTarget = myUseTargetTransform && myTarget();
  Node& poseSource = atTarget ? *myTarget() : *node;
  object->SetPosition(poseSource.Position() + poseSource.Rotation() * (atTarget ? myAttachTargetOffset : Vector3()));
  object->SetRotation(poseSource.Rotation());

  auto setLayer = [](auto& self, Node& below, int32_t layer) -> void {
    below.layer = layer;
    for (auto* child : below.Children()) self(self, *child, layer);
  };
  if (!myLayer.empty()) setLayer(setLayer, *object, Layers::NumberOf(myLayer));

  // Thick bullets have a thick effect. With myUseGunBulletSizeScale it gets longer as well.
  auto gun = TriggerKit::ParentGunSkill(*this);
  float width = gun && (myUseGunBulletSizeScale || myUseGunBulletWidthScale) ? gun->GunBulletSizeScale : 1;
  object->SetLocalScale({width, width, myUseGunBulletSizeScale ? width : 1});
  if (myParticleScale) Utils::ParticleScalePrepare(*object);  // The particles grow and shrink with the object.
  run.rangeAdjuster = object->GetBelow<EffectRangeAdjuster>();
}

// The effect has its place: makes the object, and sets it going as fast and as far as the effect is.
void AttachObjectTrigger::CreateObject() {
  CreateCommonObject();
  if (!run.object) return;
  Node& object = *run.object;

  run.isRegistered = !myNotifyGlobalKey.empty();
  if (run.isRegistered) TriggerManager::Instance()->NotifyAddGlobalObject(*this, myNotifyGlobalKey, &object);
  if (myShowObjectDelay > 0) object.SetActive(false);  // EachFrame shows it after the delay.
  Node* effectsParent = myUseParentSkill && myParentSkill() ? myParentSkill()->node : node;
  TriggerManager::ExecuteTrigger(myEffectTrigger, /*source=*/&object, /*target=*/&object, effectsParent, myParam(),
                                 this, run.late);

  // These messages may have come before the object was there.
  if (!run.visible) OnParentVisible(false);
  if (run.grassState != GrassState::Show) OnParentFade(run.grassState);
  if (auto gun = TriggerKit::ParentGunSkill(*this); gun && myUseGunDistanceScale)
    Utils::ScaleParticleDistance(object, gun->GunDistanceScale);
  Info().OnSpeedScaleChanged.Add(this, [this](TriggerInfo&) { UpdateSpeed(); });
  if (SpeedScale() != 1) UpdateSpeed();

  // The object catches up with the time by which the effect has started too late.
  float late = run.late * SpeedScale();
  for (auto* particles : object.GetAll<ParticleSystem>(/*includeInactive=*/true)) {
    run.particles.push_back(particles);
    if (myParticleSimulate) particles->SimulateByHand(late);  // From now on only EachFrame moves them.
  }
  if (late > 0)
    for (auto* animator : object.GetAll<Animator>()) animator->Step(late);
  if (auto timed = object.Get<ITimeScaleObject>()) timed->SetTimeScale(TriggerHelper::GetTimeScale(*this));
  for (auto* setter : object.GetAll<ISourceSetter>(/*includeInactive=*/true))
    setter->SetSource(TriggerHelper::GetTriggerSource(*this));
}

void AttachObjectTrigger::EachFrame() {
  if (!run.object) return;
  if (myShowObjectDelay > 0 && run.hiddenTime <= myShowObjectDelay) {
    run.hiddenTime += DeltaTime();
    if (run.hiddenTime > myShowObjectDelay) run.object->SetActive(true);
  }
  if (myParticleSimulate)  // These particles follow the effect's own clock.
    for (auto& particles : run.particles)
      if (particles && particles->IsActive()) particles->Simulate(DeltaTime());
  if (run.rangeAdjuster) UpdateRange();
}

// Stretches the object to the reach of the skill or, without myUseAttackRangeScale, as far as the next wall. A range
// holds width, height and length. For a skill all three are factors; for a wall the length is in world units.
void AttachObjectTrigger::UpdateRange() {
  auto& adjuster = *run.rangeAdjuster;
  if (myUseAttackRangeScale) {
    if (auto skill = ParentSkillEntity()) adjuster.SetCurRange(skill->AttackRangeScale);
    return;
  }
  auto mesh = NavMesh::Current();
  Vector3 from = node->Position();
  auto hit = mesh ? mesh->Raycast(from, from + node->Forward() * adjuster.GetDefRange().z) : NavMesh::Hit();
  adjuster.SetCurRange(hit.blocked ? Vector3{1, 1, hit.distance} : adjuster.GetDefRange());
}

// Lets the object's animations run as fast as the effect.
void AttachObjectTrigger::UpdateSpeed() {
  if (!run.object) return;
  for (auto* animator : run.object->GetAll<Animator>(/*includeInactive=*/true)) animator->speed = SpeedScale();
  for (auto* scaled : run.object->GetAll<SpeedScaledObj>(/*includeInactive=*/true)) scaled->mySpeedScale = SpeedScale();
}

// All that the effect draws: its own shown renderers, and those of the attached object, hidden ones too. Until that
// object is there, the effect counts as drawing nothing.
List<Weak<Renderer>> AttachObjectTrigger::Renderers() const {
  if (!run.object) return {};
  auto renderers = node->GetAll<Renderer>();
  std::erase_if(renderers, [&](auto* renderer) { return renderer->node->IsBelow(*run.object); });
  auto attached = run.object->GetAll<Renderer>(/*includeInactive=*/true);
  renderers.insert(renderers.end(), attached.begin(), attached.end());
  return {renderers.begin(), renderers.end()};
}

// A message: the object on which the effect hangs is hidden or shown again.
void AttachObjectTrigger::OnParentVisible(bool visible) {
  run.visible = visible;
  if (!visible) run.hidden = Renderers();
  for (auto& renderer : run.hidden)
    if (renderer) renderer->SetEnabled(visible);
}

// A message: who carries the effect goes into grass or comes out of it.
void AttachObjectTrigger::OnParentFade(GrassState state) {
  run.grassState = state;
  auto grass = GrassManager::Instance();
  if (!grass) return;
  auto fadedBefore = run.faded;
  run.faded = state == GrassState::Fade ? Renderers() : List<Weak<Renderer>>();
  for (auto& renderer : fadedBefore)
    if (renderer) grass->DestroyFade(renderer);
  for (auto& renderer : run.faded) grass->CreateFade(renderer);
}

// The effect ends soon, as the message of a TimeToLiveTrigger may tell: no new particles come.
void AttachObjectTrigger::OnFadeOut(float /*fadeOutTime*/) {
  for (auto& particles : run.particles)
    if (particles && myParticleFadeout) particles->emission = false;
}

// The effect begins to fade out, which takes `fadeoutTime` seconds.
void AttachObjectTrigger::OnTriggerFadeout(float fadeoutTime) {
  Unregister();
  // A message for components of the object that fade by themselves. So far no component of the client takes it.
  if (run.object) run.object->Send("OnBreakRender", fadeoutTime);
  PlayFadeoutEffects();
  OnFadeOut(fadeoutTime);
}

void AttachObjectTrigger::OnTriggerEnd() {
  // The effect's own renderers are used again, so they must be seen and whole.
  OnParentVisible(true);
  if (!run.faded.empty()) OnParentFade(GrassState::Show);
  Unregister();

  auto manager = TriggerManager::Instance();
  // Without a fade-out the effects with which the object vanishes start only now. They need the object, and have to
  // destroy it themselves.
  bool handsOver = run.object && !run.isFadeoutPlayed && manager &&
                   (myFadeoutTriggerPrefab || manager->GetPrefabByTriggerID(myFadeoutTrigger));
  if (handsOver) {
    run.object->SetParent(nullptr);
    PlayFadeoutEffects();
  } else {
    TriggerKit::Destroy(run.object);
  }
  run.object = nullptr;
}

// From now on other effects don't find the object by myNotifyGlobalKey.
void AttachObjectTrigger::Unregister() {
  auto manager = TriggerManager::Instance();  // null while the scene is closed
  if (!manager || !run.isRegistered) return;
  run.isRegistered = false;
  manager->NotifyRemoveGloablObject(*this, myNotifyGlobalKey);
}

// Starts the effects by which the object vanishes, but only once.
void AttachObjectTrigger::PlayFadeoutEffects() {
  if (run.isFadeoutPlayed) return;
  run.isFadeoutPlayed = true;
  TriggerManager::ExecuteTrigger(myFadeoutTrigger, /*source=*/run.object, /*target=*/run.object);
  TriggerManager::ExecuteTrigger(myFadeoutTriggerPrefab, /*source=*/run.object, /*target=*/run.object);
}

// Attaches one object for the player's own side and another one for enemies.
struct AttachObjectByFactionTrigger : AttachObjectTrigger {
  Weak<Node> mySelfObj, myEnermyObj;
  Weak<Node> GetPrefab() const override;
  COMPONENT(AttachObjectByFactionTrigger, AttachObjectTrigger, mySelfObj, myEnermyObj)
};
REGISTER_COMPONENT(AttachObjectByFactionTrigger)

Weak<Node> AttachObjectByFactionTrigger::GetPrefab() const {
  if (!mySourceCharacter()) return {};
  return mySourceCharacter()->GetFaction() == MeManager::Faction() ? mySelfObj : myEnermyObj;
}

// Runs a second effect on the attached object, if there is one.
struct AttachObjectWithTrigger : AttachObjectTrigger {
  Weak<Node> triggerPrefab;
  void CreateCommonObject() override;
  COMPONENT(AttachObjectWithTrigger, AttachObjectTrigger, triggerPrefab)
};
REGISTER_COMPONENT(AttachObjectWithTrigger)

void AttachObjectWithTrigger::CreateCommonObject() {
  AttachObjectTrigger::CreateCommonObject();
  TriggerManager::ExecuteTrigger(triggerPrefab, /*source=*/run.object, /*target=*/run.object, /*parentObj=*/mySource(),
                                 myParam(), this);
}

// ---- a ring of copies that grows

struct AttachObjectAroundTrigger : BaseTrigger {
  Weak<Node> myPrefab;
  int32_t myMaxTime = 0;  // seconds until the last step of the growth
  // It begins with myBaseCount copies. In myCountScale steps come myCountScaleBase more each, up to myMaxCount.
  int32_t myBaseCount = 0, myMaxCount = 0, myCountScaleBase = 0;
  float myCountScale = 0;
  // Their arc begins with myBaseRotRange degrees. In myRotRangeScale steps it grows by myRotRangeScaleBase each.
  float myBaseRotRange = 0, myRotRangeScale = 0, myRotRangeScaleBase = 0;
  float myScale = 0;
  Vector3 myOffset;
  Text myAttachFinishParam;  // flag that the source gets when the ring is closed (TriggerManager::AddGlobalParam)
  List<Weak<Node>> myPoolList;
  struct {
    List<Weak<Node>> copies;
    float elapsed = 0;
    bool grows = false;
  } run;
  void OnTriggerStart() override;
  void EachFrame() override;
  void OnTriggerEnd() override;
  void SpreadCopies(int32_t count, float range, bool bothEnds);
  TRIGGER(AttachObjectAroundTrigger, BaseTrigger, myPrefab, myBaseCount, myMaxCount, myBaseRotRange, myCountScale,
          myCountScaleBase, myRotRangeScale, myRotRangeScaleBase, myOffset, myMaxTime, myScale, myAttachFinishParam)
};
REGISTER_COMPONENT(AttachObjectAroundTrigger)

void AttachObjectAroundTrigger::OnTriggerStart() {
  if (!KeepRunningIf(bool(myPrefab))) return;
  SpreadCopies(myBaseCount, myBaseRotRange, /*bothEnds=*/false);
  // An earlier ring may have left the flag that says that it was closed. This takes it away.
  TriggerManager::Instance()->FetchGlobalParam(mySource(), myAttachFinishParam);
  run.grows = true;
}

// Places the copies evenly on an arc of `range` degrees, from end to end: at 360 the last one stands where the first
// one does. `bothEnds`: new copies are added at both ends in turn.
void AttachObjectAroundTrigger::SpreadCopies(int32_t count, float range, bool bothEnds) {
  for (int32_t added = 0; run.copies.Count() < count; ++added) {
    if (myPoolList.empty()) myPoolList.push_back(myPrefab->Copy(node));
    auto copy = myPoolList.back();
    myPoolList.pop_back();
    copy->SetActive(true);
    copy->SetLocalScale(myScale);
    run.copies.insert(bothEnds && added % 2 == 1 ? run.copies.begin() : run.copies.end(), copy);
  }

  float step = range / static_cast<float>(std::max(1, count - 1));
  float yaw = -range / 2;
  for (auto& copy : run.copies) {
    copy->SetLocalRotation(Quaternion::Euler(0, yaw, 0));
    copy->SetLocalPosition(copy->LocalRotation() * myOffset);
    yaw += step;
  }
}

void AttachObjectAroundTrigger::EachFrame() {
  if (!run.grows) return;
  auto skill = ParentSkillEntity();
  run.elapsed += DeltaTime();

  // The number of copies and their arc both grow by steps, to which the skill's properties can add. Only whole steps
  // count.
  float grown = std::min(1.f, run.elapsed / static_cast<float>(std::max(1, myMaxTime)));
  float countSteps = std::trunc(grown * (myCountScale + (skill ? skill->CastCountScale : 0)));
  float rangeSteps = std::trunc(grown * (myRotRangeScale + (skill ? skill->RotRangeScale : 0)));
  float count = countSteps * static_cast<float>(std::max(1, myCountScaleBase)) + static_cast<float>(myBaseCount);
  float range = std::min(360.f, rangeSteps * myRotRangeScaleBase + myBaseRotRange);

  // A larger arc alone moves nothing: the copies spread over it when the next ones come.
  if (int32_t wantedCount = std::min(myMaxCount, ClampTo<int32_t>(count)); wantedCount > run.copies.Count())
    SpreadCopies(wantedCount, range, /*bothEnds=*/true);
  run.grows = range < 360;
  // This flag tells the source's other effects that the ring is closed (BoolParamTrigger).
  if (!run.grows) TriggerManager::Instance()->AddGlobalParam(mySource(), myAttachFinishParam, /*value=*/true);
}

// Keeps the copies for the next run of this instance, which begins with an empty `run`.
void AttachObjectAroundTrigger::OnTriggerEnd() {
  for (auto& copy : run.copies) {  // They hang on this node, so they are there as long as it is.
    copy->SetActive(false);
    myPoolList.push_back(copy);
  }
}
