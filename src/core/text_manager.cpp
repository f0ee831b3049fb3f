/*
 * Keeps two static tables: messages by experience threshold, and banned words by first character.
 * Each Init fills a local container and moves it into the static one last, so a load that throws
 * leaves the earlier content in place. Both word checks fold their text with ToSmallLetters and
 * then ask BannedLength at one position after another. Until Init has run, no message is found and
 * no word is banned.
 */
#include "core/text_manager.h"

#include <algorithm>
#include <map>
#include <string>
#include <unordered_map>

#include "core/codec.h"
#include "core/config_steps.h"
#include "core/language_manager.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"
#include "core/table.h"

CONFIG_STEP(TextManager)
CONFIG_STEP(IllegalWordManager)

namespace {

struct ExpMessage {
  int32_t Exp = 0;
  Text Message;  // the key of its text
  DESCRIBE(ExpMessage, Exp, Message)
  COLUMN_NAMES(Message = text)
};
// Ordered by threshold, which the upper_bound in GetExpMessage relies on.
std::map<int32_t, Text> sExpMessages;

// Folded to small letters, by their first character; the longest first.
using Words = std::unordered_map<char32_t, std::vector<std::u32string>>;
Words sBannedWords;

// Gives one element per character taken, so index i here is the i-th character that TakeCharacter
// finds in the original; FiltrateSensitiveWord walks both side by side. Only A to Z are folded,
// other capitals stay as they are.
std::u32string ToSmallLetters(std::string_view text) {
  std::u32string out;
  while (!text.empty()) {
    char32_t c = TakeCharacter(text);
    out += c >= 'A' && c <= 'Z' ? c + 32 : c;
  }
  return out;
}

// The length of the banned word that begins at this character, 0 when none does.
size_t BannedLength(std::u32string_view text) {
  // The text must not be empty, as its first character picks the list.
  auto words = sBannedWords.find(text[0]);
  if (words == sBannedWords.end()) return 0;
  // Init has sorted the list by falling length, so the first match is the longest one.
  for (auto& word : words->second)
    if (text.starts_with(word)) return word.size();
  return 0;
}

}  // namespace

void TextManager::Init() {
  std::map<int32_t, Text> messages;
  // When a threshold is repeated, the later row wins.
  for (auto& row : ReadRows<ExpMessage>("AssetBundles/Config/exp_message.csv")) messages[row.Exp] = row.Message;
  sExpMessages = std::move(messages);
}

Text TextManager::GetExpMessage(int32_t exp) {
  // The first threshold beyond exp; the one before it has been reached. With thresholds 10 and 50,
  // 30 finds 50 and steps back to 10, while 5 finds 10, the first, and gives the empty text.
  auto above = sExpMessages.upper_bound(exp);
  return above == sExpMessages.begin() ? Text(Empty) : LanguageManager::GetText(std::prev(above)->second);
}

void IllegalWordManager::Init() {
  Words words;
  for (auto& line : ResouceUtils::LoadLines("AssetBundles/Config/illegal_word.txt")) {
    auto word = ToSmallLetters(line);
    // For a line of nothing but blanks this erases everything. The next search then gives npos,
    // which plus 1 wraps to 0, so the word stays empty and is dropped.
    word.erase(0, word.find_first_not_of(U" \t"));
    word.erase(word.find_last_not_of(U" \t") + 1);
    if (!word.empty()) words[word[0]].push_back(std::move(word));
  }
  for (auto& [first, same] : words)
    std::sort(same.begin(), same.end(), [](auto& a, auto& b) { return a.size() > b.size(); });
  sBannedWords = std::move(words);
}

bool IllegalWordManager::IsValidName(std::string_view name) {
  auto text = ToSmallLetters(name);
  for (size_t i = 0; i < text.size(); ++i) {
    bool control = text[i] < 0x20 || (text[i] >= 0x7f && text[i] < 0xa0);
    if (control || std::u32string_view(U"<>[]").find(text[i]) != std::u32string_view::npos) return false;
    if (BannedLength(std::u32string_view(text).substr(i)) > 0) return false;
  }
  return true;
}

Text IllegalWordManager::FiltrateSensitiveWord(std::string_view text) {
  auto folded = ToSmallLetters(text);
  Text out = Empty;
  size_t banned = 0;  // up to this character
  for (size_t i = 0; !text.empty(); ++i) {
    // The end only moves forward, so overlapping words are covered together: with "abc" and "cd"
    // banned, "abcd" reaches 3 at index 0 and 4 at index 2, and becomes "****".
    banned = std::max(banned, i + BannedLength(std::u32string_view(folded).substr(i)));
    auto rest = text;
    TakeCharacter(rest);
    if (i < banned)
      out += '*';
    else
      out += text.substr(0, text.size() - rest.size());
    text = rest;
  }
  return out;
}
