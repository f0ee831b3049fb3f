/*
 * Defines the data of staff requests and their replies as plain structs without logic. Most
 * requests build on GMRequestData and so carry its four texts besides their own fields, while two
 * build on PlayerRequestData instead. Replies build on ResponseData, apart from one that extends a
 * player's request, and the entries that they list build on MySerializable. A field must also
 * stand in the RECORD line of its struct to take part in the exchange. Structs that others here
 * derive from use RECORD_BASE in its place.
 */
#pragma once
// Records of the staff's requests, and of those by which developers try things out.

#include "protocol/enums.h"
#include "protocol/message_bases.h"
#include "protocol/source_operate.h"
#include "social/records.h"

void RegisterGMRecords();

struct ImageInfo;
// Declared early because GMGetMailLogResponse refers to it before its definition further down.
struct OperateMailLog;

// ---- the base of staff requests

struct GMRequestData : RequestData {
  Text GmName, Sign, Version, Password;
  RECORD_BASE(GMRequestData, RequestData, GmName, Sign, Version, Password)
};

// ---- requests

struct GMPlayerForceDestroyGameRequest : PlayerRequestData {
  // The base is PlayerRequestData, so in spite of the struct's prefix GmName, Sign and the rest
  // aren't part of this request.
  int32_t GameId = 0;
  RECORD(GMPlayerForceDestroyGameRequest, PlayerRequestData, GameId)
};
// Has the same three fields as GMBlockChatRequest but another base, so the two can't stand in for
// each other.
struct PlayerGMBlockChatRequest : PlayerRequestData {
  int32_t PlayerId = 0, BlockSeconds = 0;
  Text BlockReason;
  RECORD(PlayerGMBlockChatRequest, PlayerRequestData, PlayerId, BlockSeconds, BlockReason)
};
// The field has the name of the List template, so its type is written with a leading ::. Otherwise
// the name would change its meaning within the struct, which C++ doesn't allow. The same holds for
// NoticeType, ImageType, Mail and KeyReason below.
struct GMStringArrayRequest : GMRequestData {
  ::List<Text> List = Empty;
  RECORD(GMStringArrayRequest, GMRequestData, List)
};
struct GMAddNoticeRequest : GMRequestData {
  Text NoticeTitle, NoticeContent;
  ::NoticeType NoticeType{};
  // Holds at most 65535; a larger number would wrap around, so 65536 would become 0.
  uint16_t RetryTimes = 0;
  int32_t Duration = 0;
  int64_t StartTime = 0, EndTime = 0;
  RECORD(GMAddNoticeRequest, GMRequestData, NoticeTitle, NoticeContent, NoticeType, RetryTimes, Duration, StartTime,
         EndTime)
};
struct GMRemoveNoticeRequest : GMRequestData {
  int32_t Index = 0;
  RECORD(GMRemoveNoticeRequest, GMRequestData, Index)
};
struct GMSetPrivilegeRequest : GMRequestData {
  bool IsGM = false;
  List<int32_t> PlayerIDList;
  RECORD(GMSetPrivilegeRequest, GMRequestData, IsGM, PlayerIDList)
};
struct GMBlockChatRequest : GMRequestData {
  // The length is in whole seconds, so two hours are 7200.
  int32_t PlayerId = 0, BlockSeconds = 0;
  Text BlockReason;
  RECORD(GMBlockChatRequest, GMRequestData, PlayerId, BlockSeconds, BlockReason)
};
struct GMSendMessageRequest : GMRequestData {
  Ref<ChatMessageInfo> Message;
  RECORD(GMSendMessageRequest, GMRequestData, Message)
};
struct GMEditMessageRequest : GMRequestData {
  uint32_t ChannelId = 0;
  int32_t Index = 0;
  Text Content, Name, Icon;
  RECORD(GMEditMessageRequest, GMRequestData, ChannelId, Index, Content, Name, Icon)
};
struct GMDeleteMessageRequest : GMRequestData {
  // Index comes before ChannelId here, but after it in GMEditMessageRequest. Keep each RECORD line
  // as it is when copying between them.
  int32_t Index = 0;
  uint32_t ChannelId = 0;
  RECORD(GMDeleteMessageRequest, GMRequestData, Index, ChannelId)
};
// GMIntDateTimeRequest derives from this one, hence RECORD_BASE.
struct GMIntRequest : GMRequestData {
  int32_t Val = 0;
  RECORD_BASE(GMIntRequest, GMRequestData, Val)
};
struct GMUIntRequest : GMRequestData {
  uint32_t Val = 0;
  RECORD(GMUIntRequest, GMRequestData, Val)
};
struct GMAddPropRequest : GMRequestData {
  int32_t PlayerId = 0;
  // Maps a kind of item to its amount, so a kind can occur only once: two awards of 50 Money have
  // to be entered as 100.
  Map<PlayerItemType, int32_t> AwardDict = Empty;
  bool NotifyClient = false;
  DCSourceOperate SourceOperate{};
  Map<::KeyReason, int32_t> KeyReason;
  int32_t GameClassId = 0;
  RECORD(GMAddPropRequest, GMRequestData, PlayerId, AwardDict, NotifyClient, SourceOperate, KeyReason, GameClassId)
};
struct GMSetStandardPlayerRequest : GMRequestData {
  List<Text> AccountList;
  // A separate field from the inherited Password, which it would hide if it had the same name.
  // There is one for the whole AccountList.
  Text PlayerPassword;
  Map<PlayerItemType, int32_t> ItemDict;
  bool AllCollections = false;
  List<int32_t> ExtraCollections = Empty;
  RECORD(GMSetStandardPlayerRequest, GMRequestData, AccountList, PlayerPassword, ItemDict, AllCollections,
         ExtraCollections)
};
struct GMSendMailRequest : GMRequestData {
  Ref<::Mail> Mail;
  // As a set it keeps an id that is added twice only once. Nothing in this record stops an id from
  // also being in ExcludePlayerIds.
  Set<int32_t> PlayerIds = Empty;
  Text Identifier;
  Set<int32_t> ExcludePlayerIds = Empty;
  bool SendToAll = false;
  RECORD(GMSendMailRequest, GMRequestData, Mail, PlayerIds, Identifier, ExcludePlayerIds, SendToAll)
};
struct GMImageGetRequest : GMRequestData {
  int64_t StartTime = 0, EndTime = 0;
  ImageState State{};
  ::ImageType ImageType{};
  // Starts at -1, unlike the other ids here, so that an id that wasn't set differs from player 0.
  int32_t PlayerId = -1;
  RECORD(GMImageGetRequest, GMRequestData, StartTime, EndTime, State, ImageType, PlayerId)
};
struct GMIntArrayRequest : GMRequestData {
  ::List<int32_t> List = Empty;
  RECORD_BASE(GMIntArrayRequest, GMRequestData, List)
};
struct GMStringRequest : GMRequestData {
  Text Val;
  RECORD(GMStringRequest, GMRequestData, Val)
};
struct GMDeleteMailRequest : GMRequestData {
  int64_t MailId = 0;
  RECORD(GMDeleteMailRequest, GMRequestData, MailId)
};
struct GMSprayStateRequest : GMRequestData {
  Map<Text, float> ScoreFactor = Empty;
  ImageState State{};
  RECORD(GMSprayStateRequest, GMRequestData, ScoreFactor, State)
};
struct GMBoolRequest : GMRequestData {
  bool Val = false;
  RECORD(GMBoolRequest, GMRequestData, Val)
};
struct GMSwitchRequest : GMRequestData {
  // A switch that is missing from the map is not the same as one that is mapped to false.
  Map<Text, bool> Switch = Empty;
  RECORD(GMSwitchRequest, GMRequestData, Switch)
};
struct GMObjectRequest : GMRequestData {
  // Can hold any record derived from MySerializable, such as SimpleMail, provided that its type is
  // registered.
  Ref<MySerializable> Obj;
  RECORD(GMObjectRequest, GMRequestData, Obj)
};
struct GMIntDateTimeRequest : GMIntRequest {
  DateTime StartTime, EndTime;
  RECORD(GMIntDateTimeRequest, GMIntRequest, StartTime, EndTime)
};
struct GMIntArrayDateTimeRequest : GMIntArrayRequest {
  DateTime StartTime, EndTime;
  RECORD(GMIntArrayDateTimeRequest, GMIntArrayRequest, StartTime, EndTime)
};

