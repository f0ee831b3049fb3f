#pragma once
// The settings of all kinds of match, by class id. They are complete before the client connects and only read
// from then on, also while records are decoded.

#include "core/containers.h"
#include "core/ref.h"

struct Game;
struct GameGridTerrainInfo;
struct GameInfo;

struct GameManager {
  static void Init();

  static Ptr<const GameInfo> GetGameInfo(int32_t classId);
  // None where a kind has no cells over its ground.
  static Ptr<const GameGridTerrainInfo> GetGameGridTerrainInfo(int32_t gameClassId);
  // The ones for everyone, in the order in which they are shown.
  static const List<Ptr<const GameInfo>>& GameInfoList();

  static Ref<Game> CreateGame(int32_t classId);  // an empty match of that kind
};
