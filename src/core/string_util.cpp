#include "core/string_util.h"

#include <algorithm>

// How many bytes a character has, by its first one. 1 also for a byte that can't be the first.
static size_t CharacterSize(unsigned char first) {
  if (first < 0xc0) return 1;
  if (first < 0xe0) return 2;
  if (first < 0xf0) return 3;
  return first < 0xf8 ? 4 : 1;
}

char32_t TakeCharacter(std::string_view& text) {
  constexpr char32_t kSmallest[] = {0, 0, 0x80, 0x800, 0x10000};  // character that needs so many bytes
  constexpr char32_t kLargest = 0x10ffff;
  auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  size_t size = CharacterSize(byte(0));
  // The first of several bytes begins with as many ones as there are bytes, and a zero. The rest belongs to the
  // character.
  char32_t character = size > 1 ? byte(0) & (0x7fu >> size) : byte(0);
  bool isValid = size <= text.size();
  for (size_t i = 1; isValid && i < size; ++i) {
    isValid = byte(i) >> 6 == 0b10;  // as all further bytes begin
    character = character << 6 | (byte(i) & 0x3f);
  }
  bool isSurrogate = character >> 11 == 0x1b;  // half of a pair in UTF-16
  if (!isValid || character < kSmallest[size] || character > kLargest || isSurrogate) {
    character = byte(0);
    size = 1;
  }
  text.remove_prefix(size);
  return character;
}

std::string_view StringUtil::Trim(std::string_view text) {
  constexpr std::string_view kBlanks = " \t\r\n";
  text.remove_prefix(std::min(text.size(), text.find_first_not_of(kBlanks)));
  return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}

List<Text> StringUtil::ExplodeString(std::string_view text, std::string_view separator) {
  if (text.empty()) return Absent;
  List<Text> parts;
  while (true) {
    size_t end = separator.empty() ? text.npos : text.find(separator);
    parts.emplace_back(text.substr(0, end));
    if (end == text.npos) return parts;
    text.remove_prefix(end + separator.size());
  }
}

Text StringUtil::ImplodeString(const List<Text>& parts, std::string_view separator) {
  if (parts.empty()) return Absent;
  Text out = Empty;
  for (size_t i = 0; i < parts.size(); ++i) {
    if (i > 0) out += separator;
    out += parts[i];
  }
  return out;
}
