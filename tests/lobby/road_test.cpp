// From the lobby into a match and back.

#include "battle/match/lobby_manager.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/ui_models.h"
#include "progression/function_limits.h"
#include "server/game/fighter.h"
#include "support/client_match.h"

namespace {

struct WayToAMatch : ClientMatchTest {
  void StartsMatch(std::string_view scene = "Garden") {
    Click("PlayBtn");
    if (Me().Level > 1) Click("Slot/Game1"), Click("StartBtn");  // a newcomer has no choice yet
    ASSERT_TRUE(Enters(scene));
    ASSERT_TRUE(Plays());
  }
  void EndsMatch() {
    server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
    Wait(0.5);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(Enters("NewLobby"));
    ASSERT_TRUE(Until([] { return LobbyUIRoot::Instance()->RootUIReady; }));
  }
};

TEST_F(WayToAMatch, ANewPlayerNamesHimselfPlaysAndFindsEverythingOpen) {
  server.takesNewcomers = true;
  ASSERT_TRUE(EntersLobby());
  Wait(1);
  ClientTest::Tap("BtnStart");
  ASSERT_TRUE(Until([] { return InputField::Focused(); }, 20));
  Input::Type("Newt");
  ClientTest::Tap("BtnRB");
  ASSERT_TRUE(Sees("Pause"));
  ClientTest::Tap("BtnRB");
  EXPECT_TRUE(FunctionLimitManager::IsGameLimit(&Me(), 2));
  ASSERT_NO_FATAL_FAILURE(StartsMatch("Tutorial"));
  ASSERT_NO_FATAL_FAILURE(EndsMatch());

  Set<Text> shown;
  for (auto& windows = WindowManager::Instance()->myWindowList; Wait(0.5), !windows.empty();) {
    shown.Add(windows.back()->node->name);
    Snap("after_" + windows.back()->node->name);
    CloseWindow();
  }
  for (auto* window : {"LevelUpPanel", "OpenSwitchPanel", "OpenRollPanel"})
    EXPECT_TRUE(shown.contains(window)) << window;
  using enum FunctionType;
  for (auto function : {UniqueSkill, Switch, Roll, Team, Institute})
    EXPECT_FALSE(FunctionLimitManager::IsLimit(&Me(), function));
  EXPECT_FALSE(FunctionLimitManager::IsGameLimit(&Me(), 2));
  EXPECT_EQ(Me().Level, MeOnServer().Level);
  EXPECT_TRUE(Me().GetGameRecordData(9));
}

TEST_F(WayToAMatch, TheLobbyShowsTheHeroWhomHePlayedLast) {
  ASSERT_TRUE(EntersLobby());
  ASSERT_NO_FATAL_FAILURE(StartsMatch());
  OnServer().SeatOf(Me().Id)->player->CharacterClassId = 101;
  ASSERT_NO_FATAL_FAILURE(EndsMatch());
  EXPECT_EQ(Me().CharacterClassId, 101);
  EXPECT_EQ(MeOnServer().CharacterClassId, 101);
  EXPECT_EQ(World::Find("Hero")->GetBelow<UIModel>()->myClassId, 101);
}

TEST_F(WayToAMatch, AReturningPlayerResumesHisMatch) {
  ASSERT_TRUE(EntersLobby());
  ASSERT_NO_FATAL_FAILURE(StartsMatch());
  int32_t game = TheGame().Id;
  Restart();
  ASSERT_TRUE(EntersLobby());
  ASSERT_TRUE(Enters("Garden"));
  ASSERT_TRUE(Plays());
  EXPECT_EQ(TheGame().Id, game);
  ASSERT_NO_FATAL_FAILURE(EndsMatch());
}

}  // namespace
