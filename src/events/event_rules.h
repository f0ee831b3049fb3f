#pragma once
// What a player can claim in each kind of event. The server decides by the same rules; here they tell what to offer.

#include "events/celebration_manager.h"

CONSTANTS(RewardStatus, Locked, Claimable, Claimed)

// How it stands with each reward of an event.
struct EventProgress {
  bool started = true;
  List<int32_t> statuses = Empty;

  bool CanClaim() const { return statuses.contains(RewardStatus::Claimable); }
  bool CanClaim(int32_t index) const { return statuses.HasIndex(index) && statuses[index] == RewardStatus::Claimable; }
  bool IsOpen() const;  // running, and something is yet to be claimed
};

// ---- day by day

// One reward a day, in their order: a missed day loses none. Days turn at the servers' midnight.
struct Celebration_SignInReward {
  static EventProgress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
};
struct Celebration_SignInOldReward {
  static EventProgress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
  static EventProgress CalcProgresses_New(DateTime now, const CelebrationInfo& cel, const Player& player);
};

// Each day has its own reward, which is lost with it. Days turn at the device's midnight.
struct Celebration_EverydayReward {
  using State = Ref<PlayerEverydayRewardInfo>;
  static int32_t DayIndex(DateTime nowLocal, const CelebrationInfo& cel);
  static bool CanGetReward(DateTime nowLocal, const CelebrationInfo& cel, const State& info);
  static bool NeedShare(DateTime nowLocal, const CelebrationInfo& cel, const State& info);
};

struct Celebration_ShareReward {
  static EventProgress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);  // of today
};

// ---- with friends

struct Celebration_ReturnCallback {
  static constexpr auto kListKey = "ReturnCallbackList", kStateKey = "ReturnCallback";
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);  // without a list: no steps
};
struct Celebration_KaiHei {
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};
struct Celebration_ValentinesDay {
  struct Progress {
    bool started;
    int32_t finishCount;
  };
  static Progress CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player);
};

// ---- paying

// Each step of the ladder has a reward, and a wheel ("Reward2") that is spun once a round.
struct Celebration_ChargeReward {
  using State = Ref<PlayerChargeRewardInfo>;  // may be none
  using Config = ChargeRewardConfig;
  static EventProgress CalcProgresses(const State& info, const Config& cfg);
  static bool AllNormalRewardGot(const State& info, const Config& cfg);
  static int32_t Reward2GotCount(const State& info, int32_t index);
  static bool CanGetReward2(const State& info, const Config& cfg, int32_t index);
  static bool CanGetAnyReward2(const State& info, const Config& cfg) { return Reward2LeftCount(info, cfg) > 0; }
  static int32_t Reward2LeftCount(const State& info, const Config& cfg);
  // The step whose wheel is shown: the last one, with `got`, once all are spun.
  static int32_t NextReward2Index(const State& info, const Config& cfg, bool& got);
  static bool CanAddRound(const State& info, const Config& cfg);
};

struct Celebration_GrowthFund {
  static bool IsBought(const CelebrationInfo& cel, const Player& player);
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};

struct Celebration_MonthlyCard {
  static bool IsActive(DateTime now);
  static Ptr<const MonthlyCardRewardConfig> GetActiveConfig(DateTime now);
  static int32_t DayIndex(DateTime now, const CelebrationInfo& cel);  // whole days since its start
  static Ptr<const MonthlyCardRewardConfig> Check1(DateTime now, const Player& player, bool& active,
                                                   bool& canGetReward);
  static void AddReward(Map<PlayerItemType, int32_t>& rewards, PlayerItemType itemType, int32_t amount);
};

// ---- the others

struct Celebration_Exchange {
  static bool HasTimesLeft(const CelebrationInfo& cel, const Player& player);
  static bool HasItems(const CelebrationInfo& cel, const Player& player);
  static bool IsUnlocked(const CelebrationInfo& cel, const Player& player);
};
struct Celebration_Spysies {
  static bool IsExhausted(const SpysiesConfig& cfg, const Ref<PlayerSpysiesInfo>& info, int32_t cell);
};
struct Celebration_Carnival {
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player, int32_t ticketCount);
};
struct Celebration_Christmas {
  static Ref<CelebrationInfo> GetActiveCel(DateTime now, CelebrationType type);
  static int32_t CalcPlayerFenWei(const Player& player, const Map<int32_t, int32_t>& item2FW);
  static EventProgress CalcProgresses(const CelebrationInfo& cel, const Player& player);
};
