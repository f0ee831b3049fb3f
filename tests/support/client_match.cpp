#include "support/client_match.h"

#include "battle/actions/action_agent.h"
#include "battle/control/command_requests.h"
#include "battle/control/joystick.h"
#include "battle/control/my_control_manager.h"
#include "engine/navigation.h"
#include "server/game/fighter.h"

bool ClientMatchTest::EnterMatchScene(MatchOrder order) {
  if (World::SceneName() != "NewLobby" && !EnterLobby()) return false;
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

sim::Match& ClientMatchTest::MatchOnServer() { return *server.Get<GameService>().MatchOf(Me().Id); }
sim::Fighter& ClientMatchTest::HeroOnServer() { return *MatchOnServer().SeatOf(Me().Id)->fighter; }

void ClientMatchTest::StopRobots() {
  for (auto* fighter : MatchOnServer().fighters) {
    if (fighter->robot) {
      fighter->SetRobotControl(false);
      fighter->StopAtOnce();
    }
  }
}

Weak<MyCharacter> ClientMatchTest::NearestEnemy() {
  Weak<MyCharacter> nearest;
  auto away = [](const Weak<MyCharacter>& one) {
    return Vector3::Distance(one->node->Position(), Hero()->node->Position());
  };
  for (auto& entity : MyGame::Instance()->myEnemyCharacters) {
    Weak<MyCharacter> enemy = entity->ObjectAs<MyCharacter>().get();
    if (enemy && !enemy->myActionAgent->IsCurrentDie() && (!nearest || away(enemy) < away(nearest))) nearest = enemy;
  }
  return nearest;
}

void ClientMatchTest::PressKey(KeyCode key, double seconds) {
  Input::SetKeyHeld(key, true);
  Wait(seconds);
  Input::SetKeyHeld(key, false);
  Step();
}

void ClientMatchTest::Steer(Vector3 dir) {
  constexpr int kFinger = 1;
  auto stick = JoyStickMoveMsg::Instance();
  if (dir == Vector3() || !stick || !stick->myJoyStick->IsActive()) {
    if (std::exchange(mySteers, false)) Input::Release(kFinger);
    return;
  }
  auto base = CenterOf(*stick->node->Find("DefaultPos"));
  if (!std::exchange(mySteers, true)) Input::Press(base, kFinger);
  auto& control = *MyControlManager::Instance();
  auto along = [&](Vector3 axis) { return Vector3::Dot(control.AdjustDirByCamera(axis).Normalized(), dir); };
  Vector2 push{along({1, 0, 0}), along({0, 0, 1})};
  Input::Move(base + push * (40 / push.Length()), kFinger);
}

void ClientMatchTest::SteerTo(Vector3 place) {
  auto from = Hero()->node->Position();
  auto path = NavMesh::Current()->Path(from, place);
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
  int frame = 0;
  bool over = WaitUntil(
      [&] {
        if (done()) return true;
        bool plays = MyGame::Instance() && Hero() && !Hero()->myActionAgent->IsCurrentDie();
        auto enemy = plays ? NearestEnemy() : nullptr;
        enemy ? SteerTo(enemy->node->Position()) : Steer({});
        bool near = enemy && Vector3::Distance(enemy->node->Position(), Hero()->node->Position()) < 1.8f;
        Input::SetKeyHeld(KeyCode::K, near && ++frame % 6 < 3);
        return false;
      },
      seconds);
  Steer({});
  Input::SetKeyHeld(KeyCode::K, false);
  return over;
}
