#pragma once
// The server's banners and discounts, and the prices that follow from them:
//
//   ActivityManager::Instance()->GetPrice(id, PlayerItemType::Diamond);

#include "core/callback.h"
#include "engine/world.h"
#include "shop/records.h"

struct Player;

struct ActivityUtil {
  using Activities = List<Ref<ActivityData>>;

  // One for the item itself counts before one for all items, and of each kind the first. 1 without any.
  static float GetDiscount(int32_t id, PlayerItemType currency, const Activities& list, DateTime now);
  // Rounded up; -1 when it has no price in that currency.
  static int32_t GetPrice(int32_t id, PlayerItemType currency, const Activities& list, DateTime now);
  // It runs, and if it sells packages, he lacks something of them.
  static bool IsOnOffer(const ActivityData& activity, const Player& player, DateTime now);
};

struct OperPlayerGetActivitys {  // a refusal is silent
  static void DoOperation(Callback<void(const ActivityGetResponse&)> callback);
};

// There from the first login on; fetches the list for each new record of the player.
class ActivityManager : public MonoSingleton<ActivityManager> {
 public:
  ActivityUtil::Activities myCurrentActivity;

  float GetDiscount(int32_t id, PlayerItemType currency) const;
  int32_t GetPrice(int32_t id, PlayerItemType currency) const;
  void PlayerChangedUpdateHandler();

  void Started() override;
  COMPONENT(ActivityManager, Component)
};
