/*
 * Lets a background with a fixed range of 8 follow the pointer for one frame of 0.1 seconds, then
 * scales that speed through a console command and checks the distance again.
 */
#include "lobby/acceleration_bg_move.h"

#include <gtest/gtest.h>

#include "engine/input.h"
#include "engine/template.h"
#include "lobby/robot_console_manager.h"

namespace {

TEST(AccelerationBgMove, TheConsoleChangesHowFastItFollows) {
  auto console = (new Node("Console"))->Add<RobotConsoleManager>();
  auto* back = ReadTemplate(Json::Parse(R"({"AccelerationBgMove": {"myRange": [8, 8]}})"), "test")->Copy();
  auto moved = [&] {
    back->SetLocalPosition({});
    World::RunFrame(0.1);
    return std::abs(back->LocalPosition().x);
  };
  Input::Move({0, 0});
  EXPECT_NEAR(moved(), 0.8f, 0.001f);
  console->FireConsoleEvent("accbgmove 2.5");
  // 8 times 2.5 over 0.1 seconds gives 2, where the plain speed gave 0.8.
  EXPECT_NEAR(moved(), 2, 0.001f);
  for (auto* line : {"accbgmove", " accbgmove 1", "other 1"}) console->FireConsoleEvent(line);
  EXPECT_THROW(console->FireConsoleEvent("accbgmove 3x"), AccessError);
  EXPECT_NEAR(moved(), 2, 0.001f);
  back->Destroy();
  World::RunFrame(0.1);
  console->FireConsoleEvent("accbgmove 1");
  World::ShutDown();
}

}  // namespace
