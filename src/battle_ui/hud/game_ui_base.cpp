#include "battle_ui/hud/game_ui_base.h"

#include "battle/match/my_game.h"
#include "battle/objects/my_character.h"

REGISTER_COMPONENT(GameUIBase)

void GameUIBase::Started() {
  auto game = MyGame::Instance();
  if (game->myInited)
    Init();
  else
    game->OnInit.Add(this, &GameUIBase::Init);
  // The player's hero may be there already, or come later.
  if (auto me = MeManager::MainCharacter()) MeUpdate(nullptr, me.get());
  MeManager::Instance()->OnCharacterUpdated.Add(
      this, [this](auto& preChar, auto& postChar) { MeUpdate(preChar.get(), postChar.get()); });
}

// The player's own faction is left out of such lists, so the factions behind it move up by one.
int EnemyIndex(int32_t faction, int count) {
  int index = faction > MeManager::Faction() ? faction - 1 : faction;
  return MathUtils::Clamp(0, count - 1, index);
}

int RelationIndex(const MyCharacter& character) {
  if (MeManager::MainCharacter() == &character) return 0;
  return character.GetFaction() == MeManager::Faction() ? 1 : 2;
}
