#include "account/sdk_utils.h"

#include "account/child_protection.h"
#include "account/ios_iap_manager.h"
#include "account/login_requests.h"
#include "account/me.h"
#include "account/player.h"
#include "account/saved_logins.h"
#include "battle/control/me_manager.h"
#include "core/json.h"
#include "core/language_manager.h"
#include "core/to_number.h"
#include "device/device_manager.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "protocol/err_code.h"
#include "startup/channel_manager.h"
#include "startup/client_config_manager.h"
#include "startup/update_game_btn.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(OrvellSDKManager)

namespace {

constexpr std::string_view kRedeemKey = "iOSRedeemGiftKey";

// A store's channel, or the channel and a media code, with the store's app. The first match counts.
constexpr std::pair<std::string_view, std::string_view> myMarketPackageDict[] = {
    {"120001", "com.tencent.android.qqdownloader"},
    {"110006", "com.xiaomi.market"},
    {"130005", "com.huawei.appmarket"},
    {"130011", "com.meizu.mstore"},
    {"130002", "com.oppo.market"},
    {"130008", "com.bbk.appstore"},
    {"130001", "com.lenovo.leos.appstore"},
    {"130007", "com.yulong.android.coolmart"},
    {"110003", "cn.ninegame.gamemanager"},
    {"110001:hykb", "com.xmcy.hykb"},
};

Text Media() { return OrvellSdk::Instance().GetProperties(PropEnum::media); }

const bool sStarts = App::OnStart(App::FirstScene, [] {
  UpdateGameBtn::StoreUrl = [] {  // where a player gets a newer version of the app
    bool inStore = SDKUtils::IsTapTap() && DeviceManager::Instance().IsTapTapInstalled();
    return inStore ? Text(SDKUtils::kTapTapApp) : ChannelManager::UpdateUrl();
  };
});

}  // namespace

bool SDKUtils::IsOrvell() {
  Text channel = ClientConfigManager::Channel();
  return channel == ORVELL || channel == APPSTORE;
}
bool SDKUtils::IsYYB() { return ClientConfigManager::Channel() == YYB; }
bool SDKUtils::IsTapTap() { return ClientConfigManager::Channel() == ORVELL && Media() == TAPTAP; }

Text SDKUtils::CanPopupReview() {
  Text channel = ClientConfigManager::Channel(), edition = channel + ":" + Media();
  for (auto& [key, package] : myMarketPackageDict)
    if (key == channel || key == edition) return Text(package);
  return {};
}

Ref<OrvellAuthInfo> SDKUtils::AuthInfo(const Text& data) {
  static constexpr std::pair<Text OrvellAuthInfo::*, std::string_view> kMembers[] = {
      {&OrvellAuthInfo::UserId, "userId"},
      {&OrvellAuthInfo::Game, "game"},
      {&OrvellAuthInfo::ChannalNo, "channelNo"},
      {&OrvellAuthInfo::Token, "token"},
      {&OrvellAuthInfo::UserName, "userName"},
      {&OrvellAuthInfo::Bind, "bind"},
      {&OrvellAuthInfo::IsGuest, "isGuest"},
      {&OrvellAuthInfo::Adult, "adult"},
      {&OrvellAuthInfo::Age, "age"}};
  Json result = Json::Parse(data);
  if (auto* status = result.Find("status"); !status || *status != "1") return nullptr;
  auto info = New<OrvellAuthInfo>();
  for (auto& [member, name] : kMembers) (*info).*member = result.at(name).AsString();
  return info;
}

// ---- binding

// The publisher's account already has a player. `held` tells his level, his name, and "True" if he has linked the
// account himself, so that nobody can replace him. If he can be replaced, the player is asked whether he shall be.
static void AskToOverride(const List<Text>& held, const std::function<void()>& bind) {
  constexpr int32_t kSafeLevel = 11;  // A player of this level or a higher one can't be replaced.
  auto& me = Me();
  const Text &level = held[0], &name = held[1];
  bool hasLinkedIt = held[2] == "True";
  if (!hasLinkedIt && ToNumber<int32_t>(level).value_or(0) < kSafeLevel)
    return Prompts::Ask(bind, "override_bind", me.Name, me.Level, name, level);
  int32_t reason = hasLinkedIt ? ErrCode::PLAYER_ALREADY_TWICE : ErrCode::PLAYER_BIND_LEVEL_LIMIT;
  MessageDialog::Popup(LanguageManager::GetErrTextParam(reason, {name, level}));
}

