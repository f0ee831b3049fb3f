#pragma once
// The settings of each type of event. An event's row in celebration.csv has them as JSON in its "info" cell, and
// CelebrationInfo::Config hands them out. A reward id names a row of the fixed rewards (progression/reward_tables.h);
// an item id names an item of the collection.

#include "core/containers.h"
#include "core/date_time.h"
#include "core/describe.h"
#include "core/ref.h"
#include "protocol/enums.h"

enum class ShareType : int32_t;

// ---- what only the servers act on

// Rewards that a chest may give besides its own content: drawn by rules, or the same each time.
struct ChestAdditionRewardRuleInfo {
  int32_t ChestIndex = 0;        // the chest's item id
  List<int32_t> RuleList;        // reward rules, of which each is drawn
  Map<int32_t, int32_t> DayMax;  // by item id: how many a player can get in a day; without an entry any number
  DESCRIBE(ChestAdditionRewardRuleInfo, ChestIndex, RuleList, DayMax)
};
struct ChestAdditionRewardInfo {
  int32_t ChestIndex = 0;  // the chest's item id
  int32_t Reward = 0;      // reward id
  DESCRIBE(ChestAdditionRewardInfo, ChestIndex, Reward)
};
// Matches give so many times the keys or the experience.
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
  int32_t CharacterId = 0;  // the hero who is cheaper
  DESCRIBE(ZHSDiscountConfig, CharacterId)
};

// ---- day by day, and tasks

// The player's state in such an event stands in his record under this key, not under that of the event's id.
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
  List<int32_t> RewardIds;  // one for each day of the event
  List<Text> Words;         // for each day a title and two lines, separated by "，"
  bool Repeats = false;     // After the last day the first one comes again. Otherwise there is nothing more.
  DESCRIBE(EverydayRewardConfig, RewardIds, Words, Repeats)
};
struct ReturnCallbackConfig {
  List<int32_t> RewardIds;  // one for each friend who comes back
  DESCRIBE(ReturnCallbackConfig, RewardIds)
};
struct TaskRewardConfig {
  List<int32_t> TaskIds;    // class ids of the tasks
  bool AlwaysShow = false;  // The event is also listed when the player has none of these tasks to do.
  DESCRIBE(TaskRewardConfig, TaskIds, AlwaysShow)
};

// ---- paying and buying

// A step that the player reaches by paying. It has a reward, a wheel that he can spin, or both.
struct ChargeRewardItem {
  int32_t ChargeAmount = 0;  // what he must have paid during the event
  int32_t RewardId = 0;      // 0: none
  List<int32_t> RewardIds;   // the prizes on the wheel; empty without one
  DESCRIBE(ChargeRewardItem, ChargeAmount, RewardId, RewardIds)
};
struct ChargeRewardConfig {
  List<ChargeRewardItem> Rewards;
  DESCRIBE(ChargeRewardConfig, Rewards)

  // How often each wheel can be spun: once for each of its prizes. All wheels have equally many.
  int32_t TotalRoundCount() const { return Rewards.empty() ? 0 : Rewards[0].RewardIds.Count(); }
  int32_t LastChargeAmount() const { return Rewards.empty() ? 0 : Rewards.back().ChargeAmount; }
  void Check() const;  // Logs wheels with different numbers of prizes.
};
// The player buys the fund once, and gets a reward with each of these levels.
struct GrowthFundConfig : CelebrationWithKey {
  PlayerItemType Currency{};
  int32_t Amount = 0;       // its price
  List<int32_t> Levels;     // player levels
  List<int32_t> RewardIds;  // one for each of the levels
  DESCRIBE_DERIVED(GrowthFundConfig, CelebrationWithKey, Currency, Amount, Levels, RewardIds)
};
// The lucky cat's gold for each day.
struct MonthlyCardRewardConfig {
  int32_t Money0 = 0;      // what every player gets
  int32_t Money1 = 0;      // only for the real servers
  float ExtraPercent = 0;  // only for the real servers
  Text ShopPanelCat_Go;    // what the cat wears in the shop
  Text ShowLobbyGo;        // what it wears in the lobby
  DESCRIBE(MonthlyCardRewardConfig, Money0, Money1, ExtraPercent, ShopPanelCat_Go, ShowLobbyGo)
};
struct BuyPackageConfig {
  List<int32_t> PackageIds;
  DESCRIBE(BuyPackageConfig, PackageIds)
};
struct CollectionDiscountConfig {
  List<int32_t> CollectionIds;  // items that are cheaper
  DESCRIBE(CollectionDiscountConfig, CollectionIds)
};
struct SellProductInfo {
  int32_t CollectionId = 0;
  DESCRIBE(SellProductInfo, CollectionId)
};
struct SellConfig {
  Text Csv;  // the table of the products, which the "info" cell names in place of JSON
  List<SellProductInfo> SellProductList;
  void Init();  // Loads that table.
};
// The capsule machine: a chest that is opened for vouchers.
struct NiuDanConfig {
  int32_t ChestId = 0;     // the chest's item id
  Text ShopSubPanel;       // template of its page in the shop, in NewUI/Celebration/
  List<Text> GoldPacks;    // packs with the best prizes; the first item of the first one is shown in large
  List<Text> PurplePacks;  // packs with the second best prizes, each with one item
  DESCRIBE(NiuDanConfig, ChestId, ShopSubPanel, GoldPacks, PurplePacks)
};

