// Two players in one match see the same. Each has a whole client, and as a process can have only one, the second one
// lives in a process of its own. They take turns: while one runs a frame, the other waits. So a failure comes again
// with its seed, as everywhere.

#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include "client/agreement.h"
#include "client/wild_match.h"
#include "device/device_manager.h"
#include "game_server/modes.h"
#include "net/net_hooks.h"
#include "net/net_runner.h"
#include "server/object_store.h"
#include "startup/channel_manager.h"

namespace {

// Splits the process in two when it is made, and joins them by a wire. The second process ends when the first one does.
class TwoProcesses {
 public:
  TwoProcesses() {
    int ends[2];
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM, 0, ends), 0);
    LooksForLostMessages = 0;
    std::fflush(nullptr);
    mySecond = fork();
    myWire = ends[IsSecond()];
    close(ends[!IsSecond()]);
  }
  ~TwoProcesses() {
    close(myWire);
    if (!IsSecond()) waitpid(mySecond, nullptr, 0);
  }
  bool IsSecond() const { return mySecond == 0; }

  void Tell(const std::string& text) {
    uint64_t size = text.size();
    Transfer(write, reinterpret_cast<char*>(&size), sizeof(size));
    Transfer(write, const_cast<char*>(text.data()), size);
  }
  std::optional<std::string> Hear() {  // waits for a text; none once the other process has ended
    uint64_t size = 0;
    if (!Transfer(read, reinterpret_cast<char*>(&size), sizeof(size))) return {};
    std::string text(size, ' ');
    if (!Transfer(read, text.data(), size)) return {};
    return text;
  }

 private:
  bool Transfer(auto& readOrWrite, char* bytes, size_t count) {
    while (count > 0) {
      ssize_t done = readOrWrite(myWire, bytes, count);
      if (done <= 0) return false;
      bytes += done;
      count -= static_cast<size_t>(done);
    }
    return true;
  }
  pid_t mySecond = 0;
  int myWire = 0;
};

struct OtherDevice : DeviceManagerLinux {
  Text GetDeviceId() override { return "the second player's"; }
};

class AgreementOfClients : protected TwoProcesses, public WildMatch, public testing::WithParamInterface<int32_t> {
 protected:
  void SetUp() override {
    if (IsSecond()) BeTheSecondPlayer();
    ASSERT_TRUE(EnterLobby());  // This starts the server.
    LetSecondRun();
    ASSERT_TRUE(WaitUntil([&] { return SecondPlayer() != 0; })) << "the second player doesn't come";
  }
  int32_t SecondPlayer() {  // his id; 0 while he isn't in the lobby
    for (auto& player : server.OnlinePlayers())
      if (player->Id != Me().Id) return player->Id;
    return 0;
  }
  // What the second client shows now; null while it has no match.
  Json AskForScene() {
    mySecondIsAsked = true;
    Step();
    return std::exchange(mySceneOfSecond, {});
  }

 private:
  // ---- in the first process

  // From now on, the second client runs a frame in each Step of this one.
  void LetSecondRun() {
    NetRunner::Server().AtNextTick([this] {
      Tell(Json(Json::Object{{"Port", server.Port()},
                             {"Storage", std::string(server.Storage().Address())},
                             {"IsAsked", std::exchange(mySecondIsAsked, false)}})
               .ToString());
      auto answer = Hear();
      if (!answer) throw std::runtime_error("the second client has ended");
      if (answer->starts_with(kError))
        ADD_FAILURE() << "the second client says: " << *answer;
      else if (!answer->empty())
        mySceneOfSecond = Json::Parse(*answer);
      LetSecondRun();
    });
  }

  // ---- in the second one

  [[noreturn]] void BeTheSecondPlayer() {
    DeviceManager::Replace(std::make_unique<OtherDevice>());
    AwaitTurn();
    EnterLobby();
    while (true) {
      bool plays = MyGame::Instance() && MyGame::Instance()->myInited && Hero();
      if (plays && myFrame % 5 == 0) PlayOn();
      Step();
      TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), /*forceReset=*/true);
    }
  }
  // Each Step of this client begins with the wait for the first one.
  void AwaitTurn() {
    NetRunner::Server().AtNextTick([this] {
      bool showsMatch = MyGame::Instance() && MyGame::Instance()->myInited && MeManager::MainGame();
      AwaitTurn();
      auto errors = logged.Errors();
      if (errors.size() > myToldErrors)
        Tell(kError + errors[myToldErrors++]);
      else if (myFrame > 0)
        Tell(myIsAsked && showsMatch ? Agreement::TellScene().ToString() : "");
      auto order = Hear();
      if (!order) {
        std::filesystem::remove_all(dataFolder);
        _exit(0);
      }
      ++myFrame;
      auto turn = Json::Parse(*order);
      myIsAsked = turn.at("IsAsked").AsBool();
      NetHooks::ServerPort = [port = static_cast<int32_t>(turn.at("Port").AsInteger())] { return port; };
      if (ChannelManager::IsInit())
        const_cast<ServerConfig&>(ChannelManager::CurrentServer()).uploadURL = turn.at("Storage").AsString();
    });
  }

  static constexpr char kError = '!';  // begins a text that tells of one

  bool mySecondIsAsked = false;
  Json mySceneOfSecond;
  int myFrame = 0;
  bool myIsAsked = false;
  size_t myToldErrors = 0;
};

TEST_P(AgreementOfClients, InTheSameMatch) {
  MatchOrder order = OrderOf(GetParam());
  order.seats = {{Me().Id, 0}, {SecondPlayer(), 0}};
  ASSERT_TRUE(EnterMatch(order));
  Agreement agreement(/*patience=*/3);
  double lastLook = 0;
  LiveFor(20, [&](double seconds) {
    if (seconds - lastLook < 0.7) return;  // It takes a while.
    lastLook = seconds;
    auto scene = AskForScene();
    if (scene.IsObject()) agreement.LookAtScenes(Agreement::TellScene(), scene, seconds);
  });
  for (auto& fault : agreement.Faults()) ADD_FAILURE() << fault;
}

INSTANTIATE_TEST_SUITE_P(, AgreementOfClients, testing::Values(kTeamMatch, kBombMatch, kLawnBall, kTeamRoyale),
                         [](auto& info) { return "Game" + std::to_string(info.param); });

}  // namespace
