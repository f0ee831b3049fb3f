// What shows that a link is being made, and the testers' means to steer links and logins.

#include "account/nickname_manager.h"
#include "account/screens/login_panel.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "model/game.h"
#include "net/connect_manager.h"
#include "net/my_tav_network.h"
#include "net/network_acc.h"
#include "net/tav_network.h"
#include "settings/setting_manager.h"
#include "spectating/game_playback_manager.h"
#include "startup/channel_manager.h"
#include "startup/local_text.h"
#include "ui/controls/ugui_event_listener.h"
#include "ui/dialogs/prompts.h"

// Stays while a login is under way.
class ConnectPanel : public Component {
 public:
  void OnOpen();
  MESSAGES(OnOpen)
  void Created() override;
  COMPONENT(ConnectPanel, Component)

 private:
  void HandleOnLoginSuccess();
};

class ReconnectPanel : public Component {
 public:
  void Created() override;
  COMPONENT(ReconnectPanel, Component)

 private:
  void TryClose();
};

// Opens the panel above when a link that its scene needs is lost. In a match the first seconds of silence are enough:
// the player would run about alone, and be put back later.
class ReconnectPanelHandler : public Component {
 public:
  void Started() override;
  void EachFrame() override;
  COMPONENT(ReconnectPanelHandler, Component, myHandlePlayerReconnect, myHandleGameReconnect)

 private:
  void TryPopupReconnectPanel();
  void WatchPlayerLinkAfterMatch();
  bool myHandlePlayerReconnect = false, myHandleGameReconnect = false;
  bool myIsSilent = false;
  int myQuietFrames = 0;
  bool myHasToldPlayerLink = false;
};

class SelectLanguageMsg : public Component {
 public:
  void Started() override;
  COMPONENT(SelectLanguageMsg, Component, myDropdownUI)

 private:
  void DropdownUIChangedHandler(int index);
  Weak<DropDown> myDropdownUI;
  Map<Text, Text> myLanguageDict;  // codes by their shown names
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

// ---- switches, each on a node with a Button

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

class SelectCPModeMsg : public Component {
 public:
  static Text CPMode2Name(int32_t cp) { return cp == 0 ? "TCP" : cp == 1 ? "KCP" : "Hybrid"; }
  void Started() override;
  COMPONENT(SelectCPModeMsg, Component, myText)

