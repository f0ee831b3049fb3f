/*
 * Checks text formatting with a table of calls and expected results, covering numbers, dates,
 * enums, decimals and malformed patterns.
 */
#include "core/format.h"

#include <gtest/gtest.h>

#include "core/describe.h"

namespace {

ENUM(Medal, Gold, Silver)

TEST(Format, FillsWhatFitsAndLeavesTheRest) {
  DateTime date = DateTime::Of(2031, 2, 3, 4, 5, 6);
  // Inserted text isn't scanned again, so an argument "{1}" stays as it is. Doubled braces give
  // one brace, while unclosed places and those without an argument are left standing. Rounding
  // goes by the decimal digits: 2.675 gives 2.68, and -0.04 with one digit gives 0.0 without a
  // sign. Unknown formats and absurd widths fall back to the plain value.
  struct {
    Text shown;
    const char* expected;
  } cases[] = {
      {Format("{1}/{0}", 10, 3), "3/10"},
      {Format("{0} {0}", Text("{1}"), 5), "{1} {1}"},
      {Format("{{{0}}} }{ {2} {x} {0", 7, 8), "{7} }{ {2} {x} {0"},
      {Format("{0:D2}:{1:D2}", 3, 12), "03:12"},
      {Format("{0:P} {1:P0}", 0.12345, 1), "12.35% 100%"},
      {Format("{0:F2} {1:F0} {2:F1}", 2.675, 0.5f, -0.04), "2.68 1 0.0"},
      {Format("{0:#0.##}|{1:#0.##}|{2:#0.###}|{3:#.##}", 12.5f, 0.0999f, -0.0123f, 0.5), "12.5|0.1|-0.012|.5"},
      {Format("{0:000.0} m", 7.25), "007.3 m"},
      {Format("{0:X6} {0:F}", 255), "0000FF 255.00"},
      {Format("{0} {1} {2} {3}", 33.3f, 0.1 + 0.2, 1e7f, 1 / 3.f), "33.3 0.3 10000000 0.3333333"},
      {Format("{0:nothing} {1:D999999999999}", 1.5, 2), "1.5 2"},
      {Format("{0:yyyy/MM/dd HH:mm:ss} {0:MM月dd日}", date), "2031/02/03 04:05:06 02月03日"},
      {Format("{0} {1} {2}", Medal::Silver, true, Decimal::Parse("6.50")), "Silver True 6.50"},
      {Format("{0}{1}", -9'223'372'036'854'775'807 - 1, Text()), "-9223372036854775808"},
      {ToText(0.999f, "F2"), "1.00"},
  };
  for (auto& [shown, expected] : cases) EXPECT_EQ(shown, expected);
}

}  // namespace
