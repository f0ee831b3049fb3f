#include "account/login_requests.h"

#include "account/me.h"
#include "account/orvell_sdk.h"
#include "account/player.h"
#include "account/saved_logins.h"
#include "analytics/records.h"
#include "battle/control/me_manager.h"
#include "core/json.h"
#include "core/language_manager.h"
#include "core/to_number.h"
#include "device/device_manager.h"
#include "device/system_info.h"
#include "engine/app.h"
#include "guilds/records.h"
#include "net/game_net_utils.h"
#include "net/my_event_manager.h"
#include "protocol/req_type.h"
#include "startup/client_config_manager.h"
#include "startup/version_manager.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/ui_hooks.h"

// What the publisher is told of the player's role in the game. The zone is the same for all players.
static Text RoleReport(const Player& player) {
  return Json(Json::Object{{"zoneId", "0"},
                           {"roleId", std::to_string(player.Id)},
                           {"roleName", player.Name},
                           {"roleLevel", std::to_string(player.Level)},
                           {"zoneName", "tfy"}})
      .ToString();
}

static const bool sStarts = App::OnStart(App::Services, [] {
  NetHooks::Login = OperLogin::DoOperation;
  NetHooks::LoginByCookie = OperLoginByCookie::DoOperation;
  NetHooks::LoginByPlayerId = OperLoginByPlayerId::DoOperation;
  NetHooks::PlayerName = [](const Ref<Player>& player) { return player->Name; };
  NetHooks::SetGuildId = [](const Ref<Player>& player, int32_t guildId) { player->GuildId = guildId; };
  NetHooks::GuildId = [](const Ref<Guild>& guild) { return guild ? guild->Id : 0; };
  NetHooks::ReportLogin = [](const Ref<Player>& player) {
    auto& sdk = OrvellSdk::Instance();
    if (player->Name.empty()) sdk.CreateRoleReport(RoleReport(*player));  // a new player
    sdk.LoginReport(RoleReport(*player));
  };
  UiHooks::Logout = [] {  // The game's own session has ended already.
    auto& account = MeManager::Instance()->AccountData;
    if (account && LoginType::IsNewLoginType(account->ThirdpartyType)) OrvellSdk::Instance().Logout();
  };
});

// ---- logins

void OperLogin::DoOperation(const Text& thirdpartyType, const Ref<MySerializable>& authInfo, Callback callback) {
  LogUtils::Debug("OperLogin:{}", thirdpartyType);
  auto req = New<AAALoginRequest>();
  req->AuthInfo = authInfo;
  req->ThirdpartyType = thirdpartyType;
  req->Version = VersionManager::Version;
  HandleReq(*req);  // sets what this client never uses
  req->DeviceData = MakeDeviceData();
  GameNetUtils::AAARPC(ReqType::AAA_LOGIN, req, callback);
}

// `Ave` is a member that the servers' record has, and that this client never uses. OperLoginByPlayerId's has none.
void OperLogin::HandleReq(AAALoginRequest& req) { req.Ave = false; }

Ref<DeviceData> OperLogin::MakeDeviceData() {
  auto& device = DeviceManager::Instance();
  auto data = New<DeviceData>();
  data->Channel = ClientConfigManager::Channel();
  data->Media = OrvellSdk::Instance().GetProperties(PropEnum::media);
  data->DeviceId = device.GetDeviceId();
  data->DeviceModel = SystemInfo::Model();
  data->DeviceType = "Desktop";
  data->OperatingSystem = SystemInfo::OperatingSystem();
  data->ProcessorType = device.GetCpuName();
  if (data->ProcessorType.empty()) data->ProcessorType = SystemInfo::Processor();
  data->ProcessorCount = SystemInfo::ProcessorCount();
  data->MemorySize = SystemInfo::MemorySize();
  data->GraphicsDeviceName = SystemInfo::GraphicsName();
  data->GraphicsMemorySize = SystemInfo::GraphicsMemorySize();
  data->GraphicsShaderLevel = SystemInfo::GraphicsShaderLevel();
  HandleDeviceData(*data);
  return data;
}

