#pragma once
// Records of requests, replies and pushes between players: chat, mail, friends, gifts and reports.

#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterSocialRecords();

struct AccusationBehaviour;
struct ChestRewardData;
struct MailFilter;
struct PlayerBriefInfo;
struct PlayerChatPrivateChatInfo;

// ---- mail

ENUM(MailFilterType, Level, Rank, NewOld)

ENUM(MailFilterComp, Equal, NotEqual, Less, LEqual, Greater, GEqual)

ENUM(MailSender, System, Gift, GM)

struct Mail : MySerializable {
  int64_t Id = 0;
  MailSender Sender{};
  Set<Text> Channels = Empty;
  Text Title, Content;
  Map<int32_t, int32_t> ItemDict = Empty;
  List<Ref<MailFilter>> FilterList = Empty;
  int64_t SendTime = 0, StartTime = 0, ExpireTime = 0;
  bool IsPrivate = false;
  int64_t TrashTime = 0;
  Set<Text> Medias = Empty;
  RECORD(Mail, MySerializable, Id, Sender, Channels, Title, Content, ItemDict, FilterList, SendTime, StartTime,
         ExpireTime, IsPrivate, TrashTime, Medias)
};
struct MailInfo : MySerializable {
  MailState State{};
  int64_t ReceiveTime = 0;
  RECORD(MailInfo, MySerializable, State, ReceiveTime)
};
struct MailFilter : MySerializable {
  MailFilterType Type{};
  MailFilterComp Comp{};
  int32_t Value = 0;
  RECORD(MailFilter, MySerializable, Type, Comp, Value)
};

// ---- chat

struct ChatMessageInfo : MySerializable {
  int32_t PlayerId = 0;
  uint32_t ChannelId = 0;
  Text Name, Icon, Content;
  int64_t Time = 0;
  int32_t Rank = 0;
  GenderType Gender{};
  RECORD(ChatMessageInfo, MySerializable, PlayerId, ChannelId, Name, Icon, Content, Time, Rank, Gender)
};
struct ChatAddMessageMsg : MessageData {
  uint32_t ChannelID = 0;
  List<Ref<ChatMessageInfo>> MessageList;
  RECORD(ChatAddMessageMsg, MessageData, ChannelID, MessageList)
};
struct ChatSubscribeRequest : RequestData {
  uint32_t ChannelID = 0;
  int32_t PlayerID = 0;
  bool CanChat = false;
  RECORD(ChatSubscribeRequest, RequestData, ChannelID, PlayerID, CanChat)
};
struct ChatUnsubscribeRequest : RequestData {
  uint32_t ChannelID = 0;
  int32_t PlayerID = 0;
  RECORD(ChatUnsubscribeRequest, RequestData, ChannelID, PlayerID)
};
struct ChatAddMessageRequest : RequestData {
  Ref<ChatMessageInfo> MessageInfo;
  int32_t NodeId = 0, Handle = 0;
  bool CanChat = false;
  RECORD(ChatAddMessageRequest, RequestData, MessageInfo, NodeId, Handle, CanChat)
};
struct ChatConnectRequest : RequestData {
  int32_t PlayerID = 0, Handle = 0, NodeId = 0;
  RECORD(ChatConnectRequest, RequestData, PlayerID, Handle, NodeId)
};
struct PlayerChatMessageRequest : PlayerRequestData {
  Text Content;
  uint32_t ChannelID = 0;
  RECORD(PlayerChatMessageRequest, PlayerRequestData, Content, ChannelID)
};
struct PlayerChatSubscribeRequest : PlayerRequestData {
  uint32_t ChannelID = 0;
  RECORD(PlayerChatSubscribeRequest, PlayerRequestData, ChannelID)
};
struct PlayerEmojiRequest : PlayerRequestData {
  int32_t EmojiId = 0;
  RECORD(PlayerEmojiRequest, PlayerRequestData, EmojiId)
};
struct PlayerEmojiMsg : MessageData {
  List<int32_t> CommonEmojiList = Empty;
  RECORD(PlayerEmojiMsg, MessageData, CommonEmojiList)
};
struct ChatSubscribeResponse : ResponseData {
  List<Ref<ChatMessageInfo>> ChatInfoList = Empty;
  uint32_t Channel = 0;
  RECORD(ChatSubscribeResponse, ResponseData, ChatInfoList, Channel)
};
struct ChatQueryListResponse : ResponseData {
  List<Ref<ChatMessageInfo>> ChatInfoList = Empty;
  RECORD(ChatQueryListResponse, ResponseData, ChatInfoList)
};
struct PlayerChatPrivateRecieveRequest : PlayerRequestData {
  Ref<PlayerChatPrivateChatInfo> Info;
  RECORD(PlayerChatPrivateRecieveRequest, PlayerRequestData, Info)
};
struct PlayerChatPrivateSendRequest : RequestData {
  int32_t Sender = 0;
  Text Content;
  RECORD(PlayerChatPrivateSendRequest, RequestData, Sender, Content)
};
struct PlayerChatPrivateRecieveMsg : MessageData {
  Ref<PlayerChatPrivateChatInfo> Info;
  RECORD(PlayerChatPrivateRecieveMsg, MessageData, Info)
};
struct PlayerChatPrivateQueryResponse : ResponseData {
  List<Ref<PlayerChatPrivateChatInfo>> MsgLog;
  RECORD(PlayerChatPrivateQueryResponse, ResponseData, MsgLog)
};
struct PlayerChatPrivateChatInfo : ResponseData {
  int64_t Id = 0;
  int32_t From = 0, Sender = 0;
  Text Content;
  int64_t Time = 0;
  bool IsRead = false;
  RECORD(PlayerChatPrivateChatInfo, ResponseData, Id, From, Sender, Content, Time, IsRead)
};
struct PlayerChatPrivateSendResponse : ResponseData {
  Ref<PlayerChatPrivateChatInfo> Info;
  RECORD(PlayerChatPrivateSendResponse, ResponseData, Info)
};

