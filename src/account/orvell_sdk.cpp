#include "account/orvell_sdk.h"

#include "account/ios_iap_manager.h"
#include "core/enum_names.h"
#include "core/json_utils.h"
#include "core/language_manager.h"
#include "core/log.h"
#include "device/device_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "engine/world.h"
#include "net/net_hooks.h"
#include "shop/records.h"
#include "shop/shop_manager.h"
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

// What the publisher's service says when a purchase is paid. The order's number is made up.
static std::string PaidResult() {
  return Json(Json::Object{{"resultMsg", "充值成功"},
                           {"payNo", ""},
                           {"orvellNo", "2018102917422379996624340"},
                           {"channelType", ""},
                           {"status", "1"},
                           {"ratio", ""},
                           {"resultCode", ""},
                           {"money", "1"},
                           {"provideState", ""},
                           {"payChannelName", ""},
                           {"extendInfo", ""},
                           {"payChannel", ""}})
      .ToString();
}

// No money can be paid here. Only the local server's orders, which are tests, can be tried: when the player agrees, the
// server gets a receipt as after a purchase in the App Store, and delivers the product. All other orders are refused,
// so that nothing looks as if it had been bought.
void OrvellSdkDefault::Pay(const Text& data, Handler payEvent) {
  auto refuse = [=] { payEvent(Json(Json::Object{{"status", "0"}}).ToString()); };
  Ref<PayOrder> order;  // stays null if the text can't be read
  Guard([&] { order = JsonUtils::FromJson<Ref<PayOrder>>(data); });
  // JSON that isn't an order's reads as one without an id.
  if (!order || order->OrderId.empty() || order->PayType != PayType::test) {
    Prompts::Tell("此设备不支持支付");
    return refuse();
  }

  auto agreed = [=] {
    // The server knows the order by its id, which is also the transaction's. The receipt's own text is of no use to it.
    iOSIAPManager::Instance()->OnPaySuccess(Format("{0}\t{1}\ttest\t{0}", order->OrderId, order->ProdectId));
    payEvent(PaidResult());
  };
  auto calledOff = [=] {
    iOSIAPManager::Instance()->OnPayFaild(order->OrderId);
    refuse();
  };
  Text product = LanguageManager::TextOrItself(ShopManager::GetProduct(order->ProdectId)->Subject);
  Text question =
      Format("{0}\n{1} ¥ {2}", LanguageManager::GetText("test_purchase"), product, order->Amount.ToString());
  ConfirmDialog::Popup(question, agreed, calledOff);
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
  if (event.Count() == 0) return LogUtils::Info("{} object is null", name);  // Nobody listens.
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
