/*
 * Defines plain data carriers: a struct here derives from a protocol base, gives its fields
 * starting values and names them in RECORD after its own name and its base. Pushes extend
 * MessageData, replies ResponseData, and requests RequestData, PlayerRequestData or
 * TeamRequestData. Larger objects such as Team hang on Ref members. Several actions have two
 * requests: the PlayerTeam one holds only the choice made, and its Team counterpart adds a
 * PlayerId for the one who acts. A new field belongs in both the struct and its RECORD line.
 */
#pragma once
// Records of requests, replies and pushes about teams, and of those that start and leave a match.

#include "protocol/enums.h"
#include "protocol/message_bases.h"

// Call it before any of the records below is sent or read.
void RegisterTeamsRecords();

// Ref members need no more than these declarations here. Code that looks inside such an object
// must include its definition.
struct GamePlayerInfo;
struct PlayerBriefInfo;
struct Team;
struct TeamData;
// Defined further down, but PlayerTeamJoinRequest refers to it before that.
struct TeamPlayerGetPublishDataRequest;
struct TeamPlayerInfo;

// ---- published teams

ENUM(TeamPublishType, World, Guild, Count)

struct TeamPublishInfoClient : MySerializable {
  // A flat summary of a team: counts and the leader's data are plain fields, so a list can show it
  // without a Team object. TeamPublishInfoResponse carries a list of these.
  int32_t TeamId = 0;
  Text Name;
  int32_t PlayerCount = 0, MaxPlayerCount = 0, AudienceCount = 0, MaxAudienceCount = 0, Faction = 0, LeaderId = 0;
  Text LeaderName;
  int32_t LeaderRank = 0;
  Text LeaderIcon;
  // The braces give the enum its zero value. A plain enum without them would start indeterminate.
  GenderType LeaderGender{};
  ::GameListType GameListType{};
  int32_t GameClassId = 0;
  bool IsPrivateLive = false;
  RECORD(TeamPublishInfoClient, MySerializable, TeamId, Name, PlayerCount, MaxPlayerCount, AudienceCount,
         MaxAudienceCount, Faction, LeaderId, LeaderName, LeaderRank, LeaderIcon, LeaderGender, GameListType,
         GameClassId, IsPrivateLive)
};
struct TeamPublishInfo : MySerializable {
  // The leading :: is needed because the member has the name of its type and hides it inside the
  // struct.
  Ref<::Team> Team;
  Text Name;
  DateTime Time;
  TeamPublishType Type{};
  // Name, Type and the two grades also stand in TeamPlayerPublishRequest. GuildId, Rank, Faction
  // and Time don't, so that request has no field to supply them.
  int32_t GuildId = 0, Rank = 0, Faction = 0, MinGrade = 0, MaxGrade = 0;
  RECORD(TeamPublishInfo, MySerializable, Team, Name, Time, Type, GuildId, Rank, Faction, MinGrade, MaxGrade)
};

// ---- pushes

ENUM(TeamPlayerLeaveReason, OperTeamCreate, OperTeamLeave, OperTeamJoin, OperTeamLogin, RemoveAudience)

