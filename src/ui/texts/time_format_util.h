#pragma once
#include "core/containers.h"
#include "ui/texts/time_span.h"

// Lengths of time as short texts.
struct TimeFormatUtil {
  static constexpr int32_t HOUR = 3600, MINUTE = 60;
  static Text FillZero(int32_t value);  // two digits: 5 is 05
  // Seconds as 01:02:05, or as 1:2:5 without `autoZero`. Hours and minutes of 0 are left out.
  static Text Second2String(int32_t input, bool autoZero);
  // Fills hh, h, mm, m, ss and s in `format` with the hours, minutes and seconds of `input` seconds.
  static Text Second2String2(int32_t input, std::string_view format);
  static Text GetTimeSpanFormat(TimeSpan timeSpan);  // its two largest parts, in words
};
