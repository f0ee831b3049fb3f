// Every mode from its start to its end: by robots alone, and with the whole client in it.

#include <fmt/format.h>

#include "game_server/fixture.h"

namespace {

struct EveryMode : GameServerTest, testing::WithParamInterface<int32_t> {};

TEST_P(EveryMode, RobotsDecideItTheSameWayEachTime) {
  ASSERT_TRUE(EntersLobby());
  auto play = [&] {
    auto& match = games.Start(OrderOf(GetParam()));
    for (result.reset(); !result;) match.Step();
    List<int32_t> kills;
    for (auto& line : result->lines) kills.push_back(line.data->KillCount);
    return std::tuple(kills, result->winFaction, result->endTime - result->startTime);
  };
  auto [kills, winner, time] = play();
  EXPECT_GT(std::ranges::max(kills), 0);
  EXPECT_LT(time, sim::Ms(result->info->GameOvertime));
  EXPECT_EQ(play(), std::tuple(kills, winner, time));
}

TEST_P(EveryMode, TheClientHasWhatTheServerHas) {
  ASSERT_TRUE(EntersLobby());
  ASSERT_TRUE(EntersScene(OrderOf(GetParam())));
  ASSERT_TRUE(Until([] { return TheGame().Started; }));
  auto& match = Mine();
  for (int second = 0; second < 60 && !result && !TheGame().End; ++second) {
    if (auto* fighter = match.SeatOf(Me().Id)->fighter) fighter->Automate(true);
    Wait(1);
    if (second % 20 == 10) Snap(fmt::format("mode_{}_{}", GetParam(), second));
  }
  ExpectTheClientToHaveIt(match);
}

INSTANTIATE_TEST_SUITE_P(, EveryMode, testing::Range(1, 16), testing::PrintToStringParamName());

}  // namespace
