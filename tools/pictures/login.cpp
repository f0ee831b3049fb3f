// The way in: the login screen and its windows.

#include "account/screens/agreement_panel.h"
#include "account/screens/login_panel.h"
#include "account/screens/login_queue_panel.h"
#include "account/screens/phone_login_panel.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "engine/app.h"
#include "engine/ui/buttons.h"
#include "engine/world.h"
#include "pictures.h"
#include "startup/channel_manager.h"
#include "startup/launch_notice_ui.h"
#include "startup/scenes.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

namespace {

// Brings up the login screen as on a first start, and the samples below go on from it by pressing
// a button or opening a window. The Launch scene runs until ChannelManager is ready, which
// LoginUpdate needs for its notice.
void Enter() {
  Scenes::Load("Launch");
  while (!ChannelManager::IsInit()) App::RunFrame(0.03);
  // Read before the store is replaced by an empty one and written back before Login loads, so only
  // the language is carried over.
  Text language = KeyValueStore::GetText(LanguageManager::LANGUAGE, LanguageManager::DEFAULT_LANGUAGE);
  KeyValueStore::Open({});  // nothing is left of the sample before
  KeyValueStore::SetText(LanguageManager::LANGUAGE, language);
  Scenes::Load("Login");
  // Gives the new scene a few frames before Press() looks for LoginUI.
  for (int i = 0; i < 3; ++i) App::RunFrame(0.03);
}
// Looks only below LoginUI and runs no frames itself; TakePicture() lets the result settle.
void Press(const char* name) { World::Find("LoginUI")->Find(name)->Get<Button>()->Click(); }

}  // namespace

PICTURE(Login) { Enter(); }
PICTURE(LoginOthers) {
  Enter();
  Press("OldLoginBtn");
}
PICTURE(LoginAgreement) {
  Enter();
  Press("OrvellLoginBtn");
}
PICTURE(LoginAgreementShown) {
  Enter();
  Press("ViewAgreementBtn");
}
PICTURE(LoginDialog) {
  Enter();
  LoginPanel::Instance()->ShowLoginDialog("phone");
}
PICTURE(LoginQueuePanel) {
  Enter();
  WindowManager::Open<LoginQueuePanel>()->Init(95, 60, [] {});
}
PICTURE(LoginUpdate) {
  Enter();
  WindowManager::Open<LaunchNoticeUI>(WindowName::UPDATE_GAME_PANEL)->Init(ChannelManager::Servers().update);
}
PICTURE(PhoneLoginPanel) {
  Enter();
  WindowManager::Instance()->Popup(WindowName::PHONE_LOGIN_PANEL);
}
PICTURE(PhoneVerifyPanel) {
  Enter();
  WindowManager::Open<PhoneVerifyPanel>()->Init(/*isPlayerConnect=*/false, "phone_register", {}, "13800000000");
}
