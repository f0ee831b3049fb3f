/*
 * Opens a debug menu by a sequence of keys in a client's lobby and follows its log entry to the
 * reporter, then tests the key inputer alone with a counter as its action.
 */
#include "gm/hidden_debug_menu.h"

#include "account/log_viewer_msg.h"
#include "gm/crazy_key_inputer.h"
#include "sprays/records.h"
#include "support/client.h"
#include "ui/windows/window_manager.h"

namespace {

struct DebugMenu : ClientTest {};

TEST_F(DebugMenu, OpensByItsKeysAndShowsTheLog) {
  ASSERT_TRUE(EnterLobby());
  // These eight keys are one short of the sequence; the 4 after the check completes it.
  for (int key : {0, 4, 2, 3, 4, 2, 3, 2}) CrazyKeyInputer::Input(key);
  EXPECT_FALSE(FindVisible("HiddenDebugMenu"));
  CrazyKeyInputer::Input(4);
  ASSERT_TRUE(WaitFor("HiddenDebugMenu"));
  Wait(0.5);
  SavePicture("HiddenDebugMenu");
  HiddenDebugMenu::Show();  // there is one menu
  EXPECT_EQ(WindowManager::Instance()->myWindowList.Count(), 1);

  auto entries = FindVisible("EntryList")->Children();
  auto log = std::ranges::find_if(entries, [](Node* entry) { return entry->Get<Label>()->text == "查看日志"; });
  ASSERT_NE(log, entries.end());
  (*log)->Get<Button>()->Click();
  EXPECT_TRUE(World::Find("Reporter")->Get<Reporter>()->shows);
}

TEST(CrazyKeyInputer, RunsTheActionOfExactlyItsKeys) {
  int runs = 0;
  CrazyKeyInputer::Register("4,2,3", [&] { ++runs; });
  for (int key : {4, 2, 3, 4, 2, 3}) CrazyKeyInputer::Input(key);
  EXPECT_EQ(runs, 2);
  // The 1 spoils the first 4,2,3, while the 0 begins anew, so only the second one counts and 2
  // becomes 3.
  for (int key : {1, 4, 2, 3, 0, 4, 2, 3}) CrazyKeyInputer::Input(key);
  EXPECT_EQ(runs, 3);
  for (int i = 0; i < 11; ++i) CrazyKeyInputer::Input(1);
  for (int key : {4, 2, 3}) CrazyKeyInputer::Input(key);
  EXPECT_EQ(runs, 4);
}

}  // namespace
