/*
 * Plays a new player's first lesson through the real client and its input against the test server,
 * and checks what the lobby tells him afterwards. A test first makes him a newcomer and enters the
 * lesson, then subscribes to the script's events with Follow. PlaysUpTo does what each step asks
 * and waits until that step's name turns up in the shared set of fired events. Follow has to come
 * after the lesson has loaded, and again whenever it starts anew. From there the tests go on
 * through the results to the coach, or break the course off by a skip, a restart, a lost link or a
 * kick.
 */
#include "battle/match/lobby_manager.h"
#include "battle/objects/character_agents.h"
#include "engine/frame_time.h"
#include "engine/renderer.h"
#include "game_server/ids.h"
#include "guides/script/guide_script.h"
#include "guides/ui_guide.h"
#include "model/game_modes.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/game/fighter.h"
#include "server/rewards.h"
#include "startup/scenes.h"
#include "support/client_match.h"

namespace {

// Fixture that holds the player's moves through the lesson and his way back to the lobby.
struct Tutorial : ClientMatchTest {
  // The node names of the script's events that have fired since the last Follow.
  Set<std::string> fired;

  // A new player who has just got his name.
  void ComesAsNewcomer() {
    // Must be set before the first login, which creates the player. His name is then changed on
    // the server alone, so the client has to restart to come in with it.
    server.newPlayersAreBeginners = true;
    ASSERT_TRUE(EnterLobby());
    MeOnServer().Name = "Newt";
    Restart();
    ASSERT_TRUE(EnterLobby());
  }
  void Pause() {
    // Puts a pausing piece into the lesson's own script, so that time stops just as if a step had
    // stopped it.
    auto step = Json::Parse(R"({"StartEvent": {}, "PauseBehaviour": {"myEvent": ".", "myPause": true}})");
    ReadTemplate(step, "pause")->Copy(World::Find("Script").get());
    ASSERT_TRUE(WaitUntil([] { return FrameTime::scale == 0; }, 20));
  }
  // Subscribes to the events that exist at this moment, so steps of a lesson loaded later go
  // unnoticed until it is called again.
  void Follow() {
    fired.clear();
    for (auto* step : World::FindComponents<GuideEventBase>())
      step->OnFire.Add(this, [this, name = step->node->name] { fired.Add(name); });
  }
  // True at once if the step has fired already, so it does not matter whether the step came during
  // the action or after it.
  bool Reaches(const std::string& step) {
    return WaitUntil([&] { return fired.contains(step); }, 15);
  }
  // Goes up to the foe again before each blow, since either may have moved, and strikes on the
  // spot while there is no foe to be found. It gives up after 40 blows without failing; the caller
  // has to check the step.
  void Punches(const Text& whom, const std::string& until) {
    for (int blows = 0; blows < 40 && !fired.contains(until); ++blows) {
      if (auto foe = GuideManager::Instance()->GetObject(whom)) RunTo(foe->Position() - Vector3{0, 0, 1}, 2);
      PressKey(KeyCode::K);
      Wait(0.3);
    }
  }
  void OutwaitsTheFoe() {
    auto& hero = HeroOnServer().self;
    const int32_t health = hero.Hp();
    RunTo({-4, 0, -12});
    EXPECT_TRUE(WaitUntil([&] { return hero.Hp() < health; }, 15)) << "it goes for him, not for the coach";
  }
  // Does the lessons as the hints tell, up to a step.
  void PlaysUpTo(const std::string& last) {
    // Each action is what makes the step beside it fire, and each counts on the ones before. At
    // "Throw" the hero fetches the weapon, and holding it completes the step; the same key then
    // throws it for "Skill".
    const std::pair<std::string, std::function<void()>> lessons[] = {
        {"Move", [] {}},
        {"Attack", [&] { RunTo({0, 0, -8}); }},
        {"Attacked", [&] { Punches("Dummy", "Attacked"); }},
        {"Throw",
         [&] {
           RunTo({-3, 0, -6});
           Wait(0.5);
           PressKey(KeyCode::J);
         }},
        {"Skill", [&] { PressKey(KeyCode::J); }},
        {"FoeCame", [&] { PressKey(KeyCode::H); }},  // The dummy has appeared within the great skill's reach.
        {"End", [&] {
           OutwaitsTheFoe();
           Punches("Foe", "Won");
           Wait(1.5);
           SavePicture("tutorial_last_words");
         }}};
    // A failed step ends only this function, which is why callers wrap it in
    // ASSERT_NO_FATAL_FAILURE. The step asked for is still played and photographed before the
    // return.
    for (auto& [step, lesson] : lessons) {
      lesson();
      ASSERT_TRUE(Reaches(step)) << step;
      Wait(0.6);
      SavePicture("tutorial_" + step);
      if (step == last) return;
    }
  }
  void ReturnsFromHisFirstRealMatch() {
    // Client and server both get the count, so that they agree on a player who has the lesson
    // behind him but no real match yet.
    Me().DataEndCount = MeOnServer().DataEndCount = 2;
    ASSERT_TRUE(EnterMatch());
    MatchOnServer().Finish(0);
    Wait(0.5);
    Me().ItemDict[PlayerItemType::Medal] = 0;  // Else the coach would first lead him to his chest.
    LobbyManager::ExitToLobby();
  }
  // Through the results and all that the lobby has to tell, up to the coach.
  bool ComesBackToTheCoach() {
    // The condition also acts: each time it is asked, it closes the result panel or one window
    // that lies over the lobby, until the coach speaks. It gives false if he hasn't come within 60
    // seconds. The window manager may be missing while scenes change.
    return WaitUntil(
        [&] {
          auto windows = WindowManager::Instance();
          if (World::SceneName() == "GameComplete" && FindVisible("GameGuideCompletePanel/CloseBtn"))
            FindVisible("GameGuideCompletePanel/CloseBtn")->Get<Button>()->Click();
          if (World::SceneName() == "NewLobby" && windows && windows->GetTopWindow() && !FindVisible("BottomDialog"))
            windows->CloseLast();
          return FindVisible("BottomDialog");
        },
        60);
  }
};

TEST_F(Tutorial, LeadsANewPlayerFromThePlayButtonToHisFirstChest) {
  ComesAsNewcomer();
  WindowManager::Instance()->Popup("FeedbackPanel");
  EXPECT_FALSE(WaitUntil([] { return FindVisible("BottomDialog"); }, 3)) << "the coach doesn't talk into other windows";
  CloseWindow();
  ASSERT_TRUE(WaitFor("BottomDialog/NextBtn"));
  SavePicture("guide_coach");
  ASSERT_TRUE(WaitFor("PlayBtn/Pointer"));
  SavePicture("guide_play");
  Click("PlayBtn");
  ASSERT_TRUE(WaitForScene("Tutorial"));
  Follow();
  ASSERT_NO_FATAL_FAILURE(PlaysUpTo("End"));
  float distance = Vector3::Distance(World::Find("Character102")->Position(), HeroOnServer().Pos());
  EXPECT_LT(distance, 5) << "the coach has come to tell him of the chest";
  ASSERT_TRUE(ComesBackToTheCoach()) << World::SceneName();
  ASSERT_TRUE(WaitFor("ForceClickChestPanel"));
  Wait(0.5);
  SavePicture("guide_chest");
  Click("ForceClickChestPanel/ChestBtn");
  // The server's medals show that the chest was really opened and paid for, beyond what the client
  // displays.
  EXPECT_TRUE(WaitUntil([&] { return MeOnServer().Medal() == 0; }, 5));
  EXPECT_FALSE(World::Find("TopCamera") || World::Find("ChestMarker"));
  for (int32_t item : {6000, 6600})
    EXPECT_TRUE(MeOnServer().ExistCollection(item)) << "a hero and a costume that he can try in his next match";

  CloseWindowsAbove();
  // The pointers come one after another: each click must bring up the next, from the play button
  // over the game's card to the start.
  for (auto* way : {"PlayBtn", "Slot/Game1", "StartBtn"}) {
    ASSERT_TRUE(WaitFor(fmt::format("{}/Pointer", way))) << way;
    Wait(0.5);
    // The card's path contains a slash, which would not do in the picture's name.
    SavePicture(fmt::format("guide_to_match_{}", way == std::string_view("Slot/Game1") ? "card" : way));
    Click(way);
  }
  EXPECT_TRUE(WaitUntil([] { return !World::FindComponent<UIGuide>(true); }, 5));
}

TEST_F(Tutorial, WhoMissesTheCoachAfterTheLessonIsLedToHisChestAfterTheNextMatch) {
  ComesAsNewcomer();
  // The lesson and then an ordinary match, both finished by the server without being played. After
  // the first he leaves for the next match without hearing the coach.
  for (int32_t game : {9, 1}) {
    ASSERT_TRUE(EnterMatch(game));
    MatchOnServer().Finish(0);
    Wait(0.5);
    LobbyManager::ExitToLobby();
    ASSERT_TRUE(WaitForScene("NewLobby"));
  }
  EXPECT_EQ(Me().DataEndCount, 3);
  ASSERT_TRUE(ComesBackToTheCoach());
  EXPECT_TRUE(WaitFor("ForceClickChestPanel"));
}

TEST_F(Tutorial, TheCoachSetsTheGoalOnceAndTellsWhenItIsReached) {
  ComesAsNewcomer();
  ASSERT_NO_FATAL_FAILURE(ReturnsFromHisFirstRealMatch());
  auto hearsTheCoach = [&] {
    ASSERT_TRUE(ComesBackToTheCoach());
    // Taps through the coach's words until the dialog is gone. The button isn't there at each
    // moment, so it is looked for again every time.
    for (; FindVisible("BottomDialog"); Wait(0.6))
      if (FindVisible("BottomDialog/NextBtn")) Click("BottomDialog/NextBtn");
    EXPECT_TRUE(WaitFor("HeroesBtn/Pointer"));
  };
  hearsTheCoach();
  // Loading the lobby afresh is the occasion on which a goal already told might be told again.
  Scenes::Load("NewLobby");
  Wait(5);
  EXPECT_FALSE(FindVisible("BottomDialog"));
  // The money is what reaches the goal, and the coach must then speak a second time without
  // another match.
  GiveByPush(server, MeOnServer(), {{static_cast<int32_t>(PlayerItemType::Money), 5000}}, DCSourceOperate::Debug);
  hearsTheCoach();
}

TEST_F(Tutorial, TheCoachSetsNoGoalForWhoHasBoughtAnotherHero) {
  ComesAsNewcomer();
  GiveByPush(server, MeOnServer(), {{kSuri, 1}}, DCSourceOperate::Debug);
  ASSERT_NO_FATAL_FAILURE(ReturnsFromHisFirstRealMatch());
  // Here the coach must stay away, so the whole 60 seconds pass before the test succeeds.
  EXPECT_FALSE(ComesBackToTheCoach());
}

TEST_F(Tutorial, APunchHitsTheDummyFromWhereTheHeroStopsAndFromTheEdgeOfItsRing) {
  ComesAsNewcomer();
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 9}));
  Follow();
  ASSERT_NO_FATAL_FAILURE(PlaysUpTo("Attack"));
  auto& ring = *World::FindActive("FistRing/Marker/Ring");
  // Half the sprite's height, scaled as the ring is drawn, so the second place below lies on the
  // edge that the player sees.
  float radius = ring.Get<SpriteRenderer>()->Size().y / 2 * ring.Scale().y;
  auto dummy = GuideManager::Instance()->GetObject("Dummy");
  EXPECT_GT(std::abs(dummy->Position().x - HeroOnServer().Pos().x), 0.5f) << "His own hero would cover it.";
  auto& health = *dummy->Get<MyCharacter>()->myCharacterEntity();
  // First from where the run of the lesson left him, then from the ring's edge straight in front
  // of the dummy.
  for (Vector3 place : {HeroOnServer().Pos(), dummy->Position() - Vector3{0, 0, radius}}) {
    HeroOnServer().Place(place);
    // Place moves him on the server; the client has to be told before he can strike from there.
    HeroOnServer().AnnouncePose();
    Wait(0.5);
    int32_t before = health.Hp();
    PressKey(KeyCode::K);
    Wait(0.2);
    SavePicture("tutorial_first_punch");
    EXPECT_LT(health.Hp(), before) << "from " << place.z;
  }
}

