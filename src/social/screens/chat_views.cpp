#include "social/screens/chat_views.h"

#include "account/me.h"
#include "account/screens/player_icon.h"
#include "core/to_number.h"
#include "device/device_manager.h"
#include "engine/web.h"
#include "progression/function_limits.h"
#include "progression/screens/rank_setter.h"
#include "protocol/player_text.h"
#include "social/screens/chat_room.h"
#include "social/screens/player_row.h"
#include "sprays/screens/share_panels.h"
#include "teams/screens/invitations.h"
#include "teams/team_requests.h"
#include "ui/dialogs/prompts.h"
#include "ui/lists/free_size_scroll_rect.h"
#include "ui/parts.h"
#include "ui/windows/window_name.h"

using Channels = ChatChannelManager;

// Whether the player has written the line, or the server tells of him in his team's chat. Such news have no PlayerId,
// but the name of the player of whom they tell.
static bool IsOwn(const ChatMessageInfo& line) {
  bool isTeamNews = line.PlayerId == 0 && Channels::GetChannelTypeByChannelId(line.ChannelId) == ChatChannelType::Team;
  return line.PlayerId == Me().Id || (isTeamNews && line.Name == PlayerText::CleanName(Me().Name));
}

// What a tap on the line does. Nothing if its channel doesn't allow that: the line is then shown as it was written.
static std::optional<ChatCommand> CommandOf(const ChatMessageInfo& line) {
  auto command = ChatCommandFactory::CreateCommand(line.Content);
  if (ChatCommandFactory::SupportType(command.myOperation, Channels::GetChannelTypeByChannelId(line.ChannelId)))
    return command;
  return std::nullopt;
}

// ---- a line

class ChatMessageUnit : public Component {
 public:
  Weak<Label> myContentText;
  Weak<Button> myBubble;
  void Fill(const ChatMessageInfo& info);
  void Resize() { mySizeWrap->ResizeTree(); }
  COMPONENT(ChatMessageUnit, Component, myNameText, myContentText, mySelfColor, myOthersColor, myDefaultCommandColor,
            mySizeWrap, myAddColon, Optional, myBubble, mySexIcon, myIcon, myRank)

 private:
  Weak<Label> myNameText;
  Weak<Picture> mySexIcon;
  Color mySelfColor, myOthersColor;  // of the name
  Color myDefaultCommandColor;       // in spite of its name, of each text that is no command
  Weak<PlayerIcon> myIcon;
  Weak<RankSetter> myRank;
  Weak<FreeSizeBase> mySizeWrap;
  bool myAddColon = false;
};

// Stands beside a ChatMessageUnit, and does what a tap on its line asks for. There is a subclass for each operation.
class ChatUnitExt : public Component {
 public:
  virtual ChatOperation Operation() const { return ChatOperation::None; }
  void Init(const ChatCommand& command);
  COMPONENT(ChatUnitExt, Component, myColor)

 protected:
  virtual Text Content() const { return myCommand.myContent; }
  virtual void ChatMessageClickHandler() {}
  ChatCommand myCommand;
  Color myColor{1, 0.88f, 0.35f, 1};
};

class ChatUnitTeam : public ChatUnitExt {
 public:
  COMPONENT(ChatUnitTeam, ChatUnitExt)

 private:
  ChatOperation Operation() const override { return ChatOperation::EnterRoom; }
  void ChatMessageClickHandler() override;
};

class ChatUnitLink : public ChatUnitExt {
 public:
  COMPONENT(ChatUnitLink, ChatUnitExt)

 private:
  ChatOperation Operation() const override { return ChatOperation::Hyperlink; }
  void ChatMessageClickHandler() override;
};

class ChatUnitShare : public ChatUnitExt {
 public:
  COMPONENT(ChatUnitShare, ChatUnitExt)

 private:
  ChatOperation Operation() const override { return ChatOperation::Share; }
  Text Content() const override;
  void ChatMessageClickHandler() override;
};

// Has two layouts: one for the player's own lines, and one for those of others.
class ChatMessageUnitWrap : public Component {
 public:
  void Fill(const ChatMessageInfo& info);
  static void EnableClickExt(ChatMessageUnit& unit, const ChatMessageInfo& info);
  COMPONENT(ChatMessageUnitWrap, Component, myUnits, myWrap)

 private:
  List<Weak<ChatMessageUnit>> myUnits;
  Weak<FreeSizeWrap> myWrap;
};

