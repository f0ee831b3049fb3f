/*
 * Defines the data that the client and the servers exchange about accounts and players. Requests,
 * replies and pushes differ by their base class, and smaller records are nested in them through
 * Ref, List and Map. Each type ends its data with a RECORD line that names the type, a base and
 * the fields it carries, so a new field has to be added both as a member and there. A few types
 * also have helpers that look things up in their own data.
 */
#pragma once
// Records that requests, replies and pushes about accounts and players carry. Members without a comment keep the names
// of the servers' protocol.

#include "net/records.h"

// Takes in the types below by name, so a record added to this header isn't known until its list
// has it.
void RegisterAccountRecords();

// A declaration is enough where a record holds one of these through Ref. Code that looks inside
// one needs the header that defines it.
struct AAAPlayerManagerInfo;
struct AAARobotConnectRequest;
struct AccountData;
struct ChestRewardData;
struct CollectionParam;
struct CustomJoystickData;
struct DeviceData;
struct Guild;
struct ImageInfo;
struct Player;
struct PlayerWeaponData;

// ---- robots

struct RobotRegisterRequest : RobotRequestData {
  int32_t PlayerNodeId = 0, PlayerHandle = 0, PlayerId = 0;
  bool Hide = false;
  // A whole connect request within this one. It has a Hide of its own, apart from the Hide above.
  Ref<AAARobotConnectRequest> ConnectReq;
  // Gap belongs to no member of this struct, but it has its place in the list between PlayerNodeId
  // and PlayerHandle.
  RECORD(RobotRegisterRequest, RobotRequestData, PlayerNodeId, Gap, PlayerHandle, PlayerId, Hide, ConnectReq)
};

// ---- login

struct AAALoginRequest : AAARequestData {
  Text ThirdpartyType, Version;
  // Declared by its base class, because the ways of logging in need different data, as the
  // AuthInfo types further down show. The type really put here must be registered as well.
  Ref<MySerializable> AuthInfo;
  // The leading colons are needed: inside the struct the member's name hides the type of the same
  // name. The same holds for the other members that are named like their type.
  Ref<::DeviceData> DeviceData;
  bool Ave = false;
  RECORD(AAALoginRequest, AAARequestData, ThirdpartyType, Version, AuthInfo, DeviceData, Ave)
};
// Has no AuthInfo. Cookie, ThirdpartyId and ThirdpartyType take its place, three fields that
// AccountData carries too.
struct AAALoginByCookieRequest : AAARequestData {
  Text ThirdpartyId, ThirdpartyType, Version, Cookie, DeviceId = "";
  bool Ave = false;
  RECORD(AAALoginByCookieRequest, AAARequestData, ThirdpartyId, ThirdpartyType, Version, Cookie, DeviceId, Ave)
};
struct AAAPhoneRegisterRequest : AAARequestData {
  Text PhoneNo, Password, Code, Version;
  Ref<::DeviceData> DeviceData;
  RECORD(AAAPhoneRegisterRequest, AAARequestData, PhoneNo, Password, Code, Version, DeviceData)
};
struct AAAPhoneResetRequest : AAARequestData {
  Text PhoneNo, Password, Code;
  RECORD(AAAPhoneResetRequest, AAARequestData, PhoneNo, Password, Code)
};
struct AAALoginByPlayerIdRequest : AAARequestData {
  int32_t PlayerId = 0;
  Text Version, DeviceId, Password;
  RECORD(AAALoginByPlayerIdRequest, AAARequestData, PlayerId, Version, DeviceId, Password)
};
struct AccountData : MySerializable {
  int32_t PlayerId = 0;
  Text Cookie, ThirdpartyId, ThirdpartyType, Password, Channel, NickName, Sex, Province, City, HeadImageUrl;
  bool IsBan = false;
  int64_t UnbanTime = 0;
  Text BanReason = "";
  bool Simulator = false, Bind = false;
  // The braces set the enum to zero. Without them a new record would hold an undefined value until
  // something is assigned.
  ChildProtectLevel CPLevel{};
  Text Media;
  RECORD(AccountData, MySerializable, PlayerId, Cookie, ThirdpartyId, ThirdpartyType, Password, Channel, NickName, Sex,
         Province, City, HeadImageUrl, IsBan, UnbanTime, BanReason, Simulator, Bind, CPLevel, Media)
};

