// Item counters, and what follows from them: level, ranks, the key pool.

#include "account/player.h"
#include "account/player_level_manager.h"
#include "collection/drawing_manager.h"
#include "core/time_manager.h"
#include "progression/player_rank_manager.h"
#include "progression/season_manager.h"
#include "protocol/const.h"
#include "protocol/source_operate.h"

static constexpr int64_t kMaxAmount = 9'999'999;

// Whether it is an amount of items; one that isn't is logged.
static bool IsAmount(std::string_view operation, int64_t value) {
  if (value >= 1 && value <= kMaxAmount) return true;
  LogUtils::Error("{} out of range, value: {}", operation, value);
  return false;
}
static bool IsAnyScore(PlayerItemType type) {
  return type == PlayerItemType::Score || type == PlayerItemType::HideScore;
}

// ---- counters

int32_t Player::PlayerItemGet(PlayerItemType type) const {
  return type == PlayerItemType::KeyPool ? ClampTo<int32_t>(KeyPool()) : std::max(GetPlayerItem(type), 0);
}

bool Player::PlayerItemAdd(PlayerItemType type, int64_t value, DCSourceOperate source) {
  // Only a score may change by 0 or less.
  if (!IsAnyScore(type) && !IsAmount("PlayerItemAdd", value)) return false;
  if (type == PlayerItemType::KeyPool)
    AddKeyPool(value);
  else
    PlayerItemSet(type, PlayerItemGet(type) + value, source);
  return true;
}

bool Player::PlayerItemMinus(PlayerItemType type, int64_t value, DCSourceOperate source) {
  // Nobody pays with a score. It can only be lost, and if it is smaller than the loss, it ends at 0.
  if (!IsAnyScore(type)) {
    if (!IsAmount("PlayerItemMinus", value)) return false;
    if (PlayerItemGet(type) < value) {
      LogUtils::Error("PlayerItemMinus out of range, value: {}", value);
      return false;
    }
  }
  if (type == PlayerItemType::KeyPool)
    MinusKeyPool(value);
  else
    PlayerItemSet(type, PlayerItemGet(type) - value, source);
  return true;
}

void Player::PlayerItemSet(PlayerItemType type, int64_t value, DCSourceOperate source) {
  if (type == PlayerItemType::Medal) return;  // only the servers' record sets it
  if (type == PlayerItemType::KeyPool) return SetKeyPool(static_cast<float>(value));
  int32_t before = PlayerItemGet(type), count = ClampPlayerItem(before, value, type);
  if (count == before) return;
  ItemDict[type] = count;
  if (type == PlayerItemType::HideScore) UpdateHideRank(/*scoreUp=*/count > before);
  if (type == PlayerItemType::Exp) UpdateLevel();
  if (type == PlayerItemType::Score) {
    UpdateRank(/*scoreUp=*/count > before);
    SeasonMaxScore = std::max(SeasonMaxScore, ClampTo<int32_t>(value));  // As the servers do, with the full value.
  }
  // Listeners get the change that was asked for, even if a limit has cut it. If one of them fails, the caller must
  // still go on: it may have more items to book.
  try {
    OnPlayerItemUpdate(*this, type, source, ClampTo<int32_t>(value - before));
  } catch (const std::exception& error) {
    LogUtils::Error("OnPlayerItemUpdate exception: {}", error.what());
  }
}

int32_t Player::ClampPlayerItem(int32_t preVal, int64_t val, PlayerItemType type) const {
  // Whoever has so many keys gains no more of them.
  if (type == PlayerItemType::Key && val > preVal && Key() >= Const::KEY_NO_GAIN) val = preVal;
  // Medals open chests, so a player can only hold as many as his chests need.
  int64_t max =
      type == PlayerItemType::Medal ? int64_t{Chest()} * Const::CHEST_NEED_MEDAL : Const::PlayerItemMaxValue.at(type);
  return static_cast<int32_t>(std::clamp<int64_t>(val, 0, max));
}

bool Player::AwardPlayerItem(PlayerItemType type, int32_t amount, DCSourceOperate source) {
  if (amount >= 0 || !IsAnyScore(type)) return PlayerItemAdd(type, amount, source);
  // Beginners lose no stars.
  if (type == PlayerItemType::Score && Score() <= Const::PROTECT_RANK_STAR) return false;
  return PlayerItemMinus(type, -int64_t{amount}, source);
}

// Calls `book` for each counter and its amount. If it throws for one, the others are booked all the same. Returns
// whether any call has returned true, so whether any counter has changed.
template <class F>
static bool BookEach(const Map<PlayerItemType, int32_t>& amounts, F&& book) {
  bool any = false;
  for (auto& entry : amounts) Guard([&] { any |= book(entry.first, entry.second); });
  return any;
}
bool Player::AwardPlayerItem(const Map<PlayerItemType, int32_t>& amounts, DCSourceOperate source) {
  return BookEach(amounts, [&](auto type, auto amount) { return AwardPlayerItem(type, amount, source); });
}
bool Player::CostPlayerItem(const Map<PlayerItemType, int32_t>& amounts, DCSourceOperate source) {
  return BookEach(amounts, [&](auto type, auto amount) { return PlayerItemMinus(type, amount, source); });
}

