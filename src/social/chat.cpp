#include "social/chat.h"

#include "account/me.h"
#include "account/screens/player_detail_panel.h"
#include "account/sdk_utils.h"
#include "core/config_steps.h"
#include "core/string_util.h"
#include "core/to_number.h"
#include "core/value_in.h"
#include "net/push.h"
#include "protocol/err_code.h"
#include "protocol/player_text.h"
#include "protocol/req_type.h"
#include "protocol/text_utils.h"
#include "startup/client_config_manager.h"
#include "ui/dialogs/prompts.h"
#include "ui/err_utils.h"

using Channels = ChatChannelManager;

REGISTER_COMPONENT(ChatManager)
CONFIG_STEP(ChatChannelManager)

static Table<ChatChannelType, ChatChannelInfo> sChannels;

void ChatChannelManager::Init() { sChannels.Load(CsvFile, "type"); }
Ptr<const ChatChannelInfo> ChatChannelManager::GetChannelByType(ChatChannelType type) { return sChannels.Find(type); }

bool ChatChannelManager::CanSend(uint32_t channelId) {
  auto rules = GetChannelById(channelId);
  return rules && rules->CanSend;
}

// ---- the lines

void ChatManager::Created() { SetInstance(); }
void ChatManager::Started() { MeManager::Instance()->OnPlayerUpdate.Add(this, &ChatManager::MeManager_OnPlayerUpdate); }

// Another player has logged in, or the link was lost: all begins anew with the news of the staff, which everybody gets.
// The lobby joins a world channel again, and MeSession::SetGuild that of the guild. The last lines of both come again.
void ChatManager::MeManager_OnPlayerUpdate() {
  myMessageDict.clear();
  LastSendTime.clear();
  if (MeManager::MainPlayer()) OperPlayerChatSubscribe::DoOperation(Channels::GMChannel);
}

void ChatManager::SetWorldChannel(uint32_t channel) {
  if (channel == myWorldChannel) return;
  auto before = std::exchange(myWorldChannel, channel);
  OnWorldChannelUpdate(before, channel);
}

Text ChatManager::GetSystemMessageTimeKey() { return Format("{0}SystemMessageTime", Me().Id); }

// Whether the list names this edition of the app, by its channel or its media code.
bool ChatManager::Contains(const List<Text>& list) {
  return list.contains(ClientConfigManager::Channel()) || list.contains(ClientConfigManager::SdkProperty("media"));
}

void ChatManager::TryAddMessage(uint32_t channelId, const ChatLines& messageList) {
  ChatLines kept;
  for (auto& line : messageList) {
    if (!line) continue;
    bool isNews = channelId == Channels::GMChannel;
    if (isNews) {
      auto parts = StringUtil::ExplodeString(line->Content, "#");
      bool namesEditions = parts.size() == 2;  // With several #, they belong to the text.
      if (namesEditions) {
        auto editions = StringUtil::ExplodeString(parts[1], ",");
        if (editions.empty()) editions.push_back("");  // Nothing behind the # stands for an edition without a name.
        if (!Contains(editions)) continue;
        line->Content = parts[0];
      }
    }

    // What the servers write is the key of a text, so that each player reads it in his language. In the news the name
    // above the line is one, too. In a team's channel that is the name of the player of whom the line tells.
    bool isByServer = isNews || line->PlayerId == 0;
    if (isNews) line->Name = LanguageManager::TextOrItself(line->Name);
    if (isByServer) line->Content = LanguageManager::TextOrItself(line->Content);

    line->ChannelId = channelId;  // The channel decides what a tap on the line may do.
    line->Name = PlayerText::CleanName(line->Name);
    line->Content = PlayerText::CleanUp(line->Content, PlayerText::kMaxLineLength);
    kept.push_back(line);
  }
  AddMessage(channelId, kept);
}

void ChatManager::AddMessage(uint32_t channelId, const ChatLines& messageList) {
  auto rules = Channels::GetChannelById(channelId);
  if (messageList.empty() || !rules) return;
  auto& lines = myMessageDict[channelId];
  lines.insert(lines.end(), messageList.begin(), messageList.end());
  lines.erase(lines.begin(), lines.end() - std::clamp(rules->LogSize, 0, lines.Count()));  // keeps the newest
  OnMessageUpdate(channelId, messageList);
}

const ChatLines& ChatManager::GetMessages(uint32_t channel) const { return ValueIn(myMessageDict, channel); }

void ChatManager::Clear(uint32_t channel) {
  myMessageDict.erase(channel);
  OnMessageClear(channel);
}

