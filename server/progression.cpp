// Seasons, the rewards of ranks, the battle pass and the leaderboards.

#include "model/formula.h"
#include "model/game_info.h"
#include "progression/battle_pass.h"
#include "progression/leaderboards.h"
#include "progression/player_rank_manager.h"
#include "progression/rank_rewards.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/rewards.h"
#include "server/social.h"
#include "server/tasks.h"

using Source = DCSourceOperate;

class ProgressionService : public Service {
 public:
  void Remember(const Player& player, int32_t season, int32_t rank, int32_t score);
  void Started() override { server->Get<GameService>().OnPlayerResult.Add(this, &ProgressionService::AfterMatch); }
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override { LeaveLaterSeason(player); }
  void Step() override;
  void Begin(Player& player, int32_t season);  // without its rewards and tasks

  struct Saved {
    SavedMap<int32_t, List<Ref<PlayerRankHistoryInfo>>> History = Empty;  // by player
    DESCRIBE(Saved, History)
  } saved;

 private:
  static void LeaveLaterSeason(Player& player);
  void AfterMatch(PlayerResult& result);
  int64_t myLastRound = 0;
};
SERVICE(ProgressionService)

void ProgressionService::Remember(const Player& player, int32_t season, int32_t rank, int32_t score) {
  auto& history = saved.History[player.Id];
  while (!history.empty() && history.back()->Season >= season) history.pop_back();  // told by a clock that was ahead
  auto& entry = *history.emplace_back(New<PlayerRankHistoryInfo>());
  entry.Season = season;
  entry.Rank = rank;
  entry.Score = score;
}

// From Monday to Sunday, as the server's calendar shows them.
static int32_t RunningWeek() {
  return static_cast<int32_t>(TimeManager::ToServerLocalDateTime(DateTime::Now()).TotalDays() / 7);
}

// Who has played has a past, is some levels into the pass, and has left only his last rank's reward unclaimed.
void ProgressionService::PlayerCreated(Player& player) {
  player.Week = RunningWeek();
  if (player.Name.empty()) return;
  player.ItemDict[PlayerItemType::BattleExp] = 430;
  for (int32_t rank = 1; rank < player.Rank; ++rank) {
    player.MarkRankRewart(rank);
    player.MarkSeasonRankReward(rank);
  }
  for (int32_t season = 0; season < player.Season; ++season) {
    int32_t rank = std::clamp(player.Rank + 2 - 4 * (player.Season - season - 1), 1, PlayerRankManager::MaxRank);
    Remember(player, season, rank, PlayerRankManager::GetRankStartScore(rank) + 2);
  }
  if (player.Id < LocalServer::kFirstSampleId) return;
  for (int32_t game = 1; game <= 4; ++game) {
    auto& data = player.DataGameRecord[game];
    if (!data) {
      data = New<PlayerGameData>();
      data->GameClassId = game;
    }
    data->GameScore = 200 + (player.Id * 131 + game * 577) % 1800;
    data->PlayCount = data->GameScore / 12;
    data->WinCount = data->PlayCount * (3 + player.Id % 4) / 9;
    data->ConWinCount = (player.Id * 2 + game) % 5;
    data->MVPCount = data->WinCount / 3;
    data->KillCount = data->GameScore / 3;
    data->DieCount = data->PlayCount * 3;
    data->RankCount[0] = data->MVPCount;
    data->RankCount[1] = data->WinCount - data->MVPCount;
    data->WeekGameScore = data->GameScore * (1 + (player.Id + game) % 5) / 12;
  }
}

void ProgressionService::AfterMatch(PlayerResult& result) {
  constexpr int32_t kForPlaying = 5, kForWinning = 10;
  if (!result.match.IsCounted() || result.line.hasLeft) return;
  Reward exp{{static_cast<int32_t>(PlayerItemType::BattleExp), result.line.win ? kForWinning : kForPlaying}};
  for (auto& row : Give(result.player, exp, Source::GameEnd)) result.msg.RewardList.push_back(row);
}

// ---- seasons and ranks

static int32_t RunningSeason(const Player& player) {
  return SeasonManager::CalcSeason(DateTime::Now(), player.Season).Id;
}

