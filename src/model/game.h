#pragma once
// A match as the game server keeps it.

#include "model/game_parts.h"
#include "model/game_player.h"
#include "protocol/bases.h"
#include "protocol/enums.h"

struct Game : MySerializable {
  int32_t _ClassID = 0, Id = 0, RelativeWaitCountTime = 0;
  bool Started = false;
  int64_t InitTime = 0;
  int32_t RelativeStartTime = 0;
  Ref<GamePlayerDataHandler> PlayerDataHandler = New<GamePlayerDataHandler>();
  Ref<FactionScore> FactionScoreRecorder = New<FactionScore>();
  Ref<GameGridTerrain> GridTerrain;
  Ref<::GameToyRecorder> GameToyRecorder = New<::GameToyRecorder>();
  List<int32_t> WeaponLimitList = Empty;
  Map<int32_t, Ref<MySerializable>> ReservedFields;
  ::GameListType GameListType{};
  int32_t CostId = 0;
  Text Fingerprint;
  RECORD_BASE(Game, MySerializable, _ClassID, Id, RelativeWaitCountTime, Started, InitTime, RelativeStartTime,
              PlayerDataHandler, FactionScoreRecorder, GridTerrain, GameToyRecorder, WeaponLimitList, ReservedFields,
              GameListType, CostId, Fingerprint)
};
