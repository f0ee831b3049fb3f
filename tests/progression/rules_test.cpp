// How scores become ranks, experience becomes levels, and dates become seasons.

#include <gtest/gtest.h>

#include "account/player.h"
#include "progression/config_const_manager.h"
#include "progression/function_limits.h"
#include "progression/player_rank_manager.h"
#include "progression/season_manager.h"
#include "support/core.h"

namespace {

// Each test puts small tables under the paths the managers read, has them loaded by Init, and
// checks the results at the borders between ranks, levels, seasons and limits. The tables have to
// be in place before Init is called. What the managers load is static and outlives a test, so each
// test that needs a table loads its own. The last test needs none and checks which provider
// answers for a named constant.
TEST(Ranks, FollowTheScore) {
  TextFiles files{{"AssetBundles/Config/player_rank.csv",
                   "int,int,int,int,string,int,int\nrank,score,grade,new_season,name,match_diff,match_diff_max\n"
                   "1,3,1,1,a,0,0\n2,6,1,1,b,0,0\n3,10,2,1,c,0,0\n"}};
  using Ranks = PlayerRankManager;
  Ranks::Init();
  // The ranks end at 3, 6 and 10. A score of exactly 3 is still rank 1 when rising but already
  // rank 2 when falling, and scores past the table stay at the last rank.
  for (auto [score, rising, falling] : {std::array{0, 1, 1}, {2, 1, 1}, {3, 1, 2}, {10, 3, 3}, {25, 3, 3}}) {
    EXPECT_EQ(Ranks::CalcRankByScore(score, true), rising) << score;
    EXPECT_EQ(Ranks::CalcRankByScore(score, false), falling) << score;
  }
  // Rank 2 spans 3 to 6, so it has 3 stars, and a score of 3 fills none of them. Rank 3 has 10 - 6
  // = 4, and a score of 25 holds 25 - 6 = 19, which isn't capped. Unknown ranks give 0, except
  // that one beyond the table takes the 4 stars of the last rank.
  for (auto [rank, grade, place, stars, score, held] : {std::array{1, 1, 1, 3, 2, 2},
                                                        {2, 1, 2, 3, 3, 0},
                                                        {3, 2, 1, 4, 25, 19},
                                                        {0, 0, 0, 0, 5, 0},
                                                        {9, 0, 0, 4, 5, 0}}) {
    EXPECT_EQ((std::array{Ranks::CalcGradeByRank(rank), Ranks::CalcRemainRank(rank), Ranks::GetRankScore(rank),
                          Ranks::CalcRemainScore(rank, score)}),
              (std::array{grade, place, stars, held}))
        << rank;
  }
}

struct Seasons : testing::Test {
  static constexpr auto kPath = "AssetBundles/Config/season.csv";
  TextFiles files{
      {kPath,
       "string,string,string,int,int,int,int,int,int,int\n"
       "name,icon,start_time,pass_price,pass_level_price,pass_level,level_price,level_exp,level_split,max_level\n"
       "a,a,2025-01-01 00:00:00,1,1,1,1,130,70,160\nb,b,2026-01-01 00:00:00,1,1,1,1,130,70,160\n"}};
  // The table is a member and so is ready before this body runs Init.
  Seasons() { SeasonManager::Init(); }
};

TEST_F(Seasons, EachLastsUntilTheNextBegins) {
  DateTime second = DateTime::Of(2026, 1, 1);
  // A season includes its first moment and ends a millisecond before the next. Dates before the
  // first season count as season 0, and the last one never ends.
  for (auto [date, season] :
       {std::pair{DateTime(), 0}, {second.AddMilliseconds(-1), 0}, {second, 1}, {second.AddDays(9999), 1}})
    EXPECT_EQ(SeasonManager::CalcSeason(date, 0).Id, season);
  EXPECT_FALSE(SeasonManager::GetSeasonInfo(-1) || SeasonManager::GetSeasonInfo(2));
}

TEST_F(Seasons, LevelsBeyondTheLastTakeAMillion) {
  // Level 160 begins at 159 * 130 = 20'670. From there a level takes 1'000'000, so 161 begins at
  // 1'020'670, and a point less is still level 160 with 999'999 in hand.
  for (auto [exp, level, within, needed] : {std::array{0, 1, 0, 130},
                                            {129, 1, 129, 130},
                                            {130, 2, 0, 130},
                                            {20'669, 159, 129, 130},
                                            {20'670, 160, 0, 1'000'000},
                                            {1'020'669, 160, 999'999, 1'000'000},
                                            {1'020'670, 161, 0, 1'000'000}}) {
    EXPECT_EQ((std::array{SeasonManager::GetBattleLevel(exp, 0), SeasonManager::GetCurrentBattleLevelExp(exp, 0),
                          SeasonManager::GetBattleExpPerLvel(exp, 0)}),
              (std::array{level, within, needed}));
  }
  // There is no season 2 in the table, and the answer is level 0, which no player of a known
  // season has.
  EXPECT_EQ(SeasonManager::GetBattleLevel(500, 2), 0);
}

TEST_F(Seasons, OneWhoseLevelsTakeNothingIsRefused) {
  // The added season has a level_exp of 0, by which experience can't be divided into levels.
  files[kPath] += "c,c,2027-01-01 00:00:00,1,1,1,1,0,70,160\n";
  EXPECT_ANY_THROW(SeasonManager::Init());
  // The failed load keeps the seasons read before the bad one, and the bad one is not among them.
  EXPECT_TRUE(SeasonManager::GetSeasonInfo(1) && !SeasonManager::GetSeasonInfo(2));
}

TEST(FunctionLimits, OpenAtTheirThreshold) {
  TextFiles files{
      {"AssetBundles/Config/function_limit.csv",
       "string,int,string,int\ntype,index,condition,val\nRoll,0,Level,3\nTeam,0,Level,3\nSwitch,0,Rank,4\n"}};
  FunctionLimitManager::Init();
  Player player;
  // Level 3 already opens what needs level 3, and rank 3 is still short of the 4 that Switch
  // needs.
  for (auto [level, rank, roll, weapons] : {std::tuple{2, 5, true, false}, {3, 3, false, true}}) {
    player.Level = level;
    player.Rank = rank;
    EXPECT_EQ(FunctionLimitManager::IsRollLimit(&player), roll);
    EXPECT_EQ(FunctionLimitManager::IsSwitchLimit(&player), weapons);
  }
  // The table has no row for this function, and what isn't listed isn't limited.
  EXPECT_FALSE(FunctionLimitManager::IsUniqueSkillLimit(&player));
  // The list is static and may hold entries from before.
  FunctionOpenManager::NewLobbyFunctionList.clear();
  FunctionOpenManager::DoFunctionOpen(LimitCondition::Level, 3);
  FunctionOpenManager::DoFunctionOpen(LimitCondition::Rank, 5);
  // Team shares the threshold of Roll but isn't announced for the lobby, and rank 5 adds nothing
  // for Switch.
  EXPECT_EQ(FunctionOpenManager::NewLobbyFunctionList, (List<LimitFunction>{{FunctionType::Roll, 0}}));
}

TEST(ConfigConstManager, AsksTheLastProvider) {
  LogLines log;
  ConfigConstManager::SetIntFun("COUNT", [] { return 1; });
  // The second provider replaces the first under the same name.
  ConfigConstManager::SetIntFun("COUNT", [] { return 2; });
  EXPECT_EQ(ConfigConstManager::GetInt("COUNT"), 2);
  // Asking for an unknown name only logs an error. It doesn't create the constant, so GetInt logs
  // one too and returns 0.
  ConfigConstManager::EnsureExist("OTHER");
  EXPECT_EQ(ConfigConstManager::GetInt("OTHER"), 0);
  EXPECT_EQ(log.Errors(), (std::vector<std::string>{"ConfigConstManager.EnsureExist(OTHER) not found",
                                                    "ConfigConstManager.GetInt(OTHER) not found"}));
}

}  // namespace
