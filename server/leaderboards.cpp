// The leaderboards: who has most stars, or the best score in a game.

#include "progression/leaderboards.h"

#include "account/records.h"
#include "progression/season_manager.h"
#include "server/service.h"

// The score that counts for the board, or 0 for a player who doesn't stand there.
static int32_t ScoreOn(const PlayerTopGetRequst& board, const Player& player) {
  if (player.Name.empty()) return 0;
  if (board.TopType != TopType::RankTop)
    return TopManager::GetScore(*TopManager::ConvertPlayer(player), board.TopType, board.GameId);
  // Stars count for one season. Who hasn't come back since an earlier one has no rank in this one yet.
  int32_t runningSeason = SeasonManager::CalcSeason(DateTime::Now(), /*startId=*/0).Id;
  return player.Season == runningSeason ? player.Score() : 0;
}

// The ids of the players, the best first.
static List<int32_t> Board(LocalServer& server, const PlayerTopGetRequst& req) {
  List<std::pair<int32_t, int32_t>> ranking;  // negative scores with the players' ids
  for (auto& [id, player] : server.Players()) {
    int32_t score = ScoreOn(req, *player);
    if (score > 0) ranking.push_back({-score, id});
  }
  Sort(ranking);
  List<int32_t> ids = Empty;
  for (auto& [score, id] : ranking) ids.push_back(id);
  return ids;
}

static auto GetTop(LocalServer& server, const PlayerTopGetRequst& req) {
  return WithValue<IntArrayResponse>(Board(server, req));
}
ANSWER_ANYBODY(PLAYER_TOP_GET, GetTop)

// The player's index on the board; -1 when he doesn't stand there.
static int32_t GetIndex(LocalServer& server, Player& player, const PlayerTopGetRequst& req) {
  return Board(server, req).IndexOf(player.Id);
}
ANSWER(PLAYER_TOP_GET_RANKING, GetIndex)
