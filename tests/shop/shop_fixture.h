#pragma once
// What the tests of the shop and the chests share.

#include "../collection/collection_fixture.h"
#include "ui/windows/window_manager.h"

struct ShopTest : CollectionTest {
  void Opens(std::string_view tab) {
    Click("ShopBtn");
    Click("ShopPanel/Tabs/" + std::string(tab));
    Wait(0.3);
  }

  // Taps through the opening of a chest.
  void WatchesOpening(const std::string& window, const std::string& picture) {
    ASSERT_TRUE(WaitFor(window));
    Wait(1.2);
    SavePicture(picture + "_closed");
    for (int tap = 0; FindVisible(window); ++tap) {
      ASSERT_LT(tap, 12);
      Click(window + "/Btn");
      WaitUntil([&] { return !FindVisible(window) || FindVisible(window + "/Btn")->Get<Button>()->interactable; });
      if (tap == 0) Look(picture + "_open");
    }
  }
};
