// The lobby as a player meets it.

#include "engine/camera.h"
#include "engine/input.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/notices.h"
#include "lobby/robot/robot.h"
#include "model/records.h"
#include "progression/records.h"
#include "shop/monthly_rewards.h"
#include "support/client.h"

namespace {

struct Lobby : ClientTest {
  bool IsUsable() {
    return Until([] { return LobbyUIRoot::Instance()->RootUIReady && LobbyRobotController::Instance()->myScreenOpen; });
  }
  static bool IsOpen(std::string_view window) { return WindowManager::Instance()->IsWindowPopup(window); }
  static bool IsShown(std::string_view thing) { return World::Find(thing) && World::Find(thing)->IsActive(); }
  static LobbyUIRoot::Rewards RewardsOf(std::initializer_list<int32_t> ids) {
    LobbyUIRoot::Rewards rewards;
    for (int32_t id : ids) rewards.emplace_back(New<ChestRewardData>())->Id = id, rewards.back()->Amount = 1;
    return rewards;
  }
  void Command(std::string_view line) {
    ASSERT_TRUE(Until([] { return InputField::Focused(); }, 20));
    Input::Type(line);
    Tap("BtnRB");
  }
};

TEST_F(Lobby, TheRobotStepsThroughTheModesAndOpensTheirGames) {
  ASSERT_TRUE(EntersLobby() && IsUsable());
  Wait(1);
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
  Snap("lobby");
  Tap("BtnLT");
  EXPECT_EQ(KeyValueStore::GetInt("Select_Mode"), 3);
  Tap("BtnRT"), Tap("BtnRT");
  Tap("BtnRB");
  ASSERT_TRUE(IsOpen("GameListPrivatePanel"));
  Wait(0.5), Snap("private");
  Click("BtnBack");
  Tap("BtnRT");
  Tap("BtnRB");
  EXPECT_TRUE(IsOpen("GameListActivityPanel"));
  Wait(0.5), Snap("activity");
}

TEST_F(Lobby, ANewPlayerNamesHimselfAtTheRobot) {
  server.takesNewcomers = true;
  ASSERT_TRUE(EntersLobby());
  Wait(1), Snap("new_player");
  EXPECT_FALSE(LobbyUIRoot::Instance()->RootUIReady);
  Tap("BtnStart");
  Command("Ben");  // is taken
  Wait(1), Snap("console");
  EXPECT_EQ(TextOf("Error"), LanguageManager::GetErrText(ErrCode::PLAYER_NAME_DUPLICATE));
  Tap("BtnLB");
  Tap("BtnRB");
  ASSERT_TRUE(Sees("Pause"));
  EXPECT_FALSE(Me().Name.empty());
  EXPECT_EQ(MeOnServer().Name, Me().Name);
  Tap("BtnRB");
  ASSERT_TRUE(IsUsable());
  EXPECT_FALSE(IsOpen("GameEntryPanel2")) << "the click that ended the console";
  EXPECT_EQ(TextOf("ProfileBtn/NameText"), Me().Name);
}

TEST_F(Lobby, HoldingTheScreenOpensTheConsoleForCommands) {
  ASSERT_TRUE(EntersLobby() && IsUsable());
  Wait(1);
  Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find("BtnScreen")->Position());
  Input::Press({pixel.x, pixel.y});
  Wait(3.3);
  Input::Release();
  Command("HELLO");
  ASSERT_TRUE(Until([] { return TextOf("Greeting").find("Ann") != std::string::npos; }, 5));
  Command(" exit");
  ASSERT_TRUE(Until([] { return TextOf("Error").ends_with(" exit"); }, 5));
  Snap("commands");
  Command("exit");
  EXPECT_FALSE(Seen("RobotCommand"));
  Tap("BtnRB");
  EXPECT_TRUE(IsOpen("GameEntryPanel2"));
}

TEST_F(Lobby, IsUsableWhenTheOptionalRepliesFail) {
  server.Misbehave(ReqType::PLAYER_NOTIFICATION_GET, ServerFront::Missing);
  server.answers[ReqType::PLAYER_GET_ALL_QUESTIONNAIRE] = [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); };
  ASSERT_TRUE(EntersLobby() && IsUsable());
  ASSERT_TRUE(Sees("MessageDialog"));
  CloseWindow();
  Click("PlayBtn");
  EXPECT_TRUE(IsOpen("GameEntryPanel2"));
  CloseWindow();
  Wait(1);
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
}

TEST_F(Lobby, RewardsComeOneAfterTheOtherWithTitlesLast) {
  constexpr int32_t kTitle = 16031;
  ASSERT_TRUE(EntersLobby() && IsUsable());
  LobbyUIRoot::PopupRewardInQueue(RewardsOf({kTitle, 1}));
  LobbyUIRoot::PopupRewardInQueue({});
  LobbyUIRoot::PopupRewardInQueue(RewardsOf({1, 5, 1, 5, 1, 5, 1, 5, 1, 5, 1, 5}));
  LobbyUIRoot::PopupRewardInQueue(RewardsOf({1, 5, 1, 5, 1, 5, 1, 5, 1, 5, 1, 5, 1}));
  for (auto window : {"CollectionRewardDialog", "TitleRewardDialog", "MultipleCollectionRewardDialog",
                      "MuchCollectionRewardDialog"}) {
    EXPECT_TRUE(IsOpen(window)) << window;
    EXPECT_EQ(WindowManager::Instance()->myWindowList.size(), 1u);
    Wait(0.5), Snap(window);
    CloseWindow();
  }
  EXPECT_FALSE(WindowManager::Instance()->HasWindowPopup());
}