struct PlayerInviteJoinTeamMsg : MessageData {
  // Holds the fields of PlayerInviteJoinTeamRequest except RequireRank. Faction starts at 0 here,
  // but at -1 there.
  int32_t TeamId = 0;
  Ref<TeamPlayerInfo> PlayerInfo;
  int32_t GameClassId = 0;
  GameListType GameType{};
  int32_t Faction = 0;
  RECORD(PlayerInviteJoinTeamMsg, MessageData, TeamId, PlayerInfo, GameClassId, GameType, Faction)
};
struct TeamKickMsg : MessageData {
  int32_t PlayerId = 0;
  RECORD(TeamKickMsg, MessageData, PlayerId)
};
struct TeamPlayerLeaveMsg : MessageData {
  int32_t PlayerId = 0;
  // The enum has no member for an unknown reason, so a sender that leaves this unset still sends a
  // value that may read as a real one.
  TeamPlayerLeaveReason Reason{};
  RECORD(TeamPlayerLeaveMsg, MessageData, PlayerId, Reason)
};
struct TeamPlayerJoinMsg : MessageData {
  Ref<TeamPlayerInfo> PlayerInfo;
  // Only both together name a seat, as Index counts within the row of one side: Faction 0, Index 1
  // is another seat than Faction 1, Index 1.
  int32_t Faction = 0, Index = 0;
  RECORD(TeamPlayerJoinMsg, MessageData, PlayerInfo, Faction, Index)
};
struct TeamPlayerSitMsg : MessageData {
  int32_t PlayerId = 0, Faction = 0, Index = 0;
  RECORD(TeamPlayerSitMsg, MessageData, PlayerId, Faction, Index)
};
struct TeamPlayerSwitchMsg : MessageData {
  // Two ids and no seats: to apply the exchange, the receiver needs to know already where both
  // players sit.
  int32_t PlayerId = 0, TargetPlayerId = 0;
  RECORD(TeamPlayerSwitchMsg, MessageData, PlayerId, TargetPlayerId)
};
struct TeamPlayerAskSitMsg : MessageData {
  int32_t PlayerId = 0;
  RECORD(TeamPlayerAskSitMsg, MessageData, PlayerId)
};
struct TeamPlayerReadyMsg : MessageData {
  int32_t PlayerId = 0;
  // Carries the state itself and not a change of it, so applying the same message twice gives the
  // same result.
  bool Ready = false;
  RECORD(TeamPlayerReadyMsg, MessageData, PlayerId, Ready)
};
struct TeamTransferMsg : MessageData {
  // Refers to the whole team, where the messages for joining, sitting and switching tell just one
  // change.
  Ref<::Team> Team;
  RECORD(TeamTransferMsg, MessageData, Team)
};
struct TeamCreateMsg : MessageData {
  Ref<::Team> Team;
  RECORD(TeamCreateMsg, MessageData, Team)
};
struct TeamDismissMsg : MessageData {
  // Left unset, a Text is absent, which is not the same as an empty one.
  Text MsgKey;
  bool Immediately = false;
  RECORD(TeamDismissMsg, MessageData, MsgKey, Immediately)
};
struct TeamAddAudienceFactionMsg : MessageData {
  // Has no fields of its own: the type of the message is all that it adds to its base. RECORD is
  // still needed for its name and base.
  RECORD(TeamAddAudienceFactionMsg, MessageData)
};
struct TeamRemoveAudienceFactionMsg : MessageData {
  RECORD(TeamRemoveAudienceFactionMsg, MessageData)
};
struct TeamAudienceEnterLiveMsg : MessageData {
  int32_t GameId = 0;
  RECORD(TeamAudienceEnterLiveMsg, MessageData, GameId)
};

// ---- requests of the client

struct PlayerTeamAddRobotRequest : TeamRequestData {
  int32_t Faction = 0, RobotType = 0;
  RECORD(PlayerTeamAddRobotRequest, TeamRequestData, Faction, RobotType)
};
struct PlayerTeamCreateRequest : PlayerRequestData {
  int32_t GameClassId = 0;
  GameListType GameType{};
  // For a match against a boss, CostId names the ticket that pays for it. An EntryId of -1 means
  // that no entry is involved.
  int32_t Faction = 0, CostId = 0, EntryId = -1;
  RECORD(PlayerTeamCreateRequest, PlayerRequestData, GameClassId, GameType, Faction, CostId, EntryId)
};
struct PlayerTeamInviteRequest : TeamRequestData {
  int32_t TargetPlayerId = 0;
  RECORD(PlayerTeamInviteRequest, TeamRequestData, TargetPlayerId)
};
struct PlayerTeamJoinRequest : TeamRequestData {
  int32_t TeamId = 0, GameClassId = 0;
  bool RankingGame = false;
  // Starts at -1, which is no index of a side, so an unset value can't be mistaken for side 0.
  int32_t Faction = -1;
  // Reuses a whole request as a nested filter, with its lists of ways to play and of game classes.
  Ref<TeamPlayerGetPublishDataRequest> condition;
  RECORD(PlayerTeamJoinRequest, TeamRequestData, TeamId, GameClassId, RankingGame, Faction, condition)
};
struct PlayerTeamKickRequest : TeamRequestData {
  int32_t TargetPlayerId = 0;
  RECORD(PlayerTeamKickRequest, TeamRequestData, TargetPlayerId)
};
struct PlayerTeamSitRequest : TeamRequestData {
  int32_t Faction = 0;
  int32_t Index = 0;  // seat index in that row
  RECORD(PlayerTeamSitRequest, TeamRequestData, Faction, Index)
};
struct PlayerTeamSwitchRequest : TeamRequestData {
  int32_t TargetPlayerId = 0;
  RECORD(PlayerTeamSwitchRequest, TeamRequestData, TargetPlayerId)
};
struct PlayerTeamTransferRequest : TeamRequestData {
  int32_t GameClassId = 0;
  bool IsPrivate = false;
  int32_t Faction = 0;
  RECORD(PlayerTeamTransferRequest, TeamRequestData, GameClassId, IsPrivate, Faction)
};
struct PlayerTeamReadyRequest : TeamRequestData {
  bool Ready = false;
  RECORD(PlayerTeamReadyRequest, TeamRequestData, Ready)
};
struct TeamResponse : ResponseData {
  Ref<::Team> Team;
  RECORD(TeamResponse, ResponseData, Team)
};
struct TeamPublishInfoResponse : ResponseData {
  ::List<Ref<TeamPublishInfoClient>> List = Empty;
  // The member List hides the template of the same name, hence the :: in front of its type.
  RECORD(TeamPublishInfoResponse, ResponseData, List)
};
struct TeamPlayerPublishRequest : TeamRequestData {
  TeamPublishType Type{};
  Text Name;
  int32_t MinGrade = 0, MaxGrade = 0;
  RECORD(TeamPlayerPublishRequest, TeamRequestData, Type, Name, MinGrade, MaxGrade)
};
struct TeamPlayerGetPublishDataRequest : TeamRequestData {
  // Both lists start as Empty, so a request without any filter still holds two lists of no
  // elements.
  List<GameListType> GameListTypes = Empty;
  List<int32_t> GameClassIds = Empty;
  RECORD(TeamPlayerGetPublishDataRequest, TeamRequestData, GameListTypes, GameClassIds)
};

