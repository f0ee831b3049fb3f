// A fight of ten in which nobody falls: a step of the server, and a frame of the whole client without its picture.

#include "bench_client.h"
#include "server/game/fighter.h"

namespace {

// Sets up a robot-played fight and times server and client apart within each frame. Begin has to
// succeed before Measure steps on, as it finds the match, lets all land, then gathers and arms
// them. Measure picks one of the two times through a member pointer, so both benchmarks do the
// same work.
struct Fight : BenchClient {
  bool Begin() {
    constexpr int32_t kIsland = 8;
    if (!EnterMatchScene({.gameClassId = kIsland, .seed = 1}) || !WaitUntil([] { return MainGame().Started; }))
      return false;
    match = server.Get<GameService>().MatchOf(Me().Id);
    match->SeatOf(Me().Id)->fighter->SetRobotControl(true);
    for (int frame = 0; frame < 360; ++frame) Frame();  // until all have landed
    for (int32_t weapon = 0; auto& seat : match->seats) {
      seat.fighter->Place(match->RandomPositionNear({}, 4));
      seat.fighter->AnnouncePose();
      seat.fighter->ReceiveGear(311 + weapon++ % 4);
    }
    for (int frame = 0; frame < 90; ++frame) Frame();
    return true;
  }

  void Frame() {
    // Whoever drops below 70 percent is healed before either clock starts, so the fight goes on
    // and the healing isn't counted.
    for (auto& seat : match->seats)
      if (seat.fighter->self.HpPercent() < 0.7f) seat.fighter->Gain([](auto& gain) { gain.Hp = 1500; });
    clock.Advance(kFrameMs);
    LetMessagesArrive();
    ofServer = -CpuSeconds();
    server.Update();
    ofServer += CpuSeconds();
    LetMessagesArrive();
    ofClient = -CpuSeconds();
    App::RunFrame(kFrameMs / 1000.0);
    ofClient += CpuSeconds();
  }

  sim::Match* match = nullptr;
  double ofServer = 0, ofClient = 0;
};

void Measure(benchmark::State& state, double Fight::* time) {
  Fight fight;
  if (!fight.Begin()) return state.SkipWithError("no match");
  std::vector<double> times;
  for (auto _ : state) {
    fight.Frame();
    state.SetIterationTime(times.emplace_back(fight.*time));
  }
  std::ranges::sort(times);
  state.counters["median_ms"] = times[times.size() / 2] * 1000;
  // Of 900 sorted times this takes index 891, so eight slower or equal frames lie beyond it.
  state.counters["worst_of_100_ms"] = times[times.size() * 99 / 100] * 1000;
}

void ServerStepInAFightOfTen(benchmark::State& state) { Measure(state, &Fight::ofServer); }
BENCHMARK(ServerStepInAFightOfTen)->UseManualTime()->Iterations(900)->Unit(benchmark::kMillisecond);

void ClientFrameInAFightOfTen(benchmark::State& state) { Measure(state, &Fight::ofClient); }
BENCHMARK(ClientFrameInAFightOfTen)->UseManualTime()->Iterations(900)->Unit(benchmark::kMillisecond);

}  // namespace
