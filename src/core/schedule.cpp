#include "core/schedule.h"

#include <cstdio>

#include "core/containers.h"
#include "core/time_manager.h"

ScheduleDate::ScheduleDate(ScheduleRule rule, std::string_view date) : rule(rule) {
  std::string text(date);
  int end = 0;
  int read = std::sscanf(text.c_str(), "%d %d %d %d %d%n", &year, &month, &day, &hour, &minute, &end);
  if (read != 5 || static_cast<size_t>(end) != text.size()) throw AccessError("no schedule: " + text);
}

DateTime ScheduleDate::Next(DateTime now) const {
  constexpr int64_t kMinute = 60 * DateTime::kTicksPerSecond, kHour = 60 * kMinute;
  if (rule == ScheduleRule::InHour) {
    DateTime next{now.ticks / kHour * kHour + minute * kMinute};
    return next > now ? next : DateTime{next.ticks + kHour};
  }
  if (rule == ScheduleRule::FixedTime) {
    DateTime next = DateTime::Of(year, month, day, hour, minute);
    return next > now ? next : DateTime();
  }
  constexpr int kMostDays = 8 * 366;  // 29 February may be eight years away
  for (int i = 0; i <= kMostDays; ++i) {
    DateTime date = now.Date().AddDays(i), next{date.ticks + hour * kHour + minute * kMinute};
    bool fits = rule == ScheduleRule::InDay     ? true
                : rule == ScheduleRule::InWeek  ? date.DayOfWeek() == day
                : rule == ScheduleRule::InMonth ? date.Day() == day
                                                : date.Day() == day && date.Month() == month;
    if (fits && next > now) return next;
  }
  return {};
}

int64_t ScheduleManager::CalcNextScheduleMinutes(const ScheduleDate& date) {
  DateTime now = TimeManager::GetDateTime(), next = date.Next(now);
  return next.ticks == 0 ? INT64_MAX : (next.ticks - now.ticks) / (60 * DateTime::kTicksPerSecond);
}
