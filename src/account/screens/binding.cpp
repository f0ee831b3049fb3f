// The buttons that tie the player's account to another login: one of the publisher, Orvell, or one by a phone number or
// another app.

#include "account/saved_logins.h"
#include "account/screens/phone_login_panel.h"
#include "account/screens/player_detail_panel.h"
#include "account/sdk_utils.h"
#include "core/enctrypt_util.h"
#include "core/string_util.h"
#include "device/device_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_buttons.h"
#include "ui/windows/window_name.h"

class BindOrvellBtn : public WindowBtn {
 public:
  COMPONENT(BindOrvellBtn, WindowBtn)

 private:
  void Click() override;
};

class BindBtn : public WindowBtn {
 public:
  COMPONENT(BindBtn, WindowBtn)

 protected:
  void OnBound();
  // `read` makes the credentials of what the app answers; none when they are broken.
  void AskApp(std::string_view loginType, Ref<MySerializable> (*read)(const Text& data));
};

class BindPhoneBtn : public BindBtn {
 public:
  COMPONENT(BindPhoneBtn, BindBtn)

 private:
  void Click() override;
  void ConfirmHandler(const Text& phone, const Text& password, const Text& code);
};

class BindQQBtn : public BindBtn {
 public:
  COMPONENT(BindQQBtn, BindBtn)

 private:
  void Click() override;
};

class BindWeixinBtn : public BindBtn {
 public:
  COMPONENT(BindWeixinBtn, BindBtn)

 private:
  void Click() override;
};

// Beside the button that leads to BindConfirmPanel. Who plays on an account of the publisher gets it back by that
// already, so he doesn't see the button.
class HiddenWithPublishersAccount : public Component {
 public:
  void Created() override;
  COMPONENT(HiddenWithPublishersAccount, Component)
};

class BindConfirmPanel : public Component {
 public:
  void Enabled() override;
  COMPONENT(BindConfirmPanel, Component, myBindWxBtn, myBindQQBtn, myBindPhoneBtn)

 private:
  Weak<Node> myBindWxBtn, myBindQQBtn, myBindPhoneBtn;
};

REGISTER_COMPONENT(BindOrvellBtn)
REGISTER_COMPONENT(BindBtn)
REGISTER_COMPONENT(BindPhoneBtn)
REGISTER_COMPONENT(BindQQBtn)
REGISTER_COMPONENT(BindWeixinBtn)
REGISTER_COMPONENT(HiddenWithPublishersAccount)
REGISTER_COMPONENT(BindConfirmPanel)

void HiddenWithPublishersAccount::Created() {
  if (SDKUtils::HasPublishersAccount()) node->SetActive(false);
}

void BindOrvellBtn::Click() {
  Prompts::Ask([] { SDKUtils::Bind(); }, "BindConfirmMsg");  // Bind lets the player log in with the publisher.
}

void BindBtn::OnBound() {
  if (auto profile = node->GetAbove<PlayerDetailPanel>()) profile->RefreshButton();
  WindowManager::Instance()->Close(WindowName::BIND_CONFIRM_PANEL);
  Prompts::Tell("bind_success");
}

// Lets the player log in to the other app, and ties that login to his account.
void BindBtn::AskApp(std::string_view loginType, Ref<MySerializable> (*read)(const Text&)) {
  auto answered = [this, loginType, read](const Text& type, int32_t code, const Text& data) {
    LogUtils::Debug("bind {}, code:{}", loginType, code);
    // The player has cancelled it, or this answers a login to another app that he had begun before.
    if (code != DeviceErrorCode::NONE || type != loginType) return;
    // If the link breaks, the request is sent again. Else the player would have to log in to the other app once more.
    if (auto credentials = read(data))
      OperPlayerBind::DoOperation(type, credentials, {this, &BindBtn::OnBound}, /*retryOnce=*/true);
  };
  DeviceManager::Instance().Login(loginType, {this, answered});
}

void BindPhoneBtn::Click() {
  WindowManager::Open<PhoneVerifyPanel>()->Init(/*isPlayerConnect=*/true, "bind_phone",
                                                {this, &BindPhoneBtn::ConfirmHandler}, "");
}

void BindPhoneBtn::ConfirmHandler(const Text& phone, const Text& password, const Text& code) {
  auto data = New<PhoneBindData>();
  data->PhoneNo = phone;
  data->Password = EnctryptUtil::Md5(password);
  data->Code = code;
  auto bound = [this] {
    WindowManager::Instance()->Close(PhoneVerifyPanel::DescribedName);
    OnBound();
  };
  // If the link breaks, nothing is sent again: the window is still open, and the player can confirm once more.
  OperPlayerBind::DoOperation(Text(LoginType::PHONE), data, {this, bound}, /*retryOnce=*/false);
}

void BindQQBtn::Click() {
  AskApp(LoginType::QQ, [](const Text& answer) -> Ref<MySerializable> {
    auto parts = StringUtil::ExplodeString(answer, ":");  // open id, token
    if (parts.size() < 2) return nullptr;
    auto data = New<QQBindData>();
    data->OpenId = parts[0];
    data->Token = parts[1];
    return data;
  });
}

void BindWeixinBtn::Click() {
  AskApp(LoginType::WEIXIN, [](const Text& answer) -> Ref<MySerializable> {
    auto data = New<WeixinBindData>();
    data->Code = answer;
    return data;
  });
}

void BindConfirmPanel::Enabled() {
  myBindWxBtn->SetActive(DeviceManager::Instance().WXAppInstalled());
  myBindQQBtn->SetActive(DeviceManager::Instance().QQAppInstalled());
}
