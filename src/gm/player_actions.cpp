#include "gm/player_actions.h"

#include "account/me.h"
#include "gm/gm_requests.h"
#include "ui/controls/input_to_number.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"
#include "ui/windows/window_name.h"

// The reasons to choose from. Those that are ticked fill the field, whose text can also be typed.
class GMBlockReasonUI : public Component {
 public:
  Weak<InputField> myReasonInput;
  void Started() override {
    for (auto& toggle : myToggleList) toggle->OnValueChanged.Add(this, &GMBlockReasonUI::Rebuild);
  }
  COMPONENT(GMBlockReasonUI, Component, myReasonInput, myToggleList)

 private:
  void Rebuild(bool) {
    std::string reason;
    for (auto& toggle : myToggleList)
      if (toggle->IsOn()) reason.append(reason.empty() ? "" : ",\n").append(toggle->node->GetBelow<Label>()->text);
    myReasonInput->SetText(reason);
  }
  List<Weak<Toggle>> myToggleList;
};
REGISTER_COMPONENT(GMBlockReasonUI)

REGISTER_COMPONENT(GMUIRoot)
void GMUIRoot::Init() { Content->SetActive(Me().IsGM); }
Text GMUIRoot::Reason() const { return myReasonUI->myReasonInput->GetText(); }

// Bars a player from logging in, or GMBanGameBtn only from matches. By the time that the staff member confirms, the
// card may show another player. The ban still hits the one whom the question has named.
class GMBanBtn : public PlayerUIBase {
 public:
  using Operation = decltype(&OperPlayerGMBan::DoOperation);
  void Created() override { myBtn->OnClick.Add(this, &GMBanBtn::Ask); }
  COMPONENT(GMBanBtn, PlayerUIBase, myBtn, myRoot, myBanDay, myBan)

 private:
  virtual Operation BanOperation() const { return OperPlayerGMBan::DoOperation; }
  void Ask();
  Weak<Button> myBtn;
  Weak<GMUIRoot> myRoot;
  Weak<InputField> myBanDay;
  bool myBan = false;  // else it lifts the ban
};
REGISTER_COMPONENT(GMBanBtn)

void GMBanBtn::Ask() {
  auto days = myBan ? InputToNumber<float>(myBanDay->GetText()) : 0.f;  // 0 days lift a ban.
  if (!days || !std::isfinite(*days)) return Prompts::Tell("天数必须是数字");
  if (myBan && *days <= 0) return Prompts::Tell("天数必须是大于0");
  Text deed = LanguageManager::GetText(myBan ? "封禁" : "解封");
  int32_t id = myRoot->PlayerId;
  auto ban = [=, this] { BanOperation()(id, *days, myRoot->Reason(), [=] { Prompts::Tell("{0}成功", deed); }); };
  Prompts::Ask({this, ban}, "确认{1}账号进入游戏 [{0}] {2}天 吗？", id, deed, *days);
}

class GMBanGameBtn : public GMBanBtn {
 public:
  COMPONENT(GMBanGameBtn, GMBanBtn)

 private:
  Operation BanOperation() const override { return OperPlayerGMBanGame::DoOperation; }
};
REGISTER_COMPONENT(GMBanGameBtn)

class GMBlockChatBtn : public PlayerUIBase {
 public:
  void Created() override { myBtn->OnClick.Add(this, &GMBlockChatBtn::Ask); }
  COMPONENT(GMBlockChatBtn, PlayerUIBase, myBtn, myBlockSeconds, myRoot)

 private:
  void Ask();
  Weak<Button> myBtn;
  int32_t myBlockSeconds = 0;
  Weak<GMUIRoot> myRoot;
};
REGISTER_COMPONENT(GMBlockChatBtn)

void GMBlockChatBtn::Ask() {
  Text time = myBlockSeconds < 3600 ? LanguageManager::GetText("{0}分钟", myBlockSeconds / 60)
                                    : LanguageManager::GetText("{0}小时", myBlockSeconds / 3600);
  int32_t id = myRoot->PlayerId;
  auto block = [=, this] {
    OperPlayerGMBlockChat::DoOperation(id, myBlockSeconds, myRoot->Reason(), [] { Prompts::Tell("禁言成功"); });
  };
  Prompts::Ask({this, block}, "确认禁言账号 [{0}] {1}吗？", id, time);
}

// Opens the staff's window of tools. Without `myButton`, a click anywhere on its node does so.
class GMBtn : public Component {
 public:
  void Created() override {
    if (myButton) return myButton->OnClick.Add(this, &GMBtn::Click);
    UGUIEventListener::Get(*node).onClick.Add(this, [this](Node&) { Click(); });
  }
  COMPONENT(GMBtn, Component, myButton)

 private:
  void Click() {
    if (Me().IsGM) WindowManager::Instance()->Popup(WindowName::GM_PANEL);
  }
  Weak<Button> myButton;
};
REGISTER_COMPONENT(GMBtn)
