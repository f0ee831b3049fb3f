#pragma once
// The whole client as a player has it, without a picture, with a local server of its own. The clock stands still but
// for its frames, and what is sent in one frame has arrived in the next. Any error line fails the test, unless it was
// expected.
//
//   struct Shopping : ClientTest {};
//   TEST_F(Shopping, ...) {
//     ASSERT_TRUE(EnterLobby());
//     Click("ShopBtn");
//     ASSERT_TRUE(WaitFor("ShopPanel"));
//     SavePicture("shop");
//
// With PICTURES=folder in the environment SavePicture saves the screen there; TEST_LANGUAGE and TEST_SIZE (2400x1080)
// change how it looks. Every run begins at the same instant and draws the same chances; TEST_DATE
// (2027-01-01 08:00:00) and TEST_SEED choose others.

#include <gtest/gtest.h>

#include <filesystem>

#include "account/screens/agreement_panel.h"
#include "engine/app.h"
#include "engine/files.h"
#include "engine/ui/buttons.h"
#include "engine/world.h"
#include "net/connect_manager.h"
#include "net/game_net_utils.h"
#include "net/tav_network.h"
#include "server/local_server.h"
#include "support/core.h"

void LetMessagesArrive();  // waits for what client and server have sent each other, and for all other threads
// What was sent into a closed link never comes: after so many looks at a process that rests it is given up. A test with
// clients in other processes lowers it, as most of its messages arrive there.
inline int LooksForLostMessages = 40;

struct ClientTest : testing::Test {
  static constexpr int64_t kFrameMs = 33;
  TestClock clock;
  LogLines logged;
  const std::filesystem::path dataFolder;
  LocalServer server;

  // A server on disk saves with each request, as that of ./play does. At the end of the test nothing may have changed
  // without being saved. With SERVER_ON_DISK in the environment all tests have one.
  enum ServerData { InMemory, OnDisk };
  explicit ClientTest(ServerData serverData = InMemory);
  ~ClientTest() override;
  void Start();  // as the player does it; what the device keeps is still there
  void Restart();
  bool EnterLobby();  // by the login that needs nothing from the player

  // ---- time

  void Step();  // one frame of client and server
  void Wait(double seconds);
  bool WaitUntil(const std::function<bool()>& done, double seconds = 120);  // of game time at most
  bool WaitForScene(std::string_view scene);
  // Waits for the scene, and tells whether `happens` was true in a frame before it.
  bool HappensBefore(std::string_view scene, const std::function<bool()>& happens);

  // ---- the screen. A name may tell nodes above it, too: "ShopPanel/BuyBtn".

  static Node* FindVisible(std::string_view name);  // the first node of that name that the player sees, or none
  bool WaitFor(std::string_view name);
  static std::string TextOf(std::string_view name);
  // Touches its middle as soon as it is there and nothing covers it; what comes of that has begun afterwards.
  void Click(std::string_view name);
  void Click(Node& node);
  void ExpectOneRequest(int32_t reqType, std::string_view button);  // though it is pressed again before the reply
  void TapObject(std::string_view name);                            // a thing of the world
  static Vector2 CenterOf(const Node& node);                        // its middle, in pixels
  static bool IsTouchable(const Node& node);                        // by a touch there
  void PressBack();                                                 // the device's key
  void SavePicture(std::string_view name);
  static bool IsOpen(std::string_view window);
  static void CloseWindow();                       // the topmost
  void CloseWindowsAbove(Node* window = nullptr);  // all that have come up by themselves, as a first win's title does

  // ---- what is checked

  void ExpectError(std::string part) { myExpectedErrors.push_back(std::move(part)); }  // lines with this may come
  static Player& Me();                                                                 // the client's record
  Player& MeOnServer();

 private:
  void Touch(const std::function<Node*()>& find, std::string_view name);
  std::vector<std::string> myExpectedErrors;
};

// Another real client of the server, with nothing but its link; it is let in when it is made.
class OtherClient {
 public:
  OtherClient(ClientTest& test, const Text& login);
  struct Reply {
    Ref<GSerializable> data;
    int32_t errCode = -1;
  };
  Reply SendRequest(int32_t reqType, const Payload& req = {});
  Ref<GSerializable> LastPush(int32_t msgType);  // of those that have come by now; may be none

  int32_t id = 0;
  TavNetwork link;
  std::vector<NetCore::NetMessage> pushes;

 private:
  ClientTest& myTest;
  int32_t myHandle = 0;
};
