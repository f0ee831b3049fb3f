// The way in: login screen, its windows and the first look of the lobby.

#include "account/screens/agreement_panel.h"
#include "account/screens/login_panel.h"
#include "account/screens/login_queue_panel.h"
#include "account/screens/phone_login_panel.h"
#include "account/player.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "engine/app.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"
#include "net/me_manager.h"
#include "pictures.h"
#include "startup/channel_manager.h"
#include "startup/launch_notice_ui.h"
#include "startup/scenes.h"
#include "ui/windows/window_manager.h"

namespace {

void Enter(const char* scene) {
  Scenes::Load("Launch");
  while (!ChannelManager::IsInit()) App::Frame(0.03);
  Text language = KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE);
  KeyValueStore::Open({});  // nothing is left of the sample before
  KeyValueStore::SetText(LanguageManager::LANGUAGE, language);
  Scenes::Load("Login");
  for (int i = 0; i < 3; ++i) App::Frame(0.03);
  if (std::string_view(scene) == "Login") return;
  auto player = New<Player>();
  player->Name = "小番茄";
  player->Level = 12;
  player->ItemDict = {{PlayerItemType::Money, 20000}, {PlayerItemType::Diamond, 1500}};
  MeManager::Instance()->SetPlayer(player);
  Scenes::Load(scene);
  for (int i = 0; i < 3; ++i) App::Frame(0.03);
  while (WindowManager::Instance()->HasWindowPopup()) WindowManager::Instance()->CloseLast();  // news, failed requests
}
void Press(const char* name) { World::Find("LoginUI")->Find(name)->Get<Button>()->Click(); }

}  // namespace

void EnterLobby() { Enter("NewLobby"); }

PICTURE(Login) { Enter("Login"); }
PICTURE(LoginOthers) { Enter("Login"), Press("OldLoginBtn"); }
PICTURE(LoginAgreement) { Enter("Login"), Press("OrvellLoginBtn"); }
PICTURE(LoginAgreementShown) { Enter("Login"), Press("ViewAgreementBtn"); }
PICTURE(LoginDialog) { Enter("Login"), LoginPanel::Instance()->ShowLoginDialog("phone"); }
PICTURE(LoginQueuePanel) {
  Enter("Login"), WindowManager::Open<LoginQueuePanel>()->Init(95, 60, [] {});
}
PICTURE(LoginUpdate) {
  Enter("Login");
  WindowManager::Open<LaunchNoticeUI>(WindowName::UPDATE_GAME_PANEL)->Init(ChannelManager::Servers().update);
}
PICTURE(PhoneLoginPanel) { Enter("Login"), WindowManager::Instance()->Popup(WindowName::PHONE_LOGIN_PANEL); }
PICTURE(PhoneVerifyPanel) {
  Enter("Login");
  WindowManager::Open<PhoneVerifyPanel>()->Init(false, "phone_register", {}, "13800000000");
}
PICTURE(Lobby) { Enter("NewLobby"); }
