// How robots play: each benchmark is a mode, each of its iterations a match of robots alone with a seed of its own. The
// counters are averages of what happened in one, shares of the heroes' life and the wins of each side; the time is that
// of a match. `robots_bench --benchmark_filter=/8/` plays the royale.

#include "bench_client.h"
#include "client/register_records.h"
#include "core/key_value_store.h"
#include "game_server/watched_match.h"
#include "model/game_manager.h"
#include "startup/console_initializer.h"

namespace {

struct Arena {
  Arena() {
    KeyValueStore::Open({});
    RegisterAllRecords();
    TimeManager::HandleServerTime(LocalServer::Now(), true);
    LoadBuiltInContent();
    server = std::make_unique<LocalServer>(0, "");
    server->Get<GameService>().OnMatchFinished.Add(this, &Arena::Finished);
  }
  void Finished(const MatchResult& result) { winner = result.winFaction; }
  std::unique_ptr<LocalServer> server;
  int32_t winner = -1;
};

void RobotsPlay(benchmark::State& state) {
  static Arena arena;
  constexpr int32_t kTicket = 6300;
  auto gameClassId = static_cast<int32_t>(state.range(0));
  bool boss = GameManager::GetGameInfo(gameClassId)->GameType == GameType::Boss;
  std::map<std::string, double> sums;
  double longestStand = 0;
  for (uint32_t seed = 1; auto _ : state) {
    auto& match = arena.server->Get<GameService>().CreateMatch(
        {.gameClassId = gameClassId, .costId = boss ? kTicket : 0, .seed = seed++});
    WatchedMatch watched(match);
    watched.Play();
    for (auto& [what, sum] : watched.sums) sums[what] += sum;
    ++sums["won by " + std::to_string(arena.winner)];
    longestStand = std::max(longestStand, watched.longestStand);
  }
  double life = sums["life"];
  for (auto& [what, sum] : sums) {
    if (what == "standing" || what == "armed" || what == "with a second weapon" || what == "in another's place")
      state.counters[what] = sum / life;
    else if (!what.starts_with("skill"))
      state.counters[what] = sum / static_cast<double>(state.iterations());
  }
  state.counters["longest stand"] = longestStand;
}
BENCHMARK(RobotsPlay)
    ->DenseRange(1, 4)
    ->DenseRange(6, 8)
    ->DenseRange(10, 16)
    ->Iterations(12)
    ->Unit(benchmark::kMillisecond);

}  // namespace