TEST_F(Lobby, AQuestionnaireIsAnsweredForItsReward) {
  ASSERT_TRUE(EntersLobby() && IsUsable());
  Me().Level = 6;
  int32_t diamonds = Me().Diamond();
  Click("PlayBtn");
  CloseWindow();
  Click("NextBtn");
  ASSERT_TRUE(IsOpen("MessageDialog")) << "nothing is chosen";
  CloseWindow();
  Click("Option1"), Click("Option2"), Click("NextBtn");
  Click("Option1"), Click("Option2"), Click("Option3");
  EXPECT_FALSE(Seen("Option3")->Get<Toggle>()->IsOn()) << "two at most";
  Snap("questionnaire");
  Click("NextBtn");
  Click("Answer");
  Input::Type("More hats");
  Click("NextBtn");
  ASSERT_TRUE(Sees("CollectionRewardDialog"));
  EXPECT_EQ(Me().Diamond(), diamonds + 30);
  EXPECT_TRUE(Me().CompletedQuestionnaires.contains(1));
}

TEST_F(Lobby, NoticesScrollAsOftenAsTheySayAndOnTheirChannels) {
  server.answers[ReqType::PLAYER_NOTIFICATION_GET] = [](auto&) { return New<NoticeGetResponse>(); };
  ASSERT_TRUE(EntersLobby() && IsUsable());
  Seen("Notices")->SetActive(false);  // so that they stay in the queue
  auto& notices = *NoticeManager::Instance();
  auto add = [&](int32_t id, NoticeType type, const char* content, int32_t duration) {
    auto notice = New<Notice>();
    notice->Id = id, notice->NoticeType = type, notice->Content = content, notice->Duration = duration;
    notice->RetryTimes = 2, notice->EndTime = TimeManager::GetTime() + 60'000;
    notices.AddNotice(notice);
  };
  auto taken = [&] {
    std::string all;
    for (auto& notice : std::exchange(notices.myNoticeQueue, {})) all += notice->Content;
    return all;
  };
  add(1, NoticeType::Immediately, "a", 2), add(2, NoticeType::Immediately, "b#elsewhere", 2);
  add(3, NoticeType::Delay, "c", 0);
  Wait(1);
  EXPECT_EQ(taken(), "ac");
  notices.RemoveNotice(3), add(3, NoticeType::Delay, "d", 0);
  Wait(2);
  EXPECT_EQ(taken(), "a");
  Wait(3);
  EXPECT_EQ(taken(), "");
}

TEST_F(Lobby, TheProfileChangesHeadAndGenderAndShowsRecords) {
  ASSERT_TRUE(EntersLobby());
  MeOnServer().RecordGameData(1, {.win = true, .kill = 7, .die = 2});
  Click("ProfileBtn");
  Click("SexBtn"), Click("SexBox/Male");
  EXPECT_TRUE(Until([] { return Me().Gender == GenderType::Male; }, 5));
  Snap("profile");
  Click("ProfilePage/Head"), Click("pi3");
  EXPECT_TRUE(Until([] { return Me().Icon == "PlayerIcon/pi3"; }, 5));
  Wait(0.3), Snap("icons");
  CloseWindow();
  Click("ToggleSlot/Record");
  EXPECT_TRUE(Until([] { return TextOf("KillDieRate") == "3.50"; }, 5));
  Snap("records");
  Click("ToggleSlot/Reveza");
  EXPECT_EQ(TextOf("TitleRow/Progress"), "0/1");
  Snap("titles");
}

TEST(MonthlyRewards, OneIsDueEachEveningWhileTheCardRuns) {
  auto at = [](int day, int hour) { return DateTime::Of(2024, 3, day, hour).Milliseconds(); };
  MonthlyRewardInfo card;
  card.LastReceiveTime = at(1, 12), card.ExpireTime = at(4, 12);
  EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, at(1, 21)), 0);
  EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, at(1, 22)), 1);
  card.FirstRewardNum = 1;
  EXPECT_EQ(MonthlyRewardUtils::CalcMissedMonthlyRewardNum(card, at(20, 0)), 4);
}

TEST_F(Lobby, TheCatHandsOutWhatACardHasGathered) {
  server.answers[ReqType::PLAYER_MONTHLY_REWARD_RECEIVE] = [](auto&) {
    auto rep = New<MonthlyRewardReceiveResponse>();
    rep->AwardMsg = New<PlayerAwardItemMsg>();
    rep->AwardMsg->AwardDict = {{PlayerItemType::Diamond, 30}};
    return rep;
  };
  ASSERT_TRUE(EntersLobby() && IsUsable());
  EXPECT_FALSE(IsShown("Fish") || IsShown("Food"));  // the bowl holds only an event's gift
  auto& card = *(Me().MonthlyRewardInfos[1000] = New<MonthlyRewardInfo>());
  card.ProductId = 1000, card.FirstRewardNum = 1;
  card.LastReceiveTime = TimeManager::GetTime(), card.ExpireTime = card.LastReceiveTime + 3'600'000;
  Me().DecorationsInUse = {5600, 5601};
  MyEventManager::OnDecorationChanged();
  EXPECT_TRUE(IsShown("Fountain"));
  Wait(5.1), Snap("cat");
  EXPECT_TRUE(IsShown("Fish") && IsShown("CanOpen") && !IsShown("Food"));
  int32_t diamonds = Me().Diamond();
  Tap("CatBtn");
  EXPECT_TRUE(Until([&] { return Me().Diamond() == diamonds + 30; }, 5));
}

}  // namespace
