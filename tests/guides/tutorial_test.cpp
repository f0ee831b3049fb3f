#include <thread>

#include "battle/objects/character_agents.h"
#include "engine/frame_time.h"
#include "guides/script/guide_script.h"
#include "guides/ui_guide.h"
#include "net/net_clock.h"
#include "support/client_match.h"

namespace {

struct Tutorial : ClientMatchTest {
  Set<std::string> fired;

  // A new player who has just got his name.
  void ComesAsNewcomer() {
    server.takesNewcomers = true;
    ASSERT_TRUE(EntersLobby());
    MeOnServer().Name = "Newt";
    Restart();
    ASSERT_TRUE(EntersLobby());
  }
  void Follow() {
    for (auto* step : World::FindComponents<GuideEventBase>())
      step->OnFire.Add(this, [this, name = step->node->name] { fired.Add(name); });
  }
  bool Reaches(const std::string& step) {
    return Until([&] { return fired.contains(step); }, 15);
  }
  void Punches(const Text& whom, const std::string& until) {
    for (int blows = 0; blows < 40 && !fired.contains(until); ++blows) {
      if (auto foe = GuideManager::Instance()->GetObject(whom)) RunsTo(foe->Position() - Vector3{0, 0, 1}, 2);
      Tap(KeyCode::K), Wait(0.3);
    }
  }
  // Does the lessons as the hints tell, up to a step.
  void PlaysUpTo(const std::string& last) {
    const std::pair<std::string, std::function<void()>> lessons[] = {
        {"Move", [] {}},
        {"Attack", [&] { RunsTo({0, 0, -8}); }},
        {"Attacked", [&] { Punches("Dummy", "Attacked"); }},
        {"Throw", [&] { RunsTo({-3, 0, -6}), Wait(0.5), Tap(KeyCode::J); }},
        {"Skill", [&] { Tap(KeyCode::J); }},
        {"FoeCame", [&] { RunsTo({0, 0, -7}), Tap(KeyCode::H); }},
        {"End", [&] { Punches("Foe", "Won"); }}};
    for (auto& [step, lesson] : lessons) {
      lesson();
      ASSERT_TRUE(Reaches(step)) << step;
      Wait(0.6), Snap("tutorial_" + step);
      if (step == last) return;
    }
  }
  // Through the results and all that the lobby has to tell, up to the coach.
  bool ComesBackToTheCoach() {
    return Until(
        [&] {
          auto windows = WindowManager::Instance();
          if (World::SceneName() == "GameComplete" && Seen("GameGuideCompletePanel/CloseBtn"))
            Seen("GameGuideCompletePanel/CloseBtn")->Get<Button>()->Click();
          if (World::SceneName() == "NewLobby" && windows && windows->GetTopWindow() && !Seen("BottomDialog"))
            windows->CloseLast();
          return Seen("BottomDialog");
        },
        60);
  }
};

TEST_F(Tutorial, LeadsANewPlayerFromThePlayButtonToHisFirstChest) {
  ComesAsNewcomer();
  ASSERT_TRUE(Sees("BottomDialog/NextBtn"));
  Snap("guide_coach");
  ASSERT_TRUE(Sees("PlayBtn/Pointer"));
  Snap("guide_play");
  Click("PlayBtn");
  Click("Slot/Game1");
  Click("StartBtn");
  ASSERT_TRUE(Enters("Tutorial"));
  Follow();
  ASSERT_NO_FATAL_FAILURE(PlaysUpTo("End"));
  ASSERT_TRUE(ComesBackToTheCoach()) << World::SceneName();
  ASSERT_TRUE(Sees("Pointer"));
  Snap("guide_chest");
  Click("KeyChestBtn");
  EXPECT_TRUE(Sees("ChestRewardPanel"));
  EXPECT_FALSE(World::FindComponent<UIGuide>(true));
}

struct SkippedTutorial : Tutorial, testing::WithParamInterface<std::string> {
  ~SkippedTutorial() override { NetClock::Resume(); }
};

TEST_P(SkippedTutorial, EndsInALobbyThatRunsAlsoWhenTheFirstTryIsCutOff) {
  ComesAsNewcomer();
  ASSERT_TRUE(EntersScene({.gameClassId = 9}));
  Follow();
  if (GetParam() != "Begin") {
    ASSERT_NO_FATAL_FAILURE(PlaysUpTo(GetParam()));
    server.DropGameConnections();
    Click("SkipBtn");
    for (int second = 0; second < 25; ++second) {  // a link over datagrams is only missed after a long silence
      NetClock::Step(1);
      std::this_thread::sleep_for(std::chrono::milliseconds(15));
      Wait(1);
    }
  }
  auto* pause = World::Find("Script");
  auto shape =
      ReadTemplate(Json::Parse(R"({"StartEvent": {}, "PauseBehaviour": {"myEvent": ".", "myPause": true}})"), "pause");
  shape->Copy(pause);
  ASSERT_TRUE(Until([] { return FrameTime::scale == 0; }, 20));
  Click("SkipBtn");
  ASSERT_TRUE(ComesBackToTheCoach()) << World::SceneName();
  EXPECT_EQ(FrameTime::scale, 1);
}
INSTANTIATE_TEST_SUITE_P(, SkippedTutorial, testing::Values("Begin", "Throw"), [](auto& info) { return info.param; });

struct Guides : ClientTest {};

TEST_F(Guides, AnExperiencedPlayerSeesNone) {
  ASSERT_TRUE(EntersLobby());
  Wait(2);
  EXPECT_FALSE(World::FindComponent<UIGuide>(true));
  EXPECT_FALSE(Seen("BottomDialog"));
}

TEST_F(Guides, ASequenceThatIsClosedFromOutsideStartsNoFurtherStepAndTakesOnlyItsOwnWindow) {
  ASSERT_TRUE(EntersLobby());
  WindowManager::Instance()->Popup("EnterTeamIDPanel");
  auto shape =
      ReadTemplate(Json::Parse(R"({"UIGuideSequenceBehaviour": {"myBehaviourList": ["A", "B", "C"]}, "children": [
    {"name": "A", "UIGuideWindowBehaviour": {"myWindowName": "FeedbackPanel"}},
    {"name": "B", "UIGuideDialogBehaviour": {"myDialogId": 1}},
    {"name": "C", "UIGuideWindowBehaviour": {"myWindowName": "EnterTeamIDPanel"}}]})"),
                   "guide");
  auto* sequence = shape->Copy()->Get<UIGuideBehaviour>();
  sequence->Do();
  ASSERT_TRUE(Sees("FeedbackPanel"));
  sequence->Close();
  Step();
  EXPECT_FALSE(Seen("FeedbackPanel") || Seen("BottomDialog"));
  EXPECT_TRUE(Seen("EnterTeamIDPanel"));
}

}  // namespace
