/*
 * Takes a client from the lobby through a match and back, then cuts its links to the server at
 * many moments and checks where the player ends up. The client is driven by clicks, while the
 * tests reach straight into the server's objects to make or end a match or to hurt a fighter.
 * There are two links, one for the player and one for the game, which can be dropped apart or
 * together. Faults that are to hit a message are set up before the step that sends it.
 */
#include "account/player_level_manager.h"
#include "battle/actions/action_agent.h"
#include "battle/match/lobby_manager.h"
#include "game_server/modes.h"
#include "model/game_complete.h"
#include "net/net_clock.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/fighter.h"
#include "server/game/match.h"
#include "startup/my_scene_manager.h"
#include "support/client_match.h"
#include "ui/windows/user_operate_block_manager.h"

namespace {

struct Road : ClientMatchTest {};

TEST_F(Road, FromTheLobbyThroughAMatchAndBack) {
  ASSERT_TRUE(EnterLobby());
  for (auto* button : {"PlayBtn", "Slot/Game1", "StartBtn"}) Click(button);
  ASSERT_TRUE(WaitForScene("Garden"));
  for (auto* button : {"ChangeCharacterPanel/Hero", "ConfirmBtn"}) Click(button);
  ASSERT_TRUE(WaitUntilPlaying());
  SavePicture("match_start");
  EXPECT_EQ(MyGame::Instance()->myFriendCharacters.size(), 3u);
  EXPECT_EQ(MyGame::Instance()->myEnemyCharacters.size(), 3u);

  auto& self = *Hero()->myCharacterEntity();
  int32_t whole = self.Hp();
  ASSERT_TRUE(FightUntil([&] { return self.Hp() < whole; }));
  SavePicture("match_fight");
  ASSERT_TRUE(FightUntil([] { return Hero()->myActionAgent->IsCurrentDie(); }));
  Wait(1);
  SavePicture("match_dead");
  // Playing again means here that he has been revived: with full HP, and more than 15 away from x
  // = 0, on whichever side.
  ASSERT_TRUE(WaitUntilPlaying());
  EXPECT_EQ(self.Hp(), self.GetProp(PropType::MaxHp));
  EXPECT_GT(std::abs(Hero()->node->Position().x), 15);
  SavePicture("match_back");

  ASSERT_TRUE(FightUntil([] { return MainGame().End; }));
  Wait(1);
  SavePicture("match_end");
  ASSERT_TRUE(WaitForScene("GameComplete"));
  Wait(3);
  for (auto* button : {"CloseMvpBtn", "Stage/CloseBtn"}) Click(button);
  Wait(3.5);
  Click("AwardPanel/CloseBtn");
  ASSERT_TRUE(WaitForScene("NewLobby"));
  // Leaving must clear the current match, and a second one must then start in the same session.
  EXPECT_FALSE(MeManager::MainGame());
  EXPECT_TRUE(EnterMatch()) << "and once more";
}

// ---- a link is cut

// How far the player has come when it is cut.
enum Stage {
  // The order counts: the tests compare with Ended by >=, and the parameters run from the first
  // stage to the last. A new stage belongs at its place in time.
  NoMatch,
  Untold,   // The server has made the match, but the news of it was lost.
  Opening,  // His client asks to be let into the match, and gets no answer.
  Stored,   // It has the match's records, but not the word that these are complete.
  Entered,  // It loads the scene.
  Waiting,  // He sees the match, which hasn't started.
  Started,
  Ended,
  Left
};

// The parameters are a Stage, as the int that the range yields, and whether both links are cut or
// just that of the game.
struct Cut : Road, testing::WithParamInterface<std::tuple<int, bool>> {
  // The server does nothing for the first of these requests.
  void MissesFirst(int32_t reqType) {
    auto& answer = server.answers[reqType];
    // The entry is copied into the lambda before the assignment replaces it, so later requests get
    // the real answer. The flag is shared, so that copies of the lambda use up the same first
    // time; the pointer also lets a lambda that isn't mutable change it.
    answer = [real = answer, first = std::make_shared<bool>(true)](ServerFront::Call& call) {
      bool isFirst = std::exchange(*first, false);
      return isFirst ? nullptr : real(call);
    };
  }
  // Arms the faults, makes the match and waits until the client has come as far as the stage.
  // False means that it didn't get there in time, or that it was already past it: for Entered, the
  // match must not be Applyed yet.
  bool Reaches(int stage) {
    // A reference, taken before there is a match, so that the waits below see it arrive.
    auto& game = MeManager::MainGame();
    if (stage == NoMatch) return true;
    if (stage == Opening) {
      // Both are needed: this one loses the answer, the next keeps the server from acting on the
      // request.
      server.MisbehaveOnce(ReqType::GAMA_CONNECT, ServerFront::Missing);
      MissesFirst(ReqType::GAMA_CONNECT);
    }
    if (stage == Untold) server.MisbehaveOnce(MsgType::LOBBY_GAME_START, ServerFront::Missing);
    if (stage == Stored) server.MisbehaveOnce(MsgType::GAME_START_COMPLETE, ServerFront::Missing);
    server.Get<GameService>().CreateMatch({.gameClassId = kTeamMatch, .seats = {{Me().Id}}, .seed = 1});
    if (stage == Untold) return true;
    if (stage == Opening) return WaitUntil([&] { return server.receivedRequests.back() == ReqType::GAMA_CONNECT; });
    if (stage == Stored) return WaitUntil([&] { return bool(game); });
    if (stage == Entered) return WaitUntil([&] { return game && World::SceneName() != "NewLobby"; }) && !game->Applyed;
    if (stage == Waiting) return WaitUntil([&] { return game && game->Applyed; }) && !game->Started;
    if (!WaitUntilPlaying()) return false;
    if (stage == Ended) MatchOnServer().Finish(0);
    if (stage == Left) LobbyManager::ExitToLobby();
    // A started match runs for a while before the cut. After an end or an exit the cut must follow
    // closely, while the client is still busy with it.
    Wait(stage == Started ? 8 : 0.05);
    return true;
  }
};

TEST_P(Cut, HeComesBackIntoTheMatchOrIntoTheLobby) {
  auto [stage, bothLinks] = GetParam();
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(Reaches(stage));
  if (bothLinks)
    server.DropConnections();
  else
    server.DropGameConnections();

  for (int second = 0; second < 25; ++second) {  // a link over datagrams is only missed after a long silence
    Wait(1);
    // He agrees to go back whenever he is asked. While a match is on the screen, the dialog is
    // left alone.
    if (FindVisible("ConfirmDialog/ConfirmBtn") && !MyGame::Instance()) Click("ConfirmDialog/ConfirmBtn");
  }

  // Whatever the stage was, both must hold, or he would sit before a client that takes no input or
  // has no server.
  EXPECT_FALSE(UserOperateBlockManager::Instance()->Block());
  EXPECT_EQ(ConnectManager::Instance()->Status, ConnectStatus::Success);
  if (stage == Untold && !bothLinks) return;  // his way into the match is still to come
  // Three outcomes are possible: the result after an end, the lobby if he had no match or had left
  // it, and otherwise a scene that isn't the lobby.
  if (stage == Ended)
    EXPECT_EQ(World::SceneName(), "GameComplete");
  else
    EXPECT_EQ(World::SceneName() == "NewLobby", stage == NoMatch || stage == Left) << World::SceneName();
  if (stage == NoMatch || stage >= Ended) return;

  // From here on the match must be playable again, not just visible: all six characters are there,
  // and after a run the client and the server agree on where he stands.
  ASSERT_TRUE(WaitUntilPlaying());
  StopRobots();
  EXPECT_EQ(MyGame::Instance()->myCharacters.size(), 6u);
  // He may have been killed before the robots stood still, so this waits for him once more.
  ASSERT_TRUE(WaitUntilPlaying());
  ASSERT_TRUE(RunTo({-8, 0, -1}));
  Wait(0.5);
  EXPECT_LT(Vector3::Distance(HeroOnServer().Pos(), Hero()->node->Position()), 0.05f);
}

// Borrows the helpers of Cut. Its tests are plain TEST_F and have no parameter, so they must not
// call GetParam.
struct CutOff : Cut {};

// Also if the player link is down by then, or breaks before the server reads the answer.
TEST_F(CutOff, WhoDeclinesToGoBackIsFreeForAnotherMatch) {
  enum PlayerLink { Works, IsDown, Breaks };
  ASSERT_TRUE(EnterLobby());
  // The rounds share one client and one server, so each later round also shows that the player
  // could be put into another match.
  for (PlayerLink playerLink : {Works, IsDown, Breaks}) {
    SCOPED_TRACE(playerLink);
    ASSERT_TRUE(Reaches(Opening));
    server.DropGameConnections();
    ASSERT_TRUE(WaitFor("ConfirmDialog/CancelBtn"));
    Wait(0.5);
    SavePicture("match_cut_off");
    if (playerLink == IsDown) server.DropPlayerConnections();
    if (playerLink == Breaks) {
      // The server skips his answer and the link is cut along with it, so the client has to say no
      // once more after it has linked again.
      MissesFirst(ReqType::PLAYER_EXIT_GAME);
      server.MisbehaveOnce(ReqType::PLAYER_EXIT_GAME, ServerFront::CutOff);
    }
    Click("ConfirmDialog/CancelBtn");
    // 0 means that the server has no match left for him to resume.
    EXPECT_TRUE(WaitUntil([&] { return server.Get<GameService>().ResumableClassId(Me().Id) == 0; }, 20));
    Wait(2);
    EXPECT_EQ(std::ranges::count(server.receivedRequests, ReqType::PLAYER_RESUME_GAME), 0) << "He has said no.";
    EXPECT_FALSE(IsOpen("MessageDialog"));
  }
}

// The match comes, but the answer to his request for it is lost, which the client only knows after half a minute.
TEST_F(CutOff, WhoIsBackIsNotAskedWhetherToGoBack) {
  constexpr double kUntilGivenUp = 31;  // seconds
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(Reaches(Opening));
  server.DropGameConnections();
  ASSERT_TRUE(WaitFor("ConfirmDialog/ConfirmBtn"));
  Wait(0.5);
  server.MisbehaveOnce(ReqType::PLAYER_RESUME_GAME, ServerFront::Missing);
  Click("ConfirmDialog/ConfirmBtn");
  ASSERT_TRUE(WaitUntilPlaying());
  StopRobots();
  // This wait is meant to run out. It lasts beyond the moment at which the client gives up its
  // request, as that is when the question could wrongly come up.
  EXPECT_FALSE(WaitUntil([] { return IsOpen("ConfirmDialog"); }, kUntilGivenUp));
}

// His player link breaks before the end, and comes back after it.
TEST_F(CutOff, HisResultWaitsForHim) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
  StopRobots();
  int32_t next = MeOnServer().Level + 1;
  server.DropPlayerConnections();
  // One step lets the break take effect. What follows then happens while he can't be told.
  Step();
  // Gives him exactly what he lacks for the next level: if that takes 100 and he has 40, he gets
  // 60. So the level rises while he is away.
  MeOnServer().AwardPlayerItem(PlayerItemType::Exp, PlayerLevelManager::GetLevelExp(next) - MeOnServer().Exp(),
                               DCSourceOperate::GameEnd);
  MatchOnServer().Finish(HeroOnServer().Faction());
  ASSERT_TRUE(WaitForScene("GameComplete"));
  EXPECT_TRUE(GameCompleteManager::Win);
  EXPECT_FALSE(GameCompleteManager::RewardList.empty());
  EXPECT_EQ(Me().Exp(), MeOnServer().Exp()) << "and nothing counts twice";
  // Level and money are compared only once the server has recorded the reward for the new level,
  // and the client has had a moment to hear of it. An earlier look could find the two sides apart.
  ASSERT_TRUE(WaitUntil([&] { return server.Get<AccountService>().saved.RewardedLevels.at(Me().Id) == next; }, 10));
  Wait(0.2);
  EXPECT_EQ(Me().Level, next);
  EXPECT_EQ(Me().Money(), MeOnServer().Money());
}

