#include "battle_ui/text_manager.h"

#include <gtest/gtest.h>

#include "support/core.h"

namespace {

TEST(TextManager, GreetsExperienceByTheThresholdReached) {
  TextFiles files{{"AssetBundles/Config/exp_message.csv", "int,string\nexp,text\n100,hello\n10,start\n"}};
  TextManager::Init();  // There are no texts, and so the keys stand for them.
  EXPECT_EQ(TextManager::GetExpMessage(9), "");
  EXPECT_EQ(TextManager::GetExpMessage(99), "start");
  EXPECT_EQ(TextManager::GetExpMessage(100), "hello");
}

}  // namespace
