/*
 * Builds a client with a match and two characters for the tests of actions, and lets them move
 * time and look up running effects. SetUp waits for the login scene and the manager before it
 * loads the match scene, sets the time and adds the characters. After that a test advances the
 * clock and the world together, 50 ms a frame.
 */
#pragma once
// The player's own hero and an enemy in a bare match.

#include "battle/triggers/base_trigger.h"
#include "model/character_actions.h"
#include "model/item_actions.h"
#include "model/object_actions.h"
#include "model/status_actions.h"
#include "model/weapon_actions.h"
#include "support/bare_match.h"
#include "support/client.h"

struct ActionTest : ClientTest, BareMatch {
  static constexpr int32_t kHero = 1;
  static constexpr int32_t kEnemy = 2;
  // Effects that run until they are ended.
  static constexpr int32_t kHeld = 1207;
  static constexpr int32_t kOtherHeld = 1208;
  // Weak, because tests remove these characters and then ask whether they are gone.
  Weak<MyCharacter> hero, enemy;

  void SetUp() override {
    ASSERT_TRUE(WaitForScene("Login"));
    ASSERT_TRUE(WaitUntil([] { return bool(MeManager::Instance()); }));
    LoadScene();
    Step();
    TimeManager::HandleServerTime(DateTime::Now().TotalMilliseconds(), true);
    Begin();
    AddHeroes();
  }
  void AddHeroes() {
    hero = &AddEntity<MyCharacter>(MakeHero(kHero, 0));
    // Four units along x from the hero; expected places in many tests count from here.
    enemy = &AddEntity<MyCharacter>(MakeHero(kEnemy, 1, {4, 0, 0}));
    PlayAs(hero.get());
  }
  void Step() {  // without the server
    clock.Advance(kStepMs);
    World::RunFrame(kStepMs / 1000.0);
  }
  void Wait(double seconds) {
    // Rounded to milliseconds first, so that 0.15 can't become 149. A rest shorter than a frame
    // takes a whole one: 0.12 s runs three frames, or 150 ms.
    for (long left = std::lround(seconds * 1000); left > 0; left -= kStepMs) Step();
  }

  // The runs of the effect that haven't begun to end.
  static std::vector<TriggerRun> Runs(int32_t effectId) {
    std::vector<TriggerRun> runs;
    auto effect = TriggerManager::Instance()->GetPrefabByTriggerID(effectId);
    for (auto* root : World::Roots())
      for (auto* info : root->GetAll<TriggerInfo>())
        if (info->myPrefab == effect && !info->myEnd) runs.push_back(info->CurrentRun());
    return runs;
  }

 private:
  static constexpr int64_t kStepMs = 50;
};

inline testing::AssertionResult IsAt(const Node* node, Vector3 pos, float within = 0.01f) {
  Vector3 found = node->Position();
  if (Vector3::Distance(found, pos) <= within) return testing::AssertionSuccess();
  return testing::AssertionFailure() << fmt::format("{} is at ({}, {}, {}), not ({}, {}, {})", node->name, found.x,
                                                    found.y, found.z, pos.x, pos.y, pos.z);
}
