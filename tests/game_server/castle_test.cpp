// The castle of the siege is in everybody's way, and the crabs still reach it.

#include "engine/navigation.h"
#include "game_server/fixture.h"
#include "game_server/modes.h"

namespace {

constexpr int32_t kKingCrab = 900;
constexpr int32_t kSmallCrab = 901;
constexpr int32_t kCastle = 904;
constexpr float kRadius = 1.5f;  // of the castle's model, with the towers at its corners

struct Castle : GameServerTest {
  static sim::Fighter& CastleOf(sim::Match& match) {
    return **std::ranges::find(match.fighters, kCastle, &sim::Fighter::ClassId);
  }
};

TEST_F(Castle, StopsAPlayerLikeARock) {
  ASSERT_TRUE(EnterLobby() && EnterMatch(kCastleMatch));
  StopRobots();
  Vector3 castle = CastleOf(Mine()).Pos();
  EXPECT_EQ(GameObjectManager::Find(CastleOf(Mine()).Id())->node->Position(), castle);
  for (Vector3 side : {Vector3{0, 0, -1}, {1, 0, 0}, {0, 0, 1}}) {
    ASSERT_TRUE(RunTo(castle + side * 3));
    float nearest = 3;
    for (int frame = 0; frame < 40; ++frame) {
      Steer(side * -1);
      Step();
      for (Vector3 pos : {Hero()->node->Position(), MyFighter().Pos()})
        nearest = std::min(nearest, sim::Distance(pos, castle));
    }
    Steer({});
    EXPECT_GT(nearest, kRadius);
    EXPECT_LT(nearest, kRadius + 0.2f);
  }
}

TEST_F(Castle, IsOnlyInTheWayWhereItStands) {
  ASSERT_TRUE(EnterLobby());
  for (int32_t game : {kCastleMatch, kBossMatch}) {
    auto ground = NavMesh::Load(GameManager::GetGameInfo(game)->SceneName);
    EXPECT_EQ(ground->Contains({0, 0, -6}), game == kBossMatch);
  }
}

// King Crab also leaps at it. Crabs use their whole reach, so that one sees what they strike.
TEST_F(Castle, IsReachedByCrabsWhoStayBesideIt) {
  struct {
    int32_t crab;
    float radius;
    float reach;  // from the crab's middle to the castle's
  } cases[] = {{kKingCrab, 1.2f, 3}, {kSmallCrab, 0.4f, 2}};
  ASSERT_TRUE(EnterLobby());
  for (auto [crabId, crabRadius, reach] : cases) {
    float farthestBlow = 0;
    for (Vector3 start : {Vector3{0, 0, 3}, {-9, 0, -6}, {0, 0, -13}}) {
      SCOPED_TRACE(fmt::format("{} from {} {}", crabId, start.x, start.z));
      auto& match = games.CreateMatch(OrderOf(kCastleMatch));
      while (match.phase != sim::Match::Phase::Playing) match.Step();
      for (auto& seat : match.seats) match.Remove(*seat.fighter);
      auto& castle = CastleOf(match);
      auto& crab = dynamic_cast<sim::Fighter&>(match.Spawn(crabId, start));
      crab.SetRobotControl(true);
      crab.FillAnger();

      constexpr int kSeconds = 12;
      for (int step = 0; step < kSeconds * sim::kStepsASecond; ++step) {
        int32_t hp = castle.self.Hp();
        match.Step();
        float distance = sim::Distance(crab.Pos(), castle.Pos());
        ASSERT_GT(distance, kRadius + crabRadius);
        if (castle.self.Hp() < hp) farthestBlow = std::max(farthestBlow, distance);
      }
      EXPECT_LT(castle.self.HpPercent(), 1);
    }
    EXPECT_GT(farthestBlow, reach);
  }
}

// Blows push the crab there, so that it has no room to turn to the castle by walking.
TEST_F(Castle, IsStruckByACrabAtItsWall) {
  ASSERT_TRUE(EnterLobby());
  for (int32_t crabId : {kKingCrab, kSmallCrab}) {
    for (Vector3 side : {Vector3{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}}) {
      SCOPED_TRACE(fmt::format("{} at {} {}", crabId, side.x, side.z));
      auto& match = games.CreateMatch(OrderOf(kCastleMatch));
      while (match.phase != sim::Match::Phase::Playing) match.Step();
      for (auto& seat : match.seats) match.Remove(*seat.fighter);
      auto& castle = CastleOf(match);
      Vector3 wall = match.ground.Reach(castle.Pos() + side * 3, castle.Pos());
      auto& crab = dynamic_cast<sim::Fighter&>(match.Spawn(crabId, wall));
      crab.SetRobotControl(true);
      auto strikes = [&] { return crab.Doing(MyActionType::Skill) || crab.Doing(MyActionType::MovableSkill); };
      for (int step = 0; step < 10 * sim::kStepsASecond && !strikes(); ++step) {
        crab.Place(wall);
        match.Step();
      }
      Vector3 towards = (castle.Pos() - crab.Pos()).Normalized();
      EXPECT_GT(Vector3::Dot(sim::Ahead(crab.Rot()), towards), 0.9f);
      for (int step = 0; step < sim::kStepsASecond; ++step) match.Step();
      EXPECT_LT(castle.self.HpPercent(), 1);
    }
  }
}

}  // namespace
