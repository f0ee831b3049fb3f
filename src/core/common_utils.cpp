#include "core/common_utils.h"

#include "core/string_util.h"

int CommonUtils::GetByteCount(std::string_view text) {
  int count = 0;
  while (!text.empty()) {
    char32_t character = TakeCharacter(text);
    if (character > 0xffff)
      count += 4;
    else
      count += character > 127 ? 2 : 1;
  }
  return count;
}
