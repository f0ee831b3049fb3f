#include "battle/actions/action_agent.h"
#include "support/client_match.h"

namespace {

struct Road : ClientMatchTest {};

TEST_F(Road, FromTheLobbyThroughAMatchAndBack) {
  ASSERT_TRUE(EntersScene({.gameClassId = 1}));
  Wait(1);
  Snap("match_entered");
  ASSERT_TRUE(Plays());
  Snap("match_start");
  ASSERT_TRUE(RunsTo({-10, 0, 0}));
}

}  // namespace
