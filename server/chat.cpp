// Channels and private lines. A player hears one world channel, and those of what he belongs to. Sample players answer.

#include "social/chat.h"

#include "core/text_manager.h"
#include "guilds/records.h"
#include "server/social.h"
#include "server/teams.h"

using Channels = ChatChannelManager;

namespace {

constexpr const char* kAnswers[] = {"Hi there!", "来一局？", "Good luck!", "加油！"};
constexpr uint32_t kWorldChannels = 3;

class ChatService : public Service {
 public:
  void Started() override {
    Player system;
    system.Name = "chat_system_name", system.Icon = "PlayerIcon/pi5";
    Say(system, Channels::GMChannel, "chat_new_season");
    for (int n = 0; n < 3; ++n) Say(server->GetPlayer(LocalServer::kFirstSampleId + n * 7), 1, kAnswers[n]);
  }

  auto Subscribe(Player& player, const PlayerChatSubscribeRequest& req) { return Join(player, req.ChannelID); }
  auto SubscribeAuto(Player& player) { return Join(player, myWorlds.Get(player.Id, 1)); }

  auto GetChannels() {
    auto rep = New<UIntDictResponseData>();
    for (uint32_t channel = 1; channel <= kWorldChannels; ++channel)
      rep->Dict[channel] = static_cast<int32_t>(880 - 210 * channel);
    return rep;
  }

  void Add(Player& player, const PlayerChatMessageRequest& req) {
    uint32_t channel = req.ChannelID;
    Require(Channels::CanSend(channel) && Hears(player, channel), ErrCode::CHAT_NOT_EXIST);
    Require(!Channels::IsWorldChannel(channel) || player.Level >= Const::CHAT_LEVEL_LIMIT,
            ErrCode::PLAYER_CHAT_LEVEL_LIMIT);
    Require(!req.Content.empty(), ErrCode::PLAYER_MESSAGE_NULL);
    Require(ChatManager::CheckChatMessageLength(channel, req.Content), ErrCode::PLAYER_MESSAGE_TOO_LONG);
    auto& next = myNextTimes[player.Id][channel];
    Require(player.IsGM || next <= LocalServer::Now(), ErrCode::PLAYER_MESSAGE_COOL_DOWN);
    next = LocalServer::Now() + Channels::GetChannelById(channel)->Cooldown * 1000;
    Say(player, channel, IllegalWordManager::FiltrateSensitiveWord(req.Content));
    server->Get<DelayService>().Soon([this, channel] {
      for (auto& [id, other] : server->Players())
        if (LocalServer::IsSample(id) && Hears(*other, channel))
          return Say(*other, channel, kAnswers[++myAnswers % std::size(kAnswers)]);
    });
  }

  auto SendPrivate(Player& player, RelationService& relations, const PlayerChatPrivateSendRequest& req) {
    auto& other = server->GetPlayer(req.Sender);
    Require(!relations.Blocks(other.Id, player.Id), ErrCode::PLAYER_BE_SHIELD);
    Require(!other.BlockFansChat || relations.Follows(other.Id, player.Id), ErrCode::PLAYER_BLOCK_FANS_CHAT);
    Require(ChatManager::CheckChatMessageLength(Channels::GMChannel, req.Content));
    if (LocalServer::IsSample(other.Id))
      server->Get<DelayService>().Soon(
          [this, from = other.Id, to = player.Id] { Write(from, to, kAnswers[++myAnswers % std::size(kAnswers)]); });
    auto rep = New<PlayerChatPrivateSendResponse>();
    rep->Info = Write(player.Id, other.Id, IllegalWordManager::FiltrateSensitiveWord(req.Content));
    return rep;
  }

  auto Query(Player& player, const IntRequest& req) {
    auto rep = New<PlayerChatPrivateQueryResponse>();
    for (auto& line : kept.Lines)
      if (std::minmax(line->From, line->Sender) == std::minmax(player.Id, req.Val)) rep->MsgLog.push_back(line);
    return rep;
  }

  auto QueryUnread(Player& player, RelationService& relations) {
    auto rep = New<IntDictResponseData>();
    for (auto& line : kept.Lines)
      if (line->Sender == player.Id && !line->IsRead && !relations.Blocks(player.Id, line->From))
        ++rep->Dict[line->From];
    return rep;
  }

  void Read(Player& player, const IntRequest& req) {
    for (auto& line : kept.Lines) line->IsRead |= line->Sender == player.Id && line->From == req.Val;
  }