TEST_F(Tutorial, TheDummyToThrowAtAppearsOutOfReach) {
  ComesAsNewcomer();
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 9}));
  Follow();
  ASSERT_NO_FATAL_FAILURE(PlaysUpTo("Attacked"));
  auto& hero = HeroOnServer();
  hero.Place({-3, 0, -2.5f});  // half a metre from where it would stand
  hero.AnnouncePose();
  // The server hands him the weapon where he stands. Having it completes the step, so he needn't
  // walk away to fetch one.
  hero.ReceiveGear(311);
  ASSERT_TRUE(Reaches("Throw"));
  Wait(0.6);
  SavePicture("tutorial_throw_beside");
  // He stood almost on the dummy's usual place, so a distance of 5 metres means that the dummy has
  // given way.
  EXPECT_NEAR(Vector3::Distance(GuideManager::Instance()->GetObject("Dummy")->Position(), hero.Pos()), 5, 0.3f);
}

// At one of the steps the player's client is closed. He comes back to a lesson that begins anew, and skips it at the
// same step, while time stands still.
struct BrokenTutorial : Tutorial, testing::WithParamInterface<std::string> {};

TEST_P(BrokenTutorial, EndsInALobbyThatRuns) {
  ComesAsNewcomer();
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 9}));
  for (bool first : {true, false}) {
    Follow();
    ASSERT_NO_FATAL_FAILURE(PlaysUpTo(GetParam()));
    Pause();
    // The second time he stays in the paused lesson, so the skip below is pressed while time
    // stands still.
    if (!first) break;
    Restart();
    ASSERT_TRUE(EnterLobby());
    // The pause belonged to the client that was closed and must not outlive the restart.
    EXPECT_EQ(FrameTime::scale, 1);
    ASSERT_TRUE(WaitForScene("Tutorial"));
  }
  Click("SkipBtn");
  ASSERT_TRUE(ComesBackToTheCoach()) << World::SceneName();
  EXPECT_EQ(FrameTime::scale, 1);
}
// "End" is left out, since by then there is no lesson left to break off.
INSTANTIATE_TEST_SUITE_P(, BrokenTutorial, testing::Values("Move", "Attack", "Attacked", "Throw", "Skill", "FoeCame"),
                         [](auto& info) { return info.param; });

