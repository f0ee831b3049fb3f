#include "battle/objects/weapon.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/flight_actions.h"
#include "battle/actions/skill_actions.h"
#include "battle/match/utils.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/entity_holders.h"
#include "battle/objects/game_object_manager.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "presentation/visible_judger.h"
#include "ui/parts.h"

REGISTER_COMPONENT(Weapon)

static void Place(Node& node, Node* parent, Vector3 position = {}, Quaternion rotation = Quaternion::Identity()) {
  node.SetParent(parent, /*keepWorld=*/false);
  node.SetLocalPosition(position);
  node.SetLocalRotation(rotation);
}

// ---- the weapon's life. DoStart is called once it has its entity, the record in the match, and DoRemove when that
// leaves the match.

void Weapon::FindMissingParts() {
  LooseObject::FindMissingParts();
  if (auto model = node->Child("Model"); model && myDefaultSkinObjs.IsAbsent()) myDefaultSkinObjs = {model};
}

void Weapon::Created() {
  LooseObject::Created();
  if (myFlyPart) {  // ResetFlyPart puts it back to this place.
    myFlyPartSlot = myFlyPart->Parent();
    myFlyPartPos = myFlyPart->LocalPosition();
    myFlyPartRot = myFlyPart->LocalRotation();
  }
  OnOwnerUpdated.Add(this, &Weapon::Weapon_OnOwnerUpdated);
}

void Weapon::DoStart() {
  LooseObject::DoStart();
  ListenToActions(true);
  SetMarkedInGrass(true);  // This comes first, as DoIdleEffect has to see whether the weapon is marked in grass.
  DoIdleEffect();
  auto entity = myWeaponEntity();
  // Some weapons close a navigation area until somebody takes them.
  if (entity->NavMask != -1) SetNavAreaClosed(entity->NavMask, /*closed=*/true);
  // The record may name a skin already, but the model that has just been made still shows the weapon's own look.
  int32_t own = entity->_ClassID;
  int32_t skin = std::exchange(entity->WeaponSkinId, own);
  mySkinDict[own] = {myDefaultSkinObjs, myRenderers, myAnimator, /*mySkinChangeEffect=*/{}};
  if (skin > 0 && skin != own) ChangeSkin(own, skin);
}

void Weapon::DoRemove(bool immediate) {
  myRemoved = true;  // From now on nothing marks the weapon as lying about.
  // A weapon that falls off the map vanishes without an effect, and so does one that doesn't stay for a moment.
  if (!myActionAgent->IsCurrentActionType(MyActionType::Fall) && myDestroyDelay > 0) PlayDestroyEffects();

  ListenToActions(false);  // OnRemove ends its actions, after which the weapon would be marked in grass again.
  myGlobalIdleEffectIns.End();
  SetMarkedInGrass(false);
  myGrassIdleEffectIns.End();
  myActionAgent->OnRemove();
  ResetFlyPart();  // a part that is still out would stay in the scene
  ResetNavMask();
  myPickTrigger.End();

  if (myRemoveIdleEffectDelayOnRemove > 0 && IsActive())  // Nothing runs on a hidden node.
    After(myRemoveIdleEffectDelayOnRemove, [this] { myIdleEffectIns.End(); });
  else
    myIdleEffectIns.End();
  LooseObject::DoRemove(immediate);
}

void Weapon::PlayDestroyEffects() {
  // Some weapons lie down first, the way they flew or their owner faces.
  auto flight = myActionAgent->GetAction<WeaponFlyAction>();
  if (myPutdownOnDestroy)
    Drop(node->Position(), !myOwner && flight ? Quaternion::LookRotation(flight->myDir) : GetServerRot());
  // In flight there is no time for the beginning of the effects. So many seconds of it are left out.
  auto param = TriggerParams::Of({{"fastForwardTime", flight ? std::max(0.f, myDestroyFastForwardWhenFly) : 0.f}});
  if (myUseDefDestroyEffect)
    PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myWeaponDestroyTrigger), param);
  PlayOnSelf(myDestroyEffectPrefab, param);
}

// ---- owner and look

void Weapon::SetOwner(Weak<MyCharacter> owner) {
  if (owner == myOwner) return;
  auto previous = std::exchange(myOwner, owner);
  OnOwnerUpdated(this, previous.get(), owner.get());
}

