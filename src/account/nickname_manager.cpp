#include "account/nickname_manager.h"

#include <array>

#include "core/config_steps.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/resouce_utils.h"
#include "core/string_util.h"

CONFIG_STEP(NicknameManager)

namespace {
// The lists of words. Count is how many there are.
enum Words { Adjectives, ShortAdjectives, Verbs, Nouns, ShortNouns, Links, Suffixes, Count, None = Count };

// Each rule takes a word of each of its lists. None stands behind the last one.
constexpr Words kRules[][4] = {{Adjectives, Nouns, None, None},
                               {Nouns, Nouns, None, None},
                               {ShortAdjectives, Links, Nouns, None},
                               {ShortNouns, Verbs, ShortNouns, None},
                               {Verbs, Nouns, None, None},
                               {ShortAdjectives, Nouns, Suffixes, None},
                               {ShortNouns, Nouns, Suffixes, None},
                               {ShortAdjectives, Links, ShortNouns, Suffixes},
                               {Verbs, ShortNouns, Suffixes, None}};
constexpr std::pair<std::string_view, Words> kTags[] = {
    {"adj", Adjectives}, {"v", Verbs}, {"n", Nouns}, {"link", Links}, {"postfix", Suffixes}};

std::array<List<Text>, Count> sWords;

// Whether the word is at most four columns wide. What isn't plain Latin takes two columns a character.
bool IsShort(std::string_view word) {
  int width = 0;
  while (!word.empty()) width += TakeCharacter(word) < 128 ? 1 : 2;
  return width <= 4;
}

template <class F>
void ForEachWord(std::string_view line, F&& use) {
  constexpr std::string_view kBlanks = " \t";
  size_t start = line.find_first_not_of(kBlanks);
  while (start != line.npos) {
    size_t end = std::min(line.find_first_of(kBlanks, start), line.size());
    use(line.substr(start, end - start));
    start = line.find_first_not_of(kBlanks, end);
  }
}
}  // namespace

// Reads the words of the player's language: at the start, and again when he chooses another one.
void NicknameManager::Init() {
  sWords = {};
  Words section = Nouns;
  Text language = KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE);
  for (std::string_view line : ResouceUtils::LoadLines("AssetBundles/Config/nickname_" + language + ".txt")) {
    line.remove_prefix(std::min(line.find_first_not_of(" \t"), line.size()));
    if (line.starts_with('#')) {  // names the kind of the words that follow
      ForEachWord(line.substr(1), [&](auto word) {
        for (auto& [tag, words] : kTags)
          if (word == tag) section = words;
      });
      continue;
    }
    ForEachWord(line, [&](auto word) {
      sWords[section].push_back(Text(word));
      if (section == Adjectives && IsShort(word)) sWords[ShortAdjectives].push_back(Text(word));
      if (section == Nouns && IsShort(word)) sWords[ShortNouns].push_back(Text(word));
    });
  }

  // A rule is drawn the more often, the more names it can make.
  Selector = {};
  for (auto& rule : kRules) {
    int64_t names = 1;
    for (Words words : rule)
      if (words != None) names *= sWords[words].Count();
    Selector.Add(names);
  }
}

// Draws one of the rules, and a word from each of its lists. "" when the language has no words.
Text NicknameManager::GetRandomName() {
  Text name = "";
  if (Selector.TotalWeight() == 0) return name;
  for (Words words : kRules[Selector.SelectIndexByWeight()])
    if (words != None) name += sWords[words][RandomUtils::Range(0, sWords[words].Count())];
  return name;
}