// The player has written: notes when he may write again.
void ChatManager::UpdateLastChatTime(uint32_t channelId) {
  LastSendTime[channelId] = TimeManager::GetTime() + int64_t{Channels::GetChannelById(channelId)->Cooldown} * 1000;
}

int32_t ChatManager::CooldownLeftTime(uint32_t channelId) const {
  return static_cast<int32_t>(TimeManager::CalTimeRemain(LastSendTime.Get(channelId)));
}

// The time until which the player may not write there. The world channels share it, so the latest of them counts.
int64_t ChatManager::GetLastSendTime(uint32_t channelId) const {
  int64_t latest = LastSendTime.Get(channelId);
  for (auto [other, time] : LastSendTime)
    if (Channels::IsWorldChannel(channelId) && Channels::IsWorldChannel(other)) latest = std::max(latest, time);
  return latest;
}

bool ChatManager::CheckChatMessageLength(uint32_t channelId, std::string_view text) {
  return TextUtils::Length(text) <= Channels::GetChannelById(channelId)->MaxChar;
}

// ---- commands

ChatOperation ChatCommandFactory::ConvertEnum(std::string_view code) {
  auto operation = static_cast<ChatOperation>(ToNumber<int32_t>(code).value_or(0));
  return NameOf(operation).empty() ? ChatOperation::None : operation;
}

bool ChatCommandFactory::SupportType(ChatOperation operation, ChatChannelType type) {
  return operation != ChatOperation::None &&
         type == (operation == ChatOperation::EnterRoom ? ChatChannelType::Guild : ChatChannelType::GM);
}

// Reads what stands in the brackets of a command, such as "1:1234,2".
static void ReadBrackets(std::string_view inside, ChatCommand& command) {
  size_t colon = inside.find(':');
  command.myOperation = ChatCommandFactory::ConvertEnum(inside.substr(0, colon));
  if (colon == inside.npos) return;
  command.myParams = StringUtil::ExplodeString(inside.substr(colon + 1), ",");
  if (command.myParams.empty()) command.myParams.push_back("");  // "[1:]" has one parameter, which is empty.
}

// Takes apart a line such as "[1:1234,2]come and play". Only the first pair of brackets is a command; what stands in
// further ones is left out as well.
ChatCommand ChatCommandFactory::CreateCommand(std::string_view content) {
  ChatCommand command{.myContent = Empty};  // Otherwise a line without a text would count as absent.
  bool hasCommand = false;
  while (true) {
    size_t close = content.find(']');
    if (close == content.npos) break;
    std::string_view part = content.substr(0, close + 1);
    content.remove_prefix(close + 1);

    size_t open = part.rfind('[');
    if (open == part.npos) {
      command.myContent += part;  // A "]" without a "[" is text.
      continue;
    }
    command.myContent += part.substr(0, open);
    if (!hasCommand) ReadBrackets(part.substr(open + 1, close - open - 1), command);
    hasCommand = true;
  }
  command.myContent += content;
  return command;
}

// ---- requests and pushes

// Tells the player why his line wasn't sent. Where he can do something about it, a button leads there.
static void ShowRefusal(uint32_t channel, const Ref<ResponseData>& rep, int32_t errCode) {
  auto tellWithLimit = [&](int32_t limit) {
    MessageDialog::Popup(LanguageManager::GetErrTextParam(errCode, {ToText(limit)}));
  };
  auto offerToGo = [](std::string_view key, std::string_view button, Dialog::Action go) {
    ConfirmDialog::Popup(LanguageManager::GetText(key), std::move(go))
        ->SetConfirmText(LanguageManager::GetText(button));
  };
  auto offerAccountCenter = [&](std::string_view key, std::string_view button) {
    if (!SDKUtils::IsOrvell()) return Prompts::Tell(key);  // Only the publisher's own edition has an account center.
    offerToGo(key, button, [] { OrvellSdk::Instance().AccountCenter(); });
  };
  switch (errCode) {
    case ErrCode::PLAYER_BLOCK_CHAT:
      return ErrUtils::ShowBanWindow(errCode, rep);
    case ErrCode::PLAYER_MESSAGE_TOO_LONG:
      return tellWithLimit(Channels::GetChannelById(channel)->MaxChar);
    case ErrCode::PLAYER_CHAT_LEVEL_LIMIT:
      return tellWithLimit(Const::CHAT_LEVEL_LIMIT);
    case ErrCode::PLAYER_CHAT_RANK_LIMIT:
      return Prompts::Tell("chat_rank_limit");
    case ErrCode::PLAYER_CHAT_GUEST_LIMIT:
      return offerAccountCenter("chat_guest_limit", "go_upgrade_guest");
    case ErrCode::PLAYER_CHAT_CPLEVEL_LIMIT:
      return offerAccountCenter("chat_id_limit", "go_id_verify");
    case ErrCode::PLAYER_CHAT_CHANNEL_LIMIT:
      return offerToGo("chat_bind_limit", "bind", [] { PlayerDetailPanel::SwitchToPanel(PlayerDetailPanel::PROFILE); });
    default:
      ShowError(errCode);
  }
}

