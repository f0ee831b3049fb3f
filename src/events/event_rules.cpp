#include "events/event_rules.h"

bool EventProgress::IsOpen() const {
  return started && std::ranges::any_of(statuses, [](int32_t status) { return status != RewardStatus::Claimed; });
}

template <class T>
static auto StateOf(const CelebrationInfo& cel, const Player& player) {
  return CelebrationUtils::GetCelebrationPlayerData<T>(player, cel.ID);
}

static EventProgress AllLocked(size_t count, bool started = true) {
  EventProgress progress{started};
  progress.statuses.resize(count);
  return progress;
}

// The progress in a list of steps, each of which can be claimed once `count` has reached its threshold. `got` holds the
// indexes of the claimed steps.
template <class Step, class Got>
static EventProgress ProgressOfSteps(const List<Step>& steps, int32_t Step::* threshold, int32_t count,
                                     const Got& got) {
  auto progress = AllLocked(steps.size());
  for (int32_t i = 0; i < steps.Count(); ++i) {
    if (got.contains(i))
      progress.statuses[i] = RewardStatus::Claimed;
    else if (count >= steps[i].*threshold)
      progress.statuses[i] = RewardStatus::Claimable;
  }
  return progress;
}

// The status of a step that the player has reached. The server stores one only after he has claimed it.
static int32_t StoredOrClaimable(const List<int32_t>& stored, int32_t index) {
  return stored.HasIndex(index) && stored[index] > 0 ? stored[index] : RewardStatus::Claimable;
}

// ---- day by day

template <class State>
static EventProgress SignInDays(DateTime now, const CelebrationInfo& cel, size_t days, const Ref<State>& info) {
  auto progress = AllLocked(days, cel.HasStarted(now));
  int32_t claimedCount = info ? info->Count : 0;
  // The server's count may be anything from 0 to `days`. Another one is logged, and the nearest of these is taken.
  if (!CelebrationUtils::CheckIndex(claimedCount, days + 1, "signed days"))
    claimedCount = std::clamp(claimedCount, 0, progress.statuses.Count());
  std::fill_n(progress.statuses.begin(), claimedCount, RewardStatus::Claimed);

  // The next reward can be claimed, whatever day it is, unless the player has claimed one today. `Last` counts the days
  // from 1, CalcDaysUtc from 0.
  bool hasClaimedToday = info && info->Last > TimeManager::CalcDaysUtc(cel.StartTime, now);
  if (progress.started && !hasClaimedToday && progress.statuses.HasIndex(claimedCount))
    progress.statuses[claimedCount] = RewardStatus::Claimable;
  return progress;
}

EventProgress Celebration_SignInReward::CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player) {
  auto& cfg = cel.Config<SignInRewardConfig>();
  return SignInDays(now, cel, cfg.RewardIds.size(), StateOf<PlayerSignInRewardInfo>(cel, player));
}

EventProgress Celebration_SignInOldReward::CalcProgresses(DateTime now, const CelebrationInfo& cel,
                                                          const Player& player) {
  auto& cfg = cel.Config<SignInOldRewardConfig>();
  return SignInDays(now, cel, cfg.RewardIds.size(), player.GetTmpInfo<PlayerSignInOldRewardInfo>(cfg.Key));
}

// For players who have come back after a long time. Their state lies in another place of the record.
EventProgress Celebration_SignInOldReward::CalcProgresses_New(DateTime now, const CelebrationInfo& cel,
                                                              const Player& player) {
  auto& cfg = cel.Config<SignInOldRewardConfig>();
  return SignInDays(now, cel, cfg.RewardIds.size(), player.GetNewTmpInfo<PlayerSignInOldRewardInfo>(cfg.Key));
}

