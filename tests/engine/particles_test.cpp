/*
 * Builds particle systems from JSON templates, moves them by game frames, by fixed steps or by
 * hand, and checks how many particles live, where they are and how they look. One helper turns a
 * list of members into a live component for the tests here. The emission tests compare counts and
 * sorted heights, while the drawing tests render through a camera and read pixels of the
 * screenshot. Order matters within a test, as later steps go on from the state that earlier ones
 * left.
 */
#include "engine/particles.h"

#include "engine/camera.h"
#include "engine/draw_fixture.h"
#include "engine/template.h"
#include "engine/world.h"

namespace {

struct Particles : Drawing {
  static ParticleSystem* Make(const char* members) {
    auto shape = ReadTemplate(Json::Parse("{\"ParticleSystem\": " + std::string(members) + "}"), "test");
    return shape->Copy()->Get<ParticleSystem>().get();
  }
  // Sorted, so that a comparison doesn't depend on the order in which a system keeps its
  // particles.
  static std::vector<float> Heights(const ParticleSystem& system) {
    std::vector<float> heights;
    for (size_t i = 0; i < system.Count(); ++i) heights.push_back(system.At(i).position.y);
    std::sort(heights.begin(), heights.end());
    return heights;
  }
};

TEST_F(Particles, TheLengthOfFramesMakesNoDifference) {
  for (auto* members :
       {R"({"seed": 7, "rate": 33, "lifetime": [0.3, 2], "speed": [1, 4], "gravity": 10})",
        R"({"seed": 7, "rate": 0, "duration": 0.4, "bursts": [{"count": 3}, {"time": 0.3, "count": 5}]})",
        R"({"seed": 7, "rate": 50, "duration": 0.8, "loop": false, "lifetime": [1, 2]})"}) {
    SCOPED_TRACE(members);
    auto *smooth = Make(members), *slow = Make(members), *other = Make(members);
    // Set before the first step. All three run for 1.5 seconds in the end, as 150 x 0.01, as 0.15
    // + 1.0 + 0.35 and in one go.
    other->seed = 8;
    for (int i = 0; i < 150; ++i) smooth->Simulate(0.01);
    for (double step : {0.15, 1.0, 0.35}) slow->Simulate(step);
    other->SimulateByHand(1.5);
    auto heights = Heights(*smooth), same = Heights(*slow), others = Heights(*other);
    // Stops here if there are too few, since the loop would prove little and heights[0] needs a
    // particle.
    ASSERT_GT(heights.size(), 10u);
    ASSERT_EQ(heights.size(), same.size());
    for (size_t i = 0; i < same.size(); ++i) EXPECT_NEAR(heights[i], same[i], 1e-3f);
    EXPECT_GT(std::abs(heights[0] - others[0]), 1e-3f);
  }
}

TEST_F(Particles, ComeAndGo) {
  auto* system = Make(R"({"rate": 10, "lifetime": [0.95, 0.95]})");
  auto after = [&](double seconds) {
    World::RunFrame(seconds);
    return system->Count();
  };
  EXPECT_EQ(after(0.55), 5u);
  // Births are 0.1 seconds apart, so a life of 0.95 leaves nine or ten alive, however long the
  // frame was.
  EXPECT_EQ(after(10), 9u);  // and a long break brings no more
  system->emission = false;
  EXPECT_EQ(after(0.5), 4u);
  EXPECT_EQ(after(0.5), 0u);
  system->emission = system->prewarm = true;
  system->Play();
  EXPECT_EQ(system->Count(), 10u);
  system->Clear();
  EXPECT_EQ(after(0.25), 2u);

  system->loop = false;
  system->node->SetActive(false);
  system->node->SetActive(true);  // begins anew
  // Prewarm is still set but has no effect without the loop.
  EXPECT_EQ(system->Count(), 0u);
  EXPECT_EQ(after(1.05), 10u);
  EXPECT_TRUE(system->IsPlaying());
  EXPECT_EQ(after(1), 0u);
  after(0.1);
  EXPECT_FALSE(system->IsPlaying());

  system->SimulateByHand(0.35);
  system->node->SetActive(false);
  system->node->SetActive(true);
  // After SimulateByHand neither switching the node nor the game's frames move the system: it
  // keeps the three of 0.35 seconds. Simulate still does, to 0.55 seconds and five particles.
  EXPECT_EQ(after(5), 3u);
  system->Simulate(0.2);
  EXPECT_EQ(system->Count(), 5u);
}

TEST_F(Particles, FaceTheCameraInTheirSizeAndColour) {
  auto* camera = (new Node("Camera"))->Add<Camera>();  // sees 20 x 10 units, ten pixels each
  camera->orthographic = true;
  camera->background = {0, 0, 0, 1};
  camera->node->SetPosition({10, 0, 0});
  camera->node->SetRotation(Quaternion::Euler(0, -90, 0));
  auto* system = Make(R"({"rate": 0, "bursts": [{"count": 1}], "speed": [0, 0], "size": [2, 2], "lifetime": [2, 2],
                          "sizes": [1, 2], "colors": ["#FF0000", "#FF0000", "#0000FF"], "loop": false})");
  auto* above = new Node("Above");
  // Must not count at first: size 2 stays 20 pixels wide until the scaling is set to Hierarchy,
  // which makes it 2 x 2 x 10 = 40.
  above->SetLocalScale(2);
  system->node->SetParent(above, false);
  auto widthAt = [&](double seconds) {
    // The time counts from the start and not from the last call, or the particle with its life of
    // 2 would be gone at the third measurement.
    system->SimulateByHand(seconds);
    Camera::DrawAll();
    Bitmap image = Screen::TakeScreenshot();
    int width = 0;
    for (int x = 0; x < 200; ++x) width += image.At(x, 50) != kBlack;
    return width;
  };
  EXPECT_NEAR(widthAt(0.001), 20, 2);
  ExpectColor(Screen::TakeScreenshot(), 100, 50, kRed);
  EXPECT_NEAR(widthAt(1.999), 40, 2);
  ExpectColor(Screen::TakeScreenshot(), 100, 50, kBlue);
  system->sizeOverLifetime = false;
  system->scaling = ParticleScaling::Hierarchy;
  EXPECT_NEAR(widthAt(1), 40, 2);

