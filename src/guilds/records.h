#pragma once
// Records of requests, replies and pushes about guilds, challenges and tournaments. Some are used by neither the client
// nor the local server.
//
// A tournament is a tree of groups, and each group is a tree of slots ("nodes"). A team that wins a game goes on to the
// parent of its slot. In both trees level 0 is the end: the final group, and the slot of a group's winner.

#include "protocol/message_bases.h"

void RegisterGuildsRecords();

struct ChestRewardData;
struct CompNodeInfo;
struct CompetitionStatusResponse;
struct PlayerCompetitionData;
struct TeamPlayerInfo;

// ---- tournaments

ENUM(CompetitionStatus, SignUp, Started, Close)

ENUM(PlayerCompetitionStatus, None, SignUp, Started)
ENUM(CompQueryType, PlayerStatus, CompetitionStatus, CompetitionStatusAll, CompetitionSubGroup, CompetitionSubIndex)

ENUM(CompTeamChangeReason, Win_Unknown, Win_GameEnd, Win_LunKong, Win_LunKong2, Lose_Unknown, Lose_GameEnd, Lose_Dead,
     Lose_Giveup)

struct PlayerCompetitonResult : MySerializable {
  int32_t CompetitionId = 0, CompetitionIndex = 0, SubCompetitionId = 0, GroupLevel = 0;
  int32_t GroupIndex = 0;  // index of the group within its level
  int32_t NodeLevel = 0;   // how many games the team lacks to win the group
  int32_t NodeIndex = 0;   // index of the node within its level
  List<int32_t> Players = Empty;
  int32_t GroupLevelCount = 0;
  CompTeamChangeReason ChangeReason{};
  bool IsEnd = false;                        // The tournament is over for the team.
  Map<int32_t, int32_t> PlayerCharacterIds;  // character id per player id
  RECORD(PlayerCompetitonResult, MySerializable, CompetitionId, CompetitionIndex, SubCompetitionId, GroupLevel,
         GroupIndex, NodeLevel, NodeIndex, Players, GroupLevelCount, ChangeReason, IsEnd, PlayerCharacterIds)

