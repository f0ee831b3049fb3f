#pragma once
// The settings of each kind of event, as the JSON of its row's "info" cell gives them.

#include "core/containers.h"
#include "core/date_time.h"
#include "core/describe.h"
#include "core/ref.h"
#include "protocol/enums.h"

enum class ShareType : int32_t;

// ---- what only the servers act on

struct ChestAdditionRewardRuleInfo {
  int32_t ChestIndex = 0;
  List<int32_t> RuleList;
  Map<int32_t, int32_t> DayMax;
  DESCRIBE(ChestAdditionRewardRuleInfo, ChestIndex, RuleList, DayMax)
};
struct ChestAdditionRewardInfo {
  int32_t ChestIndex = 0, Reward = 0;
  DESCRIBE(ChestAdditionRewardInfo, ChestIndex, Reward)
};
struct MultipleKeyConfig {
  int32_t Multiple = 0;
  ::KeyReason KeyReason{};
  DESCRIBE(MultipleKeyConfig, Multiple, KeyReason)
};
struct MultipleExpConfig {
  int32_t Multiple = 0;
  DESCRIBE(MultipleExpConfig, Multiple)
};
struct ZHSDiscountConfig {
  int32_t CharacterId = 0;
  DESCRIBE(ZHSDiscountConfig, CharacterId)
};

// ---- day by day, and tasks

// Of an event whose state is kept under a key of its own.
struct CelebrationWithKey {
  Text Key;
  DESCRIBE(CelebrationWithKey, Key)
};
struct SignInRewardConfig {
  List<int32_t> RewardIds;
  DESCRIBE(SignInRewardConfig, RewardIds)
};
struct SignInOldRewardConfig : CelebrationWithKey {
  List<int32_t> RewardIds;
  DESCRIBE_DERIVED(SignInOldRewardConfig, CelebrationWithKey, RewardIds)
};
struct EverydayRewardConfig {
  List<int32_t> RewardIds;
  List<Text> Words;      // of each day a title and two lines, with "，" between them
  bool Repeats = false;  // its first day follows its last one
  DESCRIBE(EverydayRewardConfig, RewardIds, Words, Repeats)
};
struct ReturnCallbackConfig {
  List<int32_t> RewardIds;  // one for each friend who comes back
  DESCRIBE(ReturnCallbackConfig, RewardIds)
};
struct TaskRewardConfig {
  List<int32_t> TaskIds;  // of classes
  bool AlwaysShow = false;
  DESCRIBE(TaskRewardConfig, TaskIds, AlwaysShow)
};

// ---- paying and buying

struct ChargeRewardItem {
  int32_t ChargeAmount = 0, RewardId = 0;  // a step may have no reward but its wheel
  List<int32_t> RewardIds;                 // on its wheel
  DESCRIBE(ChargeRewardItem, ChargeAmount, RewardId, RewardIds)
};
struct ChargeRewardConfig {
  List<ChargeRewardItem> Rewards;
  DESCRIBE(ChargeRewardConfig, Rewards)

  int32_t TotalRoundCount() const { return Rewards.empty() ? 0 : Rewards[0].RewardIds.Count(); }
  int32_t LastChargeAmount() const { return Rewards.empty() ? 0 : Rewards.back().ChargeAmount; }
  void Check() const;
};
struct GrowthFundConfig : CelebrationWithKey {
  PlayerItemType Currency{};
  int32_t Amount = 0;
  List<int32_t> Levels, RewardIds;
  DESCRIBE_DERIVED(GrowthFundConfig, CelebrationWithKey, Currency, Amount, Levels, RewardIds)
};
struct MonthlyCardRewardConfig {
  int32_t Money0 = 0, Money1 = 0;
  float ExtraPercent = 0;
  Text ShopPanelCat_Go, ShowLobbyGo;  // what the lucky cat wears in the shop and in the lobby
  DESCRIBE(MonthlyCardRewardConfig, Money0, Money1, ExtraPercent, ShopPanelCat_Go, ShowLobbyGo)
};
struct BuyPackageConfig {
  List<int32_t> PackageIds;
  DESCRIBE(BuyPackageConfig, PackageIds)
};
struct CollectionDiscountConfig {
  List<int32_t> CollectionIds;
  DESCRIBE(CollectionDiscountConfig, CollectionIds)
};
struct SellProductInfo {
  int32_t CollectionId = 0;
  DESCRIBE(SellProductInfo, CollectionId)
};
struct SellConfig {
  Text Csv;  // the cell names a table
  List<SellProductInfo> SellProductList;
  void Init();
};
struct NiuDanConfig {
  int32_t ChestId = 0;
  Text ShopSubPanel;
  List<Text> GoldPacks, PurplePacks;
  DESCRIBE(NiuDanConfig, ChestId, ShopSubPanel, GoldPacks, PurplePacks)
};

// ---- exchanges, friends and links

