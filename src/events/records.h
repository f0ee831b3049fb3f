#pragma once

#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterEventsRecords();

struct ChestRewardData;
struct PlayerBriefInfo;

// ---- state of events

ENUM(CelebrationType, ChestAdditionRewardRule, ChestAdditionReward, Exchange, UIBtn, Christmas, ChristmasEnd,
     MonthlyCardReward, ChargeReward, Sell, AddShopRecommand, Popup, CheckPopup, SkinDiscount, Share, SignInOld, Task,
     ValentinesDay, NoviceTask, TestTask, ZHSDiscount, Morvesh, KaiHei, ExchangeList, ReturnSignIn, ReturnTask,
     ReturnCallback, FirstCharge, GrowthFund, DirectLink, BuyPackage, FanPai, NiuDan, CollectionDiscount, AllDiscount,
     Carnival, MultipleKey, MultipleExp, Lua, SnowBall, YearMonster, RollDice, SignIn, EverydayReward, Simple, Spysies)

struct PlayerTmpInfoMsg : MessageData {
  CelebrationType Type{};
  Map<Text, Text> TmpInfo = Empty;
  RECORD(PlayerTmpInfoMsg, MessageData, Type, TmpInfo)
};
struct PlayerCelebrationInfoMsg : MessageData {
  int32_t CelId = 0;
  Text InfoStr;
  RECORD(PlayerCelebrationInfoMsg, MessageData, CelId, InfoStr)
};

// ---- sign-in

struct DayInfo : MySerializable {
  bool Money0Got = false, Money1Got = false;
  List<int32_t> CardsGot = Empty;
  RECORD(DayInfo, MySerializable, Money0Got, Money1Got, CardsGot)
};
struct PlayerSignInOldRewardInfo : MySerializable {
  int32_t Last = 0, Count = 0;
  RECORD(PlayerSignInOldRewardInfo, MySerializable, Last, Count)
};
struct PlayerSignInRewardInfo : MySerializable {
  int32_t Last = 0, Count = 0;
  RECORD(PlayerSignInRewardInfo, MySerializable, Last, Count)
};
struct PlayerEverydayRewardInfo : MySerializable {
  int64_t LastTimeLocal = 0;
  List<int32_t> SharedTimes;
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
  Set<int32_t> ReturnList = Empty;
  List<int32_t> StatusList = Empty;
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
  int64_t TimeSpanTicks = 0;
  RECORD(PlayerLastLongReturnMsg, MessageData, RewardDataList, TimeSpanTicks)
};
struct PlayerReturnCallbackListMsg : MessageData {
  Set<int32_t> PlayerList;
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
  int32_t ChargeAmount = 0;
  List<int32_t> RewardsGot = Empty;
  int32_t Round = 0;
  Map<int32_t, List<int32_t>> RewardsGot2 = Empty;
  RECORD(PlayerChargeRewardInfo, MySerializable, ChargeAmount, RewardsGot, Round, RewardsGot2)

  int32_t LastDrawIndex(int32_t index) const;  // of that step's wheel; -1 before its first spin
};
struct ChargeRewardResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList = Empty;
  int32_t DrawIndex = 0;
  RECORD(ChargeRewardResponse, ResponseData, CollectionList, DrawIndex)
};

// ---- growth fund, monthly card and packages

struct PlayerGrowthFundInfo : MySerializable {
  List<int32_t> StatusList = Empty;
  RECORD(PlayerGrowthFundInfo, MySerializable, StatusList)
};
struct PlayerMonthlyCardInfo : MySerializable {
  Map<int32_t, Ref<DayInfo>> dict = Empty;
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

// ---- exchange, share, kai-hei and fan-pai

struct PlayerFanPaiResult : MySerializable {
  int32_t RuleIndex = 0;
  List<int32_t> Items = Empty;
  RECORD(PlayerFanPaiResult, MySerializable, RuleIndex, Items)
};
struct PlayerShareRewardInfo : MySerializable {
  int32_t DayIndex = 0;
  List<int32_t> Heros, Finishes, Gots;
  RECORD(PlayerShareRewardInfo, MySerializable, DayIndex, Heros, Finishes, Gots)
};
struct PlayerKaiHeiInfo : MySerializable {
  int32_t GameCount = 0;
  List<int32_t> RewardsGot = Empty;
  RECORD(PlayerKaiHeiInfo, MySerializable, GameCount, RewardsGot)
};
struct PlayerFanPaiInfo : MySerializable {
  Map<int32_t, Ref<PlayerFanPaiResult>> Dict = Empty;
  RECORD(PlayerFanPaiInfo, MySerializable, Dict)
};
struct PlayerExchangeResponse : ResponseData {
  Map<int32_t, int32_t> CostDict = Empty;
  Ref<ChestRewardData> Reward;
  int32_t CelebrationId = 0, ExchangeCount = -1;
  RECORD(PlayerExchangeResponse, ResponseData, CostDict, Reward, CelebrationId, ExchangeCount)
};

// ---- snowball battle

struct SBArea : MySerializable {
  int32_t x = 0, y = 0, Faction = -1, Score = 0;  // -1: nobody's
  int64_t OccTime = 0;                            // when its score became full
  bool IsHome = false;
  RECORD(SBArea, MySerializable, x, y, Faction, Score, OccTime, IsHome)

