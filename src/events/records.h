#pragma once
// The records of the seasonal events. "Player…Info" is what the server keeps of a player in one event, as JSON in his
// record (CelebrationUtils::GetCelebrationPlayerData); the others travel as requests, replies and pushes. In replies
// `CollectionList` holds the rewards that the player has just got. Some records are used by neither the client nor the
// local server.

#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterEventsRecords();

struct ChestRewardData;
struct PlayerBriefInfo;

// ---- state of events

// What happens in an event, and how its settings are read: see event_configs.h.
ENUM(CelebrationType, ChestAdditionRewardRule, ChestAdditionReward, Exchange, UIBtn, Christmas, ChristmasEnd,
     MonthlyCardReward, ChargeReward, Sell, AddShopRecommand, Popup, CheckPopup, SkinDiscount, Share, SignInOld, Task,
     ValentinesDay, NoviceTask, TestTask, ZHSDiscount, Morvesh, KaiHei, ExchangeList, ReturnSignIn, ReturnTask,
     ReturnCallback, FirstCharge, GrowthFund, DirectLink, BuyPackage, FanPai, NiuDan, CollectionDiscount, AllDiscount,
     Carnival, MultipleKey, MultipleExp, Lua, SnowBall, YearMonster, RollDice, SignIn, EverydayReward, Simple, Spysies)

struct PlayerTmpInfoMsg : MessageData {
  CelebrationType Type{};
  Map<Text, Text> TmpInfo = Empty;  // all of the player's TmpInfo: see Celebration_SignInOldReward
  RECORD(PlayerTmpInfoMsg, MessageData, Type, TmpInfo)
};
struct PlayerCelebrationInfoMsg : MessageData {
  int32_t CelId = 0;
  Text InfoStr;  // the player's new state in this event, in JSON
  RECORD(PlayerCelebrationInfoMsg, MessageData, CelId, InfoStr)
};

// ---- sign-in

// What the lucky cat has given a player on one day.
struct DayInfo : MySerializable {
  bool Money0Got = false;  // the gold that every player gets
  bool Money1Got = false;  // not used so far, as the next one
  List<int32_t> CardsGot = Empty;
  RECORD(DayInfo, MySerializable, Money0Got, Money1Got, CardsGot)
};
struct PlayerSignInOldRewardInfo : MySerializable {
  int32_t Last = 0, Count = 0;  // as in PlayerSignInRewardInfo
  RECORD(PlayerSignInOldRewardInfo, MySerializable, Last, Count)
};
struct PlayerSignInRewardInfo : MySerializable {
  int32_t Last = 0;   // the event's day on which the player claimed last, the first day being 1; 0: never
  int32_t Count = 0;  // rewards that he has claimed
  RECORD(PlayerSignInRewardInfo, MySerializable, Last, Count)
};
struct PlayerEverydayRewardInfo : MySerializable {
  int64_t LastTimeLocal = 0;  // when the player claimed last: ms by the device's own clock and calendar
  List<int32_t> SharedTimes;  // by day of the event: how often he shared its picture
  RECORD(PlayerEverydayRewardInfo, MySerializable, LastTimeLocal, SharedTimes)
};
struct PlayerSignInOldRequest : PlayerRequestData {
  bool New = false;
  int32_t CelId = 0;
  RECORD(PlayerSignInOldRequest, PlayerRequestData, New, CelId)
};
struct PlayerSignInOldResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  Ref<PlayerSignInOldRewardInfo> SignInInfo;
  Text SignInKey;
  RECORD(PlayerSignInOldResponse, ResponseData, CollectionList, SignInInfo, SignInKey)
};

// ---- returning players

