/*
 * Follows the player through the real scenes by raising the events and connection failures that
 * move him, and compares the names of the scenes that appear. Settle does the stepping: an event
 * is raised, then it runs frames and returns the path taken, so "Splash NewLobby " means that the
 * lobby was reached over the splash scene. The scene manager is configured through static members,
 * which outlive a test; the fixture sets the game's scene and puts back the answer about the ended
 * game.
 */
#include <gtest/gtest.h>

#include "core/key_value_store.h"
#include "engine/app.h"
#include "net/connect_manager.h"
#include "net/my_event_manager.h"
#include "own_errors.h"
#include "startup/console_initializer.h"
#include "startup/my_scene_manager.h"
#include "startup/scenes.h"
#include "support/core.h"

namespace {

// The sample content's scenes, from the login scene on.
struct SceneFlow : testing::Test {
  SceneFlow() {
    KeyValueStore::Open({});
    LoadBuiltInContent();
    Scenes::Load("Login");
    Settle();
    MySceneManager::GameScene = [] { return Text("Garden"); };
  }
  ~SceneFlow() override {
    World::ShutDown();
    MySceneManager::EndedGame = [] { return MySceneManager::Ended::None; };
  }
  // The scenes that are on the screen from now until nothing changes.
  static std::string Settle() {
    // Eight frames of 0.03 s must be enough for a change to finish. A name is added only when it
    // differs from the last one, so a scene that stays gives a single name, such as "Login ".
    std::string seen;
    for (int i = 0; i < 8; ++i) {
      App::RunFrame(0.03);
      if (!seen.ends_with(World::SceneName() + " ")) seen += World::SceneName() + " ";
    }
    return seen;
  }
  static MySceneManager& Flow() { return *MySceneManager::Instance(); }
};

TEST_F(SceneFlow, FollowsThePlayer) {
  LogLines log;
  MyEventManager::OnPlayerConnect(/*enterLobby=*/true);  // The login screen goes on by its own button.
  EXPECT_EQ(Settle(), "Login ");
  Flow().EnterLobbyScene();
  EXPECT_EQ(Settle(), "Splash NewLobby ");
  // True when the lobby was entered from the login scene; after a game it is false, as checked
  // further down.
  EXPECT_TRUE(Flow().IsJustLogin());
  MyEventManager::OnEnterGame();
  EXPECT_EQ(Settle(), "Splash Garden ");
  Flow().EnterGameCompleteScene();
  EXPECT_EQ(Settle(), "GameComplete ");
  MyEventManager::OnPlayerConnect(/*enterLobby=*/false);
  EXPECT_EQ(Settle(), "GameComplete ");
  MyEventManager::OnPlayerConnect(/*enterLobby=*/true);
  EXPECT_EQ(Settle(), "Splash NewLobby ");
  EXPECT_FALSE(Flow().IsJustLogin());
  MyEventManager::OnPlayerKickout();
  EXPECT_EQ(Settle(), "Login ");
  // A second kick-out on the login screen must not count as a change of scene, or the previous
  // scene would become "Login".
  MyEventManager::OnPlayerKickout();
  EXPECT_EQ(Flow().PreviousScene(), "NewLobby");
  Flow().EnterLobbyScene();
  Settle();
  EXPECT_TRUE(Flow().IsJustLogin());
  EXPECT_EQ(OwnErrors(log), std::vector<std::string>());
}

TEST_F(SceneFlow, FollowsFailures) {
  auto connections = ConnectManager::Instance();
  Flow().EnterLobbyScene();
  Settle();
  // In the lobby a failed connection to a game changes nothing; from the game's scene the same
  // failure leads back to the lobby, and neither counts as a login error.
  connections->OnAnyConnectGameFailed(107);
  EXPECT_EQ(Settle(), "NewLobby ");
  Flow().EnterGameScene();
  Settle();
  connections->OnAnyConnectGameFailed(107);
  EXPECT_EQ(Settle(), "Splash NewLobby ");
  EXPECT_FALSE(Flow().myIsLoginError);
  connections->OnAnyLoginFailed(105, nullptr);
  EXPECT_EQ(Settle(), "Login ");
  EXPECT_TRUE(Flow().myIsLoginError);
}

TEST_F(SceneFlow, AKickOutInTheFrameOfTheStartWins) {
  Flow().EnterLobbyScene();
  Settle();
  // No frame runs between the two events, so both changes are asked for at once and the later one
  // must win. Only the last scene is checked, as the way there is left open.
  MyEventManager::OnEnterGame();
  MyEventManager::OnPlayerKickout();
  EXPECT_TRUE(Settle().ends_with("Login "));
}

TEST_F(SceneFlow, SmallDevicesMakeRoomForTheResult) {
  using Ended = MySceneManager::Ended;
  auto scenesToResult = [](int64_t memory, Ended ended) {
    MySceneManager::DeviceMemory = memory;
    // The answer is copied into the function, because the static member keeps it after this call
    // has returned.
    MySceneManager::EndedGame = [=] { return ended; };
    Flow().EnterGameCompleteScene();
    return Settle();
  };
  // Below 1024 the splash scene comes in between, except after a guide game; 1024 itself already
  // counts as enough.
  EXPECT_EQ(scenesToResult(1023, Ended::Other), "Splash GameComplete ");
  EXPECT_EQ(scenesToResult(1023, Ended::Guide), "GameComplete ");
  EXPECT_EQ(scenesToResult(1024, Ended::Other), "GameComplete ");
}

}  // namespace