  List<Ptr<SBArea>> ValidNeighbors;  // of the same map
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
  int32_t PlayerId = 0, Faction = 0, TodayScore = 0, Score = 0;
  RECORD(SBPlayer, MySerializable, PlayerId, Faction, TodayScore, Score)
};
struct PlayerSnowBallInfo : MySerializable {
  int32_t Faction = 0;
  RECORD(PlayerSnowBallInfo, MySerializable, Faction)
};
struct SnowBallInfoResponse : ResponseData {
  int32_t SNOW_BALL_OCCUPY_SCORE = 0;
  int32_t SNOW_BALL_OCCUPY_TIME = 0;  // server's occupation time, ms
  bool IsEnd = false;
  int32_t WinFaction = 0;
  int64_t EndTime = 0;
  Ref<SBPlayer> Player = New<SBPlayer>();
  List<Ref<SBAreaShort>> Areas = Empty;
  int32_t MyRank = 0;
  RECORD(SnowBallInfoResponse, ResponseData, SNOW_BALL_OCCUPY_SCORE, SNOW_BALL_OCCUPY_TIME, IsEnd, WinFaction, EndTime,
         Player, Areas, MyRank)
};
struct SnowBallAreaInfoResponse : ResponseData {
  Ref<SBArea> Area;
  bool HasTopData = false;
  List<int32_t> TopPlayerIds = Empty, TopScores = Empty;
  int32_t MyRank = 0, MyScore = 0;
  List<Ref<ChestRewardData>> CollectionList = Empty;
  RECORD(SnowBallAreaInfoResponse, ResponseData, Area, HasTopData, TopPlayerIds, TopScores, MyRank, MyScore,
         CollectionList)
};

// ---- year monster

struct YearMonsterCard : MySerializable {
  int32_t Id = 0, TaskId = 0;
  bool Ava = false;
  RECORD(YearMonsterCard, MySerializable, Id, TaskId, Ava)

  bool IsEmpty() const { return Id == 0; }
  void SetEmpty() { Set(0, 0, false); }
  void Set(int32_t cfgId, int32_t taskId, bool ava) {
    Id = cfgId;
    TaskId = taskId;
    Ava = ava;
  }
};
struct YearMonsterCharacter : MySerializable {
  int32_t Id = 0, Hp = 0, Def = 0;
  List<Ref<YearMonsterCard>> Cards;
  Map<int32_t, int32_t> CardCds;
  bool Dead = false;
  RECORD(YearMonsterCharacter, MySerializable, Id, Hp, Def, Cards, CardCds, Dead)

  int32_t EmptyCardCount() const;
  int32_t FirstNonEmptyCardIndex() const;  // -1 when there is none
};
struct PlayerYearMonsterInfo : MySerializable {
  int64_t InitTime = 0;
  Ref<YearMonsterCharacter> Me, Monster;
  RECORD(PlayerYearMonsterInfo, MySerializable, InitTime, Me, Monster)

  bool IsOver() const { return Me->Dead || Monster->Dead; }
};
ENUM(YMStep, RoundStart, RoundEnd, ClearAllCards, Play, Attack, SubHp, AddHp)
struct YearMonsterCardPlayResponse : ResponseData {
  List<int32_t> Steps;  // each as its length, its kind and its values
  List<Ref<ChestRewardData>> CollectionList;
  RECORD(YearMonsterCardPlayResponse, ResponseData, Steps, CollectionList)

  void Add(YMStep e, const List<int32_t>& values);
  List<List<int32_t>> ReadAll() const;  // each the kind and its values; up to the first one that is broken
};

// ---- dice

struct PlayerRollDiceInfo : MySerializable {
  int32_t Index = 0;
  RECORD(PlayerRollDiceInfo, MySerializable, Index)
};
struct PlayerRollDiceResponse : ResponseData {
  int32_t RollResult = 0;
  Map<int32_t, int32_t> CostDict;
  List<Ref<ChestRewardData>> CollectionList;
  RECORD(PlayerRollDiceResponse, ResponseData, RollResult, CostDict, CollectionList)
};

// ---- christmas, spysies and valentine's day

struct PlayerChristmasData : MySerializable {
  List<int32_t> RewardGot = Empty;
  bool FinalRewardGot = false;
  RECORD(PlayerChristmasData, MySerializable, RewardGot, FinalRewardGot)
};
struct PlayerSpysiesInfo : MySerializable {
  List<int32_t> GotRewardCounts;
  int32_t CurrentIndex = 0;
  RECORD(PlayerSpysiesInfo, MySerializable, GotRewardCounts, CurrentIndex)
};
struct PlayerValentinesDayInfo : MySerializable {
  int32_t GotCount = 0;
  RECORD(PlayerValentinesDayInfo, MySerializable, GotCount)
};
struct SpysiesRewardResponse : ResponseData {
  List<Ref<ChestRewardData>> CollectionList;
  int32_t DrawIndex = 0;
  Text Ticket;
  RECORD(SpysiesRewardResponse, ResponseData, CollectionList, DrawIndex, Ticket)
};
