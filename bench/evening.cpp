// An evening of play: twenty matches, and between them a look behind each button of the lobby. With PICTURES=folder
// what he sees is drawn. Memory and times are those of client and local server together, but for the
// replays that the server stores.

#include <malloc.h>
#include <sys/resource.h>

#include "battle/match/lobby_manager.h"
#include "bench_client.h"
#include "engine/draw/screen.h"
#include "server/game/fighter.h"

namespace {

struct Evening : BenchClient {
  double slowest = 0;  // of the frames, but for those in which a scene is loaded or starts; drawing aside
  std::string scene;   // in which the last frame began
  int64_t stored = 0;

  Evening() {
    server.notesRequests = false;
    server.Get<GameService>().OnMatchFinished.Add(this,
                                                  [this](const MatchResult& result) { stored += result.replaySize; });
  }

  double HeapMB() {
    Wait(35);  // the server misses a link over datagrams only after half a minute
    return static_cast<double>(mallinfo2().uordblks + mallinfo2().hblkhd - stored) / 1e6;
  }

  void Watch(double seconds) {
    for (double left = seconds * 1000; left > 0; left -= kFrameMs) {
      std::string started = std::exchange(scene, World::SceneName());
      double before = CpuSeconds();
      Step();
      if (started == World::SceneName()) slowest = std::max(slowest, CpuSeconds() - before);
    }
    SavePicture("evening");
  }

  bool PlaysAMatch() {
    if (!EnterMatch()) return false;
    HeroOnServer().SetRobotControl(true);
    Watch(60);
    MatchOnServer().Finish(0);
    Watch(10);
    LobbyManager::ExitToLobby();
    if (!WaitForScene("NewLobby")) return false;
    Watch(2);
    CloseWindowsAbove();
    for (auto* button : {"ShopBtn", "HeroesBtn", "WeaponsBtn", "BagBtn", "EventsBtn", "BattlePassBtn", "TasksBtn",
                         "FriendsBtn", "GuildBtn", "RankBtn", "MailBtn", "SettingsBtn"}) {
      Input::Press(CenterOf(*FindVisible(button)));
      Input::Release();
      Watch(1);
      CloseWindowsAbove();
    }
    return true;
  }
};

void TwentyMatches(benchmark::State& state) {
  Evening evening;
  for (auto _ : state) {
    for (int match = 1; match <= 20; ++match) {
      if (!evening.PlaysAMatch()) return state.SkipWithError("he doesn't get through a match");
      if (match % 6 == 2) state.counters[fmt::format("heap_MB_{:02}", match)] = evening.HeapMB();
    }
  }
  rusage usage{};
  getrusage(RUSAGE_SELF, &usage);
  state.counters["most_resident_MB"] = static_cast<double>(usage.ru_maxrss) / 1e3;
  state.counters["slowest_frame_ms"] = evening.slowest * 1000;
}
BENCHMARK(TwentyMatches)->Iterations(1)->Unit(benchmark::kSecond);

}  // namespace