struct PlayerReturnCallbackInfo : MySerializable {
  Set<int32_t> ReturnList = Empty;   // friends who have come back
  List<int32_t> StatusList = Empty;  // by reward: its RewardStatus; what is missing can be claimed
  RECORD(PlayerReturnCallbackInfo, MySerializable, ReturnList, StatusList)
};
struct OldPlayerCheckRequest : RequestData {
  int32_t PlayerId = 0;
  Text ThirdpartyType, ThirdpartyId;
  RECORD(OldPlayerCheckRequest, RequestData, PlayerId, ThirdpartyType, ThirdpartyId)
};
struct OldPlayerSendRewardRequest : RequestData {
  int32_t PlayerId = 0;
  RECORD(OldPlayerSendRewardRequest, RequestData, PlayerId)
};
struct OldPlayerPayReturnRequest : RequestData {
  int32_t PlayerId = 0;
  Decimal Money;
  int32_t Amount = 0;
  RECORD(OldPlayerPayReturnRequest, RequestData, PlayerId, Money, Amount)
};
struct PlayerLastLongReturnMsg : MessageData {
  List<Ref<ChestRewardData>> RewardDataList = Empty;
  int64_t TimeSpanTicks = 0;  // how long the player was away, in units of 100 ns
  RECORD(PlayerLastLongReturnMsg, MessageData, RewardDataList, TimeSpanTicks)
};
struct PlayerReturnCallbackListMsg : MessageData {
  Set<int32_t> PlayerList;  // friends whom the player can call back; absent: the list stays as it is
  Map<int32_t, Ref<PlayerBriefInfo>> PlayerInfoDict;
  Ref<::PlayerReturnCallbackInfo> PlayerReturnCallbackInfo;
  RECORD(PlayerReturnCallbackListMsg, MessageData, PlayerList, PlayerInfoDict, PlayerReturnCallbackInfo)
};
struct PlayerReturnCallbackResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  Ref<PlayerReturnCallbackInfo> Info;
  RECORD(PlayerReturnCallbackResponse, ResponseData, CollectionList, Info)
};

// ---- top-up rewards

struct PlayerChargeRewardInfo : MySerializable {
  int32_t ChargeAmount = 0;                         // money that the player has paid during the event
  List<int32_t> RewardsGot = Empty;                 // steps whose normal reward he has claimed
  int32_t Round = 0;                                // round of the wheels, from 0
  Map<int32_t, List<int32_t>> RewardsGot2 = Empty;  // by step: the prizes that he has won on its wheel
  RECORD(PlayerChargeRewardInfo, MySerializable, ChargeAmount, RewardsGot, Round, RewardsGot2)

  int32_t LastDrawIndex(int32_t index) const;  // the last prize from that step's wheel; -1 before its first spin
};
struct ChargeRewardResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  int32_t DrawIndex = 0;  // the prize on which a wheel stops
  RECORD(ChargeRewardResponse, ResponseData, CollectionList, DrawIndex)
};

// ---- growth fund, monthly card and packages

struct PlayerGrowthFundInfo : MySerializable {  // There is none before the player has bought the fund.
  List<int32_t> StatusList = Empty;             // by step: its RewardStatus; what is missing hasn't been claimed
  RECORD(PlayerGrowthFundInfo, MySerializable, StatusList)
};
struct PlayerMonthlyCardInfo : MySerializable {
  Map<int32_t, Ref<DayInfo>> dict = Empty;  // by day of the event
  RECORD(PlayerMonthlyCardInfo, MySerializable, dict)
};
struct PlayerBuyCelebrationResponse : ResponseData {
  int32_t Cost = 0;
  PlayerItemType ItemType{};
  List<Ref<ChestRewardData>> CollectionList = Empty;
  RECORD(PlayerBuyCelebrationResponse, ResponseData, Cost, ItemType, CollectionList)
};
struct PlayerGrowthFundResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  Ref<PlayerGrowthFundInfo> Info;
  RECORD(PlayerGrowthFundResponse, ResponseData, CollectionList, Info)
};

// ---- exchanging, sharing, playing in a team ("KaiHei") and turning cards ("FanPai")

