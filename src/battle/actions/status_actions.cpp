#include "battle/actions/status_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/moving_objects.h"
#include "core/numbers.h"
#include "model/formula.h"
#include "model/level_tables.h"
#include "model/weapon_entities.h"

void StatusAction::StartImpl() {
  TimedAction::StartImpl();
  auto& record = *myStatusEntity;
  // The character has the status's properties until it ends. They are known by the action's cookie. The properties of
  // whoever gave him the status (SourceProp) may make them stronger.
  if (myCharacter)
    myCharacter->myCharacterEntity()->AddActionProp(myCookie(),
                                                    Formula::GetStatusProp(record.Props(), record.SourceProp));

  // The status before this one may have handed on its effects (EndImpl).
  if (!myEffect && record.EffectID > 0) {
    auto param = TriggerParams::Of();
    AddTriggerParam(*param);
    // The effect leads from the character to whoever gave him the status.
    auto* giver = FindObject(record.SourceInfo.Id);
    myEffect = TriggerManager::ExecuteTrigger(record.EffectID, /*source=*/ObjectNode(),
                                              /*target=*/giver ? giver->node : ObjectNode(),
                                              /*parentObj=*/{}, param, /*parentTrigger=*/nullptr, SecondsSinceStart());
  }

  // The effect that all statuses of this type share.
  if (!myGlobalEffect && record.UseGlobalEffect)
    myGlobalEffect = PlayEffect(TriggerManager::GetStatusTrigger(myType()), SecondsSinceStart());
}

void StatusAction::AddTriggerParam(TriggerParams& param) {
  param.Set("status_time", myStatusEntity->Time);
  if (auto* source = FindObject<MyCharacter>(myStatusEntity->SourceInfo.Id))
    param.Set("source_faction", source->GetFaction());
}

void StatusAction::EndImpl(bool, BaseAction* nextAction) {
  if (myCharacter) myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
  auto* next = IsActionOfType(nextAction, myType()) ? nextAction->As<StatusAction>() : nullptr;
  // When a status of the same type follows, it takes over the effects, so that they don't start anew.
  if (next && myStatusEntity->EffectTransfer) {
    if (myGlobalEffect && next->myStatusEntity->UseGlobalEffect) next->myGlobalEffect = std::move(myGlobalEffect);
    if (myStatusEntity->EffectID == next->myStatusEntity->EffectID) next->myEffect = std::move(myEffect);
  }
  myEffect.End();
  myGlobalEffect.End();
  PlayEffect(myStatusEntity->EndEffectId);  // also when another status follows
}

void StatusAction::Release() { myGlobalEffect.End(); }

// ---- sharing with the source

namespace {

template <class F>
void ShareUnlessTooDeep(int32_t& depth, const char* what, F step) {
  // What somebody has got by such a status isn't shared once more. But others who hear of it may bring about another
  // change. `depth` counts the changes within a change, and too many of them are an error.
  constexpr int32_t MaxStep = 100;
  ++depth;
  if (depth > MaxStep) return LogUtils::Error("SyncStatusActionEntity --- {} too many times", what);
  step();
  depth = 0;  // Once a change has been shared, the count begins anew.
}

}  // namespace

// The character shares with the source of this status: he is cured together with the source, who gets anger together
// with him.
void SyncStatusAction::StartImpl() {
  mySourceCharacter = FindObject<MyCharacter>(mySyncActionEntity->SourceInfo.Id);
  if (!mySourceCharacter) return;
  mySourceCharacter->myCharacterEntity()->OnUnlimitedHpUpdated.Add(
      this, &SyncStatusAction::SourceCharacter_OnUnlimitedHpUpdated);
  mySourceCharacter->myActionAgent->OnActionStart.Add(this, &SyncStatusAction::SourceCharacter_OnActionStart);
  myCharacter->myCharacterEntity()->OnAddAnger.Add(this, &SyncStatusAction::MyCharacterEntity_OnAddAnger);
  myEffect = TriggerManager::ExecuteTrigger(
      mySyncActionEntity->EffectId, /*source=*/mySourceCharacter->node, /*target=*/ObjectNode(),
      /*parentObj=*/{}, TriggerParams::Of({{"status_level", mySyncActionEntity->SyncLevel}}),
      /*parentTrigger=*/nullptr, SecondsSinceStart());
}

