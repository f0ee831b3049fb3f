// The ground of the harbor, which water, ice, oil and fire change while a match runs.

#include "server/game/terrain.h"

#include "battle/objects/animation_controller.h"
#include "battle/terrain/grid_terrain_entity.h"
#include "battle/terrain/grid_terrain_objects.h"
#include "engine/animator.h"
#include "game_server/fixture.h"
#include "game_server/ids.h"
#include "model/action_path.h"
#include "server/game/fighter.h"

namespace {

using enum GridTerrainType;

// Puts the player's fighter on known cells of a seeded match, lets skills and time change the
// ground, and compares the terrain the client shows with what the server holds. The fixtures enter
// the match and stop the robots, so that only the test moves things. Tests then go through StandAt
// to move, Cast to start a skill and At to read a cell on both sides. AuthoredGround adds a grass
// cell to the map before the match starts. Within a test the order counts, because later steps
// start from the ground and the pose that earlier ones left.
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
  // Without a target the cast aims at the origin, so from kPuddle it goes straight along the x
  // axis.
  void Cast(int32_t skill, Vector3 target = {}) {
    MyFighter().StartCast(sim::SkillOf(skill),
                          {.rot = RotationTo(MyFighter().Pos(), target), .exact = true, .target = target});
  }
  // What the client shows there, which is what the server has.
  GridTerrainType At(Vector3 pos) {
    auto& grid = *MainGame().GridTerrain;
    // A cell has its object only near the camera, so a test has to stand close to pos before it
    // calls At.
    EXPECT_TRUE(grid.GetTerrain(grid.Vector2Grid(pos))->GridTerrain);
    EXPECT_EQ(grid.GetTerrainType(pos), Mine().terrain->TypeAt(pos));
    return grid.GetTerrainType(pos);
  }
};

TEST_F(HarborGround, WaterFreezesAndFireRunsFromTheOilIntoTheGrass) {
  constexpr int32_t kIceSkill = 10004;
  constexpr Vector3 kPuddle{12, 0, 0};
  constexpr Vector3 kPool{11, 0, 0};
  constexpr Vector3 kSlick{5, 0, 2};
  constexpr Vector3 kMeadow{3, 0, 6};

  // Shallow water slows him down.
  auto speed = [&] { return Shown(MyFighter()).GetSpeed(); };
  // Read before the first move, because both the slowness in water and the speed on ice are
  // measured against it.
  auto speedOnLand = speed();
  StandAt(kPuddle);
  EXPECT_EQ(At(kPuddle), Water);
  EXPECT_LT(speed(), speedOnLand);
  SavePicture("terrain_water");

  // In deep water he swims.
  StandAt(kPool);
  EXPECT_EQ(At(kPool), WaterDeep);
  auto swims = [&] { return Shown(MyFighter()).ActionHandler->IsCurrentActionType(MyActionType::InDeepWater); };
  EXPECT_TRUE(swims());
  // The cookie tells one run of an action from the next. If it is unchanged after three seconds,
  // the swimming was not ended and begun again in between.
  int32_t status = MyFighter().Doing(MyActionType::InDeepWater)->Cookie();
  Wait(3);
  EXPECT_EQ(MyFighter().Doing(MyActionType::InDeepWater)->Cookie(), status) << "it lasts";
  EXPECT_EQ(Hero()->myAnimationController->myAnimator->CurrentState().name, "idle_swim");
  SavePicture("terrain_pool");
  StandAt(kPuddle);
  EXPECT_FALSE(swims());

  // On ice he is faster than on land.
  Cast(kIceSkill);
  Wait(1.5);
  EXPECT_EQ(At(kPuddle), Ice);
  EXPECT_GT(speed(), speedOnLand);
  SavePicture("terrain_ice");

  // Burning oil sets the grass on fire, which doesn't hide him any more but hurts him.
  StandAt({8, 0, 0});
  EXPECT_EQ(At(kSlick), Oil);
  Cast(kDelivery, kSlick);
  Wait(1.2);
  EXPECT_EQ(At(kSlick), Fire);
  // Nothing is cast at the meadow. It lies 2 and 4 away from the slick, about 4.5 in a straight
  // line, so the fire has to spread there by itself.
  StandAt(kMeadow);
  Wait(2);
  EXPECT_EQ(At(kMeadow), GrassFire);
  EXPECT_FALSE(MyFighter().Hidden());
  EXPECT_LT(Shown(MyFighter()).Hp(), Shown(MyFighter()).GetProp(PropType::MaxHp));
  SavePicture("terrain_fire");

  // The fires go out.
  EXPECT_TRUE(WaitUntil([&] { return MainGame().GridTerrain->GetTerrainType(kSlick) == None; }, 7))
      << "the oil has burnt up";
  // The wait above watches the client alone, so the server is asked separately.
  EXPECT_EQ(Mine().terrain->TypeAt(kSlick), None);
  Wait(4.2);
  EXPECT_EQ(At(kMeadow), GrassAsh);
  SavePicture("terrain_ash");

  // The client starts afresh while the match goes on. The slick was oil at first, so None can only
  // come from the present state of the ground, not from the map's initial one.
  Restart();
  Click("EnterBtn");
  ASSERT_TRUE(WaitUntil([] { return bool(Hero()); }));
  EXPECT_EQ(MainGame().GridTerrain->GetTerrainType(kSlick), None) << "also for who comes back";
  ExpectTheClientToHaveIt(Mine());
}

