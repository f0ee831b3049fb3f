#pragma once
// The tables that say which game modes the lobby offers, and when.
//
// A *list* is a way to play: ranked, for fun, private, against a boss … An *entry* is a card in the window of modes.
// There are two tables of entries; the lobby shows those of the second one (GameEntryManager2).

#include "core/table.h"
#include "protocol/enums.h"

ENUM(TeamLeaderType, TeamLeader, RowLeader)

struct GameListConfig {
  List<int32_t> GameList;               // class ids of the games that can be played in this way
  bool EnterByEntry = false;            // A team can only be made through an entry, while that is open.
  bool LeaderDismissTeam = false;       // The team ends when its leader leaves.
  bool DismissTeamOnStartGame = false;  // The team ends when its match begins.
  ::TeamLeaderType TeamLeaderType{};    // who starts: the team's leader, or the leaders of both sides together
  bool RowLeaderDismissTeam = false;    // The team ends when the leader of a side leaves.
  bool TeamAllowSwitchFaction = false;  // Members may sit down on the other side.
  bool RecordGame = false;
  // Only real servers read these: what a match costs the team's leader, and whether they look for opponents. Here a
  // match against a boss is paid by the ticket that the request for its team names.
  CollectionType CostType = CollectionType::None;
  int32_t CostId = 0, CostCount = 0;
  bool IsMatchable = false;
  DESCRIBE(GameListConfig, GameList, EnterByEntry, CostType, CostId, CostCount, LeaderDismissTeam, IsMatchable,
           DismissTeamOnStartGame, TeamLeaderType, RowLeaderDismissTeam, TeamAllowSwitchFaction, RecordGame)
  COLUMN_NAMES(GameList = games, IsMatchable = matchable, DismissTeamOnStartGame = dismiss_team_start_game,
               TeamLeaderType = team_learder_type)
};
struct GameListManager {
  static void Init();
  static Ptr<const GameListConfig> GetGameListConfig(GameListType type);
};

// ---- The older entries, whose game changes with the time. The entries of a group take turns at the games of that
// group.

struct GameEntryInfo {
  int32_t Id = 0, GroupId = 0;
  DateTime StartTime;
  float Interval = 0;  // seconds that each game lasts; the same for all entries of a group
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
  static int32_t GetCurrentGameId(int32_t entryId, float& remainTime);  // `remainTime`: seconds until the game changes
  static int32_t GetCurrentGameId(int32_t entryId);
};
struct GameGroupManager {
  static void Init();
  static Ptr<const List<int32_t>> GetGameGroup(int32_t groupId);
};

// ---- Entries of one game each. Some take turns at being ranked; the others are for fun, on certain days of the week.

struct GameEntryInfo2 {
  int32_t Id = 0, GameClassId = 0;
  bool AllowRanking = false;  // The entry takes part in the turns at being ranked.
  List<int32_t> OpenDay;      // days of the week, 0 is Sunday; open on every day if it is empty
  DESCRIBE(GameEntryInfo2, Id, GameClassId, AllowRanking, OpenDay)
  OPTIONAL_COLUMNS(OpenDay)
};
struct ExtraOpenInfo {  // a time in which an entry is open on every day, as on a holiday
  int32_t EntryId = 0;
  DateTime StartDate, EndDate;
  Text Reason;  // key of the text that tells why
  DESCRIBE(ExtraOpenInfo, EntryId, StartDate, EndDate, Reason)
  COLUMN_NAMES(EntryId = id, StartDate = date_start, EndDate = date_end)
};
struct GameEntryManager2 {
  static constexpr int32_t RankingCount = 2;                 // so many entries are ranked at the same time
  static constexpr float RankingInterval = 1800;             // seconds until the next one takes its turn
  static inline List<int32_t> RankingEntryIds, JoyEntryIds;  // ascending

  static void Init();
  static Ptr<const GameEntryInfo2> GetGameEntfyInfo(int32_t id);
  // Whether the entry is ranked now (Ranking) or played for fun (Joy). `remainTime` gets the seconds until that
  // changes, -1 if it never does.
  static GameListType GetCurrentGameListType(int32_t entryId, float& remainTime);
  static GameListType GetCurrentGameListType(int32_t entryId);
  static Ptr<const List<ExtraOpenInfo>> GetExtraOpenInfos(int32_t entryId);
  // `dateTime` is in the servers' local time. `extraOpenMsg` gets the key of the reason while an ExtraOpenInfo opens
  // the entry, even if it were open on that day anyway; else it is absent.
  static bool IsOpen(const GameEntryInfo2& info, DateTime dateTime, Text& extraOpenMsg);
  static bool IsOpen(const GameEntryInfo2& info, DateTime dateTime);
};
