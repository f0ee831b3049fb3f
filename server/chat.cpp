// The chat: channels and private lines. A player hears one of the world's channels, and those of his team and his
// guild. Sample players answer.

#include "server/chat.h"

#include <ranges>

#include "core/illegal_words.h"
#include "progression/season_manager.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "server/account.h"
#include "server/relations.h"
#include "server/sample_replies.h"
#include "server/teams.h"
#include "server/tournaments.h"
#include "social/chat.h"

using Channels = ChatChannelManager;

namespace {

constexpr const char* kGreetings[] = {"^_^", "GG!", "\\o/"};  // The server doesn't know the readers' language.
constexpr const char* kAnswers[] = {"Hi there!", "Good luck!"};
constexpr const char* kChineseAnswers[] = {"来一局？", "加油！"};
constexpr uint32_t kWorldChannels = 3;      // Their numbers begin at 1.
constexpr int32_t kMostPrivateLines = 200;  // the lines that are saved between two players

class ChatService : public Service {
 public:
  void Started() override {
    // Earlier versions have saved the private lines in one list.
    for (auto& line : std::exchange(saved.Lines, {})) saved.PrivateLines[line->Id] = line;
    // Whoever comes first doesn't find an empty chat: three of the sample players have said something.
    constexpr uint32_t kFirstWorldChannel = 1;
    int32_t speakerId = LocalServer::kFirstSampleId;
    for (auto* greeting : kGreetings) {
      Say(server->GetPlayerToChange(speakerId), kFirstWorldChannel, greeting);
      speakerId += 7;  // any others would do as well
    }
  }

  // After a lost link the client begins its chat anew. It asks for the other channels itself, but not for those of
  // teams.
  void PlayerConnected(Player& player, bool /*isReconnect*/) override {
    for (auto& [channel, log] : myLogs) {
      auto type = Channels::GetChannelTypeByChannelId(channel);
      bool isOfTeam = type == ChatChannelType::Team || type == ChatChannelType::CompetitionTeam;
      if (!isOfTeam || !Hears(player, channel)) continue;
      auto msg = New<ChatAddMessageMsg>();
      msg->ChannelID = channel;
      msg->MessageList = LinesFor(player, channel);
      server->PushTo(player.Id, MsgType::CHAT_MESSAGE_ADD, msg);
    }
  }

  // The system tells of a new season, also when the server is started up to a week after its beginning.
  void Step() override {
    constexpr int64_t kTimeAsNews = 7 * 86'400'000LL;
    constexpr int32_t kFirstSeason = 0;  // from which the search for the present one begins
    auto& season = SeasonManager::CalcSeason(DateTime::Now(), kFirstSeason);
    if (season.Id == mySeason) return;
    mySeason = season.Id;
    int64_t began = season.StartTime.TotalMilliseconds();
    if (LocalServer::Now() - began > kTimeAsNews) return;
    SayAs("chat_system_name", "PlayerIcon/pi5", Channels::GMChannel, "chat_new_season");
    LogOf(Channels::GMChannel).back()->Time = began;  // Else it would be news of today after each start of the server.
  }

  // Whoever changes to another of the world's channels reads for a while before he may write there.
  auto Subscribe(Player& player, const PlayerChatSubscribeRequest& req) {
    constexpr int64_t kTimeToRead = 30'000;  // ms
    bool changesWorld = Channels::IsWorldChannel(req.ChannelID) && req.ChannelID != WorldChannelOf(player);
    auto rep = Join(player, req.ChannelID);
    if (changesWorld) NextTime(player, req.ChannelID) = LocalServer::Now() + kTimeToRead;
    return rep;
  }
  auto SubscribeAuto(Player& player) { return Join(player, WorldChannelOf(player)); }

  // The world's channels, each with a made-up number of players.
  auto GetChannels() {
    auto rep = New<UIntDictResponseData>();
    for (uint32_t channel = 1; channel <= kWorldChannels; ++channel)
      rep->Dict[channel] = static_cast<int32_t>(880 - 210 * channel);
    return rep;
  }

