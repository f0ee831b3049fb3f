#pragma once
// What the player's ranks earn him, and how his past seasons ended.

#include "progression/records.h"
#include "progression/reward_tables.h"

struct Player;
struct PlayerOpenChestResponse;

// A rank gives its first reward once, and another one in each later season in which it is reached.
struct RankReward {
  int32_t rank = 0;
  bool first = false;        // whether it is the reward for the first time
  Ptr<const Reward> reward;  // null if this rank gives nothing

  static RankReward Of(int32_t rank, bool first);
  static RankReward ForPlayer(const Player& player, int32_t rank);  // what the player would get if he claimed it now
  static RankReward FirstClaimable(const Player& player);           // its `reward` is null if he can claim none
};

// Claims the reward of a rank. The caller shows what came, or the error: `callback` is always called.
struct OperPlayerGetRankReward {
  static void DoOperation(int32_t rank, Callback<void(const Ref<PlayerOpenChestResponse>&, int32_t errCode)> callback);
};

// Fetches the player's ranks at the end of past seasons.
struct OperPlayerGetRankHistory {
  static void DoOperation(Callback<void(const List<Ref<PlayerRankHistoryInfo>>&)> callback);
};
