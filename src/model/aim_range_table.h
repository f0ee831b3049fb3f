#pragma once
// The reach of aimed skills.

#include "core/table.h"
#include "model/prop_type.h"

struct ControlPropInfo {
  int32_t Radius = 0, MinRange = 0, MaxRange = 0;            // fixed point
  List<PropType> RadiusScale, MinRangeScale, MaxRangeScale;  // the properties that scale each
  DESCRIBE(ControlPropInfo, Radius, MinRange, MaxRange, RadiusScale, MinRangeScale, MaxRangeScale)
  OPTIONAL_COLUMNS(RadiusScale, MinRangeScale, MaxRangeScale)
};

struct ControlPropManager {
  static void Init();
  static Ptr<const ControlPropInfo> GetControlProp(int32_t skillId);  // none for skills without a row
};
