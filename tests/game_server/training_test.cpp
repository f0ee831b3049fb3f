// What the training ground has and other maps lack: a bag, a helper to steer, a pit, and toys to break.

#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "model/item_entities.h"
#include "protocol/err_code.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"
#include "server/game/pickup.h"
#include "server/game/scenery.h"
#include "server/game/weapon_body.h"
#include "server/rewards.h"

namespace {

// Tries out bag items, heroes, a steered helper, levers, streams and pits in a training match
// whose robots stand still. The tests set the scene directly on the server's objects, or send a
// client's request through Ask where the request itself matters. They then let time pass and read
// the result mostly from the server. Many waits are tied to a duration in the match, so changing
// one can move a check to the wrong side of an event.
struct TrainingGround : GameServerTest {
  void SetUp() override {
    ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(5)));
    StopRobots();
  }
  // Sends the request that fill has completed and waits up to a second for its error code. It
  // returns 0 for success and also when no answer came, so the effect has to be checked as well.
  template <class T = GameRequestData>
  int32_t Ask(int32_t type, auto&& fill) {
    auto request = New<T>();
    fill(*request);
    std::optional<int32_t> answer;
    GameNetUtils::GameRPC(type, request, [&](int32_t errCode) { answer = errCode; });
    WaitUntil([&] { return bool(answer); }, 1);
    return answer.value_or(0);
  }
  int32_t Ask(int32_t type) {
    return Ask(type, [](auto&) {});
  }
};

TEST_F(TrainingGround, WhatIsInTheBagStacksAndIsUsedAsOftenAsItSays) {
  constexpr int32_t kPotion = 572;
  constexpr int32_t kTrap = 574;
  auto& me = MyFighter();
  // Three items make two cells: both potions stack in cell 0, and the trap takes cell 1.
  for (int32_t item : {kPotion, kPotion, kTrap}) me.ReceiveGear(item);
  auto& bag = me.self.Bag;
  ASSERT_EQ(bag.size(), 2u);
  EXPECT_EQ(bag.at(0)->Entities.size(), 2u);
  auto uses = [&](int32_t cell) {
    Ask<IntRequest>(ReqType::GAME_BAG_CLICK, [&](auto& req) { req.Val = cell; });
    Wait(0.5);
  };
  uses(0);
  EXPECT_EQ(bag.at(0)->Entities.size(), 1u);
  uses(1);
  EXPECT_TRUE(bag.contains(1)) << "there are two traps in it";
  uses(1);
  EXPECT_FALSE(bag.contains(1));

  // The trap is used up, so cell 1 is free for this potion, while 99 is no cell it could go into.
  auto& potion = Mine().Spawn(kPotion, me.Pos());
  auto picks = [&](int32_t cell) {
    return Ask<PickToBagRequest>(ReqType::GAME_BAG_PICK, [&](auto& req) {
      req.Index = cell;
      req.EntityId = potion.Id();
    });
  };
  EXPECT_EQ(picks(99), ErrCode::BAG_FULL);
  EXPECT_EQ(picks(1), 0);
  EXPECT_EQ(me.self.SelectInBag(1), potion.Id());
}

TEST_F(TrainingGround, OneMayTryAHeroWhomOneDoesNotHave) {
  // Each hero is removed as often as the player has it, since one removal may leave further
  // copies.
  auto& me = MeOnServer();
  while (me.ExistCollection(kSuri)) me.RemoveCollection(kSuri, 1, DCSourceOperate::Debug);
  EXPECT_EQ(Mine().ChooseHero(*Mine().SeatOf(Me().Id), kSuri, /*slot=*/0), 0);

  // The shop sells the skins of heroes whom one has yet to get.
  constexpr int32_t kOttosSkin = 2020;
  while (me.ExistCollection(kOtto)) me.RemoveCollection(kOtto, 1, DCSourceOperate::Debug);
  // Unlike a hero, a skin can't be tried: choosing it fails until the skin itself is given.
  EXPECT_NE(Mine().ChooseHero(*Mine().SeatOf(Me().Id), kOttosSkin, /*slot=*/0), 0);
  GiveByPush(server, me, {{kOttosSkin, 1}}, DCSourceOperate::Debug);
  EXPECT_EQ(Mine().ChooseHero(*Mine().SeatOf(Me().Id), kOttosSkin, /*slot=*/0), 0);
}

TEST_F(TrainingGround, AFallenHeroDoesNotRiseBesideTheOneWhoTookHisPlace) {
  auto& match = Mine();
  auto& seat = *match.SeatOf(Me().Id);
  // This reference stays with the fallen hero. MyFighter() is asked anew at the end and then gives
  // the one who took the seat.
  auto& fallen = MyFighter();
  fallen.Hurt(99999, {});
  match.SpawnHero(seat, kMika, {fallen.Pos(), fallen.Rot()});
  Wait(6);
  EXPECT_FALSE(fallen.Alive());
  EXPECT_TRUE(MyFighter().Alive());
}

TEST_F(TrainingGround, SeedsGrowABushThatHidesTheirOwnSideForAWhile) {
  constexpr int32_t kSeeds = 576;
  auto& me = MyFighter();
  auto& dummy = **std::ranges::find_if(Mine().fighters, [&](auto* other) { return other->IsFoeOf(me); });
  me.Place({-6, 0, -9});
  // Half a metre from the player, so both stand in the same bush and only their sides differ.
  dummy.Place({-5.5f, 0, -9});
  for (auto* fighter : {&me, &dummy}) fighter->AnnouncePose();
  me.ReceiveGear(kSeeds);
  Ask<IntRequest>(ReqType::GAME_BAG_CLICK, [](auto& req) { req.Val = 0; });
  Wait(1);
  SavePicture("sown_bush");
  EXPECT_TRUE(me.Doing(MyActionType::GrassHide));
  EXPECT_FALSE(dummy.Doing(MyActionType::GrassHide));
  // With the second before it this makes 15.2 seconds, when the bush is fading. Another 0.6 gives
  // 15.8, past the 15.5 at which it is gone.
  Wait(14.2);
  SavePicture("bush_fades");
  Wait(0.6);
  EXPECT_FALSE(me.Doing(MyActionType::GrassHide)) << "after 15 seconds, and half a second to fade";
}

