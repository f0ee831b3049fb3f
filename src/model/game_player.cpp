/*
 * Finds players in the session's list and keeps their statistics by player id. The handler changes
 * its dictionary first and raises the event afterwards, so listeners that read it see the new
 * state. Weapon counts are raised in place, and no event follows here.
 */
#include "model/game_player.h"

#include "core/numbers.h"
#include "model/character_entity.h"
#include "net/me_session.h"

Ref<GamePlayerInfo> GamePlayerInfo::Find(int32_t playerId) {
  // Without a session the result is the same as for an unknown id: null.
  if (auto me = MeSession::Instance())
    for (auto& player : me->GamePlayerList)
      if (player->PlayerId == playerId) return player;
  return nullptr;
}

// ---- what is counted of each player

static PlayerWeaponData& WeaponOf(GamePlayerData& data, int32_t weapon) {
  // A weapon's first pick or kill creates its entry, so a first kill takes KillCount from 0 to 1.
  auto& counts = data.WeaponData[weapon];
  if (!counts) {
    counts = New<PlayerWeaponData>();
    counts->WeaponClassId = weapon;
  }
  return *counts;
}
void GamePlayerData::RecordWeaponKill(int32_t weapon) { ++WeaponOf(*this, weapon).KillCount; }
void GamePlayerData::RecordWeaponPick(int32_t weapon) { ++WeaponOf(*this, weapon).PickCount; }

Ref<GamePlayerData> GamePlayerDataHandler::GetGameData(const CharacterEntity& character) const {
  return GetGameData(character.PlayerID);
}

// Only scripts call this, and they know it by this odd name.
List<int32_t> GamePlayerDataHandler::GettSortIdList() const {
  List<int32_t> ids = Empty;
  for (auto& [id, data] : GamePlayerDataDict) ids.push_back(id);
  // Scores of 5, 9 and 7 give the ids in the order 9, 7, 5.
  Sort(ids, [&](int32_t a, int32_t b) { return GetGameData(a)->GameScore > GetGameData(b)->GameScore; });
  return ids;
}

void GamePlayerDataHandler::AddGameData(const Ref<GamePlayerData>& data) {
  GamePlayerDataDict.Add(data->PlayerId, data);
  OnGameDataAdd(*data);
}

void GamePlayerDataHandler::RemoveGameData(int32_t id) {
  GamePlayerDataDict.erase(id);
  // Raised even if the id had no entry.
  OnGameDataRemove(id);
}

void GamePlayerDataHandler::UpdateGameData(const Ref<GamePlayerData>& data) {
  auto* entry = GamePlayerDataDict.Find(data->PlayerId);
  if (!entry) return AddGameData(data);
  // The old record is held here so that listeners can compare both.
  auto old = std::exchange(*entry, data);
  OnGameDataUpdated(*old, *data);
}

// Called by Game::ClearListener, which only scripts call.
void GamePlayerDataHandler::ClearListener() {
  OnGameDataAdd.Clear();
  OnGameDataRemove.Clear();
  OnGameDataUpdated.Clear();
}