  // The player writes a line into a channel.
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

    // One of the sample players who hear the channel answers.
    server->Get<DelayService>().RunSoon([this, channel, answer = AnswerTo(req.Content)] {
      for (auto& [id, other] : server->Players())
        if (CanAnswer(id) && Hears(*other, channel)) return Say(*other, channel, answer);
    });
  }

  auto SendPrivate(Player& player, RelationService& relations, const PlayerChatPrivateSendRequest& req) {
    auto& other = server->GetPlayerToChange(req.Sender);  // The record calls the receiver so.
    RequireNoError(CheckPrivate(relations, player.Id, other));
    Require(!req.Content.empty(), ErrCode::PLAYER_MESSAGE_NULL);
    // Private lines have no channel. The limit of the system's own one (GMChannel) holds for them.
    Require(ChatManager::CheckChatMessageLength(Channels::GMChannel, req.Content));
    constexpr int64_t kPause = 500;  // ms; nobody types faster
    auto& next = NextTime(player, Channels::GMChannel);
    Require(next <= LocalServer::Now(), ErrCode::PLAYER_MESSAGE_COOL_DOWN);
    next = LocalServer::Now() + kPause;
    if (CanAnswer(other.Id)) {  // He answers a moment later, if the two may still write then.
      auto write = [this, &relations, from = other.Id, &player, answer = AnswerTo(req.Content)] {
        if (CheckPrivate(relations, from, player) == 0) Write(from, player.Id, answer);
      };
      server->Get<DelayService>().RunSoon(write);
    }
    auto rep = New<PlayerChatPrivateSendResponse>();
    rep->Info = Write(player.Id, other.Id, IllegalWordManager::FiltrateSensitiveWord(req.Content));
    return rep;
  }

  // The latest lines between the player and another one, as many as one message can carry.
  auto Query(Player& player, const IntRequest& req) {
    constexpr size_t kMostBytes = 60'000;
    constexpr size_t kBytesBesideText = 60;  // what a line has besides its text
    auto rep = New<PlayerChatPrivateQueryResponse>();
    auto& log = rep->MsgLog;
    size_t bytes = 0;
    for (int64_t id : std::views::reverse(LinesBetween(player.Id, req.Val))) {
      auto& line = *saved.PrivateLines.Read(id);
      bytes += line.Content.size() + kBytesBesideText;
      if (bytes > kMostBytes) break;
      log.push_back(New<PlayerChatPrivateChatInfo>(line));
    }
    std::reverse(log.begin(), log.end());
    return rep;
  }

  // The number of unread lines by the player who has written them.
  auto QueryUnread(Player& player, RelationService& relations) {
    auto rep = New<IntDictResponseData>();
    for (auto& [id, line] : saved.PrivateLines)
      if (ReaderOf(*line) == player.Id && !line->IsRead && !relations.Blocks(player.Id, line->From))
        ++rep->Dict[line->From];
    return rep;
  }

  // Writes a line that looks as if somebody of this name had said it. `key` names its text, which each client shows in
  // its own language.
  void SayAs(const Text& name, const Text& icon, uint32_t channel, const Text& key) {
    Player nobody;
    nobody.Name = name;
    nobody.Icon = icon;
    Say(nobody, channel, key);
  }

  // The player has read what the other one has written to him.
  void Read(Player& player, const IntRequest& req) {
    for (auto& [id, line] : saved.PrivateLines) {
      bool isUnread = ReaderOf(*line) == player.Id && line->From == req.Val && !line->IsRead;
      if (isUnread) saved.PrivateLines.at(id)->IsRead = true;
    }
  }

