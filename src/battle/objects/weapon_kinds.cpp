#include "battle/objects/weapon_kinds.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/flight_actions.h"
#include "battle/actions/skill_actions.h"
#include "battle/match/follow_camera.h"
#include "battle/match/utils.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/entity_holders.h"
#include "battle/objects/game_object_manager.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/renderer.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "presentation/bone_parts.h"

[[maybe_unused]] static const bool sRegistered =
    RegisterClasses<WeaponNormal, WeaponCombo, WeaponCharge, WeaponSyringe, WeaponCatch, WeaponWithBullet, WeaponGun,
                    WeaponLink, WeaponAim, WeaponBulletObject, WeaponBreakable, WeaponCover, WeaponShield,
                    WeaponBall>();

// The server has told the weapon's energy. From now on its growth is reckoned from there.
void WeaponCharge::UpdateEnegy(int32_t enegy) {
  auto entity = myWeaponChargeEntity();
  entity->Enegy = enegy;
  entity->RelativeEnegyUpdateTime = entity->Game()->GetRelativeTime();
  OnEnegyUpdate(this);
}

// A weapon without enough energy for its skill counts as cooling down.
bool WeaponCharge::IsInCd() const {
  return Weapon::IsInCd() || myWeaponChargeEntity()->CalcEnegy() < myChargeInfo->myInfo->SkillEnegy;
}

// A new round begins, and what the syringe has drawn in is gone.
void WeaponSyringe::Reset() { AnimatorSetBool("full", false); }

// ---- weapons that catch

// A character in the net is thrown out by the next attack.
int32_t WeaponCatch::GetAttackSkill() const {
  return myCatchCharacter ? myWeaponInfo->myInfo->ThrowSkillId : Weapon::GetAttackSkill();
}

// Notes what the net catches: one character, or any number of weapons.
void WeaponCatch::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  Weapon::MyActionAgent_OnActionStart(obj, action);
  auto* catching = action.As<WeaponCatchAction>();
  auto* caught = catching ? catching->GetCatchedObject() : nullptr;
  if (auto* character = dynamic_cast<MyCharacter*>(caught)) myCatchCharacter = character;
  if (auto* weapon = dynamic_cast<Weapon*>(caught)) {
    myCatchWeaponList.push_back(weapon);
    FireCatchWeaponUpdate();
  }
}

// Whatever was caught isn't in the net any more.
void WeaponCatch::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  Weapon::MyActionAgent_OnActionEnd(obj, action, isBreak);
  auto* catching = action.As<WeaponCatchAction>();
  if (!catching) return;

  int32_t id = catching->myCatchEntity->CatchedEntityId;
  if (myCatchCharacter && myCatchCharacter->myEntity->Id == id) {
    myCatchCharacter = nullptr;
    return;
  }

  auto slot = std::ranges::find_if(myCatchWeaponList, [&](auto& held) { return held && held->myEntity->Id == id; });
  // The caught weapon may have left the match already.
  if (slot == myCatchWeaponList.end()) slot = std::ranges::find_if(myCatchWeaponList, [](auto& held) { return !held; });
  if (slot == myCatchWeaponList.end()) return;
  myCatchWeaponList.erase(slot);
  FireCatchWeaponUpdate();
}

// ---- weapons with bullets

// `clip` tells how much of the reserve of magazines is left, and `bullet` how much of the magazine in the gun. For both
// 10,000 means full.
void WeaponWithBullet::SetBullet(int32_t clip, int32_t bullet) {
  auto entity = myWeaponWithBulletEntity();
  entity->Clip = clip;
  if (entity->Bullet == bullet) return BulletChangedEvent();  // The screen shows the reserve, too.
  entity->Bullet = bullet;
  AnimatorSetBool("no_bullet", bullet == 0);
  // The gun takes some time to reload, as long as there is another magazine.
  if (float reload = entity->BulletInfo()->ReloadCd; bullet == 0 && clip > 0 && reload > 0) DoCd(reload);
  ShowOwnerLoaded();
  BulletChangedEvent();
}

