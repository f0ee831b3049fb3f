#include "core/date_time.h"

#include <fmt/format.h>

#include <atomic>
#include <chrono>
#include <cstdio>
#include <ctime>

#include "core/error.h"

using namespace std::chrono;

namespace {
year_month_day CalendarDate(DateTime time) {
  return sys_days(days(time.TotalDays() - DateTime::kUnixEpoch / DateTime::kTicksPerDay));
}
constexpr int64_t kNotHeld = INT64_MIN;
std::atomic<int64_t> sHeld{kNotHeld};
}  // namespace

DateTime DateTime::Of(int y, int m, int d, int hour, int minute, int second) {
  auto date = year(y) / m / d;
  if (!date.ok() || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59)
    throw AccessError(fmt::format("no such date: {}-{}-{} {}:{}:{}", y, m, d, hour, minute, second));
  int64_t seconds = (hour * 60 + minute) * 60 + second;
  return {kUnixEpoch + sys_days(date).time_since_epoch().count() * kTicksPerDay + seconds * kTicksPerSecond};
}

// In nanoseconds, with the time that the device has slept.
static int64_t SinceBoot() {
  timespec time;
  clock_gettime(CLOCK_BOOTTIME, &time);
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}
// By the device's clock as it stood when the program began: who sets it meanwhile neither halts nor hurries what runs,
// be it a match, a save or a time-out.
DateTime DateTime::Now() {
  if (int64_t held = sHeld.load(std::memory_order_relaxed); held != kNotHeld) return {held};
  static const int64_t start = duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count() - SinceBoot();
  return {kUnixEpoch + (start + SinceBoot()) / 100};
}

void DateTime::HoldClock(std::optional<DateTime> now) { sHeld = now ? now->ticks : kNotHeld; }

int64_t DateTime::LocalOffset() const {
  std::time_t seconds = (ticks - kUnixEpoch) / kTicksPerSecond;
  std::tm local{};
  localtime_r(&seconds, &local);
  return local.tm_gmtoff * 1000;
}

DateTime DateTime::Parse(std::string_view text) {
  int y = 0, m = 0, d = 0, hour = 0, minute = 0;
  double second = 0;
  char dash, gap;
  std::string copy(text);
  int parts = std::sscanf(copy.c_str(), "%d%c%d%*c%d%c%d:%d:%lf", &y, &dash, &m, &d, &gap, &hour, &minute, &second);
  if ((parts != 4 && parts < 7) || !(second >= 0 && second < 60)) throw AccessError("no date: " + copy);
  return {Of(y, m, d, hour, minute).ticks + static_cast<int64_t>(second * kTicksPerSecond)};
}

int DateTime::Year() const { return static_cast<int>(CalendarDate(*this).year()); }
int DateTime::Month() const { return static_cast<int>(static_cast<unsigned>(CalendarDate(*this).month())); }
int DateTime::Day() const { return static_cast<int>(static_cast<unsigned>(CalendarDate(*this).day())); }

std::string DateTime::ToString(std::string_view format) const {
  std::string out;
  for (size_t i = 0; i < format.size();) {
    size_t run = 1;
    while (i + run < format.size() && format[i + run] == format[i]) ++run;
    int value = -1;
    switch (format[i]) {
      case 'y':
        value = run <= 2 ? Year() % 100 : Year();
        break;
      case 'M':
        value = Month();
        break;
      case 'd':
        value = Day();
        break;
      case 'H':
        value = Hour();
        break;
      case 'm':
        value = Minute();
        break;
      case 's':
        value = Second();
        break;
      default:
        break;
    }
    if (value < 0)
      out.append(format.substr(i, run));
    else
      out += fmt::format("{:0{}}", value, run);
    i += run;
  }
  return out;
}
