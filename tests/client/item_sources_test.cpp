// Where items come from in the sample content: there is a way to each of them, and what events want comes by playing.

#include <gtest/gtest.h>

#include <set>

#include "account/player_level_manager.h"
#include "client/register_records.h"
#include "collection/drawing_manager.h"
#include "collection/item_tables.h"
#include "core/config_steps.h"
#include "events/celebration_manager.h"
#include "events/snow_ball.h"
#include "progression/battle_pass.h"
#include "progression/player_rank_manager.h"
#include "progression/rank_rewards.h"
#include "progression/reward_tables.h"
#include "progression/task_manager.h"
#include "shop/chest_manager.h"
#include "shop/shop_manager.h"
#include "support/content.h"

namespace {

constexpr int32_t kHighestId = 100'000;

// The items that a player can get, and with each of them what it brings: a chest has its prizes, a box its choices.
class Reach {
 public:
  bool Has(int32_t item) const { return myItems.contains(item); }

  // What comes without a purchase. What the servers give for a match is counted in currencies.
  void AddAllByPlaying() {
    for (auto& [id, task] : TaskManager::GetAllTasks()) AddAll(task.Reward);
    for (auto& [id, drawing] : DrawingManager::All()) Add(drawing.ProductId);
    for (int32_t rank = 1; rank <= PlayerRankManager::MaxRank; ++rank) {
      for (bool isFirstTime : {true, false})
        if (auto prize = RankReward::Of(rank, isFirstTime).reward) AddAll(*prize);
    }
    constexpr int32_t kHighestLevel = 100;
    for (int32_t level = 1; level <= kHighestLevel; ++level) AddAll(PlayerLevelManager::GetLevelAward(level));
    AddTracksOfThePass(/*isPaid=*/false);
    for (auto& area : SnowBallManager::myList) AddReward(area.rewardId);
    for (auto& [id, event] : CelebrationManager::GetAll()) {
      bool isForBuyers = event->Type == CelebrationType::ChargeReward || event->Type == CelebrationType::GrowthFund;
      if (!isForBuyers && event->InfoText.starts_with("{")) AddFromEvent("", Json::Parse(event->InfoText));
    }
  }

  void AddAllThatIsSold() {
    for (int32_t id = 1; id < kHighestId; ++id) {
      auto item = CollectionManager::GetCollectionInfo(id);
      auto chest = ChestManager::GetChestInfo(id);
      if (item && (item->CanBuy || (chest && chest->OpenByCost))) Add(id);
    }
    AddTracksOfThePass(/*isPaid=*/true);
    for (auto& [id, product] : ShopManager::ProductDict) AddReward(product.RewardId);
  }

 private:
  void Add(int32_t item) {
    if (!myItems.insert(item).second) return;
    if (auto chest = ChestManager::GetChestInfo(item)) {
      for (int32_t rule : chest->RewardRules) AddPrizes(rule);
      AddReward(chest->RewardConfig);
    }
    if (auto box = SelectableItemManager::GetInfo(item)) {
      AddAll(box->SelectDict);
      for (int32_t rule : box->RuleList) AddPrizes(rule);
    }
    if (auto bag = RandomRewardManager::GetInfo(item)) AddPrizes(bag->RewardRule);
  }
  void AddAll(const Reward& items) {
    for (auto& [item, count] : items) Add(item);
  }
  void AddReward(int32_t rewardId) {
    if (auto reward = RewardConfigManager::GetReward(rewardId)) AddAll(*reward);
  }
  void AddPrizes(int32_t ruleId) {
    auto rule = dynamic_cast<const RewardRule*>(RewardRuleManager::GetRewardRule(ruleId).get());
    if (!rule) return;
    for (auto& [pack, weight] : rule->Weights)
      for (auto& item : RewardRuleManager::GetCollectionListByPackage(pack)) Add(item->Id);
  }
  void AddTracksOfThePass(bool isPaid) {
    for (int32_t season = 1; BattleRewardManager::GetMaxLevel(season) > 0; ++season) {
      for (auto& slot : BattleRewardManager::GetRewards(season))
        if (slot->IsAddition == isPaid) AddAll(slot->Reward);
    }
  }
  // All kinds of events name their rewards and items by such members. Some of the numbers are places or counts. These
  // are low, and so stand for the rewards of ranks at most, which every player gets.
  void AddFromEvent(std::string_view name, const Json& value) {
    if (value.IsObject()) {
      for (auto& [memberName, member] : value.AsObject()) AddFromEvent(memberName, member);
    } else if (value.IsArray()) {
      for (auto& one : value.AsArray()) AddFromEvent(name, one);
    } else if (value.IsInteger()) {
      auto id = static_cast<int32_t>(value.AsInteger());
      if (name == "TargetId" || name == "CollectionId") Add(id);
      if (name.find("eward") != name.npos || name == "RuleIds") AddReward(id);
    }
  }

  std::set<int32_t> myItems;
};

struct ItemSources : testing::Test {
  ItemSources() {
    RegisterAllRecords();
    ConfigSteps::Run();
  }
  ProjectContent content;
};

}  // namespace

TEST_F(ItemSources, ThereIsAWayToEachItem) {
  // What everybody has from the start, or gets by a rule of the servers.
  const std::set<CollectionType> everybodys = {CollectionType::PlayerItem, CollectionType::PlayerIcon,
                                               CollectionType::Drawing};
  constexpr int32_t kFirstHero = 100;
  constexpr int32_t kRose = 34004;  // for a match with a friend
  Reach reach;
  reach.AddAllByPlaying();
  reach.AddAllThatIsSold();
  int count = 0;
  for (int32_t id = 1; id < kHighestId; ++id) {
    auto item = CollectionManager::GetCollectionInfo(id);
    if (!item || everybodys.contains(item->CollectionType) || id == kFirstHero || id == kRose) continue;
    EXPECT_TRUE(reach.Has(id)) << id << ": no task, event, chest, shop or pass brings it";
    ++count;
  }
  EXPECT_GT(count, 50);
}

// What the events' games, trades and tasks want comes by playing. The shop and the market only fill gaps.
TEST_F(ItemSources, NoEventIsForThoseAloneWhoPay) {
  std::set<int32_t> wanted;
  auto want = [&](const Reward& counts) {
    for (auto& [id, count] : counts) wanted.insert(id);
  };
  for (auto& [id, task] : TaskManager::GetAllTasks()) {
    if (task.ContentType != "CollectItem") continue;
    auto params = JsonUtils::FromJson<Map<Text, List<int32_t>>>(task.EventParams);
    for (int32_t item : params.at("Items")) wanted.insert(item);
  }
  for (auto& [id, event] : CelebrationManager::GetAll()) {
    if (auto trade = event->FindConfig<ItemExchangeInfo>()) want(trade->SourceItems);
    if (auto decorations = event->FindConfig<ChristmasConfig>()) want(decorations->Item2FenWei);
    if (auto battle = event->FindConfig<SnowBallConfig>()) wanted.insert(battle->SnowBallId);
    if (auto walk = event->FindConfig<RollDiceConfig>()) wanted.insert(walk->DiceId);
    if (auto draw = event->FindConfig<SpysiesConfig>()) wanted.insert(draw->CoinId);
    if (auto cards = event->FindConfig<FanPaiConfig>()) wanted.insert(cards->CostId);
  }
  EXPECT_GT(wanted.size(), 8u);

  Reach reach;
  reach.AddAllByPlaying();
  for (int32_t item : wanted) EXPECT_TRUE(reach.Has(item)) << item;
}