// The weapon takes the skin that the new owner's player has chosen for it. It keeps that when it is dropped, and also
// in the hands of somebody who has chosen none.
void Weapon::Weapon_OnOwnerUpdated(Weapon* weapon, MyCharacter* preOwner, MyCharacter* owner) {
  if (myChangeSkinEffect) myChangeSkinEffect->Destroy();
  myChangeSkinEffect = nullptr;
  auto character = owner ? owner->myCharacterEntity() : nullptr;
  auto player = character ? MeManager::Instance()->FindGamePlayer(character->PlayerID) : nullptr;
  int32_t chosen = player ? player->WeaponSkins.Get(myEntity->_ClassID) : 0;
  if (chosen > 0 && chosen != CurrentSkinId()) ChangeSkin(CurrentSkinId(), chosen);
}

int32_t Weapon::CurrentSkinId() const { return myWeaponEntity()->WeaponSkinId; }

// The look of a skin, which is loaded at its first use. Null if that fails.
const WeaponSkin* Weapon::FindOrBuildSkin(int32_t skinId) {
  if (auto* built = mySkinDict.Find(skinId)) return built;
  if (!GameEntityManager::GetInfo<WeaponSkinInfo>(skinId)) return nullptr;
  auto model = GameObjectManager::Instance()->InstantiteModel(skinId, /*pos=*/{}, Quaternion::Identity());
  if (!model) return nullptr;
  Place(*model, node);
  model->SetLocalScale(1);
  auto& skin = mySkinDict[skinId] = model->GetOrAdd<MyWeaponSkinInfo>()->myWeaponSkin;
  // The skin's template may name its parts itself. What it leaves out is found here.
  if (skin.mySkinObjs.IsAbsent()) skin.mySkinObjs = {model};
  if (!skin.myAnimator) skin.myAnimator = model->GetBelow<Animator>();
  if (skin.myRenderers.IsAbsent())
    for (auto* renderer : model->GetAll<Renderer>(/*includeInactive=*/true)) skin.myRenderers.push_back(renderer);
  return &skin;
}

// Shows another skin. Nothing changes if that skin can't be loaded.
void Weapon::ChangeSkin(int32_t currentSkinId, int32_t newSkinId) {
  auto* skin = FindOrBuildSkin(newSkinId);
  if (!skin) return;
  if (auto* current = mySkinDict.Find(currentSkinId)) Parts::Show(current->mySkinObjs, false);

  if (skin->mySkinChangeEffect && myOwner) {
    auto hand = myOwner->myAttachAgent->getBone(myPickBone);
    myChangeSkinEffect = skin->mySkinChangeEffect->Copy();
    Place(*myChangeSkinEffect, hand ? hand.get() : myOwner->node);
  }

  Parts::Show(skin->mySkinObjs, true);
  auto previous = std::exchange(myRenderers, skin->myRenderers);
  ShowRenderers(Visible());
  myAnimator = skin->myAnimator;
  myWeaponEntity()->WeaponSkinId = newSkinId;
  OnRendererUpdated(this, previous);  // comes last, as listeners ask which skin it is
}

int32_t Weapon::GetWeaponSkinEffectTrigger() const {
  auto skin = GameEntityManager::GetInfo<WeaponSkinInfo>(CurrentSkinId());
  return skin ? skin->SkinTriggerId : 0;
}

// Sets or takes away one reason to hide the weapon. It is seen while there is none.
void Weapon::SetVisible(bool shown, int32_t reason) {
  if (!VisibleFlag::SetShown(myHidingReasons, shown, reason)) return;  // It is seen or hidden as before.
  ShowRenderers(Visible());
  Parts::Show(myParticles, Visible());
  FireVisibleUpdated();
}

// While a skin is shown, no camera sees the default look, which the judger watches. The weapon then counts as seen.
bool Weapon::IsInCamera() const {
  return !myVisibleJudger || myVisibleJudger->myVisible || !myVisibleJudger->node->IsActive();
}

// ---- size

float Weapon::GetScale() const { return myWeaponEntity()->Scale; }

