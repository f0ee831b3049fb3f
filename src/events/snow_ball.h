#pragma once
// The rules of the snowball battle, for client and server. Factions fight for the hexagons of a map ("areas"). Balls
// fill an area; when it is full it belongs to the faction after a while ("occupied"). Each faction begins at its home,
// and can only throw at areas that its own reach.

#include "events/event_configs.h"
#include "events/records.h"

constexpr int32_t kNobody = -1;  // in place of a faction: the area is free, or the player hasn't joined

// An area of the map, as the table has it.
struct SBAInfo {
  int32_t x = 0, y = 0;
  int32_t rewardId = 0;  // what each player of the faction that holds the area gets a day
  DESCRIBE(SBAInfo, x, y, rewardId)
};

struct SnowBallManager {
  static constexpr std::string_view FilePath = "AssetBundles/Config/snow_ball.csv",
                                    RulePath = "AssetBundles/Config/snow_ball_rule.txt";
  static void Init();
  static Ptr<const SBAInfo> Get(int32_t x, int32_t y);  // null where the map has a hole
  static inline List<SBAInfo> myList;
  static inline Text myRule;  // the rules for players; each line is a text or the key of one
};

using SBAreas = List<Ref<SBArea>>;
using SBGrid = List<SBAreas>;  // areas[x][y]; null where the map has a hole

// `now` is the servers' time in ms.
struct Celebration_SnowBall {
  // Makes the map without any balls. `homeAreas` gets the home of each faction, in their order.
  static void InitAreas(SBGrid& areas, SBAreas& homeAreas, const SnowBallConfig& cfg);
  static bool CheckXY(const SBGrid& areas, int32_t x, int32_t y);         // whether the grid has that place
  static Ref<SBArea> GetArea(const SBGrid& areas, int32_t x, int32_t y);  // null outside of the map
  static SBAreas AllAreas(const SBGrid& areas);  // in the order in which SnowBallInfoResponse lists them
  static void CheckAddNeighbor(const SBGrid& areas, SBArea& area, int32_t x, int32_t y);
  // Whether the faction with that home can throw at the area: 0 if it can, else an error code.
  static int32_t CanThrow(const SBArea& area, const SBArea& homeArea, int64_t now);
  // Whether the area touches the home, or an area that occupied ones join to the home.
  static bool IsLinked(const SBArea& area, const SBArea& homeArea, int64_t now);
  static Map<int32_t, int32_t> DailyOutput(const SBAreas& areas);  // what they yield together: amounts by item id
  static SBAreas AreasOccupiedBy(const SBGrid& areas, int32_t faction, int64_t now);
};
