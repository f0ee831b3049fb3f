#include "social/screens/chat_room.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "lobby/red_points.h"
#include "net/my_event_manager.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "social/private_chat.h"
#include "social/relation_requests.h"
#include "ui/controls/toggles.h"
#include "ui/parts.h"
#include "ui/widgets/countdown_ui.h"
#include "ui/windows/window_opening.h"

using Channels = ChatChannelManager;

// "Channel 3": the world has several channels, which players know by their numbers.
static Text LineName(uint32_t channel) { return LanguageManager::GetText("{0}线路", Channels::GetSourceId(channel)); }

// Tells which channel a tab is for.
class ChatChannelToken : public Component {
 public:
  ChatChannelType myType{};
  COMPONENT(ChatChannelToken, Component, myType)
};

class WorldChannelUnit : public Component {
 public:
  void Init(uint32_t channelId, int32_t count);
  COMPONENT(WorldChannelUnit, Component, mySelected, myColors, myName, myBtn, Optional, myBG)

 private:
  Weak<Node> mySelected;
  Weak<Picture> myBG;
  List<Color> myColors;  // quiet, busy, crowded
  Weak<Label> myName;
  Weak<Button> myBtn;
};

void WorldChannelUnit::Init(uint32_t channelId, int32_t count) {
  constexpr int32_t kBusy = 400;  // players
  constexpr int32_t kCrowded = 600;
  bool current = channelId == ChatManager::Instance()->WorldChannel();
  myName->text = LineName(channelId);
  myName->color = myColors[0];
  if (count >= kBusy) myName->color = myColors[1];
  if (count >= kCrowded) myName->color = myColors[2];
  if (myBG) myBG->color = myName->color;
  mySelected->SetActive(current);
  // It replaces the listener for the channel that this row showed before.
  myBtn->OnClick.Add(this, [=] {
    if (!current) OperPlayerChatSubscribe::DoOperation(channelId);
  });
}

// Chooses among the world channels.
class ChatChannelList : public Component {
 public:
  void Show();
  void Hide();
  void Refresh();
  void Created() override;
  COMPONENT(ChatChannelList, Component, myButton, myCurChannel, myList, myUnit)

 private:
  Weak<Button> myButton;
  Weak<Label> myCurChannel;
  Weak<Node> myList;
  Weak<WorldChannelUnit> myUnit;
  Map<uint32_t, int32_t> myPlayerCounts;  // by channel
};

void ChatChannelList::Created() {
  ChatManager::Instance()->OnWorldChannelUpdate.Add(this, [this](uint32_t, uint32_t) { Refresh(); });
  myButton->OnClick.Add(this, [this] {
    if (myList->IsActiveSelf()) return myList->SetActive(false);
    auto show = [this](auto& counts) {
      myPlayerCounts = counts;
      myList->SetActive(true);
      Refresh();
    };
    // If the window is closed before the reply comes, the list stays closed.
    OperPlayerChatGetWorldChannels::DoOperation({WindowOpening::UntilClosed(*this), show});
  });
}

void ChatChannelList::Show() {
  node->SetActive(true);
  Refresh();
}
void ChatChannelList::Hide() {
  myList->SetActive(false);
  node->SetActive(false);
}

void ChatChannelList::Refresh() {
  myCurChannel->text = LineName(ChatManager::Instance()->WorldChannel());
  UIUtils::FillList(*myUnit, myPlayerCounts, [](WorldChannelUnit& unit, auto& entry) {
    auto& [channel, playerCount] = entry;
    unit.Init(channel, playerCount);
  });
}

// ---- the room

void ChatRoomPanel::Created() {
  myToggleGroup->myToggleChangedEvent.Add(this, &ChatRoomPanel::ShowTab);
  mySendArea->OnSent.Add(this, &ChatRoomPanel::RefreshCooldownTime);
  ChatManager::Instance()->OnWorldChannelUpdate.Add(this, &ChatRoomPanel::WorldChannelChanged);
  MyEventManager::OnGuildUpdate.Add(this, &ChatRoomPanel::GuildChanged);
}

// The countdown until the next line is allowed has stood still while another window covered the room. If the room is
// only just opening, Init must choose the channel first, so this waits for the next frame.
void ChatRoomPanel::Enabled() {
  After(0, [this] { RefreshCooldownTime(); });
}

void ChatRoomPanel::Init(const List<uint32_t>& channelID, bool enableMail) {
  uint32_t channel = channelID.contains(myCurrentChannel) ? myCurrentChannel : ChatManager::Instance()->WorldChannel();
  Init(channelID, enableMail, channel, "", mySelectMail && enableMail);
}

