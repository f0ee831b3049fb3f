// What the battle screen adds to a frame, without a picture: ten heroes with their bars, and twenty floating numbers.

#include <chrono>

#include "battle_ui/hud/game_ui_root.h"
#include "bench_client.h"
#include "server/game/fighter.h"

namespace {

// Finds what the battle screen costs a frame by the difference of two averages of wall time: 30
// frames with the UI root switched off, then 30 with it on and twenty numbers just started. The
// match is first filled up to ten fighters, who are taken from robot control and placed near the
// hero. FrameSeconds times one frame, and only the difference is reported, as manual time.
double FrameSeconds() {
  auto start = std::chrono::steady_clock::now();
  App::RunFrame(1.0 / 60);
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

void HudOfTenWithTwentyNumbers(benchmark::State& state) {
  constexpr int kFrames = 30;  // less than a number lives
  BenchClient session;
  if (!session.EnterMatch()) return state.SkipWithError("no match");
  auto& match = *session.server.Get<GameService>().MatchOf(session.Me().Id);
  Vector3 here = BenchClient::Hero()->node->Position();
  while (match.fighters.size() < 10) match.Spawn(100, here);
  for (auto* fighter : match.fighters) {
    fighter->SetRobotControl(false);
    fighter->Place(match.RandomPositionNear(here, 3));
    fighter->AnnouncePose();
  }
  session.Wait(5);
  auto& screen = *GameUIRoot::Instance()->node;
  auto frames = [] {
    double used = 0;
    for (int frame = 0; frame < kFrames; ++frame) used += FrameSeconds();
    return used / kFrames;
  };
  for (auto _ : state) {
    screen.SetActive(false);
    double without = frames();
    screen.SetActive(true);
    // Switching the screen on may cost extra in its first frame, so that one is run without being
    // counted.
    FrameSeconds();
    auto& hero = *BenchClient::Hero()->myCharacterEntity();
    for (int number = 0; number < 20; ++number) hero.OnHpUpdated(hero, 100 + number);
    // When the numbers cost little, noise can make the difference negative, hence the lower limit
    // of 0.
    state.SetIterationTime(std::max(0.0, frames() - without));
    // Together with the measured ones this makes 60 frames, a second of game time, for the numbers
    // to run out before the next round.
    frames();
  }
  state.counters["bars"] = static_cast<double>(GameUIRoot::Instance()->myAttachSlot->Children().size());
  state.counters["numbers"] = static_cast<double>(screen.Find("NumberSlot")->Children().size());
}
BENCHMARK(HudOfTenWithTwentyNumbers)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