// He has come there while the clock was ahead, and would stay until that season has begun and ended.
void ProgressionService::LeaveLaterSeason(Player& player) {
  player.Season = std::min(player.Season, SeasonManager::CalcSeason(DateTime::Now(), 0).Id);
}

void ProgressionService::Begin(Player& player, int32_t season) {
  Remember(player, player.Season, player.GetSeasonMaxRank(), player.GetSeasonMaxScore());
  if (int32_t rank = PlayerRankManager::GetRankInfo(player.Rank)->NewSeasonRank; rank != player.Rank)
    player.PlayerItemMinus(PlayerItemType::Score, player.Score() - PlayerRankManager::GetRankStartScore(rank),
                           Source::SeasonStart);
  player.Season = season;
  player.SeasonMaxRank = player.Rank;
  player.SeasonMaxScore = player.Score();
  player.ClearSeasonRankReward();
  player.ClearSeasonBattle();
}

// The sample players have no client that asks for the new season, and everybody's week ends by itself.
void ProgressionService::Step() {
  constexpr int64_t kEvery = 1000;
  if (std::abs(LocalServer::Now() - myLastRound) < kEvery) return;
  myLastRound = LocalServer::Now();
  for (auto& [id, player] : server->Players()) {
    if (LocalServer::IsSamplePlayer(id)) {
      LeaveLaterSeason(server->GetPlayer(id));
      int32_t season = RunningSeason(*player);
      if (season != player->Season) Begin(server->GetPlayer(id), season);
    }
    int32_t week = RunningWeek();
    if (player->Week == week) continue;
    server->GetPlayer(id).Week = week;
    server->GetPlayer(id).ClearWeekGameScore();
    server->Get<AccountService>().SendMatchRecords(server->GetPlayer(id));
  }
}

// What he has earned in his season and not yet claimed comes by mail, but for the first rewards of ranks: those wait
// for him until he claims them, in whatever season he is there again.
static void MailUnclaimed(MailService& mails, Player& player) {
  constexpr auto kExp = PlayerItemType::BattleExp;
  for (auto& task : TaskManager::TasksOf(player, TaskType::BattleWeekly))  // which end with the season
    if (int32_t exp = task->CanGetReward() ? task->Info()->Reward.Get(static_cast<int32_t>(kExp)) : 0; exp > 0)
      player.AwardPlayerItem(kExp, exp, Source::CompleteTask);
  Reward unclaimed = Empty;
  auto add = [&](const Reward& reward) {
    for (auto& [id, count] : reward) unclaimed[id] += count;
  };
  for (auto& slot : BattleRewardManager::AllCanGetRewards(player)) add(slot->Reward);
  for (int32_t rank = 1; rank <= std::min(player.GetSeasonMaxRank(), PlayerRankManager::MaxRank); ++rank) {
    auto next = RankReward::ForPlayer(player, rank);
    if (next.reward && !next.first && !player.SeasonRankRewardSet.contains(rank)) add(*next.reward);
  }
  if (!unclaimed.empty()) mails.Send(player.Id, MailSender::System, "mail_season", "mail_season_text", unclaimed);
}

static Ref<ResponseData> UpdateSeason(ProgressionService& progression, TaskService& tasks, MailService& mails,
                                      Call& call, Player& player) {
  int32_t season = RunningSeason(player);
  if (season == player.Season) return New<ResponseData>();
  MailUnclaimed(mails, player);
  auto rep = New<PlayerSeasonUpdateResponse>();
  rep->RewardList =
      GiveFixedReward(player, Formula::RANK_TO_SEASON_AWARD_ID(player.GetSeasonMaxRank()), Source::SeasonStart);
  progression.Begin(player, season);
  rep->SeasonId = season;
  rep->Rank = player.Rank;
  rep->Score = player.Score();
  tasks.StartSeason(player);
  call.AfterReply([&] { tasks.SendTasks(player); });
  return rep;
}
ANSWER(PLAYER_UPDATE_SEASON, UpdateSeason)