// ---- exchanges, friends and links

// The player trades some items for another.
struct ItemExchangeInfo {
  Map<int32_t, int32_t> SourceItems;  // what he needs: amounts by item id
  int32_t TargetId = 0, TargetAmount = 0;
  int32_t MaxTimes = 0;         // how often he can do it
  int32_t PreCondition = 0;     // event id of an exchange that he must have done before; 0: none
  bool DontRemoveItem = false;  // He only has to own the items, and keeps them.
  DESCRIBE(ItemExchangeInfo, SourceItems, TargetId, TargetAmount, MaxTimes, PreCondition, DontRemoveItem)
};
struct ItemExchangeListInfo {
  List<int32_t> Ids;  // event ids of the exchanges on its page
  DESCRIBE(ItemExchangeListInfo, Ids)
};
struct ShareRewardItem {
  ShareType type{};   // what the player has to share
  int32_t count = 0;  // how often, within a day
  int32_t rewardId = 0;
  Text desc;
  DESCRIBE(ShareRewardItem, type, count, rewardId, desc)
};
struct ShareRewardConfig {
  List<ShareRewardItem> Rewards;
  DESCRIBE(ShareRewardConfig, Rewards)
};
struct KaiHeiItem {
  int32_t GameCount = 0;  // matches that the player must have played in a team
  int32_t RewardId = 0;
  Text Desc;
  DESCRIBE(KaiHeiItem, GameCount, RewardId, Desc)
};
struct KaiHeiConfig {
  List<KaiHeiItem> Rewards;
  DESCRIBE(KaiHeiConfig, Rewards)
};
struct ValentinesDayConfig {
  int32_t MaxRewardCount = 0;  // rewards that a player can get during the event
  DESCRIBE(ValentinesDayConfig, MaxRewardCount)
};
struct DirectLinkConfig {
  bool ShowForReview = false;  // It is also listed on the server on which the stores review the app.
  Text Link;                   // address of a web page
  DESCRIBE(DirectLinkConfig, ShowForReview, Link)
};

// ---- games of luck

// Cards that lie face down, each with a reward.
struct FanPaiConfig {
  int32_t CostId = 0, CostCount = 0;  // item that turns a card, and how many of it
  int32_t RefreshMoney = 0;           // gold for shuffling before all cards are turned
  List<int32_t> RuleIds;              // reward ids, one for each card
  int32_t FinalRewardId = 0;          // comes with the last card
  DESCRIBE(FanPaiConfig, CostId, CostCount, RefreshMoney, RuleIds, FinalRewardId)
};
// A marker runs around a ring of cells. Each throw of a die moves it, and gives the reward of the cell that it reaches.
struct RollDiceConfig {
  int32_t DiceId = 0;     // the die's item id
  List<int32_t> Rewards;  // reward ids, one for each cell
  DESCRIBE(RollDiceConfig, DiceId, Rewards)
};
struct SpysiesConfigRewardItem {
  int32_t RewardId = 0;
  int32_t Rate = 0;   // weight with which it is drawn
  int32_t Count = 0;  // how often a player can win it; 0: any number of times
  DESCRIBE(SpysiesConfigRewardItem, RewardId, Rate, Count)
};
// The lucky draw: a pointer that stops on one of the cells.
struct SpysiesConfig {
  int32_t CoinId = 0;                     // item that pays for a draw
  Map<int32_t, int32_t> Counts;           // only for the real servers
  List<SpysiesConfigRewardItem> Rewards;  // one for each cell
  DESCRIBE(SpysiesConfig, CoinId, Counts, Rewards)
};

