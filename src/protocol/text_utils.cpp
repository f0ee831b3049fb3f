#include "protocol/text_utils.h"

#include "core/common_utils.h"
#include "core/string_util.h"
#include "protocol/const.h"
#include "protocol/err_code.h"

// Takes the first character away, and gives how many UTF-16 units it has: a smiley has two.
static int TakeUnits(std::string_view& text) { return TakeCharacter(text) > 0xffff ? 2 : 1; }

int TextUtils::Length(std::string_view text) {
  int length = 0;
  while (!text.empty()) length += TakeUnits(text);
  return length;
}

// A character of two units, of which only the first is to be skipped, stays whole.
std::string_view TextUtils::Skip(std::string_view text, int length) {
  while (!text.empty()) {
    auto rest = text;
    length -= TakeUnits(rest);
    if (length < 0) break;
    text = rest;
  }
  return text;
}

std::string_view TextUtils::Shorten(std::string_view text, int length) {
  return text.substr(0, text.size() - Skip(text, length).size());
}

// The limit of names isn't in UTF-16 units: a Latin letter counts as 1, a Chinese character as 2.
int32_t TextUtils::CheckLength(std::string_view name) {
  if (name.empty()) return ErrCode::PLAYER_NAME_EMPTY;
  return CommonUtils::GetByteCount(name) > Const::NAME_MAX_LENGTH ? ErrCode::PLAYER_NAME_TOO_LONG : 0;
}
