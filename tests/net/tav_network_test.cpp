/*
 * Tests TavNetwork without sockets, on connections that do only what a test tells them. Network
 * makes a Client for each connection and keeps it, so Last is the newest one. Tell queues a
 * message as if it had arrived, and the network acts on it at the next Update. The callbacks write
 * their name and error code to `heard`, which shows both the outcome and the order. Time comes
 * from two places: NetClock for connecting and FrameTime for waiting replies.
 */
#include "net/tav_network.h"

#include <gtest/gtest.h>

#include "core/log.h"
#include "engine/frame_time.h"
#include "engine/world.h"
#include "net/net_clock.h"
#include "protocol/records.h"

namespace {

using Type = NetCore::NetMessageType;
using Err = NetCore::ErrCode;

// A connection that does what the test says.
struct Client : ITavNetClient {
  // With `takes` false, Send refuses the message and records nothing.
  bool kcp, connected = false, takes = true;
  std::vector<std::pair<int32_t, int32_t>> sent;  // tag and session
  explicit Client(bool kcp) : kcp(kcp) {}
  bool IsConnected() const override { return connected; }
  void Connect(const std::string&, int) override {}
  bool Send(int32_t, int32_t tag, int32_t session, const GSerializable*) override {
    if (takes) sent.emplace_back(tag, session);
    return takes;
  }
  // `connected` changes at once, but the network reads the message only at its next Update. In
  // between the two can disagree, as on a real connection.
  void Tell(int32_t tag, int32_t session = 0) {
    if (tag == Type::CONNECTED) connected = true;
    if (tag == Type::DISCONNECTED) connected = false;
    MessageQueue.Enqueue({tag, session});
  }
};

struct Network : TavNetwork {
  std::vector<std::shared_ptr<Client>> clients;
  std::string heard;
  Network(int mode = 0) {
    Init({.dpMode = mode});
    CloseListener = [this](auto&) { heard += "closed "; };
    ErrorListener = [this](auto&) { heard += "error "; };
  }
  std::shared_ptr<ITavNetClient> CreateClient(bool kcp) override {
    return clients.emplace_back(std::make_shared<Client>(kcp));
  }
  Client& Last() { return *clients.back(); }
  // Makes a callback that writes its name and the code, so "a" answered with 0 gives "a0 ".
  NetCore::NetCallBack Says(std::string what) {
    return [this, what](auto&, int32_t errcode) { heard += what + std::to_string(errcode) + ' '; };
  }
  // Clears `heard` at the end, so a test doesn't see the "on0 " of its own preparation.
  void Link() {
    Connect("a", 1, Says("on"));
    Last().Tell(Type::CONNECTED);
    Update();
    heard.clear();
  }
  void Pass(double seconds) {
    NetClock::Advance(seconds);
    Update();
  }
};

// The sign sits above the lower 27 bits. In a reply those bits hold the session of the request,
// and the message's own session field carries the error code.
constexpr int32_t kReply = NetCore::TAG_SIGN::REPLY << 27;

TEST(TavNetwork, RepliesFindTheirRequest) {
  Network network;
  network.RPC(1, 1000, nullptr, network.Says("none"));
  // Without a connection the callback is run before RPC returns, with no Update needed.
  EXPECT_EQ(network.heard, "none11 ");
  network.Link();
  network.RPC(1, 1000, nullptr, network.Says("a"));
  network.RPC(1, 1001, nullptr, network.Says("b"));
  auto sent = network.Last().sent;
  EXPECT_EQ(sent[0].first, 1000 | 0xA000000);
  EXPECT_EQ(sent[1].second, sent[0].second + 1);
  EXPECT_GE(sent[0].second, 0x800000);
  // The second request is answered first, which shows that replies are matched by session and not
  // by order.
  network.Last().Tell(sent[1].second | kReply, 207);
  network.Last().Tell(sent[1].second | kReply, 0);  // again: nobody waits any more
  network.Last().Tell(sent[0].second | kReply, 0);
  network.Update();
  EXPECT_EQ(network.heard, "b207 a0 ");

  network.heard.clear();
  network.Last().takes = false;
  network.RPC(1, 1000, nullptr, network.Says("long"));
  // A message that the connection won't take fails at once and isn't left waiting for a reply.
  EXPECT_EQ(network.heard, "long5 ");
}

TEST(TavNetwork, PushesFindTheirListener) {
  Network network;
  for (int type : {11000, 11000, 0x1000000, -1})  // only the first counts
    network.RegisterUsrMessage(type, [&, type](auto& msg) { network.heard += std::to_string(msg.msgType()) + ' '; });
  // An exception in one listener must not keep the messages behind it from being delivered.
  network.RegisterUsrMessage(11001, [](auto&) { throw AccessError("broken"); });
  EXPECT_TRUE(network.GetMsgListener(11000));
  EXPECT_FALSE(network.GetMsgListener(11002));
  network.Link();
  // Only the plain 11000 is heard. 11001 throws, 11002 has no listener, 11000 with a sign bit is
  // no push, and the heartbeat isn't passed on.
  for (int32_t tag : {11001, 11002, 11000, 11000 | 1 << 27, static_cast<int32_t>(Type::HEART_BEAT)})
    network.Last().Tell(tag);
  network.Update();
  EXPECT_EQ(network.heard, "11000 ");
  // Takes the types without a listener of their own. Until it is set they are dropped without a
  // word.
  network.NoRegisteredMsgListener = [&](auto& msg) { network.heard += "other" + std::to_string(msg.msgType()) + ' '; };
  network.Last().Tell(11002);
  network.Update();
  EXPECT_EQ(network.heard, "11000 other11002 ");
}

TEST(TavNetwork, ALostConnectionFailsWhatWaitsAndDropsWhatFollows) {
  Network network;
  network.RegisterUsrMessage(11000, [&](auto&) { network.heard += "push "; });
  network.Link();
  network.RPC(1, 1000, nullptr, network.Says("a"));
  network.Last().Tell(Type::DISCONNECTED);
  // Queued behind the loss and read in the same Update, yet it must not reach its listener.
  network.Last().Tell(11000);
  network.Update();
  // The waiting request fails before the close is told.
  EXPECT_EQ(network.heard, "a12 closed ");
  EXPECT_FALSE(network.Connected());
}

TEST(TavNetwork, ARequestThatIsNeverAnsweredFailsInTheEndAndTheLinkStays) {
  Network network;
  network.Link();
  network.RPC(1, 1000, nullptr, network.Says("a"));
  // Leaves the first request two seconds of its time, while the second starts with all of it.
  FrameTime::realNow += NetRpc::kReplyTimeOut - 2;
  network.RPC(1, 1000, nullptr, network.Says("b"));
  network.Update();
  EXPECT_EQ(network.heard, "");
  // One very long frame must not use up the waiting time, since no reply could have been read
  // during it.
  World::RunFrame(600);  // The device has slept.
  network.Update();
  EXPECT_EQ(network.heard, "");
  World::RunFrame(0.1);
  // These two seconds take the first request to its limit, while the second has most of its time
  // left.
  FrameTime::realNow += 2;
  network.Update();
  // A further Update shows that the failure is told only once.
  network.Update();
  EXPECT_EQ(network.heard, "a7 ");
  EXPECT_TRUE(network.Connected());
}

TEST(TavNetwork, AnAnswerToClosingMayConnectAnew) {
  Network network;
  network.Link();
  // Close runs this callback, which opens a new connection while older requests are still waiting
  // to be failed. The new request must not be failed with them.
  network.RPC(1, 1000, nullptr, [&](auto&, int32_t) {
    network.Connect("b", 2, network.Says("again"));
    // The new request is sent before CONNECTED is read, so the connection has to count as open
    // already.
    network.Last().connected = true;
    network.RPC(1, 1001, nullptr, network.Says("b"));
  });
  network.RPC(1, 1000, nullptr, [](auto&, int32_t) { throw AccessError("broken"); });
  network.RPC(1, 1000, nullptr, network.Says("last"));
  network.Close();
  // The request after the throwing one is still told. Closing by hand doesn't call CloseListener,
  // so there is no "closed ".
  EXPECT_EQ(network.heard, "last12 ");
  ASSERT_EQ(network.clients.size(), 2u);
  network.Last().Tell(Type::CONNECTED);
  network.Last().Tell(network.Last().sent[0].second | kReply);
  network.Update();
  EXPECT_EQ(network.heard, "last12 again0 b0 ");
}

TEST(TavNetwork, ALossIsNotTakenForThatOfTheNextConnection) {
  Network network;
  network.Link();
  network.RPC(1, 1000, nullptr, [&](auto&, int32_t) { network.Connect("b", 2, nullptr); });
  network.Last().Tell(Type::DISCONNECTED);
  network.Update();
  // The callback has connected anew by the time the loss would be told, so "closed " would wrongly
  // speak of the new connection.
  EXPECT_EQ(network.heard, "");
  EXPECT_EQ(network.clients.size(), 2u);
}

TEST(TavNetwork, AConnectEndsInTime) {
  Network network;
  network.Connect("a", 1, network.Says("on"));
  // A second Connect while the first is under way changes nothing: the address stays "a" and its
  // callback isn't called.
  network.Connect("b", 1, network.Says("second"));
  EXPECT_EQ(network.Config().ip, "a");
  network.Pass(9.9);
  // After 10.1 s nothing has been told. The error comes with the next Update, and the 20 s after
  // that add no second one.
  network.Pass(0.2);
  EXPECT_EQ(network.heard, "");
  network.Pass(0);
  network.Pass(20);
  EXPECT_EQ(network.heard, "error ");
  NetClock::Resume();
}

TEST(TavNetwork, TriesKcpAndFallsBackToTcp) {
  for (bool refused : {true, false}) {
    Network network(2);
    network.Connect("a", 1, network.Says("on"));
    EXPECT_TRUE(network.Last().kcp);
    // KCP can fail in two ways, by a refusal or by silence beyond the time limit. Both have to
    // lead to TCP without an error being heard.
    if (refused)
      network.Last().Tell(Type::DISCONNECTED);
    else
      network.Pass(11);
    network.Pass(0);
    EXPECT_FALSE(network.Last().kcp);
    // The second try has time of its own. With the silent KCP, 20 s have passed by now and the
    // link can still be made.
    network.Pass(9);
    network.Last().Tell(Type::CONNECTED);
    network.Update();
    EXPECT_EQ(network.heard, "on0 ");
    network.Close();
    network.Connect("a", 1, network.Says("on"));
    EXPECT_FALSE(network.Last().kcp) << "until someone resets it";
    // A loss over TCP has nothing left to fall back to, so it is told as closed.
    network.Last().Tell(Type::DISCONNECTED);
    network.Update();
    EXPECT_EQ(network.heard, "on0 closed ");
  }
  NetClock::Resume();
}

TEST(TavNetwork, ATrialCountsForItsOwnConnectionOnly) {
  Network network(2);
  network.Link();
  EXPECT_EQ(network.ModeOverride, 1);
  network.Close();
  EXPECT_EQ(network.ModeOverride, -1);
  network.Connect("a", 1, nullptr);
  // Closed while KCP was still being tried. If that trial outlived its connection, the loss below
  // would start a fallback and not be told.
  network.Close();
  network.Config().dpMode = 0;
  network.Connect("a", 1, nullptr);
  network.Last().Tell(Type::DISCONNECTED);
  network.Update();
  EXPECT_EQ(network.heard, "closed ");
}

}  // namespace
