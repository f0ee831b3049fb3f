#include "battle/objects/my_character.h"

#include "battle/actions/action_agent.h"
#include "battle/actions/skill_actions.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/character_voice.h"
#include "battle/objects/entity_holders.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/register_component.h"
#include "engine/ui/scroll_view.h"
#include "model/character_actions.h"
#include "model/formula.h"
#include "model/game_entity_manager.h"
#include "model/game_info.h"
#include "model/moving_entities.h"
#include "presentation/bone_parts.h"
#include "presentation/lighting.h"
#include "presentation/shadows.h"
#include "presentation/visible_judger.h"

REGISTER_COMPONENT(MyCharacter)
REGISTER_COMPONENT(CharacterPart)

void CharacterPart::Created() {
  if (!myCharacter) myCharacter = node->GetAbove<MyCharacter>();
}

// ---- the character's life. DoStart is called once he has his entity, the record in the match, and DoRemove when that
// leaves the match.

// Finds what the template leaves out. A list that it leaves out is absent, while an empty one means that there is none.
void MyCharacter::FindMissingParts() {
  if (auto agent = node->Get<BodyAgent>()) {
    if (agent->myBodys.IsAbsent())
      for (auto* body : node->GetAll<MyBody>(/*includeInactive=*/true)) agent->myBodys.push_back(body);
    // If the template lists no renderers, they are those of the bodies, without the marks on the ground.
    bool gather = myRenderers.IsAbsent();
    for (auto& body : agent->myBodys) {
      body->FindMissingParts();
      if (gather) myRenderers.insert(myRenderers.end(), body->SkinnedRenderers.begin(), body->SkinnedRenderers.end());
    }
    if (auto shownBody = agent->GetBody(agent->myPreBody); shownBody && !myAnimationController)
      myAnimationController = shownBody->myAnimationController;
  }
  ActionObject::FindMissingParts();  // fills only what is still empty
}

void MyCharacter::DoStart() {
  ActionObject::DoStart();
  myBodyAgent->Init();
  // Only the player's own character picks things up, in matches with a bag.
  auto game = MeManager::MainGame();
  if (game && game->Info()->HasBag && myEntity == MeManager::MainCharacterEntity()) {
    if (!myPickAgent) myPickAgent = node->Add<PickAgent>();
  } else if (myPickAgent) {
    myPickAgent->Destroy();
    myPickAgent = nullptr;
  }
}

// The actions of the character's record begin next. Some of them walk, for which he needs his move object (MoveAgent).
void MyCharacter::DoBeforeApply() { myMoveAgent->InstanceMoveObj(); }

// The character's record and properties are complete, so he gets his size and his pose.
void MyCharacter::DoApply() {
  myCharacterEntity()->OnPropUpdated.Add(this, &MyCharacter::MyCharacterEntity_OnPropUpdated);
  UpdateScale();
  myAnimationController->UpdateWeaponPostfix();
}

void MyCharacter::MyCharacterEntity_OnPropUpdated(CharacterEntity& entity) { UpdateScale(); }

void MyCharacter::DoRemove(bool immediate) {
  HideAttachUI(this, /*hide=*/true);        // The bars go at once; the character stays for myDestroyDelay seconds.
  myMoveAgent->EndSlide(node->Position());  // He slides no farther.
  myCharacterEntity()->OnPropUpdated.RemoveAll(this);
  myEquipAgent->OnRemove();
  myActionAgent->OnRemove();  // ends all that he does
  ActionObject::DoRemove(immediate);
  // Even if he goes at once, his node exists until the end of the frame, so these effects find their place.
  if (myUseDefDestroyEffect) PlayOnSelf(TriggerManager::GetGlobalPrefab(&TriggerManager::myCharacterDestroyTrigger));
  PlayOnSelf(myDestroyEffectPrefab);
}