  bool IsWin() const {  // "LunKong": The team goes on without a game, as it has no opponent.
    return ChangeReason >= CompTeamChangeReason::Win_Unknown && ChangeReason <= CompTeamChangeReason::Win_LunKong2;
  }
};
struct CompGiveupVoteInfo : ResponseData {
  int32_t GroupLevel = 0, GroupIndex = 0, NodeLevel = 0, NodeIndex = 0, TeamId = 0, TimerId = 0;
  int64_t EndTime = 0;               // when the vote ends, in ms
  Map<int32_t, bool> Votes = Empty;  // by player: whether he wants to give up
  RECORD(CompGiveupVoteInfo, ResponseData, GroupLevel, GroupIndex, NodeLevel, NodeIndex, TeamId, TimerId, EndTime,
         Votes)
};
struct CompGiveupVoteInfoRequest : RequestData {
  Ref<CompGiveupVoteInfo> Info;
  RECORD(CompGiveupVoteInfoRequest, RequestData, Info)
};
struct CompGiveupVoteInfoMsg : MessageData {
  Ref<CompGiveupVoteInfo> Info;
  RECORD(CompGiveupVoteInfoMsg, MessageData, Info)
};
struct PlayerCompetitonStartRequest : RequestData {
  int32_t CompetitionId = 0, CompetitionIndex = 0, SubCompetitionId = 0, SubCompetitionNodeId = 0;
  int32_t SubCompetitionHandle = 0, GroupLevel = 0, GroupIndex = 0, TeamId = 0;
  RECORD(PlayerCompetitonStartRequest, RequestData, CompetitionId, CompetitionIndex, SubCompetitionId,
         SubCompetitionNodeId, SubCompetitionHandle, GroupLevel, GroupIndex, TeamId)
};
struct PlayerCompetitonResultRequest : RequestData {
  Ref<PlayerCompetitonResult> Result = New<PlayerCompetitonResult>();
  RECORD(PlayerCompetitonResultRequest, RequestData, Result)
};
struct CompetitionSignUpRequest : RequestData {
  int32_t PlayerId = 0;
  Ref<::TeamPlayerInfo> TeamPlayerInfo;
  RECORD(CompetitionSignUpRequest, RequestData, PlayerId, TeamPlayerInfo)
};
struct CompetitionStatusAllResponse : ResponseData {
  Map<int32_t, Ref<CompetitionStatusResponse>> StatusDict = Empty;
  RECORD(CompetitionStatusAllResponse, ResponseData, StatusDict)
};
struct PlayerCompetitionSignResponse : ResponseData {
  Ref<PlayerCompetitionData> CompetitionData;
  RECORD(PlayerCompetitionSignResponse, ResponseData, CompetitionData)
};
struct PlayerCompetitionDataUpdateMsg : MessageData {
  Ref<PlayerCompetitionData> CompetitionData;
  RECORD(PlayerCompetitionDataUpdateMsg, MessageData, CompetitionData)
};
struct PlayerCompetitionResultMsg : MessageData {
  Ref<PlayerCompetitonResult> Result = New<PlayerCompetitonResult>();
  List<Ref<ChestRewardData>> RewardList;
  RECORD(PlayerCompetitionResultMsg, MessageData, Result, RewardList)
};
struct CompetitionStatusResponse : ResponseData {
  CompetitionStatus Status{};
  int32_t TotalCount = 0;  // players who have signed up
  float Time = 0;          // seconds until the status changes
  int32_t GameClassId = 0;
  RECORD(CompetitionStatusResponse, ResponseData, Status, TotalCount, Time, GameClassId)
};
struct CompetitionPlayerStatusResponse : ResponseData {
  PlayerCompetitionStatus Status{};
  int32_t CompetitionId = 0;
  int64_t EnterGameTime = 0;  // when his next match begins, in ms; 0 while he has no opponent
  RECORD(CompetitionPlayerStatusResponse, ResponseData, Status, CompetitionId, Gap, EnterGameTime)
};

// ---- tournament brackets

ENUM(CompGroupStatus, Wait, Ready, Countdown, Game, End)

ENUM(CompGameStatus, Wait, Countdown, Game, End)

struct CompTeamInfoShort : MySerializable {
  int32_t ParentIndex = 0, TeamId = 0;
  List<int32_t> Players = Empty;
  Map<int32_t, int32_t> Chars = Empty;  // by player: his hero
  RECORD(CompTeamInfoShort, MySerializable, ParentIndex, TeamId, Players, Chars)
};
struct CompPlayerInfo : MySerializable {
  int32_t PlayerId = 0, NodeId = 0, Handle = 0;
  RECORD(CompPlayerInfo, MySerializable, PlayerId, NodeId, Handle)
};
struct CompTreeNode : MySerializable {
  int32_t Level = 0, Index = 0, ParentIndex = 0;
  List<int32_t> Children = Empty;
  RECORD_BASE(CompTreeNode, MySerializable, Level, Index, ParentIndex, Children)

  bool IsRootNode() const { return Level == 0; }
};

// Of a tree that is kept level by level; the zero value for a place that it doesn't have.
template <class T>
T GetTreeNode(const List<List<T>>& levels, int64_t level, int64_t index) {
  return levels.HasIndex(level) && levels[level].HasIndex(index) ? levels[level][index] : T();
}
struct CompTeamInfo : MySerializable {
  int32_t TeamId = 0;
  List<Ref<CompPlayerInfo>> Players = Empty;
  RECORD(CompTeamInfo, MySerializable, TeamId, Players)

