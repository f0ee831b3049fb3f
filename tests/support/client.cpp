/*
 * Runs the client and its server in one process, frame by frame. Step moves the clocks, carries
 * messages both ways, updates the server and runs one client frame; WaitUntil repeats it, and the
 * waits, touches and requests are built on WaitUntil. Input is therefore set first and takes
 * effect in a later Step. OtherClient adds a bare link to the same server and waits through the
 * same steps.
 */
#include "support/client.h"

#include <dirent.h>
#include <fcntl.h>
#include <unistd.h>

#include <chrono>
#include <thread>

#include "battle/control/me_manager.h"
#include "core/language_manager.h"
#include "core/random_utils.h"
#include "engine/camera.h"
#include "engine/draw/screen.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "engine/ui/node_rect.h"
#include "events/controllers.h"
#include "net/framed_connection.h"
#include "net/net_clock.h"
#include "net/net_hooks.h"
#include "net/net_runner.h"
#include "protocol/req_type.h"
#include "server/game/content_ids.h"
#include "server/object_store.h"
#include "startup/channel_manager.h"

namespace fs = std::filesystem;

// A variable that is set but empty counts as given; `usual` is only for one that is not set.
static const char* Setting(const char* name, const char* usual) {
  return std::getenv(name) ? std::getenv(name) : usual;
}

// The links work between the frames, on the test's own thread, unless it is their races that are looked for.
[[maybe_unused]] static const bool sLinksByHand = [] {
  NetRunner::HasTimer = false;
  NetRunner::HasThreads = __has_feature(thread_sanitizer);
  return true;
}();

// Members are built in the order of their declaration: the clock is held and the log is heard
// before the server starts, so its errors count too. The process id keeps the folders of tests in
// parallel processes apart.
ClientTest::ClientTest(ServerData serverData)
    : clock(DateTime::Parse(Setting("TEST_DATE", "2026-12-26 15:00:00"))),
      dataFolder(fs::temp_directory_path() / ("client_test_" + std::to_string(getpid()))),
      server(0, serverData == OnDisk || std::getenv("SERVER_ON_DISK") ? dataFolder / "server" : fs::path(),
             LocalServer::Start::WithFirstRequest) {
  // Clock and chances are fixed before Start runs the first frame, so that this frame is the same
  // in each run, too.
  NetClock::HaltAt(0);
  RandomUtils::Seed(std::stoul(Setting("TEST_SEED", "1")));
  Files::SetFolders(Files::AppFolder(), dataFolder);
  KeyValueStore::Open({});
  CelebrationTotalController::PopsUpAfterLogin = false;
  if (auto* language = std::getenv("TEST_LANGUAGE")) KeyValueStore::SetText(LanguageManager::LANGUAGE, language);
  Start();
}

ClientTest::~ClientTest() {
  App::Close();
  if (server.SavedIn() && server.SavedIn()->ReadRow("players", ""))
    for (auto& part : server.FindUnsavedParts()) ADD_FAILURE() << part << " has changed without being saved";
  // Only after the check above, as the store it reads may lie in this folder.
  fs::remove_all(dataFolder);
  std::set<std::string> told;
  for (auto& line : logged.Errors()) {
    auto expected = [&](auto& part) { return line.find(part) != line.npos; };
    // insert().second is true only for the first of equal lines, so an error logged in a hundred
    // frames is reported once.
    if (std::ranges::none_of(myExpectedErrors, expected) && told.insert(line).second)
      ADD_FAILURE() << "an error was logged: " << line;
  }
}

void ClientTest::Start() {
  App::Options options;
  options.headless = !std::getenv("PICTURES");
  if (!options.headless) options.picture = "in memory";
  if (auto* size = std::getenv("TEST_SIZE")) std::sscanf(size, "%dx%d", &options.width, &options.height);
  Screen::paused = true;
  App::Open(options);
  App::RunFrame(kFrameMs / 1000.0);
  // The hook holds `this`, so it is good only while this test lives; the Start of the next test
  // replaces it.
  NetHooks::ServerPort = [this] { return server.Port(); };
}