void Player::RestoreCreditScore() {
  // The score with which a player begins again when he is no longer barred.
  PlayerItemSet(PlayerItemType::CreditScore, 70, DCSourceOperate::ResotreCreditScore);
}

// ---- the key pool

// The pool fills fast up to KeyPoolMax, then more slowly up to KeyPoolMax2. A purchase can raise it above that. It then
// keeps what it holds, but doesn't fill.
float Player::KeyPool() const {
  float content = KeyPoolUpdateValue, end = static_cast<float>(GetProp(PlayerPropType::KeyPoolMax2));
  if (content > end) return content;
  float hours = TimeManager::CalcTimeElapsed(KeyPoolUpdateTime) / 3600;
  float fast = static_cast<float>(GetProp(PlayerPropType::KeyPoolSpd));
  float slow = static_cast<float>(GetProp(PlayerPropType::KeyPoolSpd2));
  float mark = static_cast<float>(GetProp(PlayerPropType::KeyPoolMax));
  float fastHours = hours;  // how many of the hours it has filled fast
  if (content + hours * fast > mark) fastHours = content < mark ? (mark - content) / fast : 0;
  return std::min(end, content + fast * fastHours + slow * (hours - fastHours));
}

// The pool goes on filling by itself: KeyPool() reckons from this value and the time since then.
void Player::SetKeyPool(float value) {
  if (value < 0) LogUtils::Error("KeyPool set value: {}", value);
  float before = KeyPool();
  KeyPoolUpdateValue = std::max(0.f, value);
  KeyPoolUpdateTime = TimeManager::GetTime();
  OnKeyPoolUpdate(*this, before, value);  // the value as it was asked for, even if that is below 0
}
void Player::AddKeyPool(int64_t value) {
  if (IsAmount("AddKeyPool", value)) SetKeyPool(KeyPool() + static_cast<float>(value));
}
void Player::MinusKeyPool(int64_t value) {
  if (IsAmount("MinusKeyPool", value)) SetKeyPool(KeyPool() - static_cast<float>(value));
}

// The day of purchases begins at 4 o'clock in the servers' local time.
int32_t Player::KeyPoolBuyTimesToday() const {
  auto purchaseDay = [](DateTime time) { return time.AddMilliseconds(-4 * 3'600'000).TotalDays(); };
  bool wasOnEarlierDay = purchaseDay(TimeManager::ToServerLocalDateTime(KeyPoolLastBuyTime)) <
                         purchaseDay(TimeManager::GetServerLocalDateTime());
  return wasOnEarlierDay ? 0 : KeyPoolBuyTimes;
}
void Player::SetKeyPoolBuyTimesToday(int32_t count) {
  KeyPoolBuyTimes = count;
  KeyPoolLastBuyTime = TimeManager::GetTime();
}

// ---- properties, level and ranks

// Called once the record has been read. Only from then on does OnCollectionRemove tell what the player loses.
void Player::Init() {
  CalcProp();
  Inited = true;
  UpdateLevel();
}

void Player::CalcProp() {
  // Each drawing that the player has completed adds to the properties that everyone starts with.
  PropDict = Const::DEF_PLAYER_PROP;
  for (auto& [id, times] : CompleteDrawingDict) {
    if (auto drawing = DrawingManager::GetDrawingInfo(id)) {
      for (auto& [type, amount] : drawing->PlayerProp)
        PropDict[type] = ClampTo<int32_t>(PropDict.Get(type) + int64_t{amount} * times);
    }
  }
}

void Player::SetRank(int32_t rank) {
  if (rank == Rank) return;
  Rank = rank;
  MaxRank = std::max(MaxRank, rank);
  SeasonMaxRank = std::max(SeasonMaxRank, rank);
  OnRankUpdate(*this);
}

void Player::UpdateLevel() { SetLevel(PlayerLevelManager::CalcLevelByExp(Exp())); }
void Player::UpdateRank(bool scoreUp) { SetRank(PlayerRankManager::CalcRankByScore(Score(), scoreUp)); }
void Player::UpdateHideRank(bool scoreUp) { SetHideRank(PlayerRankManager::CalcRankByScore(HideScore(), scoreUp)); }
int32_t Player::BattleLevel() const { return SeasonManager::GetBattleLevel(BattleExp(), Season); }

// ---- rank rewards and exchanges

bool Player::MarkRankRewart(int32_t rank) {
  if (!RankRewardSet.Add(rank)) return false;
  RecordFirstRankReward(rank);
  return true;
}
void Player::RecordFirstRankReward(int32_t rank) {
  if (!FirstRankRewardSeasons.contains(rank)) FirstRankRewardSeasons[rank] = Season;
}

void Player::SetExchangeCount(int32_t id, int32_t count) {
  if (count != 0)
    ExchangeCountDict[id] = count;
  else
    ExchangeCountDict.erase(id);
}
