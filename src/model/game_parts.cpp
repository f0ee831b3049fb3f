#include "model/game_parts.h"

#include "core/time_manager.h"
#include "model/game.h"
#include "model/game_entity_manager.h"
#include "model/item_info.h"
#include "model/weapon_info.h"
#include "protocol/err_code.h"

// ---- scores

void FactionScore::UpdateFactionScore(int32_t faction, int32_t score) {
  FactionScoreDict[faction] = score;
  OnFactionScoreUpdated(faction, score);
}

// ---- toys

// There are two kinds. Some are nothing but toys (GameToyInfo), and have a cool-down. The others are weapons with a
// ToyInfo, which tells in which games they can't be used, and how many of them a player may have on the map at once.

Game& GameToyRecorder::Game() const { return *Ptr(myGame->game); }

// Notes the time, for the cool-down of the first kind.
void GameToyRecorder::UseToy(int32_t playerId, int32_t toyId) {
  UseGameToyDict[playerId][toyId] = Game().GetRelativeTime();
}

// Notes the weapon that the toy has put on the map, which counts for the limit of the second kind.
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

// Returns 0 if the player can, otherwise the error code.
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

  // What has gone from the map is forgotten here, as it doesn't count for the limit any more.
  entities->erase(std::remove_if(entities->begin(), entities->end(), [&](int32_t id) { return !Game().HasEntity(id); }),
                  entities->end());
  return toy.MaxCountPerPerson > 0 && entities->Count() >= toy.MaxCountPerPerson ? ErrCode::GAME_TOY_LIMIT_COUNT : 0;
}
