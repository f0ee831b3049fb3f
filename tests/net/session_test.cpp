// The client's roads to the servers and back, over real sockets.

#include "session.h"

#include "net/my_event_manager.h"
#include "protocol/const.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"

namespace {

// `failures` collects the codes of failed logins in order, and `heard` the notices that end a
// session. Tests compare both as a whole, so an extra event fails them too.
struct Roads : Online {
  std::string heard;
  std::vector<int32_t> failures;

  void SetUp() override {
    Online::SetUp();
    connect->OnAnyLoginFailed.Add(this, [this](int32_t errCode, auto&) { failures.push_back(errCode); });
    MyEventManager::OnPlayerKickout.Add(this, [this] { heard += "kicked out "; });
    MyEventManager::OnLoginReplace.Add(this, [this] { heard += "replaced "; });
    NetHooks::ClearAllCookie = [this] { heard += "cookies cleared "; };
  }
  // Listeners on the static events hold `this` and have to be taken off before the fixture goes.
  void TearDown() override {
    MyEventManager::OnPlayerKickout.RemoveAll(this);
    MyEventManager::OnLoginReplace.RemoveAll(this);
    Online::TearDown();
  }
  // Counts the requests that have reached the server, whether or not it answered them.
  int Received(int32_t reqType) const { return static_cast<int>(std::ranges::count(server.receivedRequests, reqType)); }
};

TEST_F(Roads, ThroughTheQueueIntoTheLobby) {
  server.queueSeconds = 30;
  connect->OnLoginQueue.Add(this, [this](int32_t count, float seconds, auto& goOn) {
    heard += fmt::format("{} wait {} s ", count, seconds);
    // The listener decides when the client goes on, and without this call the login would not
    // follow.
    goOn();
  });
  connect->LoginQueue([this] { connect->Login("phone", nullptr); });
  ASSERT_TRUE(Until([&] { return connect->Status == ConnectStatus::Success; }));
  // The 30 is what the server was given above. The text also shows that the listener was called
  // just once.
  EXPECT_EQ(heard, "300 wait 30 s ");
  EXPECT_EQ(me->Player()->Name, "Ann");
  EXPECT_EQ(me->Player()->Id, me->PlayerId);
}

// What becomes of the way into the lobby, and back into it, when one reply is not as it should be.
struct Misbehaviour {
  // The request whose reply is spoiled, and it is spoiled only the first time.
  int32_t reqType;
  ServerFront::Fault fault;
  std::vector<int32_t> failures;  // none: the player gets in all the same
};
struct Misbehaving : Roads, testing::WithParamInterface<Misbehaviour> {};

TEST_P(Misbehaving, EntersOrTells) {
  auto& [reqType, fault, expected] = GetParam();
  server.MisbehaveOnce(reqType, fault);
  connect->OnLoginQueue.Add(this, [](int32_t, float, auto& goOn) { goOn(); });
  // Errors of the queue go into the same list as those of the login, so one comparison covers the
  // whole way in.
  connect->OnLoginQueueError.Add(this, [this](int32_t errCode) { failures.push_back(errCode); });
  bool entered = false;
  connect->OnConnectPlayerSuccess.Add(this, [&] {
    // For PM_RECONNECT the first entry is only the start. The connections are then dropped, the
    // link error leads to LinkPlayer, and `entered` is set by OnReConnectPlayerSuccess. For the
    // other requests the first entry is the goal.
    entered = reqType != ReqType::PM_RECONNECT;
    if (!entered) server.DropConnections();
  });
  connect->OnPlayerLinkError.Add(this, [&] { connect->LinkPlayer(); });
  connect->OnReConnectPlayerSuccess.Add(this, [&] { entered = true; });
  connect->LoginQueue([this] { connect->Login("phone", nullptr); });
  // Late replies are let go in each round, so they come after a delay but do come. The wait ends
  // with the first failure or with the entry.
  EXPECT_TRUE(Until([&] {
    server.SendHeldBack();
    return !failures.empty() || entered;
  }));
  EXPECT_EQ(failures, expected);
}

using NetError = NetCore::ErrCode;
// The rows follow the way in: queue, login, entry and re-entry. A late reply does no harm, one
// that can't be read gives ERR_INVALID_DATA, and a connection cut in place of the reply gives
// ERR_DISCONNECT.
INSTANTIATE_TEST_SUITE_P(
    , Misbehaving,
    testing::Values(Misbehaviour{ReqType::LQ_ADD_TO_QUEUE, ServerFront::Late, {}},
                    Misbehaviour{ReqType::LQ_ADD_TO_QUEUE, ServerFront::Truncated, {NetError::ERR_INVALID_DATA}},
                    Misbehaviour{ReqType::LQ_ADD_TO_QUEUE, ServerFront::UnknownRecord, {NetError::ERR_INVALID_DATA}},
                    Misbehaviour{ReqType::LQ_ADD_TO_QUEUE, ServerFront::CutOff, {NetError::ERR_DISCONNECT}},
                    Misbehaviour{ReqType::AAA_LOGIN, ServerFront::Late, {}},
                    Misbehaviour{ReqType::AAA_LOGIN, ServerFront::Truncated, {NetError::ERR_INVALID_DATA}},
                    Misbehaviour{ReqType::AAA_LOGIN, ServerFront::UnknownRecord, {NetError::ERR_INVALID_DATA}},
                    Misbehaviour{ReqType::AAA_LOGIN, ServerFront::CutOff, {NetError::ERR_DISCONNECT}},
                    Misbehaviour{ReqType::PM_CONNECT, ServerFront::Late, {}},
                    Misbehaviour{ReqType::PM_CONNECT, ServerFront::Truncated, {NetError::ERR_INVALID_DATA}},
                    Misbehaviour{ReqType::PM_CONNECT, ServerFront::CutOff, {NetError::ERR_DISCONNECT}},
                    Misbehaviour{ReqType::PM_RECONNECT, ServerFront::Late, {}},
                    Misbehaviour{ReqType::PM_RECONNECT, ServerFront::Truncated, {NetError::ERR_INVALID_DATA}},
                    Misbehaviour{ReqType::PM_RECONNECT, ServerFront::CutOff, {NetError::ERR_DISCONNECT}}));

TEST_F(Roads, AnUnansweredLoginCanBeTriedAgain) {
  server.MisbehaveOnce(ReqType::AAA_LOGIN, ServerFront::Missing);
  // Runs for both links, so the second LinkAAA below sends a second login.
  connect->OnAAALinked.Add(this, [this] { connect->Login("phone", nullptr); });
  connect->LinkAAA(0);
  // The first login has to reach the server before the second link is made, or the fault would
  // fall on the wrong one.
  ASSERT_TRUE(Until([&] { return Received(ReqType::AAA_LOGIN) == 1; }));
  connect->LinkAAA(0);
  EXPECT_TRUE(Until([&] { return connect->Status == ConnectStatus::Success; }));
}

// Of the requests that may be sent again one was under way, two came while there was no link.
TEST_F(Roads, WhatTheLostLinkHeldBackIsSentOnce) {
  Enter();
  std::string answers;
  // The last argument, `true`, marks the request as one that may be sent again after a lost link.
  // Each answer adds its name and code, such as "a0 ".
  auto ask = [&](int32_t reqType, const char* name) {
    GameNetUtils::PlayerRPC(
        reqType, {}, [&answers, name](int32_t errCode) { answers += fmt::format("{}{} ", name, errCode); }, true);
  };
  // The server receives "a" but doesn't answer it, so it is still under way when the link goes.
  server.MisbehaveOnce(ReqType::PLAYER_GET_SHARE_REWARD, ServerFront::Missing);
  ask(ReqType::PLAYER_GET_SHARE_REWARD, "a");
  ASSERT_TRUE(Until([&] { return Received(ReqType::PLAYER_GET_SHARE_REWARD) == 1; }));
  server.DropConnections();
  // "b" and "c" have to be asked for after the client has noticed the loss, or they would go out
  // on the old link.
  ASSERT_TRUE(Until([&] { return connect->Status != ConnectStatus::Success; }));
  ask(ReqType::PLAYER_BIND, "b");
  ask(ReqType::PLAYER_ANSWER_QUESTIONNAIRE, "c");

  // Forgets the login and the first sending of "a", so the list below holds only what comes after
  // the loss.
  server.receivedRequests.clear();
  // Until runs frames of no length, so the time that the client waits before it reconnects has to
  // pass here.
  World::RunFrame(10);
  // Three answers of three characters each make 9.
  ASSERT_TRUE(Until([&] { return answers.size() >= 9; }));
  EXPECT_EQ(answers, "a0 b0 c0 ");
  // The reconnect comes first, then each request once, in the order in which they were asked for.
  EXPECT_EQ(server.receivedRequests,
            (std::vector<int32_t>{ReqType::PM_RECONNECT, ReqType::PLAYER_GET_SHARE_REWARD, ReqType::PLAYER_BIND,
                                  ReqType::PLAYER_ANSWER_QUESTIONNAIRE}));
}

TEST_F(Roads, ARequestGoesOutWithABareRecordOrWithNone) {
  Enter();
  std::string sent;
  server.answers[ReqType::PLAYER_BIND] = [&](ServerFront::Call& call) {
    // Writes the class of the record that came with the request, or a dash if there was none.
    sent += call.msg.data ? std::string(call.msg.data->GetClass().name) + ' ' : "- ";
    return New<ResponseData>();
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BIND);
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BIND, {}, IgnoreError, IgnoreError);
  // A null record is sent as none, whereas the braces in the call above make a bare RequestData.
  GameNetUtils::PlayerRPC(ReqType::PLAYER_BIND, nullptr, IgnoreError, IgnoreError);
  // The text is complete at 2 + 12 + 2 = 16 characters.
  EXPECT_TRUE(Until([&] { return sent.size() >= 16; }));
  EXPECT_EQ(sent, "- RequestData - ");
}

