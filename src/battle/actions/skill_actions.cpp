#include "battle/actions/skill_actions.h"

#include "battle/actions/action_kit.h"
#include "battle/skills/skill_scenario.h"
#include "model/action_path.h"
#include "model/moving_entities.h"

namespace {

// The type that the action of a skill of this type takes when its main part is over.
MyActionType EndPhaseOf(MyActionType type) {
  using enum MyActionType;
  if (type == MovableSkill || type == ForceMovableSkill) return MovableSkillEnd;
  return type == PreParalMovableSkill ? ParalSkill : SkillEnd;  // Beside a ParalSkill ("parallel") others may run.
}

}  // namespace

int32_t SkillAction::GetSkillID() const { return mySkillInfo ? mySkillInfo->ClassId : 0; }
// During some skills the caster gains no anger.
bool SkillAction::GetStopAnger() const { return mySkillInfo && mySkillInfo->StopAnger; }
std::string SkillAction::ToString() const {
  return fmt::format("{} skillId:{} skillClassId:{}", BaseAction::ToString(),
                     myEntity ? mySkillActionEntity->SkillId : 0, myEntity ? mySkillActionEntity->SkillClassId : 0);
}

void SkillAction::StartImpl() {
  auto& record = *mySkillActionEntity;
  mySkillScenario = RequireObject<SkillScenario>(record.SkillId);
  mySkillInfo = mySkillScenario->Info();
  myMainActionLength = mySkillInfo->MainActionLength;
  myWeaponId = mySkillScenario->mySkillEntity()->WeaponId;
  // Until OnSkillEnd the weapon counts as striking, and knows by which skill.
  if (auto* weapon = FindObject<Weapon>(myWeaponId)) weapon->OnSkillStart(*this);

  auto& caster = *myCharacter->myCharacterEntity();
  if (!mySkillInfo->NoTurn)
    myCharacter->myMoveAgent->Turn(record.Rot * Vector3{0, 0, 1},
                                   static_cast<float>(caster.GetProp(PropType::TurnSpeed)));
  if (!myRestored) {
    PayCosts();
    PlayVoice();
    myCharacter->myMoveAgent->TryFixPos(record.Pos);  // places the caster there only if he is far from it
  }
  // Some skills cost energy in each second, which is taken from what comes back by itself.
  if (mySkillInfo->CostEnegySpd > 0)
    caster.AddActionProp(myCookie(), {{PropType::EnegyRecoverSpd, -mySkillInfo->CostEnegySpd}});
}

void SkillAction::PayCosts() {
  auto& caster = *myCharacter->myCharacterEntity();
  caster.DecreaseAnger(mySkillInfo->CostAnger);
  if (mySkillInfo->CostEnegy > 0) caster.SetEnegy(caster.GetEnegy() - mySkillInfo->CostEnegy);
}

// The caster shouts. For his great skill and his normal one, friends and enemies have voices of their own, if the
// skill's template wants them. Any other skill may have the voice that all share.
void SkillAction::PlayVoice() {
  using T = TriggerManager;
  auto me = MeManager::MainCharacter();
  bool ours = me && me->GetFaction() == myCharacter->GetFaction();
  auto caster = myCharacter->myCharacterEntity()->CharacterInfo();
  T::Slot voice = nullptr;
  if (GetSkillID() == caster->AngerSkillId && mySkillScenario->myUseGlobalSkillCharacterSoundTriggerBig)
    voice = ours ? &T::myGlobalSkillCharacterSoundTriggerBigMe : &T::myGlobalSkillCharacterSoundTriggerBigEnemy;
  else if (GetSkillID() == caster->NormalSkillId && mySkillScenario->myUseGlobalSkillCharacterSoundTriggerSmall)
    voice = ours ? &T::myGlobalSkillCharacterSoundTriggerSmallMe : &T::myGlobalSkillCharacterSoundTriggerSmallEnemy;
  else if (mySkillInfo->UseGlobalCharacterSoundTrigger)
    voice = &T::myGlobalSkillCharacterSoundTrigger;
  if (voice) T::ExecuteGlobal(voice, /*source=*/ObjectNode(), /*target=*/ObjectNode());
}

void SkillAction::UpdateImpl() {
  // The main part of the skill is over. Its end phase is an action of another type, which leaves more room for others.
  if (myMainActionLength > 0 && SecondsSinceStart() >= myMainActionLength) {
    myMainActionLength = 0;  // The type changes only once.
    // The skill is asked, not the action: one that is restored may be in its end phase already.
    myActionAgent->ActionChangeType(*this, EndPhaseOf(mySkillInfo->ActionType));
  }
  myShouldEnd = !mySkillScenario || mySkillScenario->myActionEnd;
}

