// What the player sees while the servers can't be reached.

#include "net/me_session.h"
#include "support/client_match.h"

namespace {

struct Outage : ClientMatchTest {};

TEST_F(Outage, IsToldByOneWindowFromTheFirstSecondToTheEnd) {
  ASSERT_TRUE(EnterLobby() && EnterMatch());
  // The ports and the hook change before the connections drop; otherwise a reconnect could reach
  // the server again.
  MeManager::Instance()->PlayerServerPort = MeManager::Instance()->GameServerPort = 1;
  NetHooks::ServerPort = [] { return 1; };
  server.DropConnections();
  Wait(2);
  EXPECT_TRUE(IsOpen("ReconnectPanel"));
  // The dialog ends the loop; at each second before that exactly one window may be open.
  while (!IsOpen("MessageDialog")) {
    ASSERT_EQ(WindowManager::Instance()->myWindowList.size(), 1u) << World::SceneName();
    Wait(1);
  }
  SavePicture("outage_end");
  CloseWindow();
  EXPECT_TRUE(FindVisible("EnterBtn"));
}

}  // namespace