// ---- between the servers

struct AAADestroyRequest : AAARequestData {
  int32_t PlayerId = 0;
  RECORD(AAADestroyRequest, AAARequestData, PlayerId)
};
struct AAARobotConnectRequest : AAARequestData {
  Text ThirdpartyId, ThirdpartyType, NickName, Icon;
  bool Hide = false;
  RECORD(AAARobotConnectRequest, AAARequestData, ThirdpartyId, ThirdpartyType, NickName, Icon, Hide)
};
// An envelope for one player's request. Req is declared by its base class only, so ReqType must
// name the kind of request that Req really is.
struct AAAPlayerTransferRequest : AAARequestData {
  int32_t PlayerId = 0, ReqType = 0;
  Ref<RequestData> Req;
  RECORD(AAAPlayerTransferRequest, AAARequestData, PlayerId, ReqType, Req)
};
// Here too the number and the content belong together: MsgType has to fit the message in MsgData.
// It names no players, unlike AAAMultiPlayerTransferRequest.
struct AAABroadcastRequest : AAARequestData {
  int32_t MsgType = 0;
  Ref<MessageData> MsgData;
  RECORD(AAABroadcastRequest, AAARequestData, MsgType, MsgData)
};
struct AAABroadcastRewardRequest : AAARequestData {
  int32_t RewardChestId = 0, Chest = 0;
  RECORD(AAABroadcastRewardRequest, AAARequestData, RewardChestId, Chest)
};
struct AAAPMInfoResponse : ResponseData {
  List<Ref<AAAPlayerManagerInfo>> InfoList = Empty;
  RECORD(AAAPMInfoResponse, ResponseData, InfoList)
};
// Ip, Port and the other fields besides LanIp come from ManagerInfo. RECORD names MySerializable
// as the base and lists the inherited fields itself, which lets LanIp stand between Ip and Port.
struct AAAPlayerManagerInfo : ManagerInfo {
  Text LanIp;
  RECORD(AAAPlayerManagerInfo, MySerializable, Ip, LanIp, Port, NodeId, Handle, Weight, CpuUsage, Enable, FrameCount,
         Count, ErrCount)
};
// Carries the first six fields of AAAPlayerManagerInfo, without its load and its counters.
struct AAAPMAliveRequest : RequestData {
  Text Ip, LanIp;
  int32_t Port = 0, NodeId = 0, Handle = 0, Weight = 0;
  RECORD(AAAPMAliveRequest, RequestData, Ip, LanIp, Port, NodeId, Handle, Weight)
};
struct AAAStandardPlayerRequest : AAARequestData {
  Text Account, Password;
  Map<PlayerItemType, int32_t> ItemDict;
  List<int32_t> Collections;
  RECORD(AAAStandardPlayerRequest, AAARequestData, Account, Password, ItemDict, Collections)
};
// Addresses the players in PlayerIds. Although the number is called MsgType, the content is a
// RequestData and not a MessageData.
struct AAAMultiPlayerTransferRequest : AAARequestData {
  List<int32_t> PlayerIds = Empty;
  int32_t MsgType = 0;
  Ref<::RequestData> RequestData;
  RECORD(AAAMultiPlayerTransferRequest, AAARequestData, PlayerIds, MsgType, RequestData)
};

// ---- credentials