TEST_F(TrainingGround, WhoSteersAHelperKeepsWhatIsHisAndIsFreeWhenItFalls) {
  constexpr int32_t kLever = 12004;  // The lever's skill brings the helper.
  auto& me = MyFighter();
  me.SetOffSkill(kLever, me.Pos());
  ASSERT_TRUE(WaitUntil([&] { return me.puppet; }, 2));
  auto& helper = *me.puppet;
  // The answers don't matter here. What counts is that none of these requests ends the steering,
  // which is checked further down.
  for (int32_t type :
       {ReqType::GAME_FALL, ReqType::GAME_SWITCH_WEAPON, ReqType::GAME_STOP_TURN, ReqType::GAME_CATCH_WEAPON,
        ReqType::GAME_BTN_AIM_EXIT, ReqType::GAME_RIDE_END, ReqType::GAME_DROP_CHARACTER})
    Ask(type);
  Ask<CatchCharacterRequest>(ReqType::GAME_CATCH_CHARACTER, [&](auto& req) { req.CharacterId = me.Id(); });
  // The weapon must go to the player who steers, not to the helper.
  Ask<IntRequest>(ReqType::GAME_CHANGE_WEAPON, [&](auto& req) { req.Val = kBubbleGun; });
  ASSERT_TRUE(me.weapon);
  EXPECT_EQ(me.weapon->ClassId(), kBubbleGun);
  EXPECT_FALSE(helper.weapon);

  ASSERT_EQ(me.puppet, &helper);
  EXPECT_FALSE(me.Can(MyActionType::Move));
  // Takes exactly the health that is left, so the helper falls at once.
  helper.Hurt(helper.self.Hp());
  Wait(0.3);
  EXPECT_FALSE(me.puppet);
  EXPECT_TRUE(me.Can(MyActionType::Move));
  EXPECT_FALSE(Shown(me).ActionHandler->IsCurrentActionType(MyActionType::Control));
  Wait(5);  // Nobody stands it up again.
  EXPECT_TRUE(helper.gone);
}

TEST_F(TrainingGround, ALeverWorksOncePerVisit) {
  constexpr int32_t kConsole = 1203;  // It brings the helper.
  auto& me = MyFighter();
  auto goesTo = [&](Vector3 place) {
    me.Place(place);
    me.AnnouncePose();
  };
  Vector3 console;
  for (auto* body : Mine().All<sim::Body>())
    if (body->ClassId() == kConsole) console = body->Pos();
  for (int visit : {1, 2}) {
    goesTo(console);
    ASSERT_TRUE(WaitUntil([&] { return me.puppet; }, 20)) << visit;
    me.puppet->Hurt(me.puppet->self.Hp());
    // He stays where the lever is, for as long as the first wait allowed it to work. No new helper
    // may come until he has left.
    Wait(20);
    EXPECT_FALSE(me.puppet) << "he has stayed in its ring";
    // Leaving readies the lever again, and the short wait lets the server notice it before the
    // second visit.
    goesTo({0, 0, -4});
    Wait(0.2);
  }
}

TEST_F(TrainingGround, AStreamLeavesWhatItCarriesAtItsEnd) {
  constexpr int32_t kPotion = 572;
  // Far from the potion, so that the player has no part in where it goes.
  MyFighter().Place({-18, 0, -18});
  auto& potion = Mine().Spawn(kPotion, {18, 0, -5});
  Wait(6);
  EXPECT_FALSE(potion.Doing(MyActionType::Drifting));
  // It started at z = -5, so it has been carried at least 5 along the stream before being let go.
  EXPECT_GT(potion.Pos().z, 0);
}

TEST_F(TrainingGround, WhoLandsInTheMiddleOfAPitFallsOnce) {
  auto& me = MyFighter();
  me.Place({13, 0, 3});
  Wait(3);
  // One fall costs 300. A second one would make the difference larger.
  EXPECT_EQ(me.self.GetProp(PropType::MaxHp) - me.self.Hp(), 300);
  // He has been put down more than 2 from the middle.
  EXPECT_GT(sim::Distance(me.Pos(), {13, 0, 3}), 2);
}

TEST_F(TrainingGround, APitTakesWhatLiesInItAndASnowmanBreaks) {
  constexpr int32_t kSnowman = 1700;
  Vector3 pit{13, 0, 3};
  auto& me = MyFighter();
  auto& hammer = Mine().Spawn(kHammer, pit);
  auto& toy = Mine().Add<sim::Toy>(kSnowman, pit, me);
  // Beside the player and not in the pit, so only the blow below can break it.
  auto& other = Mine().Add<sim::Toy>(kSnowman, me.Pos() + Vector3{0, 0, 1}, me);
  // Half a second in, the hammer still lies there; after one and a half it must be gone.
  Wait(0.5);
  EXPECT_FALSE(hammer.gone);
  Wait(1);
  EXPECT_TRUE(hammer.gone && toy.gone);

  sim::Blow blow{me, sim::SkillOf(31101), 0, me.Pos()};  // 600, as much as it holds
  // TakeBlow is called directly, without a search for what the blow reaches, so the radius needs
  // its own check.
  ASSERT_GT(other.HitRadius(), 0);
  other.TakeBlow(blow);
  EXPECT_TRUE(other.gone);
}

}  // namespace