  void AddPlayer(const Ref<CompPlayerInfo>& player);  // at the end, also when he was there
  bool RemovePlayer(int32_t playerId);
  List<int32_t> PlayerIds() const;
};
struct CompGroupResult : ResponseData {
  int32_t CompId = 0, CompIndex = 0, CompSubId = 0, GroupLevel = 0, GroupIndex = 0, GameClassId = 0;
  List<List<Ref<CompTeamInfoShort>>> NodeLists;  // the teams in the slots, level by level
  RECORD(CompGroupResult, ResponseData, CompId, CompIndex, CompSubId, GroupLevel, GroupIndex, GameClassId, NodeLists)
};
struct CompGroupResultList : MySerializable {
  ::List<Ref<CompGroupResult>> List = Empty;
  RECORD(CompGroupResultList, MySerializable, List)
};
struct CompVideoInfo : MySerializable {
  int32_t CompId = 0, CompIndex = 0, CompSubId = 0, GroupLevel = 0, GroupIndex = 0, NodeLevel = 0, NodeIndex = 0;
  int32_t GameId = 0;
  int64_t RowId = 0;
  RECORD(CompVideoInfo, MySerializable, CompId, CompIndex, CompSubId, GroupLevel, GroupIndex, NodeLevel, NodeIndex,
         GameId, RowId)
};
struct CompVideoInfos : MySerializable {
  ::List<Ref<CompVideoInfo>> List = Empty;
  RECORD(CompVideoInfos, MySerializable, List)
};
struct CompGameStartInfo : MySerializable {
  Map<int32_t, int32_t> PlayerCharacterIds = Empty;
  RECORD(CompGameStartInfo, MySerializable, PlayerCharacterIds)
};
struct CompGameEndInfo : MySerializable {
  int32_t WinFaction = 0;
  Map<int32_t, int32_t> Scores = Empty;
  RECORD(CompGameEndInfo, MySerializable, WinFaction, Scores)
};
struct CompGroupInfo : CompTreeNode {
  CompGroupStatus Status{};
  List<List<Ref<CompNodeInfo>>> NodeLists;  // the slots, level by level
  RECORD(CompGroupInfo, CompTreeNode, Status, NodeLists)

  int32_t TotalLevel() const { return NodeLists.Count(); }
  Ref<CompNodeInfo> RootNode() const { return GetTreeNode(NodeLists, 0, 0); }
};
struct CompGroupBriefInfo : CompTreeNode {
  CompGroupBriefInfo() = default;
  explicit CompGroupBriefInfo(const CompGroupInfo& group) : CompTreeNode(group) {}
  RECORD(CompGroupBriefInfo, CompTreeNode)
};
// A slot: the place of a team before its next game. It is empty until the game that leads to it (the "child game") has
// been won.
struct CompNodeInfo : CompTreeNode {
  CompGameStatus Status{};  // of the team's next game
  int32_t teamId = 0;       // 0 for an empty slot
  bool Dead = false;        // The team has given up before its next game.
  int32_t Faction = -1, GameId = 0, ChildGameId = 0;
  bool ChildGameStarted = false;
  int32_t Score = 0;  // of the team in its next game; in the slot of the group's winner, in the last one
  RECORD(CompNodeInfo, CompTreeNode, Status, teamId, Dead, Faction, GameId, ChildGameId, ChildGameStarted, Score)

  int64_t ChildEnterGameTime = 0;  // only the server knows it

  int32_t TeamId() const { return teamId; }
  void InitTeamId(int32_t tid) { teamId = tid; }
  void SetResult(int32_t tid, bool dead) {
    teamId = tid;
    Dead = dead;
  }
};
struct CompetitionIndexResponse : ResponseData {
  int32_t TeamId = 0;
  List<List<Ref<CompGroupBriefInfo>>> GroupBriefLists;
  List<List<CompGroupStatus>> GroupStatusLists;
  List<int32_t> BelongGroups;  // the groups that the team has come through: level and index, level and index, …
  RECORD(CompetitionIndexResponse, ResponseData, TeamId, GroupBriefLists, GroupStatusLists, BelongGroups)
};
struct CompetitionGroupResponse : ResponseData {
  Ref<CompGroupInfo> Group;
  Map<int32_t, Ref<CompTeamInfo>> TeamDict = Empty;
  Map<int32_t, int64_t> GameVideos = Empty;  // by game: the number of its recording
  RECORD(CompetitionGroupResponse, ResponseData, Group, TeamDict, GameVideos)
};
struct CompetitionTeamStatusResponse : ResponseData {
  bool IsEnd = false;
  int64_t EnterGameTime = 0;
  RECORD(CompetitionTeamStatusResponse, ResponseData, IsEnd, EnterGameTime)
};

