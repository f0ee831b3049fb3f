#pragma once
// A monthly card gives a reward each day, which waits until it is collected.

#include "core/callback.h"
#include "shop/records.h"

struct MonthlyRewardUtils {
  static int32_t CalcMissedMonthlyRewardNum(const MonthlyRewardInfo& info, int64_t now);
};

// Collects those of all cards. The callback gets what the player was given; absent for nothing, also after an error.
struct OperPlayerReceiveMonthlyReward {
  static void DoOperation(Callback<void(const Map<PlayerItemType, int32_t>&)> callback);
};
