#pragma once
// What a match keeps beside its players.

#include "core/event.h"
#include "model/game_info.h"
#include "protocol/message_bases.h"

struct Game;
struct GamePointer;

struct FactionScore : MySerializable {
  Map<int32_t, int32_t> FactionScoreDict = Empty;  // by faction
  RECORD(FactionScore, MySerializable, FactionScoreDict)

  Ptr<const FactionScoreInfo> Info;  // the scoring rules of the mode
  int32_t GetFactionScore(int32_t faction) const { return FactionScoreDict.Get(faction); }
  void UpdateFactionScore(int32_t faction, int32_t score);
  void ClearListener() { OnFactionScoreUpdated.Clear(); }
  Event<int32_t, int32_t> OnFactionScoreUpdated;  // faction, score
};

// When players last used their toys, and what came of it.
struct GameToyRecorder : MySerializable {
  Map<int32_t, Map<int32_t, int32_t>> UseGameToyDict = Empty;  // by player and toy
  // Player id -> toy id -> ids of the entities that the player's uses of that toy created.
  Map<int32_t, Map<int32_t, List<int32_t>>> GameToyEntityDict = Empty;
  RECORD(GameToyRecorder, MySerializable, UseGameToyDict, GameToyEntityDict)

  void Init(const Ref<GamePointer>& game) { myGame = game; }
  void UseToy(int32_t playerId, int32_t toyId);
  void UseToy(int32_t playerId, int32_t toyId, int32_t entityId);
  int64_t GetLastUseToyTime(int32_t playerId, int32_t toyId) const;  // ms; 0: never
  bool IsToyInCD(int32_t playerId, int32_t toyId) const;
  int32_t CanUseToy(int32_t playerId, int32_t toyId);  // an error code, 0 for yes

 private:
  ::Game& Game() const;
  Ref<GamePointer> myGame;
};