// How full the magazine is, up to 10,000. A gun of the type Multi fires as long as its skill goes on. While it does,
// the bullets that have left are reckoned here, as the server does it, so that the bar on the screen moves smoothly.
int32_t WeaponWithBullet::GetBullet() const {
  auto entity = myWeaponWithBulletEntity();
  if (!myIsShooting || !myOwner || entity->BulletType() != BulletCostType::Multi) return entity->Bullet;
  auto info = entity->BulletInfo();
  PropMap props = OwnerProps();
  auto skill = mySkillAction ? mySkillAction->mySkillInfo : nullptr;
  float speed = skill ? Formula::SKILL_SPEED(props, skill->SkillType) : 1;
  if (Formula::MAX_BULLET(info->Bullet, props) < 1 || speed <= 0) return entity->Bullet;
  // Seconds since the first bullet; below 0 before it. In a faster skill time runs faster, and besides, the delay
  // before the first bullet is shorter.
  float firing = speed * TimeManager::CalcTimeElapsed(myStartShootingTime) - info->BulletCostDelay / speed;
  if (firing < 0) return myStartBullet;
  // The first bullet leaves at once.
  int32_t fired = ClampTo<int32_t>(static_cast<float>(info->BulletCostSpeed) * firing + 1);
  return Formula::BULLET_COST(fired, myStartBullet, info->Bullet, props);
}

// `fill` tells how full the magazine is, in fixed point.
static int32_t BulletsOf(int32_t magazine, int32_t fill) {
  return ClampTo<int32_t>(int64_t{magazine} * fill / Formula::FLOAT_SCALE);
}

int32_t WeaponWithBullet::GetBulletCount() const {
  return BulletsOf(Formula::MAX_BULLET(myWeaponWithBulletEntity()->BulletInfo()->Bullet, OwnerProps()), GetBullet());
}

int32_t WeaponWithBullet::GetClip() const { return myWeaponWithBulletEntity()->Clip; }

// From now on GetBullet reckons the bullets that leave.
void WeaponWithBullet::StartShoot() {
  // This comes first: if the gun fires already, the bullets that have left are still counted from the last start.
  myStartBullet = GetBullet();
  myStartShootingTime = TimeManager::GetTime();
  myIsShooting = true;
}

void WeaponWithBullet::EndShoot() { myIsShooting = false; }

void WeaponWithBullet::OnSkillStart(SkillAction& action) {
  Weapon::OnSkillStart(action);
  mySkillAction = &action;
  if (ShootOnSkillStart()) StartShoot();
}

void WeaponWithBullet::OnSkillEnd(SkillAction& action, bool isBreak) {
  Weapon::OnSkillEnd(action, isBreak);
  if (ShootOnSkillStart()) EndShoot();
  mySkillAction = nullptr;
}

// Whether pressing the button starts the shooting, as with guns that fire as long as it is held.
bool WeaponWithBullet::HasSkillDown() const {
  return myWeaponWithBulletEntity()->BulletInfo()->BulletType == BulletCostType::Multi;
}

bool WeaponWithBullet::CanDoSkill() const { return GetBullet() > 0; }

// Some guns have a skill of its own for the last bullet.
int32_t WeaponWithBullet::GetAttackSkill() const {
  int32_t last = myWeaponWithBulletEntity()->TryGetLastBulletSkillId();
  return last > 0 && GetBulletCount() == 1 ? last : Weapon::GetAttackSkill();
}

Text WeaponWithBullet::GetAnimationPostfix() const { return GetBullet() < 1 ? "no_bullet" : Text(); }

// The owner's pose goes by the server's count, and not by the reckoned one of GetBullet: it changes once the server has
// told of the last bullet.
void WeaponWithBullet::UpdateOwnerBulletParam() {
  if (myOwner) myOwner->myAnimationController->SetParamBool("has_bullet", myWeaponWithBulletEntity()->Bullet > 0);
}

