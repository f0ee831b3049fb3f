#include "server/names.h"

#include <cstdlib>

#include "core/string_util.h"
#include "protocol/player_text.h"
#include "server/front/server_front.h"

// Blanks of all scripts, and characters without a width. Some of them join emojis, so that they may stand in a name,
// but not alone.
static bool IsInvisible(char32_t character) {
  struct Range {
    char32_t first, last;
  };
  static constexpr Range kInvisible[] = {
      {0x0000, 0x0020}, {0x007F, 0x00A0}, {0x00AD, 0x00AD}, {0x034F, 0x034F}, {0x061C, 0x061C}, {0x115F, 0x1160},
      {0x17B4, 0x17B5}, {0x180B, 0x180F}, {0x2000, 0x200F}, {0x2028, 0x202F}, {0x205F, 0x206F}, {0x2800, 0x2800},
      {0x3000, 0x3000}, {0x3164, 0x3164}, {0xFE00, 0xFE0F}, {0xFEFF, 0xFEFF}, {0xFFA0, 0xFFA0}, {0xE0000, 0xE0FFF}};
  return std::ranges::any_of(kInvisible,
                             [=](Range range) { return range.first <= character && character <= range.last; });
}

void RequireVisibleName(const Text& name, int32_t emptyCode, int32_t illegalCode) {
  Text trimmed = PlayerText::Trim(name);
  bool isVisible = false;
  // TakeCharacter takes the first character off `rest`.
  for (std::string_view rest = trimmed; !rest.empty();) isVisible |= !IsInvisible(TakeCharacter(rest));
  Require(isVisible, emptyCode);
  Require(trimmed == name, illegalCode);  // With blanks around it, it looks like another player's.
}

const char* InServersLanguage(const char* english, const char* chinese) {
  const char* language = std::getenv("ARENA_FIRST_LANGUAGE");
  return language && std::string_view(language).starts_with("zh") ? chinese : english;
}
