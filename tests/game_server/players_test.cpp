// Players who lose their link, come back, watch, leave or ask for nonsense.

#include <lz4.h>

#include <random>

#include "battle/match/lobby_manager.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "protocol/binary_stream.h"
#include "protocol/err_code.h"
#include "protocol/msg_type.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/object_store.h"
#include "server/rewards.h"
#include "spectating/records.h"
#include "startup/version_manager.h"
#include "support/other_match_client.h"

namespace {

// Plays out what happens when players drop out, return, watch, leave or send garbage, with a
// client and a game server that both live in the test. The tests create matches through the client
// or straight through the server's game service, wait until a condition holds, and then compare
// the server's seats and fighters with what the client holds. Where a second player is needed, an
// OtherMatchClient takes his seat. ASSERT guards the steps on which later ones depend, and EXPECT
// judges outcomes. The parameterised suites take a gameClassId from GetParam, so the same story
// runs in several modes.
struct MatchPlayers : GameServerTest {};
struct ComingBack : GameServerTest, testing::WithParamInterface<int32_t> {};
// A type of its own makes this a separate suite, so it can be instantiated with other modes than
// ComingBack while inheriting its int32_t parameter.
struct Nonsense : ComingBack {};

TEST_P(ComingBack, HeFindsTheMatchAsItIsNow) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterMatch(OrderOf(GetParam())));
  auto& match = Mine();
  // Both sides must agree: the server's seat has a link again, and the client has its hero and has
  // finished initialising. The order matters, because MyGame::Instance() is dereferenced only once
  // the first two hold.
  auto isBack = [&] { return match.SeatOf(Me().Id)->link && Hero() && MyGame::Instance()->myInited; };
  // The robot is switched on by hand before the link drops, so the later check that it is off
  // shows that coming back returns the hero to the player.
  MyFighter().SetRobotControl(true);
  Wait(20);
  server.DropGameConnections();
  // The loss has to be seen first. Otherwise isBack could be true at once because of the old link,
  // and the return would go untested.
  ASSERT_TRUE(WaitUntil([&] { return !match.SeatOf(Me().Id)->link; }));
  ASSERT_TRUE(WaitUntil(isBack, 20));  // The client only notices the silence.
  EXPECT_FALSE(MyFighter().robot);
  Wait(5);

  // The app ends while he runs, and the server hasn't missed him when he is back.
  Steer({1, 0, 0});
  Wait(0.5);
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainPlayer() && isBack(); }, 20));
  // The new app hasn't been steered, so the run begun before the restart must not go on in the
  // server's fighter.
  EXPECT_FALSE(MyFighter().Doing(MyActionType::Move));
  Wait(5);
  ExpectTheClientToHaveIt(match);
}
INSTANTIATE_TEST_SUITE_P(, ComingBack, testing::Values(1, 4, 7, 11, 15), testing::PrintToStringParamName());

// The phone has slept, and only the link to his match has outlasted that.
TEST_F(MatchPlayers, WhoseClientSeemedDeadPlaysOnWhenItIsHeardAgain) {
  ASSERT_TRUE(EnterLobby());
  // With the heartbeat off, bob's match link can stay open and yet fall silent, which is the state
  // this test needs.
  OtherMatchClient bob(*this, "bob", {.dpMode = TavNetwork::Kcp, .enableHeartBeat = false});
  auto& match = games.CreateMatch({.gameClassId = 1, .seats = {{Me().Id, 0}, {bob.id, 0}}});
  ASSERT_TRUE(bob.JoinMatch());
  auto& seat = *match.SeatOf(bob.id);
  // This command serves twice: repeated at each poll it gets the match to Playing, and later a
  // single one is the sign of life that takes the hero back from the robot.
  auto speak = [&] { bob.SendCommand(ReqType::GAME_CLIENT_READY, New<GameRequestData>()); };
  ASSERT_TRUE(WaitUntil([&] {
    speak();
    return match.phase == sim::Match::Phase::Playing;
  }));
  Wait(3);
  EXPECT_FALSE(seat.fighter->robot) << "he still has his player link";
  bob.link.Close();
  ASSERT_TRUE(WaitUntil([&] { return seat.fighter->robot && seat.player->GameConn == -1; }, 4));

  // Counted before he speaks, so that exactly one further GAME_START can be told from those he got
  // when the match began.
  auto starts = bob.CountPushes(MsgType::GAME_START);
  speak();
  EXPECT_TRUE(WaitUntil([&] { return !seat.fighter->robot && seat.player->GameConn == 1; }, 1));
  EXPECT_EQ(bob.CountPushes(MsgType::GAME_START), starts + 1) << "he hasn't heard what has happened meanwhile";
}