struct PlayerBindThirdpartyRequest : PlayerRequestData {
  Text ThirdpartyType;
  // Like AuthInfo in a login, this can be any registered record, so ThirdpartyType has to agree
  // with what is put here.
  Ref<MySerializable> BindData;
  Text Channel, Media;
  bool Simulator = false;
  RECORD(PlayerBindThirdpartyRequest, PlayerRequestData, ThirdpartyType, BindData, Channel, Media, Simulator)
};
struct WeixinAuthInfo : MySerializable {
  Text Code;
  RECORD(WeixinAuthInfo, MySerializable, Code)
};
struct FastLoginAuthInfo : MySerializable {
  Text DeviceId;
  RECORD(FastLoginAuthInfo, MySerializable, DeviceId)
};
struct PhoneAuthInfo : MySerializable {
  Text PhoneNo, Password;
  RECORD(PhoneAuthInfo, MySerializable, PhoneNo, Password)
};
struct PasswordAuthInfo : MySerializable {
  Text Account, Password;
  RECORD(PasswordAuthInfo, MySerializable, Account, Password)
};
struct PhoneBindData : MySerializable {
  Text PhoneNo, Password, Code;
  RECORD(PhoneBindData, MySerializable, PhoneNo, Password, Code)
};
// Has the same member as WeixinAuthInfo but is a separate type with its own registration, so
// neither can be passed as the other.
struct WeixinBindData : MySerializable {
  Text Code;
  RECORD(WeixinBindData, MySerializable, Code)
};
struct TestLoginAuthInfo : MySerializable {
  Text ThirdpartyType, ThirdpartyId;
  RECORD(TestLoginAuthInfo, MySerializable, ThirdpartyType, ThirdpartyId)
};
struct QQLoginAuthInfo : MySerializable {
  Text OpenId, Token;
  RECORD(QQLoginAuthInfo, MySerializable, OpenId, Token)
};
// Equal in content to QQLoginAuthInfo, and likewise a type of its own.
struct QQBindData : MySerializable {
  Text OpenId, Token;
  RECORD(QQBindData, MySerializable, OpenId, Token)
};
struct OrvellAuthInfo : MySerializable {
  // Every field is text, even IsGuest, Adult and Age, so they have to be parsed before they are
  // used as a flag or a number. Keep the spelling of ChannalNo, which follows the protocol.
  Text UserId, Game, ChannalNo, Token, UserName, Bind, IsGuest, Adult, Age, ExtData;
  RECORD(OrvellAuthInfo, MySerializable, UserId, Game, ChannalNo, Token, UserName, Bind, IsGuest, Adult, Age, ExtData)
};
struct PlayerUpdateAccountRequest : PlayerRequestData {
  bool IsGuest = false;
  // The level stands here and again inside Account. Nothing in these records keeps the two equal.
  ChildProtectLevel CPLevel{};
  Ref<AccountData> Account;
  RECORD(PlayerUpdateAccountRequest, PlayerRequestData, IsGuest, CPLevel, Account)
};

// ---- parts of a player

struct PlayerCollectionData : MySerializable {
  int32_t Index = 0, Id = 0, Count = 0;
  // Keyed by the param's type, so an entry can't have two params of one type.
  Map<CollectionParamType, Ref<CollectionParam>> ParamDict;
  RECORD(PlayerCollectionData, MySerializable, Index, Id, Count, ParamDict)

  bool ExistParam(CollectionParamType type) const { return ParamDict.contains(type); }
  void AddParam(const Ref<CollectionParam>& param);  // replaces the one of the same type
  void RemoveParam(CollectionParamType type) { ParamDict.erase(type); }
  // T must be the class that goes with `type`. The type is only known at run time, so the compiler
  // can't check that the two fit.
  template <class T>
  Ref<T> GetParam(CollectionParamType type) const {
    return ParamDict.Get(type).template As<T>();
  }
  bool CanExpire() const;
  bool IsExpired() const;
};
struct PlayerCompResult : MySerializable {
  int32_t CompId = 0, CompIndex = 0, CompSubId = 0, GroupLevel = 0, GroupIndex = 0, NodeLevel = 0, NodeIndex = 0;
  int32_t GroupLevelCount = 0, GameClassId = 0;
  List<int32_t> Players = Empty;
  RECORD(PlayerCompResult, MySerializable, CompId, CompIndex, CompSubId, GroupLevel, GroupIndex, NodeLevel, NodeIndex,
         GroupLevelCount, GameClassId, Players)
};
struct PlayerGameData : MySerializable {
  // GameClassId is what the record is filed under in the player's DataGameRecord. The push that
  // brings these records skips an id below 1, so one left at the default 0 is not stored.
  int32_t GameClassId = 0, PlayCount = 0, WinCount = 0, MVPCount = 0, DieCount = 0, KillCount = 0;
  // Twelve zeros, so the indexes 0 to 11 exist in a new record before anything has been counted.
  List<int32_t> RankCount = {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0};
  int32_t GameScore = 0;
  int64_t LastTime = 0;
  int32_t WeekGameScore = 0, ConWinCount = 0, Goal = 0, Assistant = 0, Steal = 0;
  RECORD(PlayerGameData, MySerializable, GameClassId, PlayCount, WinCount, MVPCount, DieCount, KillCount, RankCount,
         GameScore, LastTime, WeekGameScore, ConWinCount, Goal, Assistant, Steal)
};
// How a player has fared lately in one mode. GameStyle tells how easy a match is made for him.
struct PlayerGameStyleInfo : MySerializable {
  int32_t PlayCount = 0;
  // Both places are filled from the start: a new record has two default styles here, not an empty
  // list.
  List<GameStyle> LastGameStyle = {{}, {}};  // of his last two matches, the latest first
  GameStyleRate LastGameRate{};
  int32_t ConLoseCount = 0;
  RECORD(PlayerGameStyleInfo, MySerializable, PlayCount, LastGameStyle, LastGameRate, ConLoseCount)

