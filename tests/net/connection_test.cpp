// Clients and servers over real sockets.
#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <ctime>

#include "core/log.h"
#include "net/heart_beat.h"
#include "net/net_clock.h"
#include "net/net_listener.h"
#include "net/tav_network.h"
#include "protocol/records.h"

namespace {

using Type = NetCore::NetMessageType;

struct Connections : testing::TestWithParam<int> {
  TavNetwork network;
  std::string heard, served;  // what the client and the server noticed
  NetListener listener{[this](NetPeer& peer, const NetCore::NetMessage& msg) { OnMessage(peer, msg); }};
  std::function<void(NetPeer&, const NetCore::NetMessage&)> OnRequest;

  Connections() {
    RegisterProtocolRecords();
    NetClock::Advance(0);
    network.CloseListener = network.ErrorListener = [this](auto&) { heard += "closed "; };
    network.RegisterUsrMessage(11000, [this](auto& msg) { heard += msg.data.template To<StringMsg>().Val + ' '; });
  }
  ~Connections() override { NetClock::Resume(); }

  void OnMessage(NetPeer& peer, const NetCore::NetMessage& msg) {
    if (msg.GetSign() == NetCore::TAG_SIGN::REQUEST)
      OnRequest(peer, msg);
    else if (msg.msgTagType == 0x2000000)
      served += "greeted ";
    else if (msg.msgType() == Type::HEART_BEAT)
      served += "beat ";
    else if (msg.msgType() == Type::DISCONNECTED)
      served += "left ";
  }
  // Lets both ends work until it has happened; the limit only ends a test that fails.
  template <class F>
  bool Until(F happened) {
    auto end = std::chrono::steady_clock::now() + std::chrono::seconds(20);
    for (; !happened(); std::this_thread::yield()) {
      if (std::chrono::steady_clock::now() > end) return false;
      network.Update();
      listener.Update();
    }
    return true;
  }
  bool UntilHeard(std::string_view what) {
    return Until([&] { return heard == what; });
  }
  bool UntilServed(std::string_view what) {
    return Until([&] { return served == what && !listener.Peers().empty() == !served.ends_with("left "); });
  }
  void Link(int mode, bool tcp = true, bool kcp = true, const char* host = "127.0.0.1") {
    ASSERT_TRUE(listener.Listen(0, tcp, kcp));
    network.Init({.dpMode = mode});
    network.Connect(host, listener.Port(), [this](auto&, int32_t) { heard += "on "; });
    ASSERT_TRUE(UntilHeard("on ") && UntilServed(network.ModeOverride == 1 || mode == 1 ? "greeted " : ""));
    heard = served = "";
  }
  static Ref<StringMsg> Said(const std::string& text) {
    auto msg = New<StringMsg>();
    msg->Val = text;
    return msg;
  }
};

TEST_P(Connections, CarryRequestsRepliesAndPushes) {
  Link(GetParam(), true, true, GetParam() == 0 ? "localhost" : "127.0.0.1");  // a name is looked up
  OnRequest = [](NetPeer& peer, const NetCore::NetMessage& msg) {
    EXPECT_EQ(msg.handle, 210);
    peer.Reply(msg, msg.data, 7);
    peer.Push(11000, Said("news"));
  };
  std::string text(60'000, 'x');
  for (int i = 0; i < 20; ++i) {
    network.RPC(210, 1000, Said(text + std::to_string(i)), [&, i](auto& reply, int32_t errcode) {
      EXPECT_EQ(errcode, 7);
      EXPECT_EQ(reply.template To<StringMsg>().Val, text + std::to_string(i));
      heard += std::to_string(i) + ' ';
    });
  }
  std::string expected;
  for (int i = 0; i < 20; ++i) expected += std::to_string(i) + " news ";
  EXPECT_TRUE(UntilHeard(expected)) << heard;
}

TEST_P(Connections, LiveByAnswersNotByPushes) {
  Link(GetParam());
  auto& peer = *listener.Peers()[0];
  peer.AnswersHeartBeats = false;
  NetClock::Advance(11);
  EXPECT_TRUE(UntilServed("beat "));
  peer.SendFrame(0, HeartBeat::ANSWER_TAG, 0, nullptr);
  peer.Push(11000, Said("news"));
  EXPECT_TRUE(UntilHeard("news "));
  NetClock::Advance(11);
  EXPECT_TRUE(UntilServed("beat beat "));
  peer.Push(11000, Said("news"));
  EXPECT_TRUE(UntilHeard("news news "));
  NetClock::Advance(2);
  EXPECT_TRUE(UntilHeard("news news closed "));
}

// KCP has no word for it: who is left only notices the silence.
TEST_P(Connections, EndAfterTheLastMessage) {
  Link(GetParam());
  auto peer = listener.Peers()[0];
  peer->Push(11000, Said("kicked"));
  peer->Close();
  EXPECT_TRUE(Until([&] { return heard.starts_with("kicked "); }));
  if (GetParam() == 1) NetClock::Advance(13);
  EXPECT_TRUE(UntilHeard("kicked closed "));
  EXPECT_TRUE(UntilServed("left "));

  heard = served = "";
  network.Connect("127.0.0.1", listener.Port(), [this](auto&, int32_t) { heard = "on "; });
  EXPECT_TRUE(UntilHeard("on ") && UntilServed(GetParam() == 1 ? "greeted " : ""));
  network.Close();
  if (GetParam() == 1) NetClock::Advance(31);
  EXPECT_TRUE(Until([&] { return served.ends_with("left "); }));
}

TEST_P(Connections, EndWithBytesThatAreNoFrame) {
  Link(GetParam());
  listener.Peers()[0]->SendBytes(std::vector<uint8_t>(12, 1));
  EXPECT_TRUE(Until([&] { return heard.starts_with("closed "); })) << heard;
}

TEST_P(Connections, AreRefusedWhereNobodyListens) {
  ASSERT_TRUE(listener.Listen(0, GetParam() == 1, GetParam() == 0));  // the other kind only
  network.Init({.dpMode = GetParam()});
  network.Connect("127.0.0.1", listener.Port(), nullptr);
  EXPECT_TRUE(UntilHeard("closed "));
}

TEST_F(Connections, FallBackToTcpWhereKcpIsRefused) {
  Link(2, true, false);
  EXPECT_EQ(network.ModeOverride, 0);
}

// Whoever asks for more than the server can answer at once waits for it himself.
TEST_P(Connections, TakeTurnsWithAFlood) {
  Link(GetParam());
  TavNetwork flood;
  flood.Init({.dpMode = GetParam()});
  bool isLinked = false;
  flood.Connect("127.0.0.1", listener.Port(), [&](auto&, int32_t) { isLinked = true; });
  ASSERT_TRUE(Until([&] {
    flood.Update();
    return isLinked && listener.Peers().size() == 2 && served == (GetParam() == 1 ? "greeted " : "");
  }));

  std::string answered;
  OnRequest = [&](NetPeer&, const NetCore::NetMessage& msg) {
    answered += msg.data.To<StringMsg>().Val;
    NetClock::Advance(0.01);  // It takes long to answer.
  };
  auto arrive = [] {
    while (FramedConnection::FramesOnTheWay > 0) std::this_thread::yield();
  };
  auto ignore = [](auto&, int32_t) {};
  FramedConnection::FramesOnTheWay = 0;
  for (int i = 0; i < 100; ++i) flood.RPC(210, 1000, Said("x"), ignore);
  arrive();
  network.RPC(210, 1000, Said("!"), ignore);
  arrive();
  for (int i = 0; i < 3; ++i) listener.Update();
  EXPECT_EQ(answered, "x!x");
}

// No real client sends so much. Whoever does can neither keep the server busy nor pass it all on to other players.
TEST_P(Connections, HaveSoManyTurnsASecond) {
  Link(GetParam());
  int answered = 0;
  OnRequest = [&](NetPeer&, const NetCore::NetMessage&) { ++answered; };
  for (int i = 0; i < 5000; ++i) network.RPC(210, 1000, nullptr, nullptr);
  double end = NetClock::Now() + 0.3;
  Until([&] { return NetClock::Now() > end; });
  EXPECT_GT(answered, 500);
  EXPECT_LT(answered, 1000);
}

INSTANTIATE_TEST_SUITE_P(OverTcpAndKcp, Connections, testing::Values(0, 1));

static bool ConnectTo(const NetListener& listener, int client) {
  sockaddr_in address{};
  address.sin_family = AF_INET;
  address.sin_port = htons(static_cast<uint16_t>(listener.Port()));
  address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  return connect(client, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
}

TEST_F(Connections, EndWhenNobodyReadsTheAnswers) {
  ASSERT_TRUE(listener.Listen(0, true, false));
  int client = socket(AF_INET, SOCK_STREAM, 0);
  ASSERT_TRUE(ConnectTo(listener, client));
  ASSERT_TRUE(Until([&] { return listener.Peers().size() == 1; }));
  auto peer = listener.Peers()[0];
  auto msg = Said(std::string(60'000, 'x'));
  for (int i = 0; i < 1000 && peer->IsConnected(); ++i) {
    peer->Push(11000, msg);
    usleep(100);
  }
  EXPECT_TRUE(Until([&] { return served == "left "; }));
  close(client);
}

TEST_F(Connections, WithoutAPlayerMakeRoom) {
  constexpr size_t kMost = 400;
  ASSERT_TRUE(listener.Listen(0, true, false));
  std::vector<int> clients;
  auto add = [&] {
    clients.push_back(socket(AF_INET, SOCK_STREAM, 0));
    ASSERT_TRUE(ConnectTo(listener, clients.back()));
  };
  while (clients.size() < kMost) add();
  ASSERT_TRUE(Until([&] { return listener.Peers().size() == kMost; }));
  auto player = listener.Peers()[0], idle = listener.Peers()[1];
  player->HasPlayer = true;
  add();
  EXPECT_TRUE(Until([&] { return !idle->IsConnected() && listener.Peers().size() == kMost; }));
  EXPECT_TRUE(player->IsConnected());
  for (int client : clients) close(client);
}

// A process may have so many files and sockets open and no more.
TEST_F(Connections, WaitQuietlyWhileNoneCanBeAccepted) {
  ASSERT_TRUE(listener.Listen(0, true, false));
  int client = socket(AF_INET, SOCK_STREAM, 0);
  std::vector<int> others;
  for (int other; (other = open("/dev/null", O_RDONLY)) >= 0;) others.push_back(other);
  ASSERT_TRUE(ConnectTo(listener, client));

  std::clock_t before = std::clock();
  usleep(300'000);
  double secondsOfWork = static_cast<double>(std::clock() - before) / CLOCKS_PER_SEC;
  EXPECT_LT(secondsOfWork, 0.1);
  for (int other : others) close(other);
  EXPECT_TRUE(Until([&] { return listener.Peers().size() == 1; }));
  close(client);
}

}  // namespace
