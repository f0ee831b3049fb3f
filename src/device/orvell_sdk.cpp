#include "device/orvell_sdk.h"

#include "core/enum_names.h"
#include "core/json.h"
#include "core/language_manager.h"
#include "core/log.h"
#include "device/device_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "net/net_hooks.h"
#include "startup/client_config_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/ui_hooks.h"
#include "ui/windows/window_manager.h"

REGISTER_COMPONENT(OrvellSdkCallBack)

static const bool sStarts = App::OnStart(App::Services, [] {
  ClientConfigManager::SdkProperty = [](std::string_view name) {
    return OrvellSdk::Instance().GetProperties(ValueOf<PropEnum>(name).value());
  };
  NetHooks::DeviceData = PayUtils::DeviceData;
  // Whether the game asks the player before it quits. The publisher's service does so itself, unless it says otherwise
  // or isn't there.
  UiHooks::AsksBeforeQuit = [] {
    auto& sdk = OrvellSdk::Instance();
    return dynamic_cast<OrvellSdkDefault*>(&sdk) || sdk.GetProperties(PropEnum::exitGame) == "1";
  };
  // The game quits when the service has answered, whatever it says.
  UiHooks::Quit = [](std::function<void()> quit) { OrvellSdk::Instance().Quit([=](const Text&) { quit(); }); };
});

static std::unique_ptr<OrvellSdk> sReplaced;

OrvellSdk& OrvellSdk::Instance() {
  static OrvellSdkDefault sdk;
  return sReplaced ? *sReplaced : sdk;
}

void OrvellSdk::Replace(std::unique_ptr<OrvellSdk> sdk) { sReplaced = std::move(sdk); }

// ---- without the publisher's service

void OrvellSdkDefault::Logout() { LogoutEvent(Empty); }
void OrvellSdkDefault::QQLogin(Handler loginEvent) { Login(std::move(loginEvent)); }
void OrvellSdkDefault::WxLogin(Handler loginEvent) { Login(std::move(loginEvent)); }

// Without the publisher's service each device is an account of its own, a guest's. Status 1 is success. What is said of
// the person is made up: the client only hands it on to the account server.
void OrvellSdkDefault::Login(Handler loginEvent) {
  loginEvent(Json(Json::Object{{"status", "1"},
                               {"userId", DeviceManager::Instance().GetDeviceId()},
                               {"userName", "Test"},
                               {"adult", "0"},
                               {"age", "5"},
                               {"channelNo", GetProperties(PropEnum::channelType)},
                               {"game", "wd"},
                               {"isGuest", "1"},
                               {"bind", "False"},
                               {"token", std::string(32, '0')}})
                 .ToString());
}

// Nothing can be bought here, and nothing may look as if it had been.
void OrvellSdkDefault::Pay(const Text&, Handler payEvent) {
  payEvent(Json(Json::Object{{"resultMsg", LanguageManager::GetText("此设备不支持支付")}, {"status", "0"}}).ToString());
}

void OrvellSdkDefault::Quit(Handler quitEvent) { quitEvent(Json(Json::Object{{"status", "1"}}).ToString()); }

void OrvellSdkDefault::AccountCenter() {
  LogUtils::Info("AccountCenter");
  WindowManager::Instance()->Popup("AccountCenterPanel");
}
void OrvellSdkDefault::Helper(const Text&, const Text&, const Text&) { Prompts::Toast("not_on_this_device"); }

// Made-up values, where the publisher's service would tell the real ones.
Text OrvellSdkDefault::GetProperties(PropEnum prop) {
  switch (prop) {
    case PropEnum::channelType:
      return "210009";
    case PropEnum::media:
      return Text(TAPTAP_MEDIA);
    case PropEnum::game:
      return Empty;
    case PropEnum::exitGame:
      return "0";
    default: {
      Text name(NameOf(prop));
      if (prop == PropEnum::osVer) name = "osver";  // as the publisher spells it in this value alone
      return name + "_test";
    }
  }
}

Text PayUtils::DeviceData() {
  auto& sdk = OrvellSdk::Instance();
  Json data{Json::Object()};
  data["channel"] = sdk.GetProperties(PropEnum::channelType);
  for (auto prop : {PropEnum::osVer, PropEnum::terminInfo, PropEnum::mac, PropEnum::imei, PropEnum::oaid})
    data[NameOf(prop)] = sdk.GetProperties(prop);
  return data.ToString();
}

// ---- results of the publisher's service

void OrvellSdkCallBack::Init() {
  auto node = World::Find("OrvellSdk");
  if (!node) node = new Node("OrvellSdk");
  node->GetOrAdd<OrvellSdkCallBack>();
  node->SurviveSceneLoads();
}

static void RaiseEvent(Event<const Text&> OrvellEvent::* which, const Text& data, std::string_view name) {
  auto& event = OrvellSdk::Instance().*which;
  if (event.Count() == 0) return LogUtils::Info("{} object is null", name);
  event(data);
}

void OrvellSdkCallBack::LoginCallBack(const Text& data) { RaiseEvent(&OrvellEvent::LoginEvent, data, "LoginEvent"); }
void OrvellSdkCallBack::PayCallBack(const Text& data) { RaiseEvent(&OrvellEvent::PayEvent, data, "PayEvent"); }
void OrvellSdkCallBack::LogoutCallBack(const Text& data) { RaiseEvent(&OrvellEvent::LogoutEvent, data, "LogoutEvent"); }
void OrvellSdkCallBack::QuitCallBack(const Text& data) { RaiseEvent(&OrvellEvent::QuitEvent, data, "QuitEvent"); }
void OrvellSdkCallBack::BindIdCallBack(const Text& data) {
  RaiseEvent(&OrvellEvent::BindIdcardEvent, data, "BindIdcardEvent");
}
void OrvellSdkCallBack::DisMisGMContractCallBack(const Text& data) {
  RaiseEvent(&OrvellEvent::DismissGMContractEvent, data, "DismissGMContractEvent");
}
void OrvellSdkCallBack::DidLocateUserCallBack(const Text& data) {
  RaiseEvent(&OrvellEvent::LocateEvent, data, "LocateEvent");
}
// For this result it is an error if nobody waits for it. For those above that is normal.
void OrvellSdkCallBack::RedeemCallBack(const Text& data) {
  auto& event = OrvellSdk::Instance().RedeemEvent;
  if (event.Count() == 0) return LogUtils::Error("RedeemCallback is null:{}", data);
  event(data);
}