void Weapon::SetScale(float scale, bool smooth) {
  myWeaponEntity()->SetScale(scale);
  UpdateGameObjectScale(smooth);
}

// Shows the weapon in the size that its record has, at once or smoothly.
void Weapon::UpdateGameObjectScale(bool smooth) {
  myScaleCoro.Stop();
  if (smooth && IsActive())  // Nothing runs on a hidden node.
    Run(myScaleCoro, DelayUpdateGameObjectScale());
  else
    SetGameObjectScale(GetScale());
}

// Grows or shrinks to the present size within myScaleTime, fastest in the middle of it.
Routine Weapon::DelayUpdateGameObjectScale() {
  float from = node->Scale().x;
  for (float elapsed = FrameTime::delta; elapsed < myScaleTime; elapsed += FrameTime::delta) {
    SetGameObjectScale(std::lerp(from, GetScale(), MathUtils::SmoothPercent(elapsed / myScaleTime, /*smooth=*/1)));
    co_await NextFrame();
  }
  SetGameObjectScale(GetScale());
}

// Shows the weapon in that size, and moves it so that its grip stays in the hand.
void Weapon::SetGameObjectScale(float scale) {
  if (!node->Parent() || !myOwner) return node->SetLocalScale(scale);
  // What hangs on the owner is scaled with him, so the weapon's own share is less the bigger he is.
  float share = scale / std::max(myOwner->GetScale(), 0.0001f);
  node->SetLocalScale(share);
  node->SetLocalPosition(myPickPosition * share);
}

// Shows the weapon in another size than its record has, as while it is charged, and returns that size for the marks of
// its aim. The owner's own size comes on top: in the hand of a big character the weapon looks bigger than that.
float Weapon::UpdateScaleFake(float scale) {
  float shown = Formula::WEAPON_SCALE(OwnerProps(), myWeaponEntity()->WeaponInfo()->WeaponType) * scale;
  node->SetLocalScale(shown);
  if (myOwner) node->SetLocalPosition(myPickPosition * shown);
  return shown;
}

PropMap Weapon::OwnerProps() const {
  return Formula::MergeKitProp(myOwner ? myOwner->GetBattlePropDict() : PropMap(Empty), myWeaponEntity()->KitPropDict);
}

// ---- place

// Where the weapon lies when it is dropped at `pos`: on the ground, as far beside or above it as its kind says.
Vector3 Weapon::ToGround(const Vector3& pos, const Quaternion& rot) const {
  return Utils::ToGround(pos) + rot * myWeaponEntity()->WeaponInfo()->GroundOffset * GetScale();
}

// Lays the weapon down, turned as `rot` says. Some kinds (GroundFixRot) always lie the same way round.
void Weapon::Drop(const Vector3& pos, const Quaternion& rot) {
  auto info = myWeaponEntity()->WeaponInfo();
  auto lying = Quaternion::Euler(info->GroundRotation);
  SetPosition(ToGround(pos, rot));
  SetRotation(info->GroundFixRot ? lying : rot * lying);
  myPickTrigger.End();
}

// Takes that much of the weapon's durability. The server tells when it breaks.
void Weapon::Break(int32_t value) {
  auto& quality = myWeaponEntity()->Quality;
  quality = ClampTo<int32_t>(int64_t{quality} - value);
}

// To the server, a weapon in somebody's hand is where its owner is.
Vector3 Weapon::GetServerPos() const { return (myOwner ? myOwner->node : node)->Position(); }
Quaternion Weapon::GetServerRot() const { return (myOwner ? myOwner->node : node)->Rotation(); }

// Where the part is that some weapons can send out: on its way, or in its place on the weapon.
Vector3 Weapon::GetPartPos() const {
  if (auto action = myActionAgent->GetAction<IWeaponPartPosAction>()) return action->GetPartPos();
  return GetServerPos() + GetServerRot() * myWeaponEntity()->WeaponInfo()->PartOffset * node->Scale().x;
}

Quaternion Weapon::GetPartRot() const {
  if (auto action = myActionAgent->GetAction<IWeaponPartPosAction>()) return action->GetPartRot();
  return GetServerRot() * Quaternion::Euler(myWeaponEntity()->WeaponInfo()->PartRot);
}