TEST_F(Tutorial, CanBeSkippedBeforeItBeginsAndAgainAfterAFailure) {
  ComesAsNewcomer();
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 9}) && WaitFor("CountdownUI"));
  Wait(0.3);
  SavePicture("tutorial_count_down");
  auto &count = *FindVisible("CountdownUI"), &button = *FindVisible("SkipBtn");
  // The centres must be at least half of both heights apart, or the two would overlap: a number
  // 100 high and a button 60 high need 80 between them.
  EXPECT_GE(button.Position().y - count.Position().y, (count.rect->Size().y + button.rect->Size().y) / 2)
      << "the button hides the number, or lies where the coach's words have just been tapped away";

  auto& answer = server.answers[ReqType::GAME_GUIDE_END_GAME];
  // The server refuses the first request to end the lesson and answers as usual again afterwards.
  // The second click shows that a refusal doesn't use up the button.
  auto usual = std::exchange(answer, [](auto& call) { return call.Fail(ErrCode::REQUEST_ERROR); });
  Click("SkipBtn");
  Wait(0.2);
  answer = usual;
  Click("SkipBtn");
  // The match had not begun when he left it, so the skip worked during the countdown.
  EXPECT_FALSE(MainGame().Started);
  ASSERT_TRUE(ComesBackToTheCoach()) << World::SceneName();
}

