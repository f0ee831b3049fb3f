#pragma once
// What costs a player credit score. Tournaments have rules of their own: the columns that end in "_comp".

#include "social/records.h"

struct CreditScoreRule {
  CreditScoreRuleType Type{};
  int32_t AccuseCount = 0;
  AccusationReason AccuseType{};
  int32_t CompareVal = 0, BaseCost = 0, AccusedCost = 0;
  int32_t WarnVal = 0;       // for the type NoOperate: seconds without a command after which the player is warned
  Set<int32_t> ExcludeGame;  // class ids of the matches in which it doesn't hold
  bool OnlySameFaction = false;
  int32_t MinLevel = 0;
  DESCRIBE(CreditScoreRule, Type, AccuseCount, AccuseType, CompareVal, BaseCost, AccusedCost, WarnVal, ExcludeGame,
           OnlySameFaction, MinLevel)
};

struct AccusationManager {
  static constexpr std::string_view myConfigCsvFile = "AssetBundles/Config/credit_score_rule.csv";
  static void Init();
  static Text GetPostfix(GameListType e);
  static Ptr<const CreditScoreRule> GetRule(const Text& postfix, CreditScoreRuleType type);  // null without a row
  // The rule that holds for a player of that level in such a match; null if none does, as in matches among friends.
  static Ptr<const CreditScoreRule> RuleFor(int32_t level, GameListType list, int32_t gameClassId,
                                            CreditScoreRuleType type);
};