// Plays an effect on the owner while the gun is loaded.
void WeaponWithBullet::UpdateBulletTrigger() {
  if (GetBullet() < 1) return myHasBulletCharacterTrigger.End();
  if (!myOwner || myHasBulletCharacterTrigger) return;
  Node* owner = myOwner->node;
  myHasBulletCharacterTrigger = TriggerManager::ExecuteTrigger(myHasBulletCharacterTriggerPrefab, /*source=*/owner,
                                                               /*target=*/owner, /*parentObj=*/owner);
}

// The owner's pose and effects tell whether the gun in his hand is loaded. A spare one, which may be reloaded
// meanwhile, doesn't count.
void WeaponWithBullet::ShowOwnerLoaded() {
  if (!IsArmed()) return;
  UpdateOwnerBulletParam();
  UpdateBulletTrigger();
}

// OnArmed lets the owner show whether the gun is loaded. A gun that was armed before it had an owner makes up for that
// here.
void WeaponWithBullet::Created() {
  Weapon::Created();
  OnOwnerUpdated.Add(this, [this](auto...) { ShowOwnerLoaded(); });
}

void WeaponWithBullet::OnArmed(bool isPick) {
  Weapon::OnArmed(isPick);
  ShowOwnerLoaded();
}

void WeaponWithBullet::OnArmEnd() {
  Weapon::OnArmEnd();
  myHasBulletCharacterTrigger.End();
}

void WeaponWithBullet::DoRemove(bool immediate) {
  Weapon::DoRemove(immediate);
  myHasBulletCharacterTrigger.End();
}

// This gun fires while its part stays on somebody whom it cures.
void WeaponLink::MyActionAgent_OnActionStart(Node* obj, BaseAction& action) {
  Weapon::MyActionAgent_OnActionStart(obj, action);
  if (action.myType() == MyActionType::WeaponPartStay) StartShoot();
}

void WeaponLink::MyActionAgent_OnActionEnd(Node* obj, BaseAction& action, bool isBreak) {
  Weapon::MyActionAgent_OnActionEnd(obj, action, isBreak);
  if (action.myType() == MyActionType::WeaponPartStay) EndShoot();
}

// Whether the aimed gun fires as long as the button is held. HasSkillDown is false for all guns that are aimed first.
bool WeaponAim::HasAimSkillDown() const { return WeaponGun::HasSkillDown(); }

float WeaponAim::GetCD() const {
  auto skill = GameEntityManager::GetInfo<SkillInfo>(myWeaponAimEntity()->AimInfo()->AimSkillId);
  return skill ? skill->Cd : 0;
}

void WeaponBulletObject::Created() {
  if (auto bullets = node->GetBelow<IBoneList>()) myBulletList = bullets->GetList();
}

// Finds its weapon only now, as the model of a skin is hung on its weapon after Created.
void WeaponBulletObject::Started() {
  if (!myWeapon) myWeapon = node->GetAbove<WeaponWithBullet>();
  myWeapon->SkillStartEvent.Add(this, &WeaponBulletObject::OnShoot);
  myWeapon->SkillEndEvent.Add(this, &WeaponBulletObject::OnShootEnd);
  if (myWeapon->IsInSkill())
    OnShoot();
  else
    UpdateBullet();
}

void WeaponBulletObject::OnShoot() { Run(myRefresh, UpdateDurability()); }

void WeaponBulletObject::OnShootEnd() {
  UpdateBullet();
  myRefresh.Stop();
}

// While the gun fires, its bullets vanish one after another.
Routine WeaponBulletObject::UpdateDurability() {
  for (;; co_await Seconds(myBulletUpdateInterval)) UpdateBullet();
}

