#pragma once

#include "core/containers.h"

// What other players have written, made fit to be shown.
struct PlayerText {
  static constexpr int kMaxNameLength = 24, kMaxTitleLength = 60, kMaxNoticeLength = 120, kMaxLineLength = 400,
                       kMaxLetterLength = 4000;  // UTF-16 units

  // At most so long, on one line unless it is a letter, and without bytes that are no characters.
  static Text CleanUp(std::string_view text, int length);
  static Text CleanName(std::string_view name) { return CleanUp(name, kMaxNameLength); }
  static Text Escape(std::string_view text);  // for a label with markup
  static Text Trim(std::string_view text);
};