// Some weapons can send out a part of themselves. This puts it back into its place on the weapon.
void Weapon::ResetFlyPart() {
  if (!myFlyPart) return;
  Place(*myFlyPart, myFlyPartSlot.get(), myFlyPartPos, myFlyPartRot);
  myFlyPart->SetLocalScale(1);
}

// Some weapons close an area of the navigation mesh while they lie there. This opens it again.
void Weapon::ResetNavMask() {
  if (int32_t area = myWeaponEntity()->NavMask; area != -1) SetNavAreaClosed(area, /*closed=*/false);
}

// ---- lying about

void Weapon::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  RemoveIdleEffect();
  SetMarkedInGrass(false);
}

void Weapon::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  SetMarkedInGrass(true);  // before DoIdleEffect, as in DoStart
  DoIdleEffect();
}

// Marks a weapon that lies about by two effects, the common one and its own. The common one goes on while a stream
// carries the weapon.
void Weapon::DoIdleEffect() {
  if (myRemoved || myGrassIdleEffectIns) return;  // In grass another effect marks it.
  bool idle = myActionAgent->IsCurrentIdle();
  if (!idle && !myActionAgent->IsCurrentActionType(MyActionType::Drifting)) return;
  if (myUseGlobalIdleEffect && !myGlobalIdleEffectIns)
    myGlobalIdleEffectIns = PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myWeaponIdleTrigger));
  if (idle && !myIdleEffectIns) myIdleEffectIns = PlayOnSelf(myIdleEffect);
}

// Ends the effects that mark a weapon lying about, as far as its actions don't allow them any more.
void Weapon::RemoveIdleEffect() {
  if (myActionAgent->IsCurrentIdle()) return;
  if (!myActionAgent->IsCurrentActionType(MyActionType::Drifting)) myGlobalIdleEffectIns.End();
  myIdleEffectIns.End();
}

// In grass the weapon would be overlooked, so another effect takes the place of those that mark it elsewhere.
void Weapon::DoGrassIdleEffect() {
  if (myRemoved || myGrassIdleEffectIns || !myActionAgent->IsCurrentIdle()) return;
  if (myUseGlobalGrassEffect)
    myGrassIdleEffectIns.Add(PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myWeaponGrassIdleTrigger)));
  myGrassIdleEffectIns.Add(PlayOnSelf(myGrassIdleEffect));
  if (!myGrassIdleEffectIns) return;
  myGlobalIdleEffectIns.End();
  myIdleEffectIns.End();
}

void Weapon::RemoveGrassIdleEffect() {
  LooseObject::RemoveGrassIdleEffect();
  DoIdleEffect();
}

// ---- animation

void Weapon::PlayAnimation(const Text& anim, float transitionDuration) {
  if (myAnimator && myAnimator->HasState(anim)) myAnimator->CrossFadeNormalized(anim, transitionDuration);
}

void Weapon::AnimatorSetBool(const Text& param, bool value) {
  if (myAnimator) myAnimator->SetParameter(param, value);
}

// Changes to a state of the weapon's animator, or to its variant for the weapon's condition. A weapon's animation
// always starts from its beginning, so `fastForwardTime` has no effect.
void Weapon::CrossFade(const Text& anim, float transitionDuration, float fastForwardTime) {
  Text postfix = GetAnimationPostfix();
  Text state = postfix.empty() ? anim : Text(anim + "_" + postfix);
  if (myAnimator && myAnimator->HasState(state)) myAnimator->CrossFade(state, transitionDuration);
}

// The owner runs, and the weapon's own animation with him. `blockMove`: something else is animated instead just now.
// `runBlend` goes from 1, his usual pace, to 2, the fastest run.
void Weapon::OnRun(bool blockMove, float runBlend) {
  bool wasBlocked = std::exchange(myPreBlockMove, blockMove);
  // A run that is shown already isn't started again, unless something else was animated until now.
  if (!myRunAnim || !myAnimator || (!wasBlocked && myAnimator->GetParameter("run") != 0)) return;
  myAnimator->SetParameter("run", 1);
  myAnimator->SetParameter("run_blend", runBlend);
  if (!blockMove) CrossFade("run", /*transitionDuration=*/0.15f, /*fastForwardTime=*/0);
}

