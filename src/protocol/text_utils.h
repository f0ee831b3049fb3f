#pragma once
// Lengths and cuts of the texts that players write. A length counts UTF-16 units, as the servers' limits do; a cut
// falls between characters.

#include <cstdint>
#include <string_view>

struct TextUtils {
  static int Length(std::string_view text);
  static std::string_view Shorten(std::string_view text, int length);  // the first `length` units, or the whole text
  static std::string_view Skip(std::string_view text, int length);     // the text without its first `length` units
  static int32_t CheckLength(std::string_view name);  // the error code for an empty or too long name, 0 for a good one
};
