#include "core/illegal_words.h"

#include <algorithm>
#include <string>
#include <unordered_map>

#include "core/config_steps.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"

CONFIG_STEP(IllegalWordManager)

namespace {

// The words in small letters, by their first character, the longest ones first.
using Words = std::unordered_map<char32_t, std::vector<std::u32string>>;
Words sBannedWords;

std::u32string ToSmallLetters(std::string_view text) {
  std::u32string out;
  while (!text.empty()) {
    char32_t c = TakeCharacter(text);
    out += c >= 'A' && c <= 'Z' ? c + ('a' - 'A') : c;
  }
  return out;
}

// The length of the banned word that the text begins with, or 0.
size_t BannedLength(std::u32string_view text) {
  auto words = sBannedWords.find(text[0]);  // those with this first character, the longest ones first
  if (words == sBannedWords.end()) return 0;
  for (auto& word : words->second)
    if (text.starts_with(word)) return word.size();
  return 0;
}

}  // namespace

void IllegalWordManager::Init() {
  Words words;
  for (auto& line : ResouceUtils::LoadLines("AssetBundles/Config/illegal_word.txt")) {
    auto word = ToSmallLetters(line);
    word.erase(0, word.find_first_not_of(U" \t"));
    word.erase(word.find_last_not_of(U" \t") + 1);
    if (!word.empty()) words[word[0]].push_back(std::move(word));
  }
  // The longest ones come first, so that BannedLength finds the whole of a word that begins with another one.
  for (auto& [firstCharacter, list] : words)
    std::sort(list.begin(), list.end(), [](auto& a, auto& b) { return a.size() > b.size(); });
  sBannedWords = std::move(words);
}

bool IllegalWordManager::IsValidName(std::string_view name) {
  auto text = ToSmallLetters(name);
  for (size_t i = 0; i < text.size(); ++i) {
    bool isControl = text[i] < 0x20 || (text[i] >= 0x7f && text[i] < 0xa0);
    bool isMarkup = std::u32string_view(U"<>[]").find(text[i]) != std::u32string_view::npos;
    if (isControl || isMarkup) return false;
    if (BannedLength(std::u32string_view(text).substr(i)) > 0) return false;
  }
  return true;
}

Text IllegalWordManager::FiltrateSensitiveWord(std::string_view text) {
  auto smallLetters = ToSmallLetters(text);
  Text out = Empty;
  size_t bannedEnd = 0;  // index of the character behind the last banned word so far
  for (size_t i = 0; !text.empty(); ++i) {
    bannedEnd = std::max(bannedEnd, i + BannedLength(std::u32string_view(smallLetters).substr(i)));
    auto rest = text;
    TakeCharacter(rest);
    if (i < bannedEnd)
      out += '*';
    else
      out += text.substr(0, text.size() - rest.size());
    text = rest;
  }
  return out;
}