// The link has just died, and nobody knows it yet.
TEST_F(CutOff, AResultThatGoesIntoADeadLinkIsSentAgain) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
  StopRobots();
  // Here the result is sent first and lost, and the link is dropped afterwards. For the server it
  // has gone out, so only sending it again can bring the player his rewards.
  server.MisbehaveOnce(MsgType::PLAYER_GAME_COMPLETE, ServerFront::Missing);
  MatchOnServer().Finish(HeroOnServer().Faction());
  server.DropPlayerConnections();
  ASSERT_TRUE(WaitForScene("GameComplete"));
  EXPECT_FALSE(GameCompleteManager::RewardList.empty());
  EXPECT_EQ(Me().Exp(), MeOnServer().Exp());
}

// Long before the link counts as lost.
TEST_F(CutOff, TheFirstSecondsOfSilenceAreShown) {
  ASSERT_TRUE(EnterMatch());
  // Leaps over the silence instead of waiting for it.
  NetClock::Advance(5);
  for (int frames = 0; frames < 5; ++frames) App::RunFrame(0.03);  // in which nothing is heard
  EXPECT_TRUE(IsOpen("ReconnectPanel"));
  SavePicture("match_silent");
  ConnectManager::Instance()->OnReConnectPlayerSuccess();  // That the other link is back doesn't help him.
  App::RunFrame(0.03);
  EXPECT_TRUE(IsOpen("ReconnectPanel"));
  // Other than the bare frames above, this lets the server be heard again, upon which the window
  // closes.
  Wait(0.5);
  EXPECT_FALSE(IsOpen("ReconnectPanel"));
}

