#pragma once
// What a player can claim in each type of event. The client tells by these rules what to offer, and the server decides
// by them.
//
// `now` is the servers' time in UTC (Celebration_Common::Now). Where it is called `nowLocal`, it is the same moment in
// the device's time zone.

#include "events/celebration_manager.h"

CONSTANTS(RewardStatus, Locked, Claimable, Claimed)

// How far a player has come in an event.
struct EventProgress {
  bool started = true;             // The event runs.
  List<int32_t> statuses = Empty;  // a RewardStatus for each reward of the event
  DESCRIBE(EventProgress, started, statuses)

  bool CanClaim() const { return statuses.contains(RewardStatus::Claimable); }
  bool CanClaim(int32_t index) const { return statuses.HasIndex(index) && statuses[index] == RewardStatus::Claimable; }
  bool IsOpen() const;  // The event runs, and the player hasn't claimed everything yet.
};

// ---- day by day

// Signing in: each day the player may claim the next reward, so that he loses none by missing a day. A day begins at
// the servers' midnight.
struct Celebration_SignInReward {
  static EventProgress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
};
// The same for events that keep the player's state under a key of their own: in TmpInfo of his record, or in NewTmpInfo
// for players who have come back after a long time (CalcProgresses_New).
struct Celebration_SignInOldReward {
  static EventProgress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
  static EventProgress CalcProgresses_New(DateTime now, const CelebrationInfo& cel, const Player& player);
};

// The gift of the day: each day has its own reward, which is lost if the player doesn't claim it on that day. A day
// begins at the device's midnight.
struct Celebration_EverydayReward {
  using State = Ref<PlayerEverydayRewardInfo>;                             // null before the first claim
  static int32_t DayIndex(DateTime nowLocal, const CelebrationInfo& cel);  // 0 is the event's first day
  static DateTime NextDay(DateTime now);  // when the device's next day begins; both times are UTC
  static bool CanGetReward(DateTime nowLocal, const CelebrationInfo& cel, const State& info);
  // Whether the player hasn't shared today's picture yet. Some events ask for that before the claim. Also true on a day
  // without a reward, which has no picture.
  static bool NeedShare(DateTime nowLocal, const CelebrationInfo& cel, const State& info);
};

// Rewards for sharing, which can be won again each day.
struct Celebration_ShareReward {
  static EventProgress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
};

// ---- with friends

// Rewards for friends who come back after a long time. The server has listed those whom the player can call back; as
// long as it hasn't, there are no rewards.
struct Celebration_ReturnCallback {
  static constexpr auto kListKey = "ReturnCallbackList", kStateKey = "ReturnCallback";  // in NewTmpInfo
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};
// Rewards for matches that the player has played in a team.
struct Celebration_KaiHei {
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};
struct Celebration_ValentinesDay {
  static constexpr int32_t kRose = 34004;  // the item that each rewarded match gives
  struct Progress {
    bool started;         // The event runs.
    int32_t finishCount;  // rewards that the player has got
  };
  static Progress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
};

// ---- paying

// Rewards for paying: the steps of a ladder have normal rewards. In some events each step also has a wheel ("Reward2"),
// which the player spins once a round. After the last wheel he can begin the next round, in which each has a prize
// less.
struct Celebration_ChargeReward {
  using State = Ref<PlayerChargeRewardInfo>;  // null before the first payment
  using Config = ChargeRewardConfig;
  static EventProgress CalcProgresses(const State& info, const Config& cfg);
  static bool AllNormalRewardGot(const State& info, const Config& cfg);
  static int32_t Reward2GotCount(const State& info, int32_t index);  // how often that step's wheel was spun
  static bool CanGetReward2(const State& info, const Config& cfg, int32_t index);
  static bool CanGetAnyReward2(const State& info, const Config& cfg) { return Reward2LeftCount(info, cfg) > 0; }
  static int32_t Reward2LeftCount(const State& info, const Config& cfg);  // wheels that can be spun now
  // The first step whose wheel hasn't been spun in this round. If all have, `got` is set, and it is the last step.
  static int32_t NextReward2Index(const State& info, const Config& cfg, bool& got);
  static bool CanAddRound(const State& info, const Config& cfg);
};

struct Celebration_GrowthFund {
  static bool IsBought(const CelebrationInfo& cel, const Player& player);
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};

struct Celebration_MonthlyCard {
  static bool IsActive(DateTime now);
  static Ptr<const MonthlyCardRewardConfig> GetActiveConfig(DateTime now);  // null while no such event runs
  static int32_t DayIndex(DateTime now, const CelebrationInfo& cel);        // whole days since the event's start
  // The settings of the running event; null if there is none. Also tells whether there is one, and whether the player
  // hasn't taken today's gold yet.
  static Ptr<const MonthlyCardRewardConfig> Check1(DateTime now, const Player& player, bool& active,
                                                   bool& canGetReward);
  static void AddReward(Map<PlayerItemType, int32_t>& rewards, PlayerItemType itemType, int32_t amount);
};

// ---- the others

struct Celebration_Exchange {
  static bool HasTimesLeft(const CelebrationInfo& cel, const Player& player);
  static bool HasItems(const CelebrationInfo& cel, const Player& player);
  static bool IsUnlocked(const CelebrationInfo& cel, const Player& player);  // The exchange before it has been done.
};
struct Celebration_Spysies {
  // Whether the player has won the reward of that cell as often as he can.
  static bool IsExhausted(const SpysiesConfig& cfg, const Ref<PlayerSpysiesInfo>& info, int32_t cell);
};
struct Celebration_Carnival {
  // `ticketCount` is what all players have handed in. Only the server knows it.
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player, int32_t ticketCount);
};
struct Celebration_Christmas {
  static Ref<CelebrationInfo> GetActiveCel(DateTime now, CelebrationType type);  // null if there is none
  // The cheer of the decorations that the player has hung up; `item2FW` gives that of each by its id.
  static int32_t CalcPlayerFenWei(const Player& player, const Map<int32_t, int32_t>& item2FW);
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};
