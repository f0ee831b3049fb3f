#include "account/screens/phone_login_panel.h"

#include "account/login_requests.h"
#include "account/saved_logins.h"
#include "account/screens/login_panel.h"
#include "core/enctrypt_util.h"
#include "core/key_value_store.h"
#include "core/language_manager.h"
#include "core/to_number.h"
#include "engine/register_component.h"
#include "engine/seconds_passed.h"
#include "net/game_net_utils.h"
#include "protocol/const.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "startup/version_manager.h"
#include "ui/dialogs/message_dialog.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_manager.h"
#include "ui/windows/window_name.h"

REGISTER_COMPONENT(PhoneLoginPanel)
REGISTER_COMPONENT(PhoneVerifyPanel)

// What the device keeps: the number with which somebody last logged in, and when it last asked for a code.
static constexpr std::string_view kLastPhone = "last_phone";
static constexpr std::string_view kLastSend = "last_send_sms";

// Returns whether the player has filled the field. If not, he is told so by the text `missing`.
static bool RequireFilled(const Text& text, std::string_view missing) {
  if (text.empty()) Prompts::Tell(missing);
  return !text.empty();
}
static void ShowLinkError() { MessageDialog::Popup(ErrCode::AAA_LINK_ERROR); }

// ---- logging in

void PhoneLoginPanel::Created() {
  myLoginBtn->OnClick.Add(this, &PhoneLoginPanel::LoginBtnClickHandler);
  myRegisterBtn->OnClick.Add(this, [this] {
    OpenVerifyPanel("phone_register", /*knownPhone=*/Empty, OperPhoneRegister::DoOperation, "注册成功");
  });
  myResetBtn->OnClick.Add(this, [this] {
    OpenVerifyPanel("reset_password", myAccount->GetText(), OperPhoneReset::DoOperation, "密码重置成功");
  });
}

void PhoneLoginPanel::OnOpen() {
  if (KeyValueStore::Has(kLastPhone)) myAccount->SetText(KeyValueStore::GetText(kLastPhone));
}
void PhoneLoginPanel::OnClose() { WindowManager::Instance()->Close(WindowName::LOGIN_DIALOG); }

void PhoneLoginPanel::LoginBtnClickHandler() {
  if (!RequireFilled(myAccount->GetText(), "phone_null") || !RequireFilled(myPassword->GetText(), "password_null"))
    return;
  auto& screen = *LoginPanel::Instance();
  screen.ShowLoginDialog();
  screen.StartAfterQueue({this, &PhoneLoginPanel::Login});
}

void PhoneLoginPanel::Login() {
  KeyValueStore::SetText(kLastPhone, myAccount->GetText());
  auto info = New<PhoneAuthInfo>();
  info->PhoneNo = myAccount->GetText();
  info->Password = EnctryptUtil::Md5(myPassword->GetText());
  myLink.Link([=] { ConnectManager::Instance()->Login(Text(LoginType::PHONE), info); }, ShowLinkError);
}

// Asks for a phone number, the code sent to it and a new password, and sends them by `request`. When the server has
// taken them, number and password stand in the fields of this window, and the player only needs to log in.
void PhoneLoginPanel::OpenVerifyPanel(std::string_view title, const Text& knownPhone, Request request,
                                      std::string_view doneText) {
  auto& panel = *WindowManager::Open<PhoneVerifyPanel>();
  auto confirmed = [=, this, &panel](const Text& phone, const Text& password, const Text& code) {
    // By the time of the reply the player may have opened the window anew, for the other request.
    auto close = Prompts::WindowCloser(panel);
    auto answered = [=, this](const Ref<ResponseData>& rep, int32_t errCode) {
      if (errCode != 0) return ShowLoginRefusal(rep, errCode);
      close();
      Prompts::Toast(doneText);
      myAccount->SetText(phone);
      myPassword->SetText(password);
    };
    myLink.Link([=, this] { request(phone, password, code, {this, answered}); }, ShowLinkError);
  };
  panel.Init(/*isPlayerConnect=*/false, title, {this, confirmed}, knownPhone);
}

// ---- the number, its code and a new password

void PhoneVerifyPanel::OnClose() { myConfirmHandler = {}; }

void PhoneVerifyPanel::Created() {
  myConfirmBtn->OnClick.Add(this, &PhoneVerifyPanel::ConfirmBtnClickHandler);
  mySendBtn->OnClick.Add(this, &PhoneVerifyPanel::SendBtnClickHandler);
}

void PhoneVerifyPanel::Init(bool isPlayerConnect, std::string_view title, ConfirmHandler confirmHandler,
                            const Text& phone) {
  myIsPlayerConnect = isPlayerConnect;
  myConfirmHandler = std::move(confirmHandler);
  myTitle->text = LanguageManager::GetText(title);
  myPhoneInput->SetText(phone);
  for (auto* input : {&myCodeInput, &myPasswordInput, &myPasswordInput2}) (*input)->SetText("");
}

