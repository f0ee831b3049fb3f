/*
 * Puts the client into a match on the local server and plays it through keys and stick. EnterMatch
 * logs in if needed, has the server create the match and waits until the hero can move. RunTo and
 * FightUntil then steer anew in each frame of a WaitUntil, by way of SteerTo and Steer, and let go
 * at the end. `mySteers` remembers between calls whether a finger is on the stick.
 */
#include "support/client_match.h"

#include "battle/actions/action_agent.h"
#include "battle/control/command_requests.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "engine/navigation.h"
#include "server/game/fighter.h"

bool ClientMatchTest::EnterMatchScene(MatchOrder order) {
  if (World::SceneName() != "NewLobby" && !EnterLobby()) return false;
  // Only now, as Me() needs the player that the login brings.
  if (order.seats.empty()) order.seats = {{Me().Id}};
  server.Get<GameService>().CreateMatch(order);
  return WaitUntil([] { return MyGame::Instance() && MyGame::Instance()->myInited; }, 20);
}

bool ClientMatchTest::EnterMatch(MatchOrder order) { return EnterMatchScene(std::move(order)) && WaitUntilPlaying(); }

bool ClientMatchTest::WaitUntilPlaying() {
  return WaitUntil([] {
    auto& game = MeManager::MainGame();
    return game && game->Started && Hero() && Hero()->myActionAgent->CanDoAction(MyActionType::Move);
  });
}

// Both need a running match in which this player has a seat, as the lookups are used unchecked.
sim::Match& ClientMatchTest::MatchOnServer() { return *server.Get<GameService>().MatchOf(Me().Id); }
sim::Fighter& ClientMatchTest::HeroOnServer() { return *MatchOnServer().SeatOf(Me().Id)->fighter; }

void ClientMatchTest::StopRobots() {
  for (auto* fighter : MatchOnServer().fighters) {
    if (!fighter->robot) continue;
    // Control is taken away first, so that the robot gives no new order after the stop.
    fighter->SetRobotControl(false);
    fighter->StopAtOnce();
  }
}

Weak<MyCharacter> ClientMatchTest::NearestEnemy() {
  Weak<MyCharacter> nearest;
  auto distanceTo = [](const Weak<MyCharacter>& enemy) {
    return Vector3::Distance(enemy->node->Position(), Hero()->node->Position());
  };
  for (auto& entity : MyGame::Instance()->myEnemyCharacters) {
    Weak<MyCharacter> enemy = entity->ObjectAs<MyCharacter>().get();
    // Passes over enemies that have no object at the moment and those that are dying.
    if (!enemy || enemy->myActionAgent->IsCurrentDie()) continue;
    if (!nearest || distanceTo(enemy) < distanceTo(nearest)) nearest = enemy;
  }
  return nearest;
}

void ClientMatchTest::PressKey(KeyCode key, double seconds) {
  Input::SetKeyHeld(key, true);
  // The usual 0.06 s are two frames; the Step after the release lets the client see the key up.
  Wait(seconds);
  Input::SetKeyHeld(key, false);
  Step();
}

void ClientMatchTest::Steer(Vector3 dir) {
  constexpr int kFinger = 1;
  constexpr float kPush = 40;  // pixels from the middle of the stick
  auto stick = JoyStickMoveMsg::Instance();
  bool hadFingerOnStick = mySteers;
  // A stick that is missing or inactive counts as let go, so a later call presses anew.
  mySteers = dir != Vector3() && stick && stick->myJoyStick->IsActive();
  if (!mySteers) {
    if (hadFingerOnStick) Input::Release(kFinger);
    return;
  }

  auto middle = CenterOf(*stick->node->Find("DefaultPos"));
  if (!hadFingerOnStick) Input::Press(middle, kFinger);
  auto& control = *MyControlManager::Instance();
  // Turns a world direction back into one of the stick: its share along where the camera sends
  // "right" and "up". If up leads to +x in the world, a `dir` of +x gives a push of (0, 1).
  auto along = [&](Vector3 axis) { return Vector3::Dot(control.AdjustDirByCamera(axis).Normalized(), dir); };
  Vector2 push{along({1, 0, 0}), along({0, 0, 1})};
  // Always 40 pixels long: a push of (3, 4) becomes (24, 32).
  Input::Move(middle + push * (kPush / push.Length()), kFinger);
}

void ClientMatchTest::SteerTo(Vector3 place) {
  auto from = Hero()->node->Position();
  auto path = NavMesh::Current()->Path(from, place);
  // Skips corners the hero is practically standing on, which give no useful direction.
  auto next = std::ranges::find_if(path, [&](auto& corner) { return Vector3::Distance(corner, from) > 0.3f; });
  Steer((next == path.end() ? place : *next) - from);
}

bool ClientMatchTest::RunTo(Vector3 place, double seconds) {
  bool there = WaitUntil(
      [&] {
        SteerTo(place);
        return Vector3::Distance(Hero()->node->Position(), place) < 0.4f;
      },
      seconds);
  Steer({});
  Step();
  return there;
}

bool ClientMatchTest::FightUntil(const std::function<bool()>& done, double seconds) {
  constexpr float kReach = 1.8f;
  int framesInReach = 0;
  auto fight = [&] {
    if (done()) return true;
    bool plays = MyGame::Instance() && Hero() && !Hero()->myActionAgent->IsCurrentDie();
    auto enemy = plays ? NearestEnemy() : nullptr;
    if (enemy)
      SteerTo(enemy->node->Position());
    else
      Steer({});

    bool isInReach = enemy && Vector3::Distance(enemy->node->Position(), Hero()->node->Position()) < kReach;
    if (isInReach) ++framesInReach;
    // The count stands still out of reach and goes on from there: 1 and 2 down, 3 to 5 up, 6 to 8
    // down.
    Input::SetKeyHeld(KeyCode::K, isInReach && framesInReach % 6 < 3);  // three frames down, three up
    return false;
  };
  bool isDone = WaitUntil(fight, seconds);
  Steer({});
  Input::SetKeyHeld(KeyCode::K, false);
  return isDone;
}
