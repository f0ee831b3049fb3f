#pragma once
// Records of the shop's requests and pushes, and what the player's record holds about offers. Their names and members
// are the servers'. Times are in ms, as TimeManager::GetTime tells them. Some records are used by neither the client
// nor the local server.

#include "protocol/enums.h"
#include "protocol/message_bases.h"

void RegisterShopRecords();

struct AdRewardItem;
struct ChestRewardData;
struct LimitTimePromotionGiftInfo;
struct PlayerAwardItemMsg;

// ---- discounts

ENUM(ActivityType, Banner, Discount, CollectionPackage, AllDiscount)

using Discounts = Map<PlayerItemType, float>;  // by currency: the part of the price that is to be paid

// A discount on all items.
struct AllDiscountData {
  Discounts DiscountDict;
  List<int32_t> BlackList;  // items that keep their price
  DESCRIBE(AllDiscountData, DiscountDict, BlackList)
};

// An activity: what the servers put on offer for a time.
struct ActivityData : MySerializable {
  int32_t Id = 0;
  DateTime StartTime, EndTime;
  Text BannerName, WindowName, Data;
  int32_t ActivityTypeCode = 0;
  RECORD(ActivityData, MySerializable, Id, StartTime, EndTime, BannerName, WindowName, Data, ActivityTypeCode)

  // Reads Data, which is JSON, into the member below that belongs to the activity's type. It throws for a text that
  // doesn't fit.
  void Init();
  ::ActivityType ActivityType{};
  Map<int32_t, Discounts> DiscountData;  // by item
  List<int32_t> PackageData;             // ids of the packages that are for sale
  ::AllDiscountData AllDiscountData;

  bool IsRunning(DateTime now) const { return StartTime <= now && now <= EndTime; }
  // Whether it has a discount for this very item. Without one `discount` becomes 1.
  bool TryGetDiscount(int32_t id, PlayerItemType currency, float& discount) const;
};
struct ActivityGetResponse : ResponseData {
  List<Ref<ActivityData>> Activities = Empty;
  RECORD(ActivityGetResponse, ResponseData, Activities)

  void OnAfterDeserialize() override;  // calls Init of each; an activity that can't be read is logged and left out
};

// ---- pay orders

ENUM(PayType, test, alipay, weixin, iosiap, weixinApp, orvell)

struct PlayerCreateOrderRequest : PlayerRequestData {
  int32_t ProductId = 0;
  Text Channel;
  ::PayType PayType{};
  int32_t ServerId = 0;
  Text DeviceId, ExtData, Media;
  RECORD(PlayerCreateOrderRequest, PlayerRequestData, ProductId, Channel, PayType, ServerId, DeviceId, ExtData, Media)
};
struct PlayerCheckiOSIAPRequest : PlayerRequestData {
  int32_t ProductId = 0;
  Text OrderId, TransactionId = "", Receipt = "";
  int32_t RequstIndex = 0, RequstCount = 0;
  RECORD_BASE(PlayerCheckiOSIAPRequest, PlayerRequestData, ProductId, OrderId, TransactionId, Receipt, RequstIndex,
              RequstCount)
};
struct PlayerCheckiOSIAPStartRequest : PlayerCheckiOSIAPRequest {
  RECORD(PlayerCheckiOSIAPStartRequest, PlayerCheckiOSIAPRequest)
};
struct PlayerCheckiOSIAPEndRequest : PlayerCheckiOSIAPRequest {
  RECORD(PlayerCheckiOSIAPEndRequest, PlayerCheckiOSIAPRequest)
};
struct PayOrder : MySerializable {
  Text OrderId;
  ::PayType PayType{};
  Text Channel;
  Decimal Amount;
  Text Currency;
  int32_t PlayerId = 0, ProdectId = 0;
  OrderState State{};
  Text OtherData = "", NotifyUrl = "", IP, DeviceId, iOSTransactionId = "", Media;
  RECORD(PayOrder, MySerializable, OrderId, PayType, Channel, Amount, Currency, PlayerId, ProdectId, State, OtherData,
         NotifyUrl, IP, DeviceId, iOSTransactionId, Media)
};

