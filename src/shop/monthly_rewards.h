#pragma once
// A monthly card is bought for real money and gives a reward each day. The rewards wait until the player collects them.

#include "core/callback.h"
#include "shop/records.h"

struct MonthlyRewardUtils {
  // How many of the card's rewards are waiting. `now` is in ms, as all times of the card.
  static int32_t CalcMissedMonthlyRewardNum(const MonthlyRewardInfo& info, int64_t now);
};

// Collects the rewards of all cards. The callback gets what the player was given. That is absent when nothing was
// waiting, and after an error.
struct OperPlayerReceiveMonthlyReward {
  static void DoOperation(Callback<void(const Map<PlayerItemType, int32_t>&)> callback);
};
