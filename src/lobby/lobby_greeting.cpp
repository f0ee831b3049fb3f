/*
 * Writes the main player's name, level, money, diamonds and icon into the widgets, all of them
 * anew at each call, without comparing old values.
 */
#include "lobby/lobby_greeting.h"

#include "account/player.h"
#include "core/language_manager.h"
#include "engine/register.h"
#include "net/me_manager.h"
#include "startup/resource_manager.h"

REGISTER_COMPONENT(LobbyGreeting)

void LobbyGreeting::HandlePlayerUpdate() {
  // Somebody must be logged in by now: MainPlayer() is null otherwise.
  auto& player = *MeManager::MainPlayer();
  myNameText->text = player.Name;
  myLevelText->text = LanguageManager::GetText("lobby_level", player.Level);
  myMoneyText->text = ToText(player.ItemDict.Get(PlayerItemType::Money));
  myDiamondText->text = ToText(player.ItemDict.Get(PlayerItemType::Diamond));
  myGreetingText->text = LanguageManager::GetText("lobby_welcome", player.Name);
  myIcon->sprite = ResourceManager::LoadSprite(player.Icon);
}
