// Harbor Bomb: the counters, planting, and what lies about between two rounds.

#include "battle/control/command_requests.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "model/game_modes.h"
#include "server/game/match_shop.h"
#include "server/game/pickup.h"

namespace {

struct HarborBomb : GameServerTest {
  GameTeamC4& Bombs() { return Mine().game.To<GameTeamC4>(); }
  // A pickup with an owner is carried by somebody and does not count.
  int64_t CountThingsOnGround() {
    return std::ranges::count_if(Mine().All<sim::Pickup>(), [](auto* thing) { return !thing->owner; });
  }
  // The player attacks first, and carries the first bomb.
  void GoToSite() {
    constexpr int32_t kSite = 1030;
    // If there are several sites, the fighter ends up on the last one found.
    for (auto* body : Mine().All<sim::Body>())
      if (body->ClassId() == kSite) MyFighter().Place(body->Pos());
    MyFighter().AnnouncePose();
    Wait(0.3);
  }
  void TakeBlow() {
    // Any foe will do, wherever he stands, since the blow is dealt directly and not aimed.
    auto& foe = **std::ranges::find_if(Mine().fighters, [&](auto* other) { return other->IsFoeOf(MyFighter()); });
    MyFighter().TakeBlow({.source = foe, .skill = sim::SkillOf(kPunch), .from = foe.Pos()});
  }
};

TEST_F(HarborBomb, NobodyPaysBeforeTheCountersOpen) {
  constexpr int32_t kStartMoney = 10;
  // Enters only the scene, so as to watch the money from the start of the game. The robots are
  // left running, because they are the ones who buy.
  ASSERT_TRUE(EnterLobby() && EnterMatchScene(OrderOf(kBombMatch)));
  ASSERT_TRUE(WaitUntil([&] { return Mine().game->Started; }));
  // Goes step by step, so that not even a payment in a single step before the round's start is
  // missed.
  while (!Bombs().IsStarted) {
    for (auto& seat : Mine().seats) ASSERT_EQ(seat.fighter->self.Money(), kStartMoney);
    Step();
  }
  EXPECT_TRUE(WaitUntil(
      [&] {
        return std::ranges::any_of(Mine().seats, [](auto& seat) { return seat.fighter->self.Money() < kStartMoney; });
      },
      2));
  // What was bought must be in somebody's hands and not at his feet.
  EXPECT_EQ(CountThingsOnGround(), 0);
}

TEST_F(HarborBomb, WhatLiesAboutGoesWithTheRound) {
  constexpr int32_t kPliers = 1010;
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
  StopRobots();
  // Three things without an owner, to be counted in the pause and again in the new round.
  for (float x : {-1.f, 0.f, 1.f}) Mine().Spawn(kPliers, {x, 0, 0});
  ASSERT_TRUE(WaitUntil([&] { return !Bombs().IsStarted; }, 60));
  // The end of a round alone clears nothing away; that happens by the time the next one starts.
  EXPECT_EQ(CountThingsOnGround(), 3);
  ASSERT_TRUE(WaitUntil([&] { return Bombs().IsStarted; }, 6));
  EXPECT_EQ(CountThingsOnGround(), 0);
}

TEST_F(HarborBomb, TheSidesKeepTheirRolesWhileARoundsResultIsShown) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
  StopRobots();
  const int32_t attackers = Bombs().GetRoleFaction(RoleType::T);
  // Each pass sees one round to its end and waits for the next to start. The roles must hold
  // through the pause after the last of these rounds too, and have changed only when the loop is
  // left with a new round running.
  for (int32_t round = 1; round <= Bombs().InfoTeamC4()->ChangeRoleScore; ++round) {
    EXPECT_EQ(Bombs().GetRoleFaction(RoleType::T), attackers);
    ASSERT_TRUE(WaitUntil([&] { return !Bombs().IsStarted; }, 60));
    Wait(1);
    EXPECT_EQ(Bombs().GetRoleFaction(RoleType::T), attackers) << "after round " << round;
    ASSERT_TRUE(WaitUntil([&] { return Bombs().IsStarted; }, 6));
  }
  EXPECT_NE(Bombs().GetRoleFaction(RoleType::T), attackers);
}

