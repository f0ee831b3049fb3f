/*
 * Checks how deep an arena's safe band is at given times, and whether its narrowing has begun.
 */
#include <gtest/gtest.h>

#include "battle/match/mode_games.h"

TEST(ArenaBand, WaitsAndNarrowsPhaseByPhase) {
  GameInfoTeamArena info;
  info.DefSafeSize = {20, 30};
  info.DelayList = {10, 5};
  info.DurationList = {4, 10};
  info.SafeSizeList = {{20, 10}, {0, 0}};
  // The band narrows from 10 to 14 and, after 5 more seconds, from 19 to 29. At 12 the first phase
  // is half done: between 30 and 10 that gives 20.
  struct {
    float time, depth;
    bool started;
  } rows[] = {{0, 30, false}, {9.9f, 30, false}, {12, 20, true}, {16, 10, true}, {24, 5, true}, {99, 0, true}};
  for (auto& row : rows) {
    bool started = false;
    EXPECT_FLOAT_EQ(MyGameTeamArena::CalcPosionSize(info, GameListType::Ranking, row.time, started).y, row.depth);
    EXPECT_EQ(started, row.started) << row.time;
  }
}
