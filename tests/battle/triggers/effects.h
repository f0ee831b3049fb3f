#pragma once
// An arena with a follow camera, two heroes and a skill of the first, and effects from text. These may name "@Thing",
// an object, "@Body", and "@Mark/ANY", an effect that notes its start and runs until it is ended.

#include "../objects/arena.h"
#include "battle/match/follow_camera.h"
#include "battle/objects/character_agents.h"
#include "battle/objects/weapon.h"
#include "battle/skills/skill_scenario.h"
#include "battle/triggers/position_trigger.h"
#include "battle/triggers/trigger_manager.h"
#include "engine/renderer.h"
#include "model/moving_entities.h"

struct MarkTrigger : BaseTrigger {
  struct Mark {
    std::string name;
    TriggerRun run;
    float late;
  };
  static inline std::vector<Mark> all;
  float late = 0;
  void OnTriggerFastForward(float time) override { late = time; }
  void OnTriggerStart() override {
    all.push_back({node->name, Info().CurrentRun(), late});
    late = 0;
  }
  COMPONENT(MarkTrigger, BaseTrigger)
};

struct EffectTest : ArenaTest {
  Weak<MyCharacter> hero, enemy;
  Weak<Weapon> weapon;
  Weak<SkillScenario> skill;
  std::vector<MarkTrigger::Mark>& marks = MarkTrigger::all;

  void SetUp() override;
  void TearDown() override { Assets::findPackageTemplate = myFindTemplate; }
  void Cast();  // anew

  Node* Prefab(std::string_view triggers, float fadeout = 0);
  TriggerRun Play(Node* prefab, Ref<TriggerParams> param = {}, float late = 0) {
    return TriggerManager::ExecuteTrigger(prefab, hero->node, enemy->node, skill->node, param, nullptr, late);
  }
  TriggerRun Play(std::string_view triggers, Ref<TriggerParams> param = {}, float late = 0) {
    return Play(Prefab(triggers), param, late);
  }
  std::string Marks();  // the names of those that have started since it was asked last
  static Weak<FollowCameraController> Eye() { return FollowCameraController::Instance(); }
  Animator& Body() { return *hero->node->GetBelow<Animator>(); }

 private:
  Node* Read(const std::string& json);
  std::map<std::string, std::unique_ptr<Node>> myPrefabs;
  std::function<Node*(std::string_view)> myFindTemplate;
  size_t myToldMarks = 0;
};
