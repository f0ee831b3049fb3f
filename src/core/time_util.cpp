#include <atomic>

#include "core/time_manager.h"

static std::atomic<int64_t> sShift = 0;

int64_t TimeUtil::GetTime() {
  return (DateTime::Now().ticks - DateTime::kUnixEpoch) / DateTime::kTicksPerMillisecond + sShift;
}

void TimeUtil::SetShift(int64_t ms) {
  int64_t held = sShift;
  while (held < ms && !sShift.compare_exchange_weak(held, ms)) {
  }
}

Text TimeUtil::GetTimeDesc(std::string_view format) {
  static const int64_t offset = DateTime::Now().LocalOffset();
  return DateTime{DateTime::kUnixEpoch}.AddMilliseconds(GetTime() + offset).ToString(format);
}

int TimeUtil::GetWeekOfYear(DateTime date) {
  auto first = DateTime::Of(date.Year(), 1, 1);
  return static_cast<int>(date.TotalDays() - first.TotalDays() + (first.DayOfWeek() + 6) % 7) / 7 + 1;
}