// The wait for another code lasts beyond the window and the run. It also goes on while another window covers this one.
void PhoneVerifyPanel::Enabled() {
  int64_t sent = ToNumber<int64_t>(KeyValueStore::GetText(kLastSend)).value_or(0);
  int64_t elapsed = (DateTime::Now().TotalMilliseconds() - sent) / 1000;
  bool isSetBack = elapsed < 0;  // the device's clock
  Run(myCountdown, CountDown(isSetBack ? -1 : Const::SMS_SEND_INTERVALE - elapsed));
}

// Below 0 there is nothing to wait for.
Routine PhoneVerifyPanel::CountDown(int64_t seconds) {
  bool waits = seconds >= 0;
  mySendBtn->node->SetActive(!waits);
  myCountdownUI->node->SetActive(waits);
  for (SecondsPassed passed; seconds > passed; co_await passed.Next()) {
    myCountdownUI->text = ToText(seconds - passed) + "s";
  }
  mySendBtn->node->SetActive(true);
  myCountdownUI->node->SetActive(false);
}

void PhoneVerifyPanel::ConfirmBtnClickHandler() {
  const Text &password = myPasswordInput->GetText(), &again = myPasswordInput2->GetText();
  if (!RequireFilled(myPhoneInput->GetText(), "phone_null") ||
      !RequireFilled(myCodeInput->GetText(), "phone_code_null") || !RequireFilled(password, "password_null") ||
      !RequireFilled(again, "password_null"))
    return;
  if (password != again) return Prompts::Tell("password_not_equal");
  auto handler = myConfirmHandler;  // It may close the window, which drops it.
  myConfirmRequest.Run([&] { handler(myPhoneInput->GetText(), password, myCodeInput->GetText()); });
}

// To a player who is logged in, the player server sends the code. For others, the account server must be linked first.
void PhoneVerifyPanel::SendBtnClickHandler() {
  Text phone = myPhoneInput->GetText();
  if (!RequireFilled(phone, "phone_null")) return;
  Callback<void(int32_t)> sent{this, &PhoneVerifyPanel::SendSMSHandler};
  if (myIsPlayerConnect) return OperPlayerSMSSend::DoOperation(phone, sent);
  myLink.Link([=] { OperAAASMSSend::DoOperation(phone, sent); }, ShowLinkError);
}

// If the code is on its way, the player must wait before he can ask for another one. After a refusal he needn't.
void PhoneVerifyPanel::SendSMSHandler(int32_t errCode) {
  if (errCode != 0) return;
  KeyValueStore::SetText(kLastSend, std::to_string(DateTime::Now().TotalMilliseconds()));
  Run(myCountdown, CountDown(Const::SMS_SEND_INTERVALE));
}

// ---- requests

static void SendSMS(const Route& route, const Text& phoneNo, const Callback<void(int32_t)>& callback) {
  auto req = New<StringArrayRequest>();
  req->List = {VersionManager::Version, phoneNo};
  auto failed = [=](const Ref<StringResponse>& rep, int32_t errCode) {
    bool hasReason = errCode == ErrCode::SMS_SEND_FAILED && rep;  // as a text in the reply
    MessageDialog::Popup(hasReason ? LanguageManager::TextOrItself(rep->Val) : LanguageManager::GetErrText(errCode));
    callback(errCode);
  };
  route(ReqType::SMS_SEND, req, failed, [=] { callback(0); });
}

void OperAAASMSSend::DoOperation(const Text& phoneNo, Callback<void(int32_t errCode)> callback) {
  LogUtils::Debug("OperAAASMSSend:{}", phoneNo);
  SendSMS(GameNetUtils::AAARPC, phoneNo, callback);
}
void OperPlayerSMSSend::DoOperation(const Text& phoneNo, Callback<void(int32_t errCode)> callback) {
  LogUtils::Debug("OperPlayerSMSSend:{}", phoneNo);
  SendSMS(GameNetUtils::PlayerRPC, phoneNo, callback);
}

void OperPhoneRegister::DoOperation(const Text& phoneNo, const Text& password, const Text& code,
                                    ReplyCallback callback) {
  LogUtils::Debug("OperPhoneRegister:{}", phoneNo);
  auto req = New<AAAPhoneRegisterRequest>();
  req->PhoneNo = phoneNo;
  req->Password = EnctryptUtil::Md5(password);
  req->Code = code;
  req->Version = VersionManager::Version;
  req->DeviceData = OperLogin::MakeDeviceData();
  GameNetUtils::AAARPC(ReqType::AAA_PHONE_REGISTER, req, callback);
}

void OperPhoneReset::DoOperation(const Text& phoneNo, const Text& password, const Text& code, ReplyCallback callback) {
  LogUtils::Debug("OperPhoneReset:{}", phoneNo);
  auto req = New<AAAPhoneResetRequest>();
  req->PhoneNo = phoneNo;
  req->Password = EnctryptUtil::Md5(password);
  req->Code = code;
  GameNetUtils::AAARPC(ReqType::AAA_PHONE_RESET, req, callback);
}
