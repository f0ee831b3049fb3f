#include "core/common_utils.h"

#include "core/string_util.h"

int CommonUtils::GetByteCount(std::string_view text) {
  constexpr char32_t kLastAscii = 0x7f;
  constexpr char32_t kLastOfOneUnit = 0xffff;  // What lies behind it, as smileys do, takes two units in UTF-16.
  int count = 0;
  while (!text.empty()) {
    char32_t character = TakeCharacter(text);
    if (character <= kLastAscii)
      count += 1;
    else
      count += character <= kLastOfOneUnit ? 2 : 4;  // 2 for each unit
  }
  return count;
}
