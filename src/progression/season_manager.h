#pragma once
// The table of seasons, each with the prices and levels of its battle pass. A season's id is its place in the table.

#include "core/callback.h"
#include "core/table.h"

struct PlayerSeasonUpdateResponse;

struct SeasonInfo {
  int32_t Id = 0;
  Text Name, Icon;
  DateTime StartTime;                                                               // until that of the next one
  int32_t PassPrice = 320, PassLevelPrice = 1160, PassLevel = 20, LevelPrice = 80;  // in diamonds
  int32_t LevelExp = 130, LevelSplit = 70, MaxLevel = 160;
  DESCRIBE(SeasonInfo, Name, Icon, PassPrice, PassLevelPrice, PassLevel, LevelPrice, LevelExp, LevelSplit, MaxLevel)
};

struct SeasonManager {
  static void Init();
  static Ptr<const SeasonInfo> GetSeasonInfo(int32_t id);
  static const SeasonInfo& GetPlayerSeason();                           // the one that the player is in
  static const SeasonInfo& CalcSeason(DateTime date, int32_t startId);  // the last one has no end

  // The levels of the battle pass. Behind the highest one, each million of experience counts as one more. A season that
  // isn't there gives 0, and needs that million.
  static int32_t GetMaxBattleExp(const SeasonInfo& season);
  static int32_t GetBattleLevel(int32_t battleExp, int32_t season);
  static int32_t GetCurrentBattleLevelExp(int32_t battleExp, int32_t season);  // within its level
  static int32_t GetCurrentBattleLevelExp(int32_t battleExp, const SeasonInfo& info);
  static int32_t GetBattleExpPerLvel(int32_t battleExp, int32_t season);  // what that level needs in full
  static float GetCurrentBattleLevelExpPercent(int32_t battleExp, int32_t season);
  static int32_t GetAddBattleExp(int32_t addLevel, int32_t season);
  static int32_t GetSeasonPassLevelExp(int32_t season);  // that comes with the dearer pass
};

// Moves the player into a season that has begun. Always calls back; without a reply when nothing has changed.
struct OperPlayerUpdateSeason {
  using Done =
      Callback<void(const Ref<PlayerSeasonUpdateResponse>& rep, int32_t errCode, int32_t preRank, int32_t preScore)>;
  static void DoOperation(Done callback);
};
