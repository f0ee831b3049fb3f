/*
 * Checks the lookups that turn experience, scores and word lists into levels, ranks and nicknames,
 * mostly at the edges of their tables. The managers are static and keep what Init last read, so a
 * test that changes an entry of files has to call Init again before the change counts.
 */
#include "account/nickname_manager.h"
#include "player_fixture.h"

namespace {
struct PlayerTables : PlayerTest {};

TEST_F(PlayerTables, LevelsGoOnBehindTheTable) {
  // Behind the table a level takes 200 more, so 500 is level 4 and 700 level 5. Unchecked,
  // 2'000'300 would give 3 + 10'000 = 10'003; levels stop at 9999. The way back gives level 10000
  // the highest int, which no experience goes beyond.
  struct {
    int32_t exp, level;
  } levels[] = {{0, 1}, {99, 1}, {100, 2}, {299, 2}, {300, 3}, {499, 3}, {500, 4}, {700, 5}, {2'000'300, 9999}};
  for (auto& c : levels) EXPECT_EQ(PlayerLevelManager::CalcLevelByExp(c.exp), c.level) << c.exp;
  struct {
    int32_t level, exp;
  } begins[] = {{0, 0},
                {1, 0},
                {2, 100},
                {3, 300},
                {4, 500},
                {5, 700},
                {9999, 300 + 200 * 9996},
                {10000, std::numeric_limits<int32_t>::max()}};
  for (auto& c : begins) EXPECT_EQ(PlayerLevelManager::GetLevelExp(c.level), c.exp) << c.level;
  EXPECT_EQ(PlayerLevelManager::GetLevelAward(2).Get(1), 20);
  EXPECT_EQ(PlayerLevelManager::GetLevelAward(7).Get(1), 30);
}

TEST_F(PlayerTables, ABrokenTableOfLevelsLeavesTheOneBefore) {
  // Both rows begin at 0 experience. Init has to throw before it replaces the table in use, so 300
  // is still level 3.
  files["AssetBundles/Config/player_level_exp.csv"] = "int,string\nexp,award\n0,{}\n0,{}\n";
  EXPECT_THROW(PlayerLevelManager::Init(), CsvError);
  EXPECT_EQ(PlayerLevelManager::CalcLevelByExp(300), 3);
}

TEST_F(PlayerTables, ARankBehindTheTableIsTheLast) {
  EXPECT_EQ(PlayerRankManager::CalcRankByScore(500, false), 3);
  // The remaining ranks include the player's own, so the last rank still gives 1.
  EXPECT_EQ(std::pair(PlayerRankManager::CalcRemainRank(2), PlayerRankManager::CalcRemainRank(3)), std::pair(2, 1));
  EXPECT_EQ(PlayerRankManager::GetRankScore(7), 30);
  EXPECT_EQ(PlayerRankManager::CalcRemainScore(2, 25), 15);
}

TEST_F(PlayerTables, BattleLevels) {
  // A level takes 130 up to level 160, which begins at 159 * 130 = 20'670. The next one takes
  // 1'000'000.
  struct {
    int32_t exp, level;
  } cases[] = {{0, 1}, {129, 1}, {130, 2}, {20'670, 160}, {1'020'669, 160}, {1'020'670, 161}};
  for (auto& c : cases) EXPECT_EQ(SeasonManager::GetBattleLevel(c.exp, 0), c.level) << c.exp;
  EXPECT_EQ(SeasonManager::GetBattleLevel(500, 9), 0);
}

TEST_F(PlayerTables, EachNameIsAsLikelyAsTheOthers) {
  // Makes words such as tigera and tigerb, parted by spaces and tabs in turn, as both must
  // separate.
  auto words = [](const char* stem, int count) {
    std::string line;
    for (int i = 0; i < count; ++i) line += stem + std::string(1, static_cast<char>('a' + i)) + (i % 2 ? " " : "\t");
    return line;
  };
  auto& file = files["AssetBundles/Config/nickname_zh_CN.txt"];
  // Nouns come first without a tag; 小猫 is as wide as four letters, 长颈鹿 as six.
  file = words("tiger", 13) + "长颈鹿 tiger\n#foo\n 小猫 " + words("cat", 4) + "\n # adj \n" + words("ad", 10) +
         "\n#v\n" + words("verb", 4) + "\n#link\nof the\n#postfix\nJr King Queen\n";
  NicknameManager::Init();
  // The weight of a pattern is the number of names it can form, not 1 per pattern; 10 adjectives
  // with 20 nouns, for instance, make 200. The unknown tag, the spaces around a tag and the padded
  // words must not disturb the counts.
  EXPECT_EQ(NicknameManager::Selector.TotalWeight(), 200 + 400 + 400 + 100 + 80 + 600 + 300 + 300 + 60);
  EXPECT_FALSE(NicknameManager::GetRandomName().empty());
  // A list that can't form a name gives an empty one, and nothing may remain from the list before.
  file = "#v\njump\n";
  NicknameManager::Init();
  EXPECT_EQ(NicknameManager::GetRandomName(), "");
}
}  // namespace