// ---- gift codes

struct PlayerGiftMsg : MessageData {
  int32_t GiftId = 0;
  List<Ref<ChestRewardData>> CollectionList = Empty;
  RECORD(PlayerGiftMsg, MessageData, GiftId, CollectionList)
};
struct PlayerAwardProductRequest : PlayerRequestData {
  int32_t ProductId = 0;
  Text Channel;
  RECORD(PlayerAwardProductRequest, PlayerRequestData, ProductId, Channel)
};
struct PlayerGiftCodeRequest : PlayerRequestData {
  Text GiftCode;
  RECORD(PlayerGiftCodeRequest, PlayerRequestData, GiftCode)
};

// ---- ad rewards

struct PlayerAdOperationRequest : PlayerRequestData {
  AdPlacement Placement{};
  AdUserOperation AdOperation{};
  RECORD(PlayerAdOperationRequest, PlayerRequestData, Placement, AdOperation)
};
struct PlayerAdOperationResponse : ResponseData {
  List<Ref<ChestRewardData>> RewardList = Empty;
  RECORD(PlayerAdOperationResponse, ResponseData, RewardList)
};
struct PlayerUpdateAdRewardMsg : MessageData {
  Map<AdPlacement, Ref<AdRewardItem>> AdRewardDict;
  RECORD(PlayerUpdateAdRewardMsg, MessageData, AdRewardDict)
};
struct PlayerCheckAdRewardRequest : PlayerRequestData {
  List<AdPlacement> PlacementList = Empty;
  RECORD(PlayerCheckAdRewardRequest, PlayerRequestData, PlacementList)
};
// What the ads of one placement give the player.
struct AdRewardItem : MySerializable {
  AdRewardItemType Type{};
  int32_t Amount = 0;
  int32_t LimitTimes = 0;                            // how many ads count in a day
  Map<AdRewardItemType, int32_t> TimesDict = Empty;  // how many he has watched today
  bool Enable = false;                               // He can watch another one.
  bool Reward = false;                               // He has watched one, but hasn't got the reward yet.
  RECORD(AdRewardItem, MySerializable, Type, Amount, LimitTimes, TimesDict, Enable, Reward)

  float Cd = 0;  // not used so far, as the next one
  int64_t PreRecordTime = 0;
  void IncreaseTimes(AdRewardItemType type) { ++TimesDict[type]; }
  int32_t GetTimes(AdRewardItemType type) const { return TimesDict.Get(type); }
  int32_t GetTotalTimes() const;
  void ResetTimes() { TimesDict.clear(); }
};

struct ABTestConfig : RefCounted {
  AdPlacement Placement{};  // isn't compared
  bool Open = false;
  int32_t Limit = 0;
  float Cd = 0;
  bool operator==(const ABTestConfig& other) const {
    return Open == other.Open && Limit == other.Limit && Cd == other.Cd;
  }
};
struct PlayerInitAdAbTestRequest : PlayerRequestData {
  Map<AdPlacement, Text> ConfigDict = Empty;
  RECORD(PlayerInitAdAbTestRequest, PlayerRequestData, ConfigDict)
};

// ---- chests

