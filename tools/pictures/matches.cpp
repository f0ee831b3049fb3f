// Matches of the local server, some seconds after their start: one on each map.

#include <chrono>
#include <thread>

#include "account/me.h"
#include "battle/control/me_manager.h"
#include "battle/match/my_game.h"
#include "pictures.h"
#include "server/game/game_service.h"

// At the pace of the device's clock, as a match's time follows it.
static void PlayFor(double seconds) {
  constexpr double kStep = 0.1;  // seconds
  auto start = std::chrono::steady_clock::now();
  for (double played = 0; played < seconds; played += kStep) {
    RunFor(kStep);
    std::this_thread::sleep_until(start + std::chrono::duration<double>(played + kStep));
  }
}

static void ShowMatch(int32_t gameClassId, double secondsOfPlay) {
  auto& server = EnterLobbyOnline();
  server.Get<GameService>().CreateMatch({.gameClassId = gameClassId, .seats = {{Me().Id}}, .seed = 1});

  auto plays = [] { return MyGame::Instance() && MeManager::MainGame() && MeManager::MainGame()->Started; };
  constexpr int kLongestStart = 120;  // seconds
  for (int i = 0; i < kLongestStart && !plays(); ++i) PlayFor(1);
  PlayFor(secondsOfPlay);
}

PICTURE(MatchGarden) { ShowMatch(1, 9); }
PICTURE(MatchYard) { ShowMatch(3, 4); }
PICTURE(MatchFair) { ShowMatch(5, 4); }
PICTURE(MatchObservatory) { ShowMatch(6, 9); }
PICTURE(MatchHarbor) { ShowMatch(7, 6); }
PICTURE(MatchPitch) { ShowMatch(11, 6); }
PICTURE(MatchBeach) { ShowMatch(12, 6); }
PICTURE(MatchIsland) { ShowMatch(8, 14); }