// Tells the servers whether the game runs on a simulator. This processor counts as the sign of one.
void OperLogin::HandleDeviceData(DeviceData& data) {
  std::string_view processor = data.ProcessorType;
  processor.remove_prefix(std::min(processor.find_first_not_of(" \t\r\n"), processor.size()));
  data.Simulator = processor.starts_with("Rockchip RK3288");
}

void OperLoginByCookie::DoOperation(const Text& thirdpartyId, const Text& thirdpartyType, const Text& cookie,
                                    Callback callback) {
  // With the cookie "test" it is the id that opens the account (OperPlayerBind). Such a one isn't logged either.
  bool isIdSecret = cookie == "test";
  LogUtils::Debug("OperLoginByCookie:{},{}", isIdSecret ? Text() : thirdpartyId, thirdpartyType);
  auto req = New<AAALoginByCookieRequest>();
  req->ThirdpartyId = thirdpartyId;
  req->ThirdpartyType = thirdpartyType;
  req->Cookie = cookie;
  req->Version = VersionManager::Version;
  req->DeviceId = DeviceManager::Instance().GetDeviceId();
  HandleReq(*req);
  GameNetUtils::AAARPC(ReqType::AAA_LOGIN_BY_COOKIE, req, callback);
}

void OperLoginByCookie::HandleReq(AAALoginByCookieRequest& req) { req.Ave = false; }

void OperLoginByPlayerId::DoOperation(int32_t playerId, const Text& pwd, Callback callback) {
  LogUtils::Debug("OperLoginByPlayerId:{}", playerId);
  auto req = New<AAALoginByPlayerIdRequest>();
  req->PlayerId = playerId;
  req->Password = pwd;
  req->Version = VersionManager::Version;
  req->DeviceId = DeviceManager::Instance().GetDeviceId();
  GameNetUtils::AAARPC(ReqType::AAA_LOGIN_BY_PLAYER_ID, req, callback);
}

// ---- other logins of the same account

void ShowLoginRefusal(const Ref<ResponseData>& rep, int32_t errCode) {
  auto reason = rep.As<StringResponse>();  // the key of a text that tells more than the code
  if (reason) return MessageDialog::Popup(LanguageManager::TextOrItself(reason->Val));
  List<Text> holder = Empty;  // to whom a login belongs that the player wants to link
  if (auto id = rep.As<IntResponse>()) holder = {ToText(id->Val)};
  if (auto nameAndLevel = rep.As<StringArrayResponse>()) holder = nameAndLevel->List;
  MessageDialog::Popup(LanguageManager::GetErrTextParam(errCode, holder));
}

void OperPlayerBind::DoOperation(const Text& bindType, const Ref<MySerializable>& bindData, Callback<void()> callback,
                                 bool retryOnce) {
  auto req = New<PlayerBindThirdpartyRequest>();
  req->ThirdpartyType = bindType;
  req->BindData = bindData;
  req->Channel = ClientConfigManager::Channel();
  req->Media = OrvellSdk::Instance().GetProperties(PropEnum::media);
  auto bound = [=](const StringArrayResponse& rep) {
    if (rep.List.size() < 3) return LogUtils::Error("the reply to a binding is too short");
    const Text &loginType = rep.List[0], &accountId = rep.List[1], &protection = rep.List[2];
    auto level = ValueOf<ChildProtectLevel>(protection);  // by its name, else by its number
    if (auto number = ToNumber<int32_t>(protection)) level = static_cast<ChildProtectLevel>(*number);
    if (level) Me().CPLevel = *level;
    Cookie::SetLastLoginType(loginType);
    // There is no cookie yet. At the next login, "test" in its place tells the server to go by the account's id.
    Cookie::SaveCookie(accountId, loginType, "test");
    callback();
    MyEventManager::OnBind();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BIND, req, ShowLoginRefusal, bound, retryOnce);
}

void OperPlayerQueryBindData::DoOperation(const Text& thirdpartyType, const Text& thirdpartyId,
                                          Callback<void(const Ref<StringArrayResponse>&)> cb) {
  auto req = New<StringArrayRequest>();
  req->List = {thirdpartyType, thirdpartyId};
  GameNetUtils::PlayerRPC(ReqType::PLAYER_QUERY_BIND_DATA, req, IgnoreError, cb);
}
