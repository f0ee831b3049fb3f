#pragma once
// Logins by phone number: the window to log in, and the one that asks for a number, the code sent to it and a new
// password, by which accounts are made, regained and tied to a number.

#include "account/login_requests.h"
#include "engine/ui/buttons.h"
#include "engine/ui/input_field.h"
#include "net/connect_manager.h"
#include "ui/controls/single_request.h"

class PhoneLoginPanel : public Component {
 public:
  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  COMPONENT(PhoneLoginPanel, Component, myAccount, myPassword, myLoginBtn, myResetBtn, myRegisterBtn)

 private:
  using Request = void (*)(const Text& phoneNo, const Text& password, const Text& code, ReplyCallback callback);
  void LoginBtnClickHandler();
  void Login();
  void OpenVerifyPanel(std::string_view title, const Text& knownPhone, Request request, std::string_view doneText);
  Weak<InputField> myAccount, myPassword;
  Weak<Button> myLoginBtn, myResetBtn, myRegisterBtn;
  PrelinkOperation myLink;
};

class PhoneVerifyPanel : public Component {
 public:
  using ConfirmHandler = Callback<void(const Text& phone, const Text& password, const Text& code)>;
  // `title` is the key of the title. The code is sent by the player server if `isPlayerConnect`, else by the account
  // server. `confirmHandler` runs when the player has filled everything in and confirms.
  void Init(bool isPlayerConnect, std::string_view title, ConfirmHandler confirmHandler, const Text& phone);
  void OnClose();
  MESSAGES(OnClose)
  void Created() override;
  void Enabled() override;
  COMPONENT(PhoneVerifyPanel, Component, myTitle, myPhoneInput, myCodeInput, myPasswordInput, myPasswordInput2,
            myCountdownUI, myConfirmBtn, mySendBtn)

 private:
  void ConfirmBtnClickHandler();
  void SendBtnClickHandler();
  void SendSMSHandler(int32_t errCode);
  Routine CountDown(int64_t seconds);  // until another code may be asked for
  Weak<Label> myTitle, myCountdownUI;
  Weak<InputField> myPhoneInput, myCodeInput, myPasswordInput, myPasswordInput2;
  Weak<Button> myConfirmBtn, mySendBtn;
  ConfirmHandler myConfirmHandler;
  bool myIsPlayerConnect = false;
  PrelinkOperation myLink;
  RoutineSlot myCountdown;
  SingleRequest myConfirmRequest;
};

// These two have a code sent to a phone, by the account server or by the player server. An error is shown in a dialog
// and then handed to `callback`, which gets 0 on success.
struct OperAAASMSSend {
  static void DoOperation(const Text& phoneNo, Callback<void(int32_t errCode)> callback);
};
struct OperPlayerSMSSend {
  static void DoOperation(const Text& phoneNo, Callback<void(int32_t errCode)> callback);
};
// Makes an account for a phone number, or gives its account a new password. `code` is the one sent to that phone.
struct OperPhoneRegister {
  static void DoOperation(const Text& phoneNo, const Text& password, const Text& code, ReplyCallback callback);
};
struct OperPhoneReset {
  static void DoOperation(const Text& phoneNo, const Text& password, const Text& code, ReplyCallback callback);
};
