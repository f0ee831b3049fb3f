#include "net/network_acc.h"

#include "net/my_event_manager.h"
#include "session.h"

namespace {

std::string sDone;

struct RecordingSdk : AccelerationSdk {
  void SetUserName(const Text& userId) override { sDone += "user" + userId + " "; }
  void StartSpeed(const Text&, int32_t, const Text& pvpid) override { sDone += "start" + pvpid + " "; }
  void EndSpeed(const Text&, int32_t, const Text& gameData) override { sDone += "end" + gameData + " "; }
  void QueryReveza(const Text&) override { sDone += "query "; }
};

TEST_F(Session, Acceleration) {
  bool allowed = true;
  NetHooks::CanAccelerate = [&] { return allowed; };
  auto* acc = (new Node("Acc"))->Add<NetworkAcc>();
  acc->Sdk = std::make_unique<RecordingSdk>();
  auto match = [&] {
    connect->OnLoginSuccess();
    MyEventManager::OnConnectGame("1.2.3.4", 5, 6);
    MyEventManager::OnDisconnectGame("1.2.3.4", 5);
    return std::exchange(sDone, {});
  };
  EXPECT_EQ(match(), "user0 start6 end, qos: 0 ");
  acc->GlobalOpen = false;
  EXPECT_EQ(match(), "");
  acc->GlobalOpen = true;
  allowed = false;
  EXPECT_EQ(match(), "");

  // One query runs at a time; its result goes to whoever asked last.
  EXPECT_TRUE(acc->QueryReveza([](auto&) { sDone += "first "; }).starts_with("0@20"));
  EXPECT_EQ(acc->QueryReveza([](auto& result) { sDone += result; }), "");
  acc->Sdk->RevezaResults.Enqueue("good");
  World::RunFrame(0);
  EXPECT_EQ(std::exchange(sDone, {}), "query good");
  NetHooks::CanAccelerate = {};
}

}  // namespace
