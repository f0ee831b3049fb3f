#pragma once
// Teams, from which matches are started.

#include "model/game_player.h"
#include "protocol/bases.h"
#include "protocol/enums.h"

struct TeamData;
struct TeamRow;

struct Team : MySerializable {
  int32_t Id = 0, GameClassId = 0;
  int32_t TeamLeaderId = 0;  // leader's player id
  TeamStatus Status{};
  List<Ref<TeamRow>> RowList = Empty;
  GameListType GameType{};
  int32_t CostId = 0, CostCount = 0;
  int64_t CreateTime = 0;     // creation time, ms of the synchronised clock
  int32_t AutoStartTime = 0;  // ms after creation to the automatic start
  bool IsPublicLive = false;
  int32_t EntryId = -1;
  bool IsPrivateLive = false;
  Ref<TeamData> UserData;
  RECORD(Team, MySerializable, Id, GameClassId, TeamLeaderId, Status, RowList, GameType, CostId, CostCount, CreateTime,
         AutoStartTime, IsPublicLive, EntryId, IsPrivateLive, UserData)
};
struct TeamPlayerInfo : GamePlayerInfo {
  bool Ready = false, InGame = false;
  int32_t Index = 0;
  RECORD(TeamPlayerInfo, GamePlayerInfo, Ready, InGame, Index)
};
struct TeamRow : MySerializable {
  int32_t PlayerCount = 0, Faction = 0;
  Map<int32_t, Ref<TeamPlayerInfo>> PlayerDict = Empty;  // seat index to member
  int32_t RowLeaderId = 0;                               // row leader's player id
  bool RowComplete = false;
  RECORD(TeamRow, MySerializable, PlayerCount, Faction, PlayerDict, RowLeaderId, RowComplete)
};
struct TeamData : MySerializable {
  RECORD_BASE(TeamData, MySerializable)
};
struct TeamCompetitionData : TeamData {
  int32_t CompetitionId = 0;
  RECORD(TeamCompetitionData, TeamData, CompetitionId)
};
