// Lawn Ball: how somebody loses the ball.

#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "game_server/modes.h"
#include "server/game/weapon_body.h"

namespace {

struct LawnBall : GameServerTest {};

TEST_F(LawnBall, IsCarriedNeitherOnAMountNorInABubble) {
  constexpr int32_t kSecondSkill = 1;
  ASSERT_TRUE(EnterLobby() && EnterMatch(OrderOf(kLawnBall)));
  StopRobots();
  auto& match = Mine();
  auto& foesSeat = *std::ranges::find_if(match.seats, [](auto& seat) { return seat.Faction() == 1; });
  // The two stand four apart on one line, and the foe is turned by 180 degrees to face her.
  auto& me = match.SpawnHero(*match.SeatOf(Me().Id), kMika, {{0, 0, -6}, Quaternion::Identity()});
  auto& foe = match.SpawnHero(foesSeat, kSuri, {{0, 0, -2}, Quaternion::Euler(0, 180, 0)});
  // An empty script keeps the foe from acting by herself, so that the only skill she uses is the
  // one called for below.
  foe.robot->script = [] {};
  ASSERT_TRUE(WaitUntil([&] { return me.Can(MyActionType::Move) && !match.peace; }, 10));
  Wait(3);  // Until then nobody can strike her.
  auto arms = match.All<sim::WeaponBody>();
  auto& ball = **std::ranges::find_if(arms, &sim::WeaponBody::IsBall);

  ball.GiveTo(me, /*picked=*/false);
  // 0 means that the skill was accepted. The foe's bubble has to reach the player, and being
  // caught in it must cost her the ball.
  ASSERT_EQ(foe.UseSkill(kSecondSkill, {.rot = foe.Rot(), .exact = true}), 0);
  ASSERT_TRUE(WaitUntil([&] { return me.Doing(MyActionType::CoveredByBubble); }, 2));
  EXPECT_FALSE(me.weapon);

  // She can't mount while the bubble holds her, so the second half waits until riding is possible
  // again.
  ASSERT_TRUE(WaitUntil([&] { return me.Can(MyActionType::Ride); }, 5));
  Wait(1);
  // The bubble took the ball from her, so she needs it anew; otherwise the last check would prove
  // nothing.
  ball.GiveTo(me, /*picked=*/false);
  ASSERT_EQ(me.UseSkill(kSecondSkill, {.rot = Quaternion::Euler(0, 90, 0), .exact = true}), 0);
  ASSERT_TRUE(WaitUntil([&] { return me.mount; }, 1));
  Wait(0.1);
  SavePicture("ball_and_bike");
  // Checked again after the pause: the ball must be gone while she is still on the mount.
  EXPECT_TRUE(me.mount);
  EXPECT_FALSE(me.weapon);
}

}  // namespace
