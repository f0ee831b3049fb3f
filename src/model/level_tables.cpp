/*
 * Reads the tables of experience and properties per level and answers lookups in them: the level
 * for an amount of experience, the reverse, and properties at one level or blended between two.
 * Init fills three static maps, which the lookups then only read, so it has to run first. Level
 * tables are found by file name, put together from a fixed prefix and the caller's key; one that
 * isn't found is logged and the caller gets a fallback.
 */
#include "model/level_tables.h"

#include "core/config_steps.h"
#include "core/csv.h"
#include "core/enum_names.h"
#include "core/log.h"
#include "core/math_utils.h"
#include "core/numbers.h"
#include "core/resouce_utils.h"
#include "model/character_actions.h"
#include "model/formula.h"

CONFIG_STEP(NumericalManager)  // lets the start of the program call its Init

namespace {
constexpr int32_t kLowest = std::numeric_limits<int32_t>::min();
constexpr int32_t kHighest = std::numeric_limits<int32_t>::max();
constexpr std::string_view kFolder = "AssetBundles/Config/";

template <class Row>
struct LevelTable {
  NumericalManager::Levels levels{kHighest, kLowest};  // The first row that is read replaces both.
  Map<int32_t, Row> rows = Empty;

  // In a table of levels 1 to 10, level 12 gives 10 and level -3 gives 1. The result is sure to be
  // a key of `rows` only if the levels in between have no gaps.
  int32_t Near(int32_t level) const { return MathUtils::Clamp(levels.min, levels.max, level); }
};
template <class Row>
using LevelTables = Map<Text, LevelTable<Row>>;

LevelTables<int32_t> sExp;
LevelTables<PropMap> sProps;
Map<int32_t, int32_t> sWeaponExp;

// Fights hang on these numbers: what can't be read ends the loading instead of leaving a gap.
template <class Row, class F>
LevelTables<Row> LoadTables(std::string_view list, F&& readRow) {
  LevelTables<Row> tables = Empty;
  for (auto& name : ResouceUtils::LoadLines(std::string(kFolder).append(list))) {
    // The key is the listed file name with its extension, just as FindTable composes it. A name
    // listed twice starts afresh.
    auto& table = tables[name] = {};
    for (auto& cells : CsvUtils::OpenCSVList(std::string(kFolder).append(name))) {
      if (!cells.Has("level")) continue;
      int32_t level = cells.At<int32_t>("level");
      table.rows.Add(level, readRow(cells));
      table.levels = {std::min(table.levels.min, level), std::max(table.levels.max, level)};
    }
    // Without a row, `levels` would still have its minimum above its maximum, and Near would have
    // no range to clamp to.
    if (table.rows.empty()) throw CsvError("no levels in " + name);
  }
  return tables;
}
PropMap ReadProps(const CsvRow& cells) {
  PropMap props = Empty;
  for (auto column : cells.FilledColumns()) {
    if (column == "level") continue;
    auto type = ValueOf<PropType>(column);
    // The next line dereferences `type`, so it relies on Fail not returning.
    if (!type) cells.Fail(column, "is no property");
    props[*type] = cells.At<int32_t>(column);
  }
  return props;
}

// Finds the table of the file `form` + `key` + ".csv". If there is none, it logs the `problem` and returns null.
template <class Row>
const LevelTable<Row>* FindTable(const LevelTables<Row>& tables, std::string_view form, std::string_view key,
                                 std::string_view problem) {
  std::string name = std::string(form).append(key).append(".csv");
  auto* table = tables.Find(name);
  if (!table) LogUtils::Error("{}{}", problem, name);
  return table;
}
const LevelTable<int32_t>* ExpTable(std::string_view key) {
  return FindTable(sExp, "level_exp", key, "Level exp Cfg file not exist: ");
}
const LevelTable<PropMap>* PropTable(std::string_view key,
                                     std::string_view problem = "Level Prop Cfg file not exist: ") {
  return FindTable(sProps, "level_prop", key, problem);
}
}  // namespace

// LoadTables builds a whole new map before the assignment, so if it throws, the map that was there
// stays as it was.
void NumericalManager::Init() {
  sExp = LoadTables<int32_t>("level_exp_list.txt", [](auto& cells) { return cells.template At<int32_t>("exp"); });
  sProps = LoadTables<PropMap>("level_prop_list.txt", ReadProps);
  sWeaponExp.clear();
  for (auto& [level, cells] : CsvUtils::OpenCSV<int32_t>("AssetBundles/Config/weapon_exp.csv", "level"))
    sWeaponExp[level] = cells.At<int32_t>("exp");
}