static auto ClaimRank(Player& player, const IntRequest& req) {
  auto offer = RankReward::ForPlayer(player, req.Val);
  Require(req.Val >= 1 && req.Val <= player.GetSeasonMaxRank() && offer.reward &&
          (offer.first || !player.SeasonRankRewardSet.contains(req.Val)));
  player.MarkRankRewart(req.Val);
  player.MarkSeasonRankReward(req.Val);
  auto rep = New<PlayerOpenChestResponse>();
  rep->RewardList = Give(player, *offer.reward, Source::RankAward);
  return rep;
}
ANSWER(PLAYER_GET_RANK_AWARD, ClaimRank)

static auto GetHistory(ProgressionService& progression, Player& player) {
  auto rep = New<PlayerGetRankHistoryResponse>();
  rep->RankList = progression.saved.History.Get(player.Id, Empty);
  return rep;
}
ANSWER(PLAYER_GET_RANK_HISTORY, GetHistory)

// ---- the battle pass

static auto ClaimLevel(Player& player, const IntRequest& req) {
  auto open = BattleRewardManager::AllCanGetLevels(player);
  Require(req.Val == 0 ? !open.empty() : open.contains(req.Val));
  RewardRows rewards = Empty;
  for (auto& slot : BattleRewardManager::MarkClaimed(player, req.Val))
    for (auto& row : Give(player, slot->Reward, Source::BattleReward)) rewards.push_back(row);
  return RewardsReply(rewards);
}
ANSWER(PLAYER_GET_BATTLE_REWARD, ClaimLevel)

// His client asks for the new season only when its windows are closed, and that empties the pass.
static void RequireRunningSeason(const Player& player) {
  Require(RunningSeason(player) == player.Season, ErrCode::PLAYER_DAILY_PRODUCT_NOT_EXIST);
}

static void BuyPass(Player& player, const BoolRequest& req) {
  auto& season = *SeasonManager::GetSeasonInfo(player.Season);
  RequireRunningSeason(player);
  Require(!player.HasBattlePass);
  TakeCurrency(player, PlayerItemType::Diamond, req.Val ? season.PassLevelPrice : season.PassPrice,
               Source::BuyBattlePassCost);
  if (req.Val)
    player.AwardPlayerItem(PlayerItemType::BattleExp, SeasonManager::GetSeasonPassLevelExp(season.Id),
                           Source::BuyBattlePassLevelReward);
  player.HasBattlePass = true;
}
ANSWER(PLAYER_BUY_SEASON_BATTLE_PASS, BuyPass)

static void BuyLevels(Player& player, const IntRequest& req) {
  auto& season = *SeasonManager::GetSeasonInfo(player.Season);
  RequireRunningSeason(player);
  Require(player.HasBattlePass && req.Val >= 1 &&
          req.Val <= std::min(season.LevelSplit, season.MaxLevel - player.BattleLevel()));
  TakeCurrency(player, PlayerItemType::Diamond, req.Val * season.LevelPrice, Source::BuyBattleLevelCost);
  player.AwardPlayerItem(PlayerItemType::BattleExp, SeasonManager::GetAddBattleExp(req.Val, season.Id),
                         Source::BuyBattleLevelReward);
}
ANSWER(PLAYER_BUY_BATTLE_LEVEL, BuyLevels)

// ---- leaderboards

static List<int32_t> Board(LocalServer& server, const PlayerTopGetRequst& req) {
  List<std::pair<int32_t, int32_t>> scored;
  for (auto& [id, player] : server.Players()) {
    int32_t score = req.TopType == TopType::RankTop
                        ? player->Score()
                        : TopManager::GetScore(*TopManager::ConvertPlayer(*player), req.TopType, req.GameId);
    if (score > 0 && !player->Name.empty()) scored.push_back({-score, id});
  }
  Sort(scored);
  List<int32_t> ids = Empty;
  for (auto& [score, id] : scored) ids.push_back(id);
  return ids;
}

static auto GetTop(LocalServer& server, const PlayerTopGetRequst& req) {
  return WithValue<IntArrayResponse>(Board(server, req));
}
ANSWER(PLAYER_TOP_GET, GetTop)

static int32_t GetPlace(LocalServer& server, Player& player, const PlayerTopGetRequst& req) {
  return Board(server, req).IndexOf(player.Id);
}
ANSWER(PLAYER_TOP_GET_RANKING, GetPlace)
