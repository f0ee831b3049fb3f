#include "battle/actions/weapon_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/objects/weapon_kinds.h"
#include "model/formula.h"
#include "model/weapon_entities.h"

// ---- actions of the character

void ArmWeaponAction::StartImpl() {
  auto& record = *myArmWeaponActionEntity;
  myWeapon = RequireObject<Weapon>(record.WeaponId);
  auto& weapon = *myWeapon->myWeaponEntity();
  auto& entity = *myCharacter->myCharacterEntity();

  weapon.UnloadKits();                // The last owner's kits go, and the new one's come below.
  Formula::CALC_WEAPON_PROP(weapon);  // In a match that is being joined, the weapon may not have its properties yet.
  if (auto player = MeManager::Instance()->FindGamePlayer(entity.PlayerID))
    weapon.LoadKits(player->WeaponKits.Get(weapon.WeaponInfo()->ClassId));

  entity.Weapon = record.WeaponId;
  myCharacter->myEquipAgent->SetWeapon(myWeapon.get());
  ChoosePose(*myCharacter);
  entity.SetWeaponProp(weapon.PropDict);

  // If this action ran already when the client joined the match (myRestored), the weapon was picked up before.
  bool pickedNow = record.IsPick && !myRestored;
  myWeapon->OnArmed(pickedNow);
  myCharacter->DoPickWeaponTrigger();  // the effect that the weapon gives to whoever holds it
}

// The character lets go of the weapon. The weapon has an action of its own (WeaponArmedAction), which ends this one.
void ArmWeaponAction::EndImpl(bool, BaseAction*) {
  auto& entity = *myCharacter->myCharacterEntity();
  // The character may hold another weapon by now, which stays in his hand.
  if (entity.Weapon == myArmWeaponActionEntity->WeaponId || !myCharacter->myEquipAgent->myWeapon) {
    entity.Weapon = -1;  // none
    myCharacter->myEquipAgent->SetWeapon(nullptr);
    ChoosePose(*myCharacter);
    entity.RemoveWeaponProp();
    myCharacter->EndPickWeaponTrigger();
  }
  if (myWeapon) myWeapon->OnArmEnd();
}

// The character carries a second weapon, which isn't seen until he takes it into his hand.
void SpareWeaponAction::StartImpl() {
  myWeapon = FindObject<Weapon>(mySpareWeaponActionEntity->WeaponId);
  myCharacter->myCharacterEntity()->SpareWeapon = mySpareWeaponActionEntity->WeaponId;
  myCharacter->myEquipAgent->SetSpareWeapon(myWeapon.get());
}

void SpareWeaponAction::EndImpl(bool, BaseAction*) {
  myCharacter->myCharacterEntity()->SpareWeapon = -1;  // none
  myCharacter->myEquipAgent->SetSpareWeapon(nullptr);
}

void SpareWeaponAction::Release() { EndPartnerAction(myWeapon.get(), MyActionType::WeaponSpared); }

void AimAction::StartImpl() {
  myWeapon = RequireObject<WeaponAim>(myAimActionEntity->WeaponId);
  auto& animation = *myCharacter->myAnimationController;
  // The weapon's template names what the character's animator does while he aims: a parameter, a state or both.
  if (!myWeapon->myAnimParameter.empty()) animation.SetParamBool(myWeapon->myAnimParameter, true);
  if (!myWeapon->myAnimStateName.empty())
    animation.CrossFade(myWeapon->myAnimStateName, /*transitionDuration=*/0, /*layer=*/0, /*fastForwardTime=*/0);
}

void AimAction::EndImpl(bool, BaseAction*) {
  if (myWeapon && !myWeapon->myAnimParameter.empty())
    myCharacter->myAnimationController->SetParamBool(myWeapon->myAnimParameter, false);
}

void AimAction::Release() { EndPartnerAction(myWeapon.get(), MyActionType::WeaponAim); }

// Turns the character, and plays the effect. If `effectId` is 0, the one that all throws share is played.
void WeaponReleaseAction::TurnAndPlayEffect(const Quaternion& rot, int32_t effectId) {
  myCharacter->myMoveAgent->SetRotation(rot);
  if (effectId > 0)
    PlayEffect(effectId, /*fastForward=*/SecondsSinceStart());
  else
    TriggerManager::ExecuteGlobal(&TriggerManager::myThrowWeaponTrigger, /*source=*/ObjectNode(),
                                  /*target=*/ObjectNode());
}

// Whoever throws on the run looks where he runs again.
void WeaponReleaseAction::EndImpl(bool, BaseAction*) { myCharacter->myMoveAgent->ResetRotation(); }

void PutdownWeaponAction::StartImpl() {
  TimedAction::StartImpl();
  auto& record = myEntity.To<PutdownWeaponActionEntity>();
  TurnAndPlayEffect(record.Rot, record.EffectID);
}

