#include "account/child_protection.h"

#include "account/me.h"
#include "account/saved_logins.h"
#include "account/sdk_utils.h"
#include "engine/app.h"
#include "guilds/guild_requests.h"
#include "lobby/lobby_ui_root.h"
#include "net/connect_manager.h"
#include "net/game_net_utils.h"
#include "net/my_event_manager.h"
#include "net/push.h"
#include "progression/reward_tables.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "startup/client_config_manager.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/layout/free_size.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/widgets/item_widgets.h"
#include "ui/windows/window_name.h"

// Tells the server when a protected player isn't playing.
class ChildProtectManager : public Component {
 public:
  void Created() override;
  COMPONENT(ChildProtectManager, Component)

 private:
  void OnApplicationFocus(bool hasFocus);
  void TellIfAway();
  bool myHasFocus = true;
};

// Counts down the time that is left to finish, and then bars the lobby.
class ChildProtectWarningUI : public LobbyUIBase {
 public:
  COMPONENT(ChildProtectWarningUI, LobbyUIBase, myContent, myCountDownUI)

 private:
  void HandlePlayerUpdate() override;
  void HandleChildProtect(int32_t ec);
  void CancelAllGame();
  Routine DelayOpenCPPanel(float delay, int32_t ec);
  void OpenCPPanel(int32_t errCode);
  Weak<Node> myContent;
  Weak<CountdownUI> myCountDownUI;
  RoutineSlot myTimer;
};

class ChildProtectDialog : public Component {
 public:
  void Init(int32_t errCode);
  void Created() override;
  COMPONENT(ChildProtectDialog, Component, myText, myExitBtn, myVerifyBtn, Optional, myFreeSize)

 private:
  void HandleOnExitClick();
  void HandleOnVerifyClick();
  Weak<Label> myText;
  Weak<Button> myExitBtn, myVerifyBtn;
  Weak<FreeSizeBase> myFreeSize;
  int32_t myErrCode = 0;
};

class IDVerifyPanel : public Component {
 public:
  void Started() override;
  COMPONENT(IDVerifyPanel, Component, myGrid, myRewardPrefab, myConfirmBtn)

 private:
  void ConfirmBtnClickHandler();
  Weak<Node> myGrid, myRewardPrefab;
  Weak<Button> myConfirmBtn;
};

REGISTER_COMPONENT(ChildProtectManager)
REGISTER_COMPONENT(ChildProtectWarningUI)
REGISTER_COMPONENT(ChildProtectDialog)
REGISTER_COMPONENT(IDVerifyPanel)

// ---- messages

// The message brings the code of the error that tells why the player may not play on. 0 lifts the limit.
static void MsgPlayerChildProtect(Player& player, const IntMsg& msg) {
  LogUtils::Debug("#######MsgPlayerChildProtect:{}", msg.Val);
  player.ChildProtect(msg.Val);
}
PLAYER_PUSH(PLAYER_CHILD_PROTECT, MsgPlayerChildProtect)

// When the time ends that a warned player has left.
static void MsgPlayerCPTimeEnd(Player& player, const LongMsg& msg) { player.CPWarningEndTime = msg.Val; }
PLAYER_PUSH(PLAYER_CP_TIME_END, MsgPlayerCPTimeEnd)

void OperPlayerClientFocus::DoOperation(bool focus) { GameNetUtils::PlayerRPC(ReqType::PLAYER_CLIENT_FOCUS, focus); }

// `callback` runs in any case: with the reply and 0, or with the code of the error.
void OperPlayerIDVerify::DoOperation(const Text& userId, const Text& game, const Text& channelNo, const Text& token,
                                     const Text& adult, const Text& age,
                                     Callback<void(const Ref<ResponseData>&, int32_t)> callback) {
  auto req = New<StringArrayRequest>();
  req->List = {userId, game, channelNo, token, adult, age};
  GameNetUtils::PlayerRPC(ReqType::PLAYER_ID_VERIFY, req, /*onError=*/callback, [=](const Ref<IntResponse>& rep) {
    Me().CPLevel = static_cast<ChildProtectLevel>(rep->Val);
    MyEventManager::OnIDVerifySuccess();
    callback(rep, /*errCode=*/0);
  });
}

void ChildProtectManager::Created() {
  App::OnFocus.Add(this, &ChildProtectManager::OnApplicationFocus);
  auto& links = *ConnectManager::Instance();
  links.OnConnectPlayerSuccess.Add(this, &ChildProtectManager::TellIfAway);
  links.OnReConnectPlayerSuccess.Add(this, &ChildProtectManager::TellIfAway);
}

// A minor's play time passes only while the game has the focus, so the server must know of it.
void ChildProtectManager::OnApplicationFocus(bool hasFocus) {
  myHasFocus = hasFocus;
  auto& player = MeManager::MainPlayer();
  if (!player || player->CPLevel == ChildProtectLevel::Adult) return;
  LogUtils::Debug("ApplicationFocus:{}", hasFocus ? "True" : "False");
  OperPlayerClientFocus::DoOperation(hasFocus);
}

// With a new link the server takes the player for present.
void ChildProtectManager::TellIfAway() {
  if (!myHasFocus) OnApplicationFocus(/*hasFocus=*/false);
}

// ---- the warning

// Runs when the component starts, and whenever the client gets a new record of the player, to which nobody listens yet.
void ChildProtectWarningUI::HandlePlayerUpdate() {
  auto& player = Me();
  player.OnChildProtect.Add(this, &ChildProtectWarningUI::HandleChildProtect);
  HandleChildProtect(player.GetCPErrCode());
}