struct PlayerFanPaiResult : MySerializable {
  int32_t RuleIndex = 0;        // which of the event's rewards the card had
  List<int32_t> Items = Empty;  // item id and amount, item id and amount, …
  RECORD(PlayerFanPaiResult, MySerializable, RuleIndex, Items)
};
struct PlayerShareRewardInfo : MySerializable {
  int32_t DayIndex = 0;          // The rest is about this day of the event.
  List<int32_t> Heros;           // heroes whom the player has shared
  List<int32_t> Finishes, Gots;  // tasks that he has done, and those whose reward he has claimed
  RECORD(PlayerShareRewardInfo, MySerializable, DayIndex, Heros, Finishes, Gots)
};
struct PlayerKaiHeiInfo : MySerializable {
  int32_t GameCount = 0;             // matches that the player has played in a team
  List<int32_t> RewardsGot = Empty;  // steps whose reward he has claimed
  RECORD(PlayerKaiHeiInfo, MySerializable, GameCount, RewardsGot)
};
struct PlayerFanPaiInfo : MySerializable {
  Map<int32_t, Ref<PlayerFanPaiResult>> Dict = Empty;  // the turned cards by their place
  RECORD(PlayerFanPaiInfo, MySerializable, Dict)
};
struct PlayerExchangeResponse : ResponseData {
  Map<int32_t, int32_t> CostDict = Empty;  // what the player has paid: amounts by index of his entry
  Ref<ChestRewardData> Reward;
  int32_t CelebrationId = 0;
  int32_t ExchangeCount = -1;  // how often he has made this exchange; -1: as often as before
  RECORD(PlayerExchangeResponse, ResponseData, CostDict, Reward, CelebrationId, ExchangeCount)
};

// ---- snowball battle

// One hexagon of the map. The rules are in snow_ball.h.
struct SBArea : MySerializable {
  int32_t x = 0, y = 0;
  int32_t Faction = -1;  // whose balls lie there; -1: nobody's
  int32_t Score = 0;     // how full it is, up to Const::SNOW_BALL_OCCUPY_SCORE
  int64_t OccTime = 0;   // when it became full, in ms; 0 while it isn't
  bool IsHome = false;
  RECORD(SBArea, MySerializable, x, y, Faction, Score, OccTime, IsHome)

  List<Ptr<SBArea>> ValidNeighbors;  // the areas that touch it
  // Whether the faction holds it: it has been full for a while, and isn't a home.
  bool IsOccupiedByFaction(int32_t faction, int64_t now) const;
  bool IsXY(int32_t atX, int32_t atY) const { return x == atX && y == atY; }
  bool SameXY(const SBArea& other) const { return IsXY(other.x, other.y); }
};
struct SBAreaShort : MySerializable {
  int8_t Faction = 0;
  int32_t Score = 0;
  int64_t OccTime = 0;
  RECORD(SBAreaShort, MySerializable, Faction, Score, OccTime)
};
struct SBPlayer : MySerializable {
  int32_t PlayerId = 0, Faction = 0;
  int32_t TodayScore = 0, Score = 0;  // what the player has thrown today, and in the whole battle
  RECORD(SBPlayer, MySerializable, PlayerId, Faction, TodayScore, Score)
};
struct PlayerSnowBallInfo : MySerializable {
  int32_t Faction = 0;
  RECORD(PlayerSnowBallInfo, MySerializable, Faction)
};
struct SnowBallInfoResponse : ResponseData {
  int32_t SNOW_BALL_OCCUPY_SCORE = 0;  // score of a full area
  int32_t SNOW_BALL_OCCUPY_TIME = 0;   // ms from when an area is full until it is held
  bool IsEnd = false;
  int32_t WinFaction = 0;  // which faction has won, or would win now
  int64_t EndTime = 0;     // ms
  Ref<SBPlayer> Player = New<SBPlayer>();
  List<Ref<SBAreaShort>> Areas = Empty;  // in the order of Celebration_SnowBall::AllAreas
  int32_t MyRank = 0;                    // from 0; -1 for a player who has none
  RECORD(SnowBallInfoResponse, ResponseData, SNOW_BALL_OCCUPY_SCORE, SNOW_BALL_OCCUPY_TIME, IsEnd, WinFaction, EndTime,
         Player, Areas, MyRank)
};
struct SnowBallAreaInfoResponse : ResponseData {
  Ref<SBArea> Area;
  bool HasTopData = false;  // The lists of the best throwers and the player's own rank and score are filled.
  List<int32_t> TopPlayerIds = Empty, TopScores = Empty;
  int32_t MyRank = 0, MyScore = 0;
  List<Ref<ChestRewardData>> CollectionList = Empty;
  RECORD(SnowBallAreaInfoResponse, ResponseData, Area, HasTopData, TopPlayerIds, TopScores, MyRank, MyScore,
         CollectionList)
};