  struct Saved {
    List<Ref<PlayerChatPrivateChatInfo>> Lines;  // Earlier versions have saved the private lines here.
    SavedMap<uint32_t, ChatLines> GuildLogs;     // by channel
    SavedMap<int32_t, uint32_t> Worlds = Empty;  // by player: which of the world's channels he hears
    SavedMap<int64_t, Ref<PlayerChatPrivateChatInfo>> PrivateLines;  // by id; a later line has a higher one
    DESCRIBE(Saved, Lines, GuildLogs, Worlds, PrivateLines)
  } saved;

 private:
  uint32_t WorldChannelOf(const Player& player) const { return saved.Worlds.Get(player.Id, 1); }

  // In spite of its name, `Sender` is where the client looks for who is to read a line. `From` has written it.
  static int32_t ReaderOf(const PlayerChatPrivateChatInfo& line) { return line.Sender; }

  // The ids of all private lines between two players, the oldest first.
  List<int64_t> LinesBetween(int32_t playerId, int32_t otherId) const {
    List<int64_t> ids = Empty;
    for (auto& [id, line] : saved.PrivateLines)
      if (std::minmax(line->From, ReaderOf(*line)) == std::minmax(playerId, otherId)) ids.push_back(id);
    std::ranges::sort(ids);
    return ids;
  }

  // An error code, or 0 when the player may write to the other one.
  static int32_t CheckPrivate(const RelationService& relations, int32_t fromId, const Player& to) {
    if (relations.Blocks(to.Id, fromId)) return ErrCode::PLAYER_BE_SHIELD;
    return to.BlockFansChat && relations.IsMereFan(fromId, to.Id) ? ErrCode::PLAYER_BLOCK_FANS_CHAT : 0;
  }

  // Sample players answer, but not those who are away.
  bool CanAnswer(int32_t playerId) const {
    return LocalServer::IsSamplePlayer(playerId) && server->Get<AccountService>().StatusOf(playerId)->Online;
  }

  // In the language of what was said: the first bytes of Chinese characters lie between these two.
  Text AnswerTo(const Text& said) {
    bool isChinese = std::ranges::any_of(
        said, [](char byte) { return static_cast<uint8_t>(byte) >= 0xE3 && static_cast<uint8_t>(byte) < 0xF0; });
    ++myAnswers;  // The answers take turns.
    size_t index = myAnswers % std::size(kAnswers);
    return isChinese ? kChineseAnswers[index] : kAnswers[index];
  }

  // When the player may write there again. The world's channels have one time together.
  int64_t& NextTime(const Player& player, uint32_t channel) {
    return myNextTimes[player.Id][Channels::IsWorldChannel(channel) ? 0 : channel];
  }

  ChatLines& LogOf(uint32_t channel) {
    bool isGuilds = Channels::GetChannelTypeByChannelId(channel) == ChatChannelType::Guild;
    return isGuilds ? saved.GuildLogs[channel] : myLogs[channel];
  }

  bool Hears(const Player& player, uint32_t channel) {
    int32_t source = Channels::GetSourceId(channel);  // the id of the team or guild whose channel it is
    auto team = server->Get<TeamService>().TeamOf(player.Id);
    switch (Channels::GetChannelTypeByChannelId(channel)) {
      case ChatChannelType::World:
        return channel == WorldChannelOf(player);
      case ChatChannelType::Team:
        return team && team->Id == source;
      case ChatChannelType::Guild:
        return source > 0 && player.GuildId == source;
      case ChatChannelType::CompetitionTeam:
        return CompetitionTeamMembers(*server, source).contains(player.Id);
      default:
        return channel == Channels::GMChannel;  // where the system writes, for everybody
    }
  }