// The player server is found again between two attempts to link the match. That doesn't help a player whose match
// stands still.
TEST_F(CutOff, TheWindowStaysUntilTheMatchIsBack) {
  ASSERT_TRUE(EnterMatch());
  auto isClosed = [] { return !IsOpen("ReconnectPanel"); };
  auto& links = *ConnectManager::Instance();
  // The break and both recoveries are played by hand, without cutting a link, so that they come in
  // exactly this order.
  links.GameStatus = GameConnectStatus::NoneLink;
  links.OnGameLinkError();
  Wait(0.1);
  links.OnReConnectPlayerSuccess();
  // The player link alone must not close the window, so this wait has to run out.
  EXPECT_FALSE(WaitUntil(isClosed, 0.3));
  links.GameStatus = GameConnectStatus::Success;
  links.OnReConnectGameSuccess();
  EXPECT_TRUE(WaitUntil(isClosed, 0.3));
}

// Then he waits for the lobby, and must hear that it can't be reached.
TEST_F(CutOff, AfterTheEndTheOtherLinkIsWatched) {
  ASSERT_TRUE(EnterMatch());
  auto isShown = [] { return IsOpen("ReconnectPanel"); };
  server.DropPlayerConnections();
  // During the match the loss of the player link isn't shown; the same cut after the end must open
  // the window within the same time.
  EXPECT_FALSE(WaitUntil(isShown, 0.3));
  MatchOnServer().Finish(0);
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainGame() && MainGame().End; }, 5));
  server.DropPlayerConnections();
  EXPECT_TRUE(WaitUntil(isShown, 0.3));
}

