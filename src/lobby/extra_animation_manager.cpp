#include "lobby/extra_animation_manager.h"

#include "battle/actions/action_agent.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "model/action_mutex.h"
#include "net/local_event_manager.h"

REGISTER_COMPONENT(ExtraAnimationManager)

// The animator's parameter that keeps a hero in his emote. The names of all emotes' states begin with it, too.
static constexpr auto kParam = "extra_animation";

static void HideWeapon(MyCharacter& character) {
  if (auto weapon = character.myEquipAgent->myWeapon) weapon->SetVisible(false, VisibleFlag::HIDE_WEAPON);
}

// A swimmer's weapon stays out of sight, and so does one that a status hides. Their ends show it.
static void ShowWeaponAgain(MyCharacter& character) {
  for (auto type : {MyActionType::InDeepWater, MyActionType::HideWeapon})
    if (character.myActionAgent->IsCurrentActionType(type)) return;
  if (auto weapon = character.myEquipAgent->myWeapon) weapon->SetVisible(true, VisibleFlag::HIDE_WEAPON);
}

Text ExtraAnimationManager::GetAnimationName(int32_t animationId) { return Format("extra_animation_{0}", animationId); }

void ExtraAnimationManager::Created() { SetInstance(); }

void ExtraAnimationManager::Started() {
  if (auto events = LocalEventManager::Instance())
    events->OnExtraAnimation.Add(this, &ExtraAnimationManager::LocalEventManager_OnExtraAnimation);
}

void ExtraAnimationManager::LocalEventManager_OnExtraAnimation(MyCharacter* character, int32_t animationId) {
  character->myAnimationController->SetParamBool(kParam, true);
  character->myAnimationController->CrossFade(GetAnimationName(animationId), /*seconds=*/0.01f);
}

// Each emote's state of a hero's animator calls these two when it begins and ends.
void ExtraAnimationManager::AnimationStateEnter(MyCharacter& character) {
  DoExtraAnimationCharacterList.Add(character.myCharacterEntity()->Id);
  HideWeapon(character);
  // Most actions that the hero begins now end the emote.
  character.myActionAgent->OnActionStart.Add(this, &ExtraAnimationManager::DancerActs);
}

void ExtraAnimationManager::AnimationStateExit(MyCharacter& character) {
  // The player has chosen another emote during this one. Its state has begun before this one ends, and goes on.
  bool isInNextEmote = character.myAnimationController->myAnimator->CurrentState().name.starts_with(kParam);
  if (isInNextEmote) return;

  DoExtraAnimationCharacterList.erase(character.myCharacterEntity()->Id);
  ShowWeaponAgain(character);
  character.myActionAgent->OnActionStart.Remove(this, &ExtraAnimationManager::DancerActs);
}

// A character in an emote begins an action. What would end a dance ends the emote, such as a strike or a blow. Walking
// ends it, too, but the animator does that by itself: its states for emotes lead over to those for walking.
void ExtraAnimationManager::DancerActs(Node* dancer, BaseAction& action) {
  using enum MyActionType;
  auto type = action.myType();
  bool isWalk = type == Move || type == NavMove || type == Slide || type == Turn;
  bool endsDance = StateMutexManager::GetBehaviour(/*running=*/Dance, type) == ActionBehaviour::Immediate;
  if (isWalk || !endsDance) return;
  auto& character = *dancer->Get<MyCharacter>();
  auto animator = character.myAnimationController->myAnimator;
  Text next = animator->NextState().name;  // empty unless the animator is changing to another state
  bool dances = animator->CurrentState().name.starts_with(kParam) || next.starts_with(kParam);
  // The hero may have got another body since, with an animator of its own. The old one can't tell the emote's end any
  // more, so we do what it would have led to.
  if (!dances) return AnimationStateExit(character);
  bool hasOwnAnimation = !next.empty() && !next.starts_with(kParam);  // The action shows it already, as a roll does.
  if (!hasOwnAnimation) DoEndAnimation(character);
}

// Ends the emote of a character who is in one.
void ExtraAnimationManager::DoEndAnimation(MyCharacter& character) {
  if (!DoExtraAnimationCharacterList.contains(character.myCharacterEntity()->Id)) return;
  character.myAnimationController->SetParamBool(kParam, false);
  character.myAnimationController->CrossFade("idle");
}
