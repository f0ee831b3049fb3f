#pragma once
#include <string_view>

#include "core/containers.h"

// The messages that greet a new amount of experience.
struct TextManager {
  static void Init();
  static Text GetExpMessage(int32_t exp);  // of the highest threshold reached, empty below the first
};

// Words that players may not write. Capital and small letters are the same to it.
struct IllegalWordManager {
  static void Init();  // one word a line
  // False for a banned word, a control character or a bracket of the markup in texts: <>[].
  static bool IsValidName(std::string_view name);
  static Text FiltrateSensitiveWord(std::string_view text);  // each character of a banned word becomes *
};