void MyCharacter::Destroyed() {
  ActionObject::Destroyed();
  // The record may live on, and must not call a character who has gone.
  if (auto entity = myCharacterEntity()) entity->OnPropUpdated.RemoveAll(this);
  ClearListener();
}

// Drops the listeners of most events. Those of OnFadeUpdated, OnSkillSelected, OnLocalShieldUpdated and OnHideAttachUI
// stay, as they leave by themselves.
void MyCharacter::ClearListener() {
  ActionObject::ClearListener();
  for (EventListeners* event : std::initializer_list<EventListeners*>{
           &OnHpUpdated, &OnDamage, &OnCure, &OnDie, &OnRelive, &OnWeaponFly, &OnSkillReady, &OnAIStateUpdated, &OnCd})
    event->Clear();
}

const CharacterInfo& MyCharacter::Info() const { return *myCharacterInfo->myInfo; }

// The great skill can be used again. As anger pays for it, that is filled up.
void MyCharacter::FireSkillReady() {
  myCharacterEntity()->SetAnger(GetBattleProp(PropType::MaxAnger));
  OnSkillReady();
}

// A robot plays the character from now on, or his player does again.
void MyCharacter::FireAIStateUpdated(bool isAI) {
  myCharacterEntity()->IsAI = isAI;
  OnAIStateUpdated(this, isAI);
}

// ---- being hit and cured

int32_t MyCharacter::GetFaction() const { return myCharacterEntity()->Faction; }
int32_t MyCharacter::GetHp() const { return myCharacterEntity()->Hp(); }
int32_t MyCharacter::GetBattleProp(PropType propType) const { return myCharacterEntity()->GetProp(propType); }
const PropMap& MyCharacter::GetBattlePropDict() const { return myCharacterEntity()->PropDict; }
// While another body is shown, no camera sees his own, which the judger watches. He then counts as seen.
bool MyCharacter::IsInCamera() const {
  return !myVisibleJudger || myVisibleJudger->myVisible || !myVisibleJudger->node->IsActive();
}

void MyCharacter::SetHp(int32_t hp, ChangeHpType changeType) {
  myCharacterEntity()->SetHp(hp, changeType, /*toExp=*/false);
  FireHpUpdated();
}

// The state of the animator's layer "Recoils" in which the body is pushed away from there.
static const char* RecoilFrom(const Vector3& place, const Node& body) {
  Vector3 blow = body.Rotation().Inverse() * (place - body.Position());
  if (std::abs(blow.z) >= std::abs(blow.x)) return blow.z >= 0 ? "fromFront" : "fromBack";
  return blow.x > 0 ? "fromRight" : "fromLeft";
}

void MyCharacter::HandleOnDamage(IBattleObject* source, int32_t damageValue, bool playDamageAnimation) {
  constexpr int32_t kRecoilsLayer = 5;  // index of the animator's layer "Recoils"
  if (damageValue > 0 && playDamageAnimation && IsInCamera()) {
    myAnimationController->OnDamage();
    auto* attacker = source ? source->GetObject() : nullptr;
    if (attacker && attacker != this)
      myAnimationController->CrossFade(RecoilFrom(attacker->node->Position(), *node), /*transitionDuration=*/0,
                                       kRecoilsLayer);
  }
  FireDamage(source, damageValue);
}

void MyCharacter::HandleOnCure(IBattleObject* source, int32_t cureValue) { FireCure(cureValue); }

bool MyCharacter::IsAngerStopped() const {
  return std::ranges::any_of(myActionAgent->GetActions<IStopAngerAction>(), &IStopAngerAction::GetStopAnger);
}

// ---- place and size

float MyCharacter::myBodyRange() const { return myMoveAgent->GetMoveRadius(); }

// Moves only the model. A broken position is refused, as the character would be lost.
void MyCharacter::DoSetPosition(const Vector3& pos) {
  if (pos.IsFinite()) return ActionObject::DoSetPosition(pos);
  Vector3 now = node->Position();
  LogUtils::Error("MyCharacter can't be at ({}, {}, {}), and stays at ({}, {}, {})", pos.x, pos.y, pos.z, now.x, now.y,
                  now.z);
}

