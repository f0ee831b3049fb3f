#pragma once
#include "core/date_time.h"

// A length of time in ticks of 100 nanoseconds. Its parts are whole numbers: 0..23 hours and so on.
struct TimeSpan {
  int64_t ticks = 0;
  int64_t TotalSeconds() const { return ticks / DateTime::kTicksPerSecond; }
  int32_t Days() const { return static_cast<int32_t>(TotalSeconds() / 86400); }
  int32_t Hours() const { return static_cast<int32_t>(TotalSeconds() / 3600 % 24); }
  int32_t Minutes() const { return static_cast<int32_t>(TotalSeconds() / 60 % 60); }
  int32_t Seconds() const { return static_cast<int32_t>(TotalSeconds() % 60); }
};
