#include "model/aim_range_table.h"

#include "core/config_steps.h"

CONFIG_STEP(ControlPropManager)  // lets the start of the program call its Init

static Table<int32_t, ControlPropInfo> sControlProps;

void ControlPropManager::Init() { sControlProps.Load("AssetBundles/Config/control_prop.csv", "id"); }
Ptr<const ControlPropInfo> ControlPropManager::GetControlProp(int32_t skillId) {
  return std::as_const(sControlProps).Find(skillId);
}
