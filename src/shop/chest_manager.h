#pragma once
// What chests cost and by which rules the server fills them. A chest's id is also that of its item.

#include "core/table.h"

struct RewardRule;
struct RewardRuleConfig;

ENUM(ChestSubType, Normal, Voucher, NiuDan)

struct ChestInfo {
  int32_t Id = 0;
  bool AutoOpen = false, OpenByCost = false;
  Map<int32_t, int32_t> Cost;  // of one opening
  List<int32_t> RewardRules;
  int32_t RewardConfig = 0;  // a fixed reward besides
  Text Model;
  ChestSubType SubType{};
  List<int32_t> OpenCounts, ReturnRewardRules;
  DESCRIBE(ChestInfo, Id, AutoOpen, OpenByCost, Cost, RewardRules, RewardConfig, Model, SubType, OpenCounts,
           ReturnRewardRules)
  OPTIONAL_COLUMNS(Model, OpenCounts, ReturnRewardRules)
  COLUMN_NAMES(OpenCounts = open_count)

  Ptr<const RewardRule> PityRule() const;  // its only rule, if that guarantees exactly one pack
};

struct ChestManager {
  using Rates = Map<Text, float>;  // by the name of a pack or of an item; 1 is certain

  static void Init();
  static Ptr<const ChestInfo> GetChestInfo(int32_t id);
  static inline List<Ptr<const ChestInfo>> myVouchers;
  static bool PaysForCapsules(int32_t voucherId);  // rather than for a chest

  // Of each name the best chance that any one of the chest's rules gives it.
  static Rates CalcChestRewardRate(int32_t chestId);
  static void CalcRewardRuleRate(const RewardRule& rule, Rates& rates);
  static void CalcRewardRuleConfigRate(const RewardRuleConfig& rule, Rates& rates);
  static void CalcRewardConfigRate(int32_t config, Rates& rates);
};
