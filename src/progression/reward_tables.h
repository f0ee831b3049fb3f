#pragma once
// What rewards give: fixed ones, and the rules by which the servers draw those of chests.

#include "collection/collection_manager.h"
#include "core/random_utils.h"

using Reward = Map<int32_t, int32_t>;  // counts by collection id

struct RewardConfigManager {
  static void Init();
  static Ptr<const Reward> GetReward(int32_t id);
};

// An item in place of which the player gets what the rule `RewardRule` draws.
struct RandomRewardInfo : CollectionPartInfo {
  int32_t Id = 0, RewardRule = 0;
  DESCRIBE(RandomRewardInfo, Id, RewardRule)
};
struct RandomRewardManager {
  static void Init();
  static Ptr<const RandomRewardInfo> GetInfo(int32_t id);
};

// ---- packs: the items of which a rule gives one

struct RewardPack {
  Text Name;
  CollectionQuality PackQuality{};  // under which it is listed
  List<CollectionType> ColTypes;
  CollectionQuality Quality{};
  List<int32_t> IdList;  // the items themselves, in place of their types and quality
  int32_t MinCount = 1, MaxCount = 1, LimitLevel = 0;
  DESCRIBE(RewardPack, Name, PackQuality, ColTypes, Quality, IdList, MinCount, MaxCount, LimitLevel)
  OPTIONAL_COLUMNS(ColTypes, Quality, IdList)
  COLUMN_NAMES(ColTypes = collection_type, IdList = ids, MinCount = count_min, MaxCount = count_max)

  virtual ~RewardPack() = default;
  virtual bool FilterCollection(const CollectionInfo&) const { return true; }
};
struct RewardPackWeaponKit : RewardPack {
  bool Unique = false;
  bool FilterCollection(const CollectionInfo& info) const override;
};
struct RewardPackWeaponKitByWeapon : RewardPack {
  int32_t WeaponId = 0;
  bool FilterCollection(const CollectionInfo& info) const override;
};
struct RewardPackCoupon : RewardPack {
  int32_t DiscountValue = 0;
  CollectionType ColType{};
  bool FilterCollection(const CollectionInfo& info) const override;
};

// ---- rules

ENUM(RewardRuleType, Def, Config)

struct RewardRuleBase {
  int32_t Id = 0;
  float Percent = 0;  // its chance to give anything, 0 to 1
  RewardRuleType Type{};
  virtual ~RewardRuleBase() = default;
};
// A rule of the type Def gives an item of one of its packs.
struct RewardRule : RewardRuleBase {
  Map<Text, int32_t> Weights = Empty;  // by pack
  // By pack: with how many draws it comes at the latest. That holds until the player has drawn it MinTimesCount times.
  Map<Text, int32_t> MinTimes = Empty;
  Map<CollectionQuality, int32_t> QualityMinTimes = Empty;  // the same for the packs of a quality, without an end
  int32_t MinTimesCount = 0;
  bool LimitLevel = false;
  DESCRIBE(RewardRule, Id, Percent, Weights, MinTimes, QualityMinTimes, MinTimesCount, LimitLevel)
  OPTIONAL_COLUMNS(MinTimes, QualityMinTimes, MinTimesCount)

  int32_t MaxLimitLevel = 0;
  WeightRandomSelectorArray<Text> Selector;
};
// A rule of the type Config gives one of its fixed rewards.
struct RewardRuleConfig : RewardRuleBase {
  Map<int32_t, int32_t> ConfigDict;  // weights by the reward's id
  DESCRIBE(RewardRuleConfig, Id, Percent, ConfigDict)

  WeightRandomSelector Selector;
};

struct RewardRuleManager {
  static void Init();
  static Text GetPackName(CollectionType type, CollectionQuality quality);  // "WeaponKit_Gold"
  static Ptr<const RewardRuleBase> GetRewardRule(int32_t ruleId);
  static Ptr<const RewardPack> GetRewardPack(const Text& name);
  static Collections GetCollectionListByPackage(const Text& packName);  // FilterCollection isn't asked yet.

  static constexpr int32_t CouponDiscounts[] = {80, 100};
  static constexpr CollectionType CouponTypes[] = {CollectionType::Character, CollectionType::CharacterSkin,
                                                   CollectionType::None};
};
