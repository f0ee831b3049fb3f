#pragma once
// The tables of levels: what experience each needs, what properties each gives, and how weapons grow.

#include "core/ref.h"
#include "model/prop_dict.h"

struct AdditionPropActionEntity;

struct NumericalManager {
  static void Init();

  // The tables of a match go by the key in its settings. A missing one is logged; levels are then 1 or 0.
  struct LevelByExp {
    int32_t level;
    int32_t nextLevelExp;  // what is missing to the next level; the largest number at the last one
    DESCRIBE(LevelByExp, level, nextLevelExp)
  };
  static LevelByExp CalcLevelByExp(int32_t exp, std::string_view cfgKey);
  // What the level needs; the smallest number for one below the table, and the largest for one above it.
  static int32_t GetLevelExp(int32_t level, std::string_view cfgKey);
  struct Levels {
    int32_t min = 0, max = 0;
    DESCRIBE(Levels, min, max)
  };
  static Levels GetMinMaxLevel(std::string_view cfgKey);
  // Of the nearest level that the table has; none without a table.
  static Ptr<const PropMap> GetLevelProp(int32_t level, std::string_view cfgKey);

  // Additions that grow have tables of their own, whose keys begin with "_"; here they are given without it.
  // Fills in what lies between two levels: the properties of the lower one when `percent` is 0, of the higher one when
  // it is 1. Without a table nothing changes.
  static void CalcPercentProp(std::string_view cfgKey, int32_t minLv, int32_t maxLv, float percent, PropMap& levelProp);
  // What such an addition gives when it has grown to `percent`, 0..1.
  static PropMap PropsOfAddition(const AdditionPropActionEntity& addition, float percent);
  static Levels GetMinMaxPropLevel(std::string_view cfgKey);

  static int32_t GetWeaponUpgradeExp(int32_t level);  // to the next level; out of reach at the last one
};
