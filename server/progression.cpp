// Seasons, the rewards of ranks, and the battle pass.

#include "model/formula.h"
#include "progression/battle_pass.h"
#include "progression/leaderboards.h"
#include "progression/player_rank_manager.h"
#include "progression/rank_rewards.h"
#include "progression/season_manager.h"
#include "progression/task_manager.h"
#include "protocol/err_code.h"
#include "protocol/source_operate.h"
#include "server/account.h"
#include "server/game/game_service.h"
#include "server/mail.h"
#include "server/new_players.h"
#include "server/rewards.h"
#include "server/tasks.h"

using Source = DCSourceOperate;

class ProgressionService : public Service {
 public:
  // Begins a season for the player. Its rewards and tasks are for the caller.
  void BeginSeason(Player& player, int32_t season);

  void Started() override { server->Get<GameService>().OnPlayerResult.Add(this, &ProgressionService::AfterMatch); }
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override { LeaveLaterSeason(player); }
  void Step() override;

  struct Saved {
    // By player: his best rank of each season, the oldest season first.
    SavedMap<int32_t, List<Ref<PlayerRankHistoryInfo>>> History = Empty;
    DESCRIBE(Saved, History)
  } saved;

 private:
  void GivePast(Player& player);
  static void LeaveLaterSeason(Player& player);
  void AddToHistory(const Player& player, int32_t season, int32_t rank, int32_t score);
  void UpdateSamplePlayer(Player& player);
  void AfterMatch(PlayerResult& result);
  int64_t myLastRound = 0;
  int64_t mySamplesDay = 0;  // the day for which the sample players' scores were last updated
};
SERVICE(ProgressionService)

void ProgressionService::AddToHistory(const Player& player, int32_t season, int32_t rank, int32_t score) {
  auto& history = saved.History[player.Id];
  // Entries of this season and later ones come from a time when the clock was ahead.
  while (!history.empty() && history.back()->Season >= season) history.pop_back();
  auto& entry = *history.emplace_back(New<PlayerRankHistoryInfo>());
  entry.Season = season;
  entry.Rank = rank;
  entry.Score = score;
}

// Weeks last from Monday to Sunday.
static int32_t RunningWeek() { return static_cast<int32_t>(LocalServer::Today() / 7); }

// What a sample player has scored in a game since Monday. It grows from day to day, and in another week others are the
// best.
static int32_t WeekScoreOfSample(const Player& player, const PlayerGameData& data) {
  int32_t luck = 1 + (player.Id + data.GameClassId + RunningWeek()) % 5;  // from 1 to 5, another one each week
  int64_t wholeWeek = data.GameScore * luck / 12;                         // a part of all that he has ever scored
  int64_t daysPlayed = LocalServer::Today() % 7 + 1;
  return static_cast<int32_t>(std::max<int64_t>(wholeWeek * daysPlayed / 7, 1));
}

// What a sample player has done in the first four games follows from his id, so that it is different for each. The
// numbers only have to look likely: a better score comes with more matches, and most of them aren't won.
static void GiveGameRecords(Player& player) {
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
    // How often he came first, and second.
    data->RankCount[0] = data->MVPCount;
    data->RankCount[1] = data->WinCount - data->MVPCount;
    data->WeekGameScore = WeekScoreOfSample(player, *data);
  }
}

// For players who start as if they had played for a while. They have been in all earlier seasons, are some levels into
// the pass, and have left only their last rank's reward unclaimed.
void ProgressionService::GivePast(Player& player) {
  constexpr int32_t kPassExp = 430;  // enough for some levels of the pass
  player.ItemDict[PlayerItemType::BattleExp] = kPassExp;
  for (int32_t rank = 1; rank < player.Rank; ++rank) {
    player.MarkRankRewart(rank);
    player.MarkSeasonRankReward(rank);
  }
  for (int32_t season = 0; season < player.Season; ++season) {
    constexpr int32_t kRankLostSince = 2;  // as each new season sets a player back
    constexpr int32_t kRanksPerSeason = 4;
    int32_t seasonsAgo = player.Season - season - 1;  // 0 for the last one. The longer ago, the lower was his rank.
    int32_t rank =
        std::clamp(player.Rank + kRankLostSince - kRanksPerSeason * seasonsAgo, 1, PlayerRankManager::MaxRank);
    constexpr int32_t kStarsInRank = 2;
    AddToHistory(player, season, rank, PlayerRankManager::GetRankStartScore(rank) + kStarsInRank);
  }
}

void ProgressionService::PlayerCreated(Player& player) {
  player.Week = RunningWeek();
  bool isNewcomer = player.Name.empty();
  if (!isNewcomer) GivePast(player);
  if (LocalServer::IsSamplePlayer(player.Id)) GiveGameRecords(player);
}

