#include "model/game_player.h"

#include "core/numbers.h"
#include "core/time_manager.h"
#include "model/character_entity.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/item_info.h"
#include "model/weapon_info.h"
#include "net/me_manager.h"
#include "protocol/err_code.h"

Ref<GamePlayerInfo> GamePlayerInfo::Find(int32_t playerId) {
  if (auto me = MeManager::Instance())
    for (auto& player : me->GamePlayerList)
      if (player->PlayerId == playerId) return player;
  return nullptr;
}

// ---- what is counted of each player

static PlayerWeaponData& WeaponOf(GamePlayerData& data, int32_t weapon) {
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

List<int32_t> GamePlayerDataHandler::GettSortIdList() const {
  List<int32_t> ids = Empty;
  for (auto& [id, data] : GamePlayerDataDict) ids.push_back(id);
  Sort(ids, [&](int32_t a, int32_t b) { return GetGameData(a)->GameScore > GetGameData(b)->GameScore; });
  return ids;
}

void GamePlayerDataHandler::AddGameData(const Ref<GamePlayerData>& data) {
  GamePlayerDataDict.Add(data->PlayerId, data);
  OnGameDataAdd(*data);
}

void GamePlayerDataHandler::RemoveGameData(int32_t id) {
  GamePlayerDataDict.erase(id);
  OnGameDataRemove(id);
}

void GamePlayerDataHandler::UpdateGameData(const Ref<GamePlayerData>& data) {
  auto* entry = GamePlayerDataDict.Find(data->PlayerId);
  if (!entry) return AddGameData(data);
  auto old = std::exchange(*entry, data);
  OnGameDataUpdated(*old, *data);
}

void GamePlayerDataHandler::ClearListener() {
  OnGameDataAdd.Clear();
  OnGameDataRemove.Clear();
  OnGameDataUpdated.Clear();
}

// ---- scores

void FactionScore::UpdateFactionScore(int32_t faction, int32_t score) {
  FactionScoreDict[faction] = score;
  OnFactionScoreUpdated(faction, score);
}

// ---- toys

void GameToyRecorder::UseToy(int32_t playerId, int32_t toyId) {
  UseGameToyDict[playerId][toyId] = Game().GetRelativeTime();
}

void GameToyRecorder::UseToy(int32_t playerId, int32_t toyId, int32_t entityId) {
  GameToyEntityDict[playerId][toyId].push_back(entityId);
}

int64_t GameToyRecorder::GetLastUseToyTime(int32_t playerId, int32_t toyId) const {
  auto* toys = UseGameToyDict.Find(playerId);
  auto* time = toys ? toys->Find(toyId) : nullptr;
  return time ? Game().ToAbsoluteTime(*time) : 0;
}

bool GameToyRecorder::IsToyInCD(int32_t playerId, int32_t toyId) const {
  auto toy = GameEntityManager::GetInfo<GameToyInfo>(toyId);
  return toy && TimeManager::CalcTimeElapsed(GetLastUseToyTime(playerId, toyId)) < toy->CD;
}

int32_t GameToyRecorder::CanUseToy(int32_t playerId, int32_t toyId) {
  auto* info = GameEntityManager::GetEntityInfo(toyId).get();
  if (dynamic_cast<const GameToyInfo*>(info)) return IsToyInCD(playerId, toyId) ? ErrCode::GAME_TOY_IN_CD : 0;

  auto* weapon = dynamic_cast<const WeaponInfo*>(info);
  if (!weapon || !weapon->ToyInfo) return ErrCode::GAME_TOY_LIMIT_GAME;  // the id isn't a toy's
  auto& toy = *weapon->ToyInfo;
  if (toy.ExcludeGames.contains(Game()._ClassID)) return ErrCode::GAME_TOY_LIMIT_GAME;
  auto* toys = GameToyEntityDict.Find(playerId);
  auto* entities = toys ? toys->Find(toyId) : nullptr;
  if (!entities) return 0;
  entities->erase(std::remove_if(entities->begin(), entities->end(), [&](int32_t id) { return !Game().HasEntity(id); }),
                  entities->end());
  return toy.MaxCountPerPerson > 0 && entities->Count() >= toy.MaxCountPerPerson ? ErrCode::GAME_TOY_LIMIT_COUNT : 0;
}