// Only the client goes down. Server, clock and data folder live on, so a test can see what
// outlasts the client.
void ClientTest::Restart() {
  App::Close();
  Start();
}

bool ClientTest::EnterLobby() {
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  KeyValueStore::SetInt("releasenotes_1.5", 1);  // The player has read them.
  if (!WaitUntil([] { return FindVisible("OldLoginBtn") || FindVisible("EnterBtn"); })) return false;
  // The server would read this table when it first needs it. During a Restart it would find none, as it has the content
  // from the client's process.
  sim::Ids();
  if (FindVisible("EnterBtn")) {  // The saved login has gone ahead.
    Click("EnterBtn");
  } else {
    Click("OldLoginBtn");
    Click("QuickLoginBtn");
  }
  // The scene may stand before the connection does, so both are waited for.
  return WaitForScene("NewLobby") &&
         WaitUntil([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; });
}

Player& ClientTest::Me() { return *MeManager::MainPlayer(); }
Player& ClientTest::MeOnServer() { return server.GetPlayerToChange(Me().Id); }

// ---- time

// However busy the machine is, a thread that has something to do (a connect, a download, a load) counts as running.
// Those that draw in place of a graphics card don't count, as they bring no messages.
static bool OtherThreadsRest() {
  // Opened once, as this is asked several times a frame. rewinddir also renews the listing, so
  // threads started since the last call are seen.
  static DIR* threads = opendir("/proc/self/task");
  rewinddir(threads);
  while (auto* thread = readdir(threads)) {
    int id = std::atoi(thread->d_name);
    // The calling thread is left out, as it is running whenever it asks.
    if (id == 0 || id == gettid()) continue;  // 0: "." and ".."
    char line[64] = {};
    int file = openat(dirfd(threads), fmt::format("{}/stat", thread->d_name).c_str(), O_RDONLY);
    // The thread may have ended since it was listed.
    if (file < 0) continue;
    // A line begins like "4711 (worker) R 1": id, name, state. A thread's name has at most 15
    // characters, so 63 bytes reach the state, and the last byte stays zero for strstr.
    read(file, line, sizeof(line) - 1);
    close(file);
    if (std::strstr(line, "(llvmpipe-")) continue;
    // R is running or ready to run, D an uninterruptible wait, mostly for a disk. Both go on by
    // themselves, whereas a thread in S sleeps until something wakes it.
    if (std::strstr(line, ") R") || std::strstr(line, ") D")) return false;
  }
  return true;
}

void LetMessagesArrive() {
  using namespace std::chrono_literals;
  auto& travelling = FramedConnection::FramesOnTheWay;
  int looksLeft = LooksForLostMessages;
  while (true) {
    while (NetRunner::PollAll()) continue;
    bool rests = OtherThreadsRest();
    if (NetRunner::PollAll()) continue;  // Another thread has sent something before it rested.
    // Only looks at a resting process are counted. With 40 of them and a frame that never comes,
    // the 41st such look ends the loop, after pauses of at least 40 x 50 us = 2 ms.
    if (rests && (travelling <= 0 || looksLeft == 0)) break;
    if (rests) --looksLeft;
    std::this_thread::sleep_for(50us);
  }
  // Frames given up would otherwise make the next call use up all its looks again.
  travelling = 0;
}

void ClientTest::Step() {
  if (ChannelManager::IsInit())
    const_cast<ServerConfig&>(ChannelManager::CurrentServer()).uploadURL = server.Storage().Address();
  // This clock counts in milliseconds, NetClock in seconds: 33 and 0.033.
  clock.Advance(kFrameMs);
  NetClock::Advance(kFrameMs / 1000.0);
  NetRunner::TickAll();
  // The first delivery brings the client's requests to the server before its update, the second
  // brings the replies to the client before its frame. Without the second they would come a frame
  // later.
  LetMessagesArrive();
  server.Update();
  LetMessagesArrive();
  App::RunFrame(kFrameMs / 1000.0);
}

