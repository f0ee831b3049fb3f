// What a frame costs the game's own thread: drawing calls and text layouts, without the graphics driver.

#include <benchmark/benchmark.h>

#include <ctime>
#include <string>

#include "engine/draw/atlas.h"
#include "engine/draw/painter.h"
#include "engine/draw/screen.h"
#include "engine/draw/text_layout.h"
#include "engine/particles.h"
#include "engine/world.h"

namespace {
double ThreadCpuSeconds() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return double(now.tv_sec) + double(now.tv_nsec) * 1e-9;
}

// Only what lies between Begin and End counts: End hands over to the driver, which here draws in software.
template <class F>
void Frames(benchmark::State& state, F&& draw) {
  if (!Screen::OpenInMemory(1280, 720)) return state.SkipWithError("no graphics");
  Painter painter;
  for (auto _ : state) {
    painter.Begin({0, 0, 1280, 720});
    double start = ThreadCpuSeconds();
    draw(painter);
    state.SetIterationTime(ThreadCpuSeconds() - start);
    painter.End();
    Screen::TakeScreenshot();  // waits for its threads, which would take part of the next frame's time
  }
  state.counters["draw calls"] = painter.DrawCalls();
}

void QuadsAndTexts(benchmark::State& state) {
  Ref<Sprite> icon = PackAtlas({Bitmap(64, 64, Pixel(200, 100, 50))})[0];
  std::vector<std::string> texts;
  for (int i = 0; i < 100; ++i) texts.push_back("玩家 Player " + std::to_string(i * 7919));
  TextStyle style;
  style.box = {200, 30};
  Frames(state, [&](Painter& painter) {
    painter.PushClip({0, 0, 1280, 720});
    for (int i = 0; i < 2500; ++i) {
      painter.Box({float(i % 50 * 25), float(i / 50 * 14), 20, 10}, {{0.2f, 0.3f, 0.5f, 1}, 4});
      painter.Picture({float(i % 50 * 25), float(i / 50 * 14), 10, 10}, icon);
    }
    for (int i = 0; i < 100; ++i)
      painter.Text({float(i % 5 * 250), float(i / 5 * 35 + 30)}, *TextLayout::Of(texts[size_t(i)], style));
  });
}
BENCHMARK(QuadsAndTexts)->UseManualTime()->Unit(benchmark::kMicrosecond);

void NewText(benchmark::State& state) {
  TextStyle style;
  style.box = {400, 0};
  int number = 0;
  for (auto _ : state)
    benchmark::DoNotOptimize(TextLayout::Of("本场比赛得分 This match's score: " + std::to_string(++number), style));
}
BENCHMARK(NewText)->Unit(benchmark::kMicrosecond);

void KnownText(benchmark::State& state) {
  for (auto _ : state) benchmark::DoNotOptimize(TextLayout::Of("本场比赛得分 This match's score", {}));
}
BENCHMARK(KnownText)->Unit(benchmark::kNanosecond);

// A frame of 100 particle systems with 50 particles each, moved and drawn.
void Particles(benchmark::State& state) {
  for (int i = 0; i < 100; ++i) {
    auto* system = (new Node("Sparks"))->Add<ParticleSystem>();
    system->node->SetPosition({float(i % 10) - 5, float(i / 10) - 5, 0});
    system->rate = 50;
    system->sizes = {1, 0};
    system->colors = {Color::Hex(0xFFC040), Color::Hex(0xFF0000, 0)};
    system->prewarm = true;
    system->Play();
  }
  Frames(state, [&](Painter& painter) {
    World::RunFrame(0.03);
    for (auto* node : World::Roots()) {
      auto renderer = node->Get<ParticleRenderer>();
      painter.transform = renderer->LocalToWorld();
      renderer->Paint(painter);
    }
  });
  World::ShutDown();
}
BENCHMARK(Particles)->UseManualTime()->Unit(benchmark::kMicrosecond);
}  // namespace
