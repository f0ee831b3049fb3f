#pragma once
// How the servers fill matches with robots, and how they drive monsters.

#include "model/ai_info.h"
#include "protocol/enums.h"

struct GameInfo;

// Attacks whoever comes within Range world units.
struct AIStrategyMonsterAttackInfo : AIStrategyInfo {
  AIStrategyMonsterAttackInfo() { StrategyType = AiStrategyType::MonsterAttack; }
  float Range = 0;
  DESCRIBE_DERIVED(AIStrategyMonsterAttackInfo, AIStrategyInfo, Range)
};
// Walks from place to place; with PingPong back the same way, otherwise in a circle.
struct AIStrategyMonsterPartolInfo : AIStrategyInfo {
  AIStrategyMonsterPartolInfo() { StrategyType = AiStrategyType::MonsterPartol; }
  List<Vector3> PosList;
  bool PingPong = false;
  DESCRIBE_DERIVED(AIStrategyMonsterPartolInfo, AIStrategyInfo, PosList, PingPong)
};
// Walks about within RoamRange, and stands still now and then.
struct AIStrategyMonsterRoamInfo : AIStrategyInfo {
  AIStrategyMonsterRoamInfo() { StrategyType = AiStrategyType::MonsterRoam; }
  float IdlePercent = 0, IdleMinTime = 0, IdleMaxTime = 0, RoamRange = 0;
  DESCRIBE_DERIVED(AIStrategyMonsterRoamInfo, AIStrategyInfo, IdlePercent, IdleMinTime, IdleMaxTime, RoamRange)
};
// Runs away from who attacks it.
struct AIStrategyMonsterEscapeInfo : AIStrategyMonsterRoamInfo {
  AIStrategyMonsterEscapeInfo() { StrategyType = AiStrategyType::MonsterEscape; }
  float MaxSpeedScale = 2;
  int32_t EscapeFrame = 20;
  DESCRIBE_DERIVED(AIStrategyMonsterEscapeInfo, AIStrategyMonsterRoamInfo, MaxSpeedScale, EscapeFrame)
};
struct AIStrategyMonsterCrabInfo : AIStrategyInfo {
  AIStrategyMonsterCrabInfo() { StrategyType = AiStrategyType::MonsterCrab; }
  float Stage2Hp = 0;
  DESCRIBE_DERIVED(AIStrategyMonsterCrabInfo, AIStrategyInfo, Stage2Hp)
};

// ---- the table of robots

struct GameFactionRobotInfo {
  int32_t Count = 0;
  int32_t RankAdd = 0;  // added to the players' rank to give the strength of this side's robots
  DESCRIBE(GameFactionRobotInfo, Count, RankAdd)
};
// How matches of one kind are filled with robots. The local server uses only the ranks; it fills all places at once.
struct GameRobotInfo {
  int32_t ClassId = 0;
  GameListType Type{};
  GameStyle Style{};
  int32_t Rank = 0;  // from which on it counts
  bool RobotPlayerMix = true;
  int32_t FillAmount = 0;
  float FillMinTime = 0, FillMaxTime = 0, FillFinalTime = 0, FactionMinTime = 0, FactionMaxTime = 0;
  List<GameFactionRobotInfo> FactionRobotInfos;
  DESCRIBE(GameRobotInfo, ClassId, Type, Style, Rank, RobotPlayerMix, FillAmount, FillMinTime, FillMaxTime,
           FillFinalTime, FactionMinTime, FactionMaxTime, FactionRobotInfos)
  static constexpr std::string_view ColumnNames = "Type = game_type, FactionRobotInfos = faction_infos";

  int32_t AllRobotCount = 0;
  int32_t MaxPlayerCount = 0;       // the most places that the robots leave in one faction
  List<int32_t> MaxPlayerFactions;  // those that have so many
  void Init(const GameInfo& gameInfo);
};

struct GameRobotManager {
  static constexpr std::string_view FILE_PATH = "AssetBundles/Config/game_robot.csv";
  static void Init();

  // The rows of the highest rank that isn't above this one, in the table's order.
  static List<Ptr<const GameRobotInfo>> GetInfoList(int32_t classId, GameListType type, GameStyle style, int32_t rank);
  static Ptr<const GameRobotInfo> GetInfo(int32_t classId, GameListType type, GameStyle style, int32_t rank,
                                          int32_t index);
  static int32_t GetRobotInfoCount(int32_t classId, GameListType type, GameStyle style, int32_t rank);
  static bool HasStyle(int32_t classId, GameListType type, GameStyle style);
};

// ---- the robots of a style of match

struct GameStyleFactionRobotInfo {
  bool UseRank = false;
  int32_t Rank = 0, RankAdd = 0, Count = 0;
  DESCRIBE(GameStyleFactionRobotInfo, UseRank, Rank, RankAdd, Count)
};
struct GameStyleRobotInfo {
  List<GameStyleFactionRobotInfo> FactionInfos;
  int32_t AllRobotCount = 0, MaxPlayerCount = 0;
  List<int32_t> MaxPlayerFactions;
  DESCRIBE(GameStyleRobotInfo, FactionInfos, AllRobotCount, MaxPlayerCount, MaxPlayerFactions)
};
struct GameStyleGlobalRobotInfo {
  List<GameStyleRobotInfo> RobotInfos;
  List<int32_t> AiReduceThreshold;
  int32_t AiMax = 0;
  List<int32_t> AiAddMeThreshold, AiAddEnemyThreshold;
  float RobotMinTime = 1, RobotMaxTime = 3;
  int32_t RobotFillAmount = -1;
  float RobotFillMinTime = 10, RobotFillMaxTime = 20;
  DESCRIBE(GameStyleGlobalRobotInfo, RobotInfos, AiReduceThreshold, AiMax, AiAddMeThreshold, AiAddEnemyThreshold,
           RobotMinTime, RobotMaxTime, RobotFillAmount, RobotFillMinTime, RobotFillMaxTime)

  Ptr<const GameStyleRobotInfo> GetRobotInfo(int32_t styleRobotIndex) const;  // may be none
};
struct GameStyleInfo {
  List<int32_t> RankList;  // rising: from which rank on each entry counts
  List<GameStyleGlobalRobotInfo> RobotList;
  DESCRIBE(GameStyleInfo, RankList, RobotList)

  Ptr<const GameStyleGlobalRobotInfo> GetGlobalRobotInfo(int32_t rank) const;  // none below the first
};
