#pragma once
// Texts and their measures, as part of UIUtils.

#include "core/format.h"
#include "core/vector.h"

class Label;
struct TextStyle;

// A length of time in ticks of 100 nanoseconds. Its parts are whole numbers: 0..23 hours and so on.
struct TimeSpan {
  int64_t ticks = 0;
  int64_t TotalSeconds() const { return ticks / DateTime::kTicksPerSecond; }
  int32_t Days() const { return static_cast<int32_t>(TotalSeconds() / 86400); }
  int32_t Hours() const { return static_cast<int32_t>(TotalSeconds() / 3600 % 24); }
  int32_t Minutes() const { return static_cast<int32_t>(TotalSeconds() / 60 % 60); }
  int32_t Seconds() const { return static_cast<int32_t>(TotalSeconds() % 60); }
};

struct UITexts {
  // ---- sizes of texts that aren't laid out yet; tags don't count, and lines end only where the text says so
  static Vector2 CalculatePrintedSize(const Label& text);
  static Vector2 CalculatePrintedSize(std::string_view text, float finalLineHeight, float finalSpacingX,
                                      const TextStyle& style);
  static float GetGlyphWidth(char32_t ch, const TextStyle& style);  // up to the next letter; 0 when no font has it
  static Text StripSymbols(std::string_view text);                  // the text without its tags

  // ---- tags, for labels with markup; a colour is six hexadecimal digits
  static Text BorderText(std::string_view text);
  static Text EncodeColor(Color c);
  static Text ColorPre(std::string_view color);
  static Text ColorPre(Color c);
  static Text ColorPost() { return "</color>"; }
  static Text ColorText(std::string_view color, std::string_view text);
  static Text ColorText(Color c, std::string_view text);
  static uint32_t ColorToInt(Color c);  // red in the highest byte, then green, blue and alpha
  static Text DecimalToHex(uint32_t num);

  // ---- times and lists
  static TimeSpan SecondToSpan(double sec);
  // The hours and minutes of `span`, each with the word for it.
  static Text SpanToString(TimeSpan span, std::string_view hour, std::string_view minute);
  static Text DayToString(int32_t day);  // the name of a day of the week; 0 is Sunday
  static Text DayListToString(const List<int32_t>& list, std::string_view link);
  template <class T>
  static Text ListToString(const List<T>& list, std::string_view link) {
    return Join(list, link, [](const T& item) { return ToText(item); });
  }

 private:
  template <class T, class F>
  static Text Join(const List<T>& list, std::string_view link, F toText) {
    Text joined = Empty;
    for (size_t i = 0; i < list.size(); ++i) joined += (i > 0 ? std::string(link) : "") + toText(list[i]);
    return joined;
  }
};
