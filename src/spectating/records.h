#pragma once
// Records about matches that others can watch: live ("Live…") and recorded ("Video…", "GameRecord…"). "Bullet" is a
// comment that flies over the spectators' screens.

#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterSpectatingRecords();

struct BulletMsgInfo;
struct CompVideoInfo;
struct Game;
struct GameEntity;
struct GamePlayerInfo;
struct LVPlayerInfo;
struct LobbyStartGameMsg;

// ---- live and recorded games

// Why a match is in the hall: it is recommended, a challenge, a room that is open to spectators, or part of a cup.
ENUM(LiveType, None, Recommend, Match, PrivateLive, Competition)

// Why it is recommended. A match can have several of these, added up.
ENUM(RecommendLiveTag, None, ManyLikes, Expert, NewSkin = 4, ManyWins = 8)

// A match as the hall lists it.
struct LVGameInfo : MySerializable {
  int32_t GameId = 0, GameClassId = 0;
  ::GameListType GameListType{};
  Text Version;
  DateTime GameStartTime;
  Map<int32_t, Ref<LVPlayerInfo>> Players = Empty;  // by player id
  ::LiveType LiveType{};
  int32_t LikedCount = 0;    // likes of all its players
  int32_t MainPlayerId = 0;  // the player for whose sake it is recommended; 0: nobody
  int32_t Score = 0;         // orders the hall's lists
  int64_t RowId = 0;         // names a recorded match in requests; 0 for a live one
  DateTime GameEndTime;
  int64_t FileSize = 0;
  Text FileName;  // of the recording, in the storage
  RecommendLiveTag RecommendTag{};
  Text Fingerprint;  // names the match for good, while game ids are used again
  RECORD(LVGameInfo, MySerializable, Gap, GameId, GameClassId, GameListType, Version, GameStartTime, Players, LiveType,
         LikedCount, MainPlayerId, Score, RowId, GameEndTime, FileSize, FileName, RecommendTag, Fingerprint)

  // ---- not on the wire
  List<Ref<BulletMsgInfo>> BulletMsgs = Empty;
  Map<int32_t, DateTime> LastSendBulletMsgTime = Empty;
  Map<int32_t, List<int32_t>> Likes = Empty;  // by player: the viewers who like him
  bool IsLocal = false;                       // one of the player's own matches, which is played without the servers

  void Describe(const Game& game, const List<Ref<GamePlayerInfo>>& players);  // Fills this from a running match.
  int32_t GetDefaultObservePlayerId() const;  // whom the camera follows at first; 0 if there are no players
  Ref<LVPlayerInfo> GetPlayerById(int32_t playerId) const { return Players.Get(playerId); }
  int32_t GetPlayerFaction(int32_t playerId) const;  // 0 for somebody who isn't in the match
  bool IsPlayerInGame(int32_t playerId) const { return playerId > 0 && Players.contains(playerId); }
  // A viewer comments, likes a player, or takes that back. They return an error code, 0 for success.
  int32_t OnBulletMsg(const Ref<BulletMsgInfo>& bullet);
  int32_t OnLike(int32_t fromPlayerId, int32_t toPlayerId);
  int32_t OnUnlike(int32_t fromPlayerId, int32_t toPlayerId);
};
struct LVPlayerInfo : MySerializable {
  int32_t PlayerId = 0;
  bool IsRobot = false;
  Text PlayerName;
  int32_t CharacterClassId = 0, Rank = 0, Faction = 0;
  GenderType Gender{};
  Text Icon;
  int32_t GuildId = 0;  // 0 or less: none
  GameStyle Style{};
  int32_t Score = 0;
  RECORD(LVPlayerInfo, MySerializable, PlayerId, IsRobot, PlayerName, CharacterClassId, Rank, Faction, Gender, Icon,
         GuildId, Style, Score)
};
struct BulletMsgInfo : MySerializable {
  int32_t PlayerId = 0;  // the viewer who has written it
  Text PlayerName, Message;
  int32_t Time = 0;  // ms since the match's start
  RECORD(BulletMsgInfo, MySerializable, PlayerId, PlayerName, Message, Time)
};
struct LVGameInfoListResponse : ResponseData {
  List<Ref<LVGameInfo>> GameList = Empty;
  List<int32_t> ObserveCountList = Empty;  // by match: its spectators; only for live ones
  List<int32_t> FriendList = Empty;        // by match: the player to be watched in it; empty where that doesn't matter
  Map<Text, Text> ExtraDict;               // "PageIndex" and "TotalPage" of lists that come in pages
  RECORD_BASE(LVGameInfoListResponse, ResponseData, GameList, ObserveCountList, FriendList, ExtraDict)
};
struct Competition_LVGameInfoListResponse : LVGameInfoListResponse {
  Map<int64_t, Ref<CompVideoInfo>> CompInfos = Empty;  // by RowId
  RECORD(Competition_LVGameInfoListResponse, LVGameInfoListResponse, CompInfos)
};