// ---- guilds

// Who can join a guild without an invitation: anybody, nobody, or (Invite) those whose application a leader accepts.
ENUM(GuildJoinLimitType, Open, Closed, Invite)

ENUM(GuildMemberType, Captain, Member, Applicant, ViceCaptain)

struct Guild : MySerializable {
  int32_t Id = 0;
  Text Name, Icon, Notice;
  GuildJoinLimitType JoinLimitType{};
  bool AllowChallenge = true, AllowMemberInvite = true;
  int32_t MemberCount = 0, CreatePlayerId = 0;
  DateTime CreateTime;
  Map<int32_t, GuildMemberType> Members = Empty;  // player id to role
  Set<int32_t> Applicants = Empty;
  RECORD(Guild, MySerializable, Id, Name, Icon, Notice, JoinLimitType, AllowChallenge, AllowMemberInvite, MemberCount,
         CreatePlayerId, CreateTime, Members, Applicants)

  static constexpr int32_t kMaxMembers = 100;
  DateTime LastActiveTime;  // not used so far

  // Applicant for everybody who isn't a member, whether he has applied or not.
  GuildMemberType RoleOf(int32_t playerId) const { return Members.Get(playerId, GuildMemberType::Applicant); }
  bool IsCaptain(int32_t playerId) const { return RoleOf(playerId) == GuildMemberType::Captain; }
  bool IsViceCaptain(int32_t playerId) const { return RoleOf(playerId) == GuildMemberType::ViceCaptain; }
  bool IsLeader(int32_t playerId) const { return IsCaptain(playerId) || IsViceCaptain(playerId); }
  bool IsMember(int32_t playerId) const { return Members.contains(playerId); }
  bool CanInvite(int32_t playerId) const;
  int32_t CaptainId() const;  // 0 without one
  List<int32_t> MemberIds() const;
  Ref<Guild> CloneBrief() const;                    // without members and applicants
  static int32_t CheckName(std::string_view name);  // an error code, 0 for a good one
};
struct GuildMember : MySerializable {
  int32_t GuildId = 0, PlayerId = 0;
  GuildMemberType MemberType{};
  RECORD(GuildMember, MySerializable, GuildId, PlayerId, MemberType)
};
struct GuildListResponse : ResponseData {
  List<Ref<Guild>> GuildList = Empty;
  RECORD(GuildListResponse, ResponseData, GuildList)
};
struct GuildCreateRequest : RequestData {
  Text GuildName, GuildIcon, GuildNotice;
  int32_t JoinLimitType = 0;
  bool AllowChallenge = false, AllowMemberInvite = false;
  RECORD(GuildCreateRequest, RequestData, GuildName, GuildIcon, GuildNotice, JoinLimitType, AllowChallenge,
         AllowMemberInvite)
};
struct GuildModiferRequest : RequestData {
  Text GuildIcon, GuildNotice;
  int32_t JoinLimitType = 0;
  bool AllowChallenge = false, AllowMemberInvite = false;
  RECORD(GuildModiferRequest, RequestData, GuildIcon, GuildNotice, JoinLimitType, AllowChallenge, AllowMemberInvite)
};

// ---- guild challenges

struct PlayerGuildChallengeRequest : RequestData {
  Ref<::Guild> Guild;
  int32_t PlayerCount = 0;
  bool IsLive = false;
  int32_t PlayerId = 0;
  RECORD(PlayerGuildChallengeRequest, RequestData, Guild, PlayerCount, IsLive, PlayerId)
};
struct PlayerGuildChallengeMsg : MessageData {
  Ref<::Guild> Guild;
  bool IsLive = false;
  int32_t PlayerCount = 0, PlayerId = 0;
  RECORD(PlayerGuildChallengeMsg, MessageData, Guild, IsLive, PlayerCount, PlayerId)
};