// His next match is announced while his client still asks to leave the last one, which is over.
TEST_F(MatchPlayers, WhoLeavesAResultKeepsTheMatchThatBeginsJustThen) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterMatch(OrderOf(1)));
  Mine().Finish(0);
  ASSERT_TRUE(WaitFor("GameEndPanel"));
  LobbyManager::ExitToLobby();
  // The next match is created right after the exit was asked for, without waiting for the lobby,
  // so that the request to leave and the new announcement can cross.
  auto& next = games.CreateMatch({.gameClassId = 1, .seats = {{Me().Id}}});
  ASSERT_TRUE(WaitUntil([&] { return MeManager::MainGame() && MeManager::MainGame()->Id == next.game->Id; }, 20));
  ASSERT_TRUE(WaitUntilPlaying());
  // The exit meant for the finished match must not have taken him out of this one. The second exit
  // below then shows that leaving the new match still works.
  EXPECT_EQ(games.MatchOf(Me().Id), &next);
  LobbyManager::ExitToLobby();
  EXPECT_TRUE(WaitForScene("NewLobby"));
  EXPECT_FALSE(games.MatchOf(Me().Id));
}

TEST_P(Nonsense, IsRefusedAndTheMatchGoesOn) {
  ASSERT_TRUE(EnterLobby());
  ASSERT_TRUE(EnterMatch(OrderOf(GetParam())));
  auto& match = Mine();
  // The constant seed gives the same sequence of random numbers in each run.
  std::mt19937 chance(1);
  // std::array deduces one element type from the values, so they must all have the same type. That
  // is why number() casts its last candidate to int32_t.
  auto oneOf = [&](auto... values) { return std::array{values...}[chance() % sizeof...(values)]; };
  auto number = [&] { return oneOf(0, 0, 1, -1, 311, INT32_MAX, INT32_MIN, static_cast<int32_t>(chance() % 60)); };
  // Besides NAN there is 1e30f, which is finite itself but overflows a float to infinity when
  // squared, as in a length calculation.
  auto real = [&] { return oneOf(0.f, 1.f, -1.f, 0.5f, -0.3f, 9.f, 1e30f, NAN); };
  // The fighter's own position is among the candidates, so some requests are plausible enough to
  // get past a check of distance.
  auto vector = [&] { return oneOf(MyFighter().Pos(), Vector3{real(), real(), real()}); };
  auto aimed = [&](auto& req) {
    req.Pos = vector();
    req.Rot = {0, real(), 0, real()};
  };
  // The answer's code is ignored: a request may be accepted or refused, and what counts is that
  // the match stays sound afterwards.
  auto send = [&]<class T>(Ref<T> req, int32_t type, auto fill) {
    fill(*req);
    GameNetUtils::GameRPC(type, req, [](int32_t) {});
  };
  // At most 300 rounds of 0.1 each make 30 units of waiting. The loop ends sooner if the match
  // produces a result.
  for (int round = 0; round < 300 && !result; ++round) {
    MyFighter().FillAnger();
    send(New<MoveRequest>(), ReqType::GAME_MOVE, [&](auto& req) {
      req.StartPos = vector();
      req.Dir = vector();
      req.NDir = vector();
      req.StartSpd = real();
      req.NSpd = real();
    });
    // GAME_MOVE also goes out above with a MoveRequest, so here the same command can arrive with a
    // body of another type.
    send(New<StopRequest>(),
         oneOf(ReqType::GAME_STOP, ReqType::GAME_MOVE, ReqType::GAME_STOP_TURN, ReqType::GAME_SWITCH_WEAPON,
               ReqType::GAME_PLANE_DROP),
         [&](auto& req) {
           req.Pos = vector();
           req.NVec = vector();
         });
    send(New<TurnRequest>(),
         oneOf(ReqType::GAME_TURN, ReqType::GAME_RIDE_END, ReqType::GAME_BTN_ACTION_DOWN, ReqType::GAME_CLIENT_READY),
         [&](auto& req) { req.Dir = vector(); });
    send(New<AttackBtnRequest>(),
         oneOf(ReqType::GAME_BTN_ATTACK_DOWN, ReqType::GAME_BTN_ATTACK_UP, ReqType::GAME_BTN_THROW_UP), aimed);
    send(New<SkillBtnAimRequest>(), ReqType::GAME_BTN_SKILL_AIM_UP, [&](auto& req) {
      aimed(req);
      req.TargetPos = vector();
      // The cast wraps modulo 256: -1 becomes 255 and 311 becomes 55, so indices far beyond a
      // short list of skills occur.
      req.SkillIndex = static_cast<uint8_t>(number());
    });
    send(New<IntRequest>(),
         oneOf(ReqType::GAME_BAG_CLICK, ReqType::GAME_BAG_DROP, ReqType::GAME_CHIJI_RELIVE_SELECT_ITEM),
         [&](auto& req) { req.Val = number(); });
    send(New<IntArrayRequest>(), oneOf(ReqType::GAME_RIDE, ReqType::GAME_CHANGE_CHARACTER),
         [&](auto& req) { req.ValArray = {number(), number()}; });
    send(New<BuyItemRequest>(), ReqType::GAME_BUY_ITEM, [&](auto& req) {
      req.StoreId = number();
      req.GoodsId = number();
    });
    send(New<ActionEndRequest>(), ReqType::GAME_END_SKILL, [&](auto& req) {
      // The cookie of the latest running action is one of the two choices, so that some requests
      // really match an action. The check for an empty list comes first because back() needs an
      // element.
      auto& running = MyFighter().self.ActionHandler->Actions;
      req.ActionCookie = running.empty() ? 0 : oneOf(number(), running.back()->Cookie);
    });
    // Hits rounds 20, 60, 100 and so on up to 260. The gear id cycles with round / 40 % 4: round
    // 20 gives 311, round 140 gives 314 and round 180 gives 311 again.
    if (round % 40 == 20 && MyFighter().Alive()) MyFighter().ReceiveGear(311 + round / 40 % 4);
    // Checked in every round, so that a NAN or infinity that reaches the position is caught close
    // to the requests that brought it.
    ASSERT_TRUE(MyFighter().Pos().IsFinite());
    Wait(0.1);
  }
  ExpectTheClientToHaveIt(match);
}
INSTANTIATE_TEST_SUITE_P(, Nonsense, testing::Values(1, 4, 11, 15), testing::PrintToStringParamName());

