// The tables that come with the project load without a complaint, and a match feels right with them.
#include "support/content.h"

#include <gtest/gtest.h>

#include "model/action_mutex.h"
#include "model/aim_range_table.h"
#include "model/entity_limits.h"
#include "model/entity_weights.h"
#include "model/formula.h"
#include "model/grid_terrain_info.h"
#include "model/level_tables.h"
#include "model/track.h"
#include "support/core.h"

namespace {

struct Content : testing::Test {
  ProjectContent content;
  LogLines log;
  // Runs after each test's body, while the log still exists, so every test here also fails if
  // loading its tables has logged an error.
  ~Content() override { EXPECT_TRUE(log.Errors().empty()); }
};

TEST_F(Content, ActionsMeetAsPlayersExpect) {
  StateMutexManager::Init();
  using enum MyActionType;
  // True if the incoming action takes the place of the running one, at once or by merging with it.
  // A rule can be neither this nor a refusal, so the two helpers are not opposites.
  auto ends = [](MyActionType running, MyActionType incoming) {
    auto rule = StateMutexManager::GetBehaviour(running, incoming);
    return rule == ActionBehaviour::Immediate || rule == ActionBehaviour::Merge;
  };
  auto refuses = [](MyActionType running, MyActionType incoming) {
    return StateMutexManager::GetBehaviour(running, incoming) == ActionBehaviour::Discard;
  };
  EXPECT_TRUE(ends(Move, Move));
  // Walking and a skill that allows it go together: neither order ends or refuses the other.
  EXPECT_FALSE(ends(Move, MovableSkill) || refuses(MovableSkill, Move));
  // Death ends each of these, and once dead the character refuses them all except Stun.
  for (auto action : {Move, NavMove, Skill, MovableSkill, Intonate, Throw, Dance, Stun, CatchCharacter})
    EXPECT_TRUE(ends(action, Die) && refuses(Die, action) == (action != Stun)) << int(action);
  for (auto skill : {Skill, MovableSkill, Intonate, Roll}) EXPECT_TRUE(ends(skill, Stun)) << int(skill);
  for (auto action : {Move, Turn, Skill, Throw, CatchWeapon}) {
    for (auto state : {Stun, KnockFly, Catched, GameEnd}) EXPECT_TRUE(refuses(state, action)) << int(state);
    EXPECT_FALSE(refuses(SkillEnd, action));
  }
  EXPECT_TRUE(refuses(Skill, Move) && refuses(Skill, Skill) && refuses(Throw, Throw));
  EXPECT_TRUE(ends(Skill, Roll) && refuses(Roll, Skill) && refuses(Stun, Roll));
  EXPECT_TRUE(ends(WeaponArmed, WeaponFly) && ends(WeaponFly, WeaponArmed));
}

// A match goes by the classes of terrain, scripts ask the table.
TEST_F(Content, TheTableOfTerrainChangesTellsWhatHappensInAMatch) {
  GridTerrainManager::Init();
  // Class ids must run from 1 without a gap, because the loop ends at the first one that the table
  // doesn't know.
  for (int32_t classId = 1; auto terrain = GridTerrainManager::GetGridTerrainInfo(classId); ++classId) {
    for (auto brought : {GridTerrainType::Fire, GridTerrainType::Ice}) {  // by skills
      int32_t nextClassId = terrain->GetChangedClassId(brought);
      // An id of 0 or less means that the terrain stays as it is, so it is compared with itself. A
      // positive id has to be in the table, as its type is read right after.
      auto next = nextClassId > 0 ? GridTerrainManager::GetGridTerrainInfo(nextClassId) : terrain;
      EXPECT_EQ(GridTerrainManager::GetGridTerrainType(terrain->Type, brought), next->Type) << classId;
    }
  }
}

TEST_F(Content, TablesLoad) {
  Formula::Init();
  EntityLimitManager::Init();
  EntityWeightManager::Init();
  NumericalManager::Init();
  ControlPropManager::Init();
  AnimationManager::Init();
  EXPECT_EQ(NumericalManager::GetLevelProp(0, "")->Get(PropType::MaxHp), 0);  // a first level changes nothing
  EXPECT_EQ(NumericalManager::GetMinMaxPropLevel("rage").max, 5);
  for (auto name : {"throw_arc", "leap", "item_arc"}) {  // made for a way of 10 that takes a second
    // Each track must last one second and end 10 ahead along z, with nothing left to the side or
    // above; the tolerance only allows for rounding.
    auto track = AnimationManager::GetAnimationData(name);
    EXPECT_FLOAT_EQ(track->GetTotalTime(), 1);
    EXPECT_LT(Vector3::Distance(track->Sample(1).pos, {0, 0, 10}), 0.001f);
  }
}

}  // namespace