void Weapon::OnStopRun() {
  if (myRunAnim) AnimatorSetBool("run", false);
}

// ---- what the weapon's actions tell

// Parameters that let an effect choose at random, but the same on all clients.
static Ref<TriggerParams> Seeded(BaseAction& action) {
  return TriggerParams::Of({{"random_seed", action.myEntity->StartTime()}});
}

void Weapon::OnThrow(BaseAction& action) { PlayOnSelf(myThrowTriggerPrefab, Seeded(action)); }
void Weapon::OnFlyEnd(BaseAction& action) { PlayOnSelf(myFlyEndTriggerPrefab, Seeded(action)); }

// Somebody holds the weapon now. `isPick` tells subclasses that he has just picked it up.
void Weapon::OnArmed(bool isPick) {
  ResetNavMask();
  isArmed = true;
  // The effect runs until the weapon is laid down or put away. With the weapon as its parent object, it can also end
  // when the weapon goes.
  if (!myPickTrigger)
    myPickTrigger =
        TriggerManager::ExecuteTrigger(myPickTriggerPrefab, /*source=*/node, /*target=*/node, /*parentObj=*/node);
  WeaponArmedEvent();
}

void Weapon::OnArmEnd() { isArmed = false; }
// The weapon's owner puts it away as his spare one; a net catches it; a blow pushes it from where it lay.
void Weapon::OnSpared() { myPickTrigger.End(); }
void Weapon::OnCatched() { ResetNavMask(); }
void Weapon::OnTaken() { ResetNavMask(); }

void Weapon::OnSkillStart(SkillAction& action) {
  isInSkill = true;
  myCurrentSkill = action.mySkillScenario;
  SkillStartEvent();
}

void Weapon::OnSkillEnd(SkillAction& action, bool isBreak) {
  isInSkill = false;
  myCurrentSkill = nullptr;
  SkillEndEvent();
}

// ---- what the weapon can do

// What the attack button does: the weapon's own skill, or a throw if it can't use that.
int32_t Weapon::GetAttackSkill() const {
  int32_t skill = myWeaponEntity()->GetSkillId();
  return skill > 0 && CanDoSkill() ? skill : myWeaponEntity()->GetThrowSkillId();
}

// Whether the weapon attacks from the moment when its button is pressed, and not only when it is let go.
bool Weapon::IsContinuedCast() const {
  auto skill = GameEntityManager::GetInfo<SkillInfo>(GetAttackSkill());
  return skill && skill->IsSkillDown;
}

// The same, but false for skills that are cast only once while the button is held (DontContinueCast).
bool Weapon::CanRegisterContinueCast() const {
  auto skill = GameEntityManager::GetInfo<SkillInfo>(GetAttackSkill());
  return skill && skill->IsSkillDown && !skill->DontContinueCast;
}

bool Weapon::CanDoThrow() const {
  return myOwner && myOwner->myActionAgent->CanDoAction(MyActionType::Throw) &&
         myActionAgent->CanDoAction(MyActionType::WeaponFly);
}

float Weapon::GetCD() const {
  auto skill = GameEntityManager::GetInfo<SkillInfo>(GetAttackSkill());
  return skill ? skill->Cd : 0;
}

// Starts a cool-down of `cd` seconds, which the properties of owner and kits may shorten.
void Weapon::DoCd(float cd) {
  if (cd < 0) cd = Weapon::GetCD();  // the usual one, also for guns whose GetCD is that of an aimed shot
  if (cd == 0) return;
  auto entity = myWeaponEntity();
  entity->RelativeLastSkillTime = entity->Game()->GetRelativeTime();
  entity->Cd = myOwner ? Formula::CD(OwnerProps(), cd) : cd;
  if (entity->Cd > 0) FireCd(entity->Cd);
}

// In spite of its name this is the whole cool-down, as long as that runs.
float Weapon::GetCDRemain() const {
  auto entity = myWeaponEntity();
  return entity->Cd > 0 && TimeManager::CalcTimeElapsed(entity->LastSkillTime()) < entity->Cd ? entity->Cd : 0;
}

bool Weapon::IsInCd() const { return GetCDRemain() > 0; }
