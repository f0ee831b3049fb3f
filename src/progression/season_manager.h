#pragma once
// The table of seasons, each with the prices and levels of its battle pass. A season's id is its place in the table.

#include "core/table.h"

struct SeasonInfo {
  int32_t Id = 0;
  Text Name, Icon;
  DateTime StartTime;                                                               // until that of the next one
  int32_t PassPrice = 320, PassLevelPrice = 1160, PassLevel = 20, LevelPrice = 80;  // in diamonds
  int32_t LevelExp = 130, LevelSplit = 70, MaxLevel = 160;
  DESCRIBE(SeasonInfo, Name, Icon, StartTime, PassPrice, PassLevelPrice, PassLevel, LevelPrice, LevelExp, LevelSplit,
           MaxLevel)
};

struct SeasonManager {
  static void Init();
  static Ptr<const SeasonInfo> GetSeasonInfo(int32_t id);
  // 0 for a season that isn't there. Behind the highest level, each million of experience counts as one more.
  static int32_t GetBattleLevel(int32_t battleExp, int32_t season);
  static int32_t GetMaxBattleExp(const SeasonInfo& season);
};