void ChatRoomPanel::Init(const List<uint32_t>& channelID, bool enableMail, uint32_t selectChannelId,
                         const Text& defaultText, bool selectMail) {
  myChannel = channelID;
  myMailObj->SetActive(enableMail);
  Node* chosen = myMailObj.get();  // unless the tab of a channel is found below
  for (auto* token : myToggleGroup->node->GetAll<ChatChannelToken>(/*includeInactive=*/true)) {
    auto fits = [&](uint32_t channel) { return Channels::GetChannelTypeByChannelId(channel) == token->myType; };
    token->node->SetActive(std::ranges::any_of(myChannel, fits));
    if (!selectMail && fits(selectChannelId)) chosen = token->node;
  }
  if (chosen == myToggleGroup->CurrentSelect())
    ShowTab(chosen);
  else
    myToggleGroup->SetCurrentSelect(chosen);  // which calls ShowTab
  mySendArea->myInputField->SetText(defaultText);
}

void ChatRoomPanel::ShowTab(Node* tab) {
  auto token = tab->Get<ChatChannelToken>();
  mySelectMail = !token;  // Only the tab of the mail has no channel, and so no token.
  if (token && token->myType == ChatChannelType::World)
    myChannelList->Show();
  else
    myChannelList->Hide();
  if (!token) return;  // The tab of the mail shows its page by itself.
  // The news of the staff is read now. No tap can tell that, as the room opens on the tab that was shown last.
  if (auto badges = RedPointManager::Instance(); badges && token->myType == ChatChannelType::GM)
    badges->SetTrigger(RedPointTrigger::SystemMessage, /*value=*/false, /*save=*/true);
  mySendArea->myInputField->SetText("");
  for (uint32_t channel : myChannel)
    if (Channels::GetChannelTypeByChannelId(channel) == token->myType) return RefreshCurrent(channel);
}

void ChatRoomPanel::RefreshCurrent(uint32_t channelId) {
  mySendArea->myChannel = myCurrentChannel = channelId;
  myList->ShowChannel(channelId);
  RefreshCooldownTime();
}

// The player has gone to another world channel. In the room it takes the place of the one before.
void ChatRoomPanel::WorldChannelChanged(uint32_t, uint32_t now) {
  if (auto offered = std::ranges::find_if(myChannel, Channels::IsWorldChannel); offered != myChannel.end())
    *offered = now;
  if (Channels::IsWorldChannel(myCurrentChannel)) RefreshCurrent(now);
}

// When the player leaves his guild, or is put out of it, its tab goes. If that was the open one, the tab of the world
// opens. The tab of a guild that he has joined comes when the room is opened the next time.
void ChatRoomPanel::GuildChanged(const Ref<Guild>&) {
  auto isFormerGuild = [](uint32_t channel) {
    return Channels::GetChannelTypeByChannelId(channel) == ChatChannelType::Guild &&
           channel != Channels::GetGuildChannel(Me().GuildId);
  };
  auto former = std::ranges::remove_if(myChannel, isFormerGuild);
  if (former.empty()) return;
  myChannel.erase(former.begin(), former.end());
  bool isElsewhere = !isFormerGuild(myCurrentChannel);
  Text typed = isElsewhere ? mySendArea->myInputField->GetText() : Text();
  uint32_t next = isElsewhere ? myCurrentChannel : ChatManager::Instance()->WorldChannel();
  Init(myChannel, myMailObj->IsActiveSelf(), next, typed, mySelectMail);
}

void ChatRoomPanel::RefreshCooldownTime() {
  StopRoutines();  // The countdown that was shown until now must not hide the new one at its end.
  Parts::Show(mySendArea, Channels::CanSend(myCurrentChannel));
  int32_t left = ChatManager::Instance()->CooldownLeftTime(myCurrentChannel);
  Parts::Show(mySendCountdownUI, left >= 1);
  if (!mySendCountdownUI->IsActive()) return;
  mySendCountdownUI->StartCountdown(left);
  After(left, [this] { Parts::Show(mySendCountdownUI, false); });
}

// ---- between two

void PrivateChatContent::Created() {
  auto& chat = *ChatPrivateManager::Instance();
  chat.OnRecieve.Add(this, &PrivateChatContent::LineCame);
  chat.OnSend.Add(this, &PrivateChatContent::LineCame);
  // After a reconnect the lines that were loaded are gone.
  chat.OnInit.Add(this, [this] {
    if (IsActive()) ShowAgain();
  });
  mySendBtn->OnClick.Add(this, &PrivateChatContent::Send);
  myDetailBtn->OnClick.Add(this, [this] { PlayerIcon::OpenCard(myPlayerInfo->Id); });
}