void ClientTest::Wait(double seconds) {
  // The condition never holds, so the whole time is used, rounded up to full frames: 0.3 s are 10
  // steps, or 330 ms.
  WaitUntil([] { return false; }, seconds);
}

bool ClientTest::WaitUntil(const std::function<bool()>& done, double seconds) {
  for (double left = seconds * 1000; left > 0; left -= kFrameMs) {
    if (done()) return true;
    Step();
  }
  // Asked once more, as the last step may have brought it about.
  return done();
}

bool ClientTest::WaitForScene(std::string_view scene) {
  bool entered = WaitUntil([&] { return World::SceneName() == scene; });
  Step();  // in which its components start
  return entered;
}

bool ClientTest::HappensBefore(std::string_view scene, const std::function<bool()>& happens) {
  bool hasHappened = false;
  auto isThere = [&] {
    // The scene is looked at first, so what happens once it is there doesn't count.
    if (World::SceneName() == scene) return true;
    if (happens()) hasHappened = true;
    return false;
  };
  EXPECT_TRUE(WaitUntil(isThere)) << scene;
  return hasHappened;
}

// ---- the screen

Node* ClientTest::FindVisible(std::string_view name) { return World::FindActive(name).get(); }

bool ClientTest::WaitFor(std::string_view name) {
  return WaitUntil([&] { return FindVisible(name) != nullptr; });
}

std::string ClientTest::TextOf(std::string_view name) {
  auto* node = FindVisible(name);
  return node ? node->Get<Label>()->text : "(not seen)";
}

Vector2 ClientTest::CenterOf(const Node& node) {
  auto corners = node.rect->WorldCorners();
  return Canvas::ToScreen((corners[0] + corners[2]) * 0.5f);
}

bool ClientTest::IsTouchable(const Node& node) {
  const Rect screen{0, 0, static_cast<float>(Screen::Width()), static_cast<float>(Screen::Height())};
  Node* top = node.rect && screen.Contains(CenterOf(node)) ? Pointers::NodeUnder(CenterOf(node)) : nullptr;
  // The topmost node is often a part of the one meant, such as the label on a button, so a node
  // below it will do.
  return top && top->IsBelow(node);
}

void ClientTest::PressBack() {
  Input::SetKeyHeld(KeyCode::Escape, true);
  Step();
  Input::SetKeyHeld(KeyCode::Escape, false);
}

void ClientTest::Touch(const std::function<Node*()>& find, std::string_view name) {
  std::string hindrance;
  auto reached = [&] {
    // Looked up anew in each frame, as the node may go or be replaced during the wait.
    Node* node = find();
    if (!node) {
      hindrance = "is not seen";
      return false;
    }
    Node* top = Pointers::NodeUnder(CenterOf(*node));
    hindrance = top ? "is covered by " + top->name : "takes no touches, or is off the screen";
    return IsTouchable(*node);
  };
  // A failed ASSERT leaves only this function; the calling test goes on.
  ASSERT_TRUE(WaitUntil(reached, 20)) << name << ' ' << hindrance;
  // No frame has run since `reached` held, so the node is still there.
  Input::Press(CenterOf(*find()));
  Input::Release();
  Step();
}

void ClientTest::Click(std::string_view name) {
  Touch([&] { return FindVisible(name); }, name);
}
void ClientTest::Click(Node& node) {
  Touch([alive = Weak<Node>(&node)] { return alive && alive->IsActive() ? alive.get() : nullptr; },
        std::string(node.name));  // a copy, as the click may delete the node
}

void ClientTest::ExpectOneRequest(int32_t reqType, std::string_view button) {
  ASSERT_TRUE(WaitFor(button));
  auto asked = std::ranges::count(server.receivedRequests, reqType);
  server.MisbehaveOnce(reqType, ServerFront::Late);
  // The button is called directly and no frame runs between the two clicks, so the second comes
  // before any reply.
  FindVisible(button)->Get<Button>()->Click();
  FindVisible(button)->Get<Button>()->Click();
  Wait(0.3);
  EXPECT_EQ(std::ranges::count(server.receivedRequests, reqType), asked + 1) << button;
  server.MisbehaveOnce(reqType, ServerFront::None);
  server.SendHeldBack();
  Wait(0.5);
}

