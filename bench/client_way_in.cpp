// The whole road from the start of the program into the lobby, against a local server: the processor time that it
// takes, and its longest frame but for those in which a scene is loaded. Run it in the build folder.

#include <benchmark/benchmark.h>
#include <time.h>

#include "account/agreement_panel.h"
#include "core/key_value_store.h"
#include "core/log.h"
#include "engine/app.h"
#include "engine/ui/selectable.h"
#include "engine/world.h"
#include "net/net_hooks.h"
#include "server/local_server.h"

namespace {

double Now() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return static_cast<double>(now.tv_sec) * 1e3 + static_cast<double>(now.tv_nsec) / 1e6;
}

void IntoTheLobby(benchmark::State& state) {
  LocalServer server;
  double longest = 0;
  for (auto _ : state) {
    KeyValueStore::Open({});
    KeyValueStore::SetInt(AgreementPanel::AgreementKey, 1);
    App::Options options;
    if (state.range(0)) options.picture = "client_way_in.png";
    options.headless = !state.range(0);
    if (!App::Open(options)) return state.SkipWithError("there are no graphics");
    bool pressed = false, loads = true;
    while (World::SceneName() != "NewLobby" || loads) {
      server.Update();
      std::string before = World::SceneName();
      double start = Now();
      App::Frame(1.0 / 30);
      if (!loads && before == World::SceneName()) longest = std::max(longest, Now() - start);
      loads = before != World::SceneName();  // the first frame starts what the scene holds
      if (before == "Launch") NetHooks::ServerPort = [&] { return server.Port(); };
      auto* screen = World::Find("LoginUI");
      auto* button = screen ? screen->Find("OrvellLoginBtn") : nullptr;
      if (!pressed && button && button->IsActive()) button->Get<Button>()->Click(), pressed = true;
    }
    App::Close();
  }
  state.counters["longest_frame_ms"] = longest;
}
BENCHMARK(IntoTheLobby)->ArgName("picture")->Arg(0)->Arg(1)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace
