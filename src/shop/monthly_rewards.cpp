#include "shop/monthly_rewards.h"

#include "account/me.h"
#include "account/player.h"
#include "net/game_net_utils.h"
#include "progression/records.h"
#include "protocol/req_type.h"

int32_t MonthlyRewardUtils::CalcMissedMonthlyRewardNum(const MonthlyRewardInfo& info, int64_t now) {
  constexpr int64_t kHour = 3'600'000;  // in ms
  constexpr int64_t kDay = 24 * kHour;
  constexpr int64_t kRewardTime = 22 * kHour;  // A reward comes at this time of each UTC day.
  // How many rewards have come from the year 1, at which times begin, up to `time`.
  auto rewardsUpTo = [](int64_t time) { return (time + kDay - kRewardTime) / kDay; };
  // A reward that came in the very millisecond of the last receipt still waits.
  int64_t due = rewardsUpTo(std::min(info.ExpireTime, now)) - rewardsUpTo(info.LastReceiveTime - 1);
  return info.FirstRewardNum + static_cast<int32_t>(std::max<int64_t>(due, 0));
}

void OperPlayerReceiveMonthlyReward::DoOperation(Callback<void(const Map<PlayerItemType, int32_t>&)> callback) {
  auto answered = [=](const Ref<MonthlyRewardReceiveResponse>& rep, int32_t errCode) {
    if (errCode != 0) ShowError(errCode);
    // Nothing was waiting for the player, or the request has failed.
    if (!rep || !rep->AwardMsg || rep->AwardMsg->AwardDict.empty()) return callback(Absent);
    auto& award = *rep->AwardMsg;
    LogUtils::Debug("monthly rewards:{}", award.AwardDict.size());
    Me().AwardPlayerItem(award.AwardDict, award.SourceOperate);
    callback(award.AwardDict);
  };
  GameNetUtils::PlayerRPC(ReqType::PLAYER_MONTHLY_REWARD_RECEIVE, New<PlayerRequestData>(), answered);
}