  // The part of the texture that the material shows.
  Bitmap halves(2, 1, kGreen);
  halves.At(1, 0) = kWhite;
  auto material = New<Material>("Unlit");
  material->SetTexture("_MainTex", New<Texture>(halves, Sampling::Pixelated));
  system->node->Get<ParticleRenderer>()->materials = {material};
  system->colors.clear();
  // Each offset shows one half of the texture across the whole square. Pixel 110 lies right of the
  // middle, so if the offset were ignored both rounds would see the same colour and one would
  // fail.
  for (auto [offset, color] : {std::pair(0.f, kGreen), {0.5f, kWhite}}) {
    material->SetTextureOffset("_MainTex", {offset, 0}, {0.5f, 1});
    widthAt(1);
    ExpectColor(Screen::TakeScreenshot(), 110, 50, color);
  }
}

// As a chest's in a window, which stands on a stage of its own, far from what the player's camera looks at.
TEST_F(Particles, ComeNearerToTheCameraThatDrawsThem) {
  auto* main = (new Node("Main"))->Add<Camera>();
  main->node->tag = "MainCamera";
  // Draws into a texture, which keeps this camera out of the screenshot.
  main->target = Texture::Target(20, 10);
  main->node->SetPosition({0, 300, 0});
  auto* camera = (new Node("Camera"))->Add<Camera>();
  camera->background = {0, 0, 0, 1};
  camera->node->SetPosition({0, 0, -10});
  auto* system = Make(R"({"rate": 0, "bursts": [{"count": 1}], "speed": [0, 0], "size": [2, 2], "loop": false})");
  system->node->SetPosition({3, 1, 0});
  system->SimulateByHand(0.5);
  auto draw = [&](float nearer) {
    system->node->Get<ParticleRenderer>()->nearer = nearer;
    Camera::DrawAll();
    return Screen::TakeScreenshot();
  };
  Bitmap usual = draw(0), near = draw(2);
  Vector3 middle = camera->View().WorldToScreen({3, 1, 0});
  ExpectColor(usual, static_cast<int>(middle.x), static_cast<int>(middle.y), kWhite);
  // Counts pixels whose red differs clearly. Two are allowed for the edges; a move towards the
  // main camera, or a change in size, would alter far more.
  int32_t different = 0;
  for (int y = 0; y < 100; ++y)
    for (int x = 0; x < 200; ++x) different += std::abs(usual.At(x, y).r - near.At(x, y).r) > 64;
  EXPECT_LE(different, 2);
}

}  // namespace
