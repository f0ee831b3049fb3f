/*
 * Loads the table of value types and the table of each weapon's values, and turns stored whole
 * numbers into text. GetText takes the form of a number from the row of its type. The values of a
 * weapon go into a map without zeros, so a type missing there means 0 or an empty cell.
 */
#include "collection/view_props.h"

#include "core/config_steps.h"
#include "model/formula.h"

CONFIG_STEP(ViewPropCfgManager)
CONFIG_STEP(ViewPropsManager)

static Table<ViewPropType, ViewPropCfgInfo> sTypes;
static Table<int32_t, ViewPropsInfo> sValues;

void ViewPropCfgManager::Init() {
  sTypes.Load("AssetBundles/Config/view_prop_cfg.csv", "prop_type");
  // Both lists outlive a load, so without this a second Init would add each type again.
  PropTypeList.clear();
  AttackPropTypes.clear();
  for (auto& [type, info] : sTypes) {
    PropTypeList.push_back(type);
    if (info.IsAttack) AttackPropTypes.push_back(type);
  }
}

Ptr<const ViewPropCfgInfo> ViewPropCfgManager::GetInfo(ViewPropType propType) { return sTypes.Find(propType); }

Text ViewPropCfgManager::GetPercentText(int32_t val) { return Format("{0:#0.##}%", Formula::Int2Float(val) * 100); }

Text ViewPropCfgManager::GetText(ViewPropType propType, int32_t val) {
  auto info = GetInfo(propType);
  if (!info) return ToText(val);
  // With Percent or Float, 10000 stands for 100% or 1.
  if (info->Percent) return GetPercentText(val);
  if (!info->Float) return ToText(val) + info->Unit;
  float number = Formula::Int2Float(val);
  // A small number has a third decimal, or little would be left of it.
  std::string_view decimals = std::abs(number) >= 0.1f ? "#0.##" : "#0.###";
  // For example, 120 becomes 0.012, which two decimals would cut to 0.01.
  return ToText(number, decimals) + info->Unit;
}

void ViewPropsManager::Init() {
  // The table has a column for each type of value.
  sValues.Load("AssetBundles/Config/view_props.csv", "id", [](ViewPropsInfo& info, const CsvRow& cells) {
    for (auto column : cells.FilledColumns()) {
      if (column == "id" || column == "memo") continue;
      auto value = cells.At<int32_t>(column);
      // This comes before the check of the name, so a column with an unknown name fails only where
      // it holds something other than 0.
      if (value == 0) continue;
      auto type = ValueOf<ViewPropType>(column);
      if (!type) cells.Fail(column, "is no ViewPropType");
      info.PropDict[*type] = value;
    }
  });
}

Ptr<const ViewPropsInfo> ViewPropsManager::GetInfo(int32_t classId) { return sValues.Find(classId); }
