#include "account/screens/login_panel.h"

#include "account/login_requests.h"
#include "account/records.h"
#include "account/saved_logins.h"
#include "account/screens/login_queue_panel.h"
#include "account/sdk_utils.h"
#include "battle/control/me_manager.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "device/credential_store.h"
#include "device/device_manager.h"
#include "device/permissions.h"
#include "engine/app.h"
#include "engine/register_component.h"
#include "net/connection_requests.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "protocol/err_code.h"
#include "startup/art_cache.h"
#include "startup/channel_manager.h"
#include "startup/launch_notice_ui.h"
#include "startup/local_text.h"
#include "startup/my_scene_manager.h"
#include "startup/version_manager.h"
#include "ui/dialogs/confirm_dialog.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(LoginPanel)

static constexpr std::string_view kYYBLastLogin = "YYB_lastLogin";

static void CloseWindow(std::string_view name) { WindowManager::Instance()->Close(name); }
static void ShowUpdateNotice() {
  WindowManager::Open<LaunchNoticeUI>(WindowName::UPDATE_GAME_PANEL)->Init(ChannelManager::Servers().update);
}

void LoginPanel::Created() { SetInstance(); }

void LoginPanel::Started() {
  SetUpButtons();
  FollowConnections();

  auto& networks = *MyTavNetwork::Instance();
  if (networks.IsInit)
    TavNetworkInitHandler();
  else
    networks.OnInit.Add(this, &LoginPanel::TavNetworkInitHandler);
}

// Hides the ways to log in until it is known which of them the player needs.
void LoginPanel::SetUpButtons() {
  for (auto* button : {&myEnterBtn, &myOrvellLoginBtn, &myOldLoginBtn, &myQQLoginBtn, &myWxLoginBtn})
    (*button)->node->SetActive(false);
  for (auto* button : {&myQRCodeBtn, &myHelpBtn})
    if (*button) (*button)->node->SetActive(SDKUtils::IsOrvell());

  myQQLoginBtn->OnClick.Add(this, &LoginPanel::QQBtnClickHandler);
  myWxLoginBtn->OnClick.Add(this, &LoginPanel::WxBtnClickHandler);
  myOldLoginBtn->OnClick.Add(this, &LoginPanel::OldLoginBtnClickHandler);
  myCloseOldLoginBtn->OnClick.Add(this, &LoginPanel::CloseOldLoginClickHandler);
  myOrvellLoginBtn->OnClick.Add(this, &LoginPanel::OrvellLoginClickHandler);
  myHelpBtn->OnClick.Add(this, &LoginPanel::HelpBtnClickHandler);
  myLogoutBtn->OnClick.Add(this, &LoginPanel::LogoutBtnClickHandler);
  myEnterBtn->OnClick.Add(this, &LoginPanel::EnterBtnClickHandler);
  myViewAgreementBtn->OnClick.Add(this, &LoginPanel::ViewAgreementBtnClickHandler);
}

void LoginPanel::FollowConnections() {
  auto& connect = *ConnectManager::Instance();
  connect.OnAnyLoginFailed.Add(this, &LoginPanel::Instance_OnAnyLoginFailed);
  connect.OnLoginQueue.Add(this, &LoginPanel::Instance_OnLoginQueue);
  connect.OnLoginQueueError.Add(this, &LoginPanel::Instance_OnLoginQueueError);
  connect.OnAnyConnectGameFailed.Add(this, &LoginPanel::Instance_OnAnyConnectGameFailed);
  MyEventManager::OnPlayerConnect.Add(this, &LoginPanel::MyEventManager_OnPlayerConnect);
  for (auto* thrownOut : {&MyEventManager::OnLoginReplace, &MyEventManager::OnPlayerKickout}) {
    thrownOut->Add(this, [this] {
      CloseWindow(WindowName::LOGIN_DIALOG);
      ShowLoginBtn();
    });
  }
  // Logins that the publisher's service reports by itself. Those that this screen asks for go to LoginResultHandler.
  OrvellSdk::Instance().LoginEvent.Clear();  // Two login screens would log in twice.
  OrvellSdk::Instance().LoginEvent.Add(this, &LoginPanel::OrvellLoginHandler);
}

void LoginPanel::Destroyed() { OrvellSdk::Instance().LoginEvent.RemoveAll(this); }

// ---- the server