// ---- sending and receiving mail

struct PlayerMailListMsg : MessageData {
  Map<int64_t, Ref<MailInfo>> MailInfoDict = Empty;
  RECORD(PlayerMailListMsg, MessageData, MailInfoDict)
};
struct PlayerReceiveMailMsg : MessageData {
  Ref<::Mail> Mail;
  bool Refresh = false;
  RECORD(PlayerReceiveMailMsg, MessageData, Mail, Refresh)
};
struct MailSendRequest : RequestData {
  Ref<::Mail> Mail;
  Set<int32_t> PlayerIds = Empty;
  Text Identifier;
  Set<int32_t> ExcludePlayerIds = Empty;
  bool SendToAll = false;
  RECORD(MailSendRequest, RequestData, Mail, PlayerIds, Identifier, ExcludePlayerIds, SendToAll)
};
struct PlayerOperateMailRequest : PlayerRequestData {
  int64_t MailId = 0;
  ::MailState MailState{};
  RECORD(PlayerOperateMailRequest, PlayerRequestData, MailId, MailState)
};
struct MailGetListRequest : RequestData {
  int32_t PlayerId = 0;
  RECORD(MailGetListRequest, RequestData, PlayerId)
};
struct MailGetListResponse : ResponseData {
  List<Ref<Mail>> MailList = Empty;
  RECORD(MailGetListResponse, ResponseData, MailList)
};
struct MailSendResponse : ResponseData {
  int64_t MailId = 0;
  RECORD(MailSendResponse, ResponseData, MailId)
};
struct MailAddReceiverRequest : RequestData {
  int64_t MailId = 0;
  Set<int32_t> PlayerIds = Empty;
  RECORD(MailAddReceiverRequest, RequestData, MailId, PlayerIds)
};
struct MailDeleteRequest : RequestData {
  int64_t MailId = 0;
  Set<int32_t> PlayerIds = Empty;
  RECORD(MailDeleteRequest, RequestData, MailId, PlayerIds)
};
struct MailDeleteByUserRequest : RequestData {
  int32_t PlayerId = 0;
  Set<int64_t> MailList;
  RECORD(MailDeleteByUserRequest, RequestData, PlayerId, MailList)
};
struct PlayerOperateMailResponse : ResponseData {
  Map<int64_t, MailState> MailStateDict = Empty;
  List<Ref<ChestRewardData>> RewardList = Empty;
  RECORD(PlayerOperateMailResponse, ResponseData, MailStateDict, RewardList)
};

// ---- reports of players

ENUM(AccusationReason, Guaji, Waigua, Tuoyan, Shanghaiduiyou, Ruma, Songrentou, ChatDirty, PlayerIconIllegal,
     PlayerSprayIllegal, UseBug, SprayViolent = 50, SprayDirty, SprayPolitical, SprayRude, SprayBad,
     WaiguaSuspected = 100)

struct PlayerAccusationRequest : PlayerRequestData {
  int32_t TargetPlayerId = 0, GameId = 0, GameClassId = 0;
  AccusationReason Reason{};
  Text Content;
  bool IsRobot = false;
  int32_t SourcePlayerId = 0;
  RECORD_BASE(PlayerAccusationRequest, PlayerRequestData, TargetPlayerId, GameId, GameClassId, Reason, Content, IsRobot,
              SourcePlayerId)