void ProgressionService::AfterMatch(PlayerResult& result) {
  // experience for the battle pass
  constexpr int32_t kForPlaying = 5;
  constexpr int32_t kForWinning = 10;
  if (!result.match.IsCounted()) return;
  Reward exp{{static_cast<int32_t>(PlayerItemType::BattleExp), result.line.win ? kForWinning : kForPlaying}};
  for (auto& row : Give(result.player, exp, Source::GameEnd)) result.msg.RewardList.push_back(row);
}

// ---- seasons and ranks

// The season in which the player can be now. It is never before his own, even when the clock was set back.
static int32_t RunningSeason(const Player& player) {
  return SeasonManager::CalcSeason(DateTime::Now(), player.Season).Id;
}

// The season that runs by the date alone.
static int32_t SeasonOfToday() { return SeasonManager::CalcSeason(DateTime::Now(), /*startId=*/0).Id; }

// A player who has come into a later season while the clock was ahead would stay there until it has begun and ended.
void ProgressionService::LeaveLaterSeason(Player& player) { player.Season = std::min(player.Season, SeasonOfToday()); }

void ProgressionService::BeginSeason(Player& player, int32_t season) {
  AddToHistory(player, player.Season, player.GetSeasonMaxRank(), player.GetSeasonMaxScore());
  int32_t newRank = PlayerRankManager::GetRankInfo(player.Rank)->NewSeasonRank;
  int32_t lostStars = player.Score() - PlayerRankManager::GetRankStartScore(newRank);
  // With his score the player's rank falls, too. Who comes from above has a rank down to its first score.
  if (newRank != player.Rank) player.PlayerItemMinus(PlayerItemType::Score, lostStars, Source::SeasonStart);
  player.Season = season;
  player.SeasonMaxRank = player.Rank;
  player.SeasonMaxScore = player.Score();
  player.ClearSeasonRankReward();
  player.ClearSeasonBattle();
}

// A new season sets a sample player back as it does everybody. Day by day he then climbs to his own rank again, so that
// a real player can pass him at first.
static int32_t StarsOfSample(const Player& player) {
  constexpr int32_t kDaysToClimb = 60;
  constexpr int32_t kRankForCups = 4;  // Below it a player can't be in the team for a cup (competition.csv).
  int32_t ownRank = RankOfSamplePlayer(player.Id);
  int32_t firstRank = PlayerRankManager::GetRankInfo(ownRank)->NewSeasonRank;
  firstRank = std::max(firstRank, std::min(ownRank, kRankForCups));
  int64_t days = DateTime::Now().TotalDays() - SeasonManager::GetSeasonInfo(player.Season)->StartTime.TotalDays();
  auto daysClimbed = static_cast<int32_t>(std::clamp<int64_t>(days, 0, kDaysToClimb));
  int32_t firstStars = StarsOfRank(firstRank);
  return firstStars + (StarsOfRank(ownRank) - firstStars) * daysClimbed / kDaysToClimb;
}

// Sample players have no client that asks for the new season, and play no matches that count. Their stars and scores
// follow from their numbers and the date, so that the leaderboards are never empty.
void ProgressionService::UpdateSamplePlayer(Player& player) {
  LeaveLaterSeason(player);  // The clock may have been ahead.
  int32_t season = RunningSeason(player);
  if (season != player.Season) BeginSeason(player, season);
  player.PlayerItemSet(PlayerItemType::Score, StarsOfSample(player), Source::SeasonStart);
  player.Week = RunningWeek();
  for (auto& [game, data] : player.DataGameRecord) data->WeekGameScore = WeekScoreOfSample(player, *data);
}

void ProgressionService::Step() {
  constexpr int64_t kEveryMs = 1000;
  if (!LocalServer::HasPassedSince(myLastRound, kEveryMs)) return;
  myLastRound = LocalServer::Now();
  bool isNewDay = LocalServer::Today() != mySamplesDay;
  mySamplesDay = LocalServer::Today();
  int32_t week = RunningWeek();
  for (auto& [id, player] : server->Players()) {
    if (LocalServer::IsSamplePlayer(id)) {
      if (isNewDay || player->Season != SeasonOfToday()) UpdateSamplePlayer(server->GetPlayerToChange(id));
    } else if (player->Week != week) {  // A new week begins without scores on its leaderboards.
      server->GetPlayerToChange(id).Week = week;
      server->GetPlayerToChange(id).ClearWeekGameScore();
      server->Get<AccountService>().SendMatchRecords(*player);
    }
  }
}

