#pragma once
// Teams, from which matches are started.

#include "model/game_player.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

struct GameListConfig;
struct TeamData;
struct TeamPlayerInfo;
struct TeamRow;

struct Team : MySerializable {
  int32_t Id = 0;                      // team id, given by the player server
  int32_t GameClassId = 0;             // the game the team will play
  int32_t TeamLeaderId = 0;            // leader's player id
  TeamStatus Status{};                 // idle 0 (forming), Game 1 (its match is running)
  List<Ref<TeamRow>> RowList = Empty;  // the rows, in the order the server sends them
  GameListType GameType{};             // the game list the team plays in
  int32_t CostId = 0;                  // id of the item that entering the team's game costs
  int32_t CostCount = 0;               // how many of it
  int64_t CreateTime = 0;              // creation time, ms of the synchronised clock
  int32_t AutoStartTime = 0;           // ms after creation to the automatic start
  // The team's match is offered for public live watching (set by the server when the team is created).
  bool IsPublicLive = false;
  int32_t EntryId = -1;        // the game entry the team was created from; a new Team starts with -1 (none)
  bool IsPrivateLive = false;  // the team has an audience row (its audience watches the match live)
  Ref<TeamData> UserData;
  RECORD(Team, MySerializable, Id, GameClassId, TeamLeaderId, Status, RowList, GameType, CostId, CostCount, CreateTime,
         AutoStartTime, IsPublicLive, EntryId, IsPrivateLive, UserData)

  // The rules of seating, which follow the lobby's tables: teams/team.cpp. They raise no events.
  static constexpr int32_t AUDIENCE_FACTION = 1000, AUDIENCE_SEATS = 20;
  struct Seat {
    Ref<TeamRow> row;  // none for no seat
    int32_t index = -1;
    Ref<TeamPlayerInfo> playerInfo;
  };
  bool RankingGame() const { return GameType == GameListType::Ranking; }
  bool IsPrivate() const;
  bool EndsWithout(int32_t playerId) const;  // whether the team is dismissed when this member leaves
  Ptr<const ::GameListConfig> GameListConfig() const;
  GameStyle Style() const;  // that all its humans share

  Seat AddMember(const Ref<TeamPlayerInfo>& playerInfo, int32_t faction);  // on the first free seat; below 0: of any
  void AddMemberByIndex(const Ref<TeamPlayerInfo>& playerInfo, int32_t faction, int32_t index);
  void RemoveMember(int32_t playerId);
  bool Sit(int32_t playerId, int32_t faction, int32_t index);
  bool Switch(int32_t playerId, int32_t targetPlayerId);

  Ref<TeamRow> GetRow(int32_t faction) const;
  Seat FindSeat(int32_t playerId) const;
  Ref<TeamPlayerInfo> FindPlayerInfo(int32_t playerId) const;
  List<Ref<TeamPlayerInfo>> Members(bool includeAudience = true) const;  // row by row
  int32_t GetPlayerCount(bool includeAudience, bool includeRobot) const;
  int32_t GetMaxPlayerCount(bool includeAudience) const;
  bool IsFull() const;

  bool CanHasAudience() const;
  bool HasAudienceRow() const { return GetAudienceRowIndex() >= 0; }
  int32_t GetAudienceRowIndex() const;
  int32_t GetAudienceCount() const;
  int32_t GetMaxAudienceCount() const;
  void SetAudience(bool open);  // adds or removes its row

  void SetAllInGame(bool inGame);
  bool IsAllInGame() const;
  bool IsAllReady() const;
  void SetReadyExceptLeaderAndRobot(bool ready);
};
struct TeamPlayerInfo : GamePlayerInfo {
  bool Ready = false;   // the member has declared ready
  bool InGame = false;  // the member is in the team's running match
  int32_t Index = 0;    // the member's seat index in its row
  RECORD(TeamPlayerInfo, GamePlayerInfo, Ready, InGame, Index)
};
struct TeamRow : MySerializable {
  int32_t PlayerCount = 0;                               // number of seats of the row
  int32_t Faction = 0;                                   // faction of the row; 1000 marks the audience row
  Map<int32_t, Ref<TeamPlayerInfo>> PlayerDict = Empty;  // seat index to member
  int32_t RowLeaderId = 0;                               // row leader's player id
  bool RowComplete = false;                              // the row's side has confirmed that it is complete
  RECORD(TeamRow, MySerializable, PlayerCount, Faction, PlayerDict, RowLeaderId, RowComplete)

  void OnAfterDeserialize() override;
  bool IsAudience() const { return Faction == Team::AUDIENCE_FACTION; }
  bool IsFull() const { return PlayerDict.Count() >= PlayerCount; }
  int32_t FindFreeIndex() const;  // -1 for none
};
struct TeamData : MySerializable {
  RECORD_BASE(TeamData, MySerializable)
};
struct TeamCompetitionData : TeamData {
  int32_t CompetitionId = 0;
  RECORD(TeamCompetitionData, TeamData, CompetitionId)
};
