// From the lobby into a match and back.

#include "battle/match/lobby_manager.h"
#include "battle_ui/hud/game_ui_root.h"
#include "events/controllers.h"
#include "guilds/competition.h"
#include "guilds/guild_requests.h"
#include "lobby/lobby_ui_root.h"
#include "lobby/ui_models.h"
#include "model/game_complete.h"
#include "progression/function_limits.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/account.h"
#include "server/game/fighter.h"
#include "server/rewards.h"
#include "support/client_match.h"
#include "teams/lesson.h"
#include "teams/team_requests.h"

namespace {

// Both helpers use ASSERT macros, and these only return from the helper itself. A test that must
// stop on such a failure therefore wraps the call in ASSERT_NO_FATAL_FAILURE or asks
// HasFatalFailure afterwards.
struct WayToAMatch : ClientMatchTest {
  void StartsMatch(std::string_view scene = "Garden") {
    Click("PlayBtn");
    if (!Lesson::IsDue()) {  // before it a newcomer has no choice
      Click("Slot/Game1");
      Click("StartBtn");
    }
    ASSERT_TRUE(WaitForScene(scene));
    ASSERT_TRUE(WaitUntilPlaying());
  }
  void EndsMatch() {
    // The match is finished directly on the server rather than played out. Only then does the
    // client leave, so the match counts as ended and not as left; SeesMatch below does the
    // opposite.
    server.Get<GameService>().MatchOf(Me().Id)->Finish(0);
    Wait(0.5);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
    // The scene's name alone is not enough: a test goes on to click in the lobby, so its root UI
    // must have reported itself ready as well.
    ASSERT_TRUE(WaitUntil([] { return LobbyUIRoot::Instance()->RootUIReady; }));
  }
};

TEST_F(WayToAMatch, ANewPlayerNamesHimselfPlaysAndFindsNearlyEverythingOpen) {
  // Set before EnterLobby, so that it already holds when the player logs in for the first time.
  server.newPlayersAreBeginners = true;
  ASSERT_TRUE(EnterLobby());
  KeyValueStore::Delete("releasenotes_1.5");  // He hasn't read them yet.
  Wait(1);
  ClientTest::TapObject("BtnStart");
  ASSERT_TRUE(WaitUntil([] { return InputField::Focused(); }, 20));
  PressBack();  // asks whether to leave the game
  Click("ConfirmDialog/CancelBtn");
  EXPECT_TRUE(WaitUntil([] { return InputField::Focused(); }, 1)) << "He can type on.";
  Input::Type("Newt");
  ClientTest::TapObject("BtnRB");
  ASSERT_TRUE(WaitFor("Pause"));
  ClientTest::TapObject("BtnRB");
  Wait(3);
  // The notes count as unread since their key was deleted, yet they must not get in the way before
  // the first match. Further down they have to be among the windows that come after it.
  EXPECT_FALSE(FindVisible("ReleaseNotesPanel"));
  using enum FunctionType;
  // These four are still closed before the first match. The same functions are asked again after
  // it, when all but Switch have opened.
  for (auto function : {UniqueSkill, Switch, Team, Institute})
    EXPECT_TRUE(FunctionLimitManager::IsLimit(&Me(), function));
  EXPECT_FALSE(FunctionLimitManager::IsLimit(&Me(), Roll)) << "the lesson teaches it, with the energy that pays for it";
  ASSERT_NO_FATAL_FAILURE(StartsMatch("Tutorial"));
  ASSERT_NO_FATAL_FAILURE(EndsMatch());

  Set<Text> shown;
  // The reference follows the live list, and the comma expression waits half a second before each
  // look. A window that opens only when the one before it closes is thus still counted, and the
  // loop ends once nothing has followed for that long.
  for (auto& windows = WindowManager::Instance()->myWindowList; Wait(0.5), !windows.empty();) {
    shown.Add(windows.back()->node->name);
    SavePicture("after_" + windows.back()->node->name);
    CloseWindow();
  }
  // Nothing keeps the player from his chest. What the lesson hasn't taught opens with the next matches.
  EXPECT_TRUE(shown.contains("LevelUpPanel") && shown.contains("ReleaseNotesPanel"));
  for (auto* window : {"OpenUniqueSkillPanel", "OpenSwitchPanel", "OpenRollPanel", "OpenGamePanel"})
    EXPECT_FALSE(shown.contains(window)) << window;
  for (auto function : {UniqueSkill, Team, Institute}) EXPECT_FALSE(FunctionLimitManager::IsLimit(&Me(), function));
  EXPECT_TRUE(FunctionLimitManager::IsLimit(&Me(), Switch));
  // The lobby must show the level that the server holds, not one that the client has reckoned for
  // itself.
  EXPECT_EQ(Me().Level, MeOnServer().Level);
  EXPECT_FALSE(Lesson::IsDue());
  // Waiting for a button that does belong there proves that the lobby is drawn. Without it the
  // absence of the others would say nothing.
  EXPECT_TRUE(WaitFor("HeroesBtn"));
  for (auto* later : {"BattlePassBtn", "ShopBtn", "GuildBtn", "BossBtn", "Gifts", "SpraysBtn", "SpectateBtn", "Cheer"})
    EXPECT_FALSE(FindVisible(later)) << later;
  SavePicture("first_hour");
}

// A beginner who already has a name, so that tests reach the lobby's controls without the naming
// step of the test above. The name is written into the server's record, and the restart with a
// second login brings it to the client.
struct Newcomer : WayToAMatch {
  void SetUp() override {
    server.newPlayersAreBeginners = true;
    ASSERT_TRUE(EnterLobby());
    MeOnServer().Name = "Newt";
    Restart();
    ASSERT_TRUE(EnterLobby());
  }
  // Takes no fixture, so that it fits both the plain function pointers of FirstMatch and the
  // std::function of a Road. The 24 is the class id that the match has when no lesson comes first.
  static void TriesAHero() {
    OperStartGame::DoOperation(24, GameListType::Private, /*entryId=*/-1, /*characterClassId=*/100,
                               /*weaponClassId=*/0);
  }
  // Each operation is handed to the one before as its callback, which keeps the order: the team is
  // created, then gets its robot, then starts.
  static void PlaysARobot() {
    OperPlayerTeamCreate::DoOperation(1, GameListType::Private, /*entryId=*/-1, kAnyFaction, /*costId=*/0, [] {
      OperPlayerTeamAddRobot::DoOperation(/*faction=*/1, [] { OperPlayerTeamStartGame::DoOperation(1); });
    });
  }
  static void SignsUpForACup() {
    OperPlayerCompetitionSignUp::DoOperation(CompetitionManager::kRegularId, /*competitionIndex=*/0,
                                             /*needConfirm=*/false);
  }
};

// The parameter pairs a name, which becomes the suffix of the test, with a plain function pointer.
// That is why the ways are static functions or a lambda without captures.
struct FirstMatch : Newcomer, testing::WithParamInterface<std::pair<const char*, void (*)()>> {
  static void JoinsATeam() {
    auto any = New<TeamPlayerGetPublishDataRequest>();
    any->GameListTypes = {GameListType::Joy, GameListType::Ranking};
    any->GameClassIds = {1, 2, 3, 4};
    OperPlayerTeamJoin::DoOperation(/*teamId=*/-1, kAnyFaction, any, [] { OperPlayerTeamReady::DoOperation(true); });
  }
  static inline const std::pair<const char*, void (*)()> kWays[] = {
      {"TryOut", TriesAHero},
      {"PrivateRoom", PlaysARobot},
      {"Cup", SignsUpForACup},
      {"TeamOfTheHall", JoinsATeam},
      {"Duel", [] { OperPlayerSoloChallenge::DoOperation(13, LocalServer::kFirstSampleId, /*isLive=*/true); }}};
};

// Whatever the newcomer asks for, the lesson must come in its place. Each way gets a fresh SetUp,
// so none profits from a lesson that another has finished.
TEST_P(FirstMatch, IsTheLessonWhateverHeStarts) {
  GetParam().second();
  ASSERT_TRUE(WaitForScene("Tutorial"));
  ASSERT_TRUE(WaitUntilPlaying());
  ASSERT_NO_FATAL_FAILURE(EndsMatch());
  EXPECT_EQ(Me().Level, 5);
  EXPECT_EQ(Me().DataEndCount, 2);
  // The cup and the duel were asked for but gave way to the lesson. Neither may leave its status
  // behind, or the player would count as signed up or challenged back in the lobby.
  EXPECT_EQ(CompetitionStateManager::Instance()->PlayerStatus, PlayerCompetitionStatus::None);
  EXPECT_FALSE(MeManager::Instance()->HasPlayerStatus(PlayerStatus::InChallenge));
}
INSTANTIATE_TEST_SUITE_P(, FirstMatch, testing::ValuesIn(FirstMatch::kWays),
                         [](auto& info) { return info.param.first; });

// What a player has behind him, and whether the lesson is still due.
struct Beginning {
  const char* name;
  bool isLessonDue;
  // Naming the struct here also declares it. FirstHour can't come first, because it takes
  // Beginning as its test parameter.
  void (*begins)(struct FirstHour& test);
};
// GoogleTest finds this overload through the type's namespace and prints the name in its messages
// instead of the raw bytes of the struct.
static void PrintTo(const Beginning& beginning, std::ostream* out) { *out << beginning.name; }

// Every road into a match, after each beginning. What the screens have said must be what comes.
struct FirstHour : Newcomer, testing::WithParamInterface<Beginning> {
  // Class id of the lesson's match, to be compared with the ClassId of the match on the server.
  static constexpr int32_t kLesson = 9;
  GameService& games = server.Get<GameService>();