TEST_F(CutOff, WhoCantTellThatHeLeavesStays) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
  server.DropPlayerConnections();
  Wait(0.1);
  // There is no link to carry this wish, so a second later he must still be in his match. The same
  // call works once the link is back.
  LobbyManager::ExitToLobby();
  Wait(1);
  EXPECT_TRUE(MeManager::MainGame());
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }));
  LobbyManager::ExitToLobby();
  EXPECT_TRUE(WaitForScene("NewLobby"));
}

// His link breaks while he leaves, either before the server reads his request or before he gets the reply.
TEST_F(CutOff, WhoseLinkBreaksWhileHeLeavesIsFreeForAnotherMatch) {
  for (bool isRead : {false, true}) {
    SCOPED_TRACE(isRead);
    ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
    // If the request isn't read, the server still holds him in the match, and the client must ask
    // again. If it is read, he is already out and lacks just the reply.
    if (!isRead) MissesFirst(ReqType::PLAYER_EXIT_GAME);
    server.MisbehaveOnce(ReqType::PLAYER_EXIT_GAME, ServerFront::CutOff);
    LobbyManager::ExitToLobby();
    EXPECT_TRUE(WaitForScene("NewLobby"));
    EXPECT_EQ(server.Get<GameService>().ResumableClassId(Me().Id), 0);
    EXPECT_TRUE(WaitUntil([] { return !UserOperateBlockManager::Instance()->Block(); }, 5));
  }
}