  void Record(GameStyle style, GameStyleRate rate, bool win);
  // Being const, it can be asked as often as needed without changing the history that Record
  // writes.
  GameStyle GetNextStyle(int32_t rank, bool rankingGame) const;  // for his next match
};
// The short form of PlayerGameData, with nothing but the mode and its two scores. PlayerBriefInfo
// carries a list of these.
struct PlayerGameScoreData : MySerializable {
  int32_t GameClassId = 0, GameScore = 0, WeekGameScore = 0;
  RECORD(PlayerGameScoreData, MySerializable, GameClassId, GameScore, WeekGameScore)
};
// The push handler tells from PlayCount whether a look has just been played: 4 before and 5 now
// means yes, 5 and 5 means no. A look without an earlier record is compared with 0.
struct PlayerCharacterData : MySerializable {
  int32_t CharacterClassId = 0, PlayCount = 0, WinCount = 0, MVPCount = 0, DieCount = 0, KillCount = 0;
  RECORD(PlayerCharacterData, MySerializable, CharacterClassId, PlayCount, WinCount, MVPCount, DieCount, KillCount)
};
struct PlayerCompetitionData : MySerializable {
  Map<int32_t, Ref<PlayerCompResult>> LastDict = Empty, BestDict = Empty;
  RECORD(PlayerCompetitionData, MySerializable, LastDict, BestDict)
};

// ---- other players

struct PlayerBriefStatus : MySerializable {
  bool Online = false;
  int32_t GameClassId = 0;
  // The flags are independent, so several can be true at once, and GetStatus without an argument
  // then gives only one of them.
  Map<PlayerStatus, bool> StatusDict = Empty;
  RECORD(PlayerBriefStatus, MySerializable, Online, GameClassId, StatusDict)

  bool GetStatus(PlayerStatus status) const { return StatusDict.Get(status); }
  PlayerStatus GetStatus() const;  // the first one that is true; None if there is none
  // Setting false keeps the entry in the map. Ask GetStatus, therefore, and not whether StatusDict
  // contains the status.
  void SetStatus(PlayerStatus status, bool value) { StatusDict[status] = value; }
  bool InSpray() const { return GetStatus(PlayerStatus::InSpray); }
  bool InGame() const { return GetStatus(PlayerStatus::InGame); }
  bool InChallenge() const { return GetStatus(PlayerStatus::InChallenge); }
  bool InGuildChallenge() const { return GetStatus(PlayerStatus::InGuildChallenge); }
  bool InGuildTeam() const { return GetStatus(PlayerStatus::InGuildTeam); }
  void Reset();
};
struct PlayerBriefInfo : MySerializable {
  int32_t Id = 0;
  Text Name, Icon;
  bool Male = false;
  int32_t Rank = 0, Score = 0, FansCount = 0, FollowersCount = 0;
  // GameScoreDict gives these by mode. It returns a map by value, so fetch it once before a loop
  // rather than in each turn.
  List<Ref<PlayerGameScoreData>> GameScores;
  // A new info has a status of its own instead of null: offline and with no flag set.
  Ref<PlayerBriefStatus> Status = New<PlayerBriefStatus>();
  int32_t Level = 0, LikedCount = 0, CreditScore = 0;
  int64_t LastConnectTime = 0;
  bool IsLastLongReturning = false;
  int32_t GuildId = 0, Season = 0;
  RECORD(PlayerBriefInfo, MySerializable, Id, Name, Icon, Male, Rank, Score, FansCount, FollowersCount, GameScores,
         Status, Level, LikedCount, CreditScore, LastConnectTime, IsLastLongReturning, GuildId, Season)

