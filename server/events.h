#pragma once
// The seasonal events. events.cpp has what happens in them by itself, and what they add to other features; what players
// claim and buy there is in event_claims.cpp. Two events are games of their own: snowball_battle.cpp and card_duel.cpp.

#include "events/event_rules.h"
#include "server/rewards.h"

struct PlayerResult;

class EventService : public Service {
 public:
  // How many of these items the event may still give the player today. They count as given from now on.
  int32_t CountWithinDayMax(int32_t playerId, const CelebrationInfo& cel, int32_t itemId, int32_t count);
  // Notes that the player has shared something, which some events reward.
  void CountShare(Player& player, ShareType type);
  // The tickets that all players together have given in the running carnival, or in the last one.
  int32_t& CarnivalTickets();
  // Has the player begin these tasks of an event anew, by their ids in the table. The caller sends him his list.
  void RenewTasks(Player& player, const Set<int32_t>& taskClassIds);

  void Started() override;
  void PlayerCreated(Player& player) override;
  void PlayerConnecting(Player& player) override;
  void PlayerConnected(Player& player, bool isReconnect) override;
  void Step() override;

  struct DayGains {
    int64_t Day = 0;
    Map<int32_t, int32_t> Counts;  // by item
    DESCRIBE(DayGains, Day, Counts)
  };
  struct Saved {
    int32_t tickets = 42'000;
    int32_t ticketMultiple = 1;            // what the staff has set: each ticket counts so many times
    SavedMap<int32_t, int64_t> shareDays;  // by player: the day on which he last shared a picture of the day
    int32_t carnival = 0;                  // the event whose tickets these are
    // By player and event: what chests have brought him today.
    SavedMap<int32_t, Map<int32_t, DayGains>> chestGains = Empty;
    DESCRIBE(Saved, tickets, ticketMultiple, shareDays, carnival, chestGains)
  } saved;

 private:
  void FollowEvents();
  bool UpdateTasks(Player& player);
  void BeginReturn(Player& player);
  void BeginDay(Player& player);
  void ForgetOldShare(Player& player);
  void SetSharedToday(Player& player, bool hasShared);
  // The friends whom the player can call back.
  void OfferRecall(Player& player);
  void PushRecallList(Player& player);
  void BringFriendBack(Player& player);
  void NoteNewItem(Player& player, int32_t index, const CollectionInfo& item, int32_t count);
  void AfterMatch(PlayerResult& result);
  void CountHero(Player& player, int32_t heroId);
  void CountTeamMatch(PlayerResult& result);

  Map<int32_t, int64_t> myAbsences;  // by player who is yet to be welcomed back: how long he was away, in ms
  Set<int32_t> myCollectors;         // players who have got something that one of their tasks wants
  int64_t myDay = 0;                 // the day that has begun for all who are online
  Celebrations myRunning;            // the events that were on when FollowEvents last looked
  int64_t myEventsTime = 0;          // when that was
};

// The event with this id, or any event of this type. Both refuse the request unless the event is on.
const CelebrationInfo& RequireRunningEvent(int32_t celId, CelebrationType type);
const CelebrationInfo& RequireRunningEvent(CelebrationType type);
Celebrations RunningEvents(CelebrationType type);
DateTime LocalNow();  // as clocks show it where the player is: the days of some events begin by that

// A player's state in an event: what he has claimed, won or counted there. Before it is first saved it is a new record.
// Whoever changes it hands it to SaveEventState, which also pushes it to the player's client.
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

// Adds the reward with this id in the table of fixed rewards to the sum. An unknown id adds nothing.
void AddFixedReward(Reward& sum, int32_t rewardId);

// ---- what the events add to other features

// The gold that the lucky cat has for the player today, or 0. It is marked as taken, and the caller must give it.
int32_t TakeMonthlyEventGift(LocalServer& server, Player& player);
// Some events reward players for paying. `amount` is what the player has just paid, in whole units of real money.
void CountTopUp(LocalServer& server, Player& player, int32_t amount);
// Gives what the events add to the content of a chest that the player has just opened once.
RewardRows GiveChestExtras(LocalServer& server, Player& player, int32_t chestId);
// Raises the rewards of a match during events that multiply them. They haven't been given yet.
void MultiplyMatchRewards(PlayerResult& result, Reward& items);