// ---- replies

ENUM(GMPermissionGroup, GM, Develop, Admin, Search)

ENUM(GMPermissionType, Notice, BanAccount, BanChat, SystemChat, Mail, ImageReview, AccountBack, SprayWall,
     SearchCollection, SearchChat, SearchData, UnbindAccount, IllegalProcess, IllegalWord, SearchHangUp, SetPlayerGM,
     ChangeProperty, SetStandard, StopGM, StopPM, SubAccount, StopCapture, StartCapture, TakeoverAccount, CloseDangmu,
     OpenDangmu, DestroyGame, PayRepair, Login, Accusation)

struct SimpleMail : MySerializable {
  Text Title, Content;
  int32_t Sender = 0;
  Map<int32_t, int32_t> ItemDict = Empty;
  RECORD(SimpleMail, MySerializable, Title, Content, Sender, ItemDict)
};
struct GMGetMailLogResponse : ResponseData {
  ::List<Ref<OperateMailLog>> List = Empty;
  // Keyed by the MailId of the log entries, so entries about the same mail share one SimpleMail:
  // entries for mails 7, 7 and 9 need two. Nothing here guarantees that each entry has its mail in
  // the map.
  Map<int64_t, Ref<SimpleMail>> MailDict = Empty;
  RECORD(GMGetMailLogResponse, ResponseData, List, MailDict)
};
struct OperateMailLog : MySerializable {
  int64_t MailId = 0;
  MailState State{};
  int64_t Time = 0;
  Text Param;
  RECORD(OperateMailLog, MySerializable, MailId, State, Time, Param)
};
struct GiftCodeLog : MySerializable {
  Text GiftCode;
  int32_t GiftId = 0;
  int64_t Time = 0;
  RECORD(GiftCodeLog, MySerializable, GiftCode, GiftId, Time)
};
struct GMGetGiftCodeLogResponse : ResponseData {
  ::List<Ref<GiftCodeLog>> List = Empty;
  RECORD(GMGetGiftCodeLogResponse, ResponseData, List)
};
// Extends the request by which a player reports another, so the reply repeats that report's fields
// and adds two.
struct GMQueryAccusationRep : PlayerAccusationRequest {
  DateTime Time;
  Text TargetPlayerName = "";
  RECORD(GMQueryAccusationRep, PlayerAccusationRequest, Time, TargetPlayerName)
};
struct GMQueryGuajiRep : ResponseData {
  int32_t PlayerId = 0;
  Text Name;
  int32_t Rank = 0, PayAmount = 0, ChijiCount = 0, TotalCount = 0, FailCount = 0, Level = 0;
  RECORD(GMQueryGuajiRep, ResponseData, PlayerId, Name, Rank, PayAmount, ChijiCount, TotalCount, FailCount, Level)
};
struct GMImageGetResponse : ResponseData {
  List<Ref<ImageInfo>> Images = Empty;
  int32_t TotalCount = 0;
  RECORD(GMImageGetResponse, ResponseData, Images, TotalCount)
};
struct GMSwitchResponse : ResponseData {
  Map<Text, bool> Switch = Empty;
  RECORD(GMSwitchResponse, ResponseData, Switch)
};
struct CreditScoreChangeData : MySerializable {
  int32_t GameId = 0;
  int32_t GameClassId = 0;  // game class id of that match
  // All three values are sent as they are; the record neither derives one from the others nor
  // checks that they agree.
  int32_t OriginVal = 0, ChangedVal = 0, FinalVal = 0;
  CreditScoreRuleType ChangeType{};
  int64_t Time = 0;
  RECORD(CreditScoreChangeData, MySerializable, GameId, GameClassId, OriginVal, ChangedVal, FinalVal, ChangeType, Time)
};
struct GMGetCreditScoreResponse : ResponseData {
  ::List<Ref<CreditScoreChangeData>> List = Empty;
  RECORD(GMGetCreditScoreResponse, ResponseData, List)
};
struct GMLoginResponse : ResponseData {
  Set<GMPermissionType> PermissionTypes;
  bool Succs = false;
  GMPermissionGroup Group{};
  // The place in this list counts: the three Gap entries keep PermissionTypes fourth. Removing
  // them would move the fields to other places than the sender uses.
  RECORD(GMLoginResponse, ResponseData, Gap, Gap, Gap, PermissionTypes, Succs, Group)
};