void ThrowWeaponAction::StartImpl() {
  TimedAction::StartImpl();
  myCharacter->myAnimationController->OnThrow(myThrowEntity->ThrowAnimation, /*layer=*/0);
  TurnAndPlayEffect(myThrowEntity->Rot, myThrowEntity->EffectID);
  if (auto weapon = myCharacter->myEquipAgent->myWeapon) weapon->OnThrow(*this);
}

void CatchWeaponAction::StartImpl() {
  TimedAction::StartImpl();
  if (myEntity.To<CatchWeaponActionEntity>().DoCatchAnim) myCharacter->myAnimationController->OnCatch();
}

void WeaponChargeAction::StartImpl() { myStartTime = FrameTime::now - SecondsToSkip(); }
// The weapon is fully charged after Time seconds. Without a Time the record tells how far it is.
void WeaponChargeAction::UpdateImpl() {
  if (myUpdateEnd) return;  // fully charged
  auto& record = *myChargeEntity;
  float percent = record.Time > 0 ? static_cast<float>(FrameTime::now - myStartTime) / record.Time : record.Percent;
  myUpdateEnd = record.Time <= 0 || percent >= 1;
  myCharacter->myCharacterEntity()->SetActionProp(record.PropCookie, record.PropsAt(percent));
}

void WeaponChargeAction::EndImpl(bool, BaseAction* nextAction) {
  // Another charge goes on from these properties.
  if (!IsActionOfType(nextAction, MyActionType::WeaponCharge))
    myCharacter->myCharacterEntity()->RemoveActionProp(myChargeEntity->PropCookie);
}

// ---- actions of the weapon

// From now on the weapon belongs to this character. If he gets another body, the weapon moves to that.
void WeaponHeldAction::BindToOwner(int32_t characterId) {
  myCharacter = RequireObject<MyCharacter>(characterId);
  myWeapon->SetOwner(myCharacter.get());
  // Otherwise the weapon would be destroyed together with its owner.
  myCharacter->OnBeforeRemove.Add(this, [this](auto&&) { ObjectNode()->SetParent(nullptr); });
  myCharacter->myBodyAgent->OnBodyChanged.Add(this, [this](auto&&...) {
    if (ObjectNode()->Parent()) PutOnBone();  // An aimed weapon hangs on nothing.
  });
}

// Hangs the weapon on its owner's bone. On a body that is switched off the weapon would be off, too, and miss its next
// action; it then hangs on the owner's own node.
void WeaponHeldAction::PutOnBone() {
  auto* own = myCharacter->node;
  Node* bone = myCharacter->myAttachAgent->getBone(myWeapon->myPickBone).get();
  ObjectNode()->SetParent(bone && (bone->IsActive() || !own->IsActive()) ? bone : own);
  ObjectNode()->SetLocalPosition(myWeapon->myPickPosition);
  ObjectNode()->SetLocalRotation(Quaternion::Euler(myWeapon->myPickRotation));
}

// Puts the weapon where the end of the action says, or lays it down where it is.
void WeaponHeldAction::DropWeapon() {
  ObjectNode()->SetParent(nullptr);
  if (auto endPose = EndPose()) {
    Place(*myWeapon, endPose->Pos, endPose->Rot);
    myWeapon->myEntity->_Pos = endPose->Pos;
    myWeapon->myEntity->_Rot = endPose->Rot;  // If the weapon now hops to its place, it ends in this rotation.
  } else {
    myWeapon->Drop(ObjectNode()->Position(), (myCharacter ? myCharacter->node : ObjectNode())->Rotation());
  }
  myWeapon->UpdateGameObjectScale(/*smooth=*/false);  // On its owner it was scaled with him.
}

// A character has taken the weapon into his hand.
void WeaponArmedAction::StartImpl() {
  BindToOwner(myArmedActionEntity->CharacterId);
  myCharacter->myCharacterEntity()->OnPropUpdated.Add(
      this, [this](CharacterEntity&) { UpdateWeaponScale(/*smooth=*/false); });
  Attach();
  UpdateWeaponScale(/*smooth=*/false);
  if (IsMainCharacter(myCharacter))  // Only the player's own weapon glints when it comes to hand.
    TriggerManager::ExecuteGlobal(&TriggerManager::myWeaponArmedTrigger, /*source=*/ObjectNode(),
                                  /*target=*/myCharacter->node);
}

void WeaponArmedAction::Attach() {
  PutOnBone();
  FollowVisibility();
  myCharacter->OnVisibleUpdated.Add(this, [this](auto&&) { FollowVisibility(); });
  SetArmed(true);
}

void WeaponArmedAction::Detach() {
  if (myCharacter) myCharacter->OnVisibleUpdated.RemoveAll(this);
  // What has hidden the weapon in its owner's hand doesn't count any more.
  myWeapon->SetVisible(true, VisibleFlag::ARM);
  myWeapon->SetVisible(true, VisibleFlag::HIDE_WEAPON);
  DropWeapon();
  SetArmed(false);
}

