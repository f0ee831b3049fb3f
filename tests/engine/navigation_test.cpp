/*
 * Bakes small levels into navigation meshes and checks where they have ground and how steps, rays
 * and ways keep to it. The fixture bakes a template into a string and reads the mesh back from it,
 * so most tests ask the mesh directly; the agent needs it set as the current one first. Queries
 * can take a mask with one bit for each area number. Ground ends about 0.3 before walls and outer
 * edges, which explains most of the expected numbers.
 */
#include "engine/navigation.h"

#include <gtest/gtest.h>

#include "support/core.h"

namespace {

// A lawn of 20 x 10 with a wall in its middle, a gate of area 31 north of the wall, and a raised camp of area 4.
struct Walking : testing::Test {
  // The wall reaches from z = -5, the edge of the lawn, to 2, and the gate's area covers the rest
  // of the way round it. The obstacle that isn't active and the one hanging at a height of 4 must
  // leave the ground at x = 5 free.
  std::string baked = NavMesh::Bake(*ReadTemplate(Json::Parse(R"({"children": [
    {"NavGround": {"size": [20, 0, 10]}},
    {"position": [0, 1, -1.5], "rotation": [0, 0, 90], "NavObstacle": {"size": [2, 2, 7]}},
    {"position": [0, 0, 3.5], "NavArea": {"size": [2, 2, 4], "area": 31}},
    {"position": [-7, 0, 3], "NavObstacle": {"size": [2, 2, 2], "round": true}},
    {"position": [5, 0, 0], "active": false, "NavObstacle": {}},
    {"position": [5, 4, 0], "NavObstacle": {}},
    {"position": [30, 1, 0], "NavGround": {"size": [4, 2, 4], "area": 4}}]})"),
                                                  "test"));
  // Read from the member above, which has to be declared first for that.
  Ref<NavMesh> mesh = NavMesh::Read(baked);
  static constexpr uint32_t kGateClosed = ~(1u << 31);
  ~Walking() override { World::ShutDown(); }
};

// Tells the place that was found when the comparison fails. The slack allows for the rounding of
// the mesh.
testing::AssertionResult Near(Vector3 got, Vector3 wanted, float slack = 0.12f) {
  if (Vector3::Distance(got, wanted) <= slack) return testing::AssertionSuccess();
  return testing::AssertionFailure() << got.x << ", " << got.y << ", " << got.z;
}

TEST_F(Walking, ShapesGiveGroundObstaclesAndAreas) {
  // 1.15 is outside the wall, which ends at 1, but within the margin of 0.3. The place at -5.8,
  // 4.2 is 1.7 from the middle of the round obstacle and free, though a square one with its margin
  // would cover it.
  const std::pair<Vector3, int> places[] = {{{5, 0, 0}, 0},     {{0, 0, 0}, -1},  {{1.15f, 0, 0}, -1},
                                            {{0, 0, 4}, 31},    {{-7, 0, 3}, -1}, {{-5.8f, 0, 4.2f}, 0},
                                            {{9.9f, 0, 0}, -1}, {{30, 2, 0}, 4}};
  for (auto [place, area] : places) {  // -1 for a place without ground
    // Asked twice, a place must be found with its own area and not with all the others. For a
    // place without ground the masks are none and all, and both must fail.
    uint32_t onlyThisArea = area < 0 ? 0 : 1u << area;
    EXPECT_EQ(mesh->Contains(place, onlyThisArea), area >= 0) << place.x << ", " << place.z;
    EXPECT_FALSE(mesh->Contains(place, ~onlyThisArea)) << place.x << ", " << place.z;
  }
  EXPECT_TRUE(Near(*mesh->Nearest({5, 1, 0}), {5, 0, 0}, 0.001f));
  EXPECT_TRUE(Near(*mesh->Nearest({0.5f, 0, -2}), {1.3f, 0, -2}));
  // The mask leaves just the camp, whose near edge is 28 and whose ground is at a height of 2.
  EXPECT_TRUE(Near(*mesh->Nearest({-500, 0, 0}, 1 << 4), {28.3f, 2, 0}));
  // The lawn ends near 9.7, more than the permitted 3 away.
  EXPECT_FALSE(mesh->Nearest({15, 0, 0}, NavMesh::kAllAreas, 3));
  EXPECT_FALSE(mesh->Nearest({NAN, 0, 0}));
}