void ClientTest::TapObject(std::string_view name) {
  ASSERT_TRUE(WaitUntil([&] { return World::Find(name) && World::Find(name)->IsActive(); }, 20))
      << name << " is not there";
  Vector3 pixel = Camera::Main()->View().WorldToScreen(World::Find(name)->Position());
  Input::Press({pixel.x, pixel.y});
  Step();
  Input::Release();
  Wait(0.1);
}

bool ClientTest::IsOpen(std::string_view window) { return WindowManager::Instance()->IsWindowPopup(window); }

void ClientTest::CloseWindow() { WindowManager::Instance()->CloseLast(); }

void ClientTest::CloseWindowsAbove(Node* window) {
  constexpr int kMostWindows = 10;
  for (int i = 0; i < kMostWindows; ++i) {
    // Gives the next window time to come up after the last was closed.
    Wait(0.5);
    auto top = WindowManager::Instance()->GetTopWindow();
    if (!top || top->node == window) return;
    CloseWindow();
  }
  ADD_FAILURE() << "windows keep coming up";
}

void ClientTest::SavePicture(std::string_view name) {
  if (!Screen::HasGraphics()) return;
  Screen::paused = false;
  // Draws the present state without letting time pass.
  App::RunFrame(0);
  fs::create_directories(std::getenv("PICTURES"));
  Screen::TakeScreenshot().SavePng(fs::path(std::getenv("PICTURES")) / (std::string(name) + ".png"));
  Screen::Present();
  Screen::paused = true;
}

// ---- other clients

OtherClient::OtherClient(ClientTest& test, const Text& login) : myTest(test) {
  // Set before the link connects, so that no early push is missed.
  link.NoRegisteredMsgListener = [this](const NetCore::NetMessage& msg) { pushes.push_back(msg); };
  link.Connect("127.0.0.1", test.server.Port(), [](auto&, int32_t) {});
  EXPECT_TRUE(test.WaitUntil([&] {
    link.Update();
    return link.Connected();
  }));
  auto auth = New<StringRequest>();
  auth->Val = login;
  auto logIn = New<AAALoginRequest>();
  logIn->AuthInfo = auth;
  auto account = SendRequest(ReqType::AAA_LOGIN, logIn).data.As<AAALoginResponse>();
  auto connect = New<PMConnectRequest>();
  connect->PlayerId = id = account->PlayerId;
  connect->Cookie = account->Cookie;
  EXPECT_EQ(SendRequest(ReqType::PM_CONNECT, connect).errCode, 0);
  // Until here the handle is 0, under which both login requests go out; later requests go to the
  // player's own.
  myHandle = LocalServer::kFirstPlayerHandle + id;
  test.server.GetPlayerToChange(id).Name = login;
}

OtherClient::Reply OtherClient::SendRequest(int32_t reqType, const Payload& req) {
  // Shared with the callback, which may still be called after the wait has run out and this
  // function has returned.
  auto reply = std::make_shared<Reply>();
  link.RPC(myHandle, reqType, req.data, [reply](auto& data, int32_t errCode) { *reply = {data, errCode}; });
  myTest.WaitUntil([&] {
    link.Update();
    // -1 stands for no reply yet, and it is also what the caller gets if none comes in time.
    return reply->errCode != -1;
  });
  return *reply;
}

Ref<GSerializable> OtherClient::LastPush(int32_t msgType) {
  link.Update();
  // From the newest back. Nothing here empties `pushes`, so an old push is found again unless the
  // test clears them.
  for (auto push = pushes.rbegin(); push != pushes.rend(); ++push)
    if (push->msgType() == msgType) return push->data;
  return nullptr;
}
