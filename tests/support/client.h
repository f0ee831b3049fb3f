#pragma once
// The whole client as a player has it, without a picture, with a local server of its own.
//
//   struct Shopping : ClientTest {};
//   TEST_F(Shopping, ...) {
//     ASSERT_TRUE(EntersLobby());
//     Click("ShopBtn");
//     EXPECT_TRUE(Until([] { return WindowManager::Instance()->IsWindowPopup("ShopPanel"); }));

#include <gtest/gtest.h>
#include <unistd.h>

#include <filesystem>

#include "account/agreement_panel.h"
#include "engine/app.h"
#include "engine/files.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"
#include "net/connect_manager.h"
#include "net/net_hooks.h"
#include "server/local_server.h"
#include "support/core.h"

struct ClientTest : testing::Test {
  LocalServer server;
  const std::filesystem::path data =
      std::filesystem::temp_directory_path() / ("client_test_" + std::to_string(getpid()));

  ClientTest() {
    Files::SetFolders(Files::AppFolder(), data);
    KeyValueStore::Open({});
    Start();
  }
  ~ClientTest() override {
    App::Close();
    std::filesystem::remove_all(data);
  }

  // As the player does it; what the device keeps is still there.
  void Start() {
    App::Options options;
    options.headless = true;
    App::Open(options);
    App::Frame(0.03);
    NetHooks::ServerPort = [this] { return server.Port(); };
  }
  void Restart() {
    App::Close();
    Start();
  }

  // Lets client and server go on until it has come to that, for two minutes of game time at most.
  bool Until(const std::function<bool()>& done) {
    for (int i = 0; i < 4000 && !done(); ++i) {
      server.Update();
      App::Frame(0.03);
      usleep(300);
    }
    return done();
  }
  bool Enters(std::string_view scene) {
    bool entered = Until([&] { return World::SceneName() == scene; });
    App::Frame(0.03);  // in which its components start
    return entered;
  }

  // The first node of that name that the player sees, or none.
  static Node* Seen(std::string_view name) {
    for (auto* root : World::Roots())
      if (auto* found = SeenBelow(*root, name)) return found;
    return nullptr;
  }
  bool Sees(std::string_view name) {
    return Until([&] { return Seen(name) != nullptr; });
  }
  // As a touch does it; what comes of that is there afterwards.
  static void Click(std::string_view name) {
    auto* node = Seen(name);
    ASSERT_TRUE(node) << name;
    node->Get<Button>()->Click();
    App::Frame(0.03);
  }
  static std::string TextOf(std::string_view name) {
    auto* node = Seen(name);
    return node ? node->Get<Label>()->text : "(not seen)";
  }

  // By the login that needs nothing from the player.
  bool EntersLobby() {
    KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
    if (!Sees("OldLoginBtn")) return false;
    Click("OldLoginBtn");
    Click("QuickLoginBtn");
    return Enters("NewLobby") && Until([] { return ConnectManager::Instance()->Status == ConnectStatus::Success; });
  }

 private:
  static Node* SeenBelow(Node& node, std::string_view name) {
    if (!node.IsActive()) return nullptr;
    if (node.name == name) return &node;
    for (auto* child : node.Children())
      if (auto* found = SeenBelow(*child, name)) return found;
    return nullptr;
  }
};
