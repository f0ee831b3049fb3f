#include "server/game/terrain.h"

#include "battle/objects/animation_controller.h"
#include "battle/terrain/grid_terrain_entity.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "engine/animator.h"
#include "game_server/fixture.h"
#include "model/action_path.h"
#include "server/game/fighter.h"

namespace {

using enum GridTerrainType;

struct HarborGround : GameServerTest {
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    ASSERT_TRUE(EnterMatch({.gameClassId = 7, .seed = 1}));
    StopRobots();
  }
  void StandAt(Vector3 pos) {
    MyFighter().Place(pos);
    MyFighter().AnnouncePose();
    Wait(0.4);
  }
  void Cast(int32_t skill, Vector3 target = {}) {
    MyFighter().StartCast(sim::SkillOf(skill), {RotationTo(MyFighter().Pos(), target), true, target});
  }
  GridTerrainType At(Vector3 pos) {
    auto& grid = *MainGame().GridTerrain;
    EXPECT_TRUE(grid.GetTerrain(grid.Vector2Grid(pos))->GridTerrain);
    EXPECT_EQ(grid.GetTerrainType(pos), Mine().terrain->TypeAt(pos));
    return grid.GetTerrainType(pos);
  }
};

TEST_F(HarborGround, WaterFreezesAndFireRunsFromTheOilIntoTheGrass) {
  constexpr Vector3 kPuddle{12, 0, 0}, kPool{11, 0, 0}, kSlick{5, 0, 2}, kMeadow{3, 0, 6};
  auto speed = [&] { return Shown(MyFighter()).GetSpeed(); };
  auto dry = speed();
  StandAt(kPuddle);
  EXPECT_EQ(At(kPuddle), Water);
  EXPECT_LT(speed(), dry);
  SavePicture("terrain_water");
  StandAt(kPool);
  EXPECT_EQ(At(kPool), WaterDeep);
  auto swims = [&] { return Shown(MyFighter()).ActionHandler->IsCurrentActionType(MyActionType::InDeepWater); };
  EXPECT_TRUE(swims());
  int32_t status = MyFighter().Doing(MyActionType::InDeepWater)->Cookie();
  Wait(3);
  EXPECT_EQ(MyFighter().Doing(MyActionType::InDeepWater)->Cookie(), status) << "it lasts";
  EXPECT_EQ(Hero()->myAnimationController->myAnimator->CurrentState().name, "idle_swim");
  SavePicture("terrain_pool");
  StandAt(kPuddle);
  EXPECT_FALSE(swims());
  Cast(10004);
  Wait(1.5);
  EXPECT_EQ(At(kPuddle), Ice);
  EXPECT_GT(speed(), dry);
  SavePicture("terrain_ice");

  StandAt({8, 0, 0});
  EXPECT_EQ(At(kSlick), Oil);
  Cast(10002, kSlick);
  Wait(1.2);
  EXPECT_EQ(At(kSlick), Fire);
  StandAt(kMeadow);
  Wait(2);
  EXPECT_EQ(At(kMeadow), GrassFire);
  EXPECT_FALSE(MyFighter().Hidden());
  EXPECT_LT(Shown(MyFighter()).Hp(), Shown(MyFighter()).GetProp(PropType::MaxHp));
  SavePicture("terrain_fire");
  EXPECT_TRUE(WaitUntil([&] { return MainGame().GridTerrain->GetTerrainType(kSlick) == None; }, 7))
      << "the oil has burnt up";
  EXPECT_EQ(Mine().terrain->TypeAt(kSlick), None);
  Wait(4.2);
  EXPECT_EQ(At(kMeadow), GrassAsh);
  SavePicture("terrain_ash");
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitUntil([] { return bool(Hero()); }));
  EXPECT_EQ(MainGame().GridTerrain->GetTerrainType(kSlick), None) << "also for who comes back";
  ExpectTheClientToHaveIt(Mine());
}

TEST_F(HarborGround, CellsHaveTheirObjectsOnlyNearTheCamera) {
  auto shown = [](Vector3 pos) {
    auto& grid = *MainGame().GridTerrain;
    return bool(grid.GetTerrain(grid.Vector2Grid(pos))->GridTerrain);
  };
  for (float x : {-20.f, 11.f, -20.f}) {
    StandAt({x, 0, 0});
    Wait(0.5);
    EXPECT_EQ(shown({11, 0, 0}), x > 0) << x;
  }
}

}  // namespace
