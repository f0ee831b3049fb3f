#include "shop/activity_manager.h"

#include "collection/collection_manager.h"
#include "collection/item_tables.h"
#include "engine/app.h"
#include "net/my_event_manager.h"
#include "protocol/req_type.h"

REGISTER_COMPONENT(ActivityManager)

// The first call of Instance() makes the manager, which then lives on. That is done at the first login.
static void MakeManager(bool) { ActivityManager::Instance(); }
static const bool sStarts = App::OnStart(App::FirstScene, [] { MyEventManager::OnPlayerConnect.Add(MakeManager); });

// ---- one activity

void ActivityData::Init() {
  ActivityType = static_cast<::ActivityType>(ActivityTypeCode);
  if (ActivityType == ::ActivityType::Discount) DiscountData = JsonUtils::FromJson<decltype(DiscountData)>(Data);
  if (ActivityType == ::ActivityType::CollectionPackage) PackageData = JsonUtils::FromJson<List<int32_t>>(Data);
  if (ActivityType == ::ActivityType::AllDiscount) AllDiscountData = JsonUtils::FromJson<::AllDiscountData>(Data);
}

bool ActivityData::TryGetDiscount(int32_t id, PlayerItemType currency, float& discount) const {
  auto* factors = DiscountData.Find(id);
  discount = factors ? factors->Get(currency, 1) : 1;
  return factors && factors->contains(currency);
}

void ActivityGetResponse::OnAfterDeserialize() {
  // An activity that can't be read throws. Guard logs that, and the list goes on without it.
  auto received = std::exchange(Activities, Empty);
  for (auto& activity : received) {
    Guard([&] {
      activity->Init();
      Activities.push_back(activity);
    });
  }
}

// ---- prices

// The part of the price that is to be paid. A discount for this very item counts before one for all items.
static float FindDiscount(int32_t id, PlayerItemType currency, const ActivityUtil::Activities& list, DateTime now) {
  for (auto& activity : list) {
    float factor = 1;
    if (activity->IsRunning(now) && activity->TryGetDiscount(id, currency, factor)) return factor;
  }
  for (auto& activity : list) {
    auto& [factors, blackList] = activity->AllDiscountData;
    if (activity->IsRunning(now) && !blackList.contains(id) && factors.contains(currency)) return factors.at(currency);
  }
  return 1;
}

float ActivityUtil::GetDiscount(int32_t id, PlayerItemType currency, const Activities& list, DateTime now) {
  float factor = FindDiscount(id, currency, list, now);
  return factor > 0 ? factor : 1;  // A factor of 0 would give the item away, so it counts as no discount.
}

// The servers multiply in single precision, and so must the client to name the same price.
int32_t ActivityUtil::GetPrice(int32_t id, PlayerItemType currency, const Activities& list, DateTime now) {
  auto info = CollectionManager::GetCollectionInfo(id);
  if (!info || !info->HasPrice(currency)) return -1;  // It isn't sold for this currency.
  float price = GetDiscount(id, currency, list, now) * static_cast<float>(info->GetPrice(currency));
  return ClampTo<int32_t>(std::ceil(price));
}

bool ActivityUtil::IsOnOffer(const ActivityData& activity, const Player& player, DateTime now) {
  if (!activity.IsRunning(now)) return false;
  if (activity.ActivityType != ActivityType::CollectionPackage) return true;
  // Items that are sold together are on offer as long as the player lacks one of them.
  auto lacks = [&](auto& item) { return !player.ExistCollection(item.first); };
  return std::ranges::any_of(activity.PackageData, [&](int32_t packageId) {
    auto package = CollectionPackageManager::GetInfo(packageId);
    return package && std::ranges::any_of(package->Collections, lacks);
  });
}

void OperPlayerGetActivitys::DoOperation(Callback<void(const ActivityGetResponse&)> callback) {
  GameNetUtils::PlayerRPC(ReqType::PLAYER_GET_ACTIVITY, {}, IgnoreError, callback);
}

void ActivityManager::Started() {
  if (MeManager::MainPlayer()) PlayerChangedUpdateHandler();
  if (auto me = MeManager::Instance()) me->OnPlayerUpdate.Add(this, &ActivityManager::PlayerChangedUpdateHandler);
}

// Each login brings a new record of the player. The offers are fetched anew then.
void ActivityManager::PlayerChangedUpdateHandler() {
  OperPlayerGetActivitys::DoOperation({this, [this](auto& rep) { myCurrentActivity = rep.Activities; }});
}

float ActivityManager::GetDiscount(int32_t id, PlayerItemType currency) const {
  if (myCurrentActivity.empty()) return 1;  // Before a login the time isn't known, but there are no activities either.
  return ActivityUtil::GetDiscount(id, currency, myCurrentActivity, TimeManager::GetDateTime());
}

DateTime ActivityManager::NextChange() const {
  DateTime now = TimeManager::GetDateTime();
  DateTime next;  // long past until an activity is found that begins or ends later than now
  for (auto& activity : myCurrentActivity) {
    for (DateTime time : {activity->StartTime, activity->EndTime}) {
      bool isFirstFound = next < now;
      if (time > now && (isFirstFound || time < next)) next = time;
    }
  }
  return next;
}

int32_t ActivityManager::GetPrice(int32_t id, PlayerItemType currency) const {
  // Without activities the time doesn't matter, and before a login it isn't known.
  return ActivityUtil::GetPrice(id, currency, myCurrentActivity,
                                myCurrentActivity.empty() ? DateTime() : TimeManager::GetDateTime());
}
