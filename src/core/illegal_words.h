#pragma once
// Words that players may not write in names and messages. Small and capital letters count as the same.

#include <string_view>

#include "core/containers.h"

struct IllegalWordManager {
  static void Init();  // reads illegal_word.txt, which has one word a line
  // False when the name has a banned word, a control character or a bracket that texts use for markup: <>[].
  static bool IsValidName(std::string_view name);
  static Text FiltrateSensitiveWord(std::string_view text);  // puts a * for each character of a banned word
};
