#pragma once
// The login screen: the roads into the game that the app's edition offers, and what the player sees of each.
// ConnectManager does the logging in; once the player is connected this moves on to the lobby, or back into
// the match that he is still in.

#include "account/orvell_sdk.h"
#include "account/screens/agreement_panel.h"
#include "core/callback.h"
#include "engine/world.h"
#include "net/connect_manager.h"

class MySerializable;

class LoginPanel : public SceneInstance<LoginPanel> {
 public:
  // Whether the user agreement was accepted on this device. If not, the player is asked now, and `callback` runs once
  // he has agreed.
  bool IsAgreed(Callback<void()> callback);
  void ShowLoginDialog(const Text& thirdpartyType = {});
  void DoLogin(const Text& loginType, const Ref<MySerializable>& authInfo);  // the type's own record of credentials
  void DoLoginByCookie(const Text& username, const Text& type, const Text& cookie);
  // Runs `login` once the server has room for the player. Until then he waits in the login queue.
  void StartAfterQueue(Callback<void()> login);
  void StartLogin(Callback<void()> login);  // The same, but first the player must accept the user agreement.
  // For the staff: logs out and logs in as that player, from any screen. The staff member's own saved login is used
  // again at the next start.
  static void TakeOver(int32_t playerId, const Text& password);

  void Created() override;
  void Started() override;
  void Destroyed() override;
  COMPONENT(LoginPanel, Component, myOrvellLoginBtn, myOldLoginPanel, myOldLoginBtn, myCloseOldLoginBtn, myQQLoginBtn,
            myWxLoginBtn, myLogoutBtn, myEnterBtn, myHelpBtn, myQRCodeBtn, myViewAgreementBtn, myMinLoginTime,
            myLoginBgm)

 private:
  void OrvellLoginClickHandler();
  void WxBtnClickHandler();
  void QQBtnClickHandler();
  void OldLoginBtnClickHandler();
  void CloseOldLoginClickHandler();
  void HelpBtnClickHandler();
  void LogoutBtnClickHandler();
  void EnterBtnClickHandler();
  void ViewAgreementBtnClickHandler();

  void SetUpButtons();
  void FollowConnections();
  void LoginOrvell();
  void LoginWX();
  void LoginQQ();
  bool TryTakeOver();
  void TryAutoLogin();
  Routine AutoLoginFromKeyring(Text type);
  void AutoLoginOrvell();
  void Link(Callback<void()> login);

  void ShowLoginBtn();  // Tells also why the player has to log in again, if he hasn't read that yet.
  void ShowLoginBtnInSilence();
  void HandleFailedLogin(int32_t errCode);  // Shows the buttons with which the player can try again.
  void HideLoginBtn();
  AgreementPanel& LoadAgreementPanel();
  bool CheckServerStatus();  // whether logging in may go on
  Routine LoadServers(bool thenLogin);

  void TavNetworkInitHandler();
  OrvellSdk::Handler LoginResultHandler();
  void OrvellLoginHandler(const Text& data);
  void Instance_OnAnyLoginFailed(int32_t errCode, const Ref<ResponseData>& rep);
  void Instance_OnLoginQueue(int32_t count, float time, const std::function<void()>& callback);
  void Instance_OnLoginQueueError(int32_t errCode);
  void Instance_OnAnyConnectGameFailed(int32_t code);
  void MyEventManager_OnPlayerConnect(bool enterLobby);
  bool EntersByItself() const { return !myAutoLogin || myEntersAfterLogin; }  // without another tap on "Enter"
  void DoLoginSuccess();
  Routine DelayDoLoginSuccess(double time, bool enterLobby);

  Weak<Button> myOrvellLoginBtn, myOldLoginBtn, myCloseOldLoginBtn, myQQLoginBtn, myWxLoginBtn, myLogoutBtn, myEnterBtn,
      myHelpBtn, myQRCodeBtn, myViewAgreementBtn;
  Weak<Node> myOldLoginPanel;
  Weak<Node> myLoginBgm;            // switched on when the player enters
  float myMinLoginTime = 0.7f;      // seconds that the login dialog stays at least
  bool myAutoLogin = false;         // The present login began by itself, so the player enters with "Enter".
  bool myEntersAfterLogin = false;  // The player pressed "Enter" before he was logged in: he enters as soon as he is.
  double myLoginTime = 0;           // when the login dialog was shown
  Weak<AgreementPanel> agreementPanel;
  PrelinkOperation myLink;
  RoutineSlot myEntryDelay;
};

// In the login scene: the logins that are older than the publisher's accounts.
class OldLoginPanel : public Component {
 public:
  void Started() override;
  COMPONENT(OldLoginPanel, Component, myQuickLoginBtn, myWeixinLoginBtn, myPhoneLoginBtn, myQQLoginBtn)

 private:
  void QuickLoginBtnClickHandler();
  void PhoneLoginBtnClickHandler();
  void QQLoginBtnClickHandler();
  void WeixinLoginBtnClickHandler();
  void LoginFast();
  void LoginQQ();
  void LoginWeixin();
  Weak<Button> myQuickLoginBtn, myWeixinLoginBtn, myPhoneLoginBtn, myQQLoginBtn;
};
