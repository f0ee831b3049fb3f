#pragma once
// The player's hero and a foe who stands still, alone in the garden.

#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "server/game/weapon_body.h"

struct Duel : GameServerTest {
  sim::Fighter* me = nullptr;
  sim::Fighter* foe = nullptr;
  std::set<MyActionType> onMe, onFoe;  // the actions that the client has shown since they were lined up
  const sim::Aim aim{Quaternion::Euler(0, 90, 0), true};

  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    ASSERT_TRUE(EnterMatch(DuelIn(1)));
  }

  // Begins anew with two fresh fighters, so many metres apart, who look at each other. All weapons are gone but that of
  // the player's hero, if he gets one.
  void LineUp(int32_t hero, float gap, int32_t weapon = 0) {
    auto& match = Mine();
    me = &match.SpawnHero(match.seats[0], hero, {{-18, 0, 3}, aim.rot});
    foe = &match.SpawnHero(match.seats[1], kBran, {{-18 + gap, 0, 3}, Quaternion::Euler(0, -90, 0)});
    foe->robot->script = [] {};
    for (auto* arm : match.All<sim::WeaponBody>()) match.Remove(*arm);
    me->FillAnger();
    if (weapon) me->ReceiveGear(weapon);
    Wait(0.5);
    onMe.clear();
    onFoe.clear();
  }
  // Otto has a hammer, but holds the foe with both hands.
  void GripWithHammer() {
    LineUp(kOtto, 0.8f, kHammer);
    ASSERT_EQ(me->UseSkill(0, aim), 0);
    ASSERT_TRUE(WaitUntil([&] { return me->Doing(MyActionType::CatchCharacter); }, 3));
    Wait(0.2);
  }
  // Waits, and notes what the client shows on both.
  void Watch(double seconds) {
    for (double time = 0; time < seconds; time += kFrameMs / 1000.0) {
      Step();
      for (auto& action : Shown(*me).ActionHandler->Actions) onMe.insert(action->ActionType);
      for (auto& action : Shown(*foe).ActionHandler->Actions) onFoe.insert(action->ActionType);
    }
  }
  // The health that a fighter has lost, which the client must show as well.
  static int32_t Lost(const sim::Fighter& fighter) {
    EXPECT_EQ(Shown(fighter).Hp(), fighter.self.Hp());
    return fighter.self.GetProp(PropType::MaxHp) - fighter.self.Hp();
  }
  // The client shows the fighter or thing where the server has it.
  static void ExpectInPlace(const sim::Body& body) {
    EXPECT_LT(Vector3::Distance(GameObjectManager::Find(body.Id())->node->Position(), body.Pos()), 0.5f);
  }
};
