#pragma once
// What chests cost, and by which rules the server fills them. A chest's id is also that of its item.

#include "core/table.h"

struct RewardRule;
struct RewardRuleConfig;

// A chest of the kind Voucher is paid for with vouchers, and viewers of a match can give it away. NiuDan is the machine
// that gives prizes for vouchers. The vouchers themselves are no chests, but items of the type ChestVoucher.
ENUM(ChestSubType, Normal, Voucher, NiuDan)

struct ChestInfo {
  int32_t Id = 0;
  bool AutoOpen = false;       // only for the real servers
  bool OpenByCost = false;     // It can be opened without owning it, by paying its cost.
  Map<int32_t, int32_t> Cost;  // by item: how many it costs to open it once
  List<int32_t> RewardRules;   // Each of these rules draws a reward by chance.
  int32_t RewardConfig = 0;    // the id of a reward that one always gets besides; 0 for none
  Text Model;                  // the path of the chest that opens on the screen; without it the rewards are only listed
  ChestSubType SubType{};
  List<int32_t> OpenCounts;         // how many the shop offers to open at once
  List<int32_t> ReturnRewardRules;  // not used so far
  DESCRIBE(ChestInfo, Id, AutoOpen, OpenByCost, Cost, RewardRules, RewardConfig, Model, SubType, OpenCounts,
           ReturnRewardRules)
  OPTIONAL_COLUMNS(Model, OpenCounts, ReturnRewardRules)
  COLUMN_NAMES(OpenCounts = open_count)

  // The rule that makes one of its prizes sure after so many draws. Null when the chest has no such prize, or several.
  Ptr<const RewardRule> PityRule() const;
};

struct ChestManager {
  using Rates = Map<Text, float>;  // chances by the name of a pack or of an item; 1 is certain

  static void Init();
  static Ptr<const ChestInfo> GetChestInfo(int32_t id);  // null for an unknown id
  static inline List<Ptr<const ChestInfo>> myVouchers;
  static bool PaysForCapsules(int32_t voucherId);  // true: for the machine; false: for a chest

  // The chances of all that can be in a chest. When several of its rules can give the same thing, the best chance
  // counts. The functions below add those of one rule or reward to `rates`.
  static Rates CalcChestRewardRate(int32_t chestId);
  static void CalcRewardRuleRate(const RewardRule& rule, Rates& rates);
  static void CalcRewardRuleConfigRate(const RewardRuleConfig& rule, Rates& rates);
  static void CalcRewardConfigRate(int32_t config, Rates& rates);
};
