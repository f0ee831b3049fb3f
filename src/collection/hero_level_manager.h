#pragma once
#include "core/table.h"
#include "model/prop_type.h"

struct HeroLevelInfo {
  int32_t ClassId = 0, Level = 0;
  int32_t Exp = 0;  // with which the level begins
  Map<PropType, int32_t> Props;
  List<int32_t> SkillIds;
  Map<PropType, int32_t> SkillProps;
  DESCRIBE(HeroLevelInfo, ClassId, Level, Exp, Props, SkillIds, SkillProps)
};

// The levels of characters, up to HERO_MAX_LEVEL.
struct HeroLevelManager {
  static void Init();
  static Ptr<const HeroLevelInfo> GetInfo(int32_t classId, int32_t level);
  static int32_t CalcLevel(int32_t classId, int32_t exp);
  static int32_t GetLevelExp(int32_t classId, int32_t level);  // out of reach for a level that isn't there
  static int32_t GetMaxExp(int32_t classId);
};
