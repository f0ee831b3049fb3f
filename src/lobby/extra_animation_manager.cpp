#include "lobby/extra_animation_manager.h"

#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/my_character.h"
#include "battle/objects/weapon.h"
#include "net/local_event_manager.h"

REGISTER_COMPONENT(ExtraAnimationManager)

static constexpr auto kParam = "extra_animation";

static void ShowWeapon(MyCharacter& character, bool shown) {
  if (auto weapon = character.myEquipAgent->myWeapon) weapon->SetVisible(shown, VisibleFlag::HIDE_WEAPON);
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

void ExtraAnimationManager::AnimationStateEnter(MyCharacter& character) {
  DoExtraAnimationCharacterList.Add(character.myCharacterEntity()->Id);
  ShowWeapon(character, false);
}

void ExtraAnimationManager::AnimationStateExit(MyCharacter& character) {
  DoExtraAnimationCharacterList.erase(character.myCharacterEntity()->Id);
  ShowWeapon(character, true);
}

void ExtraAnimationManager::DoEndAnimation(MyCharacter& character) {
  if (!DoExtraAnimationCharacterList.contains(character.myCharacterEntity()->Id)) return;
  character.myAnimationController->SetParamBool(kParam, false);
  character.myAnimationController->CrossFade("idle");
}
