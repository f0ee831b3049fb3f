/*
 * Builds small nodes from JSON, lets frames pass and checks what the components have done to
 * scale, position, shader values and particles. Frames are run by hand, so each expected value
 * follows from the seconds given. World::ShutDown clears the nodes after each test.
 */
#include <gtest/gtest.h>

#include "engine/camera.h"
#include "engine/template.h"
#include "presentation/bone_parts.h"
#include "presentation/effect_parts.h"
#include "presentation/uv_animation.h"
#include "presentation/visible_judger.h"
#include "support/core.h"

namespace {

struct SceneParts : testing::Test {
  void TearDown() override { World::ShutDown(); }
  static Node* Make(const char* json) { return ReadTemplate(Json::Parse(json), "test")->Copy(); }
};

TEST_F(SceneParts, BonesKeepTheirScaleWhetherAnimatedOrNot) {
  auto* bone = Make(R"({"position": [0, 2, 0], "BoneScaler": {"myScale": 3}, "BoneLengthScaler": {"myScale": 1.5}})");
  auto size = bone->Get<BoneScaler>();
  auto length = bone->Get<BoneLengthScaler>();
  auto after = [&](int frames) {
    for (int i = 0; i < frames; ++i) World::RunFrame(0.03);
    return std::pair(bone->LocalScale().x, bone->LocalPosition().y);
  };
  // The length scaler multiplies the position: 2 * 1.5 = 3.
  EXPECT_EQ(after(3), std::pair(3.f, 3.f));
  bone->SetLocalPosition({0, 4, 0});  // as an animation does
  bone->SetLocalScale(1);
  // The new position counts as a fresh start, 4 * 1.5 = 6. The factor isn't applied again in the
  // second frame, which would give 9.
  EXPECT_EQ(after(2), std::pair(3.f, 6.f));
  size->Reset();
  length->Reset();
  // Reset goes back to the values last set from outside, 1 and 4, and not to those of the
  // template.
  EXPECT_EQ(after(2), std::pair(1.f, 4.f));
  size->Resume();
  length->Resume();
  EXPECT_EQ(after(2), std::pair(3.f, 6.f));
}

TEST_F(SceneParts, ATextureShowsAProgressWhileItIsSeen) {
  auto* camera = Make(R"({"position": [0, 0, -10], "Camera": {}})");
  auto* node = Make(R"({"MeshRenderer": {"mesh": "Quad", "materials": [{"_MainTex_ST": [0.5, 1, 0, 0]}]},
                        "VisibleJudger": {},
                        "UVAnimation": {"myRenderer": ".", "mySpeed": [0.5, 2], "myRangeX": [0.5, 0]}})");
  auto animation = node->Get<UVAnimation>();
  // The frame runs before the cameras draw, so the animation goes by what the previous draw saw.
  // Zeros stand for a shader value that hasn't been set.
  auto after = [&](double seconds) {
    World::RunFrame(seconds);
    Camera::DrawAll();
    auto* tilingAndOffset = node->Get<MeshRenderer>()->shaderValues.Find("_MainTex_ST");
    return tilingAndOffset ? tilingAndOffset->vector : Color{0, 0, 0, 0};
  };
  EXPECT_FALSE(node->Get<VisibleJudger>()->myVisible);
  EXPECT_EQ(after(1), (Color{0, 0, 0, 0}));  // no camera has seen it yet
  EXPECT_TRUE(node->Get<VisibleJudger>()->myVisible);
  // At speed 0.5 one second is half the way from 0.5 to 0, which is 0.25. The other axis has speed
  // 2 and is already at its end.
  EXPECT_EQ(after(1), (Color{0.5f, 1, 0.25f, 1}));
  EXPECT_EQ(after(5), (Color{0.5f, 1, 0, 1}));
  animation->Reset();
  // Starts over: half a second is a quarter of the way, 0.5 - 0.125 = 0.375.
  EXPECT_EQ(after(0.5), (Color{0.5f, 1, 0.375f, 1}));
  camera->SetActive(false);
  // A draw without an active camera is needed before the judger knows that the node is out of
  // sight.
  after(0);
  EXPECT_FALSE(node->Get<VisibleJudger>()->myVisible);
  // Unseen, the animation stands still.
  EXPECT_EQ(after(0.5), (Color{0.5f, 1, 0.375f, 1}));
  animation->Stop();
  // Stop jumps to the end of the range.
  EXPECT_EQ(after(0), (Color{0.5f, 1, 0, 1}));

  auto loop =
      Make(R"({"MeshRenderer": {}, "UVAnimation": {"myRenderer": ".", "myLoop": true, "myRunInvisible": true}})")
          ->Get<UVAnimation>();
  after(3.25);
  // A loop keeps only the fraction, so 3.25 gives 0.25. It runs on although it isn't seen.
  EXPECT_EQ(loop->myOffset, (Vector2{0.25f, 0.25f}));
}

// Stands for a component that takes the extra scale itself. The adjuster writes to its field and
// leaves the scale of the node alone.
struct Placed : Component, IAdditionalScale {
  COMPONENT(Placed, Component)
};
REGISTER_COMPONENT(Placed)

TEST_F(SceneParts, EffectsReachAsFarAsTheirRange) {
  auto* effect = Make(R"({"EffectRangeAdjuster": {"myDefRange": [1, 1, 2], "myParticles": ["Sparks"],
                                                  "myItems": ["Ring", "Mark"]},
                          "children": [{"name": "Ring", "scale": [1, 2, 3]}, {"name": "Mark", "Placed": {}},
                                       {"name": "Sparks", "ParticleSystem": {"angle": 10, "lifetime": [1, 2]}}]})");
  auto range = effect->Get<EffectRangeAdjuster>();
  auto sparks = effect->Find("Sparks")->Get<ParticleSystem>();
  // The factors are current range over default range, (3, 1, 4) / (1, 1, 2) = (3, 1, 2). The angle
  // takes the first, 10 * 3 = 30, and the lifetime the third. Ring goes from (1, 2, 3) to (3, 2,
  // 6).
  range->SetCurRange({3, 1, 4});
  EXPECT_EQ(sparks->angle, 30);
  EXPECT_EQ(sparks->lifetime, (Vector2{2, 4}));
  EXPECT_EQ(effect->Find("Ring")->LocalScale(), (Vector3{3, 2, 6}));
  EXPECT_EQ(effect->Find("Mark")->Get<Placed>()->myAddistionScale, (Vector3{3, 1, 2}));
  EXPECT_EQ(effect->Find("Mark")->LocalScale(), (Vector3{1, 1, 1}));
  range->SetCurRange({0, 0, 0});  // nothing is lost for good
  range->SetCurRange(range->GetDefRange());
  EXPECT_NEAR(sparks->angle, 10, 0.01f);
  EXPECT_NEAR(effect->Find("Ring")->LocalScale().z, 3, 0.01f);
}

TEST_F(SceneParts, ANumberHasItsEffect) {
  auto* node = Make(R"({"ParticleNumberSetter": {}, "children": [{"name": "Particles", "children": [{}, {}, {}]}]})");
  // Number 2 shows the second child alone. A number above the count shows the last, and zero or
  // less shows none.
  for (auto [number, shown] : {std::pair(2, "010"), {1, "100"}, {9, "001"}, {0, "000"}, {-1, "000"}}) {
    node->Get<ParticleNumberSetter>()->Set(number);
    std::string active;
    for (auto* one : node->Find("Particles")->Children()) active += one->IsActive() ? '1' : '0';
    EXPECT_EQ(active, shown) << number;
  }
}

}  // namespace