TEST_F(MatchPlayers, TwoClientsMeetOverEitherKindOfLink) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");  // over TCP; the client's link is of KCP
  ASSERT_TRUE(EnterMatchScene({.gameClassId = 1, .seats = {{Me().Id, 0}, {other.id, 1}}, .fillWithRobots = false}));
  // A wrong cookie is refused, and the proper join that follows shows that the failed attempt
  // doesn't shut him out.
  EXPECT_EQ(other.Connect(1), ErrCode::GAME_COOKIE_ERROR);
  ASSERT_TRUE(other.JoinMatch());
  ASSERT_TRUE(WaitUntilPlaying());

  Wait(3);
  auto& rival = *Mine().SeatOf(other.id)->fighter;
  // The rival is put one unit beside the client's hero, and the punch is sent with the position
  // and rotation he has there.
  rival.Place(MyFighter().Pos() + Vector3{1, 0, 0});
  auto punch = sim::Filled<AttackBtnRequest>([&](auto& req) {
    req.Pos = rival.Pos();
    req.Rot = rival.Rot();
  });
  EXPECT_EQ(other.SendCommand(ReqType::GAME_BTN_ATTACK_UP, punch), 0);
  Wait(1);
  EXPECT_EQ(other.CountPushes(MsgType::GAME_HIT), 1);
  // The blow is judged by what the client shows, so the damage must have travelled from the
  // other's TCP link through the server to the KCP client.
  EXPECT_LT(Shown(MyFighter()).HpPercent(), 1);
}

