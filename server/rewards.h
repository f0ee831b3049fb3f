#pragma once
// Giving, charging and drawing, for all services:
//
//   TakeCurrency(player, PlayerItemType::Diamond, price, DCSourceOperate::Buy);
//   return RewardsReply(Give(player, {{id, 1}}, DCSourceOperate::Buy));
//
// A `Reward` maps ids of items to their counts. Giving it books the items in the player's record on the server, and
// makes `RewardRows`: the same as the client must book them in its copy. They travel in the reply or in a push.

#include "model/records.h"
#include "progression/records.h"
#include "progression/reward_tables.h"
#include "server/service.h"

using RewardRows = List<Ref<ChestRewardData>>;

// An item that a player can have only once, and has, is paid out in gold; one that is lent lasts longer; a random
// reward is drawn. When the player's bag is full, more copies of what he has are paid out, too.
RewardRows Give(Player& player, const Reward& items, DCSourceOperate source);
// For an item that the player chooses or pays for: refuses the request when his bag is too full for one more of it.
void RequireRoomFor(const Player& player, const CollectionInfo& item);
// The reward with this id in the table of fixed rewards. An unknown id gives nothing.
RewardRows GiveFixedReward(Player& player, int32_t rewardId, DCSourceOperate source);
// For requests whose replies carry no rewards: the client learns by pushes what to book, and shows nothing.
RewardRows GiveByPush(LocalServer& server, Player& player, const Reward& items, DCSourceOperate source);
// The same pushes for items that have been given already.
void PushRewards(LocalServer& server, int32_t playerId, const RewardRows& given, DCSourceOperate source);
Ref<PlayerRewardResponse> RewardsReply(const RewardRows& rewards);
// For one claim that gives several times, as the items of all letters. The client shows each row as a card, so of what
// stacks the sum goes into one row.
void AddRows(RewardRows& rows, const RewardRows& more);

// Both refuse the request when the player has too little. The client subtracts the same by itself, or must be told.
void TakeCurrency(Player& player, PlayerItemType currency, int64_t amount, DCSourceOperate source);
void TakeItems(Player& player, int32_t collectionId, int32_t count, DCSourceOperate source);
// Refuses to let a player who has hardly played yet pass things or diamonds on to others. Else somebody could make new
// accounts just for what each of them begins with.
void RequireMayPassOn(const Player& player);
// Takes a star for leaving a ranked match, which the lobby then shows to the player. The first few stars are safe.
void TakeStar(LocalServer& server, Player& player);

// One draw by a rule of the table of random rewards. Draws are counted, as some rules guarantee something after so
// many. Nothing has been given yet, and the result may be empty. Items of which the player can't have a second one, and
// those of `drawnBefore`, come only when the draw has no others.
Reward DrawReward(Player& player, int32_t ruleId, const Reward& drawnBefore = Empty);
