/*
 * Declares the records that client and servers exchange for logins, player links, matches,
 * broadcasts, schedules and web requests. Each record derives from a request, response or message
 * base and repeats its own fields in its RECORD line, so a new field goes in both places. Requests
 * that wrap another request or message hold it by a Ref to its base type, with a type number
 * beside it. ManagerInfo differs: it has no RECORD line and keeps counts that announce their
 * changes through an event.
 */
#pragma once

#include "core/event.h"
#include "core/log.h"
#include "core/schedule.h"
#include "protocol/enums.h"
#include "protocol/message_bases.h"

// The records below hold just Refs to these, so a declaration is enough.
struct AccountData;
struct Player;

void RegisterNetRecords();

// ---- logins, and what the client reports

struct AAALoginResponse : ResponseData {
  Text Ip;
  int32_t Port = 0, ManagerHandle = 0, PlayerId = 0, Cookie = 0;
  Text ThirdpartyId, ThirdpartyType, LoginCookie;
  // The leading :: is needed: the field has the type's name and hides it within the struct.
  Ref<::AccountData> AccountData;
  RECORD(AAALoginResponse, ResponseData, Ip, Port, ManagerHandle, PlayerId, Cookie, ThirdpartyId, ThirdpartyType,
         LoginCookie, AccountData)
};
struct LogRequest : RequestData {
  ::LogType LogType{};
  int32_t PlayerId = 0;
  Text Name, Msg, Version;
  RECORD(LogRequest, RequestData, LogType, PlayerId, Name, Msg, Version)
};
struct DCIntervalTimeReq : RequestData {
  int32_t PlayerId = 0, GameId = 0, Index = 0;
  float AvgTime1 = 0;
  int32_t Count1 = 0;
  float AvgTime2 = 0;
  int32_t Count2 = 0;
  float AvgTime3 = 0;
  int32_t Count3 = 0;
  RECORD(DCIntervalTimeReq, RequestData, PlayerId, GameId, Index, AvgTime1, Count1, AvgTime2, Count2, AvgTime3, Count3)
};

// ---- player managers and the player link

struct PMConnectResponse : ResponseData {
  int32_t Handle = 0;
  Ref<::Player> Player;
  bool EnterLobby = true;
  RECORD(PMConnectResponse, ResponseData, Handle, Player, EnterLobby)
};
// Has the fields of PMConnectResponse and a Time, but derives from MessageData, so it comes as a
// message and not as a reply.
struct PlayerConnectMsg : MessageData {
  int32_t Handle = 0;
  Ref<::Player> Player;
  bool EnterLobby = true;
  int64_t Time = 0;
  RECORD(PlayerConnectMsg, MessageData, Handle, Player, EnterLobby, Time)
};
struct PMAliveResponse : ResponseData {
  Text Ip, LanIp;
  int32_t Port = 0, NodeId = 0, Handle = 0, Weight = 0;
  RECORD(PMAliveResponse, ResponseData, Ip, LanIp, Port, NodeId, Handle, Weight)
};
struct PlayerPingRequest : PlayerRequestData {
  RECORD(PlayerPingRequest, PlayerRequestData)
};
struct PlayerPingResponse : ResponseData {
  RECORD(PlayerPingResponse, ResponseData)
};
struct PlayerReplaceMsg : MessageData {
  RECORD(PlayerReplaceMsg, MessageData)
};
// MsgData is a Ref to the base, so this one request type can carry any message derived from
// MessageData.
struct PlayerTransferRequest : PlayerRequestData {
  int32_t MsgType = 0;
  Ref<MessageData> MsgData;
  RECORD(PlayerTransferRequest, PlayerRequestData, MsgType, MsgData)
};
struct PMCreateRequest : RequestData {
  int32_t PlayerId = 0, Cookie = 0;
  RECORD(PMCreateRequest, RequestData, PlayerId, Cookie)
};
struct PMCreateResponse : ResponseData {
  int32_t NodeId = 0, Handle = 0;
  RECORD(PMCreateResponse, ResponseData, NodeId, Handle)
};
struct PMLoginPrepareRequest : RequestData {
  int32_t PlayerId = 0, Cookie = 0;
  RECORD(PMLoginPrepareRequest, RequestData, PlayerId, Cookie)
};
struct ClusterNodeInfo : RequestData {
  int32_t Idx = 0;
  Text Ip;
  int32_t Port = 0, Handle = 0;
  RECORD(ClusterNodeInfo, RequestData, Idx, Ip, Port, Handle)
};
struct PMCreatePlayerRequest : RequestData {
  int32_t PlayerId = 0;
  Text Channel = "";
  int32_t Cookie = 0;
  ::GenderType GenderType{};
  Text Name = "", Icon = "";
  bool IsRobot = false;
  Text Media;
  bool Simulator = false;
  RECORD(PMCreatePlayerRequest, RequestData, PlayerId, Channel, Cookie, GenderType, Name, Icon, IsRobot, Media,
         Simulator)
};
struct PMCreateStandardPlayerRequest : RequestData {
  int32_t PlayerId = 0;
  Text Channel = "";
  Map<PlayerItemType, int32_t> ItemDict;
  List<int32_t> Collection;
  RECORD(PMCreateStandardPlayerRequest, RequestData, PlayerId, Channel, ItemDict, Collection)
};
struct PMConnectRequest : RequestData {
  int32_t PlayerId = 0, Cookie = 0;
  Text Version, ExtData;
  RECORD(PMConnectRequest, RequestData, PlayerId, Cookie, Version, ExtData)
};