TEST_F(CutOff, AWishToLeaveThatWaitsForTheLinkEndsWithItsMatch) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
  // The request is skipped and its link cut, so his wish is still open when the match ends. If it
  // were sent anew after that, it would take him from the result to the lobby.
  MissesFirst(ReqType::PLAYER_EXIT_GAME);
  server.MisbehaveOnce(ReqType::PLAYER_EXIT_GAME, ServerFront::CutOff);
  LobbyManager::ExitToLobby();
  Wait(0.1);
  MatchOnServer().Finish(0);
  ASSERT_TRUE(WaitForScene("GameComplete"));
  ASSERT_TRUE(WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; }, 20));
  // Gives a leftover wish the time to do its harm.
  Wait(1);
  EXPECT_EQ(World::SceneName(), "GameComplete") << "He still looks at the result.";
}

TEST_F(CutOff, WhoIsPutOutWhileHeIsAwayComesBackIntoTheLobby) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kRoyale, .seed = 1}));
  StopRobots();
  auto& hero = HeroOnServer();
  server.DropGameConnections();
  // Damage as high as his HP kills him, while his game link is down and can't tell him.
  hero.Hurt(hero.self.Hp());
  EXPECT_TRUE(WaitUntil([] { return World::SceneName() == "NewLobby"; }, 40)) << World::SceneName();
}

TEST_F(CutOff, WhoIsOutSeesThatTheServerIsGone) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kRoyale, .seed = 1}));
  StopRobots();
  HeroOnServer().Hurt(HeroOnServer().self.Hp());
  // For him the match has ended by now. The loss of the server must be shown all the same, and the
  // window must go away once it is found again.
  ASSERT_TRUE(WaitUntil([] { return MeManager::MainGame()->End; }, 10));
  server.DropConnections();
  EXPECT_TRUE(WaitUntil([] { return IsOpen("ReconnectPanel"); }, 5));
  EXPECT_TRUE(WaitUntil([] { return !IsOpen("ReconnectPanel"); }, 30));
}

