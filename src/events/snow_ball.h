#pragma once
// The snowball battle: factions fight for the hexagons of a map, each from its home outwards.

#include "events/event_configs.h"
#include "events/records.h"

struct SBAInfo {
  int32_t x = 0, y = 0, rewardId = 0;  // what it yields each day
  DESCRIBE(SBAInfo, x, y, rewardId)
};

struct SnowBallManager {
  static constexpr std::string_view FilePath = "AssetBundles/Config/snow_ball.csv",
                                    RulePath = "AssetBundles/Config/snow_ball_rule.txt";
  static void Init();
  static Ptr<const SBAInfo> Get(int32_t x, int32_t y);
  static inline List<SBAInfo> myList;
  static inline Text myRule;
};

using SBAreas = List<Ref<SBArea>>;
using SBGrid = List<SBAreas>;  // by x, then y; none where the map has a hole

struct Celebration_SnowBall {
  static void InitAreas(SBGrid& areas, SBAreas& homeAreas, const SnowBallConfig& cfg);
  static bool CheckXY(const SBGrid& areas, int32_t x, int32_t y);
  static Ref<SBArea> GetArea(const SBGrid& areas, int32_t x, int32_t y);
  static SBAreas AllAreas(const SBGrid& areas);  // in the order in which they travel
  static void CheckAddNeighbor(const SBGrid& areas, SBArea& area, int32_t x, int32_t y);
  static int32_t CanThrow(const SBArea& area, const SBArea& homeArea, int64_t now);  // an error code, 0 for yes
  // Whether it touches the home, or an area that is joined to it by areas which that faction occupies.
  static bool IsLinked(const SBArea& area, const SBArea& homeArea, int64_t now);
  static Map<int32_t, int32_t> DailyOutput(const SBAreas& areas);
  static SBAreas AreasOccupiedBy(const SBGrid& areas, int32_t faction, int64_t now);
};
