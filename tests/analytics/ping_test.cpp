/*
 * Takes the Ping view out of the match options and checks that both delays are shown.
 */
#include "analytics/ping.h"

#include "engine/template.h"
#include "net/my_event_manager.h"
#include "support/client.h"

namespace {

struct PingTest : ClientTest {};

TEST_F(PingTest, ShowsHowLongTheServersTake) {
  ASSERT_TRUE(EnterLobby());
  auto delay = Assets::Template("Bundles/Prefabs/UI/Settings/MatchOptions")->Copy()->GetBelow<Ping>(true);
  delay->node->SetActive(true);
  // Waits for a real value first, then the events overwrite it with known ones.
  EXPECT_TRUE(WaitUntil([] { return !TextOf("Last").empty(); }));
  MyEventManager::OnPing(48);
  MyEventManager::OnSmoothPing(52);
  EXPECT_EQ(TextOf("Last") + ' ' + delay->node->Child("Smooth")->Get<Label>()->text, "48 52");
}

}  // namespace