struct PlayerOpenChestResponse : ResponseData {
  List<Ref<ChestRewardData>> RewardList = Empty;
  Map<int32_t, int32_t> CostDict = Empty;  // what the player has paid: amounts by item
  int32_t CostChest = 0;                   // the chest's id, if it was an item of his that is used up; else 0
  RECORD(PlayerOpenChestResponse, ResponseData, RewardList, CostDict, CostChest)
};
struct PlayerOpenKeyChestResponse : ResponseData {
  int32_t Key = 0;
  List<Ref<ChestRewardData>> RewardList = Empty;
  RECORD(PlayerOpenKeyChestResponse, ResponseData, Key, RewardList)
};
struct PlayerOpenChestRequest : PlayerRequestData {
  RECORD(PlayerOpenChestRequest, PlayerRequestData)
};
struct PlayerRewardChestRequest : PlayerRequestData {
  int32_t RewardChestId = 0, Chest = 0;
  RECORD(PlayerRewardChestRequest, PlayerRequestData, RewardChestId, Chest)
};
struct PlayerRewardChestMsg : MessageData {
  int32_t Chest = 0;  // how many chests the player gets
  RECORD(PlayerRewardChestMsg, MessageData, Chest)
};
struct DailyRewardChestRequest : RequestData {
  int32_t RewardChestId = 0;
  RECORD(DailyRewardChestRequest, RequestData, RewardChestId)
};
struct DailyRewardChestResponse : ResponseData {
  int32_t RewardChestId = 0, Chest = 0;
  RECORD(DailyRewardChestResponse, ResponseData, RewardChestId, Chest)
};
struct PlayerKeyPoolUpdateMsg : MessageData {
  float KeyPoolUpdateValue = 0;  // the keys in the pool at KeyPoolUpdateTime; it has gone on filling since
  int64_t KeyPoolUpdateTime = 0, KeyPoolLastBuyTime = 0;
  int32_t KeyPoolBuyTimes = 0;  // on the day of KeyPoolLastBuyTime
  RECORD(PlayerKeyPoolUpdateMsg, MessageData, KeyPoolUpdateValue, KeyPoolUpdateTime, KeyPoolLastBuyTime,
         KeyPoolBuyTimes)
};

// ---- promotion gifts

// These records tell for each kind of gift what is on offer to the player, or what he has bought; see
// promotion_gifts.h.
struct PromotionGiftDailyData : MySerializable {
  Map<int32_t, int64_t> Buys = Empty;  // by gift: when he has bought it last
  RECORD(PromotionGiftDailyData, MySerializable, Buys)
};
struct PromotionGiftLimitTimeData : MySerializable {
  Map<int32_t, int64_t> BuyTimes = Empty;   // by gift: when he has bought it last
  Map<int32_t, int32_t> BuyCounts = Empty;  // by gift: how many he has bought in the period of that time
  RECORD(PromotionGiftLimitTimeData, MySerializable, BuyTimes, BuyCounts)

  int32_t GetBuyCount(int32_t id) const { return BuyCounts.Get(id); }
  // `canBuyCount` becomes how many he can still buy in this period.
  bool CanBuy(const LimitTimePromotionGiftInfo& info, int64_t timeNow, int32_t& canBuyCount) const;
  bool CanBuy(const LimitTimePromotionGiftInfo& info, int64_t timeNow) const;
  void OnBuySuccess(const LimitTimePromotionGiftInfo& info, int64_t timeNow);
};
struct PromotionGiftNewHeroData : MySerializable {
  Map<int32_t, int64_t> Actives = Empty;  // by gift on offer: when it ends
  RECORD(PromotionGiftNewHeroData, MySerializable, Actives)

  bool CanBuy(int32_t id, int64_t timeNow) const { return timeNow < Actives.Get(id, timeNow); }
};
struct PromotionGiftNormalData : MySerializable {
  int32_t LastBuyId = 0;  // the gift that he has bought last
  int32_t GameCount = 0;  // not used so far
  int32_t CurrentId = 0;  // the gift on offer; 0 for none
  RECORD(PromotionGiftNormalData, MySerializable, LastBuyId, GameCount, CurrentId)
};
struct PromotionGiftOnceData : MySerializable {
  Map<int32_t, int64_t> Actives = Empty;  // by gift on offer: when it ends
  RECORD(PromotionGiftOnceData, MySerializable, Actives)