TEST_F(Tutorial, GoesOnAfterALostLinkInWhichASkipWasLost) {
  ComesAsNewcomer();
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 9}));
  Follow();
  ASSERT_NO_FATAL_FAILURE(PlaysUpTo("Attack"));
  // Taken before the link breaks, because the seat stays while its link goes and comes back.
  auto& seat = *MatchOnServer().SeatOf(Me().Id);
  server.DropGameConnections();
  ASSERT_TRUE(WaitUntil([&] { return !seat.link; }));
  // The server has dropped the link but the client doesn't know it yet, so this request gets lost.
  Click("SkipBtn");
  ASSERT_TRUE(WaitUntil([&] { return seat.link != nullptr; }));  // The client notices the loss only by the silence.
  Wait(3);
  ASSERT_TRUE(WaitUntilPlaying());
  // Clears the steps seen before the break. PlaysUpTo starts from "Move" again, so they all have
  // to fire anew.
  Follow();
  ASSERT_NO_FATAL_FAILURE(PlaysUpTo("Attacked"));
  Click("SkipBtn");
  ASSERT_TRUE(ComesBackToTheCoach()) << World::SceneName();
}

TEST_F(Tutorial, AKickOutInAPauseFreezesNothing) {
  ComesAsNewcomer();
  ASSERT_TRUE(EnterMatch(9));
  Pause();
  server.KickOut();
  // The kick may show as a message first or lead straight to the login, and both are accepted.
  ASSERT_TRUE(WaitUntil([&] { return FindVisible("MessageDialog") || World::SceneName() == "Login"; }));
  if (World::SceneName() != "Login") Click("MessageDialog/ConfirmBtn");
  ASSERT_TRUE(WaitForScene("Login"));
  // Time must run again at the login although the paused lesson never ended its pause.
  EXPECT_EQ(FrameTime::scale, 1);
}

