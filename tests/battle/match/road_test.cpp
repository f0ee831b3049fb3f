#include "battle/actions/action_agent.h"
#include "battle/match/lobby_manager.h"
#include "model/game_complete.h"
#include "server/game/fighter.h"
#include "server/game/match.h"
#include "startup/my_scene_manager.h"
#include "support/client_match.h"
#include "ui/windows/user_operate_block_manager.h"

namespace {

struct Road : ClientMatchTest {};

TEST_F(Road, FromTheLobbyThroughAMatchAndBack) {
  ASSERT_TRUE(EntersScene({.gameClassId = 1, .seed = 1}));
  Wait(1);
  Snap("match_entered");
  ASSERT_TRUE(Plays());
  Snap("match_start");
  EXPECT_EQ(MyGame::Instance()->myFriendCharacters.size(), 3u);
  EXPECT_EQ(MyGame::Instance()->myEnemyCharacters.size(), 3u);

  auto& self = *Hero()->myCharacterEntity();
  int32_t whole = self.Hp();
  ASSERT_TRUE(FightsUntil([&] { return self.Hp() < whole; }));
  Snap("match_fight");
  ASSERT_TRUE(FightsUntil([] { return Hero()->myActionAgent->IsCurrentDie(); }));
  Wait(1);
  Snap("match_dead");
  ASSERT_TRUE(Plays());
  EXPECT_EQ(self.Hp(), self.GetProp(PropType::MaxHp));
  EXPECT_LT(Hero()->node->Position().x, -15);
  Snap("match_back");

  ASSERT_TRUE(FightsUntil([] { return TheGame().End; }));
  Wait(1);
  Snap("match_end");
  ASSERT_TRUE(Enters("GameComplete"));
  Wait(3);
  Snap("match_result");
}

}  // namespace
