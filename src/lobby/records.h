/*
 * Data structs for the lobby's messages, and the smaller records that these hold through Ref or
 * List. Each struct names its base and its fields in a RECORD line, so a new field has to be added
 * there as well. For questionnaires the path runs from PlayerGetAllQuestionnaireResponse over one
 * fetched Questionnaire, with its questions and options, to the Answer records that go back in
 * PlayerAnswerQuestionnaireRequest.
 */
#pragma once
// Records of the lobby's requests, replies and pushes: announcements, questionnaires, and lists of running matches.

#include "net/records.h"

void RegisterLobbyRecords();

// The Refs below use these names ahead of a definition. GamePlayerInfo and Team are only declared
// in this header, so code that looks into them needs their definitions too.
struct Answer;
struct GamePlayerInfo;
struct Notice;
struct Option;
struct Question;
struct Team;

// ---- lobby and game managers

struct LobbyLoginRequest : LobbyRequestData {
  int32_t PlayerId = 0;
  RECORD(LobbyLoginRequest, LobbyRequestData, PlayerId)
};
struct LobbyExitGameRequest : LobbyRequestData {
  int32_t PlayerId = 0;
  RECORD(LobbyExitGameRequest, LobbyRequestData, PlayerId)
};
struct LobbyKickoutGameRequest : LobbyRequestData {
  int32_t PlayerId = 0, GameId = 0;
  bool NotifyClient = true;
  RECORD(LobbyKickoutGameRequest, LobbyRequestData, PlayerId, GameId, NotifyClient)
};
struct LobbyLoseConnectionRequest : LobbyRequestData {
  int32_t PlayerId = 0;
  RECORD(LobbyLoseConnectionRequest, LobbyRequestData, PlayerId)
};
struct GaMaAliveResponse : ResponseData {
  Text Ip;
  int32_t Port = 0, NodeId = 0, Handle = 0, Weight = 0;
  RECORD(GaMaAliveResponse, ResponseData, Ip, Port, NodeId, Handle, Weight)
};
struct LobbyReconnectRequest : LobbyRequestData {
  int32_t Conn = 0, PlayerId = 0;
  RECORD(LobbyReconnectRequest, LobbyRequestData, Conn, PlayerId)
};
struct LobbyResumeGameRequest : LobbyRequestData {
  int32_t PlayerId = 0;
  RECORD(LobbyResumeGameRequest, LobbyRequestData, PlayerId)
};
struct LobbyStartGameRequest : LobbyRequestData {
  Ref<GamePlayerInfo> PlayerInfo;
  // GameId, like Faction and EntryId below, starts at -1, so one that was never set differs from
  // 0.
  int32_t GameClassId = 0, GameId = -1;
  bool ForceNewGame = false;
  GameListType GameType{};
  int32_t Faction = -1, EntryId = -1;
  // Gap comes from the base, as this struct declares no such field.
  RECORD(LobbyStartGameRequest, LobbyRequestData, PlayerInfo, GameClassId, GameId, ForceNewGame, Gap, GameType, Faction,
         EntryId)

  bool RankingGame() const { return GameType == GameListType::Ranking; }
};
struct LobbyObserveGameRequest : LobbyRequestData {
  Ref<GamePlayerInfo> PlayerInfo;
  int32_t PlayerId = -1, GameId = -1;
  RECORD(LobbyObserveGameRequest, LobbyRequestData, PlayerInfo, PlayerId, GameId)
};
struct LobbyTeamStartGameRequest : LobbyRequestData {
  int32_t GameId = 0;
  // The leading :: is needed because the member has the same name as its type and hides it inside
  // the struct.
  Ref<::Team> Team;
  RECORD(LobbyTeamStartGameRequest, LobbyRequestData, GameId, Team)
};
struct LobbyRobotExitGameRequest : LobbyRequestData {
  int32_t PlayerId = 0, GameId = 0;
  RECORD(LobbyRobotExitGameRequest, LobbyRequestData, PlayerId, GameId)
};
struct LobbyInGamePlayerInfo : MySerializable {
  int32_t NodeId = 0, Handle = 0, PlayerId = 0, GameId = 0;
  Text Name = "";
  int32_t Level = 0, Rank = 0;
  GameStyle Style{};
  int32_t GameClassId = 0;
  float TimeElapsed = 0;
  int32_t PlayerCount = 0;
  // The braces start it at the enum's zero value; without them it would be indeterminate. The
  // methods below are worked out from this field, so RECORD doesn't name them.
  GameListType GameType{};
  RECORD(LobbyInGamePlayerInfo, MySerializable, NodeId, Handle, PlayerId, GameId, Name, Level, Rank, Style, GameClassId,
         TimeElapsed, PlayerCount, GameType)