// Adds the steps shared by the count-down tests. SetUp enters the lobby, and if that fails
// fatally, googletest skips the test body. Counts() looks at the client's own game, so it proves
// that the announcement arrived there and not merely that the server made it.
struct CountDown : ComingBack {
  void SetUp() override { ASSERT_TRUE(EnterLobby()); }
  bool Counts() {
    return WaitUntil([] { return MainGame().RelativeWaitCountTime > 0; });
  }
  // Each player who fights from the start has one hero.
  void ExpectToPlay() {
    ASSERT_TRUE(WaitUntilPlaying());
    // Comparing the two counts finds leftovers: if two seats have a fighter but a replaced hero
    // was not marked as gone, there would be three heroes against two seats.
    auto heroes = std::ranges::count_if(Mine().fighters, [](auto* fighter) { return fighter->seat && !fighter->gone; });
    EXPECT_EQ(heroes, std::ranges::count_if(Mine().seats, [](auto& seat) { return seat.fighter != nullptr; }));
    for (auto& seat : Mine().seats)
      if (seat.fighter) EXPECT_FALSE(seat.fighter->gone || seat.fighter->Doing(MyActionType::Halt));
  }
};

TEST_P(CountDown, IsCalledOffForWhoLosesHisLinkAndGoesOnWithoutWhoLeaves) {
  OtherMatchClient other(*this, "other");
  ASSERT_TRUE(EnterMatchScene({.gameClassId = GetParam(), .seats = {{Me().Id, 0}, {other.id, 1}}}));
  ASSERT_TRUE(other.JoinMatch() && Counts());
  Wait(1);
  SavePicture("count_down");
  // Losing the link keeps his seat, so the count-down is called off and can begin again.
  // PLAYER_EXIT_GAME further down removes the seat, and then the match starts without him.
  Mine().Disconnect(*Mine().SeatOf(other.id));
  Wait(6);
  SavePicture("count_down_off");
  EXPECT_TRUE(FindVisible("EmotionBtn/Open")) << "the buttons have only made way for the heroes";
  EXPECT_FALSE(MainGame().Started || MainGame().RelativeWaitCountTime > 0);

  ASSERT_TRUE(Counts());
  Wait(1);
  other.SendRequest(ReqType::PLAYER_EXIT_GAME);
  ExpectToPlay();
  EXPECT_TRUE(FindVisible("OwnHealth"));
  EXPECT_FALSE(Mine().SeatOf(other.id));
}

TEST_F(MatchPlayers, ACountDownThatIsCalledOffWhileHeLoadsIsNeverShown) {
  ASSERT_TRUE(EnterLobby());
  OtherMatchClient other(*this, "other");
  server.Get<GameService>().CreateMatch({.gameClassId = kTeamMatch, .seats = {{Me().Id, 0}, {other.id, 1}}});
  // The client must already know its game but not yet have applied to it. Both announcements have
  // to fall into this gap, or the test would show nothing about loading.
  ASSERT_TRUE(WaitUntil([] { return bool(MeManager::MainGame()); }) && !MainGame().Applyed);
  Mine().Announce(MsgType::GAME_WAIT_COUNT_DOWN, 1);
  Mine().Announce(MsgType::GAME_WAIT_COUNT_DOWN_END);
  ASSERT_TRUE(WaitUntil([] { return MainGame().Applyed; }));
  EXPECT_EQ(MainGame().RelativeWaitCountTime, 0);
}

// In a camp he keeps the hero with whom he runs about there.
TEST_P(CountDown, LeavesTimeToChooseAnew) {
  auto order = OrderOf(GetParam());
  order.seats = {{Me().Id, 0}};
  order.listType = GameListType::Joy;
  Give(MeOnServer(), {{kMika, 1}, {kOtto, 1}, {kSuri, 1}}, DCSourceOperate::Debug);
  ASSERT_TRUE(EnterMatchScene(order));
  auto& seat = *Mine().SeatOf(Me().Id);
  auto opensChoice = [] { GameNetUtils::GameRPC(ReqType::GAME_CHANGE_CHARACTER_START, {}, [](int32_t) {}); };
  // A confirmed hero comes first, then the choice is reopened and the slot emptied, so the
  // count-down starts with nothing selected although kBran had been settled.
  ASSERT_EQ(Mine().ChooseHero(seat, kBran, 0), 0);
  Mine().ConfirmChoice(seat);
  opensChoice();
  EXPECT_EQ(Mine().ChooseHero(seat, /*id=*/0, 0), 0) << "he has emptied his slot when the count-down begins";
  ASSERT_TRUE(Counts());
  Wait(1);
  int32_t picked = kMika;
  while (seat.lineUp.contains(picked)) ++picked;  // In some modes he has several heroes.
  ASSERT_EQ(Mine().ChooseHero(seat, picked, 0), 0);
  ExpectToPlay();
  // Where HasWait is set, the confirmed kBran outlasts the emptied slot and the later pick.
  // Elsewhere the hero picked during the count-down is the one who fights.
  EXPECT_EQ(Hero()->Info().ClassId, Mine().info.HasWait ? kBran : picked);
}
INSTANTIATE_TEST_SUITE_P(, CountDown, testing::Values(kTeamMatch, kRoyale, kTagDuel, kRelay),
                         testing::PrintToStringParamName());

