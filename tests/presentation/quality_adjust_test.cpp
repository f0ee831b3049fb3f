/*
 * Checks how QualityAdjust turns levels and requests into frame rate, viewport, shadows and the
 * budget for effects. Its node survives scene loads, because the rate depends on the scene that
 * was entered. Each test sets a level or makes a request and then reads the result from the part
 * that it should have changed.
 */
#include "presentation/quality_adjust.h"

#include <gtest/gtest.h>

#include "engine/app.h"
#include "engine/camera.h"
#include "presentation/effect_budget.h"
#include "presentation/lighting.h"
#include "support/content.h"
#include "support/core.h"

namespace {

struct Quality : testing::Test {
  QualityAdjust* quality = nullptr;
  void SetUp() override {
    auto* node = new Node("Quality");
    quality = node->Add<QualityAdjust>();
    node->SurviveSceneLoads();
  }
  void TearDown() override { World::ShutDown(); }
  void Enter(const char* scene) {
    // The frame after the load lets the component take notice of the new scene.
    World::LoadScene(scene, [] {});
    World::RunFrame(0.1);
  }
  bool IsPaced() const { return quality->node->Get<ForceRenderRate>()->IsActive(); }
};

TEST_F(Quality, InTheLobbyOnlyMovementIsFast) {
  Enter("NewLobby");
  EXPECT_EQ(App::targetFrameRate, 30);
  quality->RequestDynamicFramerate(5);
  // Requests are kept by number, and the rate stays at 60 until the last is removed.
  quality->RequestDynamicFramerate(9);
  EXPECT_EQ(App::targetFrameRate, 60);
  quality->RemoveDynamicFramerate(5);
  // Nobody asked under this number, so removing it must not end the request that is left.
  quality->RemoveDynamicFramerate(77);
  EXPECT_EQ(App::targetFrameRate, 60);
  quality->RemoveDynamicFramerate(9);
  EXPECT_EQ(App::targetFrameRate, 30);
}

TEST_F(Quality, AMatchHasTheRateOfItsLevel) {
  Enter("Garden");
  quality->RequestDynamicFramerate(5);  // counts for nothing here, nor later
  EXPECT_EQ(App::targetFrameRate, 30);
  quality->SetFramerateLevel(FramerateLevelEnum::Mid);
  EXPECT_EQ(App::targetFrameRate, 60);
  EXPECT_TRUE(IsPaced());
  quality->SetFramerateLevel(static_cast<FramerateLevelEnum>(9));  // the highest
  EXPECT_EQ(App::targetFrameRate, 60);
  EXPECT_FALSE(IsPaced());
  Enter("NewLobby");
  EXPECT_EQ(App::targetFrameRate, 30);
}

TEST_F(Quality, TheSceneFollowsTheLevels) {
  auto* camera = (new Node("Camera"))->Add<Camera>();
  camera->node->tag = "MainCamera";
  // Starts at half size, so the full viewport below can only come from the level.
  camera->viewport = {0, 0, 0.5f, 0.5f};
  auto* sun = (new Node("Sun"))->Add<Light>();
  // The light whose shadows follow the level is found through this component.
  sun->node->Add<LightWeightRoot>()->myMainLight = sun;
  quality->SetQualityLevel(QualityLevelEnum::Highest);
  EXPECT_EQ(camera->viewport, (Rect{0, 0, 1, 1}));
  EXPECT_FALSE(sun->shadows);
  quality->SetShadowLevel(ShadowLevelEnum::Mid);
  int coarse = sun->shadowSize;
  EXPECT_TRUE(sun->shadows && coarse > 0);
  quality->SetShadowLevel(ShadowLevelEnum::High);
  EXPECT_GT(sun->shadowSize, coarse);
}

TEST_F(Quality, EffectsShareABudget) {
  auto& budget = ERenderLimiter::Instance();
  quality->SetQualityLevel(QualityLevelEnum::Mid);
  // At this level a weight of 7 is still free, 8 to 11 give state 1, and 12 gives state 2.
  for (auto [weight, state] : {std::pair(7, 0), {8, 1}, {11, 1}, {12, 2}}) {
    budget.OnAdd(weight);
    EXPECT_EQ(budget.GetAllowState(), state) << weight;
    // Taken off again so that each weight is judged alone.
    budget.OnRem(weight);
  }
}

}  // namespace