// New lines may have come while another window covered the conversation. ShowAgain waits for the next frame: whoever
// opens the window calls Init right after this, which then makes it needless.
void PrivateChatContent::Enabled() {
  After(0, [this] { ShowAgain(); });
}

void PrivateChatContent::ShowAgain() {
  if (myPlayerInfo) Init(myPlayerInfo);
}

void PrivateChatContent::Init(const Ref<PlayerBriefInfo>& info) {
  StopRoutines();  // Enabled has planned to call ShowAgain, which isn't needed any more.
  bool isAnother = !myPlayerInfo || myPlayerInfo->Id != info->Id;
  if (isAnother) myInputField->SetText("");  // What stands there was meant for somebody else.
  myPlayerInfo = info;
  myTitle->text = PlayerText::CleanName(info->Name);
  myList->Show(/*count=*/0, /*source=*/{});
  // An answer about the conversation that was shown before is dropped.
  ChatPrivateManager::Instance()->GetMesssageLog(info->Id, {myShown.NewOwner(), [this] { ShowLog(); }});
}

// Shows the conversation. The list asks for a line when that comes into view, and wants it in the form of a channel's
// line.
void PrivateChatContent::ShowLog() {
  auto& chat = *ChatPrivateManager::Instance();
  chat.ReadMsg(myPlayerInfo->Id);
  myList->Show(chat.GetMessage(myPlayerInfo->Id).Count(),
               [&chat, partner = myPlayerInfo](int index) -> Ref<ChatMessageInfo> {
                 auto& log = chat.GetMessage(partner->Id);
                 if (!log.HasIndex(index)) return nullptr;
                 auto& me = Me();
                 auto line = New<ChatMessageInfo>();
                 line->PlayerId = log[index]->From;
                 line->Content = log[index]->Content;
                 bool own = line->PlayerId == me.Id;
                 line->Name = PlayerText::CleanName(own ? me.Name : partner->Name);
                 line->Icon = own ? me.Icon : partner->Icon;
                 auto partnersGender = partner->Male ? GenderType::Male : GenderType::Female;
                 line->Gender = own ? me.Gender : partnersGender;
                 return line;
               });
}

void PrivateChatContent::LineCame(const Ref<PlayerChatPrivateChatInfo>& line) {
  if (!IsActive() || !myPlayerInfo || (line->From != myPlayerInfo->Id && line->Sender != myPlayerInfo->Id)) return;
  auto& chat = *ChatPrivateManager::Instance();
  chat.ReadMsg(line->From);  // The player sees the line already. If he has written it himself, this does nothing.
  myList->AddLines(1, chat.GetMessage(myPlayerInfo->Id).Count());
}

void PrivateChatContent::Send() {
  if (myInputField->GetText().empty()) return ShowError(ErrCode::PLAYER_MESSAGE_NULL);
  Text line = myInputField->GetText();
  auto sent = [this, line] {
    // The player may have gone on writing while the line was on its way.
    if (myInputField->GetText() == line) myInputField->SetText("");
  };
  myRequest.Run([&] { ChatPrivateManager::Instance()->SendMsg(myPlayerInfo->Id, line, {this, sent}); });
}

// Whether fans are kept from writing. A mask takes the tap, so that the toggle shows only what the server has granted.
class ChatPrivateSettingUI : public Component {
 public:
  void Enabled() override;
  COMPONENT(ChatPrivateSettingUI, Component, myToggle, myMask)

 private:
  Weak<Toggle> myToggle;
  Weak<Button> myMask;
};

void ChatPrivateSettingUI::Enabled() {
  myToggle->SetOn(Me().BlockFansChat);
  // This also runs after each change. Add replaces the listener of the last time.
  myMask->OnClick.Add(this, [this] {
    OperPlayerBlockFansChat::DoOperation(!myToggle->IsOn(), {this, &ChatPrivateSettingUI::Enabled},
                                         [](int32_t errCode) { MessageDialog::Popup(Format("Error:{0}", errCode)); });
  });
}

REGISTER_COMPONENT(ChatRoomPanel)
REGISTER_COMPONENT(PrivateChatContent)
REGISTER_COMPONENT(ChatChannelToken)
REGISTER_COMPONENT(WorldChannelUnit)
REGISTER_COMPONENT(ChatChannelList)
REGISTER_COMPONENT(ChatPrivateSettingUI)
