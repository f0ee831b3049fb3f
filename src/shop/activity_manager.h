#pragma once
// Activities are what the servers put on offer for a time: discounts, banners in the shop and packages. Prices follow
// from the discounts:
//
//   ActivityManager::Instance()->GetPrice(id, PlayerItemType::Diamond);

#include "core/callback.h"
#include "engine/world.h"
#include "shop/records.h"

struct Player;

struct ActivityUtil {
  using Activities = List<Ref<ActivityData>>;

  // The part of an item's price that is to be paid: 0.8 for a fifth off, 1 without a discount. A discount for this very
  // item counts before one for all items; among several of the same kind the first counts.
  static float GetDiscount(int32_t id, PlayerItemType currency, const Activities& list, DateTime now);
  // What the item costs now, rounded up; -1 when it isn't sold for this currency.
  static int32_t GetPrice(int32_t id, PlayerItemType currency, const Activities& list, DateTime now);
  // Whether the player is shown the activity: it runs, and if it sells packages, he lacks something in them.
  static bool IsOnOffer(const ActivityData& activity, const Player& player, DateTime now);
};

struct OperPlayerGetActivitys {  // a refusal is silent
  static void DoOperation(Callback<void(const ActivityGetResponse&)> callback);
};

// Exists from the first login on, and fetches the activities anew with each login.
class ActivityManager : public MonoSingleton<ActivityManager> {
 public:
  ActivityUtil::Activities myCurrentActivity;

  float GetDiscount(int32_t id, PlayerItemType currency) const;  // both as in ActivityUtil, for this moment
  int32_t GetPrice(int32_t id, PlayerItemType currency) const;
  // When the next activity begins or ends, after which prices and offers may differ. Long past when none will.
  DateTime NextChange() const;
  void PlayerChangedUpdateHandler();

  void Started() override;
  COMPONENT(ActivityManager, Component)
};
