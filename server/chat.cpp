// Channels and private lines. A player hears one world channel, and those of what he belongs to. Sample players answer.

#include "social/chat.h"

#include "core/illegal_words.h"
#include "guilds/records.h"
#include "progression/season_manager.h"
#include "server/social.h"
#include "server/teams.h"

using Channels = ChatChannelManager;

namespace {

constexpr const char* kGreetings[] = {"^_^", "GG!", "\\o/"};  // in no language: nobody has told his yet
constexpr const char *kAnswers[] = {"Hi there!", "Good luck!"}, *kChineseAnswers[] = {"来一局？", "加油！"};
constexpr uint32_t kWorldChannels = 3;
constexpr int64_t kSilenceOfNewcomers = 30'000;  // on another world channel
constexpr int32_t kMostPrivateLines = 200;       // between two

class ChatService : public Service {
 public:
  void Started() override {
    for (int n = 0; n < 3; ++n) Say(server->GetPlayer(LocalServer::kFirstSampleId + n * 7), 1, kGreetings[n]);
  }

  // A season is news for a week.
  void Step() override {
    constexpr int64_t kNews = 7 * 86'400'000LL;
    auto& season = SeasonManager::CalcSeason(DateTime::Now(), 0);
    if (std::exchange(mySeason, season.Id) == season.Id) return;
    int64_t began = season.StartTime.TotalMilliseconds();
    if (LocalServer::Now() - began > kNews) return;
    SayOf("chat_system_name", "PlayerIcon/pi5", Channels::GMChannel, "chat_new_season");
    LogOf(Channels::GMChannel).back()->Time = began;
  }

  auto Subscribe(Player& player, const PlayerChatSubscribeRequest& req) {
    bool changes = Channels::IsWorldChannel(req.ChannelID) && req.ChannelID != saved.Worlds.Get(player.Id, 1);
    auto rep = Join(player, req.ChannelID);
    if (changes) NextTime(player, req.ChannelID) = LocalServer::Now() + kSilenceOfNewcomers;
    return rep;
  }
  auto SubscribeAuto(Player& player) { return Join(player, saved.Worlds.Get(player.Id, 1)); }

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
    auto& next = NextTime(player, channel);
    Require(player.IsGM || next <= LocalServer::Now(), ErrCode::PLAYER_MESSAGE_COOL_DOWN);
    next = LocalServer::Now() + Channels::GetChannelById(channel)->Cooldown * 1000;
    Say(player, channel, IllegalWordManager::FiltrateSensitiveWord(req.Content));
    server->Get<DelayService>().RunSoon([this, channel, answer = AnswerTo(req.Content)] {
      for (auto& [id, other] : server->Players())
        if (LocalServer::IsSamplePlayer(id) && Hears(*other, channel)) return Say(*other, channel, answer);
    });
  }

  auto SendPrivate(Player& player, RelationService& relations, const PlayerChatPrivateSendRequest& req) {
    auto& other = server->GetPlayer(req.Sender);
    Require(!relations.Blocks(other.Id, player.Id), ErrCode::PLAYER_BE_SHIELD);
    Require(!other.BlockFansChat || relations.Follows(other.Id, player.Id), ErrCode::PLAYER_BLOCK_FANS_CHAT);
    Require(!req.Content.empty(), ErrCode::PLAYER_MESSAGE_NULL);
    Require(ChatManager::CheckChatMessageLength(Channels::GMChannel, req.Content));
    if (LocalServer::IsSamplePlayer(other.Id))
      server->Get<DelayService>().RunSoon(
          [this, from = other.Id, to = player.Id, answer = AnswerTo(req.Content)] { Write(from, to, answer); });
    auto rep = New<PlayerChatPrivateSendResponse>();
    rep->Info = Write(player.Id, other.Id, IllegalWordManager::FiltrateSensitiveWord(req.Content));
    return rep;
  }

  // The latest that one message holds, with some room for what isn't text.
  auto Query(Player& player, const IntRequest& req) {
    constexpr size_t kMostBytes = 60'000, kAround = 60;
    auto rep = New<PlayerChatPrivateQueryResponse>();
    auto& log = rep->MsgLog;
    size_t bytes = 0;
    for (size_t i = saved.Lines.size(); i-- > 0;) {
      auto& line = saved.Lines[i];
      if (!IsBetween(*line, player.Id, req.Val)) continue;
      bytes += line->Content.size() + kAround;
      if (bytes > kMostBytes || log.Count() == kMostPrivateLines) break;
      log.push_back(line);
    }
    std::reverse(log.begin(), log.end());
    return rep;
  }

  auto QueryUnread(Player& player, RelationService& relations) {
    auto rep = New<IntDictResponseData>();
    for (auto& line : saved.Lines)
      if (line->Sender == player.Id && !line->IsRead && !relations.Blocks(player.Id, line->From))
        ++rep->Dict[line->From];
    return rep;
  }

  // It looks like his own line, but nobody has said it.
  void SayOf(const Text& name, const Text& icon, uint32_t channel, const Text& key) {
    Player nobody;
    nobody.Name = name;
    nobody.Icon = icon;
    Say(nobody, channel, key);
  }

  void Read(Player& player, const IntRequest& req) {
    for (auto& line : saved.Lines) line->IsRead |= line->Sender == player.Id && line->From == req.Val;
  }

  struct Saved {
    List<Ref<PlayerChatPrivateChatInfo>> Lines;
    SavedMap<uint32_t, ChatLines> GuildLogs;
    SavedMap<int32_t, uint32_t> Worlds = Empty;  // the world channel of each player
    DESCRIBE(Saved, Lines, GuildLogs, Worlds)
  } saved;

