#include "startup/my_scene_manager.h"

#include <unistd.h>

#include "engine/register_component.h"
#include "net/connect_manager.h"
#include "net/me_session.h"
#include "net/my_event_manager.h"
#include "net/net_hooks.h"
#include "protocol/err_code.h"
#include "startup/scenes.h"

REGISTER_COMPONENT(MySceneManager)
REGISTER_COMPONENT(SplashScene)

void MySceneManager::EnterLobbyScene() { LoadSceneWithSplash(myLobbyScene); }
void MySceneManager::EnterGameScene() { LoadSceneWithSplash(GameScene()); }

void MySceneManager::Created() {
  SetInstance();
  // A test may have set another size already.
  if (DeviceMemory == 0) DeviceMemory = sysconf(_SC_PHYS_PAGES) / 1024 * sysconf(_SC_PAGESIZE) / 1024;
  ConnectManager::Instance()->OnAnyLoginFailed.Add(this, &MySceneManager::OnAnyLoginFailed);
  ConnectManager::Instance()->OnAnyConnectGameFailed.Add(this, &MySceneManager::OnAnyConnectGameFailed);
  MyEventManager::OnPlayerConnect.Add(this, &MySceneManager::OnPlayerConnect);
  MyEventManager::OnEnterGame.Add(this, &MySceneManager::EnterGameScene);
  MyEventManager::OnSplashShow.Add(this, &MySceneManager::OnSplashShow);
  MyEventManager::OnGameKickout.Add(this, &MySceneManager::EnterLobbyScene);
  MyEventManager::OnGameDestroy.Add(this, &MySceneManager::EnterLobbyScene);
  MyEventManager::OnPlayerKickout.Add(this, &MySceneManager::EnterLoginScene);
}

void MySceneManager::AddPreviousScene(const std::string& scene) {
  constexpr size_t kMaxPreviousScenes = 20;  // IsJustLogin looks back, but never that far.
  myPreviousScene = scene;
  myPreviousScenes.push_back(scene);
  if (myPreviousScenes.size() > kMaxPreviousScenes) myPreviousScenes.pop_front();
}

// Whether the player has come from the login scene since he was last in the lobby.
bool MySceneManager::IsJustLogin() const {
  for (auto scene = myPreviousScenes.rbegin(); scene != myPreviousScenes.rend(); ++scene)
    if (*scene == myLoginScene || *scene == myLobbyScene) return *scene == myLoginScene;
  return false;
}

void MySceneManager::Load(const Text& scene) {
  AddPreviousScene(World::SceneName());
  Scenes::Load(scene);
}

void MySceneManager::LoadSceneWithSplash(const Text& scene) {
  myTargetScene = scene;
  Load(mySplashScene);
}

void MySceneManager::EnterLoginScene() {
  // There is a target from the moment that another scene is asked for until the splash scene loads it.
  bool leaving = !std::exchange(myTargetScene, {}).empty();
  if (leaving || World::SceneName() != myLoginScene) Load(myLoginScene);
}

// The result's scene and that of a match don't fit into the memory of a small device together, so the splash scene
// comes in between. The lesson (Ended::Guide) does without it.
void MySceneManager::EnterGameCompleteScene() {
  constexpr int64_t kSmall = 1024;  // megabytes
  if (DeviceMemory < kSmall && EndedGame() == Ended::Other)
    LoadSceneWithSplash(myGameCompleteScene);
  else
    Load(myGameCompleteScene);
}

void MySceneManager::OnAnyLoginFailed(int32_t errCode, const Ref<ResponseData>&) {
  // Somebody else has logged in to the account since: to do it again by itself would throw him out.
  if (errCode == ErrCode::PLAYER_COOKIE_ERROR) NetHooks::ClearAllCookie();
  auto& scene = World::SceneName();
  myIsLoginError = true;
  // The login screen tells the player of an error itself. In other scenes the error is kept for that screen.
  myUnshownError = scene == myLoginScene ? 0 : errCode;
  // Any other scene is that of a match. When a further login fails, then in the login scene, the match is still lost.
  bool isInMatch =
      scene != myLoginScene && scene != myLobbyScene && scene != mySplashScene && scene != myGameCompleteScene;
  auto session = MeSession::Instance();
  bool isWatching = session && session->IsObserve;  // The match isn't the player's own, and may be a recording.
  if (isInMatch && !isWatching) myHasLostMatch = true;
  EnterLoginScene();
}

// The player can't get into the match. If he has left the lobby for it, he goes back there.
void MySceneManager::OnAnyConnectGameFailed(int32_t) {
  if (World::SceneName() != myLobbyScene || !myTargetScene.empty()) EnterLobbyScene();
}

// `enterLobby` is false when only a broken link was made anew.
void MySceneManager::OnPlayerConnect(bool enterLobby) {
  auto& scene = World::SceneName();
  if (enterLobby && !MeSession::MainGame() && scene != myLobbyScene && scene != myLoginScene) EnterLobbyScene();
}

// The splash scene is on the screen. Behind it the scene that was asked for can load.
void MySceneManager::OnSplashShow() {
  if (myTargetScene.empty()) return;
  auto scene = std::exchange(myTargetScene, {});
  Scenes::Load(scene);
}

void SplashScene::Started() {
  Run([]() -> Routine {
    co_await FrameDrawn();
    MyEventManager::OnSplashShow();
  }());
}
