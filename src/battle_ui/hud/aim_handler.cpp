#include "battle_ui/hud/aim_handler.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/control/my_control_manager.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon_kinds.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_manager.h"
#include "battle_ui/hud_utils.h"
#include "model/formula.h"
#include "model/moving_entities.h"
#include "model/skill_info.h"
#include "protocol/err_code.h"
#include "ui/controls/press_buttons.h"

REGISTER_COMPONENT(AimCdImage)
REGISTER_COMPONENT(AimHandler)

constexpr float kRangeMargin = 0.02f;  // keeps shots so far within the range that the server never refuses one

static Vector3 CharacterPosition() { return MeManager::MainCharacter()->node->Position(); }

void AimHandler::Created() {
  if (myAimBtnAttack) {
    // The shot is fired when the button is let go, and its press does nothing on the server. So it does no harm if the
    // point leaves the range in between.
    myAimBtnAttack->OnDown.Add(this, [this](PointerEvent& e) {
      if (!myOutOfRange) OnAimBtnAttackDown(e);
    });
    myAimBtnAttack->OnUp.Add(this, [this](PointerEvent& e) {
      if (!myOutOfRange) return OnAimBtnAttackUp(e);
      // There is no shot. The player is told that the chosen point is too far away.
      if (myOutOfRangeAnimator) myOutOfRangeAnimator->Play(myOutOfRangeAnimation);
    });
  }
  if (myAimBtnExit) myAimBtnExit->OnUp.Add(this, [this](PointerEvent& e) { OnAimExitUp(e); });
  // The chosen point lies in the world, not on the screen as this node does.
  myAimCenter->SetParent(nullptr);
  myAimCenter->SetLocalScale(1);
}

void AimHandler::Init(WeaponAim* weapon) {
  Disabled();  // ends an aiming that is still going on
  auto me = MeManager::MainCharacter();
  if (!weapon || !me || !IsActive()) return;
  myAiming = true;
  myAimCdImage->Init(*weapon);
  myWeapon = weapon;
  mySpeed = weapon->myAimSpeed;
  UpdateRanges();

  // The chosen point begins straight ahead, as near as the weapon can shoot.
  myAimCenter->SetActive(true);
  myAimCenter->SetPosition(CharacterPosition() + me->myMoveAgent->GetCharacterRotation() * Vector3{0, 0, myMinRange});
  if (myEffectRangeNearPrefab) myEffectRangeNear = myEffectRangeNearPrefab->Copy();
  if (myEffectRangeFarPrefab) myEffectRangeFar = myEffectRangeFarPrefab->Copy();
  UpdateAimPos();
  myOutOfRangeEffect->SetActive(false);

  auto camera = FollowCameraController::Instance();
  auto setting = camera->CurrentSetting();
  setting.dist *= weapon->myCameraDistScale;
  setting.offset = {};  // looks right at the chosen point
  camera->Observe(myAimCenter, setting);

  mySubscriptions.Add(weapon->myWeaponEntity()->OnScaleUpdate, this, &AimHandler::OnScaleUpdate);
  auto& control = *MyControlManager::Instance();
  mySubscriptions.Add(control.OnMove, this, [this](const Vector3& dir) { myDir = dir; });
  myDir = control.MoveDir();  // a stick that is held already steers the aim at once
  mySubscriptions.Add(me->OnDamage, this, [this] {
    for (auto& animator : myDamageAnimators)
      if (animator) animator->CrossFade(myDamageAnimation, /*seconds=*/0.15f);
  });
  if (myEffectTargetPrefab)
    mySubscriptions.Add(me->myActionAgent->OnActionStart, this,
                        [this](Node*, BaseAction& action) { MarkTarget(action); });
}

// Ends the aiming, if there is any.
void AimHandler::Disabled() {
  if (!myAiming) return;
  myAiming = false;
  mySubscriptions.Clear();
  if (auto camera = FollowCameraController::Instance()) camera->StopObserve();
  for (auto& ring : {myEffectRangeNear, myEffectRangeFar})
    if (ring) ring->Destroy();
  Parts::Show(myAimCenter, false);
  myDir = {};
}

void AimHandler::Destroyed() {
  if (myAimCenter) myAimCenter->Destroy();
}

void AimHandler::UpdateRanges() {
  auto& entity = *myWeapon->myWeaponAimEntity();
  // A larger weapon shoots farther, and so does any weapon in the hands of an owner who has that property.
  float scale = entity.Scale;
  if (myWeapon->myOwner) scale *= Formula::GUN_DISTANCE_SCALE(myWeapon->myOwner->GetBattlePropDict());
  myMinRange = scale * entity.AimInfo()->AimMinRange + kRangeMargin;
  myMaxRange = scale * entity.AimInfo()->AimMaxRange - kRangeMargin;
}

// While the stick is pushed it moves the chosen point, as far as the weapon shoots.
void AimHandler::LateFrame() {
  if (myDir == Vector3() || !myWeapon || !MeManager::MainCharacter()) return;
  Vector3 offset = myAimCenter->Position() + myDir * (FrameTime::delta * mySpeed) - CharacterPosition();
  if (offset.Length() > myMaxRange) offset = offset.Normalized() * myMaxRange;
  myAimCenter->SetPosition(CharacterPosition() + offset);
  UpdateAimPos();
}