void SkillAction::EndImpl(bool isBreak, BaseAction*) {
  if (mySkillInfo) {
    if (!IsRestarting()) {
      // The character's own skill cools down even if it is broken off at once. EndWeaponSkill sees to that of a weapon.
      if (myWeaponId < 1) myCharacter->DoCd(GetSkillID());
      EndScenario(isBreak);
    }
    if (mySkillInfo->CostEnegySpd > 0) myCharacter->myCharacterEntity()->RemoveActionProp(myCookie());
    EndWeaponSkill(isBreak);
  }
  myCharacter->myMoveAgent->ResetRotation();  // A caster who walks looks ahead again.
}

void SkillAction::ClearOnDestroy() {
  EndScenario(/*isBreak=*/true);
  EndWeaponSkill(/*isBreak=*/true);
}

// Whether the action ends only because its agent starts all actions anew (ActionAgent::RefreshActions). The agent has
// no handler meanwhile.
bool SkillAction::IsRestarting() const { return !myActionAgent->myHandler; }

// Tells the skill in the scene that its action is over.
void SkillAction::EndScenario(bool isBreak) {
  if (mySkillScenario && !mySkillScenario->myActionEnd) mySkillScenario->NotifyEnd(/*delay=*/0, isBreak);
}

// A strike that is broken off while it winds up costs no cool-down.
void SkillAction::EndWeaponSkill(bool isBreak) {
  auto* weapon = FindObject<Weapon>(myWeaponId);
  if (!weapon) return;
  bool windsUp = SecondsSinceStart() <= mySkillInfo->IntonateLength;
  if (!IsRestarting() && !(isBreak && windsUp)) weapon->DoCd(mySkillInfo->Cd);
  weapon->OnSkillEnd(*this, isBreak);
}

// ---- transfers

// A skill takes the object to another place. With a MoveTime one sees it glide there; otherwise it is there at the end.
void SkillTransferAction::StartImpl() {
  StatusAction::StartImpl();
  auto& record = *myTransferEntity;
  if (myCharacter) myCharacter->myMoveAgent->SetMoveEnable(false);
  // A weapon no longer closes the ground on which it lay.
  if (auto* weapon = dynamic_cast<Weapon*>(myObject.get())) weapon->ResetNavMask();
  // A character who hides on another one, and a weapon in somebody's hand, go where those go.
  myShouldMove = record.MoveTime > 0 && !myActionAgent->IsCurrentActionType(MyActionType::Attach) && !IsArmedWeapon();
  if (myShouldMove) Place(*ObjectNode(), PoseAt(record, 0));
  // With some skills, cameras that follow this character show the caster (SourceInfo) until the action ends. That goes
  // for the camera of his own player, too.
  if (myCharacter && record.ObserveSource && FindObject<MyCharacter>(record.SourceInfo.Id))
    RedirectObservers(*myCharacter, record.SourceInfo.Id);
}

void SkillTransferAction::UpdateImpl() {
  StatusAction::UpdateImpl();
  if (myShouldMove && SecondsSinceStart() > myTransferEntity->MoveDelay)
    myObject->DoSetPosition(PoseAt(*myTransferEntity, SecondsSinceStart()).pos);
}

void SkillTransferAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  // A weapon in somebody's hand stays there.
  if (auto endPose = EndPose(); endPose && !IsArmedWeapon()) Place(*myObject, endPose->Pos, endPose->Rot);
  AllowMovement(myCharacter);
}

bool SkillTransferAction::IsArmedWeapon() const {
  return myActionAgent->IsCurrentActionType(MyActionType::WeaponArmed);
}

int32_t TransferSkillAction::GetSkill(int32_t index) const {
  return index == myTransferEntity->NextSkillIndex ? myTransferEntity->NextSkillId : -1;
}

// Plays an effect that leads to where the status has ended.
void TransferSkillAction::EndImpl(bool isBreak, BaseAction* nextAction) {
  StatusAction::EndImpl(isBreak, nextAction);
  if (auto endPose = EndPose())
    PlayEffect(myTransferEntity->TransferEndEffect, /*fastForward=*/0, TriggerParams::Of({{"pos", endPose->Pos}}));
}