void WeaponArmedAction::FollowVisibility() { myWeapon->SetVisible(myCharacter->Visible(), VisibleFlag::ARM); }
void WeaponArmedAction::SetArmed(bool armed) {
  if (!myWeapon->myArmAimPara.empty()) myWeapon->AnimatorSetBool(myWeapon->myArmAimPara, armed);
}

// The weapon's size follows from its owner's properties and its kits, and for some kinds from his own size, too.
void WeaponArmedAction::UpdateWeaponScale(bool smooth) {
  if (!myCharacter) return;
  auto& weapon = *myWeapon->myWeaponEntity();
  auto info = weapon.WeaponInfo();
  float scale = Formula::WEAPON_SCALE(
      Formula::MergeKitProp(myCharacter->myCharacterEntity()->PropDict, weapon.KitPropDict), info->WeaponType);
  myWeapon->SetScale(info->ScaleByOwner ? scale * myCharacter->GetScale() : scale, smooth);
}

void WeaponArmedAction::EndImpl(bool, BaseAction*) { myWeapon->SetOwner(nullptr); }
void WeaponArmedAction::Release() {
  Detach();
  EndPartnerAction(myCharacter.get(), myArmedActionEntity->ArmWeaponActionCookie);
}

void WeaponSparedAction::StartImpl() {
  BindToOwner(mySparedActionEntity->CharacterId);
  PutOnBone();
  ObjectNode()->SetLocalScale(1);
  myWeapon->SetVisible(false, VisibleFlag::SPARE);
  myWeapon->OnSpared();
  myWeapon->OnStopRun();  // Its owner's steps move it no more.
}

void WeaponSparedAction::EndImpl(bool, BaseAction*) {
  myWeapon->SetOwner(nullptr);
  myWeapon->SetVisible(true, VisibleFlag::SPARE);
  DropWeapon();
  myWeapon->OnSpareEnd();
}

void WeaponSparedAction::Release() { EndPartnerAction(myCharacter.get(), MyActionType::SpareWeapon); }

void WeaponAimAction::StartImpl() {
  myCharacter = RequireObject<MyCharacter>(myWeaponAimActionEntity->CharacterId);
  // While its owner aims, the weapon stands before him instead of hanging on his hand. Detach only lays it down.
  if (auto armed = myActionAgent->GetAction<WeaponArmedAction>()) armed->Detach();
  myAimWeapon = dynamic_cast<WeaponAim*>(myWeapon.get());
  ObjectNode()->SetPosition(myCharacter->node->Position() + myCharacter->node->Rotation() * myAimWeapon->myWeaponPos);
  UpdateImpl();
  FollowVisibility();
  myCharacter->OnVisibleUpdated.Add(this, [this](auto&&) { FollowVisibility(); });
}

// An owner who aims may come into sight or out of it, as when he fires out of the grass.
void WeaponAimAction::FollowVisibility() {
  myWeapon->SetVisible(myCharacter->Visible(), VisibleFlag::AIM);
  myWeapon->SetVisible(true, VisibleFlag::ARM);  // The grass may have hidden it after a shot. Attach sets this anew.
}

void WeaponAimAction::UpdateImpl() {
  if (!myAimWeapon) return;
  if (myCharacter)
    ObjectNode()->SetRotation(myCharacter->node->Rotation() * Quaternion::Euler(myAimWeapon->myWeaponRot));
  ObjectNode()->SetLocalScale(myAimWeapon->myWeaponScale * myWeapon->myWeaponEntity()->Scale);
}

void WeaponAimAction::EndImpl(bool, BaseAction*) {
  if (myCharacter) myCharacter->OnVisibleUpdated.RemoveAll(this);
  myWeapon->SetVisible(true, VisibleFlag::AIM);
  // StartImpl has taken the weapon out of its owner's hand.
  if (auto armed = myActionAgent->GetAction<WeaponArmedAction>(); armed && armed->myCharacter) armed->Attach();
  myWeapon->UpdateGameObjectScale(/*smooth=*/false);
}

void WeaponAimAction::Release() { EndPartnerAction(myCharacter.get(), MyActionType::Aim); }

void WeaponCoverAction::Release() {
  EndPartnerAction(FindObject<MyCharacter>(myWeaponCoverActionEntity->CharacterId), MyActionType::Covered);
}

void WeaponSpawnAction::StartImpl() {
  myEffect = TriggerManager::ExecuteTrigger(myWeapon->mySpawnTrigger, /*source=*/ObjectNode(), /*target=*/ObjectNode());
}

// The time until the weapon bursts counts only once. If the action is started again from its record, it waits for the
// server to end it.
void WeaponTimeBoomAction::StartImpl() {
  StatusAction::StartImpl();
  myStatusEntity->Time = -1;  // no end of its own
}
