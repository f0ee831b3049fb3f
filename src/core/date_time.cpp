#include "core/date_time.h"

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
std::atomic<int64_t> sHeldTicks{kNotHeld};  // see HoldClock
}  // namespace

DateTime DateTime::Of(int y, int m, int d, int hour, int minute, int second) {
  auto date = year(y) / m / d;
  bool isYear = y >= 1 && y <= 9999;  // The wire takes no others.
  if (!isYear || !date.ok() || hour < 0 || hour > 23 || minute < 0 || minute > 59 || second < 0 || second > 59)
    throw AccessError(fmt::format("no such date: {}-{}-{} {}:{}:{}", y, m, d, hour, minute, second));
  int64_t seconds = (hour * 60 + minute) * 60 + second;
  return {kUnixEpoch + sys_days(date).time_since_epoch().count() * kTicksPerDay + seconds * kTicksPerSecond};
}

// Nanoseconds since the device was switched on, those included in which it slept.
static int64_t SinceBoot() {
  timespec time;
  clock_gettime(CLOCK_BOOTTIME, &time);
  return time.tv_sec * 1'000'000'000 + time.tv_nsec;
}
// The device's clock is read only once, and counted on from there. So a player who sets the clock while the program
// runs neither halts nor hurries a match, a save or a time-out.
DateTime DateTime::Now() {
  if (int64_t held = sHeldTicks.load(std::memory_order_relaxed); held != kNotHeld) return {held};
  static const int64_t bootTime =
      duration_cast<nanoseconds>(system_clock::now().time_since_epoch()).count() - SinceBoot();
  constexpr int64_t kNanosecondsPerTick = 100;
  return {kUnixEpoch + (bootTime + SinceBoot()) / kNanosecondsPerTick};
}

void DateTime::HoldClock(std::optional<DateTime> now) { sHeldTicks = now ? now->ticks : kNotHeld; }

int64_t DateTime::LocalOffset() const {
  std::time_t seconds = (ticks - kUnixEpoch) / kTicksPerSecond;
  std::tm local{};
  localtime_r(&seconds, &local);
  return local.tm_gmtoff * 1000;  // seconds to milliseconds
}

DateTime DateTime::Parse(std::string_view text) {
  int y = 0, m = 0, d = 0, hour = 0, minute = 0;
  double second = 0;
  char dash, gap;
  std::string copy(text);
  int parts = std::sscanf(copy.c_str(), "%d%c%d%*c%d%c%d:%d:%lf", &y, &dash, &m, &d, &gap, &hour, &minute, &second);
  constexpr int kPartsOfDate = 4;     // year, first dash, month and day; %*c passes over the second dash uncounted
  constexpr int kPartsToMinutes = 7;  // the seconds may be left out
  bool isComplete = parts == kPartsOfDate || parts >= kPartsToMinutes;
  if (!isComplete || !(second >= 0 && second < 60)) throw AccessError("no date: " + copy);
  return {Of(y, m, d, hour, minute).ticks + static_cast<int64_t>(second * kTicksPerSecond)};
}

int DateTime::Year() const { return static_cast<int>(CalendarDate(*this).year()); }
int DateTime::Month() const { return static_cast<int>(static_cast<unsigned>(CalendarDate(*this).month())); }
int DateTime::Day() const { return static_cast<int>(static_cast<unsigned>(CalendarDate(*this).day())); }

std::string DateTime::ToString(std::string_view format) const {
  auto valueOf = [&](char letter, size_t length) {
    if (letter == 'y') return length <= 2 ? Year() % 100 : Year();
    if (letter == 'M') return Month();
    if (letter == 'd') return Day();
    if (letter == 'H') return Hour();
    if (letter == 'm') return Minute();
    if (letter == 's') return Second();
    return -1;  // no placeholder
  };
  std::string out;
  for (size_t i = 0; i < format.size();) {
    size_t length = 1;  // of a run of equal letters, as "MM"
    while (i + length < format.size() && format[i + length] == format[i]) ++length;
    int value = valueOf(format[i], length);
    if (value < 0)
      out.append(format.substr(i, length));
    else
      out += fmt::format("{:0{}}", value, length);
    i += length;
  }
  return out;
}