TEST_F(CutOff, WhoComesBackDeadIsToldWhenHeReturns) {
  // Each mode has its own way to tell a dead player that he must wait.
  for (auto [mode, told] : {std::pair(kTeamMatch, "MeRelivePanel"), std::pair(kBombMatch, "DieCountdown")}) {
    SCOPED_TRACE(mode);
    ASSERT_TRUE(EnterMatch({.gameClassId = mode, .seed = 1}));
    StopRobots();
    Wait(8);  // By then the first round has begun, too.
    auto before = MyGame::Instance();
    server.DropGameConnections();
    // The old match may still be there for a while, so his return shows in an instance that
    // differs from the one before. The kill is part of the condition: should he be revived before
    // he is back, he dies again.
    ASSERT_TRUE(WaitUntil([&] {
      if (auto& hero = HeroOnServer(); hero.Alive()) hero.Hurt(hero.self.Hp());
      return MyGame::Instance() && MyGame::Instance() != before;
    }));
    Wait(0.5);
    EXPECT_TRUE(FindVisible(told));
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
}

// A login brings the player back into his match by itself. After a lost link he knows why he is there.
TEST_F(CutOff, WhoIsBroughtBackByALoginIsToldThatHisMatchGoesOn) {
  // The news may appear in either of two labels, so both are searched for it.
  auto isTold = [] {
    Text news = LanguageManager::GetText("msg_match_goes_on");
    auto tells = [&](const char* label) { return FindVisible(label) && TextOf(label) == news; };
    return tells("Common/Text") || tells("SystemMsgPanel/MsgText");  // The second one lies over pages, too.
  };
  enum Before { Choosing, Fighting };
  for (Before before : {Choosing, Fighting}) {
    SCOPED_TRACE(before);
    // The second round goes on in the match of the first, to which the login has brought him back.
    if (before == Choosing)
      ASSERT_TRUE(EnterMatchScene({.gameClassId = kTeamMatch, .seed = 1}));
    else
      ASSERT_TRUE(WaitUntilPlaying());
    // Without this check, a message that was already there could pass for the one that the login
    // must bring.
    EXPECT_FALSE(WaitUntil(isTold, 2));
    Restart();
    ASSERT_TRUE(EnterLobby() && WaitForScene("Garden"));
    EXPECT_TRUE(WaitUntil(isTold, 2));
    Wait(0.3);
    SavePicture(before == Choosing ? "match_back_choosing" : "match_back_by_login");
  }

  StopRobots();
  // The message of the last login needs time to go, or it would be taken for a new one below.
  Wait(4);
  auto match = MyGame::Instance();
  server.DropGameConnections();
  ASSERT_TRUE(WaitUntil([&] { return MyGame::Instance() && MyGame::Instance() != match; }));
  EXPECT_FALSE(WaitUntil(isTold, 2));
}

TEST_F(CutOff, WhoComesBackInsideOfAnotherStillHasNoButtons) {
  ASSERT_TRUE(EnterMatch({.gameClassId = kTeamMatch, .seed = 1}));
  StopRobots();
  HeroOnServer().Attach(*MatchOnServer().fighters[1], 60);
  // That the button has gone shows that the client knows of his state before the link is cut.
  ASSERT_TRUE(WaitUntil([] { return !FindVisible("BtnB"); }, 3));
  auto before = MyGame::Instance();
  server.DropGameConnections();
  ASSERT_TRUE(WaitUntil([&] { return MyGame::Instance() && MyGame::Instance() != before && Hero(); }));
  Wait(0.5);
  // The panel must be there, or the missing button would prove no more than that the page hasn't
  // opened yet.
  EXPECT_TRUE(FindVisible("SkillPanel"));
  EXPECT_FALSE(FindVisible("BtnB"));
}

TEST_F(CutOff, AMatchThatEndsBeforeItsStartLetsHimGo) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(Reaches(Waiting));
  MatchOnServer().Finish(-1);
  // The condition also acts: it closes a message whenever one is in the way, and is asked again
  // until the lobby is there.
  EXPECT_TRUE(WaitUntil(
      [&] {
        if (FindVisible("MessageDialog/CloseBtn")) {
          Click("MessageDialog/CloseBtn");
          Wait(0.5);
        }
        return World::SceneName() == "NewLobby";
      },
      30));
}

// The range leaves out its end, hence the + 1. Nine stages, each with one link cut and with both,
// make 18 cases.
INSTANTIATE_TEST_SUITE_P(, Cut, testing::Combine(testing::Range<int>(NoMatch, Left + 1), testing::Bool()));

}  // namespace
