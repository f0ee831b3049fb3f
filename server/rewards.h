#pragma once
// Giving, charging and drawing, for all services:
//
//   TakeCurrency(player, PlayerItemType::Diamond, price, DCSourceOperate::Buy);
//   return RewardsReply(Give(player, {{id, 1}}, DCSourceOperate::Buy));

#include "model/records.h"
#include "progression/records.h"
#include "progression/reward_tables.h"
#include "server/service.h"

using RewardRows = List<Ref<ChestRewardData>>;

// Books the items, and tells them as the client is to book them. What he may own only once and has is paid out, what
// lasts some days lasts longer, and random rewards are drawn.
RewardRows Give(Player& player, const Reward& items, DCSourceOperate source);
RewardRows GiveFixedReward(Player& player, int32_t rewardId, DCSourceOperate source);  // of the table of fixed rewards
// For replies that carry no rewards: pushes have the client book them, and show nothing.
void PushRewards(LocalServer& server, int32_t playerId, const RewardRows& rewards, DCSourceOperate source);
RewardRows GiveByPush(LocalServer& server, Player& player, const Reward& items, DCSourceOperate source);
Ref<PlayerRewardResponse> RewardsReply(const RewardRows& rewards);

// Both refuse the request when he has too little.
void TakeCurrency(Player& player, PlayerItemType currency, int64_t amount, DCSourceOperate source);
void TakeItems(Player& player, int32_t collectionId, int32_t count, DCSourceOperate source);
// As a punishment, which the lobby shows him. The first few stars are safe.
void TakeStar(LocalServer& server, Player& player);

// One draw by a rule, which counts towards the packs and qualities that it guarantees. May be empty.
Reward DrawReward(Player& player, int32_t ruleId);