// Why a login that failed in another scene has brought the player here. The window of the next login tells it. If he
// must go on by himself, a message tells it, too, and stays until he closes it. Empty if he has read it, or comes from
// a start.
static Text UnreadReason() {
  int32_t errCode = MySceneManager::Instance()->myUnshownError;
  if (errCode == 0) return {};
  return LanguageManager::GetErrText(errCode == ErrCode::PLAYER_COOKIE_ERROR ? errCode : ErrCode::PLAYER_LINK_ERROR);
}
static void ForgetReason() { MySceneManager::Instance()->myUnshownError = 0; }
static void TellWhyPlayerMustLogIn() {
  if (Text reason = UnreadReason(); !reason.empty()) MessageDialog::Popup(reason);
  ForgetReason();
}

// The connections are ready. If a login has failed before, the list of servers may be out of date.
void LoginPanel::TavNetworkInitHandler() {
  if (MySceneManager::Instance()->myIsLoginError)
    Run(LoadServers(/*thenLogin=*/true));
  else
    TryAutoLogin();
}

// Loads the list of servers anew. With `thenLogin` the player is then logged in, or gets the buttons for that.
Routine LoginPanel::LoadServers(bool thenLogin) {
  try {
    co_await ChannelManager::StartLoadServerList();
  } catch (const ServerListError& error) {
    ForgetReason();
    MessageDialog::Popup(error.what());
    if (thenLogin) ShowLoginBtn();
    co_return;
  }
  bool open = CheckServerStatus();
  if (!thenLogin) co_return;
  if (open)
    TryAutoLogin();
  else
    ShowLoginBtn();
}

// False if the server is closed or this client is too old, so that nobody can log in now.
bool LoginPanel::CheckServerStatus() {
  // Gray: the server is closed.
  if (ChannelManager::CurrentServer().status == ServerStatus::Gray) {
    auto& notice = ChannelManager::Servers().notice;
    if (notice.show) {
      ForgetReason();  // It would take the notice's place.
      MessageDialog::Popup(LanguageManager::TextOrItself(notice.content));
    }
    return false;
  }
  if (VersionManager::CheckVersion(ChannelManager::CurrentServer().version) != ErrCode::AAA_FULL_UPDATE) return true;
  ForgetReason();  // It would lie over the update's notice.
  ShowUpdateNotice();
  return false;
}

// ---- by itself

// The player's id and the staff's password, if the next login screen is to begin by logging in as that player.
static std::optional<std::pair<int32_t, Text>> sTakeover;

void LoginPanel::TakeOver(int32_t playerId, const Text& password) {
  sTakeover = {playerId, password};
  if (MeManager::MainPlayer()) OperPlayerLogout::DoOperation();
  ConnectManager::Instance()->EndSession();
  WindowManager::Instance()->CloseAll();
  MyEventManager::OnPlayerKickout();          // leads to the login screen, which goes on with this
  if (Instance()) Instance()->TryTakeOver();  // if the staff member is there already
}

// Goes on with a TakeOver, which may have begun in another scene. False if there is none.
bool LoginPanel::TryTakeOver() {
  auto takeover = std::exchange(sTakeover, {});
  if (!takeover) return false;
  ShowLoginBtn();  // Also ends a login that has begun by itself, so that this one enters without "Enter".
  ShowLoginDialog();
  Link([playerId = takeover->first, password = takeover->second] {
    ConnectManager::Instance()->LoginByPlayerId(playerId, password);
  });
  return true;
}

void LoginPanel::TryAutoLogin() {
  if (TryTakeOver()) return;
  Text type, id, cookie;
  bool isSaved = ChannelManager::CurrentServer().autoLogin && Cookie::LoadLastLoginCookie(type, id, cookie);
  if (!isSaved && CredentialStore::IsBeingRead(type)) return Run(AutoLoginFromKeyring(type));
  if (!isSaved) return ShowLoginBtn();
  if (LoginType::IsNewLoginType(type)) {  // an account of the publisher, whose own service logs in
    ShowLoginBtnInSilence();              // The window of this login tells why it is needed.
    return AutoLoginOrvell();
  }
  myAutoLogin = true;  // After this login the player still has to press "Enter".
  StartAfterQueue({this, [=, this] { DoLoginByCookie(id, type, cookie); }});
}

// The desktop asks the player for the password of its keyring, which has the saved login. If he takes too long, he gets
// the buttons.
Routine LoginPanel::AutoLoginFromKeyring(Text type) {
  constexpr double kLongestWait = 30;  // seconds
  double end = FrameTime::realNow + kLongestWait;
  ShowLoginDialog(type);
  co_await Until([&] { return !CredentialStore::IsBeingRead(type) || FrameTime::realNow > end; });
  CloseWindow(WindowName::LOGIN_DIALOG);
  if (CredentialStore::IsBeingRead(type))
    ShowLoginBtn();
  else
    TryAutoLogin();
}