// The start has given no properties, but the character may have been received with some for this status.
void SyncStatusAction::Release() { myCharacter->myCharacterEntity()->RemoveActionProp(myCookie()); }

// The character has gained anger, and the source gains as much.
void SyncStatusAction::MyCharacterEntity_OnAddAnger(CharacterEntity&, int32_t value) {
  ShareUnlessTooDeep(/*depth=*/AngerStep, "AngerUpdate", [&] {
    if (value <= 0 || !mySourceCharacter) return;
    mySourceCharacter->myCharacterEntity()->AddAnger(value,
                                                     /*fireAddAnger=*/false);  // The anger isn't shared any further.
    TriggerManager::ExecuteTrigger(mySyncActionEntity->SyncAngerEffectId, /*source=*/ObjectNode(),
                                   /*target=*/mySourceCharacter->node);
  });
}

// The source's health has changed by `hp`, which also counts what was beyond his full health. If that was a cure, the
// character gets as much.
void SyncStatusAction::SourceCharacter_OnUnlimitedHpUpdated(CharacterEntity&, int32_t hp, ChangeHpType changeType,
                                                            bool hpToExp) {
  if (changeType == ChangeHpType::HpTransfer) return;  // The source has got it by such a status himself.
  ShareUnlessTooDeep(/*depth=*/HpStep, "HpUpdate", [&] {
    if (hp <= 0) return;
    myCharacter->myCharacterEntity()->AddHp(hp, ChangeHpType::HpTransfer, hpToExp);
    TriggerManager::ExecuteTrigger(mySyncActionEntity->SyncHpEffectId, /*source=*/NodeOf(mySourceCharacter.get()),
                                   /*target=*/ObjectNode());
  });
}

// The source has got a good status. The character doesn't get it, but an effect between the two tells of it.
void SyncStatusAction::SourceCharacter_OnActionStart(Node* obj, BaseAction& action) {
  ShareUnlessTooDeep(/*depth=*/ActionStartStep, "ActionStart", [&] {
    auto* status = action.As<IStatusAction>();
    if (status && status->GetStatusType() == ActionStatusType::Buff)
      TriggerManager::ExecuteTrigger(mySyncActionEntity->SyncStatusEffectId, /*source=*/obj, /*target=*/ObjectNode());
  });
}

// ---- protection and restraint

void ProtectAction::StartImpl() {
  StatusAction::StartImpl();
  UpdateShield();
}

void ProtectAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  if (myCharacter) myCharacter->myCharacterEntity()->RemoveActionShield(myCookie());
}

void ProtectAction::AddTriggerParam(TriggerParams& param) {
  StatusAction::AddTriggerParam(param);
  param.Set("action_cookie", myCookie());  // The effect may show a bar, which finds this shield by the cookie.
}

void ProtectAction::UpdateShield() {
  if (myCharacter) myCharacter->myCharacterEntity()->SetActionShield(myCookie(), myProtectEntity->CurValue);
}

// The shield takes this damage in place of the character.
void ProtectAction::FilterDamage(int32_t damageValue) {
  myProtectEntity->CurValue -= std::min(std::max(damageValue, 0), myProtectEntity->CurValue);
  UpdateShield();
  PlayEffect(myProtectEntity->HitEffectId);
  OnProtectValueChanged();
}

// The share of the shield that is left, in fixed point.
int32_t ProtectAction::GetShieldHp() const {
  auto& record = *myProtectEntity;
  if (record.ProtectValue <= 0) return 0;
  return Formula::Float2Int(static_cast<float>(record.CurValue) / static_cast<float>(record.ProtectValue));
}

MyGameObject* ProtectAction::GetObject() const { return myObject.get(); }

void ChargeProtectAction::StartImpl() {
  ProtectAction::StartImpl();
  // If the shield ran before this client received it, its record already has what it had charged until then.
  if (myRestored) myPreValue = Charged();
}

// Adds to the shield what has been charged since the last frame. `myPreValue` is all that was charged until then,
// whether the shield still has it or not.
void ChargeProtectAction::UpdateImpl() {
  ProtectAction::UpdateImpl();
  auto& record = *myChargeEntity;
  int64_t step = int64_t{Charged()} - myPreValue;
  if (step < 1) return;
  myPreValue = ClampTo<int32_t>(myPreValue + step);
  if (record.CurValue >= record.MaxProtectValue) return;
  record.CurValue = ClampTo<int32_t>(std::min<int64_t>(record.CurValue + step, record.MaxProtectValue));
  UpdateShield();
}

