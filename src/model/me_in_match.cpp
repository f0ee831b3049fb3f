// What the session object says of the player's match.

#include "model/character_entity.h"
#include "model/game_player.h"
#include "net/me_manager.h"

Ref<GamePlayerInfo> MeManager::FindGamePlayer(int32_t playerId) const { return GamePlayerInfo::Find(playerId); }

// Needs a character that isn't null. The ID alone isn't enough: IsPlayer must hold too.
bool MeManager::IsMeCharacter(const Ref<::CharacterEntity>& character) const {
  return character->IsPlayer && character->PlayerID == PlayerId;
}

// The character's faction goes first; MeFaction stands in while there is none.
int32_t MeManager::Faction() {
  auto& me = *Instance();
  return me.CharacterEntity ? me.CharacterEntity->Faction : me.MeFaction;
}