void ChatMessageUnit::Fill(const ChatMessageInfo& info) {
  Parts::Show(mySexIcon, info.PlayerId != 0);  // the system has none
  if (mySexIcon) mySexIcon->sprite = PlayerRow::GenderSprite(info.Gender == GenderType::Male);
  myNameText->text = myAddColon ? Text(info.Name + "：") : info.Name;
  myNameText->color = IsOwn(info) ? mySelfColor : myOthersColor;
  myContentText->text = info.Content;
  myContentText->color = myDefaultCommandColor;
  Parts::Show(myRank, info.Rank != 0);
  if (myRank && info.Rank != 0) myRank->SetRank(info.Rank, Me().Season);  // The ranks in lines are of this season.
  if (myIcon) myIcon->Fill(info.PlayerId, info.Icon);
}

void ChatMessageUnitWrap::Fill(const ChatMessageInfo& info) {
  auto& unit = *myUnits[IsOwn(info) ? 0 : 1];
  for (auto& layout : myUnits) layout->node->SetActive(layout == &unit);
  unit.Fill(info);
  EnableClickExt(unit, info);
  // `myWrap` becomes as large as the layout that is shown. Resize comes last, as it measures the final text.
  myWrap->SetChild(unit.node);
  unit.Resize();
}

// A line may ask for something when it is tapped, such as to join a team. The part for that then fills the line anew.
void ChatMessageUnitWrap::EnableClickExt(ChatMessageUnit& unit, const ChatMessageInfo& info) {
  auto command = CommandOf(info);
  unit.myBubble->OnClick.Clear();
  unit.myBubble->SetEnabled(bool(command));  // Other lines don't look pressed, and don't click.
  if (!command) return;
  for (auto* action : unit.node->GetAll<ChatUnitExt>())
    if (action->Operation() == command->myOperation) action->Init(*command);
}

void ChatUnitExt::Init(const ChatCommand& command) {
  myCommand = command;
  auto& unit = *node->Get<ChatMessageUnit>();
  unit.myContentText->text = Content();
  unit.myContentText->color = myColor;
  unit.myBubble->OnClick.Add(this, &ChatUnitExt::ChatMessageClickHandler);
}

void ChatUnitTeam::ChatMessageClickHandler() {
  auto& params = myCommand.myParams;
  if (params.empty()) return;
  if (FunctionLimitManager::IsTeamLimit(MeManager::MainPlayer().get())) return Prompts::Toast("msg_team_limit");
  // The line names the team, and may name the side on which to join. If that can't be read, it is the first side.
  constexpr int32_t kFirstFaction = 0;
  int32_t faction = params.HasIndex(1) ? ToNumber<int32_t>(params[1]).value_or(kFirstFaction) : kAnyFaction;
  auto teamId = ToNumber<int32_t>(params[0]);
  if (!teamId) return;
  ConfirmTeamChange(*teamId, /*inviterId=*/0, [=] {
    OperPlayerTeamJoin::DoOperation(*teamId, faction, /*condition=*/nullptr, [] { ShowJoinedTeam(); });
  });
}

void ChatUnitLink::ChatMessageClickHandler() {
  if (!myCommand.myParams.empty()) OpenInBrowser(myCommand.myParams[0]);
}

Text ChatUnitShare::Content() const {
  bool invites = DeviceManager::Instance().WXAppInstalled() && myCommand.myParams.HasIndex(1);
  return myCommand.myContent + (invites ? myCommand.myParams[1] : "");
}

void ChatUnitShare::ChatMessageClickHandler() {
  if (DeviceManager::Instance().WXAppInstalled()) SharePanel::ShareGame();
}

// ---- lists

bool RefreshLimiter::TakeIfDue() {
  myRest -= FrameTime::delta;
  if (myRest > 0 || !myIsStale) return false;
  myIsStale = false;
  myRest = 0.1f;  // seconds
  return true;
}

void ChatList::Show(int count, Source source) {
  myChannel.DropCallbacks();
  mySource = std::move(source);
  myCount = count;
  myRefresh.RequestAtOnce();  // LateFrame then makes the rows.
  myScrollRect->Clear();
  myScrollRect->OnFillData = [this](Node& row, int index) {
    auto line = mySource(index);
    if (!line) return;  // It has gone since, and the list is soon filled anew.
    if (auto wrap = row.Get<ChatMessageUnitWrap>()) return wrap->Fill(*line);
    auto& unit = *row.Get<ChatMessageUnit>();
    unit.Fill(*line);
    unit.Resize();
  };
}