// The shield points charged since the start, without regard to damage.
int32_t ChargeProtectAction::Charged() const {
  return ClampTo<int32_t>(myChargeEntity->ChargedAt(SecondsSinceStart()));
}

void CoveredAction::StartImpl() {
  myCharacter->myAnimationController->OnCovered();
  ChoosePose(*myCharacter);
  auto& entity = *myCharacter->myCharacterEntity();
  auto* cover = FindObject<Weapon>(myCoveredActionEntity->WeaponId);
  int32_t bonus = cover ? Formula::GetProp(cover->myWeaponEntity()->KitPropDict, PropType::CoverAdditionMoveSpeed) : 0;
  int32_t change = entity.CharacterInfo()->CoveredSpeed + bonus;  // CoveredSpeed is below 0.
  entity.AddActionProp(myCookie(), {{PropType::Speed, change}});
  // Of the character one sees only the weapon that covers him.
  myCharacter->SetSelfVisible(false, VisibleFlag::COVERED);
}

void CoveredAction::EndImpl(bool, BaseAction*) {
  if (!myCharacter) return;
  myCharacter->myAnimationController->OnCoverEnd();
  ChoosePose(*myCharacter);
  myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
}

void CoveredAction::Release() {
  if (myCharacter) myCharacter->SetSelfVisible(true, VisibleFlag::COVERED);
  EndPartnerAction(FindObject(myCoveredActionEntity->WeaponId), MyActionType::WeaponCover);
}

void CoveredByBubbleAction::StartImpl() {
  StatusAction::StartImpl();
  myBubble = FindObject<Bubble>(myCoveredByBubbleActionEntity->BubbleId);
  StartTime = FrameTime::now - SecondsToSkip();
  StartPos = ObjectNode()->Position();
}

void CoveredByBubbleAction::UpdateImpl() {
  constexpr float kGlideTime = 1.f / 6;  // seconds until the character is in the bubble's middle, where he then stays
  StatusAction::UpdateImpl();
  if (!myBubble) return;
  Vector3 target = myBubble->node->Position();
  target.y = StartPos.y;
  myObject->DoSetPosition(Vector3::Lerp(StartPos, target, static_cast<float>(FrameTime::now - StartTime) / kGlideTime));
}

// A transfer has put the character elsewhere.
void CoveredByBubbleAction::UpdatePos(const Vector3& pos, const Ref<ActionEntity>&) {
  StartPos = {pos.x, StartPos.y, pos.z};
}

void ScaredAction::StartImpl() {
  StatusAction::StartImpl();
  if (myCharacter) myCharacter->myAnimationController->OnScared();
}

void ScaredAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  if (myCharacter) myCharacter->myAnimationController->OnScaredEnd();
}

void InDeepWaterAction::StartImpl() {
  StatusAction::StartImpl();
  if (myCharacter) myCharacter->myAnimationController->OnSwim();
}

void InDeepWaterAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  if (!myCharacter) return;
  myCharacter->myAnimationController->OnSwimEnd();
  myCharacter->myMoveAgent->RestoreMove();  // A character who is moving now runs instead of swimming.
}

void DisableAction::StartImpl() { SetEnabled(false); }
void DisableAction::EndImpl(bool, BaseAction*) { SetEnabled(true); }
void DisableAction::SetEnabled(bool enabled) {
  if (myCharacter) {
    myCharacter->SetVisible(enabled, VisibleFlag::DISABLE);
    myCharacter->myMoveAgent->SetMoveEnable(enabled);
  } else if (auto* weapon = dynamic_cast<Weapon*>(myObject.get())) {
    weapon->SetVisible(enabled, VisibleFlag::DISABLE);
  }
}

void BlockTurnAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  myCharacter->myMoveAgent->StopTurn();
  myCharacter->myMoveAgent->ResetRotation();  // A character who walks looks ahead again.
}

void FlatAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  // The effect shows how he gets up again, so it isn't played for one who dies, is dead already or stays flat.
  bool dies = IsActionOfType(nextAction, MyActionType::Die);
  auto& handler = myActionAgent->myHandler;  // It has the record of a death before the agent has the action.
  bool isDead = handler && handler->IsCurrentActionType(MyActionType::Die);
  bool staysFlat = IsActionOfType(nextAction, MyActionType::Flat);
  if (!dies && !isDead && !staysFlat) PlayEffect(myFlatActionEntity->EndTrigger);
}

