/*
 * Decides from two config tables whether an item lies outside its period at a given time. Each of
 * the two config steps fills its table in Init, and the queries then only read it. Both tables go
 * through the same template, IsOutside, which asks the row itself through Has. The time comes from
 * the caller, so no clock is read here.
 */
#include "collection/time_limit_manager.h"

#include "core/config_steps.h"

CONFIG_STEP(TimeLimitManager)
CONFIG_STEP(CollectionLimitManager)

namespace {
// What a row has in place of a time that it doesn't name.
constexpr DateTime kAlways{std::numeric_limits<int64_t>::min()};
// The extremes keep the comparisons in Has true at an open end, so a row that names only a start
// of 100 holds from 100 on and fails at 99.
constexpr DateTime kForever{std::numeric_limits<int64_t>::max()};

ENUM(TimeLimitType, Collection)

struct TimeLimitInfo {
  TimeLimitType LimitType{};  // There is only one. A row of another type can't be read, and is left out.
  int32_t Id = 0;
  DateTime EnableTime = kAlways, DisableTime = kForever;
  DESCRIBE(TimeLimitInfo, LimitType, Id, EnableTime, DisableTime)
  OPTIONAL_COLUMNS(EnableTime, DisableTime)
  COLUMN_NAMES(LimitType = type)

  bool Has(DateTime time) const { return EnableTime <= time && time <= DisableTime; }
};
struct CollectionLimitInfo {
  int32_t Id = 0;
  bool ShowWhileGet = false;
  DateTime BuyStartTime = kAlways, BuyEndTime = kForever;
  DESCRIBE(CollectionLimitInfo, Id, ShowWhileGet, BuyStartTime, BuyEndTime)
  OPTIONAL_COLUMNS(BuyStartTime, BuyEndTime)

  bool Has(DateTime time) const { return BuyStartTime <= time && time <= BuyEndTime; }
};

Table<int32_t, TimeLimitInfo> sTimeLimits;
Table<int32_t, CollectionLimitInfo> sCollectionLimits;

// An item without a row has no limit, and so is never outside.
template <class Limits>
bool IsOutside(const Limits& limits, int32_t id, DateTime time) {
  auto limit = limits.Find(id);
  return limit && !limit->Has(time);
}
}  // namespace

void TimeLimitManager::Init() { sTimeLimits.Load("AssetBundles/Config/time_limit_config.csv", "id"); }
bool TimeLimitManager::IsCollectionLimit(int32_t id, DateTime time) { return IsOutside(sTimeLimits, id, time); }
std::vector<DateTime> TimeLimitManager::Boundaries() {
  std::vector<DateTime> times;
  for (auto& [id, limit] : sTimeLimits) {
    // An open end is no moment at which something changes, so it is left out. Two rows with the
    // same time give it twice.
    for (DateTime time : {limit.EnableTime, limit.DisableTime})
      if (time != kAlways && time != kForever) times.push_back(time);
  }
  return times;
}

bool CollectionLimitManager::CanBuy(const CollectionInfo& info, DateTime time) {
  // Without a row in the table, the item's own flag alone decides.
  return info.CanBuy && !IsSellTimeLimit(info.Id, time);
}
void CollectionLimitManager::Init() { sCollectionLimits.Load("AssetBundles/Config/collection_limit.csv", "id"); }
bool CollectionLimitManager::OnlyShowWhileGet(int32_t id) {
  auto limit = sCollectionLimits.Find(id);
  return limit && limit->ShowWhileGet;
}
bool CollectionLimitManager::IsSellTimeLimit(int32_t id, DateTime time) {
  return IsOutside(sCollectionLimits, id, time);
}