// In the edition of the store YYB the player logs in by WeChat or QQ: here by the one that he used last.
void LoginPanel::AutoLoginOrvell() {
  CloseWindow(WindowName::LOGIN_DIALOG);
  if (!SDKUtils::IsYYB()) return LoginOrvell();
  Text last = KeyValueStore::GetText(kYYBLastLogin);
  if (last == "wx") LoginWX();
  if (last == "qq") LoginQQ();
}

// ---- the buttons

void LoginPanel::ShowLoginBtn() {
  TellWhyPlayerMustLogIn();
  ShowLoginBtnInSilence();
}

// Shows the ways to log in that this edition of the app has, but doesn't tell why the player must log in.
void LoginPanel::ShowLoginBtnInSilence() {
  myAutoLogin = false;
  myEntryDelay.Stop();  // the player was connected, but is no longer
  bool yyb = SDKUtils::IsYYB();
  auto& app = SDKUtils::AppIdentifier;
  // These editions of the app still have players with older logins.
  bool hasOldLogins = app == "com.vantor.tumblefray" || app == "com.kmr.zanzo" || app == "com.vantor.tfy";
  myEnterBtn->node->SetActive(false);
  myOrvellLoginBtn->node->SetActive(!yyb);
  if (SDKUtils::IsOrvell()) myOrvellLoginBtn->node->Get<LocalText>()->SetKey("Orvell账号登录");
  myWxLoginBtn->node->SetActive(yyb);
  myQQLoginBtn->node->SetActive(yyb);
  myOldLoginBtn->node->SetActive(!yyb && hasOldLogins);
}

// After a failed login the player chooses again how to log in. But if a saved login has only found no server, "Enter"
// is enough to repeat it.
void LoginPanel::HandleFailedLogin(int32_t errCode) {
  bool canRepeat = myAutoLogin && (errCode == ErrCode::AAA_LINK_ERROR || errCode == ErrCode::PLAYER_LINK_ERROR);
  myEntryDelay.Stop();
  if (canRepeat)
    HideLoginBtn();
  else
    ShowLoginBtn();
}

// Leaves only "Enter". In the edition of the store YYB its two buttons stay as they are.
void LoginPanel::HideLoginBtn() {
  LogUtils::Info("HideLoginBtn");
  myEnterBtn->node->SetActive(true);
  for (auto* part : {myOldLoginPanel.get(), myOrvellLoginBtn->node, myOldLoginBtn->node}) part->SetActive(false);
}

// False if the player is asked now. Once he has agreed, `callback` runs, which tries again what he wanted.
bool LoginPanel::IsAgreed(Callback<void()> callback) {
  if (KeyValueStore::Has(AgreementPanel::AgreementKey)) return true;
  LoadAgreementPanel().Init(/*onlyView=*/false, [callback = std::move(callback)](bool) { callback(); });
  return false;
}

AgreementPanel& LoginPanel::LoadAgreementPanel() {
  if (!agreementPanel) {
    auto* panel = ResourceManager::LoadObj("Bundles/Prefabs/NewUI/AgreementPanel")->Copy(node);
    agreementPanel = panel->Get<AgreementPanel>();
  }
  agreementPanel->node->SetActive(true);
  return *agreementPanel;
}

void LoginPanel::StartAfterQueue(Callback<void()> login) {
  if (!ChannelManager::CurrentServer().loginQueue) return login();
  ShowLoginDialog();
  ConnectManager::Instance()->LoginQueue(std::move(login));
}

void LoginPanel::StartLogin(Callback<void()> login) {
  if (IsAgreed([=, this] { StartLogin(login); })) StartAfterQueue(login);
}
void LoginPanel::OrvellLoginClickHandler() { StartLogin({this, &LoginPanel::LoginOrvell}); }
void LoginPanel::WxBtnClickHandler() { StartLogin({this, &LoginPanel::LoginWX}); }
void LoginPanel::QQBtnClickHandler() { StartLogin({this, &LoginPanel::LoginQQ}); }

// The publisher's service may take its time, and the screen be gone by then.
OrvellSdk::Handler LoginPanel::LoginResultHandler() {
  return [self = Weak(this)](const Text& data) {
    if (self) self->OrvellLoginHandler(data);
  };
}

