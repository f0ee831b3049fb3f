#include "server/names.h"

#include "core/string_util.h"
#include "server/front/server_front.h"
#include "social/player_text.h"

// Characters without a width. They also join emojis, so that they may stand in a name, but not alone.
static bool IsInvisible(char32_t character) {
  bool joinsOrTurns = character >= 0x200B && character <= 0x200F;
  return joinsOrTurns || character == 0x2060 || character == 0xFEFF || character == 0x00AD;
}

void RequireVisibleName(const Text& name, int32_t emptyCode, int32_t illegalCode) {
  Text trimmed = PlayerText::Trim(name);
  bool isVisible = false;
  for (std::string_view rest = trimmed; !rest.empty();) isVisible |= !IsInvisible(TakeCharacter(rest));
  Require(isVisible, emptyCode);
  Require(trimmed == name, illegalCode);  // With blanks around it, it looks like another player's.
}
