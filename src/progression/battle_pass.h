#pragma once
// A season's battle pass: each of its levels has a free reward, and one for the owners of the pass.

#include "core/callback.h"
#include "core/containers.h"

struct Player;

struct BattleRewardInfo {
  int32_t Id = 0, Level = 0;
  bool IsAddition = false;       // needs the pass
  Map<int32_t, int32_t> Reward;  // may be empty
  int32_t Season = 0;
  DESCRIBE(BattleRewardInfo, Id, Level, IsAddition, Reward, Season)

  bool CanGet(const Player& player) const;
};

// The table of the rewards. All lists that it gives are in the order of the table.
struct BattleRewardManager {
  using RewardInfos = List<Ptr<const BattleRewardInfo>>;

  static void Init();
  static Ptr<const BattleRewardInfo> GetReward(int32_t id, int32_t season);
  static RewardInfos GetRewards(int32_t season);
  static RewardInfos GetRewardsByLevel(int32_t level, int32_t season);
  static int32_t GetMaxLevel(int32_t season);  // how many levels have any
  static Set<int32_t> AllCanGetLevels(const Player& player);
  static RewardInfos AllCanGetRewards(const Player& player);
  // Marks the rewards of one level as claimed, or with `level` 0 all that the player can claim. Gives those that
  // weren't marked before.
  static RewardInfos MarkClaimed(Player& player, int32_t level);
};

// ---- requests; a refusal is shown

// Claims the rewards of one level, or with `battleLevel` 0 of all levels, and shows them. Calls back after a refusal,
// too.
struct OperPlayerGetBattleReward {
  static void DoOperation(int32_t battleLevel, Callback<void()> callback = {});
};

// With `buyLevel` it is the dearer pass, which comes with some levels.
struct OperPlayerBuyBattlePass {
  static void DoOperation(bool buyLevel, Callback<void()> callback = {});
};

struct OperPlayerBuyBattleLevel {
  static void DoOperation(int32_t addLevel, Callback<void()> callback = {});
};
