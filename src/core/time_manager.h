#pragma once
// The clock that is kept in step with the servers': milliseconds since 0001-01-01 00:00 UTC, one of
// which is 10,000 ticks of a DateTime. Any thread may ask it.

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <string_view>

#include "core/containers.h"
#include "core/date_time.h"

struct TimeManager {
  static void Init();  // reads by how much the servers' own time is off UTC

  // Never less than it gave before; only a first or forced sync may set it back.
  static int64_t GetTime();
  // Moves the clock toward a server's time, by 50 ms at most; the first time, or with `forceReset`, sets it.
  static void HandleServerTime(int64_t time, bool forceReset = false);
  // Seconds between the last two frames of the network object, which sets this. After a slow frame a
  // server's time has waited too long to be of use.
  static inline float (*LastDeltaTime)() = [] { return 0.f; };

  // Seconds, never below 0.
  static float CalcTimeElapsed(int64_t start) { return Seconds(GetTime() - start); }
  static float CalTimeRemain(int64_t end) { return Seconds(end - GetTime()); }

  static DateTime GetDateTime() { return ToDateTime(GetTime()); }
  static DateTime ToDateTime(int64_t time) { return DateTime::FromMilliseconds(time); }
  static int64_t TimeToTick(int64_t time) { return time * DateTime::kTicksPerMillisecond; }
  static int64_t TickToTime(int64_t ticks) { return ticks / DateTime::kTicksPerMillisecond; }

  // The same instants as the servers' own clocks and calendars show them; never sent as instants.
  static int64_t GetServerLocalTime() { return GetTime() + ServerLocalTimeOffset; }
  static DateTime GetServerLocalDateTime() { return ToDateTime(GetServerLocalTime()); }
  static DateTime ToServerLocalDateTime(int64_t time) { return ToDateTime(time + ServerLocalTimeOffset); }
  static DateTime ToServerLocalDateTime(DateTime time) { return time.AddMilliseconds(ServerLocalTimeOffset); }
  // As the device's zone shows it.
  static int64_t ToClientLocalTime(int64_t time) { return time + ToDateTime(time).LocalOffset(); }

  // Calendar days from the first to the second date, as they stand or in the servers' time.
  static int CalcDays(DateTime from, DateTime to) { return static_cast<int>(to.TotalDays() - from.TotalDays()); }
  static int CalcDaysUtc(DateTime from, DateTime to) {
    return CalcDays(ToServerLocalDateTime(from), ToServerLocalDateTime(to));
  }

  static inline std::atomic<int64_t> ServerLocalTimeOffset = 0;
  static inline std::atomic<int64_t> TimeOffset = 0;  // to the device's clock
  static inline std::atomic<int64_t> PreTime = 0;     // what GetTime gave last
  static inline std::atomic<bool> TimeSynced = false;

 private:
  static float Seconds(int64_t ms) { return std::max(static_cast<float>(ms) / 1000, 0.f); }
};

// The device's own clock: milliseconds since 1970-01-01 UTC.
struct TimeUtil {
  static int64_t GetTime();
  static void SetShift(int64_t ms);                  // added to it; may only grow
  static Text GetTimeDesc(std::string_view format);  // as the device's zone, measured once, shows it
  static int GetWeekOfYear(DateTime date);           // week 1 holds 1 January, weeks begin on Monday
};