TEST_F(Walking, StepsSlideAndRaysStopAtEdgesAndClosedAreas) {
  // The wall stops the step at -1.3, but the 2 along the wall are still walked.
  EXPECT_TRUE(Near(mesh->Move({-3, 0, -3}, {6, 0, 2}), {-1.3f, 0, -1}));
  EXPECT_TRUE(Near(mesh->Move({-3, 0, 4}, {6, 0, 0}), {3, 0, 4}));
  // A closed area stops a step right at its border, -1, without the margin that walls have.
  EXPECT_TRUE(Near(mesh->Move({-3, 0, 4}, {6, 0, 0}, kGateClosed), {-1, 0, 4}));
  auto hit = mesh->Raycast({5, 0, -2}, {-5, 0, -2});
  EXPECT_TRUE(hit.blocked && Near(hit.normal, {1, 0, 0}));
  // From 5 to the margin of the wall at 1.3.
  EXPECT_NEAR(hit.distance, 3.7f, 0.12f);
  EXPECT_FALSE(mesh->Raycast({3, 0, 4}, {-3, 0, 4}).blocked);
}

TEST_F(Walking, AWayLeadsAroundTheWallOrAsFarAsItCan) {
  auto path = mesh->Path({-4, 0, -3}, {4, 0, -3});
  ASSERT_GE(path.size(), 4u);
  // The wall ends at z = 2, so the middle of the way has to lie north of it.
  EXPECT_GT(path[path.size() / 2].z, 2);
  EXPECT_TRUE(Near(path.back(), {4, 0, -3}));
  // With the gate closed the way ends on the near side instead of being empty. Where no area is
  // allowed at all, it is empty.
  EXPECT_LT(mesh->Path({-4, 0, -3}, {4, 0, -3}, kGateClosed).back().x, 0);
  EXPECT_TRUE(mesh->Path({}, {4, 0, 0}, 0).empty());
}

// The polygons of this mesh meet in some of the places. By rounding such a place can seem to lie in none of them.
TEST_F(Walking, AShortStepNeverLeadsFar) {
  auto lawnWithCrates = ReadTemplate(Json::Parse(R"({"children": [
    {"NavGround": {"size": [20, 0, 10]}},
    {"position": [-1, 0, -3], "rotation": [0, 60, 0], "NavObstacle": {"size": [2, 2, 1]}},
    {"position": [-4, 0, -2], "rotation": [0, 20, 0], "NavObstacle": {"size": [2, 2, 1]}},
    {"position": [-1, 0, 1], "rotation": [0, 60, 0], "NavObstacle": {"size": [2, 2, 1]}}]})"),
                                     "test");
  mesh = NavMesh::Read(NavMesh::Bake(*lawnWithCrates));
  constexpr float kStep = 0.06f;
  int steps = 0;
  for (int x = -99; x < 100; ++x)
    for (int z = -49; z < 50; ++z)
      for (float angle = 0; angle < 360; angle += 90) {
        // Each place of a grid of 0.1 is the goal of a short step from four sides. Steps that
        // begin or end off the ground are left out.
        Vector3 to{static_cast<float>(x) * 0.1f, 0, static_cast<float>(z) * 0.1f};
        Vector3 step = Quaternion::Euler(0, angle, 0) * Vector3{0, 0, kStep};
        if (!mesh->Contains(to) || !mesh->Contains(to - step)) continue;
        ++steps;
        ASSERT_TRUE(Near(mesh->Move(to - step, step), to, kStep)) << to.x << ", " << to.z << " by " << angle;
      }
  // Of 199 * 99 * 4 = 78804 tries enough must remain, or the test could pass without having
  // checked much.
  EXPECT_GT(steps, 50'000);
}

TEST_F(Walking, AnAgentIsPutOnTheMeshWhenItIsEnabled) {
  NavMesh::SetCurrent(mesh);
  auto* agent = (new Node("Walker"))->Add<NavAgent>();
  agent->SetEnabled(false);
  agent->node->SetPosition({0.8f, 0, -2});
  // Without effect, as the agent is disabled. Had it moved, the last place would be far from the
  // wall.
  agent->Move({5, 0, 0});
  EXPECT_FALSE(agent->IsOnNavMesh());
  agent->SetEnabled(true);
  EXPECT_TRUE(agent->IsOnNavMesh());
  agent->Move({-1, 0, -1});
  // Enabling took the agent out of the wall to x = 1.3. The step to the west is then blocked, and
  // just the part along the wall remains.
  EXPECT_TRUE(Near(agent->node->Position(), {1.3f, 0, -3}));
  // The current mesh is shared by the whole program and would outlast this test.
  NavMesh::SetCurrent(nullptr);
}

TEST_F(Walking, ABrokenMeshIsLoggedByItsNameAndLeftOut) {
  LogLines logged;
  // Half of the baked text stands for a damaged file. The failure must show as an empty result and
  // a logged path, not as an exception.
  auto before = std::exchange(Assets::read, [&](std::string_view) { return Text(baked.substr(0, baked.size() / 2)); });
  EXPECT_FALSE(NavMesh::Load("Lawn"));
  Assets::read = before;
  EXPECT_NE(logged.Errors().at(0).find("NavMeshes/Lawn"), std::string::npos);
}

}  // namespace