struct AuthoredGround : HarborGround {
  static constexpr Vector3 kLawn{-15, 0, -5};
  // The map itself has grass there, in the list of cells with which the grid starts.
  void SetUp() override {
    ASSERT_TRUE(EnterLobby());
    auto& ground = const_cast<GameGridTerrainInfo&>(*GameManager::GetGameGridTerrainInfo(7));
    // The list has to be filled before EnterMatch, since the grid starts from it. Poses and ids go
    // together by index: this one cell gets id 1, which the grid then reports as Grass.
    ground.GridTerrainPoses = {GridMath{&ground}.Vector2Grid(kLawn)};
    ground.GridTerrainIds = {1};
    ASSERT_TRUE(EnterMatch({.gameClassId = 7, .seed = 1}));
    StopRobots();
  }
};

TEST_F(AuthoredGround, BothTheMapsOwnGrassAndABushHideSomebody) {
  constexpr int32_t kBush = 1800;
  constexpr Vector3 kBesideTheLawn{-15, 0, 4};
  Mine().Spawn(kBush, kBesideTheLawn);
  for (auto place : {kLawn, kBesideTheLawn}) {
    StandAt(place);
    auto* hiding = MyFighter().Doing(MyActionType::GrassHide);
    ASSERT_TRUE(hiding);
    int32_t cookie = hiding->Cookie();
    Wait(0.5);
    // Looked up again instead of reusing the pointer, because the action could have been replaced
    // during the wait.
    hiding = MyFighter().Doing(MyActionType::GrassHide);
    ASSERT_TRUE(hiding);
    EXPECT_EQ(hiding->Cookie(), cookie) << "it lasts";
  }
  EXPECT_EQ(At(kLawn), Grass);
}

// From step to step the bodies take their turns in the other order, so several bushes go one after the other.
TEST_F(AuthoredGround, WhoStandsInSeveralBushesStaysHiddenWhileTheyGo) {
  constexpr int32_t kBush = 1800;
  constexpr int32_t kBushes = 4;
  constexpr Vector3 kBesideTheLawn{-15, 0, 4};
  for (int32_t i = 0; i < kBushes; ++i) Mine().Spawn(kBush, kBesideTheLawn);
  StandAt(kBesideTheLawn);
  // Here left counts the bushes that remain after the removal. It runs 3, 2, 1, 0, and he must be
  // hidden for all but the last.
  for (int32_t left = kBushes - 1; left >= 0; --left) {
    auto* hiding = MyFighter().Doing(MyActionType::GrassHide);
    ASSERT_TRUE(hiding);
    // The action's record names the bush that hides him at the moment. Removing just that one
    // forces another bush to take over; removing a different one would prove nothing.
    Mine().Remove(*Mine().Find(hiding->record.To<GrassHideActionEntity>().GrassId));
    // A single step, so the next bush has to take over without a gap.
    Step();
    EXPECT_EQ(MyFighter().Hidden(), left > 0) << left << " are left";
  }
}