TEST_F(MatchPlayers, RobotsComeToAPrivateMatchOnlyIfThereWouldBeNobodyToFight) {
  struct Case {
    int32_t game;
    std::vector<int32_t> sides;  // of the players; -1 for any
    int32_t mostOnSide;
    size_t seats;
  };
  constexpr int32_t kAny = -1;
  ASSERT_TRUE(EnterLobby());
  // One player alone in kFreeFight gets one opponent, which makes 2 seats. Two players both on
  // side 0 of kTeamMatch face an empty side, so it is filled with two robots and there are 4. With
  // sides 0, 1, 1 there is somebody to fight, so it stays at 3 although side 0 has room.
  for (auto& [game, sides, mostOnSide, seats] : {Case{kFreeFight, {kAny, kAny}, 1, 2},
                                                 {kFreeFight, {kAny}, 1, 2},
                                                 {kTeamRoyale, {kAny, kAny, kAny}, 2, 3},
                                                 {kTeamMatch, {0, 0}, 2, 4},
                                                 {kTeamMatch, {0, 1, 1}, 2, 3}}) {
    // Robots are declined here, so those that appear come only from the rule under test.
    MatchOrder order{.gameClassId = game, .listType = GameListType::Private, .fillWithRobots = false};
    order.factionSizeLimit = mostOnSide;
    for (int32_t side : sides)
      order.seats.push_back({LocalServer::kFirstSampleId + static_cast<int32_t>(order.seats.size()), side});
    EXPECT_EQ(games.CreateMatch(order).seats.size(), seats) << game << " with " << sides.size();
  }
}

TEST_F(MatchPlayers, ACardThatLendsAHeroIsAChoiceWhereItIsGood) {
  constexpr int32_t kCarnivalCard = 6500;
  ASSERT_TRUE(EnterLobby());
  auto& me = MeOnServer();
  // Strips him of everything that could offer a choice, except kBran. The inner loop walks a Map
  // made for it, because RemoveCollection changes the collections meanwhile.
  for (auto type : {CollectionType::Character, CollectionType::CharacterSkin, CollectionType::HeroExperienceCard}) {
    for (auto& [id, copies] : Map(me.FindCollectionsByType(type)))
      if (id != kBran) me.RemoveCollection(id, me.GetCollectionAmount(id), DCSourceOperate::Debug);
  }
  auto mayChoose = [&](GameListType list) {
    // A character already selected at creation means there was nothing to choose. He leaves again
    // before returning, since a player who is still in a match can't be put into another.
    auto& match = games.CreateMatch({.gameClassId = kTeamMatch, .seats = {{me.Id}}, .listType = list});
    bool mayChoose = !match.SeatOf(me.Id)->player->SelectedCharacter;
    games.Leave(me.Id);
    return mayChoose;
  };
  EXPECT_FALSE(mayChoose(GameListType::Joy));
  Give(me, {{kCarnivalCard, 1}}, DCSourceOperate::Debug);
  EXPECT_TRUE(mayChoose(GameListType::Joy));
  EXPECT_FALSE(mayChoose(GameListType::Ranking)) << "there everybody plays with his own heroes";
}

TEST_F(MatchPlayers, NobodyGetsFurtherThanHeCanRun) {
  ASSERT_TRUE(EnterMatch({.gameClassId = 1, .fillWithRobots = false}));
  Vector3 start = MyFighter().Pos();
  // A hundred claims of half a unit add up to 50, with no waiting between them. The server may
  // grant only what running allows, hence the bound of 3.1.
  for (int i = 0; i < 100; ++i) MyFighter().AcceptPosition(MyFighter().Pos() + Vector3{0.5f, 0, 0});
  EXPECT_LT(Vector3::Distance(start, MyFighter().Pos()), 3.1f);

  // Only the client's hero is moved, so the two sides disagree until the server's position wins.
  Hero()->SetPosition(Mine().ground.Nearest({}));
  Steer({1, 0, 0});
  Wait(0.5);
  EXPECT_LT(Vector3::Distance(Hero()->node->Position(), MyFighter().Pos()), 1.5f) << "he is put back";
}