TEST_F(HarborBomb, NothingStaysOpenOrAloneOverTheResult) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
  StopRobots();
  Click("VoiceBtn/Btn");
  ASSERT_TRUE(FindVisible("VoiceBtn/MsgList"));
  // With the robots stopped, the round runs out by itself. Its end must close the list of
  // messages, which nobody touched.
  ASSERT_TRUE(WaitUntil([&] { return !Bombs().IsStarted; }, 60));
  EXPECT_FALSE(FindVisible("VoiceBtn/MsgList"));

  // Makes sure that the mark was there before the match ended, so that its absence over the result
  // means something.
  EXPECT_TRUE(FindVisible("Players/SelfRole"));
  Mine().Finish(/*winFaction=*/0);
  ASSERT_TRUE(WaitFor("GameEndPanel"));
  Wait(1.2);
  SavePicture("bomb_match_over");
  EXPECT_FALSE(FindVisible("Players/SelfRole"));
}

TEST_F(HarborBomb, AfterABlowPlantingBeginsAnewWhileTheButtonIsHeld) {
  constexpr float kPlaceTime = 2.5f;
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
  StopRobots();
  GoToSite();
  auto isPlanting = [&] { return MyFighter().Doing(MyActionType::PlaceC4) != nullptr; };
  // Only presses the button. It stays held through the blow until OperBtnActionUp below.
  OperBtnActionDown::DoOperation();
  Wait(kPlaceTime - 0.5);
  EXPECT_TRUE(isPlanting());
  TakeBlow();
  EXPECT_FALSE(isPlanting());
  // The button has now been down for 2 + 1 = 3 seconds, more than the 2.5 that planting takes.
  // Still nothing is planted, because the blow set the time back to zero.
  Wait(1);
  EXPECT_TRUE(isPlanting());
  EXPECT_EQ(Bombs().PlaceC4CountDict.Get(Me().Id), 0) << "the first second and a half are lost";

  OperBtnActionUp::DoOperation();
  Wait(1);
  EXPECT_FALSE(isPlanting());
  // The counterpart: held for 3 seconds without a blow, the button plants exactly one bomb.
  OperBtnActionDown::DoOperation();
  Wait(kPlaceTime + 0.5);
  EXPECT_EQ(Bombs().PlaceC4CountDict.Get(Me().Id), 1);
}

TEST_F(HarborBomb, NobodyPlantsFromWithinABarrel) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
  StopRobots();
  GoToSite();
  auto& me = MyFighter();
  me.ReceiveGear(kBarrel);
  // Using the barrel puts the fighter inside it, which shows as Covered.
  me.ReleaseAttack({me.Rot()}, /*canceled=*/false);
  Wait(1);
  ASSERT_TRUE(me.Doing(MyActionType::Covered));
  OperBtnActionDown::DoOperation();
  Wait(1);
  // Planting is not refused inside the barrel, but it brings the fighter out of it: the two states
  // must not hold together.
  EXPECT_TRUE(me.Doing(MyActionType::PlaceC4));
  EXPECT_FALSE(me.Doing(MyActionType::Covered));
}

TEST_F(HarborBomb, OnlyPlayersComeBackToLife) {
  constexpr int32_t kLever = 12004;  // The lever's skill brings a helper.
  constexpr double kReliveTime = 7;  // seconds until an attacker is back
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kBombMatch)));
  StopRobots();
  auto& me = MyFighter();
  me.SetOffSkill(kLever, me.Pos());
  ASSERT_TRUE(WaitUntil([&] { return me.puppet; }, 2));
  auto& helper = *me.puppet;
  // Takes all the health it has left, so that the helper falls at once.
  helper.Hurt(helper.self.Hp());
  // One second longer than a player's return takes. By then the helper must be gone for good and
  // not be back on its feet.
  Wait(kReliveTime + 1);
  EXPECT_TRUE(helper.gone);
}

}  // namespace
