#include "core/string_util.h"

#include <algorithm>

char32_t TakeCharacter(std::string_view& text) {
  auto byte = [&](size_t i) { return static_cast<unsigned char>(text[i]); };
  constexpr char32_t kLeast[] = {0, 0, 0x80, 0x800, 0x10000};  // of characters in so many bytes
  size_t size = byte(0) < 0xc0 ? 1 : byte(0) < 0xe0 ? 2 : byte(0) < 0xf0 ? 3 : byte(0) < 0xf8 ? 4 : 1;
  char32_t character = size > 1 ? byte(0) & 0x7fu >> size : byte(0);
  bool valid = size <= text.size();
  for (size_t i = 1; valid && i < size; ++i) {
    valid = byte(i) >> 6 == 2;
    character = character << 6 | (byte(i) & 0x3f);
  }
  bool surrogate = character >> 11 == 0x1b;
  if (!valid || character < kLeast[size] || character > 0x10ffff || surrogate) {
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
  for (size_t end = 0; end != text.npos; text.remove_prefix(std::min(text.size(), end + separator.size()))) {
    end = separator.empty() ? text.npos : text.find(separator);
    parts.emplace_back(text.substr(0, end));
  }
  return parts;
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
