#include "battle/actions/action_agent.h"
#include "battle_ui/hud/skill_panel.h"
#include "server/game/fighter.h"
#include "support/client_match.h"

namespace {

struct MatchScreen : ClientMatchTest {
  auto Match() { return server.Get<GameService>().MatchOf(Me().Id); }
  static bool IsDead() { return Hero() && Hero()->myActionAgent->IsCurrentDie(); }
};

TEST_F(MatchScreen, IsPlayedFromTheChoiceOfHeroToTheLobby) {
  ASSERT_TRUE(EntersLobby());
  Me().DataEndCount = MeOnServer().DataEndCount = 9;
  ASSERT_TRUE(EntersScene({.gameClassId = 1, .seed = 3}));
  ASSERT_TRUE(Sees("ChangeCharacterPanel"));
  Wait(1);
  Snap("choice_empty");
  Click("ChangeCharacterPanel/Hero");
  Wait(1);
  Snap("choice");
  Click("ConfirmBtn");
  ASSERT_TRUE(Sees("WaitUI/CountdownObj"));
  Wait(0.5);
  Snap("waiting");
  ASSERT_TRUE(Plays());
  Snap("start");

  ASSERT_TRUE(FightsUntil([] { return Seen("NumberSlot/Number"); }));
  Wait(0.2);
  Snap("fight");
  ASSERT_TRUE(FightsUntil(IsDead));
  ASSERT_TRUE(Sees("MeRelivePanel"));
  Wait(0.6);
  Snap("dead");
  ASSERT_TRUE(Until([] { return !Seen("MeRelivePanel"); }, 6));
  EXPECT_FALSE(IsDead());

  Click("BigMapBtn");
  Wait(1);
  Snap("big_map");
  Click("SmallMapBtn");

  Match()->Finish(MeManager::Faction());
  ASSERT_TRUE(Sees("GameEndPanel"));
  Wait(0.6);
  Snap("end");
  ASSERT_TRUE(Sees("GameCompleteMvpPanel"));
  Wait(1);
  Snap("result_mvp");
  Click("CloseMvpBtn");
  ASSERT_TRUE(Sees("GameTeamCompletePanel/Win"));
  Wait(1);
  Snap("result_team");
  Click("Stage/DataBtn");
  Wait(0.5);
  Snap("result_data");
  Click("GameCompleteDataPanel/CloseButton");
  Click("Stage/CloseBtn");
  Wait(3.5);
  Snap("result_awards");
  Click("AwardPanel/CloseBtn");
  EXPECT_TRUE(Enters("NewLobby"));
}

}  // namespace
