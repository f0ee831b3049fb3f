/*
 * Looks up what a rank earns, finds the lowest rank with something to claim, and claims it from
 * the server. Only when the server has agreed is the rank marked on the player and the reward
 * given to him.
 */
#include "progression/rank_rewards.h"

#include "account/me.h"
#include "model/formula.h"
#include "progression/player_rank_manager.h"
#include "protocol/req_type.h"
#include "protocol/source_operate.h"

RankReward RankReward::Of(int32_t rank, bool first) {
  auto reward = RewardConfigManager::GetReward(first ? Formula::RANK_TO_FIRST_RANK_AWARD_ID(rank)
                                                     : Formula::RANK_TO_SEASON_RANK_AWARD_ID(rank));
  // An empty reward is turned into null, so callers have one test for "nothing".
  return {rank, first, reward && !reward->empty() ? reward : nullptr};
}

RankReward RankReward::ForPlayer(const Player& player, int32_t rank) {
  return Of(rank, !player.RankRewardSet.contains(rank));
}

// The lowest rank whose reward the player can claim. Without one, `reward` is null. Each rank gives its `first` reward
// once, and another one in each later season.
RankReward RankReward::FirstClaimable(const Player& player) {
  for (int32_t rank = 1; rank <= std::min(player.SeasonMaxRank, PlayerRankManager::MaxRank); ++rank) {
    // A first reward needs no look at the season. If ranks 1 and 2 are claimed for this season,
    // and 3 only in an earlier one, a SeasonMaxRank of 3 gives rank 3 with its season reward.
    if (auto next = ForPlayer(player, rank); next.reward && (next.first || !player.SeasonRankRewardSet.contains(rank)))
      return next;
  }
  return {};
}

void OperPlayerGetRankReward::DoOperation(int32_t rank,
                                          Callback<void(const Ref<PlayerOpenChestResponse>&, int32_t)> callback) {
  auto answered = [=](const Ref<PlayerOpenChestResponse>& rep, int32_t errCode) {
    // All this comes before the callback, which therefore finds the player up to date. After an
    // error he stays as he was.
    if (errCode == 0) {
      auto& player = Me();
      player.MarkRankRewart(rank);        // for ever
      player.MarkSeasonRankReward(rank);  // until the season ends
      player.Award(rep->RewardList, DCSourceOperate::RankAward);
    }
    callback(rep, errCode);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_RANK_AWARD, rank, answered);
}

void OperPlayerGetRankHistory::DoOperation(Callback<void(const List<Ref<PlayerRankHistoryInfo>>&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_RANK_HISTORY, {}, ShowError,
                          [=](const PlayerGetRankHistoryResponse& rep) { callback(rep.RankList); });
}
