#include "progression/reward_tables.h"

#include <map>

#include "collection/weapon_kit_manager.h"
#include "net/push.h"
#include "progression/records.h"
#include "shop/coupon_manager.h"

CONFIG_STEP(RewardConfigManager)
CONFIG_STEP(RandomRewardManager)
CONFIG_STEP(RewardRuleManager)

namespace {

struct RewardRow {
  ::Reward Reward;
  DESCRIBE(RewardRow, Reward)
};
Table<int32_t, RewardRow> sRewards;
Table<int32_t, RandomRewardInfo> sRandomRewards;
std::map<std::string, std::unique_ptr<RewardPack>> sPacks;
std::map<int32_t, std::unique_ptr<RewardRuleBase>> sRules;

// All values of an ENUM, in the order of their declaration.
template <class E>
std::vector<E> ValuesOf() {
  std::vector<E> values;
  for (auto& [name, value] : EnumNames::Of(EnumList(E())).Entries()) values.push_back(static_cast<E>(value));
  return values;
}

template <class T>
void AddOnce(auto& map, const auto& key, T value) {
  auto [entry, isNew] = map.emplace(key, std::make_unique<T>(std::move(value)));
  if (!isNew) throw AccessError(fmt::format("the reward rule or pack {} is there already", key));
}

// Adds the pack of all items of a type and quality, after `narrow` has set what else it asks.
template <class T>
void AddPack(const std::string& name, CollectionType type, CollectionQuality quality, auto narrow) {
  T pack;
  pack.Name = name;
  pack.ColTypes = {type};
  pack.PackQuality = pack.Quality = quality;
  narrow(pack);
  Guard([&] { AddOnce(sPacks, name, std::move(pack)); });  // A second pack of that name is logged and left out.
}

// Besides the packs of the table there are these, whose names the rules of rewards use: all items of a type and
// quality, and the same for unique and normal kits, the kits of a weapon, and coupons.
void AddMadePacks() {
  using Type = CollectionType;
  auto nameOf = RewardRuleManager::GetPackName;
  for (auto quality : ValuesOf<CollectionQuality>()) {
    for (auto type : ValuesOf<Type>()) {
      // The table may have a pack of its own for a type and quality.
      if (!sPacks.contains(nameOf(type, quality)))
        AddPack<RewardPack>(nameOf(type, quality), type, quality, [](auto&) {});
    }
    std::string kits = nameOf(Type::WeaponKit, quality) + "_";
    for (bool unique : {true, false})
      AddPack<RewardPackWeaponKit>(kits + (unique ? "unique" : "normal"), Type::WeaponKit, quality,
                                   [&](auto& pack) { pack.Unique = unique; });
    for (auto& [weapon, own] : WeaponKitManager::KitsByWeapon())
      AddPack<RewardPackWeaponKitByWeapon>(kits + std::to_string(weapon), Type::WeaponKit, quality,
                                           [id = weapon](auto& pack) { pack.WeaponId = id; });
  }
  for (auto type : RewardRuleManager::CouponTypes) {
    for (int32_t discount : RewardRuleManager::CouponDiscounts) {
      // All coupons are of the quality Blue.
      AddPack<RewardPackCoupon>(fmt::format("Coupon_{}_{}", NameOf(type), discount), Type::Coupon,
                                CollectionQuality::Blue, [&](auto& pack) {
                                  pack.DiscountValue = discount;
                                  pack.ColType = type;
                                });
    }
  }
}

template <class Selector, class K>
Selector SelectorOf(const Map<K, int32_t>& weighted) {
  List<K> items;
  List<int32_t> weights;
  for (auto& [item, weight] : weighted) {
    items.push_back(item);
    weights.push_back(weight);
  }
  return Selector(items, weights);
}

}  // namespace

void RewardConfigManager::Init() { sRewards.Load("AssetBundles/Config/reward_config.csv", "id"); }
Ptr<const Reward> RewardConfigManager::GetReward(int32_t id) {
  auto row = sRewards.Find(id);
  return row ? &row->Reward : nullptr;
}

void RandomRewardManager::Init() {
  sRandomRewards.Load("AssetBundles/Config/random_reward.csv", "id");
  for (auto& [id, info] : sRandomRewards) CollectionManager::Attach(id, info);
}
Ptr<const RandomRewardInfo> RandomRewardManager::GetInfo(int32_t id) { return sRandomRewards.Find(id); }

