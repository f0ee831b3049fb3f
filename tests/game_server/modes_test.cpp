// Every mode from its start to its end: by robots alone, and with the whole client in it.

#include <fmt/format.h>

#include "battle/objects/game_object_manager.h"
#include "model/game_manager.h"
#include "server/game/fighter.h"
#include "support/client_match.h"

namespace {

struct EveryMode : ClientMatchTest, testing::WithParamInterface<int32_t> {
  GameService& games = server.Get<GameService>();
  std::optional<MatchResult> result;
  EveryMode() { games.OnFinished.Add(this, &EveryMode::Finished); }
  void Finished(const MatchResult& finished) { result = finished; }

  MatchOrder Order() const {
    constexpr int32_t kTicket = 6300;
    bool boss = GameManager::GetGameInfo(GetParam())->GameType == GameType::Boss;
    return {.gameClassId = GetParam(), .costId = boss ? kTicket : 0, .seed = 7};
  }
};

TEST_P(EveryMode, RobotsPlayItToItsEnd) {
  ASSERT_TRUE(EntersLobby());
  auto& match = games.Start(Order());
  while (!result && match.Now() < sim::Ms(900)) match.Step();
  ASSERT_TRUE(result);
  int32_t kills = 0;
  for (auto& line : result->lines) kills += line.data->KillCount;
  EXPECT_GT(kills, 0);
}

TEST_P(EveryMode, TheClientHasWhatTheServerHas) {
  ASSERT_TRUE(EntersLobby());
  ASSERT_TRUE(EntersScene(Order()));
  ASSERT_TRUE(Until([] { return TheGame().Started; }));
  auto& match = *games.MatchOf(Me().Id);
  for (int second = 0; second < 60 && !result; ++second) {
    if (auto* fighter = match.SeatOf(Me().Id)->fighter) fighter->Automate(true);
    Wait(1);
    if (second % 20 == 10) Snap(fmt::format("mode_{}_{}", GetParam(), second));
  }
  match.Finish(0);
  Wait(0.2);

  for (auto* body : match.All<sim::Body>()) EXPECT_TRUE(TheGame().GetEntity(body->Id())) << body->ClassId();
  for (auto* fighter : match.fighters) {
    auto& seen = TheGame().GetEntity(fighter->Id()).To<CharacterEntity>();
    SCOPED_TRACE(fighter->ClassId());
    EXPECT_EQ(seen.Hp(), fighter->self.Hp());
    EXPECT_EQ(seen.Level, fighter->self.Level);
    EXPECT_EQ(seen.Money(), fighter->self.Money());
    if (!fighter->Alive() || !fighter->CanBeMoved()) continue;
    EXPECT_LT(Vector3::Distance(GameObjectManager::Find(seen.Id)->node->Position(), fighter->Pos()), 2.5f);
  }
  for (auto& [faction, score] : result->factionScores)
    EXPECT_EQ(TheGame().FactionScoreRecorder->GetFactionScore(faction), score);
}

INSTANTIATE_TEST_SUITE_P(, EveryMode, testing::Range(1, 16), testing::PrintToStringParamName());

}  // namespace
