#pragma once
// The launch screen: from a cold start to the login scene.

#include "engine/world.h"
#include "startup/hot_update_ui.h"
#include "startup/select_server_msg.h"

class LaunchUIRoot : public SceneInstance<LaunchUIRoot> {
 public:
  ENUM(LaunchState, None, ShowNotice, ShowSelectServer, StartUpdate, UpdateFailed, GetServerListFailed,
       LoadingServerList, ServerGray, UpdateVersionWrong)

  LaunchState State() const { return myState; }
  void LoadServerList();

  void Created() override;
  void Started() override;
  COMPONENT(LaunchUIRoot, Component, myGetServerListInterval, myNextScene, myNoticeUI, mySelectServerMsg, myHotUpdateUI,
            myUpdateGameBtn, myLoadText, myReTryBtn)

 private:
  void SetState(LaunchState state);
  void Show();  // the parts of the present state, and only these
  void HideAll();
  void ShowText(const Text& text);
  Routine FetchServerList();
  void NoticeClosed();
  void ServerChosen();
  void StartHotUpdate();

  // Seconds until the server list is asked for again, while a server is in maintenance.
  float myGetServerListInterval = 10;
  Text myNextScene = "Login";
  Weak<LaunchNoticeUI> myNoticeUI, myUpdateGameBtn;
  Weak<SelectServerMsg> mySelectServerMsg;
  Weak<HotUpdateUI> myHotUpdateUI;
  Weak<Label> myLoadText;
  Weak<Button> myReTryBtn;

  LaunchState myState = LaunchState::None;
  Text myErrStr;       // what the present state tells the player
  RoutineSlot myWait;  // for the next request of the server list
};
