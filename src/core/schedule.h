#pragma once
// Points in time that come back each year, month, week, day or hour (InYear and so on), or that come only once
// (FixedTime).

#include <cstdint>
#include <string_view>

#include "core/date_time.h"
#include "core/describe.h"

ENUM(ScheduleRule, InYear, InMonth, InWeek, InHour, InDay, FixedTime)

struct ScheduleDate {
  ScheduleRule rule = ScheduleRule::FixedTime;
  int year = 0, month = 0, day = 0, hour = 0, minute = 0;

  ScheduleDate() = default;
  // Reads "year month day hour minute", and throws for other texts. A rule uses only the numbers that are finer than
  // its period: InDay the hour and the minute. For InWeek the day is 0 on Sunday to 6 on Saturday.
  ScheduleDate(ScheduleRule rule, std::string_view date);

  // The first occurrence after `now`. Its ticks are 0 when there is none any more.
  DateTime Next(DateTime now) const;

 private:
  bool FallsOn(DateTime date) const;  // for the rules that name a day or come each day
};

struct ScheduleManager {
  // Whole minutes from the servers' time, UTC, to the next occurrence; the largest number when there is none.
  static int64_t CalcNextScheduleMinutes(const ScheduleDate& date);
};