  struct Kept {
    List<Ref<PlayerChatPrivateChatInfo>> Lines;
    Map<uint32_t, ChatLines> GuildLogs;
    DESCRIBE(Kept, Lines, GuildLogs)
  } kept;

 private:
  ChatLines& LogOf(uint32_t channel) {
    return (Channels::GetChannelTypeByChannelId(channel) == ChatChannelType::Guild ? kept.GuildLogs : myLogs)[channel];
  }

  bool Hears(const Player& player, uint32_t channel) {
    int32_t source = Channels::GetSourceId(channel);
    auto team = server->Get<TeamService>().TeamOf(player.Id);
    switch (Channels::GetChannelTypeByChannelId(channel)) {
      case ChatChannelType::World:
        return channel == myWorlds.Get(player.Id, 1);
      case ChatChannelType::Team:
        return team && team->Id == source;
      case ChatChannelType::Guild:
        return player.GuildId == source;
      case ChatChannelType::CompetitionTeam:
        return CompetitionTeamMembers(*server, source).contains(player.Id);
      default:
        return channel == Channels::GMChannel;
    }
  }

  Ref<ChatSubscribeResponse> Join(const Player& player, uint32_t channel) {
    if (uint32_t before = myWorlds.Get(player.Id, 1); channel >= 1 && channel <= kWorldChannels && channel != before) {
      myWorlds[player.Id] = channel;
      server->PushTo(player.Id, MsgType::CHAT_UNSCRIBE, Carrying<GameUIntMsg>(before));
    }
    Require(Hears(player, channel), ErrCode::CHAT_NOT_EXIST);
    auto rep = New<ChatSubscribeResponse>();
    rep->Channel = channel, rep->ChatInfoList = LogOf(channel);
    return rep;
  }

  void Say(const Player& player, uint32_t channel, const Text& content) {
    auto line = New<ChatMessageInfo>();
    line->PlayerId = player.Id, line->Name = player.Name, line->Icon = player.Icon, line->Gender = player.Gender;
    line->Rank = player.Id != 0 ? player.Rank : 0, line->ChannelId = channel, line->Content = content,
    line->Time = LocalServer::Now();
    auto& log = LogOf(channel);
    log.push_back(line);
    if (log.Count() > Channels::GetChannelById(channel)->LogSize) log.RemoveAt(0);
    auto msg = New<ChatAddMessageMsg>();
    msg->ChannelID = channel, msg->MessageList = {line};
    for (auto& [id, hearer] : server->Players())
      if (server->IsOnline(id) && Hears(*hearer, channel) && !server->Get<RelationService>().Blocks(id, player.Id))
        server->PushTo(id, MsgType::CHAT_MESSAGE_ADD, msg);
  }

  Ref<PlayerChatPrivateChatInfo> Write(int32_t from, int32_t to, const Text& content) {
    auto msg = New<PlayerChatPrivateRecieveMsg>();
    auto& line = *(msg->Info = kept.Lines.emplace_back(New<PlayerChatPrivateChatInfo>()));
    line.Id = kept.Lines.Count(), line.From = from, line.Sender = to, line.Content = content,
    line.Time = LocalServer::Now();
    server->PushTo(to, MsgType::PLAYER_PRIVATE_CHAT_RECIEVE, msg);
    return msg->Info;
  }

  Map<uint32_t, ChatLines> myLogs;
  Map<int32_t, uint32_t> myWorlds;  // these two by player
  Map<int32_t, Map<uint32_t, int64_t>> myNextTimes;
  size_t myAnswers = 0;
};

}  // namespace

SERVICE(ChatService)
ANSWER(PLAYER_CHAT_SUBSCRIBE, &ChatService::Subscribe)
ANSWER(PLAYER_CHAT_SUBSCRIBE_AUTO, &ChatService::SubscribeAuto)
ANSWER(PLAYER_CHAT_UNSUBSCRIBE, Accept)
ANSWER(PLAYER_CHAT_GET_CHANNELS, &ChatService::GetChannels)
ANSWER(PLAYER_CHAT_ADD_MESSAGE, &ChatService::Add)
ANSWER(PLAYER_CHAT_PRIVATE_SEND, &ChatService::SendPrivate)
ANSWER(PLAYER_CHAT_PRIVATE_QUERY, &ChatService::Query)
ANSWER(PLAYER_CHAT_PRIVATE_QUERY_UNREAD, &ChatService::QueryUnread)
ANSWER(PLAYER_CHAT_PRIVATE_READ, &ChatService::Read)