// `heading`: lines of the window's own, which stand above those of the channel.
void ChatList::ShowChannel(uint32_t channel, const ChatLines& heading) {
  auto& chat = *ChatManager::Instance();
  auto count = [&chat, channel, more = heading.Count()] { return more + chat.GetMessages(channel).Count(); };
  Show(count(), [&chat, channel, heading](int index) -> Ref<ChatMessageInfo> {
    auto& lines = chat.GetMessages(channel);
    if (heading.HasIndex(index)) return heading[index];
    return lines.HasIndex(index - heading.Count()) ? lines[index - heading.Count()] : nullptr;
  });
  chat.OnMessageUpdate.Add(myChannel.NewOwner(), [=, this](uint32_t changed, const ChatLines& added) {
    if (changed == channel) AddLines(added.Count(), count());
  });
  chat.OnMessageClear.Add(myChannel.CurrentOwner(), [=, this](uint32_t cleared) {
    if (cleared == channel) {
      myCount = count();
      myRefresh.RequestAtOnce();
    }
  });
}

// If the reader has gone back to older lines, they stay where they are. Else the list is filled anew, which shows the
// newest lines.
void ChatList::AddLines(int added, int count) {
  auto& list = *myScrollRect;
  int kept = std::clamp(count - added, 0, myCount);
  int gone = myCount - kept;
  myCount = count;
  bool showsNewest = list.IsLastVisible() && !list.IsDragging();
  bool hasRowsToKeep = kept > 0 && IsActive() && !myRefresh.IsRequested();
  if (showsNewest || !hasRowsToKeep) return myRefresh.Request();
  list.RemoveContentBegin(gone);
  list.AddContentEnd(count - kept);
}

void ChatList::LateFrame() {
  if (!myRefresh.TakeIfDue()) return;
  myScrollRect->Init(myCount);
  Parts::Show(myEmptyObj, mySource && myCount == 0);
}

void ChatMonitorPanel::Refresh() { ShowChannel(myChannel, myAdditionMsg); }
void ChatMonitorPanel::ClearAdditionMsg() {
  myAdditionMsg.clear();
  Refresh();
}
void ChatMonitorPanel::AddAdditionMsg(const Ref<ChatMessageInfo>& line) {
  myAdditionMsg.push_back(line);
  Refresh();
}

// The one channel of a type, as that of the system.
class ChatMonitorByTypePanel : public PlayerUIBase {
 public:
  void Refresh() { node->Get<ChatList>()->ShowChannel(Channels::GenerateChannelId(myChannel, 0)); }
  COMPONENT(ChatMonitorByTypePanel, PlayerUIBase, myChannel)

 private:
  void HandlePlayerUpdate() override { Refresh(); }
  ChatChannelType myChannel{};
};

class LobbyChatMessageUnit : public Component {
 public:
  void Init(const ChatMessageInfo& info);
  COMPONENT(LobbyChatMessageUnit, Component, mySelfNameColor, myOthersNameColor, myWorldMsgColor, myGuildMsgColor)

 private:
  Color mySelfNameColor, myOthersNameColor, myWorldMsgColor, myGuildMsgColor;
};

void LobbyChatMessageUnit::Init(const ChatMessageInfo& info) {
  auto command = CommandOf(info);
  node->Get<Label>()->text =
      UIUtils::ColorText(IsOwn(info) ? mySelfNameColor : myOthersNameColor, info.Name + "：") +
      UIUtils::ColorText(Channels::IsWorldChannel(info.ChannelId) ? myWorldMsgColor : myGuildMsgColor,
                         PlayerText::Escape(command ? command->myContent : info.Content));
}

// The last lines of the world and the guild.
class ChatMonitorLobby : public Component {
 public:
  void Enabled() override;
  void LateFrame() override;
  COMPONENT(ChatMonitorLobby, Component, myUnit)

 private:
  Weak<LobbyChatMessageUnit> myUnit;
  RefreshLimiter myRefresh;
};

void ChatMonitorLobby::Enabled() {
  myRefresh.RequestAtOnce();
  auto chat = ChatManager::Instance();
  if (!chat) return;
  auto changed = [this](auto&&...) { myRefresh.Request(); };
  // This runs whenever the lobby's screen is shown. Add replaces the listeners of the last time.
  chat->OnMessageUpdate.Add(this, changed);
  chat->OnMessageClear.Add(this, changed);
  chat->OnWorldChannelUpdate.Add(this, changed);
}

