// A newcomer's account through its first hour, the next day, a new week, a new season and a year: once with the client
// closed over each change, and once with it running.

#include "battle/match/lobby_manager.h"
#include "events_fixture.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "server/account.h"
#include "server/game/match.h"

namespace {

struct FirstYear : EventsTest, testing::WithParamInterface<bool> {
  static constexpr int32_t kSignIn = 601;
  static constexpr int32_t kOlderSignIn = 603;
  static constexpr int32_t kLesson = 9;

  bool KeepsRunning() const { return GetParam(); }
  // The player is in the lobby at that time: his client has kept running until then, or he starts it anew.
  void Comes(DateTime then) {
    if (!KeepsRunning()) {
      App::Close();
      LetMessagesArrive();
      server.Update();  // It hears now that he is gone, and not only after the leap.
    }
    clock.Set(then);
    if (!KeepsRunning()) Start();
    ASSERT_TRUE(KeepsRunning() || EnterLobby());
    Wait(2);
  }
  void Plays(int32_t game) {
    ASSERT_TRUE(EnterMatch(game));
    MatchOnServer().Finish(0);
    Wait(0.5);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
  void SignsIn(int32_t day) {
    CloseWindowsAbove();
    for (int32_t id : {kOlderSignIn, kSignIn}) {
      EXPECT_TRUE(IsRed(id)) << id;
      OpenPage(id);
      Click("Item/SignIn");
      EXPECT_TRUE(TakesRewards() && !IsRed(id)) << id;
    }
    EXPECT_EQ(EventState<PlayerSignInRewardInfo>(Me(), Row(kSignIn))->Count, day);
    EXPECT_EQ(Answer(ReqType::PLAYER_SIGNIN, Ints{kSignIn}), ErrCode::PLAYER_TASK_HAS_RECEIVED);
    ExpectSameBelongings();
    CloseWindowsAbove();
  }
  void GoesIntoTheNewSeason(int32_t season) {
    for (int left = 20; left > 0 && !FindVisible("NewSeasonPanel"); --left, Wait(0.5))
      if (WindowManager::Instance()->GetTopWindow()) CloseWindow();
    SavePicture(Format("year_season_{0}", season));
    Click("NewSeasonPanel/ConfirmBtn");
    Click("SeasonRewardDialog/ConfirmBtn");
    Click("SeasonRankPanel/ConfirmBtn");
    EXPECT_EQ(std::pair(Me().Season, Me().BattleExp()), std::pair(season, 0));
    auto weekly = TaskManager::TasksOf(Me(), TaskType::BattleWeekly);
    EXPECT_EQ(std::ranges::count(weekly, 0, [](auto& task) { return task->CompletedTimes; }), 80);
  }
};

TEST_P(FirstYear, BeginsWhatIsCountedAnewAndLosesNothing) {
  clock.Set(DateTime::Of(2026, 12, 26, 10));  // At this hour it is the same day in nearly all zones.
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterLobby());
  MeOnServer().Name = "Newt";
  Restart();
  ASSERT_TRUE(EnterLobby());
  ASSERT_NO_FATAL_FAILURE(Plays(kLesson));
  EXPECT_EQ(std::pair(Me().Level, Me().DataEndCount), std::pair(5, 2));
  if (!KeepsRunning()) {  // The coach must keep his promise of a chest also after a restart.
    Restart();
    EnterLobby();
  }
  for (int left = 60; left > 0 && !FindVisible("ForceClickChestPanel"); --left, Wait(0.5))
    if (WindowManager::Instance()->GetTopWindow() && !FindVisible("BottomDialog")) CloseWindow();
  Click("ForceClickChestPanel/ChestBtn");
  EXPECT_TRUE(WaitUntil([&] { return MeOnServer().Medal() == 0; }, 5));
  CloseWindowsAbove();
  EXPECT_FALSE(FindVisible("PG_newHero_1"));  // Offers come only after some matches.
  SavePicture("year_first_hour");
  ASSERT_NO_FATAL_FAILURE(SignsIn(1));
  ASSERT_NO_FATAL_FAILURE(Plays(1));
  EXPECT_EQ(Me().DailyDataEndCount, 2);
  auto scores = [&] {
    auto data = MeOnServer().GetGameRecordData(1);
    return std::pair(data->WeekGameScore, data->GameScore);
  };
  auto first = scores();
  EXPECT_GT(first.first, 0);

  ASSERT_NO_FATAL_FAILURE(Comes(DateTime::Of(2026, 12, 27, 10)));  // a Sunday
  ASSERT_NO_FATAL_FAILURE(SignsIn(2));
  ASSERT_NO_FATAL_FAILURE(Plays(1));
  EXPECT_EQ(Me().DailyDataEndCount, 1);
  auto second = scores();
  EXPECT_GT(second.first, first.first);

  ASSERT_NO_FATAL_FAILURE(Comes(DateTime::Of(2026, 12, 28, 10)));
  EXPECT_EQ(scores(), std::pair(0, second.second));
  EXPECT_EQ(Me().GetGameRecordData(1)->WeekGameScore, 0);
  ASSERT_NO_FATAL_FAILURE(SignsIn(3));
  Click("TasksBtn");
  Click("WeeklyTaskToggle");
  EXPECT_EQ(TextOf("WeekText"), LanguageManager::GetText("battle_pass_week", 26));
  EXPECT_TRUE(FindVisible("Tasks/GetBtn") || FindVisible("Tasks/Progress"));
  SavePicture("year_week");
  CloseWindowsAbove();

  if (KeepsRunning()) {
    clock.Set(DateTime::Of(2026, 12, 31, 23, 59));
    Wait(61);
  }
  ASSERT_NO_FATAL_FAILURE(Comes(DateTime::Of(2027, 1, 1, 10)));
  ASSERT_NO_FATAL_FAILURE(GoesIntoTheNewSeason(3));
  ASSERT_NO_FATAL_FAILURE(SignsIn(4));

  ASSERT_NO_FATAL_FAILURE(Comes(DateTime::Of(2027, 12, 30, 10)));
  if (!KeepsRunning()) {
    ASSERT_TRUE(WaitFor("ReturnGiftPanel"));
    SavePicture("year_return");
    Click("ReturnGiftPanel/Btn");
    EXPECT_TRUE(TakesRewards());
  }
  ASSERT_NO_FATAL_FAILURE(GoesIntoTheNewSeason(4));
  ASSERT_NO_FATAL_FAILURE(SignsIn(5));
  EXPECT_EQ(Me().GetDailyBatlleTaskCount(), 3);
  SavePicture("year_lobby");
  auto& ben = server.GetPlayerToChange(LocalServer::kFirstSampleId + 3);
  EXPECT_EQ(ben.Season, 4);
  auto seen = DateTime{server.Get<AccountService>().Brief(ben)->LastConnectTime};
  EXPECT_GT(seen, DateTime::Of(2027, 12, 24));
}
INSTANTIATE_TEST_SUITE_P(, FirstYear, testing::Bool(), [](auto& info) { return info.param ? "Running" : "Closed"; });

}  // namespace