bool SDKUtils::HasPublishersAccount() {
  auto& account = MeManager::Instance()->AccountData;
  return account && LoginType::IsNewLoginType(account->ThirdpartyType);
}

// Links the player with an account of the publisher. If that account has another player already, AskToOverride decides
// whether he can be replaced.
void SDKUtils::Bind() {
  OrvellSdk::Instance().Login([](const Text& data) {
    auto info = AuthInfo(data);
    LogUtils::Info("orvell login callback, {}", info ? "logged in" : "not logged in");
    if (!info) return;
    auto answered = [=](const Ref<StringArrayResponse>& rep) {
      if (!rep || rep->List.empty()) return Bind(data);  // Nobody has used that account yet.
      if (rep->List.size() < 3) return LogUtils::Error("the bind data are too short");
      AskToOverride(rep->List, [=] { Bind(data); });
    };
    OperPlayerQueryBindData::DoOperation(ClientConfigManager::Channel(), info->UserId, answered);
  });
}

void SDKUtils::Bind(const Text& data) {
  auto info = AuthInfo(data);
  info->Bind = Absent;  // The servers expect it only when somebody logs in.
  auto bound = [] {
    // The dialog says that the account has moved to another publisher's one, with which the player must log in from now
    // on. So he is logged out, whichever button he presses.
    auto logOut = [] { MeManager::Instance()->Logout(); };
    ConfirmDialog::Popup(LanguageManager::GetText("该账号已经完成Orvell账号转移，请使用Orvell账号登录"), logOut, logOut,
                         /*canClose=*/false);
  };
  OperPlayerBind::DoOperation(ClientConfigManager::Channel(), info, bound, /*retryOnce=*/true);
}

// ---- the publisher's service

// The player has verified himself with the publisher. `data` is what the publisher's account says of his identity; the
// player server takes it over.
static void VerifyIdentity(const Text& data) {
  auto info = SDKUtils::AuthInfo(data);
  if (!info) return;
  auto answered = [](const Ref<ResponseData>&, int32_t errCode) {
    if (errCode != 0) return ShowError(errCode);
    WindowManager::Instance()->Close(WindowName::ID_VERIFY_PANEL);
    Prompts::Toast("id_verified");
  };
  OperPlayerIDVerify::DoOperation(info->UserId, info->Game, info->ChannalNo, info->Token, info->Adult, info->Age,
                                  answered);
}

void OrvellSDKManager::Created() {
  auto& sdk = OrvellSdk::Instance();
  OrvellSdkCallBack::Init();
  sdk.RedeemEvent.Add(this, &OrvellSDKManager::RedeemHandler);
  sdk.LogoutEvent.Add(this, [](const Text&) { MeManager::Instance()->Logout(); });
  sdk.BindIdcardEvent.Add(this, VerifyIdentity);
  sdk.Init();
  iOSIAPManager::Instance();  // which sends the receipts that an earlier run has left
}

// The player has redeemed a gift in his phone's store. It is noted until CheckiOSRedeem finds him in the lobby.
void OrvellSDKManager::RedeemHandler(const Text& obj) { DeviceManager::Instance().SaveKeychain(kRedeemKey, obj); }

// The stored key ends in a point and the product's number. Only who is logged in by the publisher's account can redeem
// it, so after other logins it stays stored.
void OrvellSDKManager::CheckiOSRedeem(MakeOrder makeOrder) {
  Text key = DeviceManager::Instance().GetKeychain(kRedeemKey);
  LogUtils::Info("#####CheckiOSRedeem:{}", key);
  if (key.empty() || !SDKUtils::HasPublishersAccount()) return;
  auto forget = [] { DeviceManager::Instance().SaveKeychain(kRedeemKey, ""); };
  auto productId = ToNumber<int32_t>(std::string_view(key).substr(key.rfind('.') + 1));
  if (!productId) {
    forget();
    return LogUtils::Error("Redeem productId parse error:{}", key);
  }
  ConfirmDialog::PopupQueue(LanguageManager::GetText("您有一个礼包码可以兑换, 是否在当前账号下兑换？"), [=] {
    makeOrder(*productId, [=](const Text& order) {
      OrvellSdk::Instance().Redeem(order);
      forget();
      Prompts::Tell("兑换成功, 请稍后去邮箱查收");
    });
  });
}
