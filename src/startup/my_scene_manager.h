#pragma once
// Moves the client between its scenes once the login scene is there: login, lobby, match, its result. The
// splash scene is shown between most of them.

#include <deque>

#include "engine/world.h"
#include "protocol/message_bases.h"

class MySceneManager : public SceneInstance<MySceneManager> {
 public:
  bool myIsLoginError = false;  // a login has failed in this run, so the login screen asks for the servers anew
  int32_t myUnshownError = 0;   // the error of a login that failed in another scene, where nobody could tell the player
  bool myHasLostMatch = false;  // the login failed during a match; the next lobby looks whether that still goes on
  const Text& LoginScene() const { return myLoginScene; }
  const Text& LobbyScene() const { return myLobbyScene; }
  const Text& GameCompleteScene() const { return myGameCompleteScene; }
  const std::string& PreviousScene() const { return myPreviousScene; }  // before the last move
  bool IsJustLogin() const;  // the lobby was entered from the login, not from a match

  void EnterLobbyScene();
  void EnterGameScene();
  void EnterLoginScene();
  void EnterGameCompleteScene();
  void LoadSceneWithSplash(const Text& scene);

  // Set by who knows matches: the scene of the present one, and the type of the one that has just ended.
  static inline std::function<Text()> GameScene = [] { return Text(); };
  enum class Ended { None, Guide, Other };
  static inline std::function<Ended()> EndedGame = [] { return Ended::None; };
  static inline int64_t DeviceMemory = 0;  // megabytes

  void Created() override;
  COMPONENT(MySceneManager, Component, myLoginScene, myLobbyScene, mySplashScene, myGameCompleteScene)

 private:
  void AddPreviousScene(const std::string& scene);
  void Load(const Text& scene);
  void OnAnyLoginFailed(int32_t errCode, const Ref<ResponseData>& reply);
  void OnAnyConnectGameFailed(int32_t errCode);
  void OnPlayerConnect(bool enterLobby);
  void OnSplashShow();

  Text myLoginScene = "Login", myLobbyScene = "NewLobby", mySplashScene = "Splash",
       myGameCompleteScene = "GameComplete";
  Text myTargetScene;  // loaded after the splash scene
  std::string myPreviousScene;
  std::deque<std::string> myPreviousScenes;  // the newest last
};

// The splash scene's only work: to say that it is on the screen.
class SplashScene : public Component {
 public:
  void Started() override;
  COMPONENT(SplashScene, Component)
};