  Map<int32_t, Ref<PlayerGameScoreData>> GameScoreDict() const;  // by the match's class id
};
// Has no name, icon or rank. Those are in PlayerBriefInfo, and a view that needs both has to match
// them by Id.
struct PlayerDetailInfo : MySerializable {
  int32_t Id = 0;
  Map<int32_t, Ref<PlayerGameData>> GameDatas = Empty;
  int32_t Title = 0;
  List<int32_t> Titles = Empty;
  List<Ref<ImageInfo>> Sprays = Empty;
  Ref<::Guild> Guild;
  RECORD(PlayerDetailInfo, MySerializable, Id, GameDatas, Title, Titles, Sprays, Guild)
};
// Changes one flag at a time, as PlayerBriefStatus::SetStatus does: Status names it and Value is
// what it becomes.
struct PlayerInfoSetStatusRequest : PlayerInfoRequestData {
  int32_t PlayerID = 0;
  PlayerStatus Status{};
  bool Value = false;
  int32_t GameClassId = 0;
  RECORD(PlayerInfoSetStatusRequest, PlayerInfoRequestData, PlayerID, Status, Value, GameClassId)
};
struct PlayerInfoGetRequest : PlayerInfoRequestData {
  List<int32_t> IdList = Empty;
  RECORD(PlayerInfoGetRequest, PlayerInfoRequestData, IdList)
};
struct PlayerInfoGetResponse : ResponseData {
  List<Ref<PlayerBriefInfo>> BriefInfos = Empty;
  // InfoList isn't carried but built from BriefInfos after reading. In a response that is filled
  // by hand it stays empty until OnAfterDeserialize runs.
  RECORD(PlayerInfoGetResponse, ResponseData, BriefInfos)

  Map<int32_t, Ref<PlayerBriefInfo>> InfoList = Empty;  // BriefInfos by player id
  void OnAfterDeserialize() override;                   // Fills InfoList. Throws if a player is listed twice.
};
struct PlayerDetailGetResponse : ResponseData {
  Ref<PlayerDetailInfo> Info = New<PlayerDetailInfo>();
  RECORD(PlayerDetailGetResponse, ResponseData, Info)
};
struct PlayerInfoGetStatusRequest : PlayerInfoRequestData {
  List<int32_t> IdList = Empty;
  RECORD(PlayerInfoGetStatusRequest, PlayerInfoRequestData, IdList)
};
struct PlayerInfoGetStatusResponse : ResponseData {
  // Comes as a map already, so this reply needs no step after reading, unlike
  // PlayerInfoGetResponse.
  Map<int32_t, Ref<PlayerBriefStatus>> StatusDict = Empty;
  RECORD(PlayerInfoGetStatusResponse, ResponseData, StatusDict)
};

// ---- profile and images

struct PlayerChangeIconRequest : PlayerRequestData {
  Text IconName;
  RECORD(PlayerChangeIconRequest, PlayerRequestData, IconName)
};
struct PlayerChangeNameRequest : PlayerRequestData {
  Text Name;
  RECORD(PlayerChangeNameRequest, PlayerRequestData, Name)
};
struct PlayerUploadImageRequest : PlayerRequestData {
  Text FileName;
  ::ImageType ImageType{};
  RECORD(PlayerUploadImageRequest, PlayerRequestData, FileName, ImageType)
};
struct PlayerImageResponse : ResponseData {
  Ref<::ImageInfo> ImageInfo;
  RECORD(PlayerImageResponse, ResponseData, ImageInfo)
};
struct PlayerBeforeUploadImageRequest : PlayerRequestData {
  int32_t FileSize = 0;
  int64_t Time = 0;
  RECORD(PlayerBeforeUploadImageRequest, PlayerRequestData, FileSize, Time)
};
struct OSSTokenRequest : RequestData {
  Text Key;
  RECORD(OSSTokenRequest, RequestData, Key)
};
struct OSSTokenResponse : ResponseData {
  // Expiration is text, not a number like the times in other records, so it can't be compared with
  // the clock as it is.
  Text AccessKeyId, AccessSecretKey, Expiration, SecretToken, Bucket;
  RECORD(OSSTokenResponse, ResponseData, AccessKeyId, AccessSecretKey, Expiration, SecretToken, Bucket)
};
struct PlayerChangeGenderRequest : PlayerRequestData {
  GenderType Gender{};
  RECORD(PlayerChangeGenderRequest, PlayerRequestData, Gender)
};
// Carries the same as PlayerImageResponse, yet the two are registered as separate types.
struct PlayerUploadImageResponse : ResponseData {
  Ref<::ImageInfo> ImageInfo;
  RECORD(PlayerUploadImageResponse, ResponseData, ImageInfo)
};

