// The windows that block the screen while a link to the servers is being made: at the login, and after an outage.

#include "account/screens/login_panel.h"
#include "model/game.h"
#include "net/connect_manager.h"
#include "net/my_tav_network.h"
#include "net/tav_network.h"
#include "spectating/game_playback_manager.h"
#include "ui/windows/window_name.h"

// "Connecting": stays open until the login under way has succeeded or failed.
class ConnectPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(ConnectPanel, Component)

 private:
  void HandleOnLoginSuccess();
};

// "Connection lost": stays open until the broken link stands again, or there is nothing more to wait for.
class ReconnectPanel : public Component {
 public:
  void Created() override;
  COMPONENT(ReconnectPanel, Component)

 private:
  void TryClose();
};

// Opens the ReconnectPanel when a link that its scene needs is lost. In a match it also opens when the server has been
// silent for some seconds, although the link isn't known to be broken: the player would see his hero run on, and later
// be put back.
class ReconnectPanelHandler : public Component {
 public:
  void Started() override;
  void EachFrame() override;
  COMPONENT(ReconnectPanelHandler, Component, myHandlePlayerReconnect, myHandleGameReconnect)

 private:
  void TryPopupReconnectPanel();
  void WatchPlayerLinkAfterMatch();
  void WatchSilence();
  bool myHandlePlayerReconnect = false;  // whether the scene needs the link to the player server
  bool myHandleGameReconnect = false;    // whether it needs the link to the game server
  bool myIsSilent = false;               // the game server is silent, and the panel open because of that
  int myQuietFrames = 0;                 // frames since the game server has been silent for too long
  bool myHasToldPlayerLink = false;      // The player knows already that the link to the player server is lost.
};

static bool IsMatchOver() {
  auto& game = MeManager::MainGame();
  return game && game->End;
}

REGISTER_COMPONENT(ConnectPanel)
REGISTER_COMPONENT(ReconnectPanel)
REGISTER_COMPONENT(ReconnectPanelHandler)

// HandleOnLoginSuccess only closes the window, so a failed login calls it, too.
void ConnectPanel::Created() {
  auto& links = *ConnectManager::Instance();
  links.OnConnectPlayerSuccess.Add(this, &ConnectPanel::HandleOnLoginSuccess);
  links.OnAnyLoginFailed.Add(this, [this](int32_t, const Ref<ResponseData>&) { HandleOnLoginSuccess(); });
}

void ConnectPanel::OnOpen() {
  using enum ConnectStatus;
  auto status = ConnectManager::Instance()->Status;
  // In these states no login is under way, so the window closes again.
  if (status == NoneLink || status == AAALinked || status == Success) HandleOnLoginSuccess();
}

void ConnectPanel::HandleOnLoginSuccess() { WindowManager::Instance()->Close(WindowName::CONNECT_PANEL); }

void ReconnectPanel::Created() {
  auto& links = *ConnectManager::Instance();
  for (auto* linked : {&links.OnConnectPlayerSuccess, &links.OnReConnectPlayerSuccess, &links.OnConnectGameSuccess,
                       &links.OnReConnectGameSuccess})
    linked->Add(this, &ReconnectPanel::TryClose);
  links.OnAnyConnectGameFailed.Add(this, [this](int32_t) { TryClose(); });  // there is nothing more to wait for
}

void ReconnectPanel::TryClose() {
  auto& links = *ConnectManager::Instance();
  // A running match needs its own link only, and all else that to the player server. GameStatus alone doesn't tell
  // whether a match runs: between two attempts to link it again, it is NoneLink.
  bool isReplay = GamePlaybackManager::Instance()->IsGamePlayback;  // which has a match, but no link for it
  bool isInMatch = MeManager::MainGame() && !isReplay;
  bool needsGameLink = isInMatch ? !IsMatchOver() : links.GameStatus != GameConnectStatus::NoneLink;
  bool isBack = needsGameLink ? links.GameStatus == GameConnectStatus::Success : links.Status == ConnectStatus::Success;
  if (isBack) WindowManager::Instance()->Close(WindowName::RECONNECT_PANEL);
}

// Each scene's template tells which links it needs: myHandlePlayerReconnect in the lobby, myHandleGameReconnect in a
// match.
void ReconnectPanelHandler::Started() {
  auto& links = *ConnectManager::Instance();
  if (myHandlePlayerReconnect) {
    if (links.Status != ConnectStatus::Success && MeManager::MainPlayer()) TryPopupReconnectPanel();
    links.OnPlayerLinkError.Add(this, &ReconnectPanelHandler::TryPopupReconnectPanel);
  }
  if (myHandleGameReconnect && !GamePlaybackManager::Instance()->IsGamePlayback) {  // a replay has no link
    if (links.GameStatus != GameConnectStatus::Success && MeManager::MainGame()) TryPopupReconnectPanel();
    links.OnGameLinkError.Add(this, &ReconnectPanelHandler::TryPopupReconnectPanel);
  }
}

// While a match runs, only its own link matters. Once the match is over, only the player server can lead back into the
// lobby, so the player is told when that link is lost.
void ReconnectPanelHandler::WatchPlayerLinkAfterMatch() {
  bool isWatched = myHandleGameReconnect && IsMatchOver() && !GamePlaybackManager::Instance()->IsGamePlayback;
  bool isLost = isWatched && MeManager::MainPlayer() && ConnectManager::Instance()->Status != ConnectStatus::Success;
  if (isLost && !myHasToldPlayerLink) TryPopupReconnectPanel();
  myHasToldPlayerLink = isLost;
}

void ReconnectPanelHandler::EachFrame() {
  WatchSilence();  // may close the window that the next line needs
  WatchPlayerLinkAfterMatch();
}

// Opens the window when the game server has been silent for too long, and closes it when the server is heard again.
void ReconnectPanelHandler::WatchSilence() {
  auto& links = *ConnectManager::Instance();
  // A link that is known to be broken has opened the window by its own event.
  if (!myHandleGameReconnect || links.GameStatus != GameConnectStatus::Success) return;

  // If the player server is gone as well, nobody will answer soon. A quiet match still answers once a second.
  double allowedSeconds = links.Status == ConnectStatus::Success ? 4 : 1.5;
  auto& game = MeManager::MainGame();
  bool isQuiet =
      game && !game->End && MyTavNetwork::Instance()->GameNetwork->SecondsSinceLastMessage() > allowedSeconds;
  myQuietFrames = isQuiet ? myQuietFrames + 1 : 0;
  bool isSilent = myQuietFrames > 2;  // After a single long frame there may be much to read yet.
  bool isHeardAgain = myIsSilent && !isSilent;
  myIsSilent = isSilent;
  auto& windows = *WindowManager::Instance();
  if (isHeardAgain) windows.Close(WindowName::RECONNECT_PANEL);
  // The window may have closed during the silence: it does so when the link to the player server is back.
  if (isSilent && !windows.FindOpen(WindowName::RECONNECT_PANEL)) TryPopupReconnectPanel();
}

void ReconnectPanelHandler::TryPopupReconnectPanel() {
  if (!LoginPanel::Instance()) WindowManager::Open<ReconnectPanel>();
}
