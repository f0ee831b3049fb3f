/*
 * Builds a client session afresh for each test and runs it by turns with a local server. Session
 * registers the records, gives NetHooks simple functions and puts the session components on one
 * node, and Online adds the server and its port. Enter goes through the login link into the lobby,
 * and EnterMatch goes on from there to the game server. Until drives both sides, so a test that
 * waits for a reply has to do so through it.
 */
#pragma once
// The session objects of a client, with stand-ins for the records and services of the parts above, and a server.

#include <gtest/gtest.h>

#include <thread>

#include "engine/world.h"
#include "net/connect_manager.h"
#include "net/game_net_utils.h"
#include "net/me_session.h"
#include "net/my_event_manager.h"
#include "net/my_tav_network.h"
#include "net/net_clock.h"
#include "protocol/register_records.h"
#include "protocol/req_type.h"
#include "server/front/server_front.h"
#include "support/core.h"

struct Player : MySerializable {
  int32_t Id = 0;
  Text Name;
  RECORD(Player, MySerializable, Id, Name)
};
struct AAALoginRequest : RequestData {
  Text AuthInfo = "Ann";
  RECORD(AAALoginRequest, RequestData, AuthInfo)
};
struct Game : MySerializable {
  bool Applyed = true, CanReconnect = true;
  // Steps that RunWhenGameApplied keeps while Applyed is false. They wait here until a test runs
  // them.
  std::vector<std::function<void()>> delayed;
  RECORD(Game, MySerializable, Applyed, CanReconnect)
};

struct Session : testing::Test {
  MeSession* me = nullptr;
  MyTavNetwork* networks = nullptr;
  Weak<ConnectManager> connect;
  LogLines logged;

  void SetUp() override {
    RegisterProtocolRecords();
    RegisterNetRecords();
    RegisterRecords<Player, AAALoginRequest, Game>();
    // Ignores the account details and sends a fixed login request. The callback is passed on as it
    // is, so the caller deals with the reply and its errors.
    NetHooks::Login = [](auto&, auto&, auto callback) {
      GameNetUtils::AAARPC(ReqType::AAA_LOGIN, New<AAALoginRequest>(), callback);
    };
    NetHooks::CanReconnect = [](const Ref<Game>& game) { return game->CanReconnect; };
    NetHooks::RunWhenGameApplied = [](const Ref<Game>& game, std::function<void()> step) {
      if (game->Applyed)
        step();
      else
        game->delayed.push_back(std::move(step));
    };
    NetHooks::PlayerName = [](const Ref<Player>& player) { return player->Name; };
    NetHooks::ServerIp = [] { return Text("127.0.0.1"); };
    // The hooks are static. Those that a derived fixture sets hold its `this`, so they are emptied
    // before the next test can call one left by the last.
    NetHooks::ServerPort = {};
    NetHooks::ShowError = {};
    NetHooks::ClearAllCookie = {};
    auto* node = new Node("Session");
    me = node->Add<MeSession>();
    networks = node->Add<MyTavNetwork>();
    connect = ConnectManager::Instance();
  }
  void TearDown() override {
    World::ShutDown();
    // The network clock is shared by the tests, and time added in one would otherwise still hold
    // in the next.
    NetClock::Resume();
  }
};

// Lets everybody in, and agrees to what the session asks.
struct PlainServer : ServerFront {
  PlainServer() {
    // These requests get a bare success. A test that needs more assigns its own handler to the
    // same code.
    for (int32_t code : {ReqType::GAMA_CONNECT, ReqType::PLAYER_GET_SHARE_REWARD, ReqType::PLAYER_LOGOUT,
                         ReqType::PLAYER_BIND, ReqType::PLAYER_ANSWER_QUESTIONNAIRE})
      answers[code] = [](Call&) { return New<ResponseData>(); };
    answers[ReqType::PLAYER_PING] = [](Call&) { return New<PlayerPingResponse>(); };
  }
  void AdmitPlayer(int32_t playerId, PlayerConnectMsg& msg, Call&) override {
    msg.Player = New<Player>();
    msg.Player->Id = playerId;
    msg.Player->Name = "Ann";
  }
};

// A session with a local server to go to. Its clocks stand still but for what a test adds.
struct Online : Session {
  // As a member it lives until after TearDown, so the client is shut down while its server still
  // exists.
  PlainServer server;

  void SetUp() override {
    Session::SetUp();
    NetHooks::ServerPort = [this] { return server.Port(); };
  }
  // Lets client and server go on until it has come to that.
  bool Until(const std::function<bool()>& done) {
    // The limit is in real time, because the frames here have no length and the test clocks don't
    // move. The condition is checked first, so nothing runs if it already holds.
    for (auto end = std::chrono::steady_clock::now() + std::chrono::seconds(10); !done();) {
      if (std::chrono::steady_clock::now() > end) return false;
      server.Update();
      World::RunFrame(0);
      std::this_thread::yield();
    }
    return true;
  }
  void Enter() {
    connect->OnAAALinked.Add(this, [this] { connect->Login("phone", nullptr); });
    connect->LinkAAA(0);
    ASSERT_TRUE(Until([&] { return connect->Status == ConnectStatus::Success; }));
  }
  void EnterMatch() {
    Enter();
    // The address and both handles have to be in place before LinkGame, which takes no address of
    // its own.
    me->GameServerIp = "127.0.0.1";
    me->GameServerPort = server.GamePort();
    me->GameManagerHandle = me->GameHandle = ServerFront::kGameManager;
    connect->LinkGame(false);
    ASSERT_TRUE(Until([&] { return connect->GameStatus == GameConnectStatus::Success; }));
  }
};