// The day of the event, from 0. If its rewards repeat themselves, the days begin anew after the last of them.
int32_t Celebration_EverydayReward::DayIndex(DateTime nowLocal, const CelebrationInfo& cel) {
  auto& cfg = cel.Config<EverydayRewardConfig>();
  int32_t day = TimeManager::CalcDays(Celebration_Common::ToLocal(cel.StartTime), nowLocal);
  return cfg.Repeats && day > 0 && !cfg.RewardIds.empty() ? day % cfg.RewardIds.Count() : day;
}

DateTime Celebration_EverydayReward::NextDay(DateTime now) {
  DateTime midnightLocal = Celebration_Common::ToLocal(now).Date().AddDays(1);
  return midnightLocal.AddMilliseconds(-midnightLocal.LocalOffset());
}

bool Celebration_EverydayReward::CanGetReward(DateTime nowLocal, const CelebrationInfo& cel, const State& info) {
  if (!cel.Config<EverydayRewardConfig>().RewardIds.HasIndex(DayIndex(nowLocal, cel))) return false;
  return !info || info->LastTimeLocal < nowLocal.Date().TotalMilliseconds();
}

// An event that repeats uses the entries of SharedTimes again, so the server clears them when their day is over.
bool Celebration_EverydayReward::NeedShare(DateTime nowLocal, const CelebrationInfo& cel, const State& info) {
  int32_t index = DayIndex(nowLocal, cel);
  if (!info || !cel.Config<EverydayRewardConfig>().RewardIds.HasIndex(index)) return true;
  return !info->SharedTimes.HasIndex(index) || info->SharedTimes[index] == 0;
}

EventProgress Celebration_ShareReward::CalcProgresses(DateTime now, const CelebrationInfo& cel, const Player& player) {
  auto progress = AllLocked(cel.Config<ShareRewardConfig>().Rewards.size(), cel.HasStarted(now));
  auto info = StateOf<PlayerShareRewardInfo>(cel, player);
  if (!progress.started || !info || info->DayIndex != TimeManager::CalcDaysUtc(cel.StartTime, now)) return progress;
  auto mark = [&](const List<int32_t>& tasks, int32_t status) {
    for (int32_t task : tasks) {
      if (CelebrationUtils::CheckIndex(task, progress.statuses.size(), "share task")) progress.statuses[task] = status;
    }
  };
  // A claimed task stays in the list of the finished ones, so the claimed ones are marked last.
  mark(info->Finishes, RewardStatus::Claimable);
  mark(info->Gots, RewardStatus::Claimed);
  return progress;
}

// ---- with friends

EventProgress Celebration_ReturnCallback::CalcProgresses(const CelebrationInfo& cel, const Player& player) {
  // There are only as many rewards as friends whom the player can call back.
  auto listed = player.GetNewTmpInfo<Set<int32_t>>(kListKey);
  auto progress = AllLocked(std::min(listed.size(), cel.Config<ReturnCallbackConfig>().RewardIds.size()));
  auto info = player.GetNewTmpInfo<PlayerReturnCallbackInfo>(kStateKey);
  if (!info) return progress;
  // Each friend who has come back opens another reward, whoever he is.
  for (int32_t i = 0; i < std::min(info->ReturnList.Count(), progress.statuses.Count()); ++i)
    progress.statuses[i] = StoredOrClaimable(info->StatusList, i);
  return progress;
}

EventProgress Celebration_KaiHei::CalcProgresses(const CelebrationInfo& cel, const Player& player) {
  auto& steps = cel.Config<KaiHeiConfig>().Rewards;
  auto info = StateOf<PlayerKaiHeiInfo>(cel, player);
  return info ? ProgressOfSteps(steps, &KaiHeiItem::GameCount, info->GameCount, info->RewardsGot)
              : AllLocked(steps.size());
}

Celebration_ValentinesDay::Progress Celebration_ValentinesDay::CalcProgresses(DateTime now, const CelebrationInfo& cel,
                                                                              const Player& player) {
  auto info = StateOf<PlayerValentinesDayInfo>(cel, player);
  return {cel.HasStarted(now), info ? info->GotCount : 0};
}

// ---- topping up