// Puts the character there, together with the move object that walks for him (MoveAgent).
void MyCharacter::SetPosition(const Vector3& pos) {
  bool enabled = myMoveAgent->GetMoveEnable();
  // When it is enabled again, the move object looks for the ground at the new place.
  if (enabled) myMoveAgent->SetMoveEnable(false);
  DoSetPosition(pos);
  if (myMoveAgent->myMoveObj) myMoveAgent->myMoveObj->SetPosition(node->Position());
  if (enabled) myMoveAgent->SetMoveEnable(true);
}

float MyCharacter::GetScale() const { return Formula::Int2Float(GetBattleProp(PropType::Scale)); }

void MyCharacter::UpdateScale() {
  myTargetScale = GetScale();
  SetHeadScale(Formula::Int2Float(GetBattleProp(PropType::HeadScale)));
}

void MyCharacter::SetHeadScale(float scale) {
  if (myHeadScaler) myHeadScaler->myScale = scale;
}

// The character grows or shrinks smoothly to the size that his properties say.
void MyCharacter::EachFrame() {
  float scale = node->LocalScale().x;
  if (std::abs(scale - myTargetScale) < 0.001f) return;
  node->SetLocalScale(ScrollPhysics::SmoothDamp(scale, myTargetScale, myScaleVelocity, myScaleTime, FrameTime::delta));
}

// ---- being seen

// Sets or takes away one reason to hide the character. He is seen while there is none.
void MyCharacter::SetVisible(bool shown, int32_t reason) {
  if (!VisibleFlag::SetShown(myHidingReasons, shown, reason)) return;  // He is seen or hidden as before.
  FireVisibleUpdated();
  UpdateVisible();
}

// Shows or hides only the character's model: what follows OnVisibleUpdated, such as his weapon, stays in sight.
void MyCharacter::SetSelfVisible(bool shown, int32_t reason) {
  if (VisibleFlag::SetShown(mySelfVisible, shown, reason)) UpdateVisible();
}

// Shows or hides only the round shadow at the character's feet.
void MyCharacter::SetCircleNodeVisible(bool shown, int32_t reason) {
  if (myCircleNode && VisibleFlag::SetShown(myCNVisible, shown, reason)) myCircleNode->SetVisible(CNVisible());
}

// Shows the character and the shadow at his feet, unless something hides him or his model.
void MyCharacter::UpdateVisible() {
  bool shown = Visible() && SelfVisible();
  ShowRenderers(shown);
  SetCircleNodeVisible(shown, CircleNodeVisibleFlag::VISIBLE);
}

// Hides the bars above the character, or takes that back. `cookie` is whoever asks.
void MyCharacter::HideAttachUI(const void* cookie, bool hide) {
  myHideAttachUISet.Remove(cookie);
  if (hide) myHideAttachUISet.push_back(cookie);
  // The bars vanish when the first one asks for it, and are back when the last one has taken that back.
  if (myHideAttachUISet.Count() == (hide ? 1 : 0)) OnHideAttachUI(hide);
}

// Starts the effect that a weapon has on its owner as long as he holds it.
void MyCharacter::DoPickWeaponTrigger() {
  EndPickWeaponTrigger();
  if (auto weapon = myEquipAgent->myWeapon)
    myPickWeaponTrigger =
        TriggerManager::ExecuteTrigger(weapon->myOwnerPickTriggerPrefab, /*source=*/node, /*target=*/weapon->node);
}

void MyCharacter::EndPickWeaponTrigger() { myPickWeaponTrigger.End(); }

// ---- cool-downs

static float CoolDown(const MyCharacter& character, int32_t skillId) {
  auto skill = GameEntityManager::GetInfo<SkillInfo>(skillId);
  return skill ? Formula::CD(character.GetBattlePropDict(), skill->Cd) : 0;
}