TEST_F(AuthoredGround, WhoStrikesOutOfGrassStaysHiddenButRobotsRememberHim) {
  auto& rival = **std::ranges::find_if(Mine().fighters, [&](auto* it) { return it->IsFoeOf(MyFighter()); });
  // Five away is within the 8 that Sees is asked about below, so distance can't be why he goes
  // unseen.
  rival.Place(kLawn + Vector3{5, 0, 0});
  StandAt(kLawn);
  ASSERT_TRUE(MyFighter().Doing(MyActionType::GrassHide));
  int32_t cookie = MyFighter().Doing(MyActionType::GrassHide)->Cookie();
  constexpr int32_t kCure = 34302;
  // The rival must count as a robot during the cure too, since only robots remember a strike.
  // Otherwise the check would pass whatever a cure did.
  rival.SetRobotControl(true);
  MyFighter().StartCast(sim::SkillOf(kCure), {});
  EXPECT_FALSE(rival.Sees(MyFighter(), /*within=*/8)) << "A cure gives nobody away.";
  Wait(1);
  MyFighter().PressAttack({});
  MyFighter().ReleaseAttack({}, /*canceled=*/false);
  // The strike and the places are the same in both rounds. Only who controls the rival differs,
  // and that alone decides whether he sees the fighter.
  for (bool isRobot : {true, false}) {
    rival.SetRobotControl(isRobot);
    EXPECT_EQ(rival.Sees(MyFighter(), /*within=*/8), isRobot);
  }
  Wait(0.5);
  ASSERT_TRUE(MyFighter().Doing(MyActionType::GrassHide));
  EXPECT_EQ(MyFighter().Doing(MyActionType::GrassHide)->Cookie(), cookie);
}

TEST_F(AuthoredGround, WhoHoldsAFoeIsSeenInGrassUntilHeThrowsHim) {
  constexpr int32_t kBush = 1800;
  constexpr Vector3 kBesideTheLawn{-15, 0, 4};
  Mine().Spawn(kBush, kBesideTheLawn);
  auto& holder = **std::ranges::find_if(Mine().fighters, [&](auto* it) { return it->IsFoeOf(MyFighter()); });
  for (auto place : {kLawn, kBesideTheLawn}) {
    holder.Place(place);
    holder.AnnouncePose();
    StandAt(place + Vector3{0.5f, 0, 0});
    // Makes sure that the place hides the holder to begin with; otherwise being seen later would
    // say nothing about the catch.
    ASSERT_TRUE(holder.Hidden());
    ASSERT_EQ(holder.Catch(MyFighter()), 0);
    // Checked ten times over a second, so that hiding which comes back for a moment is noticed as
    // well.
    for (int i = 0; i < 10; ++i) {
      Wait(0.1);
      EXPECT_FALSE(holder.Hidden());
    }
    SavePicture(place == kLawn ? "held_on_the_lawn" : "held_in_the_bush");
    EXPECT_TRUE(GameObjectManager::Find<MyCharacter>(holder.Id())->Visible());
    // By now the hold has ended. The holder has not been moved, so the same grass must hide him
    // again.
    Wait(2);
    EXPECT_FALSE(holder.HoldsFoe());
    EXPECT_TRUE(holder.Hidden());
    // Gives him health for the second place, so that what the first round cost him doesn't add up.
    MyFighter().self.SetHp(2000);
  }
}

TEST_F(HarborGround, CellsHaveTheirObjectsOnlyNearTheCamera) {
  auto shown = [](Vector3 pos) {
    auto& grid = *MainGame().GridTerrain;
    return bool(grid.GetTerrain(grid.Vector2Grid(pos))->GridTerrain);
  };
  // The cell at x = 11 must be without its object, then have it, then lose it again. The third
  // stop shows that objects are also taken away when the camera leaves.
  for (float x : {-20.f, 11.f, -20.f}) {
    StandAt({x, 0, 0});
    Wait(0.5);
    EXPECT_EQ(shown({11, 0, 0}), x > 0) << x;
  }
}

}  // namespace
