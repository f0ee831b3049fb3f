// Ranks, seasons, the battle pass, tasks and leaderboards, by clicks from the lobby.

#include "../collection/collection_fixture.h"
#include "progression/battle_pass.h"
#include "progression/player_rank_manager.h"
#include "progression/screens/rank_panels.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "ui/windows/window_manager.h"

namespace {

struct Progressing : CollectionTest {};

TEST_F(Progressing, ATaskEarnsALevelOfThePass) {
  int32_t before = Me().BattleExp();
  Click("TasksBtn");
  Look("tasks");
  Click("Tasks/GetBtn");
  ASSERT_TRUE(Until([&] { return Me().BattleExp() > before; }, 2));
  Gets({{static_cast<int32_t>(PlayerItemType::BattleExp), 130}});
  Wait(0.5), Look("pass_level_up");
  Click("BattleLevelUpPanel/ConfirmBtn");
  Click("Tasks/RefreshBtn");
  Click("ConfirmDialog/ConfirmBtn");
  EXPECT_TRUE(Until([] { return TaskManager::ReplacedToday(Me()) == 1; }, 2));
  Click("WeeklyTaskToggle");
  Look("weekly");
  ExpectSameAsOnServer();
}

TEST_F(Progressing, ThePassOpensItsSecondRow) {
  Click("BattlePassBtn");
  Look("pass");
  Click("ScrollGrid/GetBtn");
  Look("pass_missed");
  Click("BuyBattlePassBtn");
  Look("pass_offer");
  Click("BuyPassLevelBtn");
  Click("ConfirmDialog/ConfirmBtn");
  Look("pass_unlocked");
  Click("BattlePassUnLockPanel/ConfirmBtn");
  Click("BattleLevelUpPanel/ConfirmBtn");
  EXPECT_EQ(Me().BattleLevel(), 24);
  Click("BuyLevelBtn");
  Click("BuyLeveRightBtn");
  Look("pass_levels");
  Click("BuyLeveBtn");
  Click("ConfirmDialog/ConfirmBtn");
  Click("BattleLevelUpPanel/ConfirmBtn");
  EXPECT_EQ(Me().BattleLevel(), 26);
  Click("BuyBattleLevelPanel/CloseBtn");
  Click("GetAllBtn");
  EXPECT_TRUE(Until([] { return BattleRewardManager::AllCanGetLevels(Me()).empty(); }, 2));
  EXPECT_EQ(Me().BattleRewardSet.size(), MeOnServer().BattleRewardSet.size());
  ExpectSameAsOnServer();
}

TEST_F(Progressing, ARanksRewardIsClaimedOnce) {
  Click("RankBtn");
  Look("rank");
  Click("RankAwardBtn");
  Click("CollectionRewardDialog/ConfirmBtn");
  EXPECT_TRUE(MeOnServer().RankRewardSet.contains(Me().Rank));
  using Way = std::pair<std::string, std::string>;
  for (auto& [button, window] : {Way{"RankAwardBtn", "RankAwardPanel"}, Way{"SeasonAwardBtn", "SeasonAwardPanel"},
                                 Way{"LadderBtn", "RankScorePanel"}, Way{"HistoryBtn", "RankingHistoryPanel"}}) {
    Click(button);
    Look(window);
    Click(window + "/CloseBtn");
  }
  ExpectSameAsOnServer();
}

TEST_F(Progressing, ARiseEndsOnTheNewRank) {
  RankChangePanel::PopupIfChanged(30, 31, 9, 10, OrderedPopupPriority::Low);
  ASSERT_TRUE(Sees("RankChangePanel/CloseText"));
  Snap("rank_up");
  EXPECT_EQ(TextOf("RankChangePanel/TextRank"), LanguageManager::GetText("rank_10"));
  Click("RankChangePanel/CloseBtn");
  EXPECT_FALSE(Seen("RankChangePanel"));
}

TEST_F(Progressing, ANewSeasonPaysAndSetsHimBack) {
  ASSERT_TRUE(Until([&] { return std::ranges::count(server.received, ReqType::PLAYER_UPDATE_SEASON); },
                    2));  // asked on entering
  Wait(0.3);
  int32_t season = Me().Season, rank = PlayerRankManager::GetRankInfo(Me().Rank)->NewSeasonRank;
  Me().Season = MeOnServer().Season = season - 1;
  Click("RankBtn");
  CloseWindow();
  Look("season_new");
  Click("NewSeasonPanel/ConfirmBtn");
  Click("SeasonRewardDialog/ConfirmBtn");
  Wait(1), Snap("season_rank");
  Click("SeasonRankPanel/ConfirmBtn");
  EXPECT_FALSE(Seen("NewSeasonParentPanel"));
  EXPECT_EQ(Me().Season, season);
  EXPECT_EQ(Me().Rank, rank);
  EXPECT_EQ(Me().BattleLevel(), 1);
  ExpectSameAsOnServer();
}

TEST_F(Progressing, TheBoardsShowTheBestAndHisOwnPlace) {
  Click("RankingBtn");
  ASSERT_TRUE(Sees("SelfUnit"));
  Look("top");
  EXPECT_EQ(TextOf("SelfUnit/NameText"), "Ann");
  Click("Game2Tab");
  Click("WeekToggle");
  Look("top_game");
  EXPECT_EQ(TextOf("SelfUnit/IndexText"), LanguageManager::GetText("top_not_exist"));
}

TEST_F(Progressing, ASeasonLastsUntilTheNextBegins) {
  DateTime second = SeasonManager::GetSeasonInfo(1)->StartTime;
  EXPECT_EQ(SeasonManager::CalcSeason(second.AddMilliseconds(-1), 0).Id, 0);
  EXPECT_EQ(SeasonManager::CalcSeason(second, 0).Id, 1);
  EXPECT_FALSE(SeasonManager::GetSeasonInfo(SeasonManager::CalcSeason(DateTime::Of(2100, 1, 1), 0).Id + 1));
  EXPECT_EQ(SeasonManager::GetBattleLevel(300, 0), 3);
  EXPECT_EQ(SeasonManager::GetCurrentBattleLevelExp(300, 0), 40);
}

}  // namespace