// ---- properties and steps

void AdditionPropAction::UpdateImpl() {
  auto& record = *myPropEntity;
  float percent = record.PercentAt(SecondsSinceStart());  // from 0, the first level, to 1, the second one
  if (percent == myPrePercent) return;
  myPrePercent = percent;
  auto props = NumericalManager::PropsOfAddition(record, percent);
  myCharacter->myCharacterEntity()->SetAdditionActionProp(record.LevelType, myCookie(), props);
}

void AdditionPropAction::Release() {
  myCharacter->myCharacterEntity()->RemoveAdditionActionProp(myPropEntity->LevelType, myCookie());
}

void AdditionPropLevelAction::StartImpl() {
  CharacterTimedAction::StartImpl();
  auto& record = *myLevelEntity;
  auto row = NumericalManager::GetLevelProp(record.Level, "_" + record.LevelType);  // of level_prop_<LevelType>.csv
  if (!row) return;
  PropMap props = *row;
  // The record may have another HPAdditionScale than the table. Level 0 keeps that of the table.
  if (auto* hp = record.PropDict.Find(PropType::HPAdditionScale); hp && record.Level > 0)
    props[PropType::HPAdditionScale] = *hp;
  myCharacter->myCharacterEntity()->SetActionProp(myCookie(), props);
}

void AdditionPropLevelAction::EndImpl(bool, BaseAction*) {
  myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
}

void PassiveBuffAction::StartImpl() {
  if (myRestored) return;  // The character was received with what the buff has given.
  auto& record = *myPassiveBuffActionEntity;
  if (myCharacter) GiveBuff(*myCharacter->myCharacterEntity(), record);
  if (record.UseGlobalEffect)
    TriggerManager::ExecuteGlobal(&TriggerManager::myEatBuffTrigger, /*source=*/ObjectNode(), /*target=*/ObjectNode());
  PlayEffect(record.EffectId);
}

void StepCountAction::StartImpl() {
  myEffect =
      PlayEffect(myStepEntity->EffectId, SecondsSinceStart(), TriggerParams::Of({{"status_step", myStepEntity->Step}}));
}

void DirectionStatusAction::StartImpl() {
  StatusAction::StartImpl();
  if (!myCharacter) return;
  myCharacter->myMoveAgent->SetMoveStartPos(myDirectionEntity->Pos);
  // By the rules of this record, Dir points behind the character.
  myCharacter->myMoveAgent->SetRotation(Quaternion::LookRotation(-myDirectionEntity->Dir));
}

void ScaleAction::StartImpl() {
  CharacterTimedAction::StartImpl();
  if (!myRestored) myCharacter->myCharacterEntity()->AddAdditionLevel(myScaleEntity->ScaleLevel);
}

void ScaleAction::EndImpl(bool, BaseAction*) {
  myCharacter->myCharacterEntity()->AddAdditionLevel(-myScaleEntity->ScaleLevel);
}

// ---- attaching

// The character hides on another one, and goes where that one goes.
void AttachAction::StartImpl() {
  StatusAction::StartImpl();
  myTarget = FindObject<MyCharacter>(myAttachEntity->TargetId);
  myCharacter->myMoveAgent->SetMoveEnable(false);
  if (myTarget) myCharacter->myMoveAgent->SetRotation(myTarget->node->Rotation());
  myCharacter->SetVisible(false, VisibleFlag::ATTACH);
}

void AttachAction::UpdateImpl() {
  StatusAction::UpdateImpl();
  if (myTarget) ObjectNode()->SetPosition(myTarget->node->Position());
}

void AttachAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  LandAtEnd(*myCharacter, EndPose());
  // Another action began with this one, and ends with it.
  myActionAgent->EndActionByCookie(myAttachEntity->ExtraActionCookie, /*isBreak=*/false);
  myCharacter->SetVisible(true, VisibleFlag::ATTACH);
  AllowMovement(myCharacter);
  EndPartnerAction(myTarget.get(), myAttachEntity->AttachedActionCookie, isBreak);
}

// The character no longer carries the one who hides on him.
void AttachedAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  EndPartnerAction(FindObject<MyCharacter>(myAttachedEntity->SourceInfo.Id), myAttachedEntity->AttachActionCookie,
                   isBreak);
}
