#include "social/accusation_manager.h"

static constexpr auto kTournament = "_comp";
static Map<Text, Map<CreditScoreRuleType, CreditScoreRule>> sRules;

// With the postfix of tournaments, a value comes from the column of that name, or from the usual one if there is none.
static CreditScoreRule ReadRule(const CsvRow& row, const std::string& postfix) {
  auto read = [&]<class T>(const std::string& column, T& value) {
    value = row.At<T>(row.Has(column + postfix) ? column + postfix : column);
  };
  CreditScoreRule rule;
  read("type", rule.Type);
  read("accuse_count", rule.AccuseCount);
  read("accuse_type", rule.AccuseType);
  read("comp_val", rule.CompareVal);
  read("base_cost", rule.BaseCost);
  read("accused_cost", rule.AccusedCost);
  read("warn_val", rule.WarnVal);
  // The only cell that may be empty: most rules hold in all matches.
  bool excludesGames = row.Has("exclude_game") || row.Has("exclude_game" + postfix);
  if (excludesGames) read("exclude_game", rule.ExcludeGame);
  read("only_same_faction", rule.OnlySameFaction);
  read("min_level", rule.MinLevel);
  return rule;
}

CONFIG_STEP(AccusationManager)
void AccusationManager::Init() {
  MakeKnownToScripts(ValueTypeOf<CreditScoreRule>::value);  // No Table does it here.
  sRules.clear();
  for (auto& row : CsvUtils::OpenCSVList(myConfigCsvFile)) {
    // Each row has a rule for usual matches, and one for tournaments in the columns with that postfix.
    for (auto* postfix : {"", kTournament}) {
      // A rule that can't be read is logged and left out.
      CsvUtils::GuardRow(row, [&] {
        auto rule = ReadRule(row, postfix);
        sRules[postfix].Add(rule.Type, rule);
      });
    }
  }
}

Text AccusationManager::GetPostfix(GameListType e) { return e == GameListType::Competition ? kTournament : ""; }

Ptr<const CreditScoreRule> AccusationManager::GetRule(const Text& postfix, CreditScoreRuleType type) {
  return sRules[postfix].Find(type);
}

Ptr<const CreditScoreRule> AccusationManager::RuleFor(int32_t level, GameListType list, int32_t gameClassId,
                                                      CreditScoreRuleType type) {
  auto rule = GetRule(GetPostfix(list), type);
  bool holds = rule && (list == GameListType::Ranking || list == GameListType::Competition) &&
               level >= rule->MinLevel && !rule->ExcludeGame.contains(gameClassId);
  return holds ? rule : nullptr;
}