void LoginPanel::LoginOrvell() {
  CloseWindow(WindowName::LOGIN_DIALOG);
  OrvellSdk::Instance().Login(LoginResultHandler());
}

void LoginPanel::LoginWX() {
  KeyValueStore::SetText(kYYBLastLogin, "wx");
  CloseWindow(WindowName::LOGIN_DIALOG);
  OrvellSdk::Instance().WxLogin(LoginResultHandler());
}

void LoginPanel::LoginQQ() {
  KeyValueStore::SetText(kYYBLastLogin, "qq");
  CloseWindow(WindowName::LOGIN_DIALOG);
  OrvellSdk::Instance().QQLogin(LoginResultHandler());
}

// One of the old logins goes by the device's identity, which the app may read only with this permission.
void LoginPanel::OldLoginBtnClickHandler() {
  auto answered = [panel = myOldLoginPanel](const Text&, bool allow, bool shouldShowReason) {
    if (allow) return panel->SetActive(true);
    ExplainMissingPermission("login", shouldShowReason);
  };
  DeviceManager::Instance().RequestPermission(DeviceManager::READ_PHONE_STATE, answered);
}

void LoginPanel::CloseOldLoginClickHandler() { myOldLoginPanel->SetActive(false); }
void LoginPanel::ViewAgreementBtnClickHandler() { LoadAgreementPanel().Init(/*onlyView=*/true, {}); }
void LoginPanel::HelpBtnClickHandler() { OrvellSdk::Instance().Helper(Absent, Absent, Absent); }

void LoginPanel::LogoutBtnClickHandler() {
  ShowLoginBtn();
  OrvellSdk::Instance().Logout();
}

// ---- logging in

// `data` is what the publisher's service tells of a login there. With that, the player logs in to the game.
void LoginPanel::OrvellLoginHandler(const Text& data) {
  auto info = SDKUtils::AuthInfo(data);
  if (!info) {  // He has cancelled it, or was refused.
    CloseWindow(WindowName::LOGIN_DIALOG);
    return TellWhyPlayerMustLogIn();
  }
  info->ExtData = PayUtils::DeviceData();
  MeManager::IsGuest = info->IsGuest == "1";
  DoLogin(info->ChannalNo, info);
}

void LoginPanel::ShowLoginDialog(const Text& thirdpartyType) {
  myLoginTime = FrameTime::now;  // The dialog stays for myMinLoginTime at least, so that it can be read.
  // The dialog names the app by which the player logs in, but not the publisher's own service (a "new" type).
  Text msg = LoginType::IsNewLoginType(thirdpartyType)
                 ? LanguageManager::GetText("LoginDialog.msg2")
                 : LanguageManager::GetText("LoginDialog.msg", LanguageManager::GetText(thirdpartyType));
  if (Text reason = UnreadReason(); !reason.empty()) msg = reason + "\n" + msg;
  WindowManager::Open<MessageDialog>(WindowName::LOGIN_DIALOG)->Init(msg);
}

void LoginPanel::Link(Callback<void()> login) {
  myLink.Link(std::move(login), [] { MessageDialog::Popup(ErrCode::AAA_LINK_ERROR); });
}

void LoginPanel::DoLogin(const Text& loginType, const Ref<MySerializable>& authInfo) {
  ShowLoginDialog(loginType);
  Link([=] { ConnectManager::Instance()->Login(loginType, authInfo); });
}

void LoginPanel::DoLoginByCookie(const Text& username, const Text& type, const Text& cookie) {
  ShowLoginDialog(type);
  Link([=] { ConnectManager::Instance()->LoginByCookie(username, type, cookie); });
}

// Before this player, `count` others wait for a place on the server, which takes about `time` seconds. `callback` then
// logs him in.
void LoginPanel::Instance_OnLoginQueue(int32_t count, float time, const std::function<void()>& callback) {
  constexpr float kShort = 5;  // For a wait of so many seconds the link is kept; after a longer one it is made anew.
  if (!(time > 0)) return callback();  // There is a place.
  WindowManager::Open<LoginQueuePanel>()->Init(count, time, callback);
  if (time > kShort) ConnectManager::Instance()->UnlinkAAA(/*resetErrCount=*/true);
}

// A link that is lost before the server has answered has a code of the connection, for which there is no text.
static int32_t CodeWithText(int32_t errCode) {
  return ErrUtils::IsOffline(errCode) ? ErrCode::PLAYER_LINK_ERROR : errCode;
}

