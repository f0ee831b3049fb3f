#include "net/push.h"
#include "protocol/msg_type.h"
#include "session.h"

namespace {

std::string sHeard;

void Hear(const char* name, int32_t value) { sHeard += fmt::format("{}{} ", name, value); }

// Codes to which nothing else listens here.
static void MsgPlain(const IntMsg& msg) { Hear("plain", msg.Val); }
PLAYER_PUSH(PLAYER_AWARD, MsgPlain)
static void MsgOfPlayer(Player& player, const IntMsg& msg) { Hear(player.Name.c_str(), msg.Val); }
PLAYER_PUSH(PLAYER_BLOCK_LIST_UPDATE, MsgOfPlayer)
static void MsgOfMatch(Game&, const GameIntMsg& msg) { Hear("match", msg.Val); }
GAME_PUSH(GAME_RECONNECT, MsgOfMatch)

struct Pushes : Session {
  template <class T>
  void Receive(TavNetwork& network, int32_t code, int32_t value) {
    auto data = New<T>();
    data->Val = value;
    (*network.GetMsgListener(code))({.msgTagType = code, .data = data});
  }
  std::string Heard() { return std::exchange(sHeard, {}); }
  void SetUp() override {
    Session::SetUp();
    World::RunFrame(0);
  }
};

TEST_F(Pushes, AHandlerGetsWhatItNames) {
  auto& network = *networks->PlayerNetwork;
  Receive<IntMsg>(network, MsgType::PLAYER_AWARD, 1);
  Receive<LongMsg>(network, MsgType::PLAYER_AWARD, 2);  // another record than it can read
  Receive<IntMsg>(network, MsgType::PLAYER_BLOCK_LIST_UPDATE, 3);
  EXPECT_EQ(Heard(), "plain1 ");
  ASSERT_EQ(logged.Errors().size(), 2u);
  EXPECT_EQ(logged.Errors()[1], "MsgOfPlayer while MainPlayer is null");

  me->SetPlayer(New<Player>());
  me->Player()->Name = "Ann";
  Receive<IntMsg>(network, MsgType::PLAYER_BLOCK_LIST_UPDATE, 4);
  EXPECT_EQ(Heard(), "Ann4 ");
}

TEST_F(Pushes, OfAMatchWaitUntilItIsApplied) {
  auto& network = *networks->GameNetwork;
  Receive<GameIntMsg>(network, MsgType::GAME_RECONNECT, 1);
  EXPECT_EQ(logged.Errors().at(0), "MsgGameBase while not in game, msg type: GameIntMsg msg:58");
  me->SetGame(New<Game>());
  me->Game()->Applyed = false;
  Receive<GameIntMsg>(network, MsgType::GAME_RECONNECT, 2);
  Receive<GameIntMsg>(network, MsgType::GAME_RECONNECT, 3);
  EXPECT_EQ(Heard(), "");
  me->Game()->Applyed = true;
  for (auto& step : me->Game()->delayed) step();
  Receive<GameIntMsg>(network, MsgType::GAME_RECONNECT, 4);
  EXPECT_EQ(Heard(), "match2 match3 match4 ");
}

}  // namespace