// ---- festivals

// All players hand in tickets together. At each of these counts everybody can claim some items.
struct CarnivalRewardConfig {
  int32_t TicketCount = 0, CollectionId = 0, Amount = 0;
  DESCRIBE(CarnivalRewardConfig, TicketCount, CollectionId, Amount)
};
struct CarnivalConfig {
  static constexpr int32_t kTicketId = 532;  // the ticket's item id
  int32_t TargetTicketCount = 0;             // tickets that fill the bar
  int32_t TicketRewardId = 0;                // not used so far
  DateTime TicketEndTime;                    // the last moment to hand in tickets
  DateTime CarnivalStartTime;                // From then on players can play the heroes of their carnival cards.
  List<CarnivalRewardConfig> Rewards = Empty;
  DESCRIBE(CarnivalConfig, TargetTicketCount, TicketRewardId, TicketEndTime, CarnivalStartTime, Rewards)
};
// Decorations that the player hangs up in the lobby give points of cheer ("FenWei"), which open rewards.
struct ChristmasFenWeiReward {
  int32_t NeedFenWei = 0, RewardId = 0;
  DESCRIBE(ChristmasFenWeiReward, NeedFenWei, RewardId)
};
struct ChristmasConfig {
  Map<int32_t, int32_t> Item2FenWei;  // by item id: the points that a decoration gives
  List<ChristmasFenWeiReward> FenWeiRewards;
  DESCRIBE(ChristmasConfig, Item2FenWei, FenWeiRewards)
};
// When it is over, everybody gets the reward of the band in which his points lie, both ends included.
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

// Factions fight for the hexagons of a map by throwing snowballs at them: see snow_ball.h.
struct SnowBallConfig {
  int32_t SnowBallId = 0;  // the snowball's item id
  Text SnowBallPanel;      // name of the window with the map
  int32_t FactionCount = 0;
  List<int32_t> Homes;               // the factions' first hexagons: x and y of faction 0, x and y of faction 1, …
  int32_t OneBallRewardRuleId = 0;   // reward rule that is drawn for each ball thrown
  List<List<int32_t>> FinalRewards;  // each is first rank, last rank (-1: all after it) and reward id; ranks from 0
  int32_t WinFactionRewardId = 0;    // for every player of the winning faction
  DESCRIBE(SnowBallConfig, SnowBallId, SnowBallPanel, FactionCount, Homes, OneBallRewardRuleId, FinalRewards,
           WinFactionRewardId)

  void Check() const;                            // Logs homes that don't fit the number of factions.
  int32_t GetFinalRewardId(int32_t rank) const;  // reward id for that rank, 0 being the best; 0 if there is none
  static Text GetName(int32_t x, int32_t y);     // name of a hexagon, such as "B3"

  // Odd rows lie half a cell further to the right. So the two neighbours in the row above, and those in the row below,
  // lie at x and x - 1 for an even row, and at x and x + 1 for an odd one.
  struct HexagonRule {
    static constexpr int32_t NeighborX0[2] = {-1, 0}, NeighborX1[2] = {0, 1};
    static auto& GetNeightborX(int32_t y) { return y & 1 ? NeighborX1 : NeighborX0; }
    static float Y2XDelta(int32_t y) { return static_cast<float>(y % 2) * 0.5f; }
  };
};

// One side of the card duel: see year_monster.h.
struct YearMonsterCharConfig {
  int32_t Id = 0;
  int32_t Rate = 0;  // weight with which this monster is drawn as the opponent
  int32_t Hp = 0;
  int32_t RewardId = 0;  // for beating it
  bool Rare = false;
  int32_t ActionCount = 0;  // cards that it can play in a round
  int32_t CardCount = 0;    // cards in its hand
  List<int32_t> CardPool;   // ids of the cards from which its hand is drawn
  DESCRIBE(YearMonsterCharConfig, Id, Rate, Hp, RewardId, Rare, ActionCount, CardCount, CardPool)
};
struct YearMonsterConfig {
  YearMonsterCharConfig Me;
  List<YearMonsterCharConfig> Monsters;
  DESCRIBE(YearMonsterConfig, Me, Monsters)

  Ptr<const YearMonsterCharConfig> GetCharCfg(int32_t id) const;  // 0 is the player; null for an unknown id
};
