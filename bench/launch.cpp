// From the start of the program to the login scene with all its tables, on the app's own packages; and what
// that is made of.

#include <benchmark/benchmark.h>

#include "core/config_steps.h"
#include "core/key_value_store.h"
#include "engine/app.h"
#include "engine/files.h"
#include "engine/world.h"
#include "startup/art_cache.h"
#include "startup/console_initializer.h"

namespace {

// Times a whole headless launch up to the login scene and, each on its own, three parts of such
// work: the configuration steps, opening a package and loading one asset. The launch opens and
// closes the app within every iteration, while the others prepare once before their loop and time
// only the repeated call.
void ToTheLoginScene(benchmark::State& state) {
  KeyValueStore::Open({});
  for (auto _ : state) {
    App::Options options;
    options.headless = true;
    App::Open(options);
    // At most 1000 frames, about 33 seconds of game time, so that a launch that gets stuck ends as
    // an error instead of running forever.
    for (int i = 0; i < 1000 && World::SceneName() != "Login"; ++i) App::RunFrame(1.0 / 30);
    if (World::SceneName() != "Login") return state.SkipWithError("the login scene doesn't come");
    App::RunFrame(1.0 / 30);
    // Closing is inside the timed loop and so counts too; the next iteration needs a closed app to
    // open.
    App::Close();
  }
}
BENCHMARK(ToTheLoginScene)->Unit(benchmark::kMillisecond);

void ConfigurationTables(benchmark::State& state) {
  LoadBuiltInContent();
  for (auto _ : state) ConfigSteps::Run();
}
BENCHMARK(ConfigurationTables)->Unit(benchmark::kMillisecond);

void OpenPackage(benchmark::State& state) {
  auto path = ABUtil::ABFileName2StreamingPath("@config");
  for (auto _ : state) benchmark::DoNotOptimize(AssetPackage::Open(path));
}
BENCHMARK(OpenPackage)->Unit(benchmark::kMicrosecond);

void LoadAsset(benchmark::State& state) {
  LoadBuiltInContent();
  for (auto _ : state)
    benchmark::DoNotOptimize(ResourcesManager::Instance().Load<TextAsset>("AssetBundles/Config/boss.csv"));
}
BENCHMARK(LoadAsset)->Unit(benchmark::kMicrosecond);

}  // namespace