TEST_F(Roads, KickOutAndReplacement) {
  Enter();
  // The first notice arrives damaged and must not end the session or stop the next one from being
  // read. Only the second is heard.
  server.MisbehaveOnce(MsgType::PLAYER_KICK_OUT, ServerFront::Truncated);
  server.KickOut();
  server.KickOut();
  ASSERT_TRUE(Until([&] { return !heard.empty(); }));
  EXPECT_EQ(heard, "kicked out ");
  EXPECT_EQ(connect->Status, ConnectStatus::NoneLink);
  EXPECT_FALSE(me->Player());

  Enter();
  heard.clear();
  // A second client with the same login, which makes the server replace the first. It isn't part
  // of the world, so the loop below has to update it by hand.
  TavNetwork elsewhere;
  elsewhere.Connect("127.0.0.1", server.Port(), [&](auto&, int32_t) {
    elsewhere.RPC(Const::AAA_HANDLE, ReqType::AAA_LOGIN, New<AAALoginRequest>(), {});
  });
  ASSERT_TRUE(Until([&] {
    elsewhere.Update();
    return !heard.empty();
  }));
  EXPECT_EQ(heard, "replaced cookies cleared ");
  EXPECT_EQ(connect->Status, ConnectStatus::NoneLink);
  // A minute of frames gives an unwanted reconnect the time to show itself as a failure.
  World::RunFrame(60);
  EXPECT_TRUE(failures.empty());
}

TEST_F(Roads, IntoAMatchAndBackIntoIt) {
  EnterMatch();
  // The way back depends on the game, which the CanReconnect hook is asked about.
  me->SetGame(New<Game>());
  server.DropConnections();
  NetClock::Advance(60);  // over KCP only the silence tells
  ASSERT_TRUE(Until([&] { return connect->GameStatus == GameConnectStatus::NoneLink; }));
  // Lets the wait before the reconnect pass, which the empty frames of Until can't do.
  World::RunFrame(10);
  EXPECT_TRUE(Until([&] { return connect->GameStatus == GameConnectStatus::Success; }));
}

}  // namespace
