#include "protocol/player_text.h"

#include "core/string_util.h"
#include "protocol/text_utils.h"

Text PlayerText::CleanUp(std::string_view text, int length) {
  bool mayHaveLines = length == kMaxLetterLength;
  Text clean = Empty;
  text = TextUtils::Shorten(text, length);
  while (!text.empty()) {
    std::string_view before = text;
    char32_t character = TakeCharacter(text);
    std::string_view bytes = before.substr(0, before.size() - text.size());
    // Characters beyond ASCII have several bytes. A single one is what is left of a damaged character.
    bool isDamaged = bytes.size() == 1 && static_cast<uint8_t>(bytes[0]) > 0x7F;
    bool isAllowedBreak = character == U'\n' && mayHaveLines;
    if (isDamaged)
      clean += "?";
    else if (character < U' ' && !isAllowedBreak)
      clean += " ";
    else
      clean += bytes;
  }
  return clean;
}

// Markup stands between < and >. The wide forms of these signs look much the same, and mean nothing to a label.
Text PlayerText::Escape(std::string_view text) {
  Text plain = Empty;
  for (char c : text) {
    if (c == '<')
      plain += "＜";
    else if (c == '>')
      plain += "＞";
    else
      plain += c;
  }
  return plain;
}

// Takes off the blanks at both ends. As they can be of several kinds, it goes on until nothing has changed.
Text PlayerText::Trim(std::string_view text) {
  for (size_t before = 0; before != text.size();) {
    before = text.size();
    for (std::string_view blank : {" ", "\t", "\r", "\n", "\u00A0", "\u3000"}) {
      while (text.starts_with(blank)) text.remove_prefix(blank.size());
      while (text.ends_with(blank)) text.remove_suffix(blank.size());
    }
  }
  return Text(text);
}
