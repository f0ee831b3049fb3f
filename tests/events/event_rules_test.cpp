/*
 * Puts the rules of timed events to the test by calling them directly, with chosen moments,
 * settings and player records. The tests on dates write a small event table, load it through
 * CelebrationManager and then ask about instants a millisecond to either side of a limit. Progress
 * goes straight into the player's record as JSON, or is built as a state object, so that a test
 * can begin in the middle of an event. The loaded table, the server's offset and the time zone
 * belong to the whole process, so these tests can't run side by side within it.
 */
#include "events/event_rules.h"

#include <gtest/gtest.h>

#include "client/register_records.h"
#include "events/screens/event_page.h"
#include "events/snow_ball.h"
#include "events/year_monster.h"
#include "protocol/err_code.h"
#include "support/core.h"

namespace {

using Ints = List<int32_t>;
constexpr int64_t kHour = 3'600'000;

struct EventRules : testing::Test {
  EventRules() { RegisterAllRecords(); }
  // An event from the 1st to the 20th of March, at noon. `info` is JSON with ' in place of each ", which a table must
  // write twice.
  static std::string Row(int id, std::string_view type, std::string_view info) {
    // With {'diceid':7} the cell becomes {""diceid"":7}. The outer quotes added below keep the
    // commas of the JSON from splitting the cell.
    std::string cell;
    for (char letter : info) {
      if (letter == '\'')
        cell += "\"\"";
      else
        cell += letter;
    }
    return fmt::format("{},x,2030-03-01 12:00:00,2030-03-20 12:00:00,{},false,\"{}\"\n", id, type, cell);
  }
  // Puts the table in place before Init reads it, and returns the first event held. Tests with
  // several rows use the result as event 700, so the first row must come first there too. At least
  // one row must load, or there is nothing to return.
  static const CelebrationInfo& Load(const std::string& rows) {
    TextFiles files{
        {std::string(CelebrationManager::FilePath),
         "int,string,string,string,string,bool,string\nid,name,start_time,end_time,type,is_notice,info\n" + rows}};
    CelebrationManager::Init();
    return *CelebrationManager::GetAll().begin()->second;
  }
  // A negative `ms` gives the last moments before the hour: March(3, 16, -1) is 15:59:59.999 on
  // the 3rd.
  static DateTime March(int day, int hour, int64_t ms = 0) {
    return DateTime::Of(2030, 3, day, hour).AddMilliseconds(ms);
  }
  Player player;
  LogLines logged;
};

TEST_F(EventRules, ABrokenCellCostsItsEventOnly) {
  // Row 701 has JSON that breaks off and row 702 an unknown type, which makes the two errors. Row
  // 703 must load although its type is a number and its key is in small letters.
  auto& first = Load(Row(700, "SignIn", "{'RewardIds':[1]}") + Row(701, "SignIn", "{'RewardIds':[") +
                     Row(702, "Nonsense", "{}") + Row(703, "40", "{'diceid':7}"));
  EXPECT_EQ(logged.Errors().size(), 2u);
  EXPECT_EQ(CelebrationManager::GetAll().size(), 2u);
  EXPECT_EQ(CelebrationManager::GetInfo(703)->Config<RollDiceConfig>().DiceId, 7);
  // Both ends are exclusive for IsActive: at noon sharp on the 1st it is still false, a
  // millisecond later true, and at noon on the 20th false again. HasStarted already holds at the
  // first instant and stays true after the end.
  for (auto [time, active] : {std::pair(March(1, 12), false), {March(1, 12, 1), true}, {March(20, 12), false}}) {
    EXPECT_EQ(CelebrationManager::IsActive(first, time), active);
    EXPECT_TRUE(first.HasStarted(time));
  }
}

TEST_F(EventRules, SignInAndShareDaysTurnAtTheServersMidnight) {
  // The server is eight hours ahead, so its midnight falls at 16:00 in the times given here.
  TimeManager::ServerLocalTimeOffset = 8 * kHour;
  auto& cel = Load(Row(700, "SignIn", "{'RewardIds':[1,2,3]}") + Row(701, "Share", "{'Rewards':[{},{}]}"));
  // In the statuses 0 is a reward not yet to be had, 1 one that can be taken, and 2 one that was
  // taken.
  auto days = [&](DateTime now) { return Celebration_SignInReward::CalcProgresses(now, cel, player).statuses; };
  EXPECT_EQ(days(March(1, 12, -1)), (Ints{0, 0, 0}));
  EXPECT_EQ(days(March(5, 12)), (Ints{1, 0, 0}));
  // Two rewards were taken, the last on the 3rd. Just before 16:00 it is still the 3rd for the
  // server and the third reward waits; at 16:00 it opens.
  player.NewTmpInfo["Cel700"] = R"({"Last":3,"Count":2})";
  EXPECT_EQ(days(March(3, 16, -1)), (Ints{2, 2, 0}));
  EXPECT_EQ(days(March(3, 16)), (Ints{2, 2, 1}));
  // A count beyond the three rewards must mark all three as taken, and not reach past the list.
  player.NewTmpInfo["Cel700"] = R"({"Last":3,"Count":99})";
  EXPECT_EQ(days(March(9, 16)), (Ints{2, 2, 2}));

  // Days count from 0 here, so DayIndex 2 is March 3. Of the two rewards, the first is finished
  // but not taken and the second is taken, hence {1, 2}. The indexes 7 and -1 fit no reward and
  // are only logged. On the next day the saved lists no longer count.
  player.NewTmpInfo["Cel701"] = R"({"DayIndex":2,"Finishes":[0,1,7],"Gots":[1,-1]})";
  auto shares = [&](DateTime now) {
    return Celebration_ShareReward::CalcProgresses(now, *CelebrationManager::GetInfo(701), player).statuses;
  };
  EXPECT_EQ(shares(March(3, 16, -1)), (Ints{1, 2}));
  EXPECT_EQ(shares(March(3, 16)), (Ints{0, 0}));
  EXPECT_EQ(logged.Errors().size(), 2u);  // once for each kind of wrong index
}

TEST_F(EventRules, TheEverydayRewardTurnsAtTheDevicesMidnight) {
  // In this notation the sign is reversed: the device is five hours behind UTC, so its midnight
  // falls at 05:00 UTC. The C library takes over the changed variable with tzset.
  setenv("TZ", "UTC+5", 1);
  tzset();
  auto& cel = Load(Row(700, "EverydayReward", "{'RewardIds':[1,2,3]}"));
  auto state = New<PlayerEverydayRewardInfo>();
  state->LastTimeLocal = March(1, 23).TotalMilliseconds();
  state->SharedTimes = {1};
  using Rules = Celebration_EverydayReward;
  auto canGet = [&](DateTime now) { return Rules::CanGetReward(Celebration_Common::ToLocal(now), cel, state); };
  // The last reward was taken at 23:00 local time on the 1st. The next opens with the local 2nd,
  // and from the 4th on there is none, because three rewards last for three days.
  EXPECT_FALSE(canGet(March(2, 5, -1)));
  EXPECT_TRUE(canGet(March(2, 5)));
  EXPECT_TRUE(canGet(March(4, 5, -1)));
  EXPECT_FALSE(canGet(March(4, 5)));
  // NeedShare gets local times here, without ToLocal. The share made on the first day does not
  // count for the second.
  EXPECT_FALSE(Rules::NeedShare(March(1, 23), cel, state));
  EXPECT_TRUE(Rules::NeedShare(March(2, 0), cel, state));
  auto& weekly = Load(Row(700, "EverydayReward", "{'RewardIds':[1,2,3],'Repeats':true}"));
  // March 5 is four days after the first, and 4 modulo 3 is 1.
  EXPECT_EQ(Rules::DayIndex(March(5, 0), weekly), 1);
  // Three days before the start are exactly one round, so the remainder alone would point to the
  // first reward. The date must be refused all the same, also without a saved state.
  EXPECT_FALSE(Rules::CanGetReward(March(1, 0).AddDays(-3), weekly, nullptr));
  unsetenv("TZ");
  tzset();
}

TEST_F(EventRules, TheCatsDayCountsFromItsStartAndTheMonstersFromEightInTheEvening) {
  Load(Row(700, "MonthlyCardReward", "{}"));
  player.NewTmpInfo["Cel700"] = R"({"dict":{"0":{"Money0Got":true}}})";
  bool active = false, open = false;
  // The event began at noon, so its first day ends at noon on the 2nd. Until then the entry "0"
  // says that the day's money was taken; after that a new day without an entry is open.
  Celebration_MonthlyCard::Check1(March(2, 12, -1), player, active, open);
  EXPECT_TRUE(active && !open);
  Celebration_MonthlyCard::Check1(March(2, 12), player, active, open);
  EXPECT_TRUE(active && open);
  EXPECT_TRUE(Celebration_YearMonster::IsDifferentDay(March(2, 20, -1), March(2, 20)));
  EXPECT_TRUE(Celebration_YearMonster::IsSameDay(March(2, 20), March(3, 20, -1)));
}

TEST_F(EventRules, ARoundOfWheelsEndsWhenAllIsClaimed) {
  using Rules = Celebration_ChargeReward;
  ChargeRewardConfig cfg{{{6, 1, {1, 2}}, {30, 0, {1, 2}}}};
  auto state = New<PlayerChargeRewardInfo>();
  // Starts as true to show that NextReward2Index clears it.
  bool got = true;
  state->ChargeAmount = 10;
  state->RewardsGot2[0] = {1};
  // The first wheel was used, so the next is index 1. It needs 30 and only 10 was charged, so
  // nothing can be taken yet.
  EXPECT_EQ(Rules::NextReward2Index(state, cfg, got), 1);
  EXPECT_FALSE(got || Rules::CanGetAnyReward2(state, cfg));
  state->RewardsGot2[1] = {0};
  // Both wheels are used, but the first entry's direct reward is still unclaimed, and that holds
  // back the new round.
  EXPECT_FALSE(Rules::CanAddRound(state, cfg));
  state->RewardsGot = {0};
  EXPECT_TRUE(Rules::CanAddRound(state, cfg));
  state->Round = 1;
  // Now both wheels have given both of their rewards, so no further round can begin.
  state->RewardsGot2 = {{0, {1, 0}}, {1, {0, 1}}};
  EXPECT_FALSE(Rules::CanAddRound(state, cfg));
}

TEST_F(EventRules, ASnowballNeedsAChainOfHeldAreas) {
  SnowBallManager::myList = {{0, 0}, {1, 0}, {2, 0}, {0, 1}, {3, 0}};
  SBGrid map;
  SBAreas homes;
  // Homes holds pairs of x and y: faction 0 lives at (0, 0) and faction 1 at (3, 0).
  Celebration_SnowBall::InitAreas(map, homes, {.FactionCount = 2, .Homes = {0, 0, 3, 0}});
  auto refusal = [&](int x, int y, int64_t now) { return Celebration_SnowBall::CanThrow(*map[x][y], *homes[0], now); };
  EXPECT_EQ(map[0][1]->ValidNeighbors.size(), 2u);  // an odd row leans to the right
  EXPECT_EQ(refusal(1, 0, 0), 0);
  EXPECT_EQ(refusal(3, 0, 0), ErrCode::SNOW_BALL_THROW_HOME);
  // (2, 0) touches the home of faction 0 only by way of (1, 0). That area, taken at 1000, serves
  // as a link once the full occupation time has passed, and not a millisecond sooner.
  map[1][0]->Faction = 0;
  map[1][0]->OccTime = 1000;
  EXPECT_EQ(refusal(2, 0, 999 + Const::SNOW_BALL_OCCUPY_TIME), ErrCode::SNOW_BALL_THROW_NOT_LINK);
  EXPECT_EQ(refusal(2, 0, 1000 + Const::SNOW_BALL_OCCUPY_TIME), 0);
}

TEST_F(EventRules, ADuelsStepsAreReadUpToABrokenOne) {
  YearMonsterCardPlayResponse rep;
  for (int32_t length : {0, -3, 9, INT32_MIN}) {
    // Each step is preceded by its length: 2 takes {0, 1} and 5 takes the next five numbers. Then
    // only one number is left after `length`, so 9 is too long, and zero or a negative length ends
    // the reading as well.
    rep.Steps = {2, 0, 1, 5, 5, 1, 0, 40, 2, length, 1};
    EXPECT_EQ(rep.ReadAll(), (List<Ints>{{0, 1}, {5, 1, 0, 40, 2}}));
  }
}

TEST_F(EventRules, ABarRunsEvenlyBetweenItsMarks) {
  using event_page::BarValue;
  // 15 is halfway from 10 to 20, so the bar is halfway from 0.3 to 0.6. Past the last mark it is
  // full, even if that mark stands at 0.9.
  EXPECT_FLOAT_EQ(BarValue(15, {10, 20, 30}, {0.3f, 0.6f, 1}), 0.45f);
  EXPECT_FLOAT_EQ(BarValue(35, {10, 20, 30}, {0.3f, 0.6f, 0.9f}), 1);
  // Without positions the marks are spread evenly, here at 0.25, 0.5, 0.75 and 1. Of two equal
  // marks the later one counts.
  EXPECT_FLOAT_EQ(BarValue(10, {10, 10, 30, 40}), 0.5f);
  EXPECT_FLOAT_EQ(BarValue(0, {0, 10}), 0.5f);
}

}  // namespace
