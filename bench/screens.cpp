// What a frame of each screen costs, in processor time of all threads. With PICTURES=folder it is drawn and saved
// there.

#include "battle/match/lobby_manager.h"
#include "bench_client.h"
#include "engine/draw/screen.h"
#include "server/game/fighter.h"

namespace {

struct Guest : BenchClient {
  double FrameMs() {
    constexpr int frames = 90;
    Wait(2);
    Screen::paused = false;
    double before = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID);
    for (int i = 0; i < frames; ++i) {
      Step();
      Screen::Present();
    }
    if (Screen::HasGraphics()) Screen::TakeScreenshot();  // what has been asked for is done then
    double passed = CpuSeconds(CLOCK_PROCESS_CPUTIME_ID) - before;
    Screen::paused = true;
    return passed * 1000 / frames;
  }
};

void EachScreen(benchmark::State& state) {
  Guest guest;
  auto measure = [&](const std::string& name) {
    state.counters[name + "_ms"] = guest.FrameMs();
    guest.SavePicture(name);
  };
  for (auto _ : state) {
    if (!guest.WaitFor("OldLoginBtn")) return state.SkipWithError("no title screen");
    measure("title");
    if (!guest.EnterLobby()) return state.SkipWithError("no lobby");
    guest.Wait(2);
    guest.CloseWindowsAbove();
    measure("lobby");
    for (auto* page :
         {"Shop", "Heroes", "Weapons", "Bag", "Events", "BattlePass", "Tasks", "Friends", "Guild", "Rank"}) {
      guest.Click(page + std::string("Btn"));
      measure(page);
      guest.CloseWindowsAbove();
    }
    if (!guest.EnterMatch()) return state.SkipWithError("no match");
    guest.HeroOnServer().SetRobotControl(true);
    // The hero walks about, and each place has its own cost.
    constexpr int kPlaces = 12;
    double matchMs = 0;
    for (int i = 0; i < kPlaces; ++i) {
      guest.Wait(8);
      matchMs += guest.FrameMs() / kPlaces;
    }
    state.counters["match_ms"] = matchMs;
    guest.SavePicture("match");
  }
}
BENCHMARK(EachScreen)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