// ---- starting games

struct PlayerExitGameResponse : ResponseData {
  RECORD(PlayerExitGameResponse, ResponseData)
};
struct PlayerStartGameRequest : PlayerRequestData {
  // These start at -1 and not 0. Lesson::Start likewise passes -1 as the entry of a match that
  // belongs to none.
  int32_t EntryId = -1, GameClassId = -1, GameId = -1;
  bool UseStyleRank = false;
  GameStyle Style{};
  int32_t Rank = 0;
  bool ForceNewGame = false;
  // For hero and weapon, 0 asks for no other than the player's own.
  int32_t CharacterClassId = 0, WeaponClassId = 0;
  bool IsRobot = false;
  GameListType GameType{};
  int32_t Faction = 0;
  RECORD(PlayerStartGameRequest, PlayerRequestData, EntryId, GameClassId, GameId, UseStyleRank, Style, Rank,
         ForceNewGame, CharacterClassId, WeaponClassId, IsRobot, GameType, Faction)
};
struct PlayerGameListRequest : PlayerRequestData {
  int32_t Page = 0;
  bool OnlyTimeExceed = false;
  RECORD(PlayerGameListRequest, PlayerRequestData, Page, OnlyTimeExceed)
};

// ---- more requests

struct PlayerInviteJoinTeamRequest : PlayerRequestData {
  int32_t TeamId = 0;
  Ref<TeamPlayerInfo> PlayerInfo;
  int32_t GameClassId = 0;
  GameListType GameType{};
  // Starts at -1, so a side must be set on purpose for the request to name one.
  int32_t Faction = -1, RequireRank = 0;
  RECORD(PlayerInviteJoinTeamRequest, PlayerRequestData, TeamId, PlayerInfo, GameClassId, GameType, Faction,
         RequireRank)
};
struct PlayerRobotTeamJoinRequest : TeamRequestData {
  int32_t TeamId = 0, Faction = 0;
  RECORD(PlayerRobotTeamJoinRequest, TeamRequestData, TeamId, Faction)
};
struct PlayerGamePlayerInfoRequest : RequestData {
  bool IsRankingGame = false;
  RECORD(PlayerGamePlayerInfoRequest, RequestData, IsRankingGame)
};
struct PlayerGamePlayerInfoResponse : ResponseData {
  // A GamePlayerInfo, although the other records use the same field name for a TeamPlayerInfo or a
  // PlayerBriefInfo.
  Ref<GamePlayerInfo> PlayerInfo;
  RECORD(PlayerGamePlayerInfoResponse, ResponseData, PlayerInfo)
};
struct TeamAddRobotRequest : TeamRequestData {
  int32_t PlayerId = 0, RobotType = 0, Faction = 0;
  RECORD(TeamAddRobotRequest, TeamRequestData, PlayerId, RobotType, Faction)
};
struct TeamCreateRequest : TeamRequestData {
  // Takes up all fields of PlayerTeamCreateRequest and adds what that one lacks, such as the
  // player's data, the amount of the cost and the sizes of the sides.
  int32_t GameClassId = 0;
  Ref<TeamPlayerInfo> PlayerInfo;
  int32_t Faction = 0;
  GameListType GameType{};
  int32_t CostId = 0, CostCount = 0;
  // GameInfo has a list of the same name, with one number for each side: {3, 3} makes a game card
  // show 3 v 3. Unlike the lists set to Empty, this one starts from the default of List.
  List<int32_t> FactionPlayerCount;
  int32_t AutoStartGameTime = 0;
  bool IsPublicLive = false;
  int32_t EntryId = -1;
  Ref<TeamData> UserData;
  RECORD(TeamCreateRequest, TeamRequestData, GameClassId, PlayerInfo, Faction, GameType, CostId, CostCount,
         FactionPlayerCount, AutoStartGameTime, IsPublicLive, EntryId, UserData)
};
struct TeamInviteRequest : TeamRequestData {
  int32_t PlayerId = 0, TargetPlayerId = 0;
  RECORD(TeamInviteRequest, TeamRequestData, PlayerId, TargetPlayerId)
};
struct TeamKickRequest : TeamRequestData {
  int32_t PlayerId = 0, TargetPlayerId = 0;
  RECORD(TeamKickRequest, TeamRequestData, PlayerId, TargetPlayerId)
};
struct TeamKickServiceRequest : TeamRequestData {
  // Names the team and the player to remove, but has no field for who asks, unlike
  // TeamKickRequest.
  int32_t TeamId = 0, TargetPlayerId = 0;
  RECORD(TeamKickServiceRequest, TeamRequestData, TeamId, TargetPlayerId)
};
struct TeamPlayerLeaveRequest : TeamRequestData {
  int32_t PlayerId = 0;
  RECORD(TeamPlayerLeaveRequest, TeamRequestData, PlayerId)
};
struct TeamPlayerJoinRequest : TeamRequestData {
  int32_t TeamId = 0;
  // Brings the data of the joining player along, which PlayerTeamJoinRequest doesn't. That one has
  // the game class and the filter instead.
  Ref<TeamPlayerInfo> PlayerInfo;
  int32_t Faction = -1;
  RECORD(TeamPlayerJoinRequest, TeamRequestData, TeamId, PlayerInfo, Faction)
};
struct TeamPlayerSitRequest : TeamRequestData {
  int32_t PlayerId = 0, Faction = 0, Index = 0;
  RECORD(TeamPlayerSitRequest, TeamRequestData, PlayerId, Faction, Index)
};
struct TeamPlayerSwitchRequest : TeamRequestData {
  int32_t PlayerId = 0, TargetPlayerId = 0;
  RECORD(TeamPlayerSwitchRequest, TeamRequestData, PlayerId, TargetPlayerId)
};
struct TeamPlayerReadyRequest : TeamRequestData {
  int32_t PlayerId = 0;
  bool Ready = false;
  RECORD(TeamPlayerReadyRequest, TeamRequestData, PlayerId, Ready)
};
struct TeamStartGameRequest : TeamRequestData {
  int32_t PlayerId = 0, GameId = 0;
  RECORD(TeamStartGameRequest, TeamRequestData, PlayerId, GameId)
};
struct TeamTransferRequest : TeamRequestData {
  int32_t PlayerId = 0, GameClassId = 0;
  bool IsPrivate = false;
  int32_t Faction = 0;
  RECORD(TeamTransferRequest, TeamRequestData, PlayerId, GameClassId, IsPrivate, Faction)
};
struct TeamSetStatusRequest : TeamRequestData {
  int32_t TeamId = 0;
  TeamStatus Status{};
  RECORD(TeamSetStatusRequest, TeamRequestData, TeamId, Status)
};
struct TeamUpdatePlayerInfoInGameReqeust : TeamRequestData {
  // One InGame value holds for all listed players, so players whose states differ need separate
  // requests.
  List<int32_t> PlayerIds = Empty;
  bool InGame = false;
  RECORD(TeamUpdatePlayerInfoInGameReqeust, TeamRequestData, PlayerIds, InGame)
};
struct PlayerChallengeMsg : MessageData {
  // The same three fields as in PlayerChallengeRequest. A field added to one is likely to be
  // needed in the other.
  Ref<PlayerBriefInfo> PlayerInfo;
  bool IsLive = false;
  int32_t GameClassId = 0;
  RECORD(PlayerChallengeMsg, MessageData, PlayerInfo, IsLive, GameClassId)
};
struct ChallengeAcceptRequest : TeamRequestData {
  int32_t ChallengePlayerId = 0;
  // Accepting takes the full TeamPlayerInfo, while the challenge itself carries only a
  // PlayerBriefInfo.
  Ref<TeamPlayerInfo> PlayerInfo;
  RECORD(ChallengeAcceptRequest, TeamRequestData, ChallengePlayerId, PlayerInfo)
};
struct PlayerChallengeRequest : RequestData {
  Ref<PlayerBriefInfo> PlayerInfo;
  bool IsLive = false;
  int32_t GameClassId = 0;
  RECORD(PlayerChallengeRequest, RequestData, PlayerInfo, IsLive, GameClassId)
};
struct TeamCompetitionClearRequest : TeamRequestData {
  int32_t CompetitionId = 0;
  RECORD(TeamCompetitionClearRequest, TeamRequestData, CompetitionId)
};
