// Whole frames at 1280 x 720, in the processor time of all threads: without a graphics card that is what they cost.
// With PICTURES=folder the last frame of each is saved there.

#include <GLES3/gl3.h>
#include <benchmark/benchmark.h>

#include <ctime>

#include "account/screens/agreement_panel.h"
#include "battle/match/follow_camera.h"
#include "core/key_value_store.h"
#include "engine/animator.h"
#include "engine/app.h"
#include "engine/draw/quality.h"
#include "engine/draw/screen.h"
#include "engine/navigation.h"
#include "engine/particles.h"
#include "engine/template.h"
#include "presentation/quality_adjust.h"
#include "startup/console_initializer.h"

namespace {

// Draws whole frames of the login screen and of a garden with ten running heroes, and times the
// navigation of ten walkers without drawing. Launch starts the app as usual; Open also clears the
// world it made, so that a benchmark can build its own scene. Frames does the warming up, the
// timing and the picture, and then closes the app, so it has to be the last step of a benchmark.
// The constant is the game time of a frame, and the walkers use it too, so their speed fits the
// app's clock.
constexpr float kFrame = 1 / 30.f;

void Launch() {
  App::Options options;
  options.picture = "in memory";
  KeyValueStore::Open({});
  App::Open(options);
}

void Open() {
  Launch();
  World::ShutDown();
  LoadBuiltInContent();
}

void Frames(benchmark::State& state, const std::string& name, const std::function<void()>& move = [] {}) {
  auto frame = [&] {
    move();
    App::RunFrame(kFrame);
    // GL may return before the drawing is done. Waiting for it keeps the work of a frame inside
    // that frame's measurement.
    glFinish();
  };
  // A second of game time passes unmeasured, so that loading and other work of the first frames
  // doesn't count.
  for (int i = 0; i < 30; ++i) frame();
  for (auto _ : state) {
    // This clock adds up the processor time of all threads, so a frame can show more than the time
    // that has really passed.
    auto start = std::clock();
    frame();
    state.SetIterationTime(static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC);
  }
  state.counters["draw calls"] = DrawQuality::drawCalls;
  if (auto* folder = std::getenv("PICTURES")) Screen::TakeScreenshot().SavePng(fmt::format("{}/{}.png", folder, name));
  App::Close();
}

void LoginScreen(benchmark::State& state) {
  Launch();
  // Written after Launch, which opens the store, and before the first frame, so that the launch
  // finds it.
  KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
  for (int i = 0; i < 1000 && World::SceneName() != "Login"; ++i) App::RunFrame(kFrame);
  if (World::SceneName() != "Login") return state.SkipWithError("the launch doesn't get there");
  Frames(state, "login");
}
BENCHMARK(LoginScreen)->UseManualTime()->Iterations(40)->Unit(benchmark::kMillisecond);

// Ten who run in circles around the fountain, and so keep meeting its edge.
struct Walkers {
  // The agents belong to their nodes; these pointers hold only as long as the world does.
  std::vector<NavAgent*> agents;
  explicit Walkers(const std::function<Node*(int)>& make) {
    NavMesh::SetCurrent(NavMesh::Load("Garden"));
    for (int i = 0; i < 10; ++i) {
      Node* node = make(i);
      // One every 36 degrees, at distances from 3 to 6: number 5 starts opposite number 0, at
      // distance 4.
      node->SetPosition(Quaternion::Euler(0, 36.f * float(i), 0) * Vector3{0, 0, 3 + float(i % 4)});
      agents.push_back(node->Add<NavAgent>());
    }
  }
  void operator()() const {
    for (auto* agent : agents) {
      // The direction from the centre, turned by slightly more than a right angle. At exactly 90
      // degrees each straight step would end a little further out; the extra degree pulls inwards.
      // A walker must not stand at the centre, where there is no direction to turn.
      Vector3 way = Quaternion::Euler(0, 91, 0) * agent->node->Position().Normalized();
      agent->node->SetRotation(Quaternion::LookRotation(way));
      // 4.2 a second makes 0.14 in each frame.
      agent->Move(way * (4.2f * kFrame));
    }
  }
};

// By quality level; a device that isn't known starts at 1. With fog, that covers half of the picture.
void GardenMatch(benchmark::State& state, bool hasFog) {
  Open();
  Assets::Template("Bundles/Prefabs/Battle/Stage")->Copy();
  Assets::Template("Bundles/Models/Maps/Garden")->Copy();
  auto* quality = (new Node("Quality"))->Add<QualityAdjust>();
  quality->SetShadowLevel(static_cast<ShadowLevelEnum>(state.range(0)));
  quality->SetQualityLevel(QualityLevelEnum::Low);
  // Every level is set from Low, so all runs come to theirs from the same state.
  quality->SetQualityLevel(static_cast<QualityLevelEnum>(state.range(0)));
  // Set after the levels, so that this distance holds whatever they choose.
  DrawQuality::shadowDistance = 18;
  Walkers walkers([](int i) {
    // Four heroes and four weapons take turns: number 5 is hero 101 with weapon 312.
    Node* hero = Assets::Template(fmt::format("Bundles/Models/Character/{}", 100 + i % 4))->Copy();
    Assets::Template(fmt::format("Bundles/Models/Weapon/{}", 311 + i % 4))->Copy(hero->Find("Weapon_R").get());
    hero->Get<Animator>()->SetParameter("run", 1);
    // Two sources of particles for each hero, twenty in the whole scene.
    for (auto* bone : {"Weapon_R", "Head"}) {
      auto* sparks = (new Node("Sparks", hero->Find(bone).get()))->Add<ParticleSystem>();
      sparks->rate = 20;
      sparks->angle = 180;
      sparks->sizes = {1, 0};
    }
    return hero;
  });
  FollowCameraController::Instance()->Observe(walkers.agents[0]->node);
  if (hasFog) Assets::Template("Bundles/Prefabs/Battle/Fog")->Copy()->SetPosition({0, 0, 20});  // It is 40 long.
  // The walkers are copied into the function object, but the copy points to the same agents. They
  // move before every frame, the unmeasured ones included.
  Frames(state, fmt::format("garden_{}{}", state.range(0), hasFog ? "_fog" : ""), walkers);
}
void Garden(benchmark::State& state) { GardenMatch(state, /*hasFog=*/false); }
void GardenInFog(benchmark::State& state) { GardenMatch(state, /*hasFog=*/true); }
BENCHMARK(GardenInFog)->Arg(1)->UseManualTime()->Iterations(30)->Unit(benchmark::kMillisecond);
BENCHMARK(Garden)->DenseRange(0, 3)->UseManualTime()->Iterations(30)->Unit(benchmark::kMillisecond);

void TenAgents(benchmark::State& state) {
  Open();
  // Bare nodes, and no frame is run in the loop, so only the turning and moving of ten agents is
  // timed.
  Walkers walkers([](int) { return new Node("Walker"); });
  for (auto _ : state) walkers();
  // Frames isn't used here, so the app has to be closed by hand.
  App::Close();
}
BENCHMARK(TenAgents)->Iterations(5000)->Unit(benchmark::kMicrosecond);

}  // namespace