  // One such match, private or public, leaves the lesson due, as the table of beginnings says;
  // only a second one makes it needless. The mate leaves the match on the server before his client
  // goes out of scope.
  void PlaysWithAFriend(GameListType list) {
    OtherClient mate(*this, "mate");
    ASSERT_TRUE(EnterMatch({.gameClassId = 1, .seats = {{Me().Id, 0}, {mate.id, 0}}, .listType = list}));
    ASSERT_NO_FATAL_FAILURE(EndsMatch());
    games.Leave(mate.id);
  }
  // The coach speaks as long as the lesson is due.
  void ListensToTheCoach(bool isLessonDue) {
    bool pointsAtPlay = false;
    for (int halfSeconds = 0; halfSeconds < 10 && !pointsAtPlay; ++halfSeconds) {
      Wait(0.5);
      pointsAtPlay = TextOf("BottomDialog/Text") == LanguageManager::GetText("bottom_dialog_1_1");
      // Windows on top can keep the coach from appearing, so one is closed per round, but only
      // while his dialog can't be seen.
      if (WindowManager::Instance()->GetTopWindow() && !FindVisible("BottomDialog")) CloseWindow();
    }
    EXPECT_EQ(pointsAtPlay, isLessonDue);
    CloseWindowsAbove();
  }
  struct Visit {
    int32_t game = 0;            // class id of the match; 0 if none has come
    bool saysWhyLesson = false;  // whether the player reads there that the lesson comes first
  };
  // Waits for the player's match, looks at it, and goes back to the lobby.
  Visit SeesMatch() {
    // No match within ten seconds is a valid answer and not a failure: a cup brings none once the
    // lesson is done, and the caller then expects game 0.
    if (!WaitUntil([&] { return games.MatchOf(Me().Id) != nullptr; }, 10)) return {};
    // Read before anything else, while the match is known to exist; further down the player leaves
    // it.
    Visit visit{.game = games.MatchOf(Me().Id)->info.ClassId};
    EXPECT_TRUE(WaitUntil([] { return GameUIRoot::Instance() && GameUIRoot::Instance()->myInited; }, 20));
    auto reads = [] { return TextOf("SystemMsgPanel/MsgText") == LanguageManager::GetText("lesson_first"); };
    // The reason gets one second from the moment the match's UI is set up. If it doesn't come,
    // that is only noted, since the caller knows which roads need it.
    visit.saysWhyLesson = WaitUntil(reads, 1);
    if (visit.saysWhyLesson) {
      Wait(0.5);
      SavePicture("lesson_first");
    }
    // Leaves without finishing the match, so a lesson seen this way stays due and the next road
    // can meet it again.
    LobbyManager::ExitToLobby();
    EXPECT_TRUE(WaitForScene("NewLobby"));
    return visit;
  }
};

// Stands after FirstHour because the lambdas call its members. The flag says what the server and
// the coach must hold true once the beginning is over.
static const Beginning kBeginnings[] = {
    {"New", true, [](FirstHour&) {}},
    {"PrivateMatchWithAFriend", true, [](FirstHour& test) { test.PlaysWithAFriend(GameListType::Private); }},
    {"PublicMatchWithAFriend", true, [](FirstHour& test) { test.PlaysWithAFriend(GameListType::Joy); }},
    {"LessonLeft", true,
     [](FirstHour& test) {
       // SeesMatch goes back without an end to the match, so having looked into the lesson doesn't
       // count as having done it.
       test.Click("PlayBtn");
       EXPECT_EQ(test.SeesMatch().game, FirstHour::kLesson);
     }},
    {"LessonDone", false, [](FirstHour& test) {
       test.StartsMatch("Tutorial");
       test.EndsMatch();
     }}};

// Walks every road in one session after the given beginning, and compares the match that comes,
// and the reason shown there, with what the screens led the player to expect.
TEST_P(FirstHour, BringsWhatWasAnnounced) {
  bool isDue = GetParam().isLessonDue;
  GetParam().begins(*this);
  // A fatal failure inside a beginning returns only from its helper. This stops the test before
  // the roads run from a wrong start.
  ASSERT_FALSE(HasFatalFailure());

  OtherClient friendly(*this, "friend");
  // With the lesson due, the play button leads straight into it and there are no slots to click.
  // Otherwise the player picks the first game and starts it.
  auto choosesGame = [&] {
    if (isDue) return;
    Click("Slot/Game1");
    Click("StartBtn");
  };
  // The friend's client answers by a bare request: Val names the challenger, ValB accepts. The
  // wait lets the challenge reach the server first, since there is nothing to accept before.
  auto challengesFriend = [&] {
    OperPlayerSoloChallenge::DoOperation(13, friendly.id, /*isLive=*/false);
    Wait(0.5);
    auto yes = New<IntBoolRequest>();
    yes->Val = Me().Id;
    yes->ValB = true;
    EXPECT_EQ(friendly.SendRequest(ReqType::PLAYER_CHALLENGE_RESPONSE, yes).errCode, 0);
  };
  auto acceptsChallenge = [&] {
    friendly.SendRequest(ReqType::PLAYER_CHALLENGE, List<int32_t>{13, Me().Id, 0});
    Click("SoloChallengAcceptPanel/AcceptBtn");
  };
  struct Road {
    const char* name;
    std::function<void()> take;
    // 0 for the cup, as signing up alone brings no match.
    int32_t game;        // what is to come after the lesson
    bool leadsToLesson;  // while that is due: the player can see it beforehand
    // A challenge between friends goes ahead even while the lesson is due, so these roads bring
    // their own game after every beginning.
    bool isWithFriend = false;
  } const roads[] = {
      {"PLAY",
       [&] {
         Click("PlayBtn");
         choosesGame();
       },
       1, true},
      {"the robot's GO!",
       [&] {
         TapObject("BtnRB");
         choosesGame();
       },
       1, true},
      {"a hero on trial", TriesAHero, 24, false},
      {"a duel with a sample player",
       [] { OperPlayerSoloChallenge::DoOperation(13, LocalServer::kFirstSampleId, /*isLive=*/false); }, 13, false},
      {"a friend challenged", challengesFriend, 13, false, true},
      {"a friend's challenge", acceptsChallenge, 13, false, true},
      {"a cup", SignsUpForACup, 0, false},
  };
  for (auto& road : roads) {
    SCOPED_TRACE(road.name);
    // Asked anew on each road: none of them may use up the lesson, as each match is left and not
    // finished.
    EXPECT_EQ(Lesson::IsDue(), isDue);
    ListensToTheCoach(isDue);
    road.take();
    // For a new player a hero on trial brings 9 with the reason, PLAY brings 9 without it, and a
    // challenged friend brings 13. Once the lesson is done the trial brings 24, and no road shows
    // the reason.
    bool isLesson = isDue && !road.isWithFriend;
    auto visit = SeesMatch();
    EXPECT_EQ(visit.game, isLesson ? kLesson : road.game);
    EXPECT_EQ(visit.saysWhyLesson, isLesson && !road.leadsToLesson);
    // The friend has to leave his match too, or he would still be in it on the next road. The
    // answer is ignored because on the other roads he is in none.
    friendly.SendRequest(ReqType::PLAYER_EXIT_GAME);
    EXPECT_FALSE(friendly.LastPush(MsgType::PLAYER_SOLO_CHALLENGE_REFUSE));
  }
}
INSTANTIATE_TEST_SUITE_P(, FirstHour, testing::ValuesIn(kBeginnings), [](auto& info) { return info.param.name; });

// After two matches with a friend the newcomer knows how to play.
TEST_F(Newcomer, NeedsNoLessonAfterMatchesWithAFriend) {
  auto& games = server.Get<GameService>();
  OtherClient friendly(*this, "friend");
  for (int match = 0; match < 2; ++match) {
    EXPECT_TRUE(server.Get<AccountService>().NeedsLesson(Me().Id));
    ASSERT_TRUE(EnterMatchScene({.gameClassId = 1, .seats = {{Me().Id, 0}, {friendly.id, 0}}}));
    ASSERT_TRUE(WaitUntilPlaying());
    // Taken while the match still runs, so that the difference afterwards is exactly what this
    // match has brought.
    int32_t before = Me().Exp();
    ASSERT_NO_FATAL_FAILURE(EndsMatch());
    games.Leave(friendly.id);
    // The result shows the first row of an item. So all experience must be in that, also what opens the lobby.
    auto& rows = GameCompleteManager::RewardList;
    // The projection compares the id of each row, and find stops at the first, which is the one
    // the result shows.
    auto exp = std::ranges::find(rows, static_cast<int32_t>(PlayerItemType::Exp), [](auto& row) { return row->Id; });
    ASSERT_NE(exp, rows.end());
    EXPECT_EQ((*exp)->Amount, Me().Exp() - before);
  }
  EXPECT_FALSE(server.Get<AccountService>().NeedsLesson(Me().Id));
  EXPECT_GE(Me().Level, 5);
  CloseWindowsAbove();
  // The same trial that brings the lesson in FirstMatch must now bring its own game, class 24.
  TriesAHero();
  EXPECT_TRUE(WaitUntil([&] { return games.MatchOf(Me().Id) && games.MatchOf(Me().Id)->info.ClassId == 24; }, 10));
}

TEST_F(Newcomer, MayGiveSomethingAwayOnceTheLobbyShowsHisFriends) {
  // The button is looked for before each of the four matches, so it has to stay hidden after the
  // third and appear only after the last.
  for (int32_t game : {FirstHour::kLesson, 1, 1, 1}) {
    EXPECT_FALSE(FindVisible("FriendsBtn"));
    ASSERT_TRUE(EnterMatch(game));
    ASSERT_NO_FATAL_FAILURE(EndsMatch());
  }
  CloseWindowsAbove();
  EXPECT_TRUE(WaitFor("FriendsBtn"));
  SavePicture("first_friends");
  // The button and the server's rule must open together. If the rule came later, the lobby would
  // show friends to whom the player can't give anything yet.
  EXPECT_NO_THROW(RequireMayPassOn(MeOnServer()));
}

TEST_F(Newcomer, FindsTheLessonAgainThatHasEndedWithoutHim) {
  ASSERT_TRUE(EnterMatch(9));
  // Match and seat are taken from the server before the client closes, so that the loop below can
  // watch the seat lose its link.
  auto& match = MatchOnServer();
  auto& seat = *match.SeatOf(Me().Id);
  App::Close();
  server.DropGameConnections();
  // The server notices the lost connection only while messages arrive and it updates. A hundred
  // rounds are the limit, and the assertion after the loop makes sure that the match really ends
  // with the seat empty.
  for (int tries = 0; seat.link && tries < 100; ++tries) {
    LetMessagesArrive();
    server.Update();
  }
  ASSERT_FALSE(seat.link);
  match.Finish(0);
  Start();
  ASSERT_TRUE(EnterLobby());
  // The match ended, but without him: he gets no level from it, and the lesson is due again on the
  // next road.
  EXPECT_EQ(Me().Level, 1);
  TriesAHero();
  EXPECT_TRUE(WaitForScene("Tutorial"));
}

TEST_F(WayToAMatch, TheLobbyShowsTheHeroWhomHePlayedLast) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_NO_FATAL_FAILURE(StartsMatch());
  // Set on the server's player in the match, as if he had changed there. Client, server and the
  // model in the lobby must all come back to the hero's own id, 101, and not keep that of the
  // costume.
  MatchOnServer().SeatOf(Me().Id)->player->CharacterClassId = 2010;  // in a costume
  ASSERT_NO_FATAL_FAILURE(EndsMatch());
  EXPECT_EQ(Me().CharacterClassId, 101);
  EXPECT_EQ(MeOnServer().CharacterClassId, 101);
  EXPECT_EQ(World::Find("Hero")->GetBelow<UIModel>()->myClassId, 101);
}