 private:
  static bool IsBetween(const PlayerChatPrivateChatInfo& line, int32_t one, int32_t other) {
    return std::minmax(line.From, line.Sender) == std::minmax(one, other);
  }

  // In the language of what was said.
  Text AnswerTo(const Text& said) {
    bool chinese = std::ranges::any_of(said, [](char byte) { return uint8_t(byte) >= 0xE3 && uint8_t(byte) < 0xF0; });
    return (chinese ? kChineseAnswers : kAnswers)[++myAnswers % std::size(kAnswers)];
  }

  // When he may write there again: the world's channels have one time together.
  int64_t& NextTime(const Player& player, uint32_t channel) {
    return myNextTimes[player.Id][Channels::IsWorldChannel(channel) ? 0 : channel];
  }

  ChatLines& LogOf(uint32_t channel) {
    bool isGuild = Channels::GetChannelTypeByChannelId(channel) == ChatChannelType::Guild;
    return isGuild ? saved.GuildLogs[channel] : myLogs[channel];
  }

  bool Hears(const Player& player, uint32_t channel) {
    int32_t source = Channels::GetSourceId(channel);
    auto team = server->Get<TeamService>().TeamOf(player.Id);
    switch (Channels::GetChannelTypeByChannelId(channel)) {
      case ChatChannelType::World:
        return channel == saved.Worlds.Get(player.Id, 1);
      case ChatChannelType::Team:
        return team && team->Id == source;
      case ChatChannelType::Guild:
        return source > 0 && player.GuildId == source;
      case ChatChannelType::CompetitionTeam:
        return CompetitionTeamMembers(*server, source).contains(player.Id);
      default:
        return channel == Channels::GMChannel;
    }
  }

  Ref<ChatSubscribeResponse> Join(const Player& player, uint32_t channel) {
    if (uint32_t before = saved.Worlds.Get(player.Id, 1);
        channel >= 1 && channel <= kWorldChannels && channel != before) {
      saved.Worlds[player.Id] = channel;
      server->PushTo(player.Id, MsgType::CHAT_UNSCRIBE, WithValue<GameUIntMsg>(before));
    }
    Require(Hears(player, channel), ErrCode::CHAT_NOT_EXIST);
    auto rep = New<ChatSubscribeResponse>();
    rep->Channel = channel;
    for (auto& line : LogOf(channel))
      if (!server->Get<RelationService>().Blocks(player.Id, line->PlayerId)) rep->ChatInfoList.push_back(line);
    return rep;
  }

  void Say(const Player& player, uint32_t channel, const Text& content) {
    auto line = New<ChatMessageInfo>();
    line->PlayerId = player.Id;
    line->Name = player.Name;
    line->Icon = player.Icon;
    line->Gender = player.Gender;
    line->Rank = player.Id != 0 ? player.Rank : 0;
    line->ChannelId = channel;
    line->Content = content;
    line->Time = LocalServer::Now();
    auto& log = LogOf(channel);
    log.push_back(line);
    if (log.Count() > Channels::GetChannelById(channel)->LogSize) log.RemoveAt(0);
    auto msg = New<ChatAddMessageMsg>();
    msg->ChannelID = channel;
    msg->MessageList = {line};
    for (auto& [id, hearer] : server->Players())
      if (server->IsOnline(id) && Hears(*hearer, channel) && !server->Get<RelationService>().Blocks(id, player.Id))
        server->PushTo(id, MsgType::CHAT_MESSAGE_ADD, msg);
  }

  Ref<PlayerChatPrivateChatInfo> Write(int32_t from, int32_t to, const Text& content) {
    auto isBetween = [&](auto& line) { return IsBetween(*line, from, to); };
    if (std::ranges::count_if(saved.Lines, isBetween) >= kMostPrivateLines)
      saved.Lines.erase(std::ranges::find_if(saved.Lines, isBetween));
    auto lastId = saved.Lines.empty() ? 0 : saved.Lines.back()->Id;
    auto msg = New<PlayerChatPrivateRecieveMsg>();
    auto& line = *(msg->Info = saved.Lines.emplace_back(New<PlayerChatPrivateChatInfo>()));
    line.Id = lastId + 1;
    line.From = from;
    line.Sender = to;
    line.Content = content;
    line.Time = LocalServer::Now();
    server->PushTo(to, MsgType::PLAYER_PRIVATE_CHAT_RECIEVE, msg);
    return msg->Info;
  }

  Map<uint32_t, ChatLines> myLogs;
  Map<int32_t, Map<uint32_t, int64_t>> myNextTimes;  // by player
  int32_t mySeason = -1;
  size_t myAnswers = 0;
};

}  // namespace

void AnnounceInChat(LocalServer& server, uint32_t channel, const Player& who, const Text& key) {
  server.Get<ChatService>().SayOf(who.Name, who.Icon, channel, key);
}

SERVICE(ChatService)
ANSWER(PLAYER_CHAT_SUBSCRIBE, &ChatService::Subscribe)
ANSWER(PLAYER_CHAT_SUBSCRIBE_AUTO, &ChatService::SubscribeAuto)
ANSWER(PLAYER_CHAT_UNSUBSCRIBE, DoNothing)
ANSWER(PLAYER_CHAT_GET_CHANNELS, &ChatService::GetChannels)
ANSWER(PLAYER_CHAT_ADD_MESSAGE, &ChatService::Add)
ANSWER(PLAYER_CHAT_PRIVATE_SEND, &ChatService::SendPrivate)
ANSWER(PLAYER_CHAT_PRIVATE_QUERY, &ChatService::Query)
ANSWER(PLAYER_CHAT_PRIVATE_QUERY_UNREAD, &ChatService::QueryUnread)
ANSWER(PLAYER_CHAT_PRIVATE_READ, &ChatService::Read)
