// The way into the tools of the staff's own link: its login and its menu.

#include "device/credential_store.h"
#include "gm/gm_link.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

static void EndLink() {
  if (auto link = MyGMTavNetwork::Instance()) link->node->Destroy();
}

class GMLoginPanel : public Component {
 public:
  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  void Created() override;
  COMPONENT(GMLoginPanel, Component, myLoginBtn, myAccountText, myPwdText)

 private:
  static constexpr const char *kAccountKey = "lastGMAccount", *kPasswordKey = "lastGMPwd";
  void Login();
  void EndAttempt();
  void Authenticate();
  void TakeAnswer(const Ref<BoolResponse>& rep, int32_t errCode);
  Weak<Button> myLoginBtn;
  Weak<InputField> myAccountText, myPwdText;
  CallbackOwner myAttempt;
};
REGISTER_COMPONENT(GMLoginPanel)

void GMLoginPanel::Created() {
  myLoginBtn->OnClick.Add(this, &GMLoginPanel::Login);
  myAccountText->SetText(KeyValueStore::GetText(kAccountKey));
  myPwdText->SetText(CredentialStore::Get(kPasswordKey));
}

void GMLoginPanel::OnOpen() {
  if (!MyGMTavNetwork::Instance()) (new Node("GMNetwork"))->Add<MyGMTavNetwork>()->Setup();
}

void GMLoginPanel::OnClose() {
  myAttempt.DropCallbacks();
  // After a login the menu goes on with the link.
  if (!WindowManager::Instance()->IsWindowPopup(WindowName::GM_MEMU_PANEL)) EndLink();
}

void GMLoginPanel::Login() {
  auto link = MyGMTavNetwork::Instance();
  myAttempt.DropCallbacks();  // An earlier attempt may still be on its way.
  link->Disconnect();         // This raises no OnConnectError.
  link->OnConnected.Add(this, &GMLoginPanel::Authenticate);
  link->OnConnectError.Add(this, [this] {
    EndAttempt();
    Prompts::Tell("连接失败");
  });
  link->Connect(NetHooks::ServerIp(), NetHooks::ServerPort());
}

// The link stands, or couldn't be made. What happens to it later is no matter of this window.
void GMLoginPanel::EndAttempt() {
  MyGMTavNetwork::Instance()->OnConnected.RemoveAll(this);
  MyGMTavNetwork::Instance()->OnConnectError.RemoveAll(this);
}

void GMLoginPanel::Authenticate() {
  EndAttempt();
  MyGMTavNetwork::GMName = myAccountText->GetText();
  MyGMTavNetwork::GMPassword = AuthenticateUtils::Digest(myPwdText->GetText());
  // An answer to an earlier attempt is dropped.
  GMTool::OperAuth::DoOperation(
      {myAttempt.NewOwner(), [this](auto& rep, int32_t errCode) { TakeAnswer(rep, errCode); }});
}

void GMLoginPanel::TakeAnswer(const Ref<BoolResponse>& rep, int32_t errCode) {
  if (errCode != 0) return Prompts::Tell("登录失败:{0}", errCode);
  if (!rep->Val) return Prompts::Tell("密码错误");
  KeyValueStore::SetText(kAccountKey, MyGMTavNetwork::GMName);
  KeyValueStore::Save();
  CredentialStore::SetIfProtected(kPasswordKey, myPwdText->GetText());  // or else it has to be typed the next time
  WindowManager::Instance()->Popup(WindowName::GM_MEMU_PANEL);
  Prompts::CloseWindowOf(*this);
}

class GMMenuPanel : public Component {
 public:
  void OnOpen();
  void OnClose();
  MESSAGES(OnOpen, OnClose)
  COMPONENT(GMMenuPanel, Component)
};
REGISTER_COMPONENT(GMMenuPanel)

// The link isn't made again by itself.
void GMMenuPanel::OnOpen() {
  if (auto link = MyGMTavNetwork::Instance()) link->OnConnectError.Add(this, [] { Prompts::Tell("staff_link_lost"); });
}

void GMMenuPanel::OnClose() {
  if (auto link = MyGMTavNetwork::Instance()) link->OnConnectError.RemoveAll(this);
  EndLink();
}

class Menu : public Component {
 public:
  void Started() override {
    myReviewBtn->OnClick.Add(this, [] { WindowManager::Instance()->Popup("ImageReviewPanel"); });
    mySprayWallBtn->OnClick.Add(this, [] { WindowManager::Instance()->Popup("TopSprayPanel"); });
  }
  COMPONENT(Menu, Component, mySprayWallBtn, myReviewBtn)

 private:
  Weak<Button> mySprayWallBtn, myReviewBtn;
};
REGISTER_COMPONENT(Menu)
