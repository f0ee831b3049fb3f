/*
 * Splits a count of seconds or a TimeSpan into units and writes them as text. The functions for
 * plain seconds build digits, padded through FillZero, while GetTimeSpanFormat picks a wording of
 * LanguageManager by the largest unit reached.
 */
#include "ui/texts/time_format_util.h"

#include "core/language_manager.h"

Text TimeFormatUtil::FillZero(int32_t value) { return Format(value > 9 ? "{0}" : "0{0}", value); }

Text TimeFormatUtil::Second2String(int32_t input, bool autoZero) {
  int32_t hours = input / HOUR, minutes = input / MINUTE - hours * 60;
  Text shown = Empty;
  auto add = [&](int32_t part) {
    if (!shown.empty()) shown += ':';
    shown += autoZero ? FillZero(part) : ToText(part);
  };
  if (hours != 0) add(hours);
  // Minutes of 0 stay once there are hours: 3605 gives 01:00:05, as 01:05 would read as 65
  // seconds.
  if (hours != 0 || minutes != 0) add(minutes);
  add(input % MINUTE);
  return shown;
}

Text TimeFormatUtil::Second2String2(int32_t input, std::string_view format) {
  int32_t hours = input / HOUR;
  const std::pair<char, int32_t> parts[] = {{'h', hours}, {'m', input / MINUTE - hours * 60}, {'s', input % MINUTE}};
  Text shown(format);
  // For 3725, "hh:m:ss" becomes 01:2:05. An h, m or s inside a word of the format is replaced too.
  for (auto& [letter, part] : parts) {
    // The double letters come first, or else each half of them would be replaced.
    for (size_t length : {2, 1}) {
      Text value = length == 2 ? FillZero(part) : ToText(part);
      std::string letters(length, letter);
      for (size_t found = shown.find(letters); found != Text::npos; found = shown.find(letters, found + value.size()))
        shown.replace(found, length, value);
    }
  }
  return shown;
}

Text TimeFormatUtil::GetTimeSpanFormat(TimeSpan timeSpan) {
  int32_t days = timeSpan.Days(), hours = timeSpan.Hours(), minutes = timeSpan.Minutes(), seconds = timeSpan.Seconds();
  // Smaller parts are dropped, not rounded: 90061 seconds pass on 1 day and 1 hour.
  if (days >= 1) return LanguageManager::GetText("time_format_day_hour", days, hours);
  if (hours >= 1) return LanguageManager::GetText("time_format_hour_minute", hours, minutes);
  if (minutes >= 1) return LanguageManager::GetText("time_format_minte_second", minutes, seconds);
  return LanguageManager::GetText("time_format_second", seconds);
}