// ---- the card duel

// A place in a player's or the monster's hand.
struct YearMonsterCard : MySerializable {
  int32_t Id = 0;      // the card's row in year_monster.csv; 0 once it is played
  int32_t TaskId = 0;  // the player's task that allows him to play it; 0: none
  bool Ava = false;    // He has paid for it, and needs no task.
  RECORD(YearMonsterCard, MySerializable, Id, TaskId, Ava)

  bool IsEmpty() const { return Id == 0; }
  void SetEmpty() { Set(0, 0, false); }
  void Set(int32_t cfgId, int32_t taskId, bool isPaidFor) {
    Id = cfgId;
    TaskId = taskId;
    Ava = isPaidFor;
  }
};
struct YearMonsterCharacter : MySerializable {
  int32_t Id = 0;  // 0 is the player, any other number a monster
  int32_t Hp = 0;
  int32_t Def = 0;  // hit points that the next blows take from this, before they take any from Hp
  List<Ref<YearMonsterCard>> Cards;
  Map<int32_t, int32_t> CardCds;  // not used so far
  bool Dead = false;
  RECORD(YearMonsterCharacter, MySerializable, Id, Hp, Def, Cards, CardCds, Dead)

  int32_t EmptyCardCount() const;
  int32_t FirstNonEmptyCardIndex() const;  // -1 when there is none
};
struct PlayerYearMonsterInfo : MySerializable {
  int64_t InitTime = 0;                   // when the duel began, in ms
  Ref<YearMonsterCharacter> Me, Monster;  // null before the first duel
  RECORD(PlayerYearMonsterInfo, MySerializable, InitTime, Me, Monster)

  bool IsOver() const { return Me->Dead || Monster->Dead; }
};
ENUM(YMStep, RoundStart, RoundEnd, ClearAllCards, Play, Attack, SubHp, AddHp)
// What one card has set going. The client shows the steps one after the other.
struct YearMonsterCardPlayResponse : ResponseData {
  List<int32_t> Steps;  // for each step how many numbers follow, its YMStep, and its values
  List<Ref<ChestRewardData>> CollectionList;
  RECORD(YearMonsterCardPlayResponse, ResponseData, Steps, CollectionList)

  void Add(YMStep e, const List<int32_t>& values);
  // The steps, each as its YMStep and its values. Reading ends at the first one that is damaged.
  List<List<int32_t>> ReadAll() const;
};

// ---- dice

struct PlayerRollDiceInfo : MySerializable {
  int32_t Index = 0;  // the cell on which the marker stands
  RECORD(PlayerRollDiceInfo, MySerializable, Index)
};
struct PlayerRollDiceResponse : ResponseData {
  int32_t RollResult = 0;          // 1 to 6
  Map<int32_t, int32_t> CostDict;  // the die that is spent: amount by index of the player's entry
  List<Ref<ChestRewardData>> CollectionList;
  RECORD(PlayerRollDiceResponse, ResponseData, RollResult, CostDict, CollectionList)
};

// ---- Christmas, the lucky draw ("Spysies") and Valentine's Day

struct PlayerChristmasData : MySerializable {
  List<int32_t> RewardGot = Empty;  // levels of cheer whose reward the player has claimed
  bool FinalRewardGot = false;
  RECORD(PlayerChristmasData, MySerializable, RewardGot, FinalRewardGot)
};
struct PlayerSpysiesInfo : MySerializable {
  List<int32_t> GotRewardCounts;  // by cell: how often the player has won its reward
  int32_t CurrentIndex = 0;       // the cell on which the pointer stands
  RECORD(PlayerSpysiesInfo, MySerializable, GotRewardCounts, CurrentIndex)
};
struct PlayerValentinesDayInfo : MySerializable {
  int32_t GotCount = 0;  // rewards that the player has got
  RECORD(PlayerValentinesDayInfo, MySerializable, GotCount)
};
struct SpysiesRewardResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList;
  int32_t DrawIndex = 0;  // the cell on which the pointer stops
  Text Ticket;            // not used so far
  RECORD(SpysiesRewardResponse, ResponseData, CollectionList, DrawIndex, Ticket)
};
