// A recorded match of three minutes, from its file to its end, without a picture.

#include "bench_client.h"
#include "server/game/match.h"
#include "spectating/game_playback_manager.h"
#include "spectating/observe_requests.h"
#include "spectating/records.h"
#include "spectating/screens/observe_items.h"

namespace {

// Lets the local server play a match to its end by stepping it directly, then asks for the list of
// videos as a client and plays the first one. The match must be over before the list is requested,
// and playback must have begun before the timing starts. The single iteration covers the whole
// replay, frame by frame, until the playback manager says that it has ended.
void ReplayOfThreeMinutes(benchmark::State& state) {
  constexpr int32_t kFreeForAll = 2;
  BenchClient session;
  if (!session.EnterLobby()) return state.SkipWithError("no lobby");
  // The fixed seed keeps the match comparable from one run to the next.
  auto& match = session.server.Get<GameService>().CreateMatch({.gameClassId = kFreeForAll, .seed = 1});
  while (match.phase != sim::Match::Phase::Playing) match.Step();
  // Called only once the phase is Playing, so the time before it doesn't shorten the three
  // minutes.
  match.EndIn(180);
  for (; match.phase != sim::Match::Phase::Over; match.Step())
    for (int32_t faction = 0; faction < match.info.FactionPlayerCount.Count(); ++faction)
      if (match.Score(faction) > 2) match.SetScore(faction, 0);  // nobody wins before the time
  session.Wait(1);
  OperPlayerVideoGetList::GetRecommendVideoList([](const LVGameInfoListResponse& rep) {
    OperPlayerEnterVideo::EnterLocal(rep.GameList[0]);
    ObserveListPanelItem::DownloadAndPlay(rep.GameList[0]);
  });
  auto& playback = *GamePlaybackManager::Instance();
  if (!session.WaitUntil([&] { return playback.IsGamePlayback; })) return state.SkipWithError("no replay");
  for (auto _ : state) {
    while (playback.IsGamePlayback) {
      // The session's clock and the app advance by the same step; the clock takes milliseconds,
      // the frame seconds.
      session.clock.Advance(BenchClient::kFrameMs);
      App::RunFrame(BenchClient::kFrameMs / 1000.0);
    }
  }
  // From milliseconds to seconds: 180000 becomes 180.
  state.counters["seconds played"] = static_cast<double>(playback.GameDuration) / 1000;
}
BENCHMARK(ReplayOfThreeMinutes)->Unit(benchmark::kMillisecond)->Iterations(1);

}  // namespace
