/*
 * Plays the answers of the SDK by object and method name and checks that they reach the current
 * listener or callback.
 */
#include "account/orvell_sdk.h"

#include <gtest/gtest.h>

#include "core/json.h"
#include "engine/world.h"

namespace {

TEST(Publisher, ResultsGoToWhoeverListensNow) {
  std::string heard;
  OrvellSdkCallBack::Init();
  auto& sdk = OrvellSdk::Instance();
  auto send = [](const char* what) { World::Find("OrvellSdk")->Send("LoginCallBack", Text(what)); };
  // Nobody listens yet, and the result isn't kept for the screen added below.
  send("lost");
  {
    // The subscription is bound to this object, so "b" goes unheard once the block ends.
    Object screen;
    sdk.LoginEvent.Add(&screen, [&](const Text& data) { heard += data; });
    send("a");
  }
  send("b");
  EXPECT_EQ(heard, "a");
  sdk.Login([&](const Text& data) { heard = Json::Parse(data).at("status").AsString(); });
  EXPECT_EQ(heard, "1");
  sdk.Pay("order", [&](const Text& data) { heard = Json::Parse(data).at("status").AsString(); });
  EXPECT_EQ(heard, "0");  // nothing was bought
  World::ShutDown();
}

}  // namespace