bool RewardPackWeaponKit::FilterCollection(const CollectionInfo& info) const {
  return info.CollectionType == CollectionType::WeaponKit && WeaponKitManager::GetInfo(info.Id)->Unique == Unique;
}
bool RewardPackWeaponKitByWeapon::FilterCollection(const CollectionInfo& info) const {
  return info.CollectionType == CollectionType::WeaponKit && WeaponKitManager::GetInfo(info.Id)->FitWeapon == WeaponId;
}
// The pack has the coupons with this discount that only count for products of the type ColType, or of any for None.
bool RewardPackCoupon::FilterCollection(const CollectionInfo& info) const {
  if (info.CollectionType != CollectionType::Coupon) return false;
  auto& coupon = *CouponManager::GetInfo(info.Id);
  auto fits = [&](int32_t id) {
    return ColType == CollectionType::None || CollectionManager::GetCollectionInfo(id)->CollectionType == ColType;
  };
  return coupon.DiscountValue == DiscountValue && !coupon.ProductIds.empty() &&
         std::ranges::all_of(coupon.ProductIds, fits);
}

void RewardRuleManager::Init() {
  sPacks.clear();
  sRules.clear();
  ReadRows<RewardPack>("AssetBundles/Config/reward_rule_pack.csv", [](RewardPack& pack, const CsvRow&) {
    // Only a pack that chooses among ColTypes has a quality of its own.
    if (pack.ColTypes.IsAbsent()) pack.Quality = CollectionQuality::White;
    AddOnce(sPacks, std::string(pack.Name), pack);
  });
  AddMadePacks();  // before the rules, which name packs of both kinds
  ReadRows<RewardRuleConfig>("AssetBundles/Config/reward_config_rule.csv", [](RewardRuleConfig& rule, const CsvRow&) {
    rule.Type = RewardRuleType::Config;  // The table has no column for it. Rules of the next one are of the type Def.
    rule.Selector = SelectorOf<WeightRandomSelector>(rule.ConfigDict);
    AddOnce(sRules, rule.Id, rule);
  });
  ReadRows<RewardRule>("AssetBundles/Config/reward_rule.csv", [](RewardRule& rule, const CsvRow&) {
    // The level that the player needs for all packs of the rule.
    if (rule.LimitLevel) {
      for (auto& [name, weight] : rule.Weights)
        rule.MaxLimitLevel = std::max(rule.MaxLimitLevel, GetRewardPack(name)->LimitLevel);
    }
    rule.Selector = SelectorOf<WeightRandomSelectorArray<Text>>(rule.Weights);
    AddOnce(sRules, rule.Id, rule);
  });
}

Text RewardRuleManager::GetPackName(CollectionType type, CollectionQuality quality) {
  return fmt::format("{}_{}", NameOf(type), NameOf(quality));
}
Ptr<const RewardRuleBase> RewardRuleManager::GetRewardRule(int32_t ruleId) {
  auto found = sRules.find(ruleId);
  return found == sRules.end() ? nullptr : found->second.get();
}
Ptr<const RewardPack> RewardRuleManager::GetRewardPack(const Text& name) {
  auto found = sPacks.find(name);
  return found == sPacks.end() ? nullptr : found->second.get();
}

Collections RewardRuleManager::GetCollectionListByPackage(const Text& packName) {
  auto& pack = *GetRewardPack(packName);
  Collections items = Empty;
  for (int32_t id : pack.IdList) items.push_back(&*CollectionManager::GetCollectionInfo(id));
  // Without a list of its own, the pack has all items of its types and quality.
  if (items.empty()) {
    for (auto type : pack.ColTypes)
      for (auto& item : CollectionManager::GetQualityTypedCollections(pack.Quality, type)) items.push_back(item);
  }
  return items;
}

// How often the player has drawn each pack of this rule.
static void MsgPlayerRewardTimesUpdate(Player& player, const PlayerRewardTimesUpdateMsg& msg) {
  player.SetRewardTimes(msg.RuleId, msg.TimeDict);
}
PLAYER_PUSH(PLAYER_REWARD_TIMES_UPDATE, MsgPlayerRewardTimesUpdate)

// How often the player has drawn by this rule without getting a certain pack or quality, by its name.
static void MsgPlayerRewardAtTimesUpdate(Player& player, const PlayerRewardTimesUpdateMsg& msg) {
  player.SetRewardAtTimes(msg.RuleId, msg.TimeDict);
}
PLAYER_PUSH(PLAYER_REWARD_AT_TIMES_UPDATE, MsgPlayerRewardAtTimesUpdate)
