#include "battle/actions/death_actions.h"

#include "battle/actions/action_kit.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/skill_info.h"

namespace {

// Plays on the victim what the record names, which may last as long as the death. A new death also has what all deaths
// share, if the record wants that: it is short, and over for who comes into the match later.
template <class Record>
EffectHandle DeathEffects(const Record& record, Node* victim, bool isNew) {
  Node* killer = NodeOf(FindObject(record.SourceInfo.Id));
  EffectHandle effects = TriggerManager::ExecuteTrigger(record.TriggerID, /*source=*/victim, /*target=*/killer);
  if (record.UseDefTrigger && isNew)
    effects.Add(TriggerManager::ExecuteGlobal(&TriggerManager::myDieTrigger, victim, killer));
  return effects;
}

}  // namespace

void DieAction::StartImpl() {
  if (!myRestored) AwardAnger();  // otherwise the character had died before this client received it
  PlayDeath();
  ObjectNode()->SetParent(nullptr);  // Whatever carried the character goes on without him.
  BlockMovement(myCharacter);
  myEffect = DeathEffects(*myDieEntity, ObjectNode(), /*isNew=*/!myRestored);
  // A body that takes the place of this one must fall, too.
  myCharacter->myBodyAgent->OnBodyChanged.Add(this, [this](auto&&...) {
    if (!IsEnd()) PlayDeath();  // The body that EndImpl brings shall stand.
  });
  auto* killer = FindObject(myDieEntity->SourceInfo.Id);
  // The character tells his own bars and marks, and the match tells what follows all of its characters.
  myCharacter->FireDie(killer);
  if (auto& game = MeManager::MainGame()) game->OnCharacterDie(myCharacter.get(), killer);
}

// The killer and the fallen character both gain anger. Whoever shares theirs by a status gains it, too (fireAddAnger).
void DieAction::AwardAnger() {
  auto* killer = FindObject<MyCharacter>(myDieEntity->SourceInfo.Id);
  if (killer && killer->GetFaction() != myCharacter->GetFaction()) {
    auto& entity = *killer->myCharacterEntity();
    entity.AddAnger(Formula::GetKillAnger(entity.PropDict, myDieEntity->PropDictBeforeDie), /*fireAddAnger=*/true);
  }
  // Some skills give no anger to those whom they kill.
  if (int32_t skillId = myDieEntity->SkillClassId; skillId >= 1) {
    auto skill = GameEntityManager::GetInfo<SkillInfo>(skillId);
    if (!skill || !skill->AddDieAnger) return;
  }
  auto& victim = *myCharacter->myCharacterEntity();
  victim.AddAnger(Formula::GetDieAnger(victim.PropDict), /*fireAddAnger=*/true);
}

void DieAction::PlayDeath() {
  if (myDieEntity->UseDefAnimation)
    myCharacter->myAnimationController->OnDie(myDieEntity->HitDir, myDieEntity->IsExplosiveDie);
}

// The character comes back to life.
void DieAction::EndImpl(bool, BaseAction*) {
  myEffect.End();
  myCharacter->myBodyAgent->OnRelive();  // The character may have died in another body. Now he has his usual one.
  if (myDieEntity->UseDefAnimation) myCharacter->myAnimationController->OnRelive();
  AllowMovement(myCharacter);
  myCharacter->FireRelive();
}

// The character leaves the match while he is dead. His model is as before his death, but nobody hears of a new life.
// For a model that has shown no death, OnRelive changes nothing.
void DieAction::ClearOnDestroy() {
  myCharacter->myAnimationController->OnRelive();
  AllowMovement(myCharacter);
}

void FakeDieStartAction::StartImpl() {
  StatusAction::StartImpl();
  auto& record = myEntity.To<FakeDieStartActionEntity>();
  myCharacter->myAnimationController->OnDie(record.HitDir, record.IsExplosiveDie);
  ObjectNode()->SetParent(nullptr);  // Whatever carried the character goes on without him.
  myDieTriggerList = DeathEffects(record, ObjectNode(), /*isNew=*/!myRestored);
}

void FakeDieStartAction::Release() {
  StatusAction::Release();
  myDieTriggerList.End();
}

void FakeDieAction::EndImpl(bool, BaseAction*) {
  myCharacter->SetHp(myEntity.To<FakeDieActionEntity>().RebornHP, ChangeHpType::None);
}

// Who comes back to life gets health. A character may lose experience by it, but never falls below MinExp.
void ReliveAction::StartImpl() {
  auto* object = dynamic_cast<IBattleObject*>(myObject.get());
  if (!object) return;  // What has no health can't live again. The server ends the action.
  if (!myRestored) {    // Otherwise the object was received with these values.
    auto& record = myEntity.To<ReliveActionEntity>();
    int32_t hp = record.HpAfter(object->GetHp(), object->GetBattleProp(PropType::MaxHp));
    if (hp != object->GetHp()) object->SetHp(hp, ChangeHpType::None);
    if (myCharacter) {
      auto& entity = *myCharacter->myCharacterEntity();
      if (entity.Exp > record.MinExp) entity.SetExp(record.ExpAfter(entity.Exp));
    }
    PlayEffect(record.EffectId);
  }
  EndNow(/*isBreak=*/false);
}
