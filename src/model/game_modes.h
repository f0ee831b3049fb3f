#pragma once
// The matches of each mode, with what they record of the players.

#include "model/game.h"
#include "protocol/bases.h"

struct GamePlayerMineData;
struct GamePlayerStarData;
struct MonsterKillData;

// ---- team matches

struct GameTeamMatch : Game {
  bool IsStarted = false;
  int32_t RelativeMatchStartTime = 0;
  RECORD_BASE(GameTeamMatch, Game, IsStarted, RelativeMatchStartTime)
};
struct GameTeamNormal : Game {
  RECORD(GameTeamNormal, Game)
};
struct GameTeamArena : GameTeamMatch {
  RECORD(GameTeamArena, GameTeamMatch)
};

// ---- bomb mode

ENUM(RoleType, None, CT, T)

struct GameTeamC4 : GameTeamMatch {
  Map<int32_t, float> ReliveTimeDict = Empty;
  Map<int32_t, RoleType> Faction2RoleDict = Empty;
  Map<int32_t, int32_t> DisposeC4CountDict = Empty, PlaceC4CountDict = Empty;
  RECORD(GameTeamC4, GameTeamMatch, ReliveTimeDict, Faction2RoleDict, DisposeC4CountDict, PlaceC4CountDict)
};

// ---- ball mode

struct GameTeamBall : GameTeamMatch {
  float TotalTime = 0;
  RECORD(GameTeamBall, GameTeamMatch, TotalTime)
};
struct GamePlayerBallData : MySerializable {
  int32_t BallPoints = 0, BallAssists = 0, BallSteal = 0, BallOolongPoint = 0;
  RECORD(GamePlayerBallData, MySerializable, BallPoints, BallAssists, BallSteal, BallOolongPoint)
};

// ---- battle royale and free fight

ENUM(ChijiReliveMode, Normal, Death)

struct GameFreeFight : Game {
  RECORD(GameFreeFight, Game)
};
struct GameChiji : Game {
  int32_t Step = 0, RelativeStepStartTime = 0;
  Vector3 PreCenter, Center;
  List<int32_t> EndFactions = Empty;
  int32_t FactionCount = 0;
  RECORD_BASE(GameChiji, Game, Step, RelativeStepStartTime, PreCenter, Center, EndFactions, FactionCount)
};
struct GameChijiRelive : GameChiji {
  ChijiReliveMode Mode{};
  RECORD(GameChijiRelive, GameChiji, Mode)
};

// ---- monster defence

struct MonsterKillRecorder : MySerializable {
  Map<int32_t, Ref<MonsterKillData>> DataDict = Empty;
  RECORD(MonsterKillRecorder, MySerializable, DataDict)
};
struct GameMonsterDefence : Game {
  int32_t BatchIndex = 0;
  Ref<::MonsterKillRecorder> MonsterKillRecorder = New<::MonsterKillRecorder>();
  RECORD(GameMonsterDefence, Game, BatchIndex, MonsterKillRecorder)
};
struct MonsterKillData : MySerializable {
  int32_t CharacterId = 0, KillCount = 0, BossKillCount = 0;
  RECORD(MonsterKillData, MySerializable, CharacterId, KillCount, BossKillCount)
};

// ---- mine mode

struct PlayerMineRecorder : MySerializable {
  Map<int32_t, Ref<GamePlayerMineData>> MineDataDict = Empty;
  RECORD(PlayerMineRecorder, MySerializable, MineDataDict)
};
struct GameTeamMine : Game {
  int32_t CompleteFactionId = -1;
  Ref<PlayerMineRecorder> MineRecorder = New<PlayerMineRecorder>();
  RECORD(GameTeamMine, Game, CompleteFactionId, MineRecorder)
};
struct GamePlayerMineData : MySerializable {
  int32_t PlayerId = 0, MineCount = 0, TotalMineCount = 0, Faction = 0;
  RECORD(GamePlayerMineData, MySerializable, PlayerId, MineCount, TotalMineCount, Faction)
};

// ---- novice training

struct GameTrainingNovice : Game {
  RECORD(GameTrainingNovice, Game)
};
struct GameGuide : Game {
  RECORD(GameGuide, Game)
};

// ---- boss and in turn

struct GameBoss : Game {
  RECORD(GameBoss, Game)
};
struct GameSoloInTurn : Game {
  Map<int32_t, List<int32_t>> PlayerCharacterIdsDict = Empty;
  RECORD(GameSoloInTurn, Game, PlayerCharacterIdsDict)
};
struct GameGuildInTurn : Game {
  RECORD(GameGuildInTurn, Game)
};

// ---- star mode

struct PlayerStarRecorder : MySerializable {
  Map<int32_t, Ref<GamePlayerStarData>> CharacterStarDataDict = Empty;
  RECORD(PlayerStarRecorder, MySerializable, CharacterStarDataDict)
};
struct GameTeamStar : Game {
  Ref<PlayerStarRecorder> StarRecorder = New<PlayerStarRecorder>();
  int32_t CompleteCharacterId = 0;
  RECORD(GameTeamStar, Game, StarRecorder, CompleteCharacterId)
};
struct GamePlayerStarData : MySerializable {
  int32_t CharacterId = 0, StarCount = 0, TotalStarCount = 0;
  RECORD(GamePlayerStarData, MySerializable, CharacterId, StarCount, TotalStarCount)
};
