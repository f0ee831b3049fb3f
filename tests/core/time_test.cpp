/*
 * Checks the synchronised clock, day and week counting, and schedules. TestClock replaces the real
 * time and moves only when told to, so results are exact to the millisecond. TimeManager keeps
 * static state, which the fixture resets before each test.
 */
#include <gtest/gtest.h>

#include "core/schedule.h"
#include "core/time_manager.h"
#include "core/time_util.h"
#include "support/core.h"

namespace {

// A Tuesday, half a minute before 22:00; the expected schedule dates depend on both.
const DateTime kNow = DateTime::Of(2031, 3, 4, 21, 59, 30);

struct TimeTest : testing::Test {
  TestClock clock{kNow};
  LogLines log;
  TimeTest() {
    TimeManager::TimeSynced = false;
    TimeManager::TimeOffset = TimeManager::PreTime = TimeManager::ServerLocalTimeOffset = 0;
  }
  // The frame time is a static hook too, so a test that sets it must not pass it on.
  ~TimeTest() {
    TimeManager::LastDeltaTime = [] { return 0.f; };
  }
};

TEST_F(TimeTest, FollowsTheServersInSmallStepsAndNeverRunsBack) {
  int64_t now = kNow.TotalMilliseconds();
  EXPECT_EQ(TimeManager::GetTime(), now);
  EXPECT_EQ(log.Errors(), std::vector<std::string>{"Time not synced while GetTimeImpl"});
  TimeManager::HandleServerTime(now - 1000);  // the first one sets it, also back
  EXPECT_EQ(TimeManager::GetTime(), now - 1000);
  // The server is 105 ms behind, and a tenth of that, cut to 10, moves the offset from -1000 to
  // -1010. GetTime would then fall to now - 1010, so it repeats the last value it gave until the
  // clock catches up.
  TimeManager::HandleServerTime(now - 1105);  // 105 off: a tenth, cut
  EXPECT_EQ(TimeManager::TimeOffset, -1010);
  EXPECT_EQ(TimeManager::GetTime(), now - 1000);
  clock.Advance(100);
  EXPECT_EQ(TimeManager::GetTime(), now - 910);
  // The server is now 60910 ms ahead, but one step moves the offset by at most 50: from -1010 to
  // -960.
  TimeManager::HandleServerTime(now + 60'000);
  EXPECT_EQ(TimeManager::TimeOffset, -960);
  TimeManager::LastDeltaTime = [] { return 0.3f; };
  TimeManager::HandleServerTime(now, true);  // came with a slow frame
  EXPECT_EQ(TimeManager::TimeOffset, -960);
  EXPECT_EQ(TimeManager::CalcTimeElapsed(TimeManager::GetTime() - 1500), 1.5f);
  EXPECT_EQ(TimeManager::CalcTimeElapsed(TimeManager::GetTime() + 1500), 0);
  EXPECT_EQ(TimeManager::CalTimeRemain(TimeManager::GetTime() + 250), 0.25f);
  EXPECT_EQ(log.Errors().size(), 1u);
}

TEST_F(TimeTest, DaysFollowTheServersZone) {
  TextFiles files{{"AssetBundles/Config/local_time_offset.csv", "int\nlocal_time_offset\n28800000\n"}};
  TimeManager::Init();
  // In a zone eight hours ahead these are 23:59 and 00:01 of the next day. CalcDays takes the
  // dates as they are and sees no change, while CalcDaysUtc shifts them first and counts one day.
  DateTime evening = DateTime::Of(2031, 3, 4, 15, 59), night = DateTime::Of(2031, 3, 4, 16, 1);
  EXPECT_EQ(TimeManager::CalcDays(evening, night), 0);
  EXPECT_EQ(TimeManager::CalcDaysUtc(evening, night), 1);
  EXPECT_EQ(TimeManager::CalcDaysUtc(night, evening), -1);
  EXPECT_EQ(TimeManager::ToServerLocalDateTime(night).Day(), 5);

  files["AssetBundles/Config/local_time_offset.csv"] = "int\nlocal_time_offset\n";  // the device's own
  // In this notation a plus means west of Greenwich, so the offset is minus five hours. tzset
  // makes the C library take up the change, also when it is undone below.
  setenv("TZ", "UTC+5", 1);
  tzset();
  TimeManager::Init();
  EXPECT_EQ(TimeManager::ServerLocalTimeOffset, -5 * 3'600'000);
  unsetenv("TZ");
  tzset();
}

// The days before the first Monday form week 1, even if it is a single Sunday. In 2024, which
// begins on a Monday, December 31 is day 366 and falls in week 53.
TEST_F(TimeTest, WeeksBeginOnMonday) {
  EXPECT_EQ(TimeUtil::GetWeekOfYear(DateTime::Of(2023, 1, 1)), 1);  // a Sunday
  EXPECT_EQ(TimeUtil::GetWeekOfYear(DateTime::Of(2023, 1, 2)), 2);
  EXPECT_EQ(TimeUtil::GetWeekOfYear(DateTime::Of(2024, 1, 7)), 1);  // the year begins on a Monday
  EXPECT_EQ(TimeUtil::GetWeekOfYear(DateTime::Of(2024, 12, 31)), 53);
}

// The fields are year, month, day, hour and minute, and a rule ignores those larger than its
// period. For InWeek the third field is the weekday with 0 for Sunday, hence March 9. A time
// already reached moves on by one period: 21:59 is past at 21:59:30. February 29 waits for the
// leap year 2032, and a fixed time in the past gives an empty date.
TEST_F(TimeTest, SchedulesComeBackByTheirRule) {
  struct {
    ScheduleRule rule;
    const char* date;
    DateTime next;
  } cases[] = {
      {ScheduleRule::InDay, "0 0 0 22 0", DateTime::Of(2031, 3, 4, 22)},
      {ScheduleRule::InDay, "0 0 0 21 59", DateTime::Of(2031, 3, 5, 21, 59)},
      {ScheduleRule::InHour, "0 0 0 0 59", DateTime::Of(2031, 3, 4, 22, 59)},
      {ScheduleRule::InWeek, "0 0 0 8 0", DateTime::Of(2031, 3, 9, 8)},
      {ScheduleRule::InMonth, "0 0 31 8 0", DateTime::Of(2031, 3, 31, 8)},
      {ScheduleRule::InYear, "0 2 29 8 0", DateTime::Of(2032, 2, 29, 8)},
      {ScheduleRule::FixedTime, "2045 1 2 3 4", DateTime::Of(2045, 1, 2, 3, 4)},
      {ScheduleRule::FixedTime, "2031 1 2 3 4", {}},
  };
  for (auto& [rule, date, next] : cases) EXPECT_EQ(ScheduleDate(rule, date).Next(kNow).ToString(), next.ToString());
  EXPECT_THROW(ScheduleDate(ScheduleRule::InDay, "0 0 0 22"), AccessError);
  // Sets the server time to the test's own, so the minutes below count from 21:59:30.
  TimeManager::HandleServerTime(kNow.TotalMilliseconds());
  // Thirty seconds are left, and a part of a minute is cut to 0. At exactly 22:00 the time counts
  // as reached, so the next one is a full day of 1440 minutes away.
  EXPECT_EQ(ScheduleManager::CalcNextScheduleMinutes({ScheduleRule::InDay, "0 0 0 22 0"}), 0);
  clock.Advance(30'000);
  EXPECT_EQ(ScheduleManager::CalcNextScheduleMinutes({ScheduleRule::InDay, "0 0 0 22 0"}), 1440);
}

}  // namespace
