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

  // Now, in milliseconds. It never goes back, except when HandleServerTime sets the clock.
  static int64_t GetTime();
  // Moves the clock toward the time that a server has told, by 50 ms at most. The first time, and with `forceReset`,
  // the clock is set to it.
  static void HandleServerTime(int64_t time, bool forceReset = false);
  // Seconds between the last two frames of the network's component, which sets this function. After a slow frame a
  // message has waited so long that its time can't be trusted.
  static inline float (*LastDeltaTime)() = [] { return 0.f; };

  // Seconds, never below 0.
  static float CalcTimeElapsed(int64_t start) { return Seconds(GetTime() - start); }
  static float CalTimeRemain(int64_t end) { return Seconds(end - GetTime()); }

  static DateTime GetDateTime() { return ToDateTime(GetTime()); }
  static DateTime ToDateTime(int64_t time) { return DateTime::FromMilliseconds(time); }
  static int64_t TimeToTick(int64_t time) { return time * DateTime::kTicksPerMillisecond; }
  static int64_t TickToTime(int64_t ticks) { return ticks / DateTime::kTicksPerMillisecond; }

  // The time as clocks and calendars show it where the servers stand. Days begin and end by it, but it is never sent.
  static int64_t GetServerLocalTime() { return GetTime() + ServerLocalTimeOffset; }
  static DateTime GetServerLocalDateTime() { return ToDateTime(GetServerLocalTime()); }
  static DateTime ToServerLocalDateTime(int64_t time) { return ToDateTime(time + ServerLocalTimeOffset); }
  static DateTime ToServerLocalDateTime(DateTime time) { return time.AddMilliseconds(ServerLocalTimeOffset); }
  // The time as clocks show it where the player is.
  static int64_t ToClientLocalTime(int64_t time) { return time + ToDateTime(time).LocalOffset(); }

  // How many midnights lie between two times: as they are given, or by the servers' calendar.
  static int CalcDays(DateTime from, DateTime to) { return static_cast<int>(to.TotalDays() - from.TotalDays()); }
  static int CalcDaysUtc(DateTime from, DateTime to) {
    return CalcDays(ToServerLocalDateTime(from), ToServerLocalDateTime(to));
  }

  static inline std::atomic<int64_t> ServerLocalTimeOffset = 0;  // from UTC, in milliseconds
  static inline std::atomic<int64_t> TimeOffset = 0;             // from the device's clock to the servers'
  static inline std::atomic<int64_t> PreTime = 0;                // what GetTime gave last
  static inline std::atomic<bool> TimeSynced = false;

 private:
  static float Seconds(int64_t ms) { return std::max(static_cast<float>(ms) / 1000, 0.f); }
};
