// A server that is killed at any moment, again and again, while its players found guilds, buy, give, redeem codes, take
// what mail brings, and play. After each start either all of the last request has happened or nothing of it.
//
// KILLS=500 kills it more often, TEST_SEED=2 at other moments.

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <filesystem>
#include <random>

#include "account/records.h"
#include "battle_ui/text_manager.h"
#include "client/register_records.h"
#include "guilds/records.h"
#include "net/net_runner.h"
#include "net/tav_network.h"
#include "protocol/req_type.h"
#include "server/game/match.h"
#include "server/guilds.h"
#include "server/mail.h"
#include "server/news.h"
#include "server/service.h"
#include "shop/records.h"
#include "startup/console_initializer.h"
#include "support/core.h"

namespace {

// What all players own together, with what lies in their mail.
struct Sums {
  int64_t money = 0, diamonds = 0;
  int64_t chests = 0;  // wooden ones, which can be given away
  int64_t guilds = 0;
  int64_t matches = 0;
  int64_t strays = 0;  // players whose guild doesn't know them, and members who don't know their guild

  Sums operator+(const Sums& other) const {
    return {money + other.money,   diamonds + other.diamonds, chests + other.chests,
            guilds + other.guilds, matches + other.matches,   strays + other.strays};
  }
  bool operator==(const Sums&) const = default;
  friend void PrintTo(const Sums& sums, std::ostream* out) {
    *out << sums.money << " gold, " << sums.diamonds << " diamonds, " << sums.chests << " chests, " << sums.guilds
         << " guilds, " << sums.matches << " matches, " << sums.strays << " strays";
  }
};

constexpr int32_t kWoodenChest = 5000;
// Requests that this test answers itself.
constexpr int32_t kPlayMatch = ReqType::PM_ALIVE;
constexpr int32_t kTellSums = ReqType::PM_CLOSE_NODE;

// ---- the server, a process of its own

Sums SumsOf(LocalServer& server) {
  Sums sums;
  for (auto& [id, player] : server.Players()) {
    sums.money += player->Money();
    sums.diamonds += player->Diamond();
    sums.chests += player->GetCollectionAmount(kWoodenChest);
    for (auto& [gameClassId, record] : player->DataGameRecord) sums.matches += record->PlayCount;
    auto guild = GuildOf(server, *player);
    sums.strays += player->GuildId != 0 && !(guild && guild->IsMember(id));
    sums.guilds += guild && guild->IsCaptain(id);
  }
  auto addItems = [&](const Reward& items) {
    sums.money += items.Get(static_cast<int32_t>(PlayerItemType::Money));
    sums.diamonds += items.Get(static_cast<int32_t>(PlayerItemType::Diamond));
    sums.chests += items.Get(kWoodenChest);
  };
  for (auto& [id, letters] : server.Get<MailService>().saved.Boxes)
    for (auto& letter : letters)
      if (letter.state == MailState::None || letter.state == MailState::Read) addItems(letter.mail->ItemDict);
  for (auto& [id, unheard] : server.Get<NewsService>().saved.Unheard)
    for (auto& news : unheard)
      if (!news.AreItemsGiven) addItems(news.Items);  // He gets them when he hears the news.
  return sums;
}

[[noreturn]] void Serve(const std::filesystem::path& folder, int portPipe) {
  LocalServer server(0, folder);
  server.notesRequests = false;
  server.answers[kTellSums] = [&](auto&) {
    Sums sums = SumsOf(server);
    auto rep = New<LongArrayResponse>();
    rep->Val = {sums.money, sums.diamonds, sums.chests, sums.guilds, sums.matches, sums.strays};
    return rep;
  };
  server.answers[kPlayMatch] = [&](auto& call) {
    auto& match = server.Get<GameService>().CreateMatch({.gameClassId = 1, .seats = {{call.playerId}}});
    while (!match.game->Started) match.Step();
    match.Finish(0);
    return New<ResponseData>();
  };
  int port = server.Port();
  if (write(portPipe, &port, sizeof port) != sizeof port) _exit(1);
  while (true) {
    server.Update();
    usleep(100);
  }
}

// ---- the players

// A whole number from the environment.
int Setting(const char* name, int usual) {
  auto* text = std::getenv(name);
  return text ? std::atoi(text) : usual;
}

struct Kills : testing::Test {
  const std::filesystem::path folder =
      std::filesystem::temp_directory_path() / ("kills_test_" + std::to_string(getpid()));
  std::minstd_rand chance{static_cast<uint32_t>(Setting("TEST_SEED", 1))};
  pid_t process = 0;  // the server's; 0 when it doesn't run
  int port = 0;

