#pragma once
// What other players have written, made fit to be shown.

#include "core/containers.h"

struct PlayerText {
  // How much of each kind of text is shown at most, in UTF-16 units.
  static constexpr int kMaxNameLength = 24;
  static constexpr int kMaxTitleLength = 60;
  static constexpr int kMaxNoticeLength = 120;
  static constexpr int kMaxLineLength = 400;  // of a chat
  static constexpr int kMaxLetterLength = 4000;

  // Cuts the text to `length`. Damaged characters become "?", and control characters blanks. Line breaks are kept in
  // letters only, that is with kMaxLetterLength.
  static Text CleanUp(std::string_view text, int length);
  static Text Escape(std::string_view text);  // makes the text safe for a label that reads markup
  // The name of a player, guild or team, fit for every label.
  static Text CleanName(std::string_view name) { return Escape(CleanUp(name, kMaxNameLength)); }
  static Text Trim(std::string_view text);
};