  void OnBeforeSerialize() override;  // cuts the text to its limit
};
struct AccusationBehaviourRequest : PlayerRequestData {
  int32_t GameId = 0;
  Map<int32_t, Ref<AccusationBehaviour>> AccusationBehaviourDict;
  Text GameName;
  int32_t GameClassId = 0;
  ::GameListType GameListType{};
  RECORD(AccusationBehaviourRequest, PlayerRequestData, GameId, AccusationBehaviourDict, GameName, GameClassId,
         GameListType)
};
struct AccusationBehaviour : MySerializable {
  float MaxNoOperateTime = 0, MaxOfflineTime = 0;
  int32_t Score = 0, CatchFriendTimes = 0, AttackFriendTimes = 0;
  bool IsRobot = false;
  Text Name;
  int32_t CreditScore = 0, Faction = 0, Level = 0, Rank = 0;
  RECORD(AccusationBehaviour, MySerializable, MaxNoOperateTime, MaxOfflineTime, Score, CatchFriendTimes,
         AttackFriendTimes, IsRobot, Name, CreditScore, Faction, Level, Rank)
};
struct PlayerCostCreditScoreRequest : PlayerRequestData {
  int32_t GameId = 0, GameClassId = 0, Cost = 0;
  CreditScoreRuleType Type{};
  RECORD(PlayerCostCreditScoreRequest, PlayerRequestData, GameId, GameClassId, Cost, Type)
};

// ---- friends, fans and players nearby

ENUM(FriendState, Follower, Fans, Both, Stranger, GuildMember)

struct PlayerFollowRequest : PlayerRequestData {
  int32_t PlayerId = 0;
  RECORD(PlayerFollowRequest, PlayerRequestData, PlayerId)
};
struct PlayerFollowResponse : ResponseData {
  Ref<PlayerBriefInfo> Info;
  RECORD(PlayerFollowResponse, ResponseData, Info)
};
struct PlayerBlockChatRequest : PlayerRequestData {
  int64_t BlockChatTime = 0;
  Text BlockChatReason;
  RECORD(PlayerBlockChatRequest, PlayerRequestData, BlockChatTime, BlockChatReason)
};
struct FriendItem : MySerializable {
  int32_t PlayerId = 0;
  int64_t FollowTime = 0;
  int32_t Score = 0;
  RECORD(FriendItem, MySerializable, PlayerId, FollowTime, Score)
};
struct PlayerGetFriendsResponse : ResponseData {
  List<Ref<FriendItem>> FriendsList = Empty;
  RECORD(PlayerGetFriendsResponse, ResponseData, FriendsList)
};
struct PlayerGetFriendsRequest : PlayerRequestData {
  int32_t PlayerID = 0, Index = 0, PageCount = 0;
  ::FriendState FriendState{};
  RECORD(PlayerGetFriendsRequest, PlayerRequestData, PlayerID, Index, PageCount, FriendState)
};
struct PlayerGetFansRequest : PlayerRequestData {
  int32_t PlayerID = 0;
  int64_t FollowTime = 0;
  int32_t PageCount = 0;
  RECORD(PlayerGetFansRequest, PlayerRequestData, PlayerID, FollowTime, PageCount)
};
struct PlayerLocation : MySerializable {
  int32_t PlayerId = 0;
  float Latitude = 0, Longtitude = 0;
  int64_t LastUpdateTime = 0;
  RECORD(PlayerLocation, MySerializable, PlayerId, Latitude, Longtitude, LastUpdateTime)
};
struct PlayerNear : MySerializable {
  int32_t PlayerId = 0;
  float Distance = 0;
  RECORD(PlayerNear, MySerializable, PlayerId, Distance)
};
struct PlayerGetLocationNearRequest : PlayerRequestData {
  Ref<PlayerLocation> Location;
  RECORD(PlayerGetLocationNearRequest, PlayerRequestData, Location)
};
struct PlayerGetLocationNearResponse : ResponseData {
  List<Ref<PlayerNear>> NearList = Empty;
  RECORD(PlayerGetLocationNearResponse, ResponseData, NearList)
};
struct PlayerGetRelationResponse : ResponseData {
  bool IsShield = false, IsFollow = false, IsFans = false;
  RECORD(PlayerGetRelationResponse, ResponseData, IsShield, IsFollow, IsFans)
};
struct PlayerFansAddRequest : PlayerRequestData {
  Ref<::FriendItem> FriendItem;
  RECORD(PlayerFansAddRequest, PlayerRequestData, FriendItem)
};
struct PlayerBlockListUpdateMsg : MessageData {
  List<Ref<PlayerBriefInfo>> BriefInfos;
  RECORD(PlayerBlockListUpdateMsg, MessageData, BriefInfos)
};
struct PlayerGiveRequest : PlayerRequestData {
  int32_t PlayerId = 0;
  Map<int32_t, int32_t> Collections = Empty;
  RECORD(PlayerGiveRequest, PlayerRequestData, PlayerId, Collections)
};
struct PlayerStateUpdateMsg : MessageData {
  PlayerStatus Status{};
  int32_t PlayerId = 0;
  bool Value = false;
  int32_t GameClassId = 0;
  RECORD(PlayerStateUpdateMsg, MessageData, Status, PlayerId, Value, GameClassId)
};
