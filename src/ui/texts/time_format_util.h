#pragma once
#include "ui/texts/ui_texts.h"

// Lengths of time as short texts.
struct TimeFormatUtil {
  static constexpr int32_t HOUR = 3600, MINUTE = 60;
  static Text FillZero(int32_t value);
  static Text Second2String(int32_t input, bool autoZero);  // 01:02:05 or 1:2:5, without hours and minutes of 0
  static Text Second2String2(int32_t input, std::string_view format);  // hh, h, mm, m, ss and s are filled in
  static Text GetTimeSpanFormat(TimeSpan timeSpan);                    // its two largest parts, in words
};
