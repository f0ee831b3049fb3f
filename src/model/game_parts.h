#pragma once
// What a match keeps beside its players.

#include "protocol/bases.h"

struct FactionScore : MySerializable {
  Map<int32_t, int32_t> FactionScoreDict = Empty;
  RECORD(FactionScore, MySerializable, FactionScoreDict)
};
struct GameToyRecorder : MySerializable {
  Map<int32_t, Map<int32_t, int32_t>> UseGameToyDict = Empty;
  Map<int32_t, Map<int32_t, List<int32_t>>> GameToyEntityDict = Empty;
  RECORD(GameToyRecorder, MySerializable, UseGameToyDict, GameToyEntityDict)
};
struct GameGridTerrain : MySerializable {
  RECORD(GameGridTerrain, MySerializable)
};
