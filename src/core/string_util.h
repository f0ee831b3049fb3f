#pragma once
// Splits and joins of texts, and their characters.

#include <string_view>

#include "core/containers.h"

struct StringUtil {
  // The parts between the separators, the empty ones too; absent for an empty text.
  static List<Text> ExplodeString(std::string_view text, std::string_view separator = ";");
  static std::string_view Trim(std::string_view text);  // without the white space around it
  static Text ImplodeString(const List<Text>& parts, std::string_view separator = {});  // absent for no parts
};

// The character that a UTF-8 text begins with, taken off it; what is no character counts byte by byte.
char32_t TakeCharacter(std::string_view& text);
