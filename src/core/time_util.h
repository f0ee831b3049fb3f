#pragma once
// The device's own clock, in milliseconds since 1970-01-01 UTC. TimeManager is the servers' clock.

#include <string_view>

#include "core/containers.h"
#include "core/date_time.h"

struct TimeUtil {
  static int64_t GetTime();
  // Now, in the format of DateTime::ToString, as clocks show it where the player is. The device's time zone is read
  // only once.
  static Text GetTimeDesc(std::string_view format);
  static int GetWeekOfYear(DateTime date);  // Week 1 is the one with the 1st of January. Weeks begin on Monday.
};