// ---- live games

// A member of the staff wants to watch a match.
struct PlayerObserveGameRequest : PlayerRequestData {
  int32_t PlayerId = -1, GameId = -1;  // -1 when not set
  RECORD(PlayerObserveGameRequest, PlayerRequestData, PlayerId, GameId)
};
struct LiveGameBulletMsg : GameMessageData {
  int32_t PlayerId = 0;
  Text Msg;
  RECORD(LiveGameBulletMsg, GameMessageData, PlayerId, Msg)
};
struct LiveGameLikeMsg : GameMessageData {
  int32_t FromPlayerId = 0, ToPlayerId = 0;
  Text FromPlayerName;
  bool IsLike = false;
  int32_t GameLikedCount = 0;
  Map<int32_t, int32_t> PlayerLikedCount = Empty;  // player id to like count after the change
  RECORD(LiveGameLikeMsg, GameMessageData, FromPlayerId, ToPlayerId, FromPlayerName, IsLike, GameLikedCount,
         PlayerLikedCount)
};
struct LiveGameAwardRequest : RequestData {
  int32_t ToPlayerId = 0;
  Map<int32_t, int32_t> Dict;
  int32_t FromPlayerId = 0;
  RECORD(LiveGameAwardRequest, RequestData, ToPlayerId, Dict, FromPlayerId)
};
struct LiveGameAwardMsg : GameMessageData {
  int32_t ToPlayerId = 0;
  Map<int32_t, int32_t> Dict;
  int32_t FromPlayerId = 0;
  RECORD(LiveGameAwardMsg, GameMessageData, ToPlayerId, Dict, FromPlayerId)
};
struct EnterLiveResponse : ResponseData {
  int32_t GameId = 0;
  bool BulletEnabled = false;   // Viewers may comment.
  List<int32_t> Likes = Empty;  // players whom this viewer likes
  int32_t GameLikedCount = 0, ObserveCount = 0;
  Map<int32_t, int32_t> PlayerLikedCount = Empty;  // player id to that player's like count
  Ref<LobbyStartGameMsg> StartGameMsg;
  RECORD(EnterLiveResponse, ResponseData, GameId, BulletEnabled, Likes, GameLikedCount, ObserveCount, PlayerLikedCount,
         StartGameMsg)
};

// ---- recorded games

// How a recorded match began. The file goes on with the pushes of the match: see game_playback_manager.h.
struct GameRecordHead : MySerializable {
  Ref<::Game> Game;
  List<Ref<GamePlayerInfo>> PlayerList;
  List<Ref<GameEntity>> EntityList = Empty;
  RECORD(GameRecordHead, MySerializable, Game, PlayerList, EntityList)
};
struct VideoSearchResponse : ResponseData {
  int64_t Count = 0;
  ::List<Ref<LVGameInfo>> List = Empty;
  RECORD(VideoSearchResponse, ResponseData, Count, List)
};
struct VideoBulletMsgRequest : RequestData {
  int64_t RowId = 0;
  Text Msg;
  int32_t Time = 0;
  RECORD(VideoBulletMsgRequest, RequestData, RowId, Msg, Time)
};
struct VideoGetBulletsRequest : RequestData {
  int64_t RowId = 0;
  int32_t start = 0, end = 0;  // ms since the match's start
  RECORD(VideoGetBulletsRequest, RequestData, RowId, start, end)
};
struct VideoGetBulletsResponse : ResponseData {
  int64_t RowId = 0;
  ::List<Ref<BulletMsgInfo>> List;
  RECORD(VideoGetBulletsResponse, ResponseData, RowId, List)
};
struct VideoLikeRequest : RequestData {
  int64_t RowId = 0;
  int32_t ToPlayerId = 0;
  bool IsLike = false;
  RECORD(VideoLikeRequest, RequestData, RowId, ToPlayerId, IsLike)
};
struct VideoAwardRequest : RequestData {
  int64_t RowId = 0;
  int32_t ToPlayerId = 0;
  Map<int32_t, int32_t> Dict;
  RECORD(VideoAwardRequest, RequestData, RowId, ToPlayerId, Dict)
};
struct EnterVideoResponse : ResponseData {
  int64_t RowId = 0;
  bool BulletEnabled = false;
  List<int32_t> Likes = Empty;
  int32_t GameLikedCount = 0;
  Map<int32_t, int32_t> PlayerLikedCount = Empty;  // player id to that player's like count
  RECORD(EnterVideoResponse, ResponseData, RowId, BulletEnabled, Likes, GameLikedCount, PlayerLikedCount)
};
struct PlayerSaveRecordRequest : PlayerRequestData {
  List<int32_t> Param = Empty;
  bool NeedConfirm = false;
  Text GameFingerprint;
  RECORD(PlayerSaveRecordRequest, PlayerRequestData, Param, NeedConfirm, GameFingerprint)
};

// ---- what only the servers tell each other. The client knows these records, but neither sends nor gets any.