// Shows as many bullets on the model as are left. If the model has fewer than the magazine, it shows the same share of
// them, rounded up.
void WeaponBulletObject::UpdateBullet() {
  // The player's own properties serve for all guns: the share of bullets that is shown hardly depends on them.
  auto player = MeManager::MainCharacterEntity();
  auto entity = myWeapon->myWeaponWithBulletEntity();
  if (!player || !entity || myBulletList.empty()) return;
  int32_t magazine =
      Formula::MAX_BULLET(entity->BulletInfo()->Bullet, Formula::MergeKitProp(player->PropDict, entity->KitPropDict));
  if (magazine < 1) return;

  int64_t slots = std::min(magazine, myBulletEndIndex - myBulletStartIndex + 1);
  int64_t shown = (BulletsOf(magazine, myWeapon->GetBullet()) * slots + magazine - 1) / magazine;
  for (int32_t i = myBulletStartIndex; i <= myBulletEndIndex; ++i) {
    auto& bullet = myBulletList[i];
    bool on = i - myBulletStartIndex < shown;
    if (!on && bullet->IsActiveSelf())
      TriggerManager::ExecuteTrigger(myShootBulletTrigger, /*source=*/bullet, /*target=*/bullet);
    bullet->SetActive(on);
  }
}

// ---- weapons that break

int32_t WeaponBreakable::GetHp() const { return myWeaponEntity()->Quality; }
const PropMap& WeaponBreakable::GetBattlePropDict() const { return myWeaponEntity()->WeaponInfo()->BattlePropDict; }

// The worse the weapon's quality, the more broken it looks: for each value of myQualityRange below which the quality
// falls, there is an effect.
void WeaponBreakable::SetHp(int32_t hp, ChangeHpType changeType) {
  int32_t old = std::exchange(myWeaponEntity()->Quality, hp);
  FireHpUpdated();
  for (int32_t i = 0; i < myQualityRange.Count(); ++i) {
    bool fallsBelow = old >= myQualityRange[i] && hp < myQualityRange[i];
    if (!fallsBelow) continue;
    myPreStatusTrigger.End();
    if (myHPStatusTriggers.HasIndex(i))
      myPreStatusTrigger =
          TriggerManager::ExecuteTrigger(myHPStatusTriggers[i], /*source=*/node, /*target=*/node, /*parentObj=*/node);
  }
}

int32_t WeaponBreakable::GetSourceFaction() const {
  auto source = GameObjectManager::Find<IBattleObject>(myWeaponBreakableEntity()->SourceInfo.Id);
  return source ? source->GetFaction() : Weapon::GetSourceFaction();
}

void WeaponBreakable::DoRemove(bool immediate) {
  Weapon::DoRemove(immediate);
  myPreStatusTrigger.End(/*immediate=*/true);  // The effect of the weapon's end takes its place.
}

// ---- shields

void WeaponShield::DoStart() {
  Weapon::DoStart();
  if (ShieldQualityStateRenderer) ShieldStartColor = ShieldQualityStateRenderer->OwnMaterial()->GetColor("_TintColor");
  // The shield grows back from its last damage on. The record has the time of that by the server's clock, and
  // LastDamageTime by that of this client.
  LastDamageTime = FrameTime::now - TimeManager::CalcTimeElapsed(myShieldEntity()->LastDamageTime());
  SwitchShield();
  UpdateShieldState();
}

void WeaponShield::EachFrame() { UpdateShieldState(); }

// Nobody holds the shield any more, so it can't stay raised.
void WeaponShield::OnArmEnd() {
  Weapon::OnArmEnd();
  isInSkill = false;
  SwitchShield();
}

void WeaponShield::OnSkillStart(SkillAction& action) {
  Weapon::OnSkillStart(action);
  SwitchShield();
}

void WeaponShield::OnSkillEnd(SkillAction& action, bool isBreak) {
  Weapon::OnSkillEnd(action, isBreak);
  SwitchShield();
}

