#include "server/account.h"

#include "account/player_level_manager.h"
#include "protocol/msg_type.h"
#include "protocol/source_operate.h"
#include "server/game/match.h"
#include "server/new_players.h"
#include "server/news.h"
#include "server/shop.h"

SERVICE(AccountService)

// A player's record saves neither how he has fared lately in each game nor his hidden rank, which follows from a score
// that is saved.
void AccountService::Started() {
  for (auto& entry : server->Players()) {
    auto& player = server->GetPlayerToChange(entry.first);
    if (auto* styles = saved.Styles.Find(player.Id)) player.GameStyleInfo = *styles;
    // A score that just fills a rank counts as this rank and not as the next one.
    player.UpdateHideRank(/*scoreUp=*/true);
    if (!LocalServer::IsSamplePlayer(player.Id)) continue;
    Text name = NameOfSamplePlayer(player.Id);
    // Somebody may have taken this name while the server spoke the other language.
    bool isFree = std::ranges::none_of(server->Players(), [&](auto& other) { return other.second->Name == name; });
    if (isFree) player.Name = name;
  }

  // Sample players aren't online by playing as robots. Who met one in a match still expects that he was there.
  auto& games = server->Get<GameService>();
  games.OnMatchStarted.Add(this, [this](sim::Match& match) {
    for (auto& seat : match.seats) NoteIfSample(seat.Id());
  });
  games.OnMatchFinished.Add(this, [this](const MatchResult& result) {
    for (auto& line : result.lines) NoteIfSample(line.player->PlayerId);
  });
}

void AccountService::NoteIfSample(int32_t playerId) {
  if (LocalServer::IsSamplePlayer(playerId)) server->GetPlayerToChange(playerId).LastConnectTime = LocalServer::Now();
}

void AccountService::PlayerCreated(Player& player) {
  for (int32_t id : Const::DEF_PLAYER_ICON) player.ActivePlayerIcon(id);
}

// ---- connecting

// Times that were saved while the clock was ahead would have the player wait until then.
static void CorrectFutureTimes(Player& player, ShopService& shop) {
  constexpr int64_t kDay = 86'400'000;            // in ms
  constexpr int64_t kLowCreditBan = 10 * 60'000;  // in ms, like kBanTime in credit.cpp
  const int64_t now = LocalServer::Now();
  // What began in the future begins now, and what is due later than it can be is due now.
  auto correct = [&](int64_t& time, int64_t longestWait) {
    if (time > now + longestWait) time = now;
  };
  correct(player.EssencesPoolUpdateTime, /*longestWait=*/0);
  correct(player.KeyPoolUpdateTime, /*longestWait=*/0);
  for (auto& [id, start] : player.DrawingTimeDict) correct(start, /*longestWait=*/0);
  correct(player.DailyProductRefreshTime, kDay);
  if (auto* next = shop.saved.NextChest.Find(player.Id)) correct(*next, kDay);
  if (player.KeyPoolLastBuyTime > now) player.KeyPoolLastBuyTime = 0;  // The purchases of that day don't count today.

  // Punishments last as long as if they had just begun.
  player.CreditScoreUnbanTime = std::min(player.CreditScoreUnbanTime, now + kLowCreditBan);
  player.NextUploadSprayTime = std::min(player.NextUploadSprayTime, now + Const::BLOCK_SPRAY_TIME);

  // What seems to have happened in the future has happened now.
  player.LastDailyBattleTaskRefreshTime = std::min(player.LastDailyBattleTaskRefreshTime, DateTime::Now());
  player.LastLongReturnTime = std::min(player.LastLongReturnTime, DateTime::Now().ticks);
}

void AccountService::PlayerConnecting(Player& player) {
  CorrectFutureTimes(player, server->Get<ShopService>());
  ForgetEarlierDaysCount(player);                 // of matches, if he comes for the first time today
  bool isNewcomer = player.Level == 1;            // The lesson's end raises him above that.
  if (isNewcomer) saved.Untaught.Add(player.Id);  // He must play the lesson first.
}

void AccountService::PlayerConnected(Player& player, bool) {
  // Whoever comes for the first time gets nothing for the level with which he begins.
  if (!saved.RewardedLevels.contains(player.Id)) saved.RewardedLevels[player.Id] = player.Level;
  server->Get<ShopService>().FillDailyProducts(player);  // His level may have risen while he was away.
}

// ---- levels and titles

// The client shows since when the player has each title.
static bool HasUndatedTitle(const Player& player) {
  auto isUndated = [&](auto& title) { return !player.TitleTime.contains(title.first); };
  return std::ranges::any_of(player.FindCollectionsByType(CollectionType::Title), isUndated);
}
static void DateNewTitles(LocalServer& server, Player& player) {
  for (auto& [title, copies] : player.FindCollectionsByType(CollectionType::Title)) {
    if (player.TitleTime.contains(title)) continue;
    player.TitleTime[title] = LocalServer::Now();
    auto msg = New<PlayerTitleTimeMsg>();
    msg->titleId = title;
    msg->time = player.TitleTime[title];
    server.PushTo(player.Id, MsgType::PLAYER_TITLE_TIME, msg);
  }
}

// A new level is told after the experience that has led to it, with the awards of all levels that the player has
// passed.
void AccountService::Step() {
  for (auto& [id, lastRewardedLevel] : saved.RewardedLevels) {
    if (!server->HasLiveLink(id)) continue;
    // Each player from GetPlayerToChange is saved anew. This runs all the time, so it uses that only when something is
    // due.
    auto& player = server->GetPlayer(id);
    if (HasUndatedTitle(player)) DateNewTitles(*server, server->GetPlayerToChange(id));
    if (player.Level <= lastRewardedLevel) continue;

    int32_t& rewardedLevel = saved.RewardedLevels.at(id);
    auto msg = New<PlayerLevelUpMsg>();
    msg->PreLevel = rewardedLevel;
    msg->Level = player.Level;
    Reward awards = Empty;
    while (rewardedLevel < msg->Level) {
      ++rewardedLevel;
      for (auto& [item, amount] : PlayerLevelManager::GetLevelAward(rewardedLevel)) awards[item] += amount;
    }
    // This also gives him the awards.
    server->Get<NewsService>().Tell(id, MsgType::PLAYER_LEVEL_UP, msg, awards, DCSourceOperate::LevelUp);
    server->Get<ShopService>().FillDailyProducts(server->GetPlayerToChange(id));  // A higher level has more of them.
  }
}