int32_t PlayerChargeRewardInfo::LastDrawIndex(int32_t index) const {
  auto* drawn = RewardsGot2.Find(index);
  return drawn && !drawn->empty() ? drawn->back() : -1;
}

EventProgress Celebration_ChargeReward::CalcProgresses(const State& info, const Config& cfg) {
  if (!info) return AllLocked(cfg.Rewards.size());
  auto progress = ProgressOfSteps(cfg.Rewards, &ChargeRewardItem::ChargeAmount, info->ChargeAmount, info->RewardsGot);
  for (int32_t i = 0; i < cfg.Rewards.Count(); ++i) {
    bool hasNormalReward = cfg.Rewards[i].RewardId > 0;
    if (!hasNormalReward) progress.statuses[i] = RewardStatus::Claimed;  // so that nobody waits for it
  }
  return progress;
}

bool Celebration_ChargeReward::AllNormalRewardGot(const State& info, const Config& cfg) {
  return info && !CalcProgresses(info, cfg).IsOpen();
}

int32_t Celebration_ChargeReward::Reward2GotCount(const State& info, int32_t index) {
  return info ? info->RewardsGot2.Get(index).Count() : 0;
}

bool Celebration_ChargeReward::CanGetReward2(const State& info, const Config& cfg, int32_t index) {
  auto& step = cfg.Rewards[index];
  // Each wheel is spun once a round, and rounds count from 0.
  return info && !step.RewardIds.empty() && info->ChargeAmount >= step.ChargeAmount &&
         Reward2GotCount(info, index) == info->Round;
}

int32_t Celebration_ChargeReward::Reward2LeftCount(const State& info, const Config& cfg) {
  int32_t count = 0;
  for (int32_t i = 0; i < cfg.Rewards.Count(); ++i)
    if (CanGetReward2(info, cfg, i)) ++count;
  return count;
}

// Each step of a page with wheels has one, so this needn't ask for its RewardIds.
int32_t Celebration_ChargeReward::NextReward2Index(const State& info, const Config& cfg, bool& got) {
  got = false;
  for (int32_t i = 0; i < cfg.Rewards.Count(); ++i)
    if (!info || Reward2GotCount(info, i) == info->Round) return i;
  got = true;
  return cfg.Rewards.Count() - 1;
}

bool Celebration_ChargeReward::CanAddRound(const State& info, const Config& cfg) {
  if (!info || info->Round >= cfg.TotalRoundCount() - 1) return false;
  // To leave the first round, the player must also have claimed all normal rewards. To leave any round, he must have
  // spun each wheel in it.
  if (info->Round == 0 && !AllNormalRewardGot(info, cfg)) return false;
  for (int32_t i = 0; i < cfg.Rewards.Count(); ++i)
    if (Reward2GotCount(info, i) != info->Round + 1) return false;
  return true;
}

// ---- the growth fund and the monthly card

static Ref<PlayerGrowthFundInfo> FundOf(const CelebrationInfo& cel, const Player& player) {
  return player.GetNewTmpInfo<PlayerGrowthFundInfo>(cel.Config<GrowthFundConfig>().Key);
}

bool Celebration_GrowthFund::IsBought(const CelebrationInfo& cel, const Player& player) {
  return bool(FundOf(cel, player));
}

EventProgress Celebration_GrowthFund::CalcProgresses(const CelebrationInfo& cel, const Player& player) {
  auto& levels = cel.Config<GrowthFundConfig>().Levels;
  auto progress = AllLocked(levels.size());
  auto info = FundOf(cel, player);
  if (!info) return progress;  // The player hasn't bought the fund.
  for (int32_t i = 0; i < levels.Count(); ++i)
    if (levels[i] <= player.Level) progress.statuses[i] = StoredOrClaimable(info->StatusList, i);
  return progress;
}

static Ref<CelebrationInfo> MonthlyEvent(DateTime now) {
  return CelebrationManager::FindActiveCelebration(now, CelebrationType::MonthlyCardReward);
}

