#include "shop/chest_manager.h"

#include "progression/reward_tables.h"

CONFIG_STEP(ChestManager)

static Table<int32_t, ChestInfo> sChests;

void ChestManager::Init() {
  sChests.Load("AssetBundles/Config/chest.csv", "id");
  myVouchers.clear();
  for (auto& [id, chest] : sChests)
    if (chest.SubType == ChestSubType::Voucher) myVouchers.push_back(&chest);
}

Ptr<const ChestInfo> ChestManager::GetChestInfo(int32_t id) { return sChests.Find(id); }

bool ChestManager::PaysForCapsules(int32_t voucherId) {
  for (auto& [id, chest] : sChests)
    if (chest.SubType == ChestSubType::NiuDan && chest.Cost.contains(voucherId)) return true;
  return false;
}

Ptr<const RewardRule> ChestInfo::PityRule() const {
  if (RewardRules.size() != 1) return nullptr;
  auto* rule = dynamic_cast<const RewardRule*>(RewardRuleManager::GetRewardRule(RewardRules[0]).get());
  bool hasOneSurePrize = rule && rule->MinTimes.size() == 1;
  return hasOneSurePrize ? rule : nullptr;
}

// ---- chances

template <class K>
static int64_t Total(const Map<K, int32_t>& weights) {
  int64_t total = 0;
  for (auto& [key, weight] : weights) total += weight;
  return total;
}

// Notes the chances of things that are drawn by their weights. `total` is the sum of all weights, and `percent` the
// chance that there is a draw at all, from 0 to 1. A better chance that is noted already stays.
static void AddRates(const Map<Text, int32_t>& weights, int64_t total, float percent, ChestManager::Rates& rates) {
  if (total <= 0) return;
  for (auto& [name, weight] : weights) {
    float chance = percent * static_cast<float>(weight) / static_cast<float>(total);
    rates[name] = std::max(rates.Get(name), std::min(chance, 1.f));
  }
}

// The keys of the names of all items in a fixed reward.
static List<Text> NamesIn(int32_t config) {
  List<Text> names;
  if (auto reward = RewardConfigManager::GetReward(config)) {
    for (auto& [id, count] : *reward)
      if (auto info = CollectionManager::GetCollectionInfo(id)) names.push_back(info->Name);
  }
  return names;
}

void ChestManager::CalcRewardRuleRate(const RewardRule& rule, Rates& rates) {
  AddRates(rule.Weights, Total(rule.Weights), rule.Percent, rates);
}

void ChestManager::CalcRewardRuleConfigRate(const RewardRuleConfig& rule, Rates& rates) {
  Map<Text, int32_t> weights;
  for (auto& [config, weight] : rule.ConfigDict) {
    auto names = NamesIn(config);
    if (!names.empty()) weights[names[0]] += weight;  // A reward is listed under the name of its first item.
  }
  // The total includes rewards that aren't listed, as they have no known item: they can be drawn all the same.
  AddRates(weights, Total(rule.ConfigDict), rule.Percent, rates);
}

void ChestManager::CalcRewardConfigRate(int32_t config, Rates& rates) {
  for (auto& name : NamesIn(config)) rates[name] = 1;
}

ChestManager::Rates ChestManager::CalcChestRewardRate(int32_t chestId) {
  auto& chest = *GetChestInfo(chestId);
  Rates rates;
  for (int32_t id : chest.RewardRules) {
    auto* rule = RewardRuleManager::GetRewardRule(id).get();
    // A rule draws one of several packs of items, or one of several fixed rewards.
    if (auto* packRule = dynamic_cast<const RewardRule*>(rule)) CalcRewardRuleRate(*packRule, rates);
    if (auto* fixedRule = dynamic_cast<const RewardRuleConfig*>(rule)) CalcRewardRuleConfigRate(*fixedRule, rates);
  }
  if (chest.RewardConfig >= 1) CalcRewardConfigRate(chest.RewardConfig, rates);
  return rates;
}