  Kills() {
    // Those of the clients. The server, a process of its own, begins its own.
    NetRunner::HasTimer = true;
    NetRunner::HasThreads = true;
    RegisterAllRecords();
    TimeManager::HandleServerTime(LocalServer::Now(), true);
    LoadBuiltInContent();
  }
  ~Kills() override {
    Kill();
    std::filesystem::remove_all(folder);
  }

  void StartServer() {
    int portPipe[2];  // The server writes its port into the second end.
    ASSERT_EQ(pipe(portPipe), 0);
    process = fork();
    if (process == 0) Serve(folder, portPipe[1]);
    close(portPipe[1]);
    ASSERT_EQ(read(portPipe[0], &port, sizeof port), static_cast<ssize_t>(sizeof port)) << "the server doesn't start";
    close(portPipe[0]);
  }
  void Kill() {
    if (process > 0) {
      kill(process, SIGKILL);
      waitpid(process, nullptr, 0);
    }
    process = 0;
  }
  size_t Below(size_t count) { return chance() % count; }
};

// One player's link to the server.
class Client {
 public:
  Client(int port, const Text& login) {
    myLink.NoRegisteredMsgListener = [this](auto& msg) {
      if (auto connected = msg.data.template As<PlayerConnectMsg>()) myPlayer = connected->Player;
    };
    myLink.Connect("127.0.0.1", port, [](auto&, int32_t) {});
    while (!myLink.Connected()) Wait();
    auto auth = New<StringRequest>();
    auth->Val = login;
    auto logIn = New<AAALoginRequest>();
    logIn->AuthInfo = auth;
    auto account = Ask(ReqType::AAA_LOGIN, logIn).As<AAALoginResponse>();
    auto connect = New<PMConnectRequest>();
    connect->PlayerId = id = account->PlayerId;
    connect->Cookie = account->Cookie;
    Ask(ReqType::PM_CONNECT, connect);
    myHandle = LocalServer::kFirstPlayerHandle + id;
  }
  void Send(int32_t reqType, const Payload& req) {
    myAnswer.reset();
    myLink.RPC(myHandle, reqType, req.data, [this](auto& data, int32_t errCode) { myAnswer = {data, errCode}; });
  }
  // The error code of the answer; none while it hasn't come.
  std::optional<int32_t> ErrCodeSoFar() {
    myLink.Update();
    return myAnswer ? std::optional(myAnswer->second) : std::nullopt;
  }
  Ref<GSerializable> Ask(int32_t reqType, const Payload& req) {
    Send(reqType, req);
    while (!ErrCodeSoFar()) Wait();
    return myAnswer->first;
  }
  Sums AskSums() {
    auto sums = Ask(kTellSums, {}).As<LongArrayResponse>()->Val;
    return {sums[0], sums[1], sums[2], sums[3], sums[4], sums[5]};
  }
  // The index of an item among those that the player owned when he came; 0 when he had none.
  int32_t IndexOf(int32_t itemId) const {
    auto& indexes = myPlayer->FindCollectionsById(itemId);
    return indexes.empty() ? 0 : indexes[0];
  }
  static void Wait() { usleep(50); }

  int32_t id = 0;

