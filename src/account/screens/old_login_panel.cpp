// The logins that are older than the publisher's accounts: by the device itself, a phone number or another app.

#include "account/records.h"
#include "account/saved_logins.h"
#include "account/screens/login_panel.h"
#include "battle/control/me_manager.h"
#include "core/string_util.h"
#include "device/device_manager.h"
#include "engine/register_component.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(OldLoginPanel)

static LoginPanel& LoginScreen() { return *LoginPanel::Instance(); }

void OldLoginPanel::Started() {
  myWeixinLoginBtn->node->SetActive(DeviceManager::Instance().WXAppInstalled());
  myQQLoginBtn->node->SetActive(DeviceManager::Instance().QQAppInstalled());
  myQuickLoginBtn->OnClick.Add(this, &OldLoginPanel::QuickLoginBtnClickHandler);
  myPhoneLoginBtn->OnClick.Add(this, &OldLoginPanel::PhoneLoginBtnClickHandler);
  myQQLoginBtn->OnClick.Add(this, &OldLoginPanel::QQLoginBtnClickHandler);
  myWeixinLoginBtn->OnClick.Add(this, &OldLoginPanel::WeixinLoginBtnClickHandler);
}

void OldLoginPanel::QuickLoginBtnClickHandler() { LoginScreen().StartLogin({this, &OldLoginPanel::LoginFast}); }
void OldLoginPanel::QQLoginBtnClickHandler() { LoginScreen().StartLogin({this, &OldLoginPanel::LoginQQ}); }
void OldLoginPanel::WeixinLoginBtnClickHandler() { LoginScreen().StartLogin({this, &OldLoginPanel::LoginWeixin}); }

// Whoever knows the device's id can log in with it, so it must not stand in the log.
void OldLoginPanel::LoginFast() {
  auto info = New<FastLoginAuthInfo>();
  info->DeviceId = DeviceManager::Instance().GetDeviceId();
  LogUtils::Debug("quick login");
  MeManager::IsGuest = true;
  LoginScreen().DoLogin(Text(LoginType::FAST), info);
}

// False if this device has kept no login of that type.
static bool TrySavedLogin(std::string_view loginType) {
  Text type(loginType), id, cookie;
  if (!Cookie::LoadCookie(type, id, cookie)) return false;
  LoginScreen().DoLoginByCookie(id, type, cookie);
  return true;
}

void OldLoginPanel::PhoneLoginBtnClickHandler() {
  if (!LoginScreen().IsAgreed({this, &OldLoginPanel::PhoneLoginBtnClickHandler})) return;
  Text id, cookie;  // only to see whether there is a saved login; TrySavedLogin reads it again when its turn has come
  if (Cookie::LoadCookie(Text(LoginType::PHONE), id, cookie))
    LoginScreen().StartAfterQueue([] { TrySavedLogin(LoginType::PHONE); });
  else
    WindowManager::Instance()->Popup(WindowName::PHONE_LOGIN_PANEL);
}

// Asks the other app for the player's login; one that is refused or cancelled leaves him on the panel.
static void LogInWithApp(std::string_view loginType, std::function<Ref<MySerializable>(const Text& data)> toInfo) {
  if (TrySavedLogin(loginType)) return;
  WindowManager::Instance()->Close(WindowName::LOGIN_DIALOG);
  DeviceManager::Instance().Login(loginType, [=](const Text&, int32_t code, const Text& data) {
    LogUtils::Debug("{} login, code:{}", loginType, code);
    auto info = code == DeviceErrorCode::NONE ? toInfo(data) : nullptr;
    if (!info) return;
    MeManager::IsGuest = true;  // He has no account of the publisher.
    LoginScreen().DoLogin(Text(loginType), info);
  });
}

void OldLoginPanel::LoginQQ() {
  LogInWithApp(LoginType::QQ, [](const Text& data) -> Ref<MySerializable> {  // "openId:token", and perhaps more
    auto parts = StringUtil::ExplodeString(data, ":");
    if (parts.size() < 2) return nullptr;
    auto info = New<QQLoginAuthInfo>();
    info->OpenId = parts[0];
    info->Token = parts[1];
    return info;
  });
}

void OldLoginPanel::LoginWeixin() {
  LogInWithApp(LoginType::WEIXIN, [](const Text& data) -> Ref<MySerializable> {
    auto info = New<WeixinAuthInfo>();
    info->Code = data;
    return info;
  });
}