// The skill has been used, so its cool-down begins.
void MyCharacter::DoCd(int32_t skillId) {
  float cd = CoolDown(*this, skillId);
  if (cd <= 0) return;
  myCharacterEntity()->LastSkillTimeDict[skillId] = myEntity->Game()->GetRelativeTime();
  FireCd(skillId, cd);
}

float MyCharacter::GetCdRemain(int32_t skillId) const {
  if (myCharacterEntity()->LastSkillTimeDict.Get(skillId) < 1) return 0;  // never used
  return std::max(0.f, CoolDown(*this, skillId) - TimeManager::CalcTimeElapsed(GetLastSkillTime(skillId)));
}

int64_t MyCharacter::GetLastSkillTime(int32_t skillId) const {
  auto* time = myCharacterEntity()->LastSkillTimeDict.Find(skillId);
  return time ? myEntity->Game()->ToAbsoluteTime(*time) : 0;
}

// ---- what the character may do

// A running action may have put another skill into the slot than the character's own.
int32_t MyCharacter::GetSkill(int32_t index) const {
  for (auto* action : myActionAgent->GetActions<ICharacterSkillAction>())  // -1: this one leaves the slot alone
    if (int32_t skill = action->GetSkill(index); skill != -1) return skill;
  return myCharacterEntity()->CharacterInfo()->GetSkill(index);
}

// Whether the character can use the skill now, as far as the client knows.
bool MyCharacter::CanDoSkill(int32_t skillId) const {
  if (GetCdRemain(skillId) > 0) return false;
  auto skill = GameEntityManager::GetInfo<SkillInfo>(skillId);
  if (!skill) return true;  // Only the server can tell for an unknown skill.
  if (skill->CostEnegy > 0 && myCharacterEntity()->GetEnegy() < skill->CostEnegy) return false;
  // A skill that is cast as its button goes down may run already, and doesn't stand in its own way.
  if (skill->IsSkillDown && myActionAgent->IsCurrentActionType(skill->ActionType)) return true;
  return myActionAgent->CanDoAction(skill->ActionType);
}

// Whether the character can throw his weapon or, without one, another character whom he holds.
bool MyCharacter::CanDoThrow() const {
  if (auto weapon = myEquipAgent->myWeapon)
    return myActionAgent->CanDoAction(MyActionType::Throw) &&
           weapon->myActionAgent->CanDoAction(MyActionType::WeaponFly);
  auto action = myActionAgent->GetActionByType(MyActionType::CatchCharacter);
  auto record = action ? action->myEntity.As<CatchCharacterActionEntity>() : nullptr;
  auto caught = record ? GameObjectManager::Find<MyCharacter>(record->CatchedCharacterId) : nullptr;
  return caught && caught->myActionAgent->CanDoAction(MyActionType::KnockFly);  // by which a thrown character flies
}

bool MyCharacter::HasFixedRotation() const {
  return std::ranges::any_of(myActionAgent->GetActions<SkillAction>(), [](SkillAction* action) {
    return action->mySkillScenario && action->mySkillScenario->mySkillEntity()->FixRot;
  });
}

bool MyCharacter::CanTurn() const {
  if (!myActionAgent->CanDoAction(MyActionType::Turn) || HasFixedRotation()) return false;
  return !myActionAgent->IsCurrentMove() || CanMultiJoystick();
}

// Whether the character can face another way than the one that he walks.
bool MyCharacter::CanMultiJoystick() const {
  // The weapon in his hand may forbid it, except while it is hidden.
  auto weapon = myEquipAgent->myWeapon;
  if (weapon && !weapon->myMultiJoystick && !myActionAgent->IsCurrentActionType(MyActionType::HideWeapon)) return false;
  // Who is steered by another character can do so only if his kind allows it.
  return !myActionAgent->IsCurrentActionType(MyActionType::BeenControl) || Info().ControlInfo.CanMultiJoystick;
}