// What the player has earned in his season and not yet claimed comes by mail. Only the first rewards of ranks don't:
// those wait until he claims them, in whatever season he reaches the rank again.
static void MailUnclaimed(MailService& mails, Player& player) {
  Reward unclaimed = Empty;
  auto add = [&](const Reward& reward) {
    for (auto& [id, count] : reward) unclaimed[id] += count;
  };
  // The weekly tasks end with the season. Their experience may still reach levels of the pass, so it isn't mailed.
  for (auto& task : TaskManager::TasksOf(player, TaskType::BattleWeekly))
    if (task->CanGetReward()) add(task->Info()->Reward);
  constexpr auto kExp = static_cast<int32_t>(PlayerItemType::BattleExp);
  int32_t exp = unclaimed.Get(kExp);
  unclaimed.erase(kExp);
  if (exp > 0) player.AwardPlayerItem(PlayerItemType::BattleExp, exp, Source::CompleteTask);
  for (auto& slot : BattleRewardManager::AllCanGetRewards(player)) add(slot->Reward);
  for (int32_t rank = 1; rank <= std::min(player.GetSeasonMaxRank(), PlayerRankManager::MaxRank); ++rank) {
    auto offer = RankReward::ForPlayer(player, rank);
    bool isFirstReward = offer.first;
    if (offer.reward && !isFirstReward && !player.SeasonRankRewardSet.contains(rank)) add(*offer.reward);
  }
  if (!unclaimed.empty()) mails.Send(player.Id, MailSender::System, "mail_season", "mail_season_text", unclaimed);
}

// The client asks for its player's new season. While there is none, the reply is empty.
static Ref<ResponseData> UpdateSeason(ProgressionService& progression, TaskService& tasks, MailService& mails,
                                      Call& call, Player& player) {
  int32_t season = RunningSeason(player);
  if (season == player.Season) return New<ResponseData>();
  MailUnclaimed(mails, player);  // before BeginSeason, which forgets what he has earned and claimed
  auto rep = New<PlayerSeasonUpdateResponse>();
  rep->RewardList =
      GiveFixedReward(player, Formula::RANK_TO_SEASON_AWARD_ID(player.GetSeasonMaxRank()), Source::SeasonStart);
  progression.BeginSeason(player, season);
  rep->SeasonId = season;
  rep->Rank = player.Rank;
  rep->Score = player.Score();
  tasks.StartSeason(player);
  call.AfterReply([&] { tasks.SendTasks(player); });
  return rep;
}
ANSWER(PLAYER_UPDATE_SEASON, UpdateSeason)

// Gives the reward of the rank whose number the request carries.
static auto ClaimRank(Player& player, const IntRequest& req) {
  int32_t rank = req.Val;
  auto offer = RankReward::ForPlayer(player, rank);
  bool isReached = rank >= 1 && rank <= player.GetSeasonMaxRank();  // in this season
  // A rank has one reward for the first time that the player claims it, and another for once in each later season.
  bool isFirstReward = offer.first;
  Require(isReached && offer.reward && (isFirstReward || !player.SeasonRankRewardSet.contains(rank)));
  player.MarkRankRewart(rank);
  player.MarkSeasonRankReward(rank);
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

// Claims the rewards of one level, or of all levels for 0.
static auto ClaimLevel(Player& player, const IntRequest& req) {
  auto claimable = BattleRewardManager::AllCanGetLevels(player);
  Require(req.Val == 0 ? !claimable.empty() : claimable.contains(req.Val));
  RewardRows rewards = Empty;
  for (auto& slot : BattleRewardManager::MarkClaimed(player, req.Val))
    AddRows(rewards, Give(player, slot->Reward, Source::BattleReward));
  return RewardsReply(rewards);
}
ANSWER(PLAYER_GET_BATTLE_REWARD, ClaimLevel)

// After the end of a season a client asks for the new one only when its windows are closed. That empties the pass, so
// nothing may be bought for it meanwhile. The error's text says that this is no longer on offer.
static void RequireRunningSeason(const Player& player) {
  Require(RunningSeason(player) == player.Season, ErrCode::PLAYER_DAILY_PRODUCT_NOT_EXIST);
}

static void BuyPass(Player& player, const BoolRequest& req) {
  auto& season = *SeasonManager::GetSeasonInfo(player.Season);
  RequireRunningSeason(player);
  Require(!player.HasBattlePass);
  bool withLevels = req.Val;  // The player can buy the pass together with some levels.
  Require(!withLevels || SeasonManager::HasRoomForPassLevels(player));
  TakeCurrency(player, PlayerItemType::Diamond, withLevels ? season.PassLevelPrice : season.PassPrice,
               Source::BuyBattlePassCost);
  if (withLevels)
    player.AwardPlayerItem(PlayerItemType::BattleExp, SeasonManager::GetSeasonPassLevelExp(season.Id),
                           Source::BuyBattlePassLevelReward);
  player.HasBattlePass = true;
}
ANSWER(PLAYER_BUY_SEASON_BATTLE_PASS, BuyPass)

// At once a player can buy as many levels as the first page of the track has (LevelSplit). The client's slider ends
// there.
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