TEST_F(MatchPlayers, WhoLeavesGetsNothingAndMayPlayAgain) {
  ASSERT_TRUE(EnterMatch());
  // He already sits in a match, so a second one for him must be refused by throwing.
  EXPECT_ANY_THROW(games.CreateMatch({.gameClassId = 1, .seats = {{Me().Id}}}));
  // Remembered before he leaves, to show that an abandoned match doesn't count as played.
  int32_t played = MeOnServer().DataEndCount;
  LobbyManager::ExitToLobby();
  ASSERT_TRUE(WaitForScene("NewLobby"));
  EXPECT_TRUE(games.Matches().empty());
  EXPECT_TRUE(result->lines[0].hasLeft);
  EXPECT_EQ(MeOnServer().DataEndCount, played);
  EXPECT_TRUE(EnterMatch(2));
}

TEST_F(MatchPlayers, ASpectatorComesIntoARunningMatch) {
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch(OrderOf(1));
  // The match is well under way before he arrives, so the client has to build its state from what
  // has already happened.
  Wait(30);
  auto admission = games.Watch(Me().Id, match.game->Id);
  // Set before the start message is handed over, so that the client already counts as an observer
  // when it handles it.
  MeManager::Instance()->IsObserve = true;
  LobbyManager::MsgStartGame(*admission);
  ASSERT_TRUE(WaitUntil([] { return MyGame::Instance() && MyGame::Instance()->myInited; }));
  Wait(10);
  SavePicture("spectator");
  EXPECT_EQ(match.SpectatorCount(), 1);
  ExpectTheClientToHaveIt(match);
}

TEST_F(MatchPlayers, TheReplayHoldsAllThatWasTold) {
  ASSERT_TRUE(EnterLobby());
  // The match is stepped directly to its result, without waiting for the client.
  auto& match = games.CreateMatch(OrderOf(1));
  while (!result) match.Step();
  auto file = server.Storage().Get(result->replayName);
  // The file starts with the unpacked size as a uint32_t, and the rest is a single LZ4 block. The
  // size is needed first, to allocate the buffer.
  WireReader packed({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
  std::vector<uint8_t> bytes(packed.Int<uint32_t>());
  auto block = packed.Take(packed.BytesLeft());
  // LZ4 returns the number of bytes written, or a negative number on failure, so one comparison
  // covers both a broken block and a wrong size.
  ASSERT_EQ(LZ4_decompress_safe(reinterpret_cast<const char*>(block.data()), reinterpret_cast<char*>(bytes.data()),
                                static_cast<int>(block.size()), static_cast<int>(bytes.size())),
            std::ssize(bytes));

  MyBinaryReader in(bytes);
  // Each body has its length in front as a 7-bit encoded integer. Reading exactly that many bytes
  // keeps the outer reader at the start of the next record.
  auto body = [&] {
    WireReader record(in.ReadBytes(static_cast<size_t>(in.Read7BitInt())));
    return ReadBody(record, /*strict=*/true);
  };
  // The reads must follow the order of the file: duration, version string, head, and then records
  // of type, time and body until the end.
  EXPECT_EQ(in.Read<int64_t>(), result->endTime - result->startTime);
  EXPECT_EQ(in.ReadString(), VersionManager::GameRecordVersion);
  EXPECT_EQ(body().To<GameRecordHead>().PlayerList.size(), 6u);

  int32_t lastType = 0;
  int32_t lastTime = 0;
  int32_t deaths = 0;
  while (!in.IsAtEnd()) {
    lastType = in.ReadUInt16();
    int32_t time = in.Read7BitInt();
    // Times may repeat, since several messages can fall on the same moment, but they must not run
    // backwards.
    ASSERT_GE(time, lastTime);
    lastTime = time;
    ASSERT_TRUE(body());
    if (lastType == MsgType::GAME_KILL) ++deaths;
  }
  EXPECT_EQ(lastType, MsgType::GAME_GAME_COMPLETE);
  // The kills told in the replay must equal the deaths summed over the result's lines, so a lost
  // or doubled GAME_KILL shows up here.
  int32_t countedDeaths = 0;
  for (auto& line : result->lines) countedDeaths += line.data->DieCount;
  EXPECT_EQ(deaths, countedDeaths);
}

}  // namespace
