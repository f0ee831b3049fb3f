#pragma once
// The whole client in a match of the local server, and a player who plays it by his keys and his stick.
//
//   struct Brawl : ClientMatchTest {};
//   TEST_F(Brawl, ...) {
//     ASSERT_TRUE(EnterMatch());
//     ASSERT_TRUE(RunTo({0, 0, 5}));
//     PressKey(KeyCode::K);

#include "battle/match/my_game.h"
#include "battle/objects/my_character.h"
#include "engine/input.h"
#include "server/game/game_service.h"
#include "support/client.h"

namespace sim {
class Fighter;
}

struct ClientMatchTest : ClientTest {
  using ClientTest::ClientTest;

  // From wherever he is, also from before the start of the client, until the scene shows the match.
  bool EnterMatchScene(MatchOrder order);  // without seats he takes the first
  // Goes on until the match runs and his hero obeys.
  bool EnterMatch(MatchOrder order);
  bool EnterMatch(int32_t gameClassId = 1) { return EnterMatch({.gameClassId = gameClassId}); }
  bool WaitUntilPlaying();

  sim::Match& MatchOnServer();
  sim::Fighter& HeroOnServer();
  void StopRobots();  // those that are there stand still from now on
  static Game& MainGame() { return *MeManager::MainGame(); }
  static Weak<MyCharacter> Hero() { return MeManager::MainCharacter(); }
  static Weak<MyCharacter> NearestEnemy();  // of those that live; may be none

  // ---- the player

  void PressKey(KeyCode key, double seconds = 0.06);
  void Steer(Vector3 dir);      // the stick, to a direction of the world; zero lets go of it
  void SteerTo(Vector3 place);  // one step of the way around what stands between
  bool RunTo(Vector3 place, double seconds = 30);
  // Runs at the nearest enemy and strikes at him, again and again.
  bool FightUntil(const std::function<bool()>& done, double seconds = 400);

 private:
  bool mySteers = false;
};