NumericalManager::LevelByExp NumericalManager::CalcLevelByExp(int32_t exp, std::string_view cfgKey) {
  auto* table = ExpTable(cfgKey);
  if (!table) return {1, kHighest};  // No next level can be reached.
  // Finds the first level whose start lies above `exp`; the one before it is reached. With starts
  // 0, 100 and 250 for levels 1 to 3, 120 gives level 2 with 130 to go. This needs starts that
  // rise with the level. Less than the first start still counts as the lowest level. The
  // subtraction is done in 64 bits because a negative `exp` could overflow 32.
  for (int32_t next = table->levels.min + 1; next <= table->levels.max; ++next)
    if (int32_t start = table->rows.at(next); exp < start) return {next - 1, ClampTo<int32_t>(int64_t{start} - exp)};
  return {table->levels.max, kHighest};
}
int32_t NumericalManager::GetLevelExp(int32_t level, std::string_view cfgKey) {
  auto* table = ExpTable(cfgKey);
  // A level above the table costs more than can be earned, while one below it counts as reached
  // with any amount.
  if (!table || level > table->levels.max) return kHighest;
  return level < table->levels.min ? kLowest : table->rows.at(level);
}
NumericalManager::Levels NumericalManager::GetMinMaxLevel(std::string_view cfgKey) {
  auto* table = ExpTable(cfgKey);
  return table ? table->levels : Levels();
}
// The result points into sProps, so it must not be kept across another Init. `cfgKey` follows
// "level_prop" directly and has to bring its own underscore, which CalcPercentProp adds itself.
Ptr<const PropMap> NumericalManager::GetLevelProp(int32_t level, std::string_view cfgKey) {
  auto* table = PropTable(cfgKey);
  return table ? &table->rows.at(table->Near(level)) : nullptr;
}
void NumericalManager::CalcPercentProp(std::string_view cfgKey, int32_t minLv, int32_t maxLv, float percent,
                                       PropMap& levelProp) {
  auto* table = PropTable(fmt::format("_{}", cfgKey));
  if (!table) return;
  // Cleared only once a table is found; otherwise the caller's map keeps its contents.
  levelProp.clear();
  // Levels outside of the table count as its first or last one.
  auto [low, high] = std::minmax({table->Near(minLv), table->Near(maxLv)});
  // The braced list makes std::minmax return copies. Given the two results of Near as plain
  // arguments, it would return references to temporaries that are already gone.
  auto& to = table->rows.at(high);
  // `percent` is a fraction: 0.25 between 100 and 200 gives 125, and 1.5 counts as 1.
  float part = MathUtils::Clamp(0.f, 1.f, percent);
  // The lower row decides which properties come out, and the higher row must have each of them.
  // One that only the higher row has is left out.
  for (auto& [key, value] : table->rows.at(low)) {
    float from = static_cast<float>(value);
    levelProp[key] = ClampTo<int32_t>(from + static_cast<float>(to.at(key) - value) * part);
  }
}
PropMap NumericalManager::PropsOfAddition(const AdditionPropActionEntity& addition, float percent) {
  PropMap props = Empty;
  CalcPercentProp(addition.LevelType, addition.MinLevel, addition.MaxLevel, percent, props);
  if (addition.PropDict.IsAbsent()) return props;

  // Where the table has a BuffDamageScale, that of the action makes the attack stronger.
  auto* attack = props.Find(PropType::AttackScale);
  // The table's BuffDamageScale merely switches this on; the factor comes from the action.
  if (attack && props.contains(PropType::BuffDamageScale))
    *attack = ClampTo<int32_t>(static_cast<float>(*attack) *
                               Formula::GetFloatProp(addition.PropDict, PropType::BuffDamageScale));
  // The action's own health bonus replaces the table's, but only while the addition grows.
  bool grows = addition.Speed > 0 && addition.StartPercent <= addition.TargetPercent;
  if (auto* hp = addition.PropDict.Find(PropType::HPAdditionScale); hp && grows) props[PropType::HPAdditionScale] = *hp;
  return props;
}
NumericalManager::Levels NumericalManager::GetMinMaxPropLevel(std::string_view cfgKey) {
  auto* table = PropTable(fmt::format("_{}", cfgKey), "Level prop Cfg file not exist: ");
  return table ? table->levels : Levels();
}
// Looks for the exact level, without clamping; a level that has no row gets the second argument.
int32_t NumericalManager::GetWeaponUpgradeExp(int32_t level) { return sWeaponExp.Get(level, 9999999); }