  bool RankingGame() const { return GameType == GameListType::Ranking; }
  bool IsPrivate() const { return GameType == GameListType::Private; }
};
struct GaMaCreateRequest : RequestData {
  int32_t GameClassId = 0, GameId = 0, Style = 0, MatchRank = 0, Level = 0, StyleRobotIndex = 0;
  bool RecordGameEnable = false;
  // GameType is a plain number here but a GameListType in LobbyInGamePlayerInfo, so the compiler
  // doesn't check what is put in.
  int32_t CostId = 0, GameType = 0;
  bool IsPublicLive = false;
  int32_t EntryId = -1;
  bool IsPrivateLive = false;
  RECORD(GaMaCreateRequest, RequestData, GameClassId, GameId, Style, MatchRank, Level, StyleRobotIndex,
         RecordGameEnable, CostId, GameType, IsPublicLive, EntryId, IsPrivateLive)
};
struct GaMaCreateResponse : ResponseData {
  int32_t NodeId = 0, Handle = 0;
  RECORD(GaMaCreateResponse, ResponseData, NodeId, Handle)
};
struct GaMaPlayerExitRequest : RequestData {
  int32_t GameId = 0, PlayerId = 0;
  bool NotifyClient = true;
  RECORD(GaMaPlayerExitRequest, RequestData, GameId, PlayerId, NotifyClient)
};
struct GaMaPreObserveGameRequest : RequestData {
  int32_t GameId = 0;
  Ref<GamePlayerInfo> PlayerInfo;
  int32_t PlayerId = 0, Cookie = 0;
  RECORD(GaMaPreObserveGameRequest, RequestData, GameId, PlayerInfo, PlayerId, Cookie)
};
struct GaMaPreStartGameRequest : RequestData {
  int32_t GameId = 0;
  Ref<GamePlayerInfo> PlayerInfo;
  // An unset Faction is 0 here, but -1 in LobbyStartGameRequest.
  int32_t Faction = 0, Cookie = 0;
  RECORD(GaMaPreStartGameRequest, RequestData, GameId, PlayerInfo, Faction, Cookie)
};
struct GaMaPreStartTeamRequest : RequestData {
  int32_t GameId = 0;
  Ref<::Team> Team;
  int32_t Cookie = 0;
  RECORD(GaMaPreStartTeamRequest, RequestData, GameId, Team, Cookie)
};
struct LobbyGameListResponse : LobbyResponseData {
  int32_t CurrentPage = 0, TotalPage = 0, PlayerCount = 0, GameCount = 0, GameStartPlayerCount = 0;
  int32_t GameStartCount = 0;
  // Starts as an empty list, not an absent one. The counts above are separate fields and don't
  // follow its length.
  List<Ref<LobbyInGamePlayerInfo>> PlayerList = Empty;
  RECORD(LobbyGameListResponse, LobbyResponseData, CurrentPage, TotalPage, PlayerCount, GameCount, GameStartPlayerCount,
         GameStartCount, PlayerList)
};
struct LobbyStartGameResponse : LobbyResponseData {
  int32_t NodeId = 0, Handle = 0, GameId = 0;
  RECORD(LobbyStartGameResponse, LobbyResponseData, NodeId, Handle, GameId)
};
struct LobbyGameListRequest : LobbyRequestData {
  Ref<GamePlayerInfo> PlayerInfo;
  int32_t Page = 0;
  bool OnlyTimeExceed = false;
  RECORD(LobbyGameListRequest, LobbyRequestData, PlayerInfo, Page, OnlyTimeExceed)
};
struct LobbyGameManagerInfo : ManagerInfo {
  Text Time;
  // Names MySerializable as the base and lists the inherited fields itself, which lets Time stand
  // between Count and ErrCount.
  RECORD(LobbyGameManagerInfo, MySerializable, Ip, Port, NodeId, Handle, Weight, CpuUsage, Enable, FrameCount, Count,
         Time, ErrCount)
};
struct LobbyGaMaInfoResponse : LobbyResponseData {
  List<Ref<LobbyGameManagerInfo>> InfoList = Empty;
  RECORD(LobbyGaMaInfoResponse, LobbyResponseData, InfoList)
};
// Has the same five fields in the same order as GaMaAliveResponse.
struct LobbyGaMaAliveRequest : RequestData {
  Text Ip;
  int32_t Port = 0, NodeId = 0, Handle = 0, Weight = 0;
  RECORD(LobbyGaMaAliveRequest, RequestData, Ip, Port, NodeId, Handle, Weight)
};

