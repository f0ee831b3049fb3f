/*
 * Reads the device's clock as Unix milliseconds, formats it in local time, and numbers weeks by
 * counting days from the Monday on or before the 1st of January.
 */
#include "core/time_util.h"

int64_t TimeUtil::GetTime() { return (DateTime::Now().ticks - DateTime::kUnixEpoch) / DateTime::kTicksPerMillisecond; }

Text TimeUtil::GetTimeDesc(std::string_view format) {
  static const int64_t offset = DateTime::Now().LocalOffset();
  return DateTime{DateTime::kUnixEpoch}.AddMilliseconds(GetTime() + offset).ToString(format);
}

int TimeUtil::GetWeekOfYear(DateTime date) {
  auto newYear = DateTime::Of(date.Year(), 1, 1);
  int daysSinceMonday = (newYear.DayOfWeek() + 6) % 7;  // DayOfWeek is 0 on Sunday
  // If the 1st is a Wednesday, daysSinceMonday is 2: Sunday the 5th gives (4 + 2) / 7 + 1 = 1,
  // Monday the 6th (5 + 2) / 7 + 1 = 2.
  return static_cast<int>(date.TotalDays() - newYear.TotalDays() + daysSinceMonday) / 7 + 1;
}
