#pragma once
// Lengths, cuts and splits of texts. A length counts UTF-16 units, as the servers' limits do; a cut
// falls between characters.

#include <string_view>

#include "core/containers.h"

struct TextUtils {
  static int Length(std::string_view text);
  // At most so many units from the start, or all but so many.
  static std::string_view Cut(std::string_view text, int length);
  static std::string_view Skip(std::string_view text, int length);
  // What a name's length makes of it: 404 PLAYER_NAME_EMPTY, 405 PLAYER_NAME_TOO_LONG or 0.
  static int CheckLength(std::string_view name);
};

struct StringUtil {
  // The parts between the separators, the empty ones too; absent for an empty text.
  static List<Text> ExplodeString(std::string_view text, std::string_view separator = ";");
  static std::string_view Trim(std::string_view text);  // without the white space around it
  static Text ImplodeString(const List<Text>& parts, std::string_view separator = {});  // absent for no parts
};

// The character that a UTF-8 text begins with, taken off it; what is no character counts byte by byte.
char32_t TakeCharacter(std::string_view& text);