TEST_F(Tutorial, TheFirstMatchAfterItExplainsWhatIsNewWhenItMatters) {
  ASSERT_TRUE(EnterLobby());
  // Marks him as one whose lesson is done, so that the match entered next is his first real one.
  Me().DataEndCount = 2;
  ASSERT_TRUE(EnterMatch());
  EXPECT_TRUE(WaitUntil([] { return FindVisible("SettingBtn/Pointer"); }, 15));  // once the match has begun
  SavePicture("guide_battle");
  // These two hints must wait for their occasion, and neither coins nor anger have come yet.
  EXPECT_FALSE(FindVisible("Money/Pointer") || FindVisible("SkillBtn/Pointer"));
  HeroOnServer().SetMoney(9);
  EXPECT_TRUE(WaitUntil([] { return FindVisible("Money/Pointer"); }, 3));
  HeroOnServer().FillAnger();
  EXPECT_TRUE(WaitUntil([] { return FindVisible("SkillBtn/Pointer"); }, 3));
  SavePicture("guide_coins_and_anger");
  // All the pointers must go away by themselves, without a click from the player.
  EXPECT_TRUE(WaitUntil([] { return !FindVisible("Pointer"); }, 15));
}

TEST_F(Tutorial, InFreeTrainingTheServersTipShowsTheWayOut) {
  ASSERT_TRUE(EnterMatch(5));
  // The server's message is sent directly, so the test needn't play until the training would send
  // it.
  MatchOnServer().Announce(MsgType::GAME_NOVICE_SHOW_EXIT_TIP, New<GameNoviceShowExitTipMsg>());
  EXPECT_TRUE(WaitUntil([] { return FindVisible("MonsterDialog"); }, 3));
}

}  // namespace