 private:
  Ref<Player> myPlayer;
  TavNetwork myLink;
  int32_t myHandle = 0;
  std::optional<std::pair<Ref<GSerializable>, int32_t>> myAnswer;
};

struct Deed {
  int32_t reqType;
  Payload req;
  Sums change;  // what it does to the sums; a match brings rewards besides
  bool isMatch = false;
};

// What a player may do. Gifts go to his friend.
std::vector<Deed> DeedsOf(const Client& player, int32_t friendId, int guildNumber) {
  auto guild = New<GuildCreateRequest>();
  guild->GuildName = Format("G{0}", guildNumber);
  guild->GuildIcon = "TeamIcon/1";
  guild->GuildNotice = "";
  auto code = New<PlayerGiftCodeRequest>();
  code->GiftCode = "TUMBLE";
  auto mail = New<PlayerOperateMailRequest>();
  mail->MailState = MailState::Reward;
  auto gift = New<PlayerGiveRequest>();
  gift->PlayerId = friendId;
  gift->Collections = {{player.IndexOf(kWoodenChest), 1}};
  return {{ReqType::PLAYER_CREATE_GUILD, guild, {.money = -2000, .guilds = 1}},
          {ReqType::PLAYER_EXIT_GUILD, {}, {.guilds = -1}},
          {ReqType::PLAYER_BUY_MONEY, 1, {.money = 1000, .diamonds = -50}},
          {ReqType::PLAYER_REDEEM_GIFT_CODE, code, {.diamonds = 50}},
          {ReqType::PLAYER_OPERATE_MAIL, mail, {}},
          {ReqType::PLAYER_GIVE, gift, {}},
          {kPlayMatch, {}, {.matches = 1}, /*isMatch=*/true}};
}

// The error code of the answer, if it comes in time.
std::optional<int32_t> TryDeed(Client& player, const Deed& deed, std::chrono::microseconds patience) {
  player.Send(deed.reqType, deed.req);
  auto until = std::chrono::steady_clock::now() + patience;
  while (true) {
    auto errCode = player.ErrCodeSoFar();
    if (errCode || std::chrono::steady_clock::now() >= until) return errCode;
    Client::Wait();
  }
}

// All of the deed has happened, or nothing of it.
void ExpectAllOrNothing(const Deed& deed, const Sums& before, const Sums& now) {
  EXPECT_EQ(now.strays, 0);
  if (now == before) return;
  if (deed.isMatch) {
    EXPECT_EQ(now.matches, before.matches + 1);
    EXPECT_GE(now.money, before.money);
    EXPECT_EQ(now.guilds, before.guilds);
  } else {
    EXPECT_EQ(now, before + deed.change);
  }
}

TEST_F(Kills, CostNobodyAnythingAndDoubleNothing) {
  constexpr const char* kPlayers[] = {"Ann", "Bea", "Cid", "Dan"};
  const int kills = Setting("KILLS", 20);
  StartServer();
  for (auto* name : kPlayers) Client(port, name);
  const int32_t eve = Client(port, "Eve").id;

  int unanswered = 0;  // deeds during which the server was killed before it answered
  int changes = 0;
  for (int round = 0; round < kills && !HasFailure(); ++round) {
    Client player(port, kPlayers[Below(std::size(kPlayers))]);
    const auto deeds = DeedsOf(player, eve, /*guildNumber=*/round + 1);
    // Some deeds are done in peace. In the last one the server is killed.
    for (int left = static_cast<int>(Below(4)); left >= 0; --left) {
      bool isKilled = left == 0;
      auto& deed = deeds[Below(deeds.size())];
      Sums before = player.AskSums();
      auto errCode = TryDeed(player, deed, std::chrono::microseconds(isKilled ? Below(4000) : 10'000'000));
      if (isKilled) {
        Kill();
        errCode = player.ErrCodeSoFar();  // The answer may have been on its way.
        StartServer();
      }
      Sums now = isKilled ? Client(port, "Eve").AskSums() : player.AskSums();

      SCOPED_TRACE(fmt::format("round {}, request {}, answer {}", round, ReqType::ToString(deed.reqType),
                               errCode ? std::to_string(*errCode) : "none"));
      ExpectAllOrNothing(deed, before, now);
      bool hasHappened = now != before;
      // Other codes below 100 are the link's own: it has broken.
      bool isAnswered = errCode && (*errCode == 0 || *errCode >= NetCore::ErrCode::ERR_USR_START);
      if (isAnswered && deed.change != Sums()) EXPECT_EQ(hasHappened, *errCode == 0);
      if (isKilled && !isAnswered) ++unanswered;
      if (hasHappened) ++changes;
    }
  }
  EXPECT_GT(changes, kills / 4);
  std::printf("%d kills, %d of them before the answer; %d changes\n", kills, unanswered, changes);
}

}  // namespace