// Tells the weapon where to shoot. The chosen point may lie nearer than the weapon can shoot; the shot then lands on
// the inner ring, in the same direction.
void AimHandler::UpdateAimPos() {
  Vector3 offset = myAimCenter->Position() - CharacterPosition();
  float distance = offset.Length();
  // Half of the margin is for what rounding adds to a point at the edge. In play the point never gets beyond it, as
  // LateFrame keeps it within the range; only scripts get there.
  myOutOfRange = distance > myMaxRange + kRangeMargin / 2;
  if (distance < myMinRange) {
    bool isAtFeet = distance < 0.00001f;  // There is no direction then, so any will do.
    offset = (isAtFeet ? Vector3{0, 0, 1} : offset.Normalized()) * myMinRange;
  }
  myWeapon->myStartPos = CharacterPosition();
  myWeapon->myAimPos = CharacterPosition() + offset;
  UpdateRings();
}

void AimHandler::UpdateRings() {
  auto showRing = [](const Weak<Node>& ring, Vector3 center, float radius) {
    if (!ring) return;
    ring->SetPosition(center);
    ring->SetLocalScale(radius);  // The template's ring has a radius of 1.
    ring->SetActive(true);
  };
  // Only the inner ring can be moved by the template, for example up from the ground on which the hero stands.
  showRing(myEffectRangeNear, CharacterPosition() + myEffectRangeOffset, myMinRange);
  showRing(myEffectRangeFar, CharacterPosition(), myMaxRange);
}

// The weapon has grown or shrunk, and shoots farther or less far now.
void AimHandler::OnScaleUpdate() {
  if (!myWeapon) return LogUtils::Error("myWeapon == null");
  if (!MeManager::MainCharacter()) return LogUtils::Error("MeManager.MainCharacter == null");
  UpdateRanges();
  if (myDir != Vector3()) return UpdateRings();  // LateFrame moves the point while the stick is pushed.
  Vector3 offset = myAimCenter->Position() - CharacterPosition();
  float distance = MathUtils::Clamp(/*min=*/myMinRange, /*max=*/myMaxRange, offset.Length());
  myAimCenter->SetPosition(CharacterPosition() + offset.Normalized() * distance);
  UpdateAimPos();
}

// Marks the place at which a shot will land, until it is there. The mark stays when the aiming ends before.
void AimHandler::MarkTarget(BaseAction& action) {
  auto* cast = action.As<SkillAction>();
  if (!cast || !cast->mySkillScenario || !myWeapon) return;
  if (cast->GetSkillID() != myWeapon->myWeaponAimEntity()->AimInfo()->AimSkillId) return;
  auto* marker = myEffectTargetPrefab->Copy();
  marker->SetPosition(cast->mySkillScenario->mySkillEntity()->TargetPos);
  marker->SetActive(true);
  cast->mySkillScenario->OnRemove.Add(marker, [marker](MyGameObject*) { marker->Destroy(); });
}

// ---- the cool-down

void AimCdImage::Init(WeaponAim& weapon) {
  myWeapon = &weapon;
  myCurrentCd = false;
  // The weapon may be cooling down already. EachFrame finds out how much of that time is over.
  myCd = GameEntityManager::GetInfo<SkillInfo>(weapon.myWeaponAimEntity()->AimInfo()->AimSkillId)->Cd;
  mySubscriptions.Clear();
  mySubscriptions.Add(weapon.OnCd, this, [this](Weapon*, float cd) { myCd = cd; });
  mySubscriptions.Add(MeManager::Instance()->OnAimSkillResponse, this,
                      [this](auto&, int32_t err) { OnAimSkillResponse(err); });
  UpdateVisible();
}

// A weapon without any shots left has no cool-down to show.
void AimCdImage::UpdateVisible() { Parts::Show(myCdImage, myWeapon && myWeapon->CanDoSkill()); }

void AimCdImage::EachFrame() {
  if (myCd <= 0 || !myWeapon || !myWeapon->myEntity) return;
  float passed = TimeManager::CalcTimeElapsed(myWeapon->myWeaponEntity()->LastSkillTime()) / myCd;
  myCdImage->fillAmount = std::min(passed, 1.f);
  bool wasCooling = myCurrentCd;
  myCurrentCd = passed < 1;
  if (myCurrentCd) return;
  myCd = 0;
  // Nothing is played for a weapon that was ready from the start.
  if (wasCooling && myAnimator) myAnimator->CrossFade(myReadyAnim, /*seconds=*/0);
}

// The server has answered a shot.
void AimCdImage::OnAimSkillResponse(int32_t err) {
  // SKILL_CD: the weapon is still cooling down.
  if (err == ErrCode::SKILL_CD && myAnimator) myAnimator->CrossFade(myCdAnim, /*seconds=*/0);
  if (err != 0) return;  // The weapon hasn't fired.
  auto* camera = FollowCameraController::Instance()->node;
  myEffect.Add(TriggerManager::ExecuteTrigger(myAttackEffectPrefab, /*source=*/camera, /*target=*/camera));
  UpdateVisible();
}

void AimCdImage::Disabled() {
  mySubscriptions.Clear();
  myEffect.End();
}