// ---- notices

struct NoticeAddMsg : MessageData {
  Ref<::Notice> Notice;
  RECORD(NoticeAddMsg, MessageData, Notice)
};
struct NoticeRemoveMsg : MessageData {
  int32_t NoticeID = 0;
  RECORD(NoticeRemoveMsg, MessageData, NoticeID)
};
struct NoticeGetResponse : ResponseData {
  List<Ref<Notice>> NoticeList;
  RECORD(NoticeGetResponse, ResponseData, NoticeList)
};
struct Notice : MySerializable {
  int32_t Id = 0;
  Text Title, Content;
  ::NoticeType NoticeType{};
  int32_t RetryTimes = 0;
  int32_t Duration = 0;  // seconds between two showings
  int64_t StartTime = 0, EndTime = 0;
  RECORD(Notice, MySerializable, Id, Title, Content, NoticeType, RetryTimes, Duration, StartTime, EndTime)
};

// ---- questionnaires

ENUM(QuestionnaireConditionType, LevelGreaterEqual, LevelEqual, LevelLessEqual, RankGreaterEqual, RankEqual,
     RankLessEqual, PayAmountGreaterEqual, PayAmountLessEqual)

ENUM(OptionType, Select, Input)

ENUM(QuestionType, SingleSelect, MultiSelect, Input, SingleSelectWithInput, MultiSelectWithInput)

struct PlayerAnswerQuestionnaireRequest : PlayerRequestData {
  int32_t QuestionnaireId = 0;
  // One Answer for each question when the player finishes; absent, not empty, when he leaves
  // early.
  List<Ref<Answer>> Answers;
  RECORD(PlayerAnswerQuestionnaireRequest, PlayerRequestData, QuestionnaireId, Answers)
};
struct Questionnaire : MySerializable {
  int32_t QuestionnaireId = 0;
  QuestionnaireConditionType ConditionType{};
  // Compared with the player's level, rank or paid amount, as ConditionType says. With
  // LevelGreaterEqual and 30, a player of level 30 qualifies and one of level 29 doesn't.
  int32_t ConditionValue = 0;
  Map<PlayerItemType, int32_t> Award;
  Text AwardTip;
  // Missing in the list of all questionnaires. QuestionnairePanel reads the first one at once, so
  // it must be given a questionnaire with at least one question.
  List<Ref<Question>> Questions;
  RECORD(Questionnaire, MySerializable, QuestionnaireId, ConditionType, ConditionValue, Award, AwardTip, Questions)
};
struct Question : MySerializable {
  Text Title;
  int32_t QuestionId = 0;
  ::QuestionType QuestionType{};
  // The most options that may be chosen; 0 means no limit. With 2, the panel switches a third
  // choice off again.
  int32_t OptionLimitCount = 0;
  // Up to 8 are shown in one column, 9 or more in two.
  List<Ref<Option>> Options;
  RECORD(Question, MySerializable, Title, QuestionId, QuestionType, OptionLimitCount, Options)
};
struct Option : MySerializable {
  Text Content;
  // This number, not the place in the list, is what goes into Answer::SelectOptions.
  int32_t OptionId = 0;
  ::OptionType OptionType{};
  RECORD(Option, MySerializable, Content, OptionId, OptionType)
};
struct Answer : MySerializable {
  int32_t QuestionId = 0;
  // Options without a text field come first. If 1 has a field and 1, 2 and 3 are chosen, the list
  // is 2, 3, 1.
  List<int32_t> SelectOptions;
  // Holds a single text: the written answer, or the words added to an option. If several options
  // have words, the last one's are kept.
  Text OtherAnswer;
  RECORD(Answer, MySerializable, QuestionId, SelectOptions, OtherAnswer)
};
struct PlayerGetAllQuestionnaireResponse : ResponseData {
  // The order counts, as FindOpenQuestionnaire offers the first one that fits.
  List<Ref<Questionnaire>> QuestionnaireInfos;
  RECORD(PlayerGetAllQuestionnaireResponse, ResponseData, QuestionnaireInfos)
};
