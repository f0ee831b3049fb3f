#include "startup/launch_ui_root.h"

#include "core/language_manager.h"
#include "engine/register_component.h"
#include "protocol/err_code.h"
#include "protocol/text_utils.h"
#include "startup/channel_manager.h"
#include "startup/client_config_manager.h"
#include "startup/scenes.h"
#include "startup/version_manager.h"

REGISTER_COMPONENT(LaunchUIRoot)

void LaunchUIRoot::Created() {
  SetInstance();
  myReTryBtn->OnClick.Add(this, &LaunchUIRoot::LoadServerList);
  mySelectServerMsg->OnServerConfirm.Add(this, &LaunchUIRoot::ServerChosen);
  myNoticeUI->OnClose.Add(this, &LaunchUIRoot::NoticeClosed);
  myHotUpdateUI->OnUpdateSuccess.Add(this, [this] { Scenes::Load(myNextScene); });
  myHotUpdateUI->OnUpdateFailed.Add(this, [this](const Text& error) {
    myErrStr = error;
    SetState(LaunchState::UpdateFailed);
  });
  HideAll();
}

void LaunchUIRoot::Started() { LoadServerList(); }

void LaunchUIRoot::LoadServerList() {
  SetState(LaunchState::LoadingServerList);
  Run(FetchServerList());
}

Routine LaunchUIRoot::FetchServerList() {
  try {
    co_await ChannelManager::StartLoadServerList();
  } catch (const ServerListError& error) {
    myErrStr = error.what();
    SetState(LaunchState::GetServerListFailed);
    co_return;
  }
  if (ChannelManager::Servers().notice.show)
    SetState(LaunchState::ShowNotice);
  else
    NoticeClosed();  // goes on as after a notice
}

void LaunchUIRoot::NoticeClosed() {
  // With `autoSelectServer` the player isn't asked. The server is remembered, as his account will be there.
  if (!ClientConfigManager::Config.autoSelectServer) return SetState(LaunchState::ShowSelectServer);
  ChannelManager::ConfirmServer();
  ServerChosen();
}

void LaunchUIRoot::ServerChosen() {
  bool gray = ChannelManager::CurrentServer().status == ServerStatus::Gray;
  SetState(gray ? LaunchState::ServerGray : LaunchState::StartUpdate);
}

void LaunchUIRoot::SetState(LaunchState state) {
  if (state == myState) return;
  myState = state;
  myWait.Stop();
  HideAll();
  Show();
}

void LaunchUIRoot::Show() {
  auto show = [](auto& part) -> auto& {
    part->node->SetActive(true);
    return *part;
  };
  switch (myState) {
    case LaunchState::None:
      return;
    case LaunchState::ShowNotice:
      return show(myNoticeUI).Init(ChannelManager::Servers().notice);
    case LaunchState::ShowSelectServer:
      show(mySelectServerMsg);
      return;
    case LaunchState::StartUpdate:
      return StartHotUpdate();
    case LaunchState::UpdateFailed:
      if (!myErrStr.empty()) ShowText(LanguageManager::TextOrItself(myErrStr));
      return;
    case LaunchState::GetServerListFailed: {
      Text error = myErrStr.empty() ? Text("\n err empty") : Text(TextUtils::Shorten(myErrStr, 400));
      ShowText(LanguageManager::GetText("load_server_failed") + "\n" + error);
      show(myReTryBtn);
      return;
    }
    case LaunchState::LoadingServerList:
      return ShowText(LanguageManager::GetText("load_server_list"));
    case LaunchState::ServerGray:
      // The server is in maintenance. The list is asked for again until it says something else.
      ShowText(LanguageManager::GetText("server_mantain"));
      // `this` is a parameter, as the routine lives longer than the lambda and what that captures.
      return Run(myWait, [](LaunchUIRoot& self) -> Routine {
        co_await Seconds(self.myGetServerListInterval);
        self.LoadServerList();  // The new state ends this wait, too.
      }(*this));
    case LaunchState::UpdateVersionWrong:
      return show(myUpdateGameBtn).Init(ChannelManager::Servers().update);
  }
}

void LaunchUIRoot::StartHotUpdate() {
  if (VersionManager::CheckVersion(ChannelManager::CurrentServer().version) == ErrCode::AAA_FULL_UPDATE)
    return SetState(LaunchState::UpdateVersionWrong);
  myHotUpdateUI->node->SetActive(true);
  // Without hot fixes, nothing is downloaded: the packages that came with the app ("streaming") are all there is.
  bool builtIn = ChannelManager::CurrentServer().disableHotFix;
  myHotUpdateUI->StartUpdate(builtIn ? GameUpdater::LoadStrategy::DEBUG_STREAMING : GameUpdater::LoadStrategy::PUBLISH);
}

void LaunchUIRoot::ShowText(const Text& text) {
  myLoadText->node->SetActive(true);
  myLoadText->text = text;
}

void LaunchUIRoot::HideAll() {
  for (auto* part : {myNoticeUI->node, mySelectServerMsg->node, myHotUpdateUI->node, myUpdateGameBtn->node,
                     myLoadText->node, myReTryBtn->node})
    part->SetActive(false);
}
