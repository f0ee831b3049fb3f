/*
 * Finds the first occurrence strictly after a given time: by arithmetic for InHour and FixedTime,
 * by trying one day after another for the other rules. Ticks of 0 stand for no occurrence, which
 * CalcNextScheduleMinutes turns into INT64_MAX.
 */
#include "core/schedule.h"

#include <cstdio>

#include "core/time_manager.h"

ScheduleDate::ScheduleDate(ScheduleRule rule, std::string_view date) : rule(rule) {
  std::string text(date);
  int end = 0;
  int read = std::sscanf(text.c_str(), "%d %d %d %d %d%n", &year, &month, &day, &hour, &minute, &end);
  // %n isn't counted among the 5, and stores how far the reading came; so "0 0 0 5 30 x" fails by
  // its length.
  if (read != 5 || static_cast<size_t>(end) != text.size()) throw AccessError("no schedule: " + text);
}

bool ScheduleDate::FallsOn(DateTime date) const {
  if (rule == ScheduleRule::InDay) return true;
  if (rule == ScheduleRule::InWeek) return date.DayOfWeek() == day;
  if (rule == ScheduleRule::InMonth) return date.Day() == day;
  return date.Day() == day && date.Month() == month;  // InYear
}

DateTime ScheduleDate::Next(DateTime now) const {
  constexpr int64_t kMinute = 60 * DateTime::kTicksPerSecond;
  constexpr int64_t kHour = 60 * kMinute;
  if (rule == ScheduleRule::InHour) {
    // At 10:50 with minute 30 this is 10:30, already past, so the next line gives 11:30.
    DateTime inThisHour{now.ticks / kHour * kHour + minute * kMinute};
    return inThisHour > now ? inThisHour : DateTime{inThisHour.ticks + kHour};
  }
  if (rule == ScheduleRule::FixedTime) {
    DateTime date = DateTime::Of(year, month, day, hour, minute);
    return date > now ? date : DateTime();  // It won't come again.
  }
  constexpr int kMostDays = 8 * 366;  // The 29th of February may be eight years away.
  for (int i = 0; i <= kMostDays; ++i) {
    DateTime date = now.Date().AddDays(i);
    DateTime next{date.ticks + hour * kHour + minute * kMinute};
    if (FallsOn(date) && next > now) return next;
  }
  return {};
}

int64_t ScheduleManager::CalcNextScheduleMinutes(const ScheduleDate& date) {
  DateTime now = TimeManager::GetDateTime(), next = date.Next(now);
  if (next.ticks == 0) return INT64_MAX;
  // The division drops the rest: 90 seconds give 1, and less than a minute gives 0.
  return (next.ticks - now.ticks) / (60 * DateTime::kTicksPerSecond);
}
