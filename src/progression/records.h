/*
 * Holds the data that client and server exchange, without any logic. The base of each struct tells
 * its role, such as request, reply or push, and its RECORD line repeats the base and names the
 * fields. A new field has to be added to that line, and a new type to the list in
 * RegisterProgressionRecords. A collection can be absent as well as empty, and `= Empty` makes it
 * start as an empty one.
 */
#pragma once
// Records of requests, replies and pushes about ranks, seasons, tasks and rewards.

#include "core/json.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"
#include "protocol/source_operate.h"

// Has to run before the first of these records is sent or read.
void RegisterProgressionRecords();

// A declaration is enough here, since the records hold these types only by Ref.
// PlayerRankHistoryInfo is defined further down, but the reply that carries it comes first.
struct BossChallengeTopData;
struct ChestRewardData;
struct PlayerRankHistoryInfo;
struct TaskData;

// ---- reward rules

struct PlayerRewardTimesUpdateMsg : MessageData {
  int32_t RuleId = 0;
  // Counts by name. The record serves two pushes, and the type of the push decides the meaning:
  // draws of a pack, or draws that went by without a certain pack or quality.
  Map<Text, int32_t> TimeDict;
  RECORD(PlayerRewardTimesUpdateMsg, MessageData, RuleId, TimeDict)
};

// ---- awards from the server

struct PlayerAwardResponse : ResponseData {
  List<Ref<ChestRewardData>> RewardList;
  RECORD(PlayerAwardResponse, ResponseData, RewardList)
};
struct PlayerAwardItemMsg : MessageData {
  Map<PlayerItemType, int32_t> AwardDict = Empty;
  bool Notify = false;
  // The braces give the field a definite value from the start. A plain enum without them would be
  // left unset.
  DCSourceOperate SourceOperate{};
  RECORD(PlayerAwardItemMsg, MessageData, AwardDict, Notify, SourceOperate)
};
struct PlayerAwardMsg : MessageData {
  bool Notify = false;
  DCSourceOperate SourceOperate{};
  List<Ref<ChestRewardData>> RewardDataList = Empty;
  RECORD(PlayerAwardMsg, MessageData, Notify, SourceOperate, RewardDataList)
};
struct PlayerAwardRequest : PlayerRequestData {
  Map<int32_t, int32_t> CollectionDict = Empty;
  bool NotifyClient = false;
  DCSourceOperate SourceOperate{};
  RECORD(PlayerAwardRequest, PlayerRequestData, CollectionDict, NotifyClient, SourceOperate)
};
struct PlayerRewardResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  RECORD(PlayerRewardResponse, ResponseData, CollectionList)
};
struct PlayerRewardResponse2 : ResponseData {
  List<Ref<ChestRewardData>> CollectionList1 = Empty, CollectionList2 = Empty;
  RECORD(PlayerRewardResponse2, ResponseData, CollectionList1, CollectionList2)
};
struct PlayerRewardMsg : MessageData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  DCSourceOperate SourceOperate{};
  RECORD(PlayerRewardMsg, MessageData, CollectionList, SourceOperate)
};

// ---- rank history

struct PlayerGetRankHistoryResponse : ResponseData {
  // OperPlayerGetRankHistory hands only this list on to its caller, not the whole reply.
  List<Ref<PlayerRankHistoryInfo>> RankList;
  RECORD(PlayerGetRankHistoryResponse, ResponseData, RankList)
};
// An entry within a reply rather than a message, hence the different base. It has to be registered
// all the same.
struct PlayerRankHistoryInfo : MySerializable {
  int32_t Season = 0, Rank = 0, Score = 0;
  RECORD(PlayerRankHistoryInfo, MySerializable, Season, Rank, Score)
};

// ---- rankings

struct RankTopUpdateRequest : RequestData {
  int32_t PlayerId = 0, Rank = 0, Score = 0, Season = 0;
  RECORD(RankTopUpdateRequest, RequestData, PlayerId, Rank, Score, Season)
};

// ---- seasons

struct PlayerSeasonUpdateResponse : ResponseData {
  int32_t SeasonId = 0, Rank = 0, Score = 0;
  List<Ref<ChestRewardData>> RewardList;
  RECORD(PlayerSeasonUpdateResponse, ResponseData, SeasonId, Rank, Score, RewardList)
};

// ---- tasks

struct PlayerTaskExtraInfoMsg : MessageData {
  Map<int32_t, Text> TaskExtraInfo;
  RECORD(PlayerTaskExtraInfoMsg, MessageData, TaskExtraInfo)
};
struct PlayerGameTaskResultRequest : RequestData {
  Map<int32_t, int32_t> Progresses = Empty;
  Map<int32_t, Text> ExtraInfo = Empty;
  RECORD(PlayerGameTaskResultRequest, RequestData, Progresses, ExtraInfo)
};
struct PlayerTaskUpdateMsg : MessageData {
  bool UpdateAll = false;
  List<Ref<TaskData>> TaskList = Empty;
  List<int32_t> RemoveTaskList = Empty;
  DateTime LastDailyRefreshTime;
  RECORD(PlayerTaskUpdateMsg, MessageData, UpdateAll, TaskList, RemoveTaskList, LastDailyRefreshTime)
};
struct PlayerBattleTaskUpdateRequest : RequestData {
  Map<int32_t, Ref<TaskData>> BattleTaskDict = Empty;
  RECORD(PlayerBattleTaskUpdateRequest, RequestData, BattleTaskDict)
};
struct PlayerFinishTaskRequest : RequestData {
  int32_t PlayerId = 0;
  // With Json as the value, each parameter can have a type of its own.
  Map<Text, Json> Params = Empty;
  RECORD(PlayerFinishTaskRequest, RequestData, PlayerId, Params)
};

// ---- leaderboards

ENUM(TopType, RankTop, GameScoreTop, GameScoreWeekTop, BossChallengeTop)

struct PlayerTopGetRequst : RequestData {
  ::TopType TopType{};
  // The request for a board and the one for the player's own place on it both use this record, so
  // only the ReqType tells them apart.
  int32_t GameId = 0;
  RECORD(PlayerTopGetRequst, RequestData, TopType, GameId)
};
struct PlayerWeeklyTopResult : PlayerRequestData {
  int32_t Week = 0, GameClassId = 0, Rank = 0;
  RECORD(PlayerWeeklyTopResult, PlayerRequestData, Week, GameClassId, Rank)
};
// The field has the same name as the List template and hides it inside this struct. That is why
// its type is written with a leading `::`.
struct PlayerTopBossChallengeResponse : ResponseData {
  ::List<Ref<BossChallengeTopData>> List;
  RECORD(PlayerTopBossChallengeResponse, ResponseData, List)
};