// Shows the newest lines of both channels together, in the order of their times.
void ChatMonitorLobby::LateFrame() {
  static constexpr int kShown = 3;
  auto chat = ChatManager::Instance();
  if (!myRefresh.TakeIfDue() || !chat || !MeManager::MainPlayer()) return;
  auto firstOfNewest = [](const ChatLines& lines) { return lines.end() - std::min(lines.Count(), kShown); };
  ChatLines shown;
  // A player without a guild has the GuildId 0, whose channel has no lines.
  for (uint32_t channel : {chat->WorldChannel(), Channels::GetGuildChannel(Me().GuildId)})
    shown.insert(shown.end(), firstOfNewest(chat->GetMessages(channel)), chat->GetMessages(channel).end());
  std::stable_sort(shown.begin(), shown.end(), [](auto& a, auto& b) { return a->Time < b->Time; });
  shown.erase(shown.begin(), firstOfNewest(shown));
  UIUtils::FillList(*myUnit, shown, [](LobbyChatMessageUnit& unit, auto& line) { unit.Init(*line); });
}

// ---- buttons

void ChatSenderUI::Created() { mySendBtn->OnClick.Add(this, &ChatSenderUI::Send); }

void ChatSenderUI::Send() {
  Text line = myInputField->GetText();
  auto sent = [this, line] {
    // The player may have gone on writing while the line was on its way.
    if (myInputField->GetText() == line) myInputField->SetText("");
    OnSent();
  };
  myRequest.Run([&] { OperPlayerChatSendMessage::DoOperation(myChannel, line, {this, sent}); });
}

void DefaultChatBtn::Created() {
  myButton->OnClick.Add(this, [this] {
    auto& windows = *WindowManager::Instance();
    if (windows.IsWindowPopup(WindowName::CHAT_ROOM_PANEL))
      windows.Close(WindowName::CHAT_ROOM_PANEL);
    else
      Open();
    myAnimator->Play("click");
  });
  if (auto chat = ChatManager::Instance()) {
    chat->OnMessageUpdate.Add(this, [this](uint32_t channel, const ChatLines&) {
      if (IsActive() && Hears(channel)) myAnimator->Play("talk");
    });
  }
}

List<uint32_t> DefaultChatBtn::CommonChannels() {
  List<uint32_t> channels{ChatManager::Instance()->WorldChannel(), Channels::GMChannel};
  if (int32_t guildId = Me().GuildId; guildId > 0)
    channels.insert(channels.begin(), Channels::GetGuildChannel(guildId));
  return channels;
}

bool DefaultChatBtn::Hears(uint32_t channel) const {
  return Channels::IsWorldChannel(channel) || CommonChannels().contains(channel);
}
void DefaultChatBtn::Open() const { WindowManager::Open<ChatRoomPanel>()->Init(CommonChannels(), /*enableMail=*/true); }

void ChatBtn::Open() const {
  auto channels = CommonChannels();
  channels.insert(channels.begin(), myChannel);
  WindowManager::Open<ChatRoomPanel>()->Init(channels, /*enableMail=*/false, myChannel, /*defaultText=*/"");
}

class HideChatRoomBtn : public Component {
 public:
  void Created() override {
    node->Get<Button>()->OnClick.Add(this, [this] { myChatRoomPanel->SetActive(false); });
  }
  COMPONENT(HideChatRoomBtn, Component, myChatRoomPanel)

 private:
  Weak<Node> myChatRoomPanel;
};

REGISTER_COMPONENT(ChatList)
REGISTER_COMPONENT(ChatSenderUI)
REGISTER_COMPONENT(ChatMonitorPanel)
REGISTER_COMPONENT(DefaultChatBtn)
REGISTER_COMPONENT(ChatBtn)
REGISTER_COMPONENT(ChatMessageUnit)
REGISTER_COMPONENT(ChatUnitExt)
REGISTER_COMPONENT(ChatUnitTeam)
REGISTER_COMPONENT(ChatUnitLink)
REGISTER_COMPONENT(ChatUnitShare)
REGISTER_COMPONENT(ChatMessageUnitWrap)
REGISTER_COMPONENT(ChatMonitorByTypePanel)
REGISTER_COMPONENT(LobbyChatMessageUnit)
REGISTER_COMPONENT(ChatMonitorLobby)
REGISTER_COMPONENT(HideChatRoomBtn)
