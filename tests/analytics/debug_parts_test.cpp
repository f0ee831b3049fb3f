/*
 * Builds the Ping view from its class alone, waits until a first value replaces the dash, and
 * checks that both events reach their labels.
 */
#include "analytics/debug_parts.h"

#include "engine/ui/plain_layout.h"
#include "net/my_event_manager.h"
#include "support/client.h"

namespace {

struct DebugParts : ClientTest {};

TEST_F(DebugParts, PingShowsHowLongTheServersTake) {
  ASSERT_TRUE(EntersLobby());
  PlainLayout::Make(ClassOf<Ping>(), false)->Copy()->SetActive(true);
  EXPECT_TRUE(Until([] { return TextOf("PingText") != "-"; }));
  MyEventManager::OnPing(48);
  MyEventManager::OnSmoothPing(52);
  EXPECT_EQ(TextOf("PingText") + ' ' + TextOf("SmoothPingText"), "48 52");
}

}  // namespace
