#pragma once

#include "core/containers.h"

// What other players have written, made fit to be shown.
struct PlayerText {
  static constexpr int kName = 24, kTitle = 60, kNotice = 120, kLine = 400, kLetter = 4000;  // UTF-16 units

  // At most so long, on one line unless it is a letter, and without bytes that are no characters.
  static Text Tame(std::string_view text, int length);
  static Text Name(std::string_view name) { return Tame(name, kName); }
  static Text Escape(std::string_view text);  // for a label with markup
  static Text Trim(std::string_view text);
};
