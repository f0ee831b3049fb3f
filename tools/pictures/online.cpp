// Samples that a local server fills.

#include <unistd.h>

#include <filesystem>
#include <thread>

#include "account/screens/agreement_panel.h"
#include "engine/app.h"
#include "engine/draw/screen.h"
#include "engine/files.h"
#include "engine/input.h"
#include "engine/ui/canvas.h"
#include "events/controllers.h"
#include "net/net_hooks.h"
#include "net/net_runner.h"
#include "pictures.h"
#include "server/local_server.h"
#include "server/object_store.h"
#include "startup/channel_manager.h"
#include "startup/scenes.h"

// Runs the client against a server that is updated from the client's own frame loop. Each frame
// delivers waiting network work, lets the server update, delivers again and only then steps the
// app, so answers come only while RunFor or Click runs. EnterLobbyOnline makes the server in
// sServer and logs in by clicks. LeaveServer takes it down again and does nothing when there is
// none.
static std::unique_ptr<LocalServer> sServer;
static decltype(NetHooks::ServerPort) sUsualPort;
static const auto kData = std::filesystem::temp_directory_path() / ("pictures_" + std::to_string(getpid()));
static constexpr double kFrame = 1.0 / 30;

static void RunFrame() {
  if (sServer && ChannelManager::IsInit())
    const_cast<ServerConfig&>(ChannelManager::CurrentServer()).uploadURL = sServer->Storage().Address();
  while (NetRunner::PollAll()) continue;
  if (sServer) sServer->Update();
  while (NetRunner::PollAll()) continue;
  Screen::paused = true;
  App::RunFrame(kFrame);
  Screen::paused = false;
  std::this_thread::sleep_for(std::chrono::milliseconds(2));
}

void RunFor(double seconds) {
  // A part of a frame counts as a whole one: 0.05 seconds gives two frames, zero or less gives
  // none.
  for (; seconds > 0; seconds -= kFrame) RunFrame();
}

static Node& WaitForNode(std::string_view path) {
  // The node is looked for before a frame is run, so one that is already active costs no time.
  // Otherwise it has 1000 frames, about 33 seconds of the app's time.
  for (int left = 1000; left > 0; --left, RunFrame())
    if (auto found = World::FindActive(path)) return *found;
  throw AccessError(std::string(path) + " is not seen");
}

void Click(std::string_view path) {
  auto& node = WaitForNode(path);
  if (auto toggle = node.Get<Toggle>()) {
    // Sets rather than flips, so a toggle that is already on stays on.
    toggle->SetOn(true);
  } else if (auto button = node.Get<Button>()) {
    button->Click();
  } else {
    Input::Press(Canvas::ToScreen((node.rect->WorldCorners()[0] + node.rect->WorldCorners()[2]) * 0.5f));
    // The app needs a frame between press and release to see the pointer down.
    RunFrame();
    Input::Release();
  }
  RunFor(0.4);
}

LocalServer& EnterLobbyOnline() {
  static int sCount = 0;
  Files::SetFolders(Files::AppFolder(), kData / std::to_string(++sCount));
  // Read before the store is opened anew in the fresh folder and written back after, so the
  // language carries over.
  Text language = KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE);
  KeyValueStore::Open({});
  KeyValueStore::SetText(LanguageManager::LANGUAGE, language);
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  KeyValueStore::SetInt("releasenotes_1.5", 1);
  CelebrationTotalController::PopsUpAfterLogin = false;
  NetRunner::HasThreads = false;  // A busy machine then delays no answer.
  sServer = std::make_unique<LocalServer>();
  Scenes::Load("Launch");
  WaitForNode("OldLoginBtn");
  // The hook reads sServer at each call, so the server has to exist for as long as the hook
  // stands. The usual one is kept for LeaveServer.
  sUsualPort = std::exchange(NetHooks::ServerPort, [] { return sServer->Port(); });
  Click("OldLoginBtn");
  Click("QuickLoginBtn");
  WaitForNode("SpraysBtn");
  RunFor(0.5);
  return *sServer;
}

void LeaveServer() {
  // The server that exchange returns is destroyed at the end of this condition, before its folder
  // is removed.
  if (!std::exchange(sServer, nullptr)) return;
  NetHooks::ServerPort = sUsualPort;
  std::filesystem::remove_all(kData);
}