bool Celebration_MonthlyCard::IsActive(DateTime now) { return bool(MonthlyEvent(now)); }

Ptr<const MonthlyCardRewardConfig> Celebration_MonthlyCard::GetActiveConfig(DateTime now) {
  auto cel = MonthlyEvent(now);
  return cel ? cel->FindConfig<MonthlyCardRewardConfig>() : nullptr;
}

int32_t Celebration_MonthlyCard::DayIndex(DateTime now, const CelebrationInfo& cel) {
  return static_cast<int32_t>((now.ticks - cel.StartTime.ticks) / DateTime::kTicksPerDay);
}

Ptr<const MonthlyCardRewardConfig> Celebration_MonthlyCard::Check1(DateTime now, const Player& player, bool& active,
                                                                   bool& canGetReward) {
  auto cel = MonthlyEvent(now);
  active = canGetReward = bool(cel);
  if (!cel) return nullptr;
  auto info = StateOf<PlayerMonthlyCardInfo>(*cel, player);
  // Money0Got: the player has taken today's gold. Without an entry for today he has taken nothing yet.
  if (auto today = info ? info->dict.Get(DayIndex(now, *cel)) : nullptr) canGetReward = !today->Money0Got;
  return cel->FindConfig<MonthlyCardRewardConfig>();
}

void Celebration_MonthlyCard::AddReward(Map<PlayerItemType, int32_t>& rewards, PlayerItemType itemType,
                                        int32_t amount) {
  rewards[itemType] += amount;
}

// ---- the others

bool Celebration_Exchange::HasTimesLeft(const CelebrationInfo& cel, const Player& player) {
  return player.GetExchangeCount(cel.ID) < cel.Config<ItemExchangeInfo>().MaxTimes;
}

bool Celebration_Exchange::HasItems(const CelebrationInfo& cel, const Player& player) {
  for (auto& [id, need] : cel.Config<ItemExchangeInfo>().SourceItems)
    if (player.GetCollectionAmount(id) < need) return false;
  return true;
}

bool Celebration_Exchange::IsUnlocked(const CelebrationInfo& cel, const Player& player) {
  int32_t first = cel.Config<ItemExchangeInfo>().PreCondition;
  return first < 1 || player.GetExchangeCount(first) > 0;
}

bool Celebration_Spysies::IsExhausted(const SpysiesConfig& cfg, const Ref<PlayerSpysiesInfo>& info, int32_t cell) {
  int32_t maxCount = cfg.Rewards[cell].Count;
  return maxCount != 0 && info && info->GotRewardCounts.HasIndex(cell) && info->GotRewardCounts[cell] >= maxCount;
}

EventProgress Celebration_Carnival::CalcProgresses(const CelebrationInfo& cel, const Player& player,
                                                   int32_t ticketCount) {
  return ProgressOfSteps(cel.Config<CarnivalConfig>().Rewards, &CarnivalRewardConfig::TicketCount, ticketCount,
                         StateOf<Set<int32_t>>(cel, player));
}

Ref<CelebrationInfo> Celebration_Christmas::GetActiveCel(DateTime now, CelebrationType type) {
  return CelebrationManager::FindActiveCelebration(now, type);
}

int32_t Celebration_Christmas::CalcPlayerFenWei(const Player& player, const Map<int32_t, int32_t>& item2FW) {
  int32_t points = 0;
  for (int32_t id : player.DecorationsInUse) points += item2FW.Get(id);
  return points;
}

EventProgress Celebration_Christmas::CalcProgresses(const CelebrationInfo& cel, const Player& player) {
  auto& cfg = cel.Config<ChristmasConfig>();
  auto info = StateOf<PlayerChristmasData>(cel, player);
  return ProgressOfSteps(cfg.FenWeiRewards, &ChristmasFenWeiReward::NeedFenWei,
                         CalcPlayerFenWei(player, cfg.Item2FenWei), info ? info->RewardGot : Empty);
}
