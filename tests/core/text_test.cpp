/*
 * Checks translated texts, banned words, splitting and joining, and the stored settings. The
 * language tests share a fixture that serves small tables from memory and loads them before each
 * test. The chosen language lives in KeyValueStore, which outlasts a single test, so changes there
 * have to be undone.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "core/illegal_words.h"
#include "core/language_manager.h"
#include "core/register_class.h"
#include "core/string_util.h"
#include "support/core.h"

namespace {

ENUM(KeyReason, Win, Lose)
CONSTANTS(Errors, UNHANDLED_EXCEPTION = 101, PAY_USED = 1807, GIFT_LATER = 1807, NO_TEXT = 7)

constexpr auto kTexts = "AssetBundles/Config/text.csv", kLanguages = "AssetBundles/Config/language_list.csv";

// The key "old" is in both tables with different texts, so a test can tell which table an answer
// came from.
struct TextTest : testing::Test {
  TextFiles files{{"text_launch.csv", "string,string,string\nkey,zh_CN,en\nstart,开始,Start\nold,旧,Old\n"},
                  {kTexts,
                   "string,string,string\nkey,zh_CN,en\nold,新,New\nhello,你好 {0},Hello {0}\n"
                   "KeyReason.Win,胜利,\nUNHANDLED_EXCEPTION,出错,Failed {0}\nGIFT_LATER,稍后 {0} {1},\n"},
                  {kLanguages, "string,string\nlanguage,desc\nzh_CN,中文\nen,English\n"}};
  LogLines log;
  // The error codes are handed over before Init; files is a member, so the tables are in place by
  // then.
  TextTest() {
    LanguageManager::ErrorCodes = Errors::List();
    LanguageManager::Init();
  }
  // Without this the next test would start in English instead of the default zh_CN.
  ~TextTest() { KeyValueStore::Delete("language"); }
};

TEST_F(TextTest, FollowTheStoredLanguageAndFallBackToTheKey) {
  EXPECT_EQ(LanguageManager::GetText("hello", "A"), "你好 A");
  EXPECT_EQ(LanguageManager::GetText("old"), "新");  // the later table wins
  EXPECT_EQ(LanguageManager::GetText("start"), "开始");
  // The stored language takes effect at the next GetText, with no new Init.
  KeyValueStore::SetText("language", "en");
  EXPECT_EQ(LanguageManager::GetText("hello", "A"), "Hello A");
  // The English cell for this key is empty, so the key itself is shown rather than the Chinese
  // text.
  EXPECT_EQ(LanguageManager::GetEnumName(KeyReason::Win), "KeyReason.Win");
  EXPECT_EQ(LanguageManager::GetText("nobody knows"), "nobody knows");
  EXPECT_EQ(LanguageManager::GetText(""), "");
  EXPECT_EQ(LanguageManager::FindTextByKey("l"), (List<Text>{"old", "hello"}));
  EXPECT_EQ(LanguageManager::LanguageDict.at("en").At<Text>("desc"), "English");
}

// Code 7 has a name but no text, so the name is shown. Code 8 has no name and gets the text of
// UNHANDLED_EXCEPTION with its place unfilled; the switch to English is needed because only that
// text has a place.
TEST_F(TextTest, ErrorsAreKnownByTheLastNameOfTheirCode) {
  EXPECT_EQ(LanguageManager::GetErrorCode(1807), "GIFT_LATER");
  EXPECT_EQ(LanguageManager::GetErrTextParam(1807, {"1"}), "稍后 1 {1}");
  EXPECT_EQ(LanguageManager::GetErrText(7), "NO_TEXT");
  EXPECT_EQ(LanguageManager::GetErrorCode(8), "");
  KeyValueStore::SetText("language", "en");
  EXPECT_EQ(LanguageManager::GetErrTextParam(8, {"1"}), "Failed {0}");
}

// A failed Init keeps the texts loaded before. LaunchInit then reads the launch table alone, which
// brings back its older text for the key.
TEST_F(TextTest, ABrokenTableLeavesTheTextsThereWere) {
  files.erase(kTexts);
  EXPECT_THROW(LanguageManager::Init(), AccessError);
  EXPECT_EQ(LanguageManager::GetText("old"), "新");
  LanguageManager::LaunchInit();
  EXPECT_EQ(LanguageManager::GetText("old"), "旧");
}

// The longest word wins, so BADger gets six stars and not three, and stars are counted by
// character: 坏人 gets two. The blank line in the list isn't a word. Names also fail on characters
// such as <, ] and control characters.
TEST_F(TextTest, BannedWordsAreFoundInAnyCaseAndStarred) {
  files["AssetBundles/Config/illegal_word.txt"] = "Bad\r\nbadger\r\n\r\n坏人\n";
  IllegalWordManager::Init();
  EXPECT_EQ(IllegalWordManager::FiltrateSensitiveWord("a BADger, 坏人é and bad"), "a ******, **é and ***");
  EXPECT_EQ(IllegalWordManager::FiltrateSensitiveWord(Text()), "");
  EXPECT_TRUE(IllegalWordManager::IsValidName("ba d 坏"));
  for (auto name : {"xbaD", "a<b", "a]", "a\nb", "\x7f"}) EXPECT_FALSE(IllegalWordManager::IsValidName(name)) << name;
}

TEST(StringUtil, SplitsAndJoins) {
  // Separators at the ends and side by side give empty parts, so three parts around a and b are
  // empty.
  EXPECT_EQ(StringUtil::ExplodeString(";a;;b;"), (List<Text>{"", "a", "", "b", ""}));
  EXPECT_EQ(StringUtil::ExplodeString("a, b", ", "), (List<Text>{"a", "b"}));
  EXPECT_TRUE(StringUtil::ExplodeString("").IsAbsent());
  EXPECT_EQ(StringUtil::ImplodeString({"a", Text(), "b"}, ","), "a,,b");
  EXPECT_TRUE(StringUtil::ImplodeString({}).IsAbsent());
}

TEST(KeyValueStore, KeepsWhatWasFlushed) {
  auto folder = std::filesystem::path(testing::TempDir()) / "store_test";
  auto file = folder / "settings.json";
  // Clears what an earlier run left, so Save must also cope with a folder that isn't there yet.
  std::filesystem::remove_all(folder);
  KeyValueStore::Open(file);
  KeyValueStore::SetInt("count", 3);
  KeyValueStore::SetFloat("sound", 0.75f);
  KeyValueStore::SetText("name", "é\n\"");
  KeyValueStore::SetText("broken", "\xe4\xb8 \xed\xa0\x80");  // no UTF-8: the file can be read all the same
  EXPECT_TRUE(KeyValueStore::Save());
  KeyValueStore::SetInt("count", 4);
  // Opening the file again drops the unsaved 4 and brings back the saved 3.
  KeyValueStore::Open(file);
  EXPECT_EQ(KeyValueStore::GetInt("count"), 3);
  EXPECT_EQ(KeyValueStore::GetFloat("sound"), 0.75f);
  EXPECT_EQ(KeyValueStore::GetText("name"), "é\n\"");
  // Each invalid byte becomes one replacement character: two for the cut sequence and three for
  // the encoded surrogate.
  EXPECT_EQ(KeyValueStore::GetText("broken"), "\ufffd\ufffd \ufffd\ufffd\ufffd");
  // A value of another type counts as missing, so the default is returned.
  EXPECT_EQ(KeyValueStore::GetInt("name", 9), 9);
  KeyValueStore::Delete("name");
  EXPECT_FALSE(KeyValueStore::Has("name"));

  // The temporary stream closes at the end of this statement, so the text is on disk before Open
  // reads it.
  std::ofstream(file) << "{\"count\": ";  // a broken file is put aside, not written over
  LogLines log;
  KeyValueStore::Open(file);
  EXPECT_FALSE(KeyValueStore::Has("count"));
  EXPECT_EQ(log.Errors().size(), 1u);
  EXPECT_TRUE(std::filesystem::exists(folder / "settings.json.broken"));

  // A plain file stands where a folder is needed, so Save has to fail, but the value stays
  // readable in memory.
  std::ofstream(folder / "no folder") << "x";
  KeyValueStore::Open(folder / "no folder" / "settings.json");
  KeyValueStore::SetInt("count", 5);
  EXPECT_FALSE(KeyValueStore::Save());
  EXPECT_EQ(KeyValueStore::GetInt("count"), 5);
  KeyValueStore::Open({});
}

}  // namespace
