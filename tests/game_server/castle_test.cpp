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

// From there each crab strikes the castle, and is seen by the players, who look from the south. When there are more
// crabs than places, they share them.
TEST_F(Castle, HasAPlaceForEachCrabOfAWave) {
  ASSERT_TRUE(EnterLobby());
  auto& match = games.CreateMatch(OrderOf(kCastleMatch));
  while (match.phase != sim::Match::Phase::Playing) match.Step();
  for (auto& seat : match.seats) match.Remove(*seat.fighter);
  auto& castle = CastleOf(match);

  std::vector<sim::Fighter*> crabs;
  std::set<sim::Fighter*> strikers;
  auto play = [&](int seconds) {
    for (int step = 0; step < seconds * sim::kStepsASecond; ++step) {
      match.Step();
      castle.self.SetHp(castle.self.GetProp(PropType::MaxHp));
      crabs.clear();
      std::ranges::copy_if(match.fighters, std::back_inserter(crabs),
                           [](auto* it) { return it->ClassId() == kSmallCrab && it->Alive(); });
      for (auto* crab : crabs)
        if (crab->Doing(MyActionType::Skill)) strikers.insert(crab);
    }
  };
  auto expectSpread = [&] {
    constexpr float kCrabWidth = 0.8f;
    for (auto* crab : crabs) {
      Vector3 fromCastle = crab->Pos() - castle.Pos();
      EXPECT_FALSE(fromCastle.z > 0 && std::abs(fromCastle.x) < kRadius) << "it is hidden";
      for (auto* other : crabs)
        if (other != crab) EXPECT_GT(sim::Distance(crab->Pos(), other->Pos()), kCrabWidth);
    }
  };

  for (size_t count : {3, 6, 9, 12}) {
    SCOPED_TRACE(count);
    for (auto* crab : crabs) crab->Hurt(crab->self.Hp());
    strikers.clear();
    play(/*seconds=*/21);  // until the wave has come and stands at the castle
    EXPECT_EQ(crabs.size(), count);
    EXPECT_EQ(strikers.size(), count);
    expectSpread();
  }

  // They come back from wherever they are thrown.
  for (auto* crab : crabs) crab->Place(castle.Pos() + Vector3{0, 0, 6});
  play(/*seconds=*/11);
  expectSpread();

  for (int i = 0; i < 12; ++i) dynamic_cast<sim::Fighter&>(match.Spawn(kSmallCrab, {0, 0, 3})).SetRobotControl(true);
  strikers.clear();
  play(/*seconds=*/8);
  EXPECT_EQ(strikers.size(), crabs.size());
}

}  // namespace
