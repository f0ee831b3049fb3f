#pragma once
// A visitor who also plays: he links to the game server as any client does.

#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "server/game/match.h"
#include "support/client.h"

class OtherMatchClient : public OtherClient {
 public:
  // `gameLink`: how he links to his match; by default over TCP.
  OtherMatchClient(ClientTest& test, const Text& login, const NetConfig& gameLink = {})
      : OtherClient(test, login), myTest(test) {
    myGame.Init(gameLink);
  }

  // Into the match that has been started for him. These give error codes.
  int32_t Connect(int32_t wrongBy = 0) {
    myTest.WaitUntil([&] { return bool(LastPush(MsgType::LOBBY_GAME_START)); });
    auto& start = LastPush(MsgType::LOBBY_GAME_START).To<LobbyStartGameMsg>();
    if (!myGame.Connected()) {
      myGame.NoRegisteredMsgListener = [this](const NetCore::NetMessage& msg) { pushes.push_back(msg); };
      myGame.Connect(start.Ip, start.Port, [](auto&, int32_t) {});
      myTest.WaitUntil([&] {
        myGame.Update();
        return myGame.Connected();
      });
    }
    return Send(ServerFront::kGameManager, ReqType::GAMA_CONNECT, List<int32_t>{id, start.Cookie + wrongBy});
  }
  int32_t SendCommand(int32_t reqType, const Payload& req) { return Send(ServerFront::kGameManager + 1, reqType, req); }
  bool JoinMatch() { return Connect() == 0 && SendCommand(ReqType::GAME_CLIENT_READY, New<GameRequestData>()) == 0; }

  bool HasPlayerLink() {
    link.Update();
    return link.Connected();
  }
  bool HasGameLink() {
    myGame.Update();
    return myGame.Connected();
  }

  // As when the app ends: its links say no farewell. The server hears of the end of one over TCP, but not over KCP.
  void Die() {
    link.Close();
    myGame.Close();
  }

  int64_t CountPushes(int32_t msgType) {  // how often, on either link
    link.Update();
    myGame.Update();
    return std::ranges::count_if(pushes, [&](auto& push) { return push.msgType() == msgType; });
  }

 private:
  int32_t Send(int32_t handle, int32_t reqType, const Payload& req) {
    auto answer = std::make_shared<int32_t>(-1);
    myGame.RPC(handle, reqType, req.data, [answer](auto&, int32_t errCode) { *answer = errCode; });
    myTest.WaitUntil([&] {
      myGame.Update();
      return *answer != -1;
    });
    return *answer;
  }
  ClientTest& myTest;
  TavNetwork myGame;
};
