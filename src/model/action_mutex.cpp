#include "model/action_mutex.h"

#include "core/config_steps.h"
#include "core/csv.h"
#include "core/enum_names.h"
#include "core/to_number.h"

CONFIG_STEP(StateMutexManager)  // lets the start of the program call its Init

namespace {
// Rules by the type of the running action, then by that of the new one.
template <class Type>
using Rules = Map<Type, Map<Type, ActionBehaviour>>;

Rules<MyActionType> sRules;
Rules<MySubActionType> sSubRules;

// Each column is for one type of new actions. Its heading is the type's name or number.
template <class Type>
Type NewType(const CsvRow& cells, std::string_view column) {
  if (auto type = ValueOf<Type>(column)) return *type;
  auto number = ToNumber<int32_t>(column);
  if (!number) cells.Fail(column, "is no type");
  return static_cast<Type>(*number);
}

// Reads a table into the rules. Its cells replace earlier ones, except for empty cells.
template <class Type>
void Load(std::string_view path, Rules<Type>& rules) {
  for (auto& [from, cells] : CsvUtils::OpenCSV<Type>(path, "from")) {
    auto& row = rules[from];
    for (auto column : cells.FilledColumns()) {
      if (column == "from") continue;
      // A cell that can't be read is logged and left out.
      CsvUtils::GuardRow(cells,
                         [&] { row[NewType<Type>(cells, column)] = cells.template At<ActionBehaviour>(column); });
    }
  }
}

template <class Type>
ActionBehaviour Find(const Rules<Type>& rules, Type current, Type target) {
  auto* row = rules.Find(current);
  auto* rule = row ? row->Find(target) : nullptr;
  return rule ? *rule : ActionBehaviour::Paral;  // Without a rule both actions run side by side.
}
}  // namespace

void StateMutexManager::Init() {
  sRules.clear();
  sSubRules.clear();
  for (auto name :
       {"state_mutex", "state_mutex_weapon", "state_mutex_accessory", "state_mutex_bubble", "state_mutex_fireball"})
    Load(fmt::format("AssetBundles/Config/{}.csv", name), sRules);
  Load("AssetBundles/Config/sub_state_mutex.csv", sSubRules);
}
ActionBehaviour StateMutexManager::GetBehaviour(MyActionType curType, MyActionType targetType) {
  return Find(sRules, curType, targetType);
}
ActionBehaviour StateMutexManager::GetBehaviour(MySubActionType curType, MySubActionType targetType) {
  return Find(sSubRules, curType, targetType);
}
