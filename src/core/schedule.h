#pragma once
// Points in time that come back each year, month, week, day or hour, or not at all.

#include <cstdint>
#include <string_view>

#include "core/date_time.h"
#include "core/describe.h"

ENUM(ScheduleRule, InYear, InMonth, InWeek, InHour, InDay, FixedTime)

struct ScheduleDate {
  ScheduleRule rule = ScheduleRule::FixedTime;
  int year = 0, month = 0, day = 0, hour = 0, minute = 0;

  ScheduleDate() = default;
  // "year month day hour minute"; a rule reads those finer than its period. Throws for other texts. In a
  // week, day 0 is Sunday.
  ScheduleDate(ScheduleRule rule, std::string_view date);

  // The first occurrence after `now`; ticks are 0 when there is none.
  DateTime Next(DateTime now) const;
};

struct ScheduleManager {
  // Whole minutes from the servers' time, UTC, to the next occurrence; the largest number when there is none.
  static int64_t CalcNextScheduleMinutes(const ScheduleDate& date);
};
