#pragma once
// The chat of channels: their ids and rules, the lines that are kept, and the requests.

#include "core/callback.h"
#include "core/table.h"
#include "engine/world.h"
#include "social/records.h"

ENUM(ChatChannelType, World, GM, Team, Guild = 4, CompetitionTeam)

struct ChatChannelInfo {
  ChatChannelType Type{};
  int32_t LogSize = 0;  // number of lines that are kept
  bool Save2Db = false, Save2Memory = false;
  int32_t Cooldown = 0, InviteCooldown = 0;  // seconds
  int32_t MaxChar = 0;
  bool BroadcastAll = false, CanSend = false;
  DESCRIBE(ChatChannelInfo, Type, LogSize, Save2Db, Save2Memory, Cooldown, InviteCooldown, MaxChar, BroadcastAll,
           CanSend)
  COLUMN_NAMES(LogSize = size, Save2Db = save2db, Save2Memory = save2memory, Cooldown = cool_down,
               InviteCooldown = invite_cool_down)
};

// A channel's id has its type in the upper four bits, and below them whose it is.
struct ChatChannelManager {
  static constexpr std::string_view CsvFile = "AssetBundles/Config/chat_channel.csv";
  static constexpr uint32_t CHANNEL_ID_MASK = 0xF0000000, GMChannel = 0x10000000;

  static void Init();
  static Ptr<const ChatChannelInfo> GetChannelByType(ChatChannelType type);  // null if the table has no such row
  static Ptr<const ChatChannelInfo> GetChannelById(uint32_t id) {
    return GetChannelByType(GetChannelTypeByChannelId(id));
  }
  static bool CanSend(uint32_t channelId);

  static ChatChannelType GetChannelTypeByChannelId(uint32_t id) { return static_cast<ChatChannelType>(id >> 28); }
  static uint32_t GenerateChannelId(ChatChannelType type, uint32_t sourceId) {
    return sourceId | static_cast<uint32_t>(type) << 28;
  }
  static int32_t GetSourceId(uint32_t channelId) { return static_cast<int32_t>(channelId & ~CHANNEL_ID_MASK); }
  static bool IsWorldChannel(uint32_t channelId) { return channelId < GMChannel; }
  static uint32_t GetTeamChannel(int32_t teamId) { return GenerateChannelId(ChatChannelType::Team, teamId); }
  static uint32_t GetGuildChannel(int32_t guildId) { return GenerateChannelId(ChatChannelType::Guild, guildId); }
};

using ChatLines = List<Ref<ChatMessageInfo>>;

// There is one from the login scene on.
class ChatManager : public SceneInstance<ChatManager> {
 public:
  Map<uint32_t, int64_t> LastSendTime;  // time until which the player may send nothing more, by channel

  MulAction<uint32_t, const ChatLines&> OnMessageUpdate;  // the channel, and the lines that were added
  MulAction<uint32_t> OnMessageClear;
  MulAction<uint32_t, uint32_t> OnWorldChannelUpdate;  // the channel before, and the new one

  uint32_t WorldChannel() const { return myWorldChannel; }  // 0 until the server has chosen one
  void SetWorldChannel(uint32_t channel);
  static Text GetSystemMessageTimeKey();

  // A system line may end in "#a,b". It is then only for the editions a and b of the app, and the others leave it out.
  void TryAddMessage(uint32_t channelId, const ChatLines& messageList);
  static bool Contains(const List<Text>& list);
  void AddMessage(uint32_t channelId, const ChatLines& messageList);
  const ChatLines& GetMessages(uint32_t channel) const;  // the oldest first
  void Clear(uint32_t channel);

  void UpdateLastChatTime(uint32_t channelId);
  int32_t CooldownLeftTime(uint32_t channelId) const;  // whole seconds
  int64_t GetLastSendTime(uint32_t channelId) const;   // all world channels share theirs
  static bool CheckChatMessageLength(uint32_t channelId, std::string_view text);

  void Created() override;
  void Started() override;
  COMPONENT(ChatManager, Component)

 private:
  void MeManager_OnPlayerUpdate();

  Map<uint32_t, ChatLines> myMessageDict;
  uint32_t myWorldChannel = 0;
};

// ---- what a tap on a line does: "[1:1234,2]come and play"

ENUM(ChatOperation, None, EnterRoom, Hyperlink, Share)

struct ChatCommand {
  List<Text> myParams;  // what follows the colon in brackets, between commas; absent without a colon
  Text myContent;       // the text without what stands in brackets
  ChatOperation myOperation = ChatOperation::None;
};

struct ChatCommandFactory {
  static ChatCommand CreateCommand(std::string_view content);
  static ChatOperation ConvertEnum(std::string_view code);
  // Whether a tap does this in such a channel. Where it doesn't, the line is plain text.
  static bool SupportType(ChatOperation operation, ChatChannelType type);
};

// ---- requests. The callbacks come on success only. Only a refused line shows an error; the others fail in silence.

struct OperPlayerChatSendMessage {
  static void DoOperation(uint32_t channel, const Text& content, Callback<void()> callback = {});
  static void SendQuietly(uint32_t channel, const Text& content);  // a line that the player hasn't written himself
};

struct OperPlayerChatSubscribe {
  static void DoOperation(uint32_t channelId, Callback<void()> callback = {});
};

struct OperPlayerChatSubscribeAuto {  // has the server choose a world channel for the player
  static void DoOperation(Callback<void()> callback = {});
};

struct OperPlayerChatUnsubscribe {
  static void DoOperation(uint32_t channel, Callback<void()> callback = {});
};

struct OperPlayerChatGetWorldChannels {  // gives the number of players in each world channel
  static void DoOperation(Callback<void(const Map<uint32_t, int32_t>&)> callback);
};