// Shows the shield while its skill runs, and hides it afterwards.
void WeaponShield::SwitchShield() {
  if (!ShieldEffect) return;
  auto fade = isInSkill ? ShieldFadeinTrigger : ShieldFadeoutTrigger;
  if (!fade) return ShieldEffect->SetActive(isInSkill);

  // The template has effects that show and hide the shield by and by.
  myFadeinTrigger.End();
  myFadeoutTrigger.End();
  auto& running = isInSkill ? myFadeinTrigger : myFadeoutTrigger;
  running = TriggerManager::ExecuteTrigger(fade, /*source=*/ShieldEffect, /*target=*/ShieldEffect);
}

int32_t WeaponShield::GetMaxShieldQuality() const {
  return myShieldEntity()->CalcMaxQuality(myOwner ? OwnerProps() : PropMap(Empty));
}

// What the shield bears now. It grows back by itself after the last damage.
int32_t WeaponShield::GetShieldQuality() const {
  return myShieldEntity()->CalcQuality(FrameTime::now - LastDamageTime, myOwner ? OwnerProps() : PropMap(Empty));
}

void WeaponShield::SetShieldQuality(int32_t quality) {
  myShieldEntity()->ShieldQuality = quality;
  LastDamageTime = FrameTime::now;  // from which GetShieldQuality reckons how it grows back
  UpdateShieldState();
}

// Tints the shield by how much it still bears.
void WeaponShield::UpdateShieldState() {
  if (!myEntity || !ShieldQualityStateRenderer || myShieldInfo->myInfo->ShieldQuality < 1) return;
  int32_t quality = GetShieldQuality();
  if (myPreQuality == quality) return;
  myPreQuality = quality;
  float share = static_cast<float>(quality) / static_cast<float>(std::max(1, GetMaxShieldQuality()));
  ShieldNextColor = Color::Lerp(ShieldBrokenColor, ShieldStartColor, MathUtils::Clamp(0.f, 1.f, share));
  ShieldQualityStateRenderer->OwnMaterial()->SetColor("_TintColor", ShieldNextColor);
}

// The shield has taken a blow, rests for `cd` seconds and still bears `quality`.
void WeaponShield::OnBreakShield(int32_t quality, float cd) {
  DoCd(cd);
  auto play = [&](const Weak<Node>& effect) {
    TriggerManager::ExecuteTrigger(effect, /*source=*/myOwner ? myOwner->node : node, /*target=*/node);
  };

  bool canBreak = myShieldInfo->myInfo->ShieldQuality >= 1;
  if (quality > 0 || !canBreak) {
    if (quality > 0) SetShieldQuality(quality);
    return play(DamageEffect);
  }

  // The shield has broken. One that has an effect for that is as good as new after its rest.
  if (!BrokenEffect) return SetShieldQuality(0);
  SetShieldQuality(GetMaxShieldQuality());
  play(BrokenEffect);
}

// ---- the ball

// The flight of a ball that has been kicked; null for any other action.
static WeaponFlyAction* AsKickFlight(BaseAction& action) {
  auto* flight = action.As<WeaponFlyAction>();
  return flight && flight->myWeaponFlyEntity->TrackName == "football2" ? flight : nullptr;
}

// While the ball lies about, an arrow shows where.
void WeaponBall::DoStart() {
  WeaponNormal::DoStart();
  myActionAgent->OnActionEnd.Add(this, &WeaponBall::BallActionEndHandler);
  myActionAgent->OnActionStart.Add(this, &WeaponBall::BallActionStartHandler);
  if (myActionAgent->IsCurrentIdle()) ShowBallArrow(node->Position());
}

void WeaponBall::DoRemove(bool immediate) {
  WeaponNormal::DoRemove(immediate);
  myActionAgent->OnActionEnd.RemoveAll(this);
  myActionAgent->OnActionStart.RemoveAll(this);
  StopAimCamera();
  HideBallArrow();  // The end of the ball's actions, in WeaponNormal::DoRemove, may have asked for it again.
}

void WeaponBall::Destroyed() {
  WeaponNormal::Destroyed();
  if (myBallArrow) myBallArrow->Destroy();
}

void WeaponBall::ShowBallArrow(const Vector3& pos) {
  if (myBallArrowPrefab) Run(myShowArrow, DelayShowArrow(pos));
}

