#pragma once
// What the handlers of the seasonal events share.

#include "events/event_rules.h"
#include "server/rewards.h"

struct PlayerResult;

// Both refuse the request unless such an event is on.
const CelebrationInfo& RequireRunningEvent(int32_t celId, CelebrationType type);
const CelebrationInfo& RequireRunningEvent(CelebrationType type);

// A player's state in an event; a fresh one until it is first kept. Keeping it pushes it.
template <class T>
Ref<T> EventState(const Player& player, const CelebrationInfo& cel) {
  auto state = CelebrationUtils::GetCelebrationPlayerData<T>(player, cel.ID);
  return state ? state : New<T>();
}
void PushEventState(LocalServer& server, const Player& player, const CelebrationInfo& cel);
template <class T>
void SaveEventState(LocalServer& server, Player& player, const CelebrationInfo& cel, const T& state) {
  CelebrationUtils::SetCelebrationPlayerData(player, cel.ID, state);
  PushEventState(server, player, cel);
}

void AddFixedReward(Reward& sum, int32_t rewardId);  // of the table of fixed rewards

// ---- what the events add to other features

// The gold that the lucky cat has today during its event, once a day; else 0. The caller books it.
int32_t TakeMonthlyEventGift(LocalServer& server, Player& player);
void CountTopUp(LocalServer& server, Player& player, int32_t amount);
RewardRows GiveChestExtras(Player& player, int32_t chestId);     // for opening it once
void MultiplyMatchRewards(PlayerResult& result, Reward& items);  // before they are given
