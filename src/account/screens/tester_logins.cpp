// The testers' means on the login screen to steer links and logins: the language, the accelerator, the protocol of the
// game link, a server's address, and a login as any player.

#include "account/nickname_manager.h"
#include "account/screens/login_panel.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "device/setting_manager.h"
#include "net/my_tav_network.h"
#include "net/network_acc.h"
#include "net/tav_network.h"
#include "startup/channel_manager.h"
#include "startup/local_text.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"

// Chooses the language of all texts.
class SelectLanguageMsg : public Component {
 public:
  void Started() override;
  COMPONENT(SelectLanguageMsg, Component, myDropdownUI)

 private:
  void DropdownUIChangedHandler(int index);
  Weak<DropDown> myDropdownUI;
  Map<Text, Text> myLanguageDict;  // the languages' codes by their names in the list
};

// For the staff: logs in as any player.
class TakeoverPanel : public Component {
 public:
  void Created() override;
  COMPONENT(TakeoverPanel, Component, myPlayerIdInput, myPasswordInput, myLoginBtn)

 private:
  void LoginBtnClickHandler();
  Weak<InputField> myPlayerIdInput, myPasswordInput;
  Weak<Button> myLoginBtn;
};

// Switches the accelerator of the game link on and off. On a node with a Button.
class SelectAccOpen : public Component {
 public:
  static Text GlobalMode2Name(bool globalopen) { return globalopen ? "." : "X"; }
  void Started() override;
  COMPONENT(SelectAccOpen, Component, myText)

 private:
  void UpdateUI();
  void OnChangeMode();
  Weak<Label> myText;
};

// Goes through the protocols of the game link. On a node with a Button.
class SelectCPModeMsg : public Component {
 public:
  static Text CPMode2Name(int32_t cp) {
    if (cp == 0) return "TCP";
    return cp == 1 ? "KCP" : "Hybrid";
  }
  void Started() override;
  COMPONENT(SelectCPModeMsg, Component, myText)

 private:
  void UpdateUI();
  void OnChangeCPMode();
  Weak<Label> myText;
};

// Shows a server's address, which can be edited after a tap. The edited one is only shown: nothing connects to it.
class IpEditorText : public Component {
 public:
  Text myIp() const { return myInputField->GetText(); }
  void Created() override;
  COMPONENT(IpEditorText, Component, myText, myInputField)

 private:
  void OnClick(Node&);
  void HandleValueChanged(const Text& value);
  Weak<Label> myText;
  Weak<InputField> myInputField;
};

REGISTER_COMPONENT(SelectLanguageMsg)
REGISTER_COMPONENT(TakeoverPanel)
REGISTER_COMPONENT(SelectAccOpen)
REGISTER_COMPONENT(SelectCPModeMsg)
REGISTER_COMPONENT(IpEditorText)

void SelectLanguageMsg::Started() {
  List<Text> names;
  int current = myDropdownUI->Value();
  for (auto& [code, settings] : LanguageManager::LanguageDict) {
    if (code == SettingManager::Language()) current = names.Count();
    Text name = settings.Get<Text>("desc");
    names.push_back(name);
    myLanguageDict[name] = code;
  }
  myDropdownUI->SetOptions(names);
  myDropdownUI->SetValue(current);
  myDropdownUI->OnValueChanged.Add(this, &SelectLanguageMsg::DropdownUIChangedHandler);
}

void SelectLanguageMsg::DropdownUIChangedHandler(int index) {
  SettingManager::SetLanguage(myLanguageDict.Get(myDropdownUI->Options()[index]));
  NicknameManager::Init();  // which puts random names together from words of that language
  LocalText::RewriteAll();
}

void TakeoverPanel::Created() { myLoginBtn->OnClick.Add(this, &TakeoverPanel::LoginBtnClickHandler); }

void TakeoverPanel::LoginBtnClickHandler() {
  auto playerId = ToNumber<int32_t>(StringUtil::Trim(myPlayerIdInput->GetText()));
  if (!playerId) return Prompts::Tell("账号不对");
  LoginPanel::TakeOver(*playerId, myPasswordInput->GetText());
}

void SelectAccOpen::Started() {
  node->Get<Button>()->OnClick.Add(this, &SelectAccOpen::OnChangeMode);
  UpdateUI();
}

void SelectAccOpen::UpdateUI() { myText->text = GlobalMode2Name(NetworkAcc::Instance()->GlobalOpen); }

void SelectAccOpen::OnChangeMode() {
  bool& isOpen = NetworkAcc::Instance()->GlobalOpen;
  isOpen = !isOpen;
  UpdateUI();
}

void SelectCPModeMsg::Started() {
  node->Get<Button>()->OnClick.Add(this, &SelectCPModeMsg::OnChangeCPMode);
  UpdateUI();
}

void SelectCPModeMsg::UpdateUI() { myText->text = CPMode2Name(MyTavNetwork::Instance()->GameNetwork->Config().dpMode); }

void SelectCPModeMsg::OnChangeCPMode() {
  auto& network = *MyTavNetwork::Instance()->GameNetwork;
  network.Config().dpMode = (network.Config().dpMode + 1) % 3;  // TCP, KCP, both
  // With both, KCP is tried first and what gets through is kept. That choice is forgotten here.
  network.ModeOverride = TavNetwork::TryKcp;
  UpdateUI();
}

void IpEditorText::Created() {
  UGUIEventListener::Get(*node).onClick.Add(this, &IpEditorText::OnClick);
  myInputField->OnEndEdit.Add(this, &IpEditorText::HandleValueChanged);
}

void IpEditorText::OnClick(Node&) {
  myInputField->node->SetActive(true);
  myInputField->SetText(ChannelManager::CurrentServer().ip);
  myInputField->StartEditing();
}

void IpEditorText::HandleValueChanged(const Text& value) {
  myText->text = value;
  myInputField->node->SetActive(false);
}
