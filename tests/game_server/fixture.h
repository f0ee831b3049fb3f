#pragma once
// The whole client in a match, with the server's side of it at hand.

#include "battle/objects/game_object_manager.h"
#include "model/game_manager.h"
#include "server/game/robot.h"
#include "support/client_match.h"

struct GameServerTest : ClientMatchTest {
  GameService& games = server.Get<GameService>();
  std::optional<MatchResult> result;

  explicit GameServerTest(ServerData serverData = InMemory) : ClientMatchTest(serverData) {
    games.OnMatchFinished.Add(this, &GameServerTest::Finished);
  }
  void Finished(const MatchResult& finished) { result = finished; }

  static MatchOrder OrderOf(int32_t gameClassId) {
    constexpr int32_t kTicket = 6300;
    bool boss = GameManager::GetGameInfo(gameClassId)->GameType == GameType::Boss;
    return {.gameClassId = gameClassId, .costId = boss ? kTicket : 0, .seed = 7};
  }
  static MatchOrder DuelIn(int32_t gameClassId) {
    return {.gameClassId = gameClassId,
            .seats = {{Me().Id, 0}, {LocalServer::kFirstSampleId, 1}},
            .fillWithRobots = false,
            .seed = 1};
  }
  sim::Match& Mine() { return *games.MatchOf(Me().Id); }
  sim::Fighter& MyFighter() { return *Mine().SeatOf(Me().Id)->fighter; }
  static CharacterEntity& Shown(const sim::Fighter& fighter) {
    return MainGame().GetEntity(fighter.Id()).To<CharacterEntity>();
  }

  // Ends the match, so that nothing is under way.
  void ExpectTheClientToHaveIt(sim::Match& match) {
    Step();                           // the speed first: after the end a timed status runs out on the client alone
    constexpr int32_t kFading = 100;  // One that fades may be a frame ahead on either side.
    if (!result)
      for (auto* fighter : match.fighters) EXPECT_NEAR(Shown(*fighter).GetSpeed(), fighter->self.GetSpeed(), kFading);
    match.Finish(0);
    Wait(0.2);
    for (auto* body : match.All<sim::Body>()) EXPECT_TRUE(MainGame().GetEntity(body->Id())) << body->ClassId();
    for (auto* fighter : match.fighters) {
      SCOPED_TRACE(fighter->ClassId());
      auto facts = [](CharacterEntity& it) {
        return std::tuple(it.Hp(), it.Level, it.Money(), std::max(0, it.Weapon), it.AccessoryList.size());
      };
      EXPECT_EQ(facts(Shown(*fighter)), facts(fighter->self));
      // A great skill holds it up until it is over. Either side may see that a frame earlier, and count one more fall.
      constexpr int32_t kAFall = 1600;
      if (!fighter->self.StopAnger()) EXPECT_NEAR(Shown(*fighter).Anger, fighter->self.Anger, kAFall);
      // Who is knocked back or rolls at the end slides on, on the clients alone.
      bool slidesOn = fighter->Doing(MyActionType::Knockback) || fighter->Doing(MyActionType::Roll);
      if (!fighter->Alive() || !fighter->CanBeMoved() || slidesOn) continue;
      EXPECT_LT(Vector3::Distance(GameObjectManager::Find(fighter->Id())->node->Position(), fighter->Pos()), 2.5f);
    }
    for (auto& [faction, score] : result->factionScores)
      EXPECT_EQ(MainGame().FactionScoreRecorder->GetFactionScore(faction), score);
  }
};