TEST_F(WayToAMatch, ATagDuelThatEndsBeforeHeIsBackDoesNotChangeHisHero) {
  ASSERT_TRUE(EnterMatch({.gameClassId = 13, .listType = GameListType::Ranking}));
  int32_t chosen = Me().CharacterClassId;
  // Whichever hero he has chosen, the match goes on with another: 101 becomes 102, anything else
  // becomes 101.
  MatchOnServer().SeatOf(Me().Id)->player->CharacterClassId = chosen == 101 ? 102 : 101;
  Restart();
  ASSERT_TRUE(WaitFor("EnterBtn"));
  // The count grows on the client when the result arrives. Only after that do the checks mean
  // anything, as before it the hero is unchanged in any case.
  int32_t played = Me().DataEndCount;
  MatchOnServer().Finish(0);
  ASSERT_TRUE(WaitUntil([&] { return Me().DataEndCount > played; }, 5));
  EXPECT_EQ(Me().CharacterClassId, chosen);
  EXPECT_EQ(MeOnServer().CharacterClassId, chosen);
}

TEST_F(WayToAMatch, AReturningPlayerResumesHisMatch) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_NO_FATAL_FAILURE(StartsMatch());
  int32_t game = MainGame().Id;
  Restart();
  // Set after the restart and before the login, so that the news is due just when the player
  // should go back into his match.
  CelebrationTotalController::PopsUpAfterLogin = true;
  ASSERT_TRUE(EnterLobby());
  // The window manager may not exist yet while scenes load, so it is asked for first.
  auto seesNews = [] {
    auto windows = WindowManager::Instance();
    return windows && windows->GetTopPage();
  };
  EXPECT_FALSE(HappensBefore("Garden", seesNews)) << "The page of the events would open for a moment only.";
  ASSERT_TRUE(WaitUntilPlaying());
  EXPECT_EQ(MainGame().Id, game);

  // When he can't come back, he sees the news after the reason.
  server.answers[ReqType::PLAYER_RESUME_GAME] = [](auto& call) { return call.Fail(ErrCode::PLAYER_NOT_IN_GAME); };
  Restart();
  CelebrationTotalController::PopsUpAfterLogin = true;
  ASSERT_TRUE(EnterLobby() && WaitFor("MessageDialog"));
  // Two seconds are given to the news to appear too early. It must hold back as long as the
  // message is open and come once that is closed.
  Wait(2);
  EXPECT_FALSE(FindVisible("PanelSlot"));
  CloseWindow();
  EXPECT_TRUE(WaitFor("PanelSlot/NoviceTasks"));
}

}  // namespace
