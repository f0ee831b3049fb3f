#pragma once
// An instant as 100-nanosecond ticks since 0001-01-01 00:00, UTC unless its holder says otherwise.

#include <compare>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

struct DateTime {
  static constexpr int64_t kTicksPerMillisecond = 10'000;
  static constexpr int64_t kTicksPerSecond = 10'000'000;
  static constexpr int64_t kTicksPerDay = 86'400 * kTicksPerSecond;
  static constexpr int64_t kUnixEpoch = 719'162 * kTicksPerDay;  // 1970-01-01

  int64_t ticks = 0;

  auto operator<=>(const DateTime&) const = default;

  static DateTime Of(int year, int month, int day, int hour = 0, int minute = 0, int second = 0);
  static DateTime FromMilliseconds(int64_t ms) { return {ms * kTicksPerMillisecond}; }
  static DateTime Now();  // the device's clock, UTC
  // For tests, which hold the device's clock at an instant and move it by hand. Without an instant it runs again.
  static void HoldClock(std::optional<DateTime> now);
  // Reads "2026-12-31" and "2026-12-31 08:30:00", also with "T", "/" and fractions of a second. No zone is added or
  // taken off. Throws for other texts.
  static DateTime Parse(std::string_view text);

  int64_t TotalMilliseconds() const { return ticks / kTicksPerMillisecond; }
  int Year() const;
  int Month() const;
  int Day() const;
  int Hour() const { return static_cast<int>(ticks / (3600 * kTicksPerSecond) % 24); }
  int Minute() const { return static_cast<int>(ticks / (60 * kTicksPerSecond) % 60); }
  int Second() const { return static_cast<int>(ticks / kTicksPerSecond % 60); }
  int DayOfWeek() const { return static_cast<int>((ticks / kTicksPerDay + 1) % 7); }  // 0 is Sunday
  int64_t TotalDays() const { return ticks / kTicksPerDay; }                          // whole days since year 1
  DateTime Date() const { return {TotalDays() * kTicksPerDay}; }
  DateTime AddMilliseconds(int64_t ms) const { return {ticks + ms * kTicksPerMillisecond}; }
  int64_t LocalOffset() const;  // milliseconds that the device's own zone adds to UTC at this instant
  DateTime AddDays(int64_t days) const { return {ticks + days * kTicksPerDay}; }

  // yyyy, MM, dd, HH, mm and ss are replaced by their numbers, with as many digits as letters. The rest stays as it is.
  std::string ToString(std::string_view format = "yyyy-MM-dd HH:mm:ss") const;
};