struct LVPlayerGameInfo : MySerializable {
  int32_t PlayerId = 0;
  Text Fingerprint;
  int64_t RowId = 0;
  RECORD(LVPlayerGameInfo, MySerializable, Gap, PlayerId, Fingerprint, RowId)
};
struct LGGamePlayerInfo : MySerializable {
  int32_t PlayerId = 0, Score = 0;
  Map<int32_t, int32_t> GameConWinCount = Empty, GameWeeklyTopRank = Empty;
  int32_t Season = 0;
  bool RefuseObserve = false;
  RECORD(LGGamePlayerInfo, MySerializable, PlayerId, Score, GameConWinCount, GameWeeklyTopRank, Season, RefuseObserve)
  void InitFrom(const GamePlayerInfo& player);
};
struct LGViewerPlayerInfo : MySerializable {
  int32_t PlayerId = 0;
  int32_t NodeId = 0, PlayerServiceHandle = 0;
  Text Name;
  int32_t GameId = 0;
  RECORD(LGViewerPlayerInfo, MySerializable, PlayerId, NodeId, PlayerServiceHandle, Name, GameId)
  int32_t Cookie = 0, GameConn = -1;  // not on the wire
};
struct GameKickoutObserveMsg : GameMessageData {
  int32_t GameHandle = 0;
  RECORD(GameKickoutObserveMsg, GameMessageData, GameHandle)
};
struct GameStartObserveMsg : GameMessageData {
  int32_t Handle = 0;
  Ref<Game> TargetGame;
  bool IsObserve = false;
  RECORD(GameStartObserveMsg, GameMessageData, Handle, TargetGame, IsObserve)
};
struct LiveGameInfo : MySerializable {
  Ref<LVGameInfo> lvGameInfo;
  int32_t GameNodeId = 0;
  Map<int32_t, Ref<LGGamePlayerInfo>> Players;  // player id to that player's live data
  Text IP;
  int32_t Port = 0, GameHandle = 0, LiveGameHandle = 0, ObserveCount = 0;
  bool IsPublicLive = false, IsPrivateLive = false;
  RECORD(LiveGameInfo, MySerializable, lvGameInfo, GameNodeId, Players, IP, Port, GameHandle, LiveGameHandle,
         ObserveCount, IsPublicLive, IsPrivateLive)
  int32_t GameId() const { return lvGameInfo->GameId; }
};
struct LiveGameCreateRequest : RequestData {
  Ref<LiveGameInfo> GameInfo;
  RECORD(LiveGameCreateRequest, RequestData, GameInfo)
};
struct LiveGameEnterRequest : RequestData {
  Ref<LGViewerPlayerInfo> PlayerInfo;
  RECORD(LiveGameEnterRequest, RequestData, PlayerInfo)
};
struct LiveGamePlayerMsgRequest : RequestData {
  int32_t ReqType = 0;
  Ref<::RequestData> RequestData;
  RECORD(LiveGamePlayerMsgRequest, ::RequestData, ReqType, RequestData)
};
struct LiveGameBulletMsgRequest : RequestData {
  int32_t PlayerId = 0;
  bool Client = true;
  Text Msg;
  RECORD(LiveGameBulletMsgRequest, RequestData, PlayerId, Client, Msg)
};
struct LiveGameLikeRequest : RequestData {
  int32_t FromPlayerId = 0, ToPlayerId = 0;
  Text FromPlayerName;
  bool IsLike = false;
  RECORD(LiveGameLikeRequest, RequestData, FromPlayerId, ToPlayerId, FromPlayerName, IsLike)
};
struct LiveGameConnectRequest : RequestData {
  Ref<LGViewerPlayerInfo> PlayerInfo;
  RECORD(LiveGameConnectRequest, RequestData, PlayerInfo)
};
struct LiveOrVideoAwardPayRequest : RequestData {
  int32_t ToPlayerId = 0;
  Map<int32_t, int32_t> Dict;
  int32_t GameClassId = 0;
  DateTime GameStartTime;
  bool IsLive = false;
  RECORD(LiveOrVideoAwardPayRequest, RequestData, ToPlayerId, Dict, GameClassId, GameStartTime, IsLive)
};
struct GameRecordRequest : RequestData {
  int32_t GameId = 0;
  uint16_t MsgType = 0;
  int32_t Time = 0, DataLength = 0;
  List<uint8_t> Data;
  RECORD(GameRecordRequest, RequestData, GameId, MsgType, Time, DataLength, Data)
};
struct GameRecordStartRequest : RequestData {
  Ref<LVGameInfo> lvGameInfo;
  int32_t HeadDataLength = 0;
  List<uint8_t> HeadData;
  RECORD(GameRecordStartRequest, RequestData, lvGameInfo, HeadDataLength, HeadData)
};
struct VideoCanAwardResponse : ResponseData {
  int32_t GameClassId = 0;
  DateTime GameStartTime;
  RECORD(VideoCanAwardResponse, ResponseData, GameClassId, GameStartTime)
};