 private:
  void UpdateUI();
  void OnChangeCPMode();
  Weak<Label> myText;
};

// An address that a tap lets one write over. Nothing connects to it.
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

REGISTER_COMPONENT(ConnectPanel)
REGISTER_COMPONENT(ReconnectPanel)
REGISTER_COMPONENT(ReconnectPanelHandler)
REGISTER_COMPONENT(SelectLanguageMsg)
REGISTER_COMPONENT(TakeoverPanel)
REGISTER_COMPONENT(SelectAccOpen)
REGISTER_COMPONENT(SelectCPModeMsg)
REGISTER_COMPONENT(IpEditorText)

void ConnectPanel::Created() {
  auto& links = *ConnectManager::Instance();
  links.OnConnectPlayerSuccess.Add(this, &ConnectPanel::HandleOnLoginSuccess);
  links.OnAnyLoginFailed.Add(this, [this](int32_t, const Ref<ResponseData>&) { HandleOnLoginSuccess(); });
}

void ConnectPanel::OnOpen() {
  using enum ConnectStatus;
  auto status = ConnectManager::Instance()->Status;
  if (status == NoneLink || status == AAALinked || status == Success) HandleOnLoginSuccess();
}

void ConnectPanel::HandleOnLoginSuccess() { WindowManager::Instance()->Close(WindowName::CONNECT_PANEL); }

void ReconnectPanel::Created() {
  auto& links = *ConnectManager::Instance();
  for (auto* linked : {&links.OnConnectPlayerSuccess, &links.OnReConnectPlayerSuccess, &links.OnConnectGameSuccess,
                       &links.OnReConnectGameSuccess})
    linked->Add(this, &ReconnectPanel::TryClose);
  links.OnAnyConnectGameFailed.Add(this, [this](int32_t) { TryClose(); });  // there is nothing more to wait for
}

void ReconnectPanel::TryClose() {
  auto& links = *ConnectManager::Instance();
  if (links.GameStatus == GameConnectStatus::Success ||
      (links.Status == ConnectStatus::Success && links.GameStatus == GameConnectStatus::NoneLink))
    WindowManager::Instance()->Close(WindowName::RECONNECT_PANEL);
}

void ReconnectPanelHandler::Started() {
  auto& links = *ConnectManager::Instance();
  if (myHandlePlayerReconnect) {
    if (links.Status != ConnectStatus::Success && MeManager::MainPlayer()) TryPopupReconnectPanel();
    links.OnPlayerLinkError.Add(this, &ReconnectPanelHandler::TryPopupReconnectPanel);
  }
  if (myHandleGameReconnect && !GamePlaybackManager::Instance()->IsGamePlayback) {  // a replay has no link
    if (links.GameStatus != GameConnectStatus::Success && MeManager::MainGame()) TryPopupReconnectPanel();
    links.OnGameLinkError.Add(this, &ReconnectPanelHandler::TryPopupReconnectPanel);
  }
}

// While a match runs, its own link alone matters. After its end the player waits for the lobby, which needs the other.
void ReconnectPanelHandler::WatchPlayerLinkAfterMatch() {
  auto& game = MeManager::MainGame();
  bool isLost = ConnectManager::Instance()->Status != ConnectStatus::Success && MeManager::MainPlayer();
  bool needsLink = myHandleGameReconnect && game && game->End && !GamePlaybackManager::Instance()->IsGamePlayback;
  if (needsLink && isLost && !myHasToldPlayerLink) TryPopupReconnectPanel();
  myHasToldPlayerLink = needsLink && isLost;
}

void ReconnectPanelHandler::EachFrame() {
  WatchPlayerLinkAfterMatch();
  constexpr double kPatience = 4;
  if (!myHandleGameReconnect || ConnectManager::Instance()->GameStatus != GameConnectStatus::Success) return;
  auto& game = MeManager::MainGame();
  bool quiet = game && !game->End && MyTavNetwork::Instance()->GameNetwork->SecondsSinceLastMessage() > kPatience;
  myQuietFrames = quiet ? myQuietFrames + 1 : 0;
  bool silent = myQuietFrames > 2;  // after a long frame there may be much to read yet
  if (std::exchange(myIsSilent, silent) == silent) return;
  silent ? TryPopupReconnectPanel() : WindowManager::Instance()->Close(WindowName::RECONNECT_PANEL);
}

void ReconnectPanelHandler::TryPopupReconnectPanel() {
  if (!LoginPanel::Instance()) WindowManager::Open<ReconnectPanel>();
}

void SelectLanguageMsg::Started() {
  List<Text> names;
  int current = myDropdownUI->Value();
  for (auto& [code, settings] : LanguageManager::LanguageDict) {
    if (code == SettingManager::Language()) current = names.Count();
    myLanguageDict[names.emplace_back(settings.Get<Text>("desc"))] = code;
  }
  myDropdownUI->SetOptions(names);
  myDropdownUI->SetValue(current);
  myDropdownUI->OnValueChanged.Add(this, &SelectLanguageMsg::DropdownUIChangedHandler);
}

void SelectLanguageMsg::DropdownUIChangedHandler(int index) {
  SettingManager::SetLanguage(myLanguageDict.Get(myDropdownUI->Options()[index]));
  NicknameManager::Init();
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
  NetworkAcc::Instance()->GlobalOpen ^= true;
  UpdateUI();
}

void SelectCPModeMsg::Started() {
  node->Get<Button>()->OnClick.Add(this, &SelectCPModeMsg::OnChangeCPMode);
  UpdateUI();
}

void SelectCPModeMsg::UpdateUI() { myText->text = CPMode2Name(MyTavNetwork::Instance()->GameNetwork->Config().dpMode); }

void SelectCPModeMsg::OnChangeCPMode() {
  auto& network = *MyTavNetwork::Instance()->GameNetwork;
  network.Config().dpMode = (network.Config().dpMode + 1) % 3;
  network.ModeOverride = -1;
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