  bool CanBuy(int32_t id, int64_t timeNow) const { return timeNow < Actives.Get(id, timeNow); }
};
struct PlayerPromotionGiftNormalMsg : MessageData {
  Ref<PromotionGiftNormalData> Data;
  RECORD(PlayerPromotionGiftNormalMsg, MessageData, Data)
};
struct PlayerPromotionGiftDailyMsg : MessageData {
  Ref<PromotionGiftDailyData> Data;
  RECORD(PlayerPromotionGiftDailyMsg, MessageData, Data)
};
struct PlayerPromotionGiftNewHeroMsg : MessageData {
  Ref<PromotionGiftNewHeroData> Data;
  RECORD(PlayerPromotionGiftNewHeroMsg, MessageData, Data)
};
struct PlayerPromotionGiftOnceMsg : MessageData {
  Ref<PromotionGiftOnceData> Data;
  RECORD(PlayerPromotionGiftOnceMsg, MessageData, Data)
};
struct PlayerPromotionGiftLimitTimeMsg : MessageData {
  Ref<PromotionGiftLimitTimeData> Data;
  RECORD(PlayerPromotionGiftLimitTimeMsg, MessageData, Data)
};
struct DailyPromotionGiftListResponse : ResponseData {
  Map<int32_t, DateTime> ActiveIds;  // by daily gift: since when it is on offer
  RECORD(DailyPromotionGiftListResponse, ResponseData, ActiveIds)
};

// ---- daily products

// See daily_products.h. The keys of all these maps are the types of products.
struct PlayerDailyProductResponse : ResponseData {
  Map<Text, Map<int32_t, List<int32_t>>> DailyProduct;  // by slot: an item's id, and how many of it
  int64_t DailyProductRefreshTime = 0;                  // when the server draws anew
  Map<Text, Set<int32_t>> DailyProductSellState;        // slots that are sold out
  Map<Text, int64_t> LastManualRefreshTime;             // when the player has last paid for other products
  Map<Text, int32_t> ManualRefreshCount;                // how often he did so on that day
  RECORD(PlayerDailyProductResponse, ResponseData, DailyProduct, DailyProductRefreshTime, DailyProductSellState,
         LastManualRefreshTime, ManualRefreshCount)
};
struct PlayerFillDailyProductMsg : MessageData {
  Map<Text, Map<int32_t, List<int32_t>>> DailyProduct;
  RECORD(PlayerFillDailyProductMsg, MessageData, DailyProduct)
};
struct PlayerBuyDailyProductRequest : RequestData {
  int32_t Slot = 0;
  PlayerItemType Currency{};
  Text DailyProductType;
  int32_t CouponIndex = 0;
  RECORD(PlayerBuyDailyProductRequest, RequestData, Slot, Currency, DailyProductType, CouponIndex)
};

// ---- monthly cards

struct MonthlyRewardInfo : MySerializable {
  int32_t ProductId = 0;                        // the card's row of pay.csv
  int64_t ExpireTime = 0, LastReceiveTime = 0;  // when it ends, and when the player has collected last
  int32_t FirstRewardNum = 0;                   // rewards that wait besides those of the days since then
  RECORD(MonthlyRewardInfo, MySerializable, ProductId, ExpireTime, LastReceiveTime, FirstRewardNum)
};
struct MonthlyRewardInfoGetResponse : ResponseData {
  List<Ref<MonthlyRewardInfo>> MonthlyRewardInfos = Empty;
  RECORD(MonthlyRewardInfoGetResponse, ResponseData, MonthlyRewardInfos)
};
struct MonthlyRewardReceiveResponse : ResponseData {
  Ref<PlayerAwardItemMsg> AwardMsg;
  RECORD(MonthlyRewardReceiveResponse, ResponseData, AwardMsg)
};
struct PlayerMonthlyRewardInfoMsg : MessageData {
  List<Ref<::MonthlyRewardInfo>> MonthlyRewardInfo;
  RECORD(PlayerMonthlyRewardInfoMsg, MessageData, MonthlyRewardInfo)
};