// ---- lobby and game managers

// A server that runs players or matches, as the account and the lobby server see it.
struct ManagerInfo : MySerializable {
  Text Ip;
  int32_t Port = 0, NodeId = 0, Handle = 0, Weight = 0, CpuUsage = 0;
  bool Enable = true;
  int32_t FrameCount = 0, Count = 0, ErrCount = 0;

  // SetCount raises this; a direct write to Count or FrameCount doesn't.
  Event<ManagerInfo&> OnCountUpdate;
  // Count is stored before the event, so listeners read the new value. An unchanged count raises
  // nothing, which also ends the round if a listener sets the same count again.
  void SetCount(int32_t count) {
    if (count == Count) return;
    Count = count;
    OnCountUpdate(*this);
  }
  int32_t RuntimeCount() const { return FrameCount + Count; }
  // Scales the usage per unit of Count up to RuntimeCount. With CpuUsage 40, Count 10 and
  // FrameCount 2 it gives 40 / 10 * 12 = 48; the division comes first, in whole numbers. A Count
  // of 0 can't be divided by, so CpuUsage is then returned as it is.
  int32_t PredictedCpuUsage() const { return Count == 0 ? CpuUsage : CpuUsage / Count * RuntimeCount(); }
};

struct LobbyReEnterMsg : MessageData {
  int32_t ClassId = 0;
  RECORD(LobbyReEnterMsg, MessageData, ClassId)
};
struct LobbyStartGameMsg : MessageData {
  Text Ip;
  int32_t Port = 0, ManagerHandle = 0, Cookie = 0, NodeId = 0;
  RECORD(LobbyStartGameMsg, MessageData, Ip, Port, ManagerHandle, Cookie, NodeId)
};

// ---- broadcasts, schedules and web requests between the servers

struct BroadcastRequest : RequestData {
  // A set, so an id that is added twice is held once.
  Set<int32_t> PlayerList;
  Ref<RequestData> ReqData;
  int32_t ReqType = 0;
  bool OnlyOnline = false;
  RECORD(BroadcastRequest, RequestData, PlayerList, ReqData, ReqType, OnlyOnline)
};
struct BroadcastToAllRequest : RequestData {
  Ref<RequestData> ReqData;
  int32_t ReqType = 0;
  Set<int32_t> ExcludePlayerList;
  bool OnlyOnline = false;
  RECORD(BroadcastToAllRequest, RequestData, ReqData, ReqType, ExcludePlayerList, OnlyOnline)
};
struct HttpGetRequest : RequestData {
  Text URL;
  RECORD(HttpGetRequest, RequestData, URL)
};
struct HttpPostRequest : RequestData {
  Text URL;
  // Raw bytes, so text must be encoded before it is put here; HttpResponse brings its content as
  // Text.
  List<uint8_t> Data;
  Text MediaType, Charset = "";
  Map<Text, Text> Header = Empty, ContentHeader = Empty;
  RECORD(HttpPostRequest, RequestData, URL, Data, MediaType, Charset, Header, ContentHeader)
};
struct HttpResponse : ResponseData {
  Text Content;
  RECORD(HttpResponse, ResponseData, Content)
};
struct BroadcastAddPlayerRequest : RequestData {
  int32_t PlayerId = 0, NodeId = 0, Handle = 0;
  RECORD(BroadcastAddPlayerRequest, RequestData, PlayerId, NodeId, Handle)
};
struct BroadcastAddPlayerManagerRequest : RequestData {
  Text Ip, LanIp;
  int32_t Port = 0, NodeId = 0, Handle = 0;
  RECORD(BroadcastAddPlayerManagerRequest, RequestData, Ip, LanIp, Port, NodeId, Handle)
};
// The base of the two schedule records below. Their RECORD lines name it and list just their own
// fields, so Identifier, Handle and ReqType are listed once, here, by RECORD_BASE instead of
// RECORD.
struct ScheduleRequestData : RequestData {
  Text Identifier;
  int32_t Handle = 0, ReqType = 0;
  RECORD_BASE(ScheduleRequestData, RequestData, Identifier, Handle, ReqType)
};
struct ScheduleRegisterRequest : ScheduleRequestData {
  ScheduleRule Rule{};
  Text Date;
  Ref<RequestData> ReqData;
  bool ExcutePassed = true;
  RECORD(ScheduleRegisterRequest, ScheduleRequestData, Rule, Date, ReqData, ExcutePassed)
};
struct ScheduleRequest : ScheduleRequestData {
  // A number here, whereas ScheduleRegisterRequest gives its Date as text.
  int64_t ScheduleDate = 0;
  Ref<RequestData> ReqData;
  RECORD(ScheduleRequest, ScheduleRequestData, ScheduleDate, ReqData)
};
