// What effects cost, drawing aside.

#include <benchmark/benchmark.h>

#include "battle/triggers/trigger_manager.h"
#include "engine/template.h"

namespace {

// Sets up a world with one effect template and a source node, on which both benchmarks start
// effects through the TriggerManager. The members are ready before the constructor adds the
// manager, and the template is freed only after World::ShutDown.
struct Scene {
  std::unique_ptr<Node> effect = ReadTemplate(Json::Parse(R"({"TriggerInfo": {},
      "AttachToBoneTrigger": {"myOffset": [0, 1, 0]}, "RotationTrigger": {"myRotationSpeed": [0, 90, 0]},
      "TimeToLiveTrigger": {"myTime": 1e30}})"),
                                              "bench");
  Node* source = new Node("Source");
  Scene() { (new Node("Triggers"))->Add<TriggerManager>(); }
  ~Scene() { World::ShutDown(); }
  TriggerRun Start() { return TriggerManager::ExecuteTrigger(effect.get(), source, source); }
};

// With its share of the frames that close the gaps in the world's lists.
void StartAndEndPooled(benchmark::State& state) {
  Scene scene;
  int runs = 0;
  for (auto _ : state) {
    scene.Start().End();
    // Each timed run thus carries 1/64 of a frame.
    if (++runs % 64 == 0) World::RunFrame(0.033);
  }
}
BENCHMARK(StartAndEndPooled);

void FrameOf200Effects(benchmark::State& state) {
  Scene scene;
  // Started before the timing. With a myTime of 1e30 they don't run out.
  for (int i = 0; i < 200; ++i) scene.Start();
  for (auto _ : state) World::RunFrame(0.033);
}
BENCHMARK(FrameOf200Effects);

}  // namespace
