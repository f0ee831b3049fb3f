/*
 * Runs server and client of a real match side by side. The first test gives its orders to the
 * server's Fighter and reads the outcome from the client's Hero, so waits stand between the two to
 * let each change cross over. The others work on the client's objects directly: one follows the
 * characters frame by frame, one puts entities of its own into the game. Each test needs
 * EnterMatch to succeed before anything else.
 */
#include "battle/actions/action_agent.h"
#include "battle/objects/animation_controller.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/game_object_manager.h"
#include "battle/objects/move_agent.h"
#include "battle/objects/weapon.h"
#include "engine/animator.h"
#include "game_server/ids.h"
#include "model/game_entity_manager.h"
#include "server/game/fighter.h"
#include "support/client_match.h"

namespace {

constexpr int32_t kClayPot = 340;
constexpr int32_t kTrainingPost = 1900;

struct ObjectsInAMatch : ClientMatchTest {
  // Looked up anew on each call and dereferenced unchecked, so it is usable only while the player
  // has a seat in a match.
  sim::Fighter& Fighter() { return *server.Get<GameService>().MatchOf(Me().Id)->SeatOf(Me().Id)->fighter; }
  static Text Pose() { return Hero()->myAnimationController->myAnimator->CurrentState().name; }
};

TEST_F(ObjectsInAMatch, AHeroHoldsHisWeaponsFallsAndStandsAgain) {
  ASSERT_TRUE(EnterMatch());
  Wait(2);
  for (auto [classId, pose] :
       {std::pair{kHammer, "idle"}, {kBubbleGun, "idle_gun"}, {kPotLid, "idle"}, {kRocketGlove, "idle"}}) {
    Fighter().ReceiveGear(classId);
    Wait(0.8);
    // Taken before the throw, because the later check needs this same weapon after it has left the
    // hand.
    auto weapon = Hero()->myEquipAgent->myWeapon;
    EXPECT_EQ(weapon->myClassId(), classId);
    EXPECT_EQ(weapon->node->Parent()->name, "Weapon_R");
    EXPECT_EQ(Pose(), pose);
    SavePicture(fmt::format("holds_{}", classId));
    Fighter().ThrowOrPickUp({.rot = Quaternion::Euler(0, 90, 0), .exact = true});
    EXPECT_TRUE(WaitUntil([] { return Pose().starts_with("throw"); }, 0.2)) << classId;
    Wait(0.4);
    EXPECT_FALSE(weapon->myOwner || weapon->node->Parent());
    Wait(2);
    Fighter().DropAll();
  }

  Fighter().Hurt(100'000);
  Wait(1);
  EXPECT_TRUE(Pose().starts_with("die")) << Pose();
  SavePicture("fallen");
  ASSERT_TRUE(WaitUntil([] { return !Hero()->myActionAgent->IsCurrentDie(); }));
  Wait(1);
  EXPECT_EQ(Pose(), "idle");
  EXPECT_TRUE(Hero()->Visible() && Hero()->myMoveAgent->GetMoveEnable());
}

TEST_F(ObjectsInAMatch, RobotsWalkWithoutJumps) {
  ASSERT_TRUE(EnterMatch());
  std::map<int32_t, Vector3> walkers;  // where those were that only walked in the last frame
  int steps = 0;
  for (int frame = 0; frame < 900; ++frame) {
    Step();
    if (frame % 300 == 299) SavePicture(fmt::format("brawl_{}", frame / 300));
    // Only neighbouring frames are compared: a robot that stands still for one frame drops out of
    // the map, so its next position is not measured against an old one.
    auto before = std::exchange(walkers, {});
    for (auto& object : GameObjectManager::Instance()->ObjectList()) {
      auto* robot = dynamic_cast<MyCharacter*>(object.get());
      if (!robot || !robot->myMoveAgent->myMoving) continue;
      int32_t id = robot->myEntity->Id;
      walkers[id] = robot->node->Position();
      if (!before.contains(id)) continue;
      ++steps;
      // At a speed of 5 the limit is 5 * 0.1 + 0.1 = 0.6 a frame.
      ASSERT_LT(Vector3::Distance(before[id], walkers[id]), robot->myMoveAgent->myPreferSpd * 0.1f + 0.1f)
          << "robot " << id << " in frame " << frame;
    }
  }
  // Over 900 frames this takes more than one walker a frame on average, so the test cannot pass by
  // measuring next to nothing.
  EXPECT_GT(steps, 1000);
}

TEST_F(ObjectsInAMatch, WhatCanBeBrokenShowsItsHealthWhenItIsHit) {
  ASSERT_TRUE(EnterMatch());
  StopRobots();
  int32_t id = 90'000;
  for (int32_t classId : {kTrainingPost, kClayPot}) {
    auto entity = GameEntityManager::CreateGameEntity(classId);
    entity->Id = ++id;
    entity->_Pos = Hero()->node->Position() + Vector3{classId == kClayPot ? 2.f : -2.f, 0, -2};
    MainGame().AddEntity(entity);
    auto* thing = dynamic_cast<IBattleObject*>(GameObjectManager::Instance()->InstantiateGameObject(*entity));
    entity->Apply();
    Step();
    // A quarter of the health remains, so the thing counts as hit but is not destroyed.
    thing->SetHp(thing->GetBattleProp(PropType::MaxHp) / 4, ChangeHpType::None);
    EXPECT_GT(thing->GetHp(), 0) << classId;
  }
  Wait(0.5);
  SavePicture("things_hit");
  EXPECT_TRUE(FindVisible("ThingHealth"));
}

}  // namespace