static void Send(uint32_t channel, const Text& content, auto refused, Callback<void()> callback) {
  auto request = New<PlayerChatMessageRequest>();
  request->Content = PlayerText::Trim(content);
  request->ChannelID = channel;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_ADD_MESSAGE, request, refused, [=] {
    if (!Me().IsGM) ChatManager::Instance()->UpdateLastChatTime(channel);  // The staff may write without a pause.
    callback();
  });
}

void OperPlayerChatSendMessage::DoOperation(uint32_t channel, const Text& content, Callback<void()> callback) {
  auto refused = [channel](const Ref<ResponseData>& rep, int32_t errCode) { ShowRefusal(channel, rep, errCode); };
  Send(channel, content, refused, std::move(callback));
}

void OperPlayerChatSendMessage::SendQuietly(uint32_t channel, const Text& content) {
  Send(channel, content, IgnoreError, /*callback=*/{});
}

void OperPlayerChatSubscribe::DoOperation(uint32_t channelId, Callback<void()> callback) {
  // Whoever changes to another world channel can't write there for so many ms. The one that the server has chosen for
  // him (OperPlayerChatSubscribeAuto) is open at once.
  constexpr int64_t kSilenceOfNewcomers = 30'000;
  auto request = New<PlayerChatSubscribeRequest>();
  request->ChannelID = channelId;
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_SUBSCRIBE, request, IgnoreError, [=](const ChatSubscribeResponse& rep) {
    auto& chat = *ChatManager::Instance();
    if (Channels::IsWorldChannel(channelId)) {
      // LastSendTime is the time until which the player may not write.
      if (!Me().IsGM) chat.LastSendTime[channelId] = TimeManager::GetTime() + kSilenceOfNewcomers;
      chat.SetWorldChannel(channelId);
    }
    chat.Clear(channelId);  // The reply has the latest lines, also those that were known from an earlier visit.
    chat.TryAddMessage(channelId, rep.ChatInfoList);
    callback();
  });
}

void OperPlayerChatSubscribeAuto::DoOperation(Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_SUBSCRIBE_AUTO, {}, IgnoreError, [=](const ChatSubscribeResponse& rep) {
    auto& chat = *ChatManager::Instance();
    if (chat.WorldChannel() != 0) chat.Clear(chat.WorldChannel());  // the one that the player leaves by this
    chat.TryAddMessage(rep.Channel, rep.ChatInfoList);
    chat.SetWorldChannel(rep.Channel);
    callback();
  });
}

void OperPlayerChatUnsubscribe::DoOperation(uint32_t channel, Callback<void()> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_UNSUBSCRIBE, channel, IgnoreError, [=] {
    ChatManager::Instance()->Clear(channel);
    callback();
  });
}

void OperPlayerChatGetWorldChannels::DoOperation(Callback<void(const Map<uint32_t, int32_t>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_CHAT_GET_CHANNELS, {}, IgnoreError,
                          [=](const UIntDictResponseData& rep) { callback(rep.Dict); });
}

// The player has joined this guild, or with `subscribe` false left it. So he does with its channel.
static void SubscribeGuild(int32_t guildId, bool subscribe) {
  uint32_t channel = Channels::GetGuildChannel(guildId);
  if (subscribe)
    OperPlayerChatSubscribe::DoOperation(channel);
  else
    OperPlayerChatUnsubscribe::DoOperation(channel);
}
[[maybe_unused]] static const bool sHooked = [] {
  NetHooks::SubscribeGuild = SubscribeGuild;
  return true;
}();

static void MsgPlayerChatAddMessage(Player&, const ChatAddMessageMsg& msg) {
  ChatManager::Instance()->TryAddMessage(msg.ChannelID, msg.MessageList);
}
PLAYER_PUSH(CHAT_MESSAGE_ADD, MsgPlayerChatAddMessage)

static void MsgChatUnscribe(const GameUIntMsg& msg) { ChatManager::Instance()->Clear(msg.Val); }
PLAYER_PUSH(CHAT_UNSCRIBE, MsgChatUnscribe)
