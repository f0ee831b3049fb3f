#pragma once
// Lengths and cuts of the texts that players write. A length counts UTF-16 units, as the servers' limits do; a cut
// falls between characters.

#include <cstdint>
#include <string_view>

struct TextUtils {
  static int Length(std::string_view text);
  // At most so many units from the start, or all but so many.
  static std::string_view Shorten(std::string_view text, int length);
  static std::string_view Skip(std::string_view text, int length);
  static int32_t CheckLength(std::string_view name);  // the error of an empty or too long name, 0 of a good one
};
