// What connections carry, and how soon, over this device's own loopback.
#include <benchmark/benchmark.h>

#include <algorithm>
#include <chrono>
#include <thread>

#include "net/net_listener.h"
#include "net/push.h"
#include "protocol/msg_type.h"
#include "protocol/records.h"

namespace {

// Measures three things: how many bytes a server can push to a client, how long a request takes to
// be answered, and what it costs to hand out pushes that have already been received. For the first
// two, Link holds both ends in one process, and the benchmark's own thread turns them through
// their Update methods. SmallPush needs no connection: it puts a stub in place of the client and
// fills its message queue directly.
struct Link {
  TavNetwork network;
  NetListener listener;
  bool connected = false;

  // `mtu` 0: over TCP.
  Link(int mtu, NetListener::Handler handler) : listener(std::move(handler)) {
    RegisterProtocolRecords();
    if (mtu) listener.kcpMTU = mtu;
    // Port 0 lets the system choose a free one, so Port() is asked only after this call.
    listener.Listen(0);
    network.Init({.dpMode = mtu ? 1 : 0, .kcpMTU = mtu});
    // The constructor returns only when the client has its answer and the listener has its peer,
    // because Throughput takes the first peer right away. The callback holds this, so a Link must
    // stay where it was made.
    network.Connect("127.0.0.1", listener.Port(), [this](auto&, int32_t) { connected = true; });
    while (!connected || listener.Peers().empty()) Update();
  }
  void Update() {
    network.Update();
    listener.Update();
  }
};

Ref<StringMsg> MessageOf(size_t size) {  // with a text of so many bytes
  auto msg = New<StringMsg>();
  msg->Val = std::string(size, 'x');
  return msg;
}

// From the server, as a client has only so many turns a second.
void Throughput(benchmark::State& state) {
  int64_t arrived = 0, sent = 0;
  Link link(static_cast<int>(state.range(0)), /*handler=*/nullptr);
  // Nothing here registers a handler for type 1000, so the pushes end up in this listener and are
  // counted.
  link.network.NoRegisteredMsgListener = [&](auto&) { ++arrived; };
  auto size = static_cast<size_t>(state.range(1));
  auto msg = MessageOf(size);
  // With 60000 bytes that is 8 messages, with 1000 bytes 524. The lower limit of 1 keeps the loop
  // going for a message larger than the whole allowance.
  int64_t mostOnTheWay = std::max<int64_t>(1, (1 << 19) / static_cast<int64_t>(size));  // messages, together 512 KB
  for (auto _ : state) {
    link.listener.Peers()[0]->Push(1000, msg);
    ++sent;
    while (sent - arrived > mostOnTheWay) link.network.Update();
  }
  while (arrived < sent) link.network.Update();
  state.SetBytesProcessed(sent * static_cast<int64_t>(size));
}
BENCHMARK(Throughput)
    ->ArgNames({"mtu", "bytes"})
    ->ArgsProduct({{0, 450, 1400}, {60'000, 1000}})
    ->UseRealTime()
    ->MinTime(1);

void RoundTrip(benchmark::State& state) {
  using Clock = std::chrono::steady_clock;
  // Echoes the data of a request of type 1000 and ignores anything else.
  Link link(static_cast<int>(state.range(0)), [](NetPeer& peer, const NetCore::NetMessage& msg) {
    if (msg.msgType() == 1000) peer.Reply(msg, msg.data);
  });
  std::vector<double> times;
  for (auto _ : state) {
    auto start = Clock::now();
    bool answered = false;
    // The callback refers to a local flag, which is why the loop below waits for it before the
    // iteration ends.
    link.network.RPC(210, 1000, MessageOf(20), [&](auto&, int32_t) { answered = true; });
    while (!answered) link.Update();
    times.push_back(std::chrono::duration<double, std::micro>(Clock::now() - start).count());
    // This pause is part of the benchmark's own real time, so the round trip is to be read from
    // the two counters, whose samples are taken before it.
    std::this_thread::sleep_for(std::chrono::milliseconds(5));  // Requests come one by one, each in its turn.
  }
  std::sort(times.begin(), times.end());
  // Indexes into the sorted samples: of 200, the median is number 100 and the 99th percentile
  // number 198, counted from 0.
  state.counters["median_us"] = times[times.size() / 2];
  state.counters["p99_us"] = times[times.size() * 99 / 100];
}
BENCHMARK(RoundTrip)->ArgName("mtu")->Arg(0)->Arg(450)->UseRealTime()->MinTime(3);

size_t sHeard = 0;
// The added 1 makes each call leave a trace even when the value is 0.
void MsgHeard(const IntMsg& msg) { sHeard += static_cast<size_t>(msg.Val) + 1; }
PLAYER_PUSH(PLAYER_BLOCK_LIST_UPDATE, MsgHeard)

// What a received push costs the main thread up to the end of its handler, its record being read already.
void SmallPush(benchmark::State& state) {
  // Says it is connected and accepts whatever is sent without doing anything, so no socket takes
  // part in the timing.
  struct Client : ITavNetClient {
    bool IsConnected() const override { return true; }
    void Connect(const std::string&, int) override {}
    bool Send(int32_t, int32_t, int32_t, const GSerializable*) override { return true; }
  };
  struct Network : TavNetwork {
    // Hands out the one stub that the benchmark also holds, so that it can reach the queue the
    // network reads from.
    std::shared_ptr<ITavNetClient> CreateClient(bool) override { return client; }
    std::shared_ptr<Client> client = std::make_shared<Client>();
  } network;
  network.Connect("", 0, nullptr);
  TavNetwork game;
  Push::RegisterAll(network, game);
  constexpr int kPushes = 1000;
  for (auto _ : state) {
    // Filling the queue and creating the records is left out of the time.
    state.PauseTiming();
    for (int i = 0; i < kPushes; ++i)
      network.client->MessageQueue.Enqueue({MsgType::PLAYER_BLOCK_LIST_UPDATE, 0, New<IntMsg>()});
    state.ResumeTiming();
    network.Update();
  }
  // Counts pushes instead of iterations, which gives a rate for single pushes.
  state.SetItemsProcessed(state.iterations() * kPushes);
}
BENCHMARK(SmallPush);

}  // namespace