void LoginPanel::Instance_OnLoginQueueError(int32_t errCode) {
  errCode = CodeWithText(errCode);
  ForgetReason();
  CloseWindow(WindowName::LOGIN_DIALOG);
  MessageDialog::Popup(errCode);
  ConnectManager::Instance()->UnlinkAAA(/*resetErrCount=*/true);
  if (myAutoLogin) HandleFailedLogin(errCode);  // After a login that began by itself, the buttons may be hidden.
}

void LoginPanel::Instance_OnAnyLoginFailed(int32_t errCode, const Ref<ResponseData>& rep) {
  errCode = CodeWithText(errCode);
  ForgetReason();
  CloseWindow(WindowName::LOGIN_DIALOG);
  switch (errCode) {
    case ErrCode::AAA_LINK_ERROR:
      // Whoever began the login tells the player (Link, Instance_OnLoginQueueError). The servers' addresses may have
      // changed.
      Run(LoadServers(/*thenLogin=*/false));
      break;
    case ErrCode::AAA_FULL_UPDATE:
      ShowUpdateNotice();
      break;
    case ErrCode::AAA_PLAYER_BAN:
      ErrUtils::ShowBanWindow(errCode, rep);
      break;
    case ErrCode::AAA_HOT_UPDATE:
      MessageDialog::Popup(errCode, App::Quit);  // Updates are loaded when the game starts.
      break;
    case ErrCode::AAA_FORBIDDON_REGISTER:
      ConfirmDialog::Popup(LanguageManager::GetText("旧登录方式不支持注册新账号，") + "\n" +
                               LanguageManager::GetText("请点击前往注册Orvell账号"),
                           {this, &LoginPanel::OrvellLoginClickHandler});
      break;
    default:
      ShowLoginRefusal(rep, errCode);
  }
  LogUtils::Info("LoginFailed show login buttons:{}", LanguageManager::GetErrorCode(errCode));
  HandleFailedLogin(errCode);
}

// The player was to go back into his match, but can't. If he is still logged in, the lobby is open to him.
void LoginPanel::Instance_OnAnyConnectGameFailed(int32_t) {
  if (MeManager::MainPlayer()) return MySceneManager::Instance()->EnterLobbyScene();
  CloseWindow(WindowName::LOGIN_DIALOG);
  ShowLoginBtn();
}

// ---- connected

void LoginPanel::MyEventManager_OnPlayerConnect(bool enterLobby) {
  // A link that broke and was remade while the player reads changes nothing: he enters as the first one told.
  if (!enterLobby && myEntryDelay.IsRunning()) return;
  constexpr double kReadingTime = 2.4;  // seconds, as for a short message
  // If the player goes on by himself, he can read only in the login dialog why he had to log in again.
  bool mustBeRead = EntersByItself() && !UnreadReason().empty();
  double stay = mustBeRead ? kReadingTime : myMinLoginTime;
  double left = stay - (FrameTime::now - myLoginTime);
  Run(myEntryDelay, DelayDoLoginSuccess(left, enterLobby));
}

Routine LoginPanel::DelayDoLoginSuccess(double time, bool enterLobby) {
  if (time > 0) co_await Seconds(time);
  // A player who is still in a match goes back there. A message of its own tells the match's address.
  while (!enterLobby && MeManager::Instance()->GameServerIp.empty()) co_await NextFrame();
  DoLoginSuccess();
}

// After a login that began by itself the player must still press "Enter", unless he did so before. Any other one leads
// straight on into the game.
void LoginPanel::DoLoginSuccess() {
  if (EntersByItself()) {
    ForgetReason();
    return EnterBtnClickHandler();
  }
  CloseWindow(WindowName::PHONE_LOGIN_PANEL);
  CloseWindow(WindowName::LOGIN_DIALOG);
  TellWhyPlayerMustLogIn();  // The window may have told it for a moment only.
  HideLoginBtn();
}

// A player who is not logged in yet enters as soon as he is. One whose match still runs goes back there.
void LoginPanel::EnterBtnClickHandler() {
  myEntersAfterLogin = !MeManager::MainPlayer();
  if (myEntersAfterLogin) return TryAutoLogin();
  if (myLoginBgm) myLoginBgm->SetActive(true);
  if (MeManager::Instance()->GameServerIp.empty())
    MySceneManager::Instance()->EnterLobbyScene();
  else
    ConnectManager::Instance()->LinkGame(/*isRelink=*/false);
}
