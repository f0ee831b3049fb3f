#pragma once
// The table of seasons, each with the prices and levels of its battle pass. A season's id is its place in the table.

#include "core/callback.h"
#include "core/table.h"

struct Player;
struct PlayerSeasonUpdateResponse;

struct SeasonInfo {
  int32_t Id = 0;
  Text Name, Icon;
  DateTime StartTime;             // The season ends when the next one starts.
  int32_t PassPrice = 320;        // diamonds for the battle pass
  int32_t PassLevelPrice = 1160;  // diamonds for the pass together with its first levels
  int32_t PassLevel = 20;         // how many levels come with that
  int32_t LevelPrice = 80;        // diamonds for one level
  int32_t LevelExp = 130;         // experience that one level needs
  int32_t LevelSplit = 70;        // the last level on the first page of the track
  int32_t MaxLevel = 160;
  DESCRIBE(SeasonInfo, Name, Icon, PassPrice, PassLevelPrice, PassLevel, LevelPrice, LevelExp, LevelSplit, MaxLevel)
};

struct SeasonManager {
  static void Init();
  static Ptr<const SeasonInfo> GetSeasonInfo(int32_t id);
  static const SeasonInfo& GetPlayerSeason();  // The season of the player's record, which may have ended already.
  static Ptr<const SeasonInfo> SeasonAfterPlayers();  // null for the last one of the table
  static bool IsPlayerSeasonOver();
  // The season that runs at `date`, looking from `startId` on. The last season of the table has no end.
  static const SeasonInfo& CalcSeason(DateTime date, int32_t startId);

  // The levels of the battle pass. Above the highest level each million of experience counts as one more. For an
  // unknown season the functions give 0, and GetBattleExpPerLvel a million.
  static int32_t GetMaxBattleExp(const SeasonInfo& season);
  static int32_t GetBattleLevel(int32_t battleExp, int32_t season);
  static int32_t GetCurrentBattleLevelExp(int32_t battleExp, int32_t season);  // experience since the level began
  static int32_t GetCurrentBattleLevelExp(int32_t battleExp, const SeasonInfo& info);
  static int32_t GetBattleExpPerLvel(int32_t battleExp, int32_t season);  // experience that this level needs in all
  static float GetCurrentBattleLevelExpPercent(int32_t battleExp, int32_t season);
  static int32_t GetAddBattleExp(int32_t addLevel, int32_t season);
  static int32_t GetSeasonPassLevelExp(int32_t season);  // experience that comes with the dearer pass
  // Whether the track goes on for all levels of the dearer pass. Otherwise the player would pay for some in vain.
  static bool HasRoomForPassLevels(const Player& player);
};

// Asks the server to move the player into the season that has begun. `callback` is always called: `rep` is null if
// nothing has changed, and `preRank` and `preScore` are what the player had before.
struct OperPlayerUpdateSeason {
  using Done =
      Callback<void(const Ref<PlayerSeasonUpdateResponse>& rep, int32_t errCode, int32_t preRank, int32_t preScore)>;
  static void DoOperation(Done callback);
};