struct ItemExchangeInfo {
  Map<int32_t, int32_t> SourceItems;
  int32_t TargetId = 0, TargetAmount = 0, MaxTimes = 0;
  int32_t PreCondition = 0;  // another exchange that comes first
  bool DontRemoveItem = false;
  DESCRIBE(ItemExchangeInfo, SourceItems, TargetId, TargetAmount, MaxTimes, PreCondition, DontRemoveItem)
};
struct ItemExchangeListInfo {
  List<int32_t> Ids;
  DESCRIBE(ItemExchangeListInfo, Ids)
};
struct ShareRewardItem {
  ShareType type{};
  int32_t count = 0, rewardId = 0;
  Text desc;
  DESCRIBE(ShareRewardItem, type, count, rewardId, desc)
};
struct ShareRewardConfig {
  List<ShareRewardItem> Rewards;
  DESCRIBE(ShareRewardConfig, Rewards)
};
struct KaiHeiItem {
  int32_t GameCount = 0, RewardId = 0;
  Text Desc;
  DESCRIBE(KaiHeiItem, GameCount, RewardId, Desc)
};
struct KaiHeiConfig {
  List<KaiHeiItem> Rewards;
  DESCRIBE(KaiHeiConfig, Rewards)
};
struct ValentinesDayConfig {
  int32_t MaxRewardCount = 0;
  DESCRIBE(ValentinesDayConfig, MaxRewardCount)
};
struct DirectLinkConfig {
  bool ShowForReview = false;
  Text Link;
  DESCRIBE(DirectLinkConfig, ShowForReview, Link)
};

// ---- games of luck

struct FanPaiConfig {
  int32_t CostId = 0, CostCount = 0, RefreshMoney = 0;
  List<int32_t> RuleIds;  // one a card
  int32_t FinalRewardId = 0;
  DESCRIBE(FanPaiConfig, CostId, CostCount, RefreshMoney, RuleIds, FinalRewardId)
};
struct RollDiceConfig {
  int32_t DiceId = 0;
  List<int32_t> Rewards;  // one a cell
  DESCRIBE(RollDiceConfig, DiceId, Rewards)
};
struct SpysiesConfigRewardItem {
  int32_t RewardId = 0, Rate = 0;
  int32_t Count = 0;  // how often it can be won; 0: without end
  DESCRIBE(SpysiesConfigRewardItem, RewardId, Rate, Count)
};
struct SpysiesConfig {
  int32_t CoinId = 0;
  Map<int32_t, int32_t> Counts;
  List<SpysiesConfigRewardItem> Rewards;
  DESCRIBE(SpysiesConfig, CoinId, Counts, Rewards)
};

// ---- festivals

struct CarnivalRewardConfig {
  int32_t TicketCount = 0, CollectionId = 0, Amount = 0;
  DESCRIBE(CarnivalRewardConfig, TicketCount, CollectionId, Amount)
};
struct CarnivalConfig {
  static constexpr int32_t kTicketId = 532;
  int32_t TargetTicketCount = 0, TicketRewardId = 0;
  DateTime TicketEndTime, CarnivalStartTime;
  List<CarnivalRewardConfig> Rewards = Empty;
  DESCRIBE(CarnivalConfig, TargetTicketCount, TicketRewardId, TicketEndTime, CarnivalStartTime, Rewards)
};
struct ChristmasFenWeiReward {
  int32_t NeedFenWei = 0, RewardId = 0;
  DESCRIBE(ChristmasFenWeiReward, NeedFenWei, RewardId)
};
struct ChristmasConfig {
  Map<int32_t, int32_t> Item2FenWei;  // the points of cheer that each decoration gives
  List<ChristmasFenWeiReward> FenWeiRewards;
  DESCRIBE(ChristmasConfig, Item2FenWei, FenWeiRewards)
};
struct ChristmasEndReward {
  int32_t FenWeiMin = 0, FenWeiMax = 0, RewardId = 0;
  DESCRIBE(ChristmasEndReward, FenWeiMin, FenWeiMax, RewardId)
};
struct ChristmasEndConfig {
  Map<int32_t, int32_t> Item2FenWei;
  List<ChristmasEndReward> Rewards;
  DESCRIBE(ChristmasEndConfig, Item2FenWei, Rewards)
};

// ---- the snowball battle and the card duel

struct SnowBallConfig {
  int32_t SnowBallId = 0;
  Text SnowBallPanel;  // the window with its map
  int32_t FactionCount = 0;
  List<int32_t> Homes;  // x and y of each faction's
  int32_t OneBallRewardRuleId = 0;
  List<List<int32_t>> FinalRewards;  // from rank, to rank (-1: all the others), reward
  int32_t WinFactionRewardId = 0;
  DESCRIBE(SnowBallConfig, SnowBallId, SnowBallPanel, FactionCount, Homes, OneBallRewardRuleId, FinalRewards,
           WinFactionRewardId)

  void Check() const;
  int32_t GetFinalRewardId(int32_t rank) const;  // 0 when there is none
  static Text GetName(int32_t x, int32_t y);     // "B3"

  // Odd rows lie half a cell to the right.
  struct HexagonRule {
    static constexpr int32_t NeighborX0[2] = {-1, 0}, NeighborX1[2] = {0, 1};
    static auto& GetNeightborX(int32_t y) { return y & 1 ? NeighborX1 : NeighborX0; }
    static float Y2XDelta(int32_t y) { return static_cast<float>(y % 2) * 0.5f; }
  };
};

struct YearMonsterCharConfig {
  int32_t Id = 0, Rate = 0, Hp = 0, RewardId = 0;
  bool Rare = false;
  int32_t ActionCount = 0, CardCount = 0;
  List<int32_t> CardPool;
  DESCRIBE(YearMonsterCharConfig, Id, Rate, Hp, RewardId, Rare, ActionCount, CardCount, CardPool)
};
struct YearMonsterConfig {
  YearMonsterCharConfig Me;
  List<YearMonsterCharConfig> Monsters;
  DESCRIBE(YearMonsterConfig, Me, Monsters)

  Ptr<const YearMonsterCharConfig> GetCharCfg(int32_t id) const;  // 0 is the player
};
