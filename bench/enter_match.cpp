// From the lobby's start push to the first frame of a match, in the client's processor time of all threads, without
// a picture. The local server's share is taken off.

#include "battle/match/lobby_manager.h"
#include "bench_client.h"
#include "server/game/match.h"

namespace {

// Creates a match on the local server, fills its empty seats with heroes and tops it up to 500
// entities before any time is counted. It then steps server and client together until the match is
// initialized, reports the time, and returns to the lobby for the next pass.
void EnterAMatchOf10PlayersAnd500Entities(benchmark::State& state) {
  constexpr int32_t kIsland = 8, kThings[] = {311, 312, 313, 314, 560, 561, 9001};
  BenchClient session;
  if (!session.EnterLobby()) return state.SkipWithError("no lobby");
  for (auto _ : state) {
    auto& match = session.server.Get<GameService>().CreateMatch({.gameClassId = kIsland, .seats = {{session.Me().Id}}});
    for (auto& seat : match.seats)
      if (!seat.fighter) match.SpawnHero(seat, 100, {match.RandomPositionNear({}, 30), Quaternion::Identity()});
    for (size_t i = match.game->EntityDict().size(); i < 500; ++i)
      match.Spawn(kThings[i % std::size(kThings)], match.RandomPositionNear({}, 30));

    // Starts as the negative of the first reading: from 10 s to 12 s with 0.5 s in the server's
    // update gives -10 - 0.5 + 12 = 1.5 s.
    double used = -CpuSeconds(CLOCK_PROCESS_CPUTIME_ID);
    // Stays at 0 until the match is initialized, then ends after the second such frame.
    for (int after = 0; after < 2; after += MyGame::Instance() && MyGame::Instance()->myInited) {
      session.clock.Advance(BenchClient::kFrameMs);
      LetMessagesArrive();
      double before = CpuSeconds(CLOCK_THREAD_CPUTIME_ID);
      session.server.Update();
      used -= CpuSeconds(CLOCK_THREAD_CPUTIME_ID) - before;
      LetMessagesArrive();
      App::RunFrame(BenchClient::kFrameMs / 1000.0);
    }
    state.SetIterationTime(used + CpuSeconds(CLOCK_PROCESS_CPUTIME_ID));
    state.counters["players"] = static_cast<double>(MyGame::Instance()->myCharacters.size());
    state.counters["entities"] = static_cast<double>(MeManager::MainGame()->EntityDict().size());
    LobbyManager::ExitToLobby();
    session.WaitForScene("NewLobby");
    session.Wait(2);
  }
}
BENCHMARK(EnterAMatchOf10PlayersAnd500Entities)->UseManualTime()->Iterations(5)->Unit(benchmark::kMillisecond);

}  // namespace
