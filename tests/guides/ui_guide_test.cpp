/*
 * Checks first how the guide table picks the guides that are due, then how the guides themselves
 * behave in the lobby. The table is fed a small CSV and reports through three events, whose ids
 * the first test collects. The other tests share a fixture that waits until the lobby may run
 * guides; they raise those events by hand or build behaviours from JSON, then watch which windows,
 * dialogs and pointers appear. Time matters throughout, so the waits are part of what is tested.
 */
#include "guides/ui_guide.h"

#include "support/client.h"

namespace {

using Table = Common::GuideManager;
using Ids = std::vector<int32_t>;

TEST(GuideTable, AnnouncesWhatIsDueAndOutlivesABadRow) {
  LogLines logged;
  TextFiles files{{std::string(Table::CsvFile),
                   "int,string,int,string,string,bool,int\nid,event,index,prefab,scene,repeat,priority\n"
                   "1,Level,5,A,Lobby,false,0\n2,Weather,5,B,Lobby,false,0\n3,Level,5,C,Game,true,0\n"
                   "4,Rank,5,D,Lobby,true,0\n5,Level,4,E,Lobby,false,0\n"}};
  Table::Init();
  // The one error belongs to row 2, whose event is no known counter. Rows 3 to 5 come after it and
  // must still load.
  EXPECT_EQ(logged.Errors().size(), 1u);

  Object listener;
  Ids told;  // an end counts negative
  Table::OnStartGuide.Add(&listener, [&](const Guide& guide) { told.push_back(guide.Id); });
  Table::OnStartRepeatGuide.Add(&listener, [&](const Guide& guide) { told.push_back(guide.Id); });
  Table::OnEndRepeatGuide.Add(&listener, [&](const Guide& guide) { told.push_back(-guide.Id); });
  auto after = [&](GuideEvent counter, int32_t value, bool onlyRepeat = false) {
    Table::TryDoGuide(counter, value, onlyRepeat);
    // Takes the collected ids and leaves the list empty, so an expectation sees just what its own
    // call caused.
    return std::exchange(told, {});
  };
  // Row 5 wants level 4, so a value of exactly 5 announces rows 1 and 3.
  EXPECT_EQ(after(GuideEvent::Level, 5), (Ids{1, 3}));
  EXPECT_EQ(after(GuideEvent::Rank, 5), (Ids{4}));
  // Guide 3 is still running, so it is ended before it starts again; guide 1 does not repeat and
  // is left out.
  EXPECT_EQ(after(GuideEvent::Level, 5, /*onlyRepeat=*/true), (Ids{-3, 3}));
  // No row wants level 6, which ends guide 3. Guide 4 hangs on the other counter and runs until
  // that one moves too.
  EXPECT_EQ(after(GuideEvent::Level, 6), (Ids{-3}));
  EXPECT_EQ(after(GuideEvent::Rank, 6), (Ids{-4}));
}

struct Guides : ClientTest {
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    ASSERT_TRUE(WaitUntil(UIGuideManager::CheckCanRunLobbyGuide));
  }
  static Node& Make(const std::string& json) { return *ReadTemplate(Json::Parse(json), "guide")->Copy(); }
  static Ids Running() {
    Ids ids;
    for (auto* guide : World::FindComponents<UIGuide>())
      if (guide->IsActive()) ids.push_back(guide->myGuide.Id);
    // The tests compare whole lists, so the order in which the components are found must not
    // matter.
    std::ranges::sort(ids);
    return ids;
  }
};

TEST_F(Guides, AnExperiencedPlayerSeesNone) {
  Wait(2);
  EXPECT_FALSE(World::FindComponent<UIGuide>(true));
  EXPECT_FALSE(FindVisible("BottomDialog"));
}

TEST_F(Guides, TheyWaitForTheWindowsAndRunByPriority) {
  WindowManager::Instance()->Popup("FeedbackPanel");
  for (auto [id, priority] : {std::pair{1, 3}, {2, 5}, {3, 5}, {4, -1}})
    Table::OnStartGuide({.Id = id, .Prefab = "FirstBattleGuide", .Priority = priority});
  Wait(0.5);
  EXPECT_FALSE(World::FindComponent<UIGuide>(true));
  CloseWindow();
  // The two guides of priority 5 run together, then the one of 3. Guide 4, with -1, does not get a
  // turn, though a guide object remains until the reset.
  for (auto& running : {Ids{2, 3}, Ids{1}, Ids{}}) EXPECT_TRUE(WaitUntil([&] { return Running() == running; }, 20));
  EXPECT_TRUE(World::FindComponent<UIGuide>(true));
  Table::OnResetGuide();
  Step();
  EXPECT_FALSE(World::FindComponent<UIGuide>(true));
}

TEST_F(Guides, ASequenceThatIsClosedFromOutsideStartsNoFurtherStepAndTakesOnlyItsOwnWindow) {
  // This window is open before the sequence starts. Step C names it too, but C is not reached, so
  // closing the sequence must leave it alone.
  WindowManager::Instance()->Popup("EnterTeamIDPanel");
  auto sequence = Make(R"({"UIGuideSequenceBehaviour": {"myBehaviourList": ["A", "B", "C"]}, "children": [
    {"name": "A", "UIGuideWindowBehaviour": {"myWindowName": "FeedbackPanel"}},
    {"name": "B", "UIGuideDialogBehaviour": {"myDialogId": 1}},
    {"name": "C", "UIGuideWindowBehaviour": {"myWindowName": "EnterTeamIDPanel"}}]})")
                      .Get<UIGuideBehaviour>();
  sequence->Do();
  ASSERT_TRUE(WaitFor("FeedbackPanel"));
  sequence->Close();
  Step();
  EXPECT_FALSE(FindVisible("FeedbackPanel") || FindVisible("BottomDialog"));
  EXPECT_TRUE(FindVisible("EnterTeamIDPanel"));
}

TEST_F(Guides, AHighlightHidesUnderWindowsAndLeavesNoListenerBehind) {
  FindVisible("SettingsBtn")->tag = "Here";
  auto& piece = Make(R"({"UIGuideWindowCloseEvent": {"myWindowName": "FeedbackPanel", "myFireTimes": 2},
    "UIGuideHighlightBehaviour": {"myEvent": ".", "myTag": "Here", "myEffectPrefab": "@Bundles/Prefabs/Guide/Pointer"}})");
  auto visits = [&] {
    WindowManager::Instance()->Popup("FeedbackPanel");
    Wait(0.2);
    CloseWindow();
    Wait(0.5);
  };
  for (bool points : {true, true, false}) {
    // Clears the pointer of the pass before, so that a pointer seen after the visit comes from
    // this one. With two fire times the third pass shows none.
    piece.Get<UIGuideBehaviour>()->Close();
    visits();
    EXPECT_EQ(FindVisible("SettingsBtn/Pointer") != nullptr, points);
  }

  // Had it kept its listener from the first run, the click would end the second, which waits out its delay.
  auto& step = *Make(R"({"UIGuideHighlightBehaviour": {"myTag": "Here", "myCloseWhileClick": true, "myDelay": 1,
    "myEffectPrefab": "@Bundles/Prefabs/Guide/Pointer"}})")
                    .Get<UIGuideBehaviour>();
  step.Do();
  Wait(1.2);
  step.Close();
  step.Do();
  Click("SettingsBtn");
  Wait(1.2);
  // The click has opened a window over the button, so the pointer stays hidden although its delay
  // of 1 has passed.
  EXPECT_FALSE(FindVisible("Pointer"));
  CloseWindow();
  EXPECT_TRUE(WaitFor("SettingsBtn/Pointer"));
}

}  // namespace
