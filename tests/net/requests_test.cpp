/*
 * Sends requests through the routes of GameNetUtils to a local server whose replies each test sets
 * in `server.answers`. The fixture writes what the event manager, the error hook and the callbacks
 * report into one string, so a test compares the whole order of events at once. Ask makes its
 * requests and then runs client and server until the responses match the requests in number. The
 * later tests look at what reaches the server instead: the time in a match request, the ping
 * report and the lines of the log.
 */
#include "core/time_manager.h"
#include "net/connection_requests.h"
#include "net/my_event_manager.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "session.h"

namespace {

// Tells the time of the device; the server's own clock is the client's here.
struct TimedReply : GameResponseData {
  // Set while the reply is being written, so a handler can return a bare record and needn't fill
  // in the time.
  void OnBeforeSerialize() override { NowTime = DateTime::Now().TotalMilliseconds(); }
};

using NetError = NetCore::ErrCode;

// `heard` gets an opening bracket for a request, a closing one for its response, and in between
// whatever the callbacks and the error hook say.
struct Requests : Online {
  std::string heard;

  void SetUp() override {
    Online::SetUp();
    MyEventManager::OnRpc.Add(this, [this](int32_t) { heard += "( "; });
    MyEventManager::OnRpcResponse.Add(this, [this](int32_t) { heard += ") "; });
    NetHooks::ShowError = [this](int32_t errCode) { heard += fmt::format("shown {} ", errCode); };
  }
  // The events are static and outlive the fixture, but their listeners hold `this`, so they have
  // to go before it does. OnPing is cleared here for the one test that listens to it.
  void TearDown() override {
    MyEventManager::OnRpc.RemoveAll(this);
    MyEventManager::OnRpcResponse.RemoveAll(this);
    MyEventManager::OnPing.RemoveAll(this);
    Online::TearDown();
  }
  // What is heard of the requests that `ask` makes.
  std::string Ask(const std::function<void()>& ask) {
    heard.clear();
    ask();
    auto count = [this](char which) { return std::ranges::count(heard, which); };
    // The opening brackets are there by now, as `ask` has run. A request without a response fails
    // here when Until gives up.
    EXPECT_TRUE(Until([&] { return count('(') == count(')'); }));
    return heard;
  }
};

TEST_F(Requests, WhatComesOfAReply) {
  Enter();
  int32_t errCode = 0;
  // The handler holds `errCode` by reference, so the test changes the outcome of later calls
  // without setting a new handler. A Val of 7 comes back as 8.
  server.answers[ReqType::PLAYER_LIKE] = [&](ServerFront::Call& call) {
    auto rep = New<IntResponse>();
    rep->Val = static_cast<int32_t>(call.Get("Val").AsInteger()) + 1;
    call.errCode = errCode;
    return rep;
  };
  static auto& route = GameNetUtils::PlayerRPC;
  auto value = [this](const IntResponse& rep) { heard += fmt::format("value {} ", rep.Val); };
  // Asks for another record than the server sends, an IntResponse, so the reference is empty even
  // when the code is 0.
  auto maybe = [this](const Ref<StringResponse>& rep, int32_t code) {
    heard += fmt::format("{} {} ", bool(rep), code);
  };

  // Each Ask clears `heard` and returns a copy, so the joined text has this order whichever call
  // is made first.
  auto all = [&] {
    return Ask([&] { route(ReqType::PLAYER_LIKE, 7, ShowError, value); }) +
           Ask([&] { route(ReqType::PLAYER_LIKE, 7, IgnoreError, value); }) +
           Ask([&] { route(ReqType::PLAYER_LIKE, 7, maybe); });
  };
  EXPECT_EQ(all(), "( value 8 ) ( value 8 ) ( false 0 ) ");
  errCode = ErrCode::PLAYER_MAX_FOLLOWER;
  // With an error the value callback is skipped. ShowError passes the code to the hook,
  // IgnoreError drops it, and the callback that takes a code is given it.
  EXPECT_EQ(all(), "( shown 435 ) ( ) ( false 435 ) ");
  errCode = 0;
  // A reply that lacks what the request needs of it is logged, and the player's input goes on.
  EXPECT_EQ(Ask([&] { route(ReqType::PLAYER_LIKE, 7, ShowError, [](const StringResponse&) { FAIL(); }); }), "( ) ");
  EXPECT_EQ(logged.Errors().size(), 1u);
}

TEST_F(Requests, WithoutAServiceToSendThemTo) {
  // Nothing has been linked yet, so each route fails with 11 before it returns: no frame runs
  // ahead of the comparison. No bracket is heard either, as the request isn't announced.
  for (auto* route : {&GameNetUtils::PlayerRPC, &GameNetUtils::PlayerManagerRpc, &GameNetUtils::GameManagerRpc,
                      &GameNetUtils::GameRPC})
    (*route)(ReqType::PLAYER_LIKE, {}, [this](int32_t errCode) { heard += fmt::format("{} ", errCode); });
  EXPECT_EQ(heard, "11 11 11 11 ");
}

TEST_F(Requests, OfTheMatchCarryTheTimeAndSetTheClock) {
  EnterMatch();
  std::vector<int64_t> pings;
  MyEventManager::OnPing.Add(this, [&](int64_t ms) { pings.push_back(ms); });
  int64_t sent = 0;
  server.answers[ReqType::GAME_STOP] = [&](ServerFront::Call& call) {
    sent = call.Get("Time").AsInteger();
    // The reply takes 125 ms by the client's network clock, which is the ping expected below.
    NetClock::Advance(0.125);
    return New<TimedReply>();
  };
  TimeManager::TimeOffset = 1'000'000;  // too far ahead
  int64_t before = TimeManager::GetTime();

  NetClock::Advance(0);
  auto stop = [&](bool watching) {
    // While a video is being watched the reply still gives a ping but leaves the offset alone.
    // This is why there are two pings and only one correction.
    me->IsWatchingVideo = watching;
    bool answered = false;
    GameNetUtils::GameRPC(ReqType::GAME_STOP, New<GameRequestData>(), [&] { answered = true; });
    EXPECT_TRUE(Until([&] { return answered; }));
  };
  stop(true);
  EXPECT_GE(sent, before);
  EXPECT_EQ(TimeManager::TimeOffset, 1'000'000);
  stop(false);
  // One reply moves the clock by 50 at most, though the offset is about 1,000,000 too large.
  EXPECT_EQ(TimeManager::TimeOffset, 1'000'000 - 50);
  EXPECT_EQ(pings, (std::vector<int64_t>{125, 125}));
}

TEST_F(Requests, PingReportAveragesItsBuckets) {
  EnterMatch();
  Json count, time;
  server.answers[ReqType::GAME_PING_RECORD] = [&](ServerFront::Call& call) {
    for (auto* i : {"1", "2", "3"}) {
      count[i] = call.Get(std::string("Count") + i);
      time[i] = call.Get(std::string("AvgTime") + i);
    }
    return New<GameResponseData>();
  };
  auto report = [&](const List<int32_t>& counts, const List<float>& times) {
    count = time = {};
    OperPingReport::DoOperation(7, 8, 9, counts, times);
    // A null `count` means that the handler hasn't run since the reset above.
    return Until([&] { return !count.IsNull(); }) ? count.ToString() + time.ToString() : "";
  };
  // The second list holds sums, and the averages are 10 / 4 = 2.5 and 3 / 2 = 1.5. A bucket with
  // no pings gives 0 and isn't divided.
  EXPECT_EQ(report({0, 4, 2}, {0, 10, 3}), R"({"1":0,"2":4,"3":2}{"1":0,"2":2.5,"3":1.5})");
  // Buckets that the lists don't reach are sent as zeros.
  EXPECT_EQ(report({2}, {3}), R"({"1":2,"2":0,"3":0}{"1":1.5,"2":0,"3":0})");
}

TEST_F(Requests, ErrorsGoToTheServersLog) {
  std::vector<std::string> lines;
  server.answers[ReqType::CLIENT_LOG] = [&](ServerFront::Call& call) {
    lines.push_back(call.Get("Msg").AsString());
    return New<ResponseData>();
  };
  LogUtils::Error("before there is a player");
  Enter();
  LogUtils::Warn("no error");
  // Integer division makes the first message 600 characters long and the other 29 empty, since 599
  // / 600 is 0.
  for (size_t length = 600; length > 570; --length) LogUtils::Error(std::string(length / 600 * 600, 'x'));
  me->SetGame(New<Game>());
  LogUtils::Error("in a match");
  ASSERT_TRUE(Until([&] { return !lines.empty() && lines.back().ends_with("in a match\n"); }));
  // The loop and the line in the match log 31 errors, of which 22 messages arrive. The first is
  // cut from 600 characters to 512.
  EXPECT_EQ(lines.size(), 22u);
  EXPECT_EQ(lines[0].size(), 512u);
}

}  // namespace
