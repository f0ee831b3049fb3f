#pragma once
// The tables of which games the lobby offers, and when.

#include "core/table.h"
#include "protocol/enums.h"

ENUM(TeamLeaderType, TeamLeader, RowLeader)

struct GameListConfig {
  List<int32_t> GameList;
  bool EnterByEntry = false;
  CollectionType CostType = CollectionType::None;
  int32_t CostId = 0, CostCount = 0;
  bool LeaderDismissTeam = false, IsMatchable = false, DismissTeamOnStartGame = false;
  ::TeamLeaderType TeamLeaderType{};
  bool RowLeaderDismissTeam = false, TeamAllowSwitchFaction = false, RecordGame = false;
  DESCRIBE(GameListConfig, GameList, EnterByEntry, CostType, CostId, CostCount, LeaderDismissTeam, IsMatchable,
           DismissTeamOnStartGame, TeamLeaderType, RowLeaderDismissTeam, TeamAllowSwitchFaction, RecordGame)
  COLUMN_NAMES(GameList = games, IsMatchable = matchable, DismissTeamOnStartGame = dismiss_team_start_game,
               TeamLeaderType = team_learder_type)
};
struct GameListManager {
  static void Init();
  static Ptr<const GameListConfig> GetGameListConfig(GameListType type);
};

// ---- entries whose game changes with the time: those of one group take turns at its games

struct GameEntryInfo {
  int32_t Id = 0, GroupId = 0;
  DateTime StartTime;
  float Interval = 0;  // seconds
  ::GameListType GameListType{};
  int32_t Level = 0;
  DESCRIBE(GameEntryInfo, Id, GroupId, StartTime, Interval, GameListType, Level)
  COLUMN_NAMES(GameListType = list_type)
};
struct GameEntryManager {
  static void Init();
  static int32_t EntryCount();
  static Ptr<const GameEntryInfo> GetGameEntfyInfo(int32_t id);
  static Ptr<const List<int32_t>> GetEntryByGroup(int32_t groupId);
  static int32_t GetCurrentGameId(int32_t entryId, float& remainTime);
  static int32_t GetCurrentGameId(int32_t entryId);
};
struct GameGroupManager {
  static void Init();
  static Ptr<const List<int32_t>> GetGameGroup(int32_t groupId);
};

// ---- entries of one game each: some take turns at being ranked, the others have their days

struct GameEntryInfo2 {
  int32_t Id = 0, GameClassId = 0;
  bool AllowRanking = false;
  List<int32_t> OpenDay;  // 0 is Sunday; none: every day
  DESCRIBE(GameEntryInfo2, Id, GameClassId, AllowRanking, OpenDay)
  OPTIONAL_COLUMNS(OpenDay)
};
struct ExtraOpenInfo {
  int32_t EntryId = 0;
  DateTime StartDate, EndDate;
  Text Reason;  // a key
  DESCRIBE(ExtraOpenInfo, EntryId, StartDate, EndDate, Reason)
  COLUMN_NAMES(EntryId = id, StartDate = date_start, EndDate = date_end)
};
struct GameEntryManager2 {
  static constexpr int32_t RankingCount = 2;
  static constexpr float RankingInterval = 1800;
  static inline List<int32_t> RankingEntryIds, JoyEntryIds;  // ascending

  static void Init();
  static Ptr<const GameEntryInfo2> GetGameEntfyInfo(int32_t id);
  // Ranking or Joy, and the seconds until that changes; -1 for never.
  static GameListType GetCurrentGameListType(int32_t entryId, float& remainTime);
  static GameListType GetCurrentGameListType(int32_t entryId);
  static Ptr<const List<ExtraOpenInfo>> GetExtraOpenInfos(int32_t entryId);
  // At the servers' local time.
  static bool IsOpen(const GameEntryInfo2& info, DateTime dateTime, Text& extraOpenMsg);
  static bool IsOpen(const GameEntryInfo2& info, DateTime dateTime);
};