// `ec` tells why the player may not play on; 0 lifts the limit.
void ChildProtectWarningUI::HandleChildProtect(int32_t ec) {
  if (ec == 0) {
    WindowManager::Instance()->Close(WindowName::CHILD_PROTECT_DIALOG);
    myContent->SetActive(false);
    return myTimer.Stop();
  }
  CancelAllGame();
  float left = TimeManager::CalTimeRemain(Me().CPWarningEndTime);  // seconds
  if (left <= 1) return OpenCPPanel(ec);                           // The time is over, or nearly so.

  // A dialog warns the player once, when the countdown appears.
  if (!myContent->IsActive())
    ConfirmDialog::PopupQueue(LanguageManager::GetErrText(ErrCode::PLAYER_CHILD_PROTECT_FORBID_GAME), /*callback=*/{});
  WindowManager::Instance()->Close(WindowName::CHILD_PROTECT_DIALOG);  // He was barred before, but has time again.
  myContent->SetActive(true);
  myCountDownUI->StartCountdown(static_cast<int32_t>(left));
  Run(myTimer, DelayOpenCPPanel(left, ec));
}

// Withdraws the player from all that could still lead him into a match.
void ChildProtectWarningUI::CancelAllGame() {
  if (MeManager::MainTeam()) {
    OperPlayerTeamLeave::DoOperation();
    WindowManager::Instance()->Close(WindowName::TEAM_PANEL);
  }
  // Without an open challenge these do nothing.
  OperPlayerSoloChallengeCancel::DoOperation();
  OperPlayerGuildChallengeCancel::DoOperation();
}

Routine ChildProtectWarningUI::DelayOpenCPPanel(float delay, int32_t ec) {
  co_await Seconds(delay);
  OpenCPPanel(ec);
}

void ChildProtectWarningUI::OpenCPPanel(int32_t errCode) {
  if (!WindowManager::Instance()->IsWindowPopup(WindowName::CHILD_PROTECT_DIALOG))
    WindowManager::Open<ChildProtectDialog>()->Init(errCode);
}

// ---- the windows

// The key of the text that tells an uncertified player where he can be verified. The stores of some channels do that.
static std::string_view HowToVerify() {
  static constexpr std::pair<std::string_view, std::string_view> kTexts[] = {
      {"130005", "child_protect_uncertified_huawei"},
      {"130008", "child_protect_uncertified_vivo"},
      {"130002", "child_protect_uncertified_oppo"}};
  for (auto [channel, key] : kTexts)
    if (ClientConfigManager::Channel() == channel) return key;
  return "child_protect_uncertified_others";
}

void ChildProtectDialog::Created() {
  myExitBtn->OnClick.Add(this, &ChildProtectDialog::HandleOnExitClick);
  myVerifyBtn->OnClick.Add(this, &ChildProtectDialog::HandleOnVerifyClick);
}

// `errCode` tells why the player is barred. On it depends what the dialog says, and what its second button offers.
void ChildProtectDialog::Init(int32_t errCode) {
  myErrCode = errCode;
  std::string_view buttonKey;  // names the text on the second button; without one it is hidden
  if (errCode == ErrCode::PLAYER_OLD_CHANNEL_CANNOT_LOGIN) {
    myText->text = LanguageManager::GetErrText(errCode);
    buttonKey = "bind";
  } else if (errCode == ErrCode::PLAYER_GUEST_CANNOT_LOGIN) {
    myText->text = LanguageManager::GetErrText(errCode);
    buttonKey = "upgrade_account";
  } else if (Me().CPLevel == ChildProtectLevel::Uncertified) {
    // His time is over, but he would have more if he were verified. Only the publisher's own edition can do that here.
    myText->text = LanguageManager::GetText(HowToVerify());
    if (SDKUtils::IsOrvell()) buttonKey = "id_verify";
  } else {
    myText->text = LanguageManager::GetText("child_protect_limit");
  }

  myVerifyBtn->node->SetActive(!buttonKey.empty());
  if (!buttonKey.empty())
    myVerifyBtn->node->GetBelow<Label>(/*includeInactive=*/true)->text = LanguageManager::GetText(buttonKey);
  if (myFreeSize) myFreeSize->Resize();
}

void ChildProtectDialog::HandleOnExitClick() {
  Cookie::ClearAllCookie();  // Otherwise the player would be logged in again at once.
  ConnectManager::Instance()->EndSession();
  MyEventManager::OnPlayerKickout();  // leads to the login screen
  OrvellSdk::Instance().Logout();
}

// The button leads to what the player needs to go on: an account of the publisher, a full one in place of a guest's, or
// the check of his age.
void ChildProtectDialog::HandleOnVerifyClick() {
  if (myErrCode == ErrCode::PLAYER_OLD_CHANNEL_CANNOT_LOGIN)
    SDKUtils::Bind();
  else if (myErrCode == ErrCode::PLAYER_GUEST_CANNOT_LOGIN)
    OrvellSdk::Instance().AccountCenter();
  else
    WindowManager::Open<IDVerifyPanel>();
}

void IDVerifyPanel::Started() {
  myConfirmBtn->OnClick.Add(this, &IDVerifyPanel::ConfirmBtnClickHandler);
  if (auto reward = RewardConfigManager::GetReward(Const::ID_VERIFY_REWARD)) {
    for (auto& [id, count] : *reward)
      UIUtils::Instantiate(*myRewardPrefab, *myGrid)->Get<RewardItem>()->SetReward(id, count);
  }
}

void IDVerifyPanel::ConfirmBtnClickHandler() {
  auto& account = MeManager::Instance()->AccountData;
  if (!account) return;
  if (LoginType::IsNewLoginType(account->ThirdpartyType)) return OrvellSdk::Instance().AccountCenter();
  // Only owners of the publisher's accounts can be verified. With an older login the player must change to one.
  Prompts::Ask([] { MeManager::Instance()->Logout(); }, "请登录账号进行实名");
}