// Puts the arrow over the place where the ball lies or will land.
Routine WeaponBall::DelayShowArrow(Vector3 pos) {
  co_await Seconds(0.5);  // A ball that is taken up again before that gets no arrow.
  if (!myBallArrow) myBallArrow = myBallArrowPrefab->Copy();
  myBallArrow->SetActive(true);
  myBallArrow->SetPosition(Utils::ToGround(pos));
}

void WeaponBall::HideBallArrow() {
  myShowArrow.Stop();
  if (myBallArrow) myBallArrow->SetActive(false);
}

// After a kick the arrow shows where the ball will land. Any other action, such as being picked up, hides the arrow.
void WeaponBall::BallActionStartHandler(Node* obj, BaseAction& action) {
  auto* flight = AsKickFlight(action);
  if (!flight) return HideBallArrow();
  ShowBallArrow(flight->myWeaponFlyEntity->StartPos + flight->myRot * Vector3{0, 0, flight->myWeaponFlyEntity->Dist});
  StopPulls();  // The ball is kicked already. A pull-back of the camera that still waits would come too late.
  flight->OnLand.Add(this, &WeaponBall::OnLandHandler);
}

void WeaponBall::BallActionEndHandler(Node* obj, BaseAction& action, bool isBreak) {
  if (AsKickFlight(action)) StopAimCamera();
  if (myActionAgent->IsCurrentIdle()) ShowBallArrow(node->Position());
}

void WeaponBall::OnLandHandler(BaseAction& action) { PlayOnSelf(myBallLandTrigger); }

void WeaponBall::OnArmed(bool isPick) {
  WeaponNormal::OnArmed(isPick);
  PlayOnSelf(isPick ? myManualPickTrigger : myAutoPickTrigger);
}

// Whether this skill kicks the ball.
bool WeaponBall::IsKick(SkillAction& action) const {
  return action.GetSkillID() == myWeaponEntity()->WeaponInfo()->SkillId;
}

// If the player's character begins to aim a kick, the camera moves farther away from him after a moment.
void WeaponBall::OnSkillStart(SkillAction& action) {
  WeaponNormal::OnSkillStart(action);
  if (myOwner && myOwner == MeManager::MainCharacter() && IsKick(action))
    Run(myPulls.emplace_back(), DelayPullCamera());
}

void WeaponBall::OnSkillEnd(SkillAction& action, bool isBreak) {
  WeaponNormal::OnSkillEnd(action, isBreak);
  if (IsKick(action)) Run(TryRecoverCamera(/*time=*/1));
}

// Moves the camera farther away if the owner still aims a kick after a moment. StopAimCamera takes that back.
Routine WeaponBall::DelayPullCamera() {
  co_await Seconds(0.8);
  auto skill = myOwner ? myOwner->myActionAgent->GetAction<SkillAction>() : nullptr;
  auto camera = FollowCameraController::Instance();
  if (!skill || !IsKick(*skill) || !camera) co_return;
  // From the usual distance: an earlier kick may have moved the camera away already.
  camera->myTempSetting = camera->CurrentSetting();
  camera->myTempSetting->dist *= 1.5f;
}

// Gives the camera its usual distance again unless the ball flies. Otherwise the end of its flight does that.
Routine WeaponBall::TryRecoverCamera(float time) {
  co_await Seconds(time);
  if (!myActionAgent->IsCurrentActionType(MyActionType::WeaponFly)) StopAimCamera();
}

void WeaponBall::StopPulls() {
  for (auto& pull : myPulls) pull.Stop();
  myPulls.clear();
}

// The kick is over or given up, so the camera returns to its usual distance.
void WeaponBall::StopAimCamera() {
  StopPulls();
  if (auto& game = MeManager::MainGame(); game && game->End) return;  // From then on the camera stays where it is.
  if (auto camera = FollowCameraController::Instance()) camera->myTempSetting.reset();
}
