#pragma once

#include "core/containers.h"

// What other players have written, made fit to be shown.
struct PlayerText {
  // UTF-16 units
  static constexpr int kMaxNameLength = 24, kMaxTitleLength = 60, kMaxNoticeLength = 120, kMaxLineLength = 400,
                       kMaxLetterLength = 4000;

  // Cuts the text to `length`, and takes out bytes that are no characters. Line breaks are kept in letters only, that
  // is with kMaxLetterLength.
  static Text CleanUp(std::string_view text, int length);
  static Text CleanName(std::string_view name) { return CleanUp(name, kMaxNameLength); }
  static Text Escape(std::string_view text);  // makes the text safe for a label that reads markup
  static Text Trim(std::string_view text);
};