// ---- updates and settings

struct PlayerReviewTransferRequest : PlayerRequestData {
  // State is text here, whereas Player::ChangeImageState takes an ImageState, so it has to be
  // converted in between.
  Text FileName, State;
  // Starts at -1, as NextUploadTime does, so a number that was never filled in can be told from a
  // real 0.
  int32_t BlockTimes = -1;
  int64_t NextUploadTime = -1;
  RECORD(PlayerReviewTransferRequest, PlayerRequestData, FileName, State, BlockTimes, NextUploadTime)
};
struct PlayerJoystickListRequest : PlayerRequestData {
  ::List<Ref<CustomJoystickData>> List = Empty;
  // Once the member List is declared, the plain name means the member within this struct. The list
  // type is therefore written with leading colons above.
  RECORD(PlayerJoystickListRequest, PlayerRequestData, List)
};
struct PlayerLevelUpMsg : MessageData {
  // Both levels are given, so a rise of more than one can be seen: PreLevel 3 and Level 5 make two
  // steps.
  int32_t Level = 0, PreLevel = 0;
  List<Ref<ChestRewardData>> RewardList = Empty;
  RECORD(PlayerLevelUpMsg, MessageData, Level, PreLevel, RewardList)
};
struct PlayerTitleTimeMsg : MessageData {
  // These two names begin with a small letter, unlike the other records' fields. The handler files
  // the time under the id, so a later message for the same title replaces the earlier time.
  int32_t titleId = 0;
  int64_t time = 0;
  RECORD(PlayerTitleTimeMsg, MessageData, titleId, time)
};

// ---- records of past games

struct PlayerGameRecordRequest : PlayerRequestData {
  // Describes one match, while PlayerGameData holds the sums over many.
  int32_t GameClassId = 0;
  bool IsPrivate = false, End = false, Win = false, MVP = false;
  int32_t Score = 0, Ranking = 0, KillCount = 0, KillSelfCount = 0, KillFriendCount = 0, DieCount = 0;
  // Only 16 bits wide, though PlayerGameData keeps its score in 32. A value must stay between
  // -32768 and 32767: 40000 would arrive as -25536.
  int16_t GameScore = 0;
  RECORD(PlayerGameRecordRequest, PlayerRequestData, GameClassId, IsPrivate, End, Win, MVP, Score, Ranking, KillCount,
         KillSelfCount, KillFriendCount, DieCount, GameScore)
};
struct PlayerGetGameRecordResponse : ResponseData {
  List<Ref<::PlayerGameData>> PlayerGameData = Empty;
  RECORD(PlayerGetGameRecordResponse, ResponseData, PlayerGameData)
};
struct PlayerGetGameRecordRequest : PlayerRequestData {
  // A list in spite of its singular name, so one request can ask for several modes.
  List<int32_t> GameClassId = Empty;
  RECORD(PlayerGetGameRecordRequest, PlayerRequestData, GameClassId)
};
// Carries what PlayerGameStyleInfo::Record takes, the style, the rate and whether the match was
// won, together with the mode they belong to.
struct PlayerGameStyleRecordRequest : PlayerRequestData {
  int32_t GameClassId = 0;
  bool Win = false;
  GameStyle Style{};
  GameStyleRate Rate{};
  RECORD(PlayerGameStyleRecordRequest, PlayerRequestData, GameClassId, Win, Style, Rate)
};
struct PlayerGameRecordDataMsg : MessageData {
  // Null entries are allowed here: the push handler passes over them and takes the rest.
  List<Ref<::PlayerGameData>> PlayerGameData = Empty;
  // The handler assigns this map and the next one whole, so sending either of them empty would
  // wipe that part of the player's record.
  Map<int32_t, Ref<::PlayerCharacterData>> PlayerCharacterData = Empty;
  Map<int32_t, Ref<::PlayerWeaponData>> PlayerWeaponData = Empty;
  RECORD(PlayerGameRecordDataMsg, MessageData, PlayerGameData, PlayerCharacterData, PlayerWeaponData)
};
