#pragma once
// Splits and joins of texts, and their characters.

#include <string_view>

#include "core/containers.h"

struct StringUtil {
  // The parts between the separators, the empty ones included. Absent for an empty text.
  static List<Text> ExplodeString(std::string_view text, std::string_view separator = ";");
  static std::string_view Trim(std::string_view text);  // without the white space around it
  static Text ImplodeString(const List<Text>& parts, std::string_view separator = {});  // absent for no parts
};

// Takes the first character off a UTF-8 text, which mustn't be empty. A byte that belongs to no valid character is
// given as it is.
char32_t TakeCharacter(std::string_view& text);

// Calls line(text) for each line, ended by LF or CR LF. What it gets points into the text.
template <class F>
void ForEachLine(std::string_view text, F&& line) {
  constexpr std::string_view kUtf8Mark = "\xEF\xBB\xBF";  // Some programs put it before the first line.
  if (text.starts_with(kUtf8Mark)) text.remove_prefix(kUtf8Mark.size());
  while (!text.empty()) {
    auto end = text.find('\n');
    auto lineText = text.substr(0, end);
    text.remove_prefix(end == text.npos ? text.size() : end + 1);
    if (lineText.ends_with('\r')) lineText.remove_suffix(1);
    line(lineText);
  }
}
