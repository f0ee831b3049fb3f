// A frame of the idle lobby, and the way from the login to a usable one. In processor time, without a picture.

#include "bench_client.h"
#include "lobby/lobby_ui_root.h"

namespace {

struct Visit : BenchClient {
  bool IsUsable() {
    return WaitUntil([] { return LobbyUIRoot::Instance() && LobbyUIRoot::Instance()->RootUIReady; });
  }
};

void IdleLobby(benchmark::State& state) {
  Visit session;
  if (!session.EnterLobby() || !session.IsUsable()) return state.SkipWithError("no lobby");
  session.Wait(3);
  for (auto _ : state) {
    state.PauseTiming();
    session.clock.Advance(BenchClient::kFrameMs);
    session.server.Update();
    LetMessagesArrive();
    state.ResumeTiming();
    App::RunFrame(BenchClient::kFrameMs / 1000.0);
  }
}
BENCHMARK(IdleLobby)->Unit(benchmark::kMicrosecond)->Iterations(3000);

// With the local server's share.
void FromLoginToUsableLobby(benchmark::State& state) {
  Visit session;
  if (!session.WaitFor("OldLoginBtn")) return state.SkipWithError("no login");
  for (auto _ : state)
    if (!session.EnterLobby() || !session.IsUsable()) state.SkipWithError("no lobby");
}
BENCHMARK(FromLoginToUsableLobby)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(1);

// From the start of the program. Frames that load a scene, or wait for one on the splash, don't count for the longest.
void FromStartToLobby(benchmark::State& state) {
  Visit session;
  App::Close();
  double longest = 0;
  for (auto _ : state) {
    session.Start();
    KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
    std::string scene;
    double before = CpuSeconds();
    bool pressed = false;
    session.WaitUntil([&] {
      double frame = CpuSeconds() - std::exchange(before, CpuSeconds());
      bool stays = std::exchange(scene, World::SceneName()) == World::SceneName();
      if (stays && scene != "Splash") longest = std::max(longest, frame);
      if (auto* button = BenchClient::FindVisible("OrvellLoginBtn"); button && !std::exchange(pressed, true))
        button->Get<Button>()->Click();
      return scene == "NewLobby";
    });
  }
  state.counters["longest_frame_ms"] = longest * 1000;
}
BENCHMARK(FromStartToLobby)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->Iterations(1);

}  // namespace