  // The reply brings the channel's last lines. A player hears one of the world's channels only: a new one takes the
  // place of the one that he heard before.
  Ref<ChatSubscribeResponse> Join(const Player& player, uint32_t channel) {
    uint32_t lastWorld = WorldChannelOf(player);
    // IsWorldChannel also holds for numbers that none of the channels has.
    bool isWorldChannel = channel >= 1 && channel <= kWorldChannels;
    if (isWorldChannel && channel != lastWorld) {
      saved.Worlds[player.Id] = channel;
      server->PushTo(player.Id, MsgType::CHAT_UNSCRIBE, WithValue<GameUIntMsg>(lastWorld));
    }
    // Of the world's channels Hears knows only the one in `saved.Worlds`, so the new one had to be noted first.
    Require(Hears(player, channel), ErrCode::CHAT_NOT_EXIST);
    auto rep = New<ChatSubscribeResponse>();
    rep->Channel = channel;
    rep->ChatInfoList = LinesFor(player, channel);
    return rep;
  }

  // The channel's last lines, without those of players whom this one has blocked.
  ChatLines LinesFor(const Player& player, uint32_t channel) {
    ChatLines lines = Empty;
    for (auto& line : LogOf(channel))
      if (!server->Get<RelationService>().Blocks(player.Id, line->PlayerId)) lines.push_back(line);
    return lines;
  }

  // Adds a line to the channel, as said by this player, and sends it to all who hear the channel.
  void Say(const Player& player, uint32_t channel, const Text& content) {
    auto line = New<ChatMessageInfo>();
    line->PlayerId = player.Id;
    line->Name = player.Name;
    line->Icon = player.Icon;
    line->Gender = player.Gender;
    line->Rank = player.Id != 0 ? player.Rank : 0;  // What the system writes has no player, and so no rank.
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

  // Saves a private line, and sends it to whom it is for.
  Ref<PlayerChatPrivateChatInfo> Write(int32_t from, int32_t to, const Text& content) {
    int64_t lastId = 0;
    for (auto& entry : saved.PrivateLines) lastId = std::max(lastId, entry.first);
    auto earlier = LinesBetween(from, to);
    if (earlier.Count() >= kMostPrivateLines) saved.PrivateLines.erase(earlier[0]);  // the oldest one

    auto msg = New<PlayerChatPrivateRecieveMsg>();
    msg->Info = New<PlayerChatPrivateChatInfo>();
    auto& line = *msg->Info;
    line.Id = lastId + 1;
    saved.PrivateLines[line.Id] = msg->Info;
    line.From = from;
    line.Sender = to;  // see ReaderOf
    line.Content = content;
    line.Time = LocalServer::Now();
    server->PushTo(to, MsgType::PLAYER_PRIVATE_CHAT_RECIEVE, msg);
    return msg->Info;
  }

  Map<uint32_t, ChatLines> myLogs;                   // by channel, except those of guilds
  Map<int32_t, Map<uint32_t, int64_t>> myNextTimes;  // by player and channel; 0 stands for all of the world's
  int32_t mySeason = -1;                             // the last one of which the system has told
  size_t myAnswers = 0;
};

}  // namespace

void AnnounceInChat(LocalServer& server, uint32_t channel, const Player& player, const Text& key) {
  server.Get<ChatService>().SayAs(player.Name, player.Icon, channel, key);
}

SERVICE(ChatService)
ANSWER(PLAYER_CHAT_SUBSCRIBE, &ChatService::Subscribe)
ANSWER(PLAYER_CHAT_SUBSCRIBE_AUTO, &ChatService::SubscribeAuto)
ANSWER(PLAYER_CHAT_UNSUBSCRIBE, DoNothing)
ANSWER_ANYBODY(PLAYER_CHAT_GET_CHANNELS, &ChatService::GetChannels)
ANSWER(PLAYER_CHAT_ADD_MESSAGE, &ChatService::Add)
ANSWER(PLAYER_CHAT_PRIVATE_SEND, &ChatService::SendPrivate)
ANSWER(PLAYER_CHAT_PRIVATE_QUERY, &ChatService::Query)
ANSWER(PLAYER_CHAT_PRIVATE_QUERY_UNREAD, &ChatService::QueryUnread)
ANSWER(PLAYER_CHAT_PRIVATE_READ, &ChatService::Read)
